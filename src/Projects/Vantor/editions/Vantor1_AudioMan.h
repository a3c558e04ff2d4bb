// The product's engine: it builds and sets up the edition that its plug-in code names.
#pragma once

#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "Projects/Vantor/common/ProductRecords.h"

class AM_DefaultBufferedVoiceMixer;
class AM_KeyboardToClock;
class AM_SimpleBufferedVoiceCircuit;
class AM_SourceModuleSelector;
class IMicroTuningProvider;
class Vantor_Envelope;
class Vantor_Glide;
class Vantor_GlobalMod;
class Vantor_HostClock;
class Vantor_LFO;
class Vantor_Pitch;
class Vantor_Sequencer;
class Vantor_VCO1;
class Vantor_VCO5;
class Vantor_Wavefolder;

// A format creates one for each plug-in instance and engages it. The main thread calls everything
// but setNoteParameterModulation, which belongs to the audio thread.
class Vantor1_AudioMan : public AM_AudioMan {
public:
    // A code that names no edition gives an engine without modules.
    explicit Vantor1_AudioMan(uint32_t pluginCode);

    void createModules() override;
    void setupParameters() override;
    void setInitialState() override;
    void preferenceChanged(const AudioPrefEnum& preference) override;
    void applyPluginInitState(const char*) override;
    void setNoteParameterModulation(AM_ParamIndex parameter, float amount, int32_t noteId,
                                    int16_t channel, int16_t key, uint32_t timestamp) override;
    void createControllerLayout(uint32_t tag, uint32_t slotsPerPage,
                                std::vector<AM_ControllerLayoutPage>& pages) override;
    std::string getPublicParameters() const override;
    void timerTick(float milliseconds) override;

    Edition getEdition() const { return static_cast<Edition>(getPluginId()); }

private:
    // What later steps of the set-up need. The module tree owns them; those that the edition
    // doesn't have stay null.
    struct Modules {
        // All editions
        Vantor_Envelope* filterEnvelope = nullptr;
        Vantor_Envelope* ampEnvelope = nullptr;

        // Vantor-1 and Vantor-1M
        Vantor_VCO1* monoOscillators = nullptr;

        // Vantor-1
        Vantor_Wavefolder* wavefolder = nullptr;

        // Vantor-5
        AM_SimpleBufferedVoiceCircuit* voiceCircuit = nullptr;
        AM_DefaultBufferedVoiceMixer* voiceMixer = nullptr;
        Vantor_GlobalMod* globalModulation = nullptr;
        Vantor_Glide* glide = nullptr;
        Vantor_Pitch* pitch = nullptr;
        Vantor_VCO5* polyOscillators = nullptr;
    };

    // What can drive the keyboard logic's clock.
    struct ClockSources {
        Vantor_HostClock* host = nullptr;
        AM_KeyboardToClock* keyboard = nullptr;
        Vantor_LFO* lfo = nullptr;
    };

    void describeEdition(const char* name, const std::string& shownName);
    void describeMultiOutputs();

    // Vantor1_Modules.cpp: one graph for each edition, and what they share
    void createMonophonicGraph(AM_MainLoopCircuit& root);
    void createMultiOutputGraph(AM_MainLoopCircuit& root);
    void createPolyphonicGraph(AM_MainLoopCircuit& root);
    ClockSources addClocks(AM_MainLoopCircuit& root);
    Vantor_Sequencer* addKeyboardLogic(AM_MainLoopCircuit& root, const ClockSources& clocks,
                                       AM_SourceModuleSelector* clock,
                                       IMicroTuningProvider* tuning);
    void addVoiceCircuit(AM_MainLoopCircuit& root, IMicroTuningProvider* tuning);
    void addVoiceModules(AM_AudioObject& circuit);

    // Vantor1_Setup.cpp
    void setupMainEdition();
    void setupMonophonic();
    void setupPolyphonic();
    void setupMultiOutput();
    void followPreference(const char* key, const char* setting, const char* complaint);
    void connectEnvelopes();

    Modules modules_;
};
