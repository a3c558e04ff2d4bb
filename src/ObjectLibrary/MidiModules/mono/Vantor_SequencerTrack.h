// A pattern of the step sequencer.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <string>
#include <string_view>

// Its steps are parameters, so that presets hold them and hosts may automate them. Audio thread,
// unless noted.
class Vantor_SequencerTrack : public AM_AudioObject {
public:
    static constexpr int maxSteps = 32;

    enum class StepType : int32_t { noteOn, rest, tied };
    struct Step {
        int note = 48;
        int velocity = 90;
        StepType type = StepType::noteOn;
    };

    // Numbers count from 1.
    Vantor_SequencerTrack(AM_AudioMan* owner, int number);

    // The step that plays, or is to be recorded next; then it may be maxSteps.
    int getStepIndex() const { return stepIndex_; }
    void setStepIndex(int index);

    int getNumSteps();
    void setNumSteps(int count);
    Step getStep(int index);
    void setStepValues(int index, int key, int velocity, StepType type);
    // The key that plays the pattern as it was recorded.
    int getTransposeRoot();
    // Keys beyond the parameter's range move by octaves. Returns by how many semitones.
    int setTransposeRoot(int key);

    void* getParameterPointer(uint32_t index) override;
    void initialize() override;
    void handleRequest(uint32_t request, int32_t value) override;

    // The pattern's buttons; any thread but the audio thread, as for messages from the editor.
    void setParameter(uint32_t index, float value) override;
    void receiveCom(const char* command, const char* value) override;

private:
    int getInteger(uint32_t index) { return static_cast<int>(getParameterFloat(index)); }

    void rotate(int distance);
    void clear();
    std::string writeSection() const;
    void readSection(std::string_view text);

    int stepIndex_ = 0;
    float shownStep_ = 0.0f;
};
