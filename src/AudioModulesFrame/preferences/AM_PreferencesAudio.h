// The options of the engine that a user sets once for all instances of an edition.
#pragma once

#include "AM_Files/AM_DataFolder.h"
#include "AudioModulesFrame/preferences/AM_MIDIAssign.h"
#include "AudioModulesFrame/preferences/AM_Preferences.h"
#include "AudioModulesFrame/preferences/AM_SmartEnum.h"
#include "AudioModulesFrame/preferences/UnstoredSettings.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

class AM_IParameterProvider;
class iMessageSender;
struct AudioOption;  // AM_PreferencesAudio_Options.cpp: a row of the table of options

// One value of one option of the engine, such as "LIGHT" of "SmoothMidiCtrls". Values live as long
// as the library.
class AudioPrefEnum : public SmartEnum<AudioPrefEnum> {
public:
    AudioPrefEnum(const AudioOption& option, std::string name, int32_t index)
        : SmartEnum(std::move(name)), option_(&option), index_(index) {}

    int32_t getIndex() const { return index_; }
    // The option's name, as files, messages and `AM_EnginePreferences::getPreference` use it.
    const char* getKey() const;
    // The audio manager's override that the option drives; -1 for none.
    int32_t getOverrideIndex() const;
    std::span<const AudioPrefEnum> getEntries() const override;

private:
    const AudioOption* option_;
    int32_t index_;
};

// The options that an edition has, at their defaults, in the order in which they are applied.
std::vector<const AudioPrefEnum*> makeDefaultAudioPreferences(
    const ProcessDescription& description);

// The engine's options of one edition, each set to one of its values, and the edition's MIDI
// assignments. Shared by all instances of the edition until the library is unloaded. Changed on the
// main thread; every thread may read a value.
class AM_PreferencesAudio {
public:
    explicit AM_PreferencesAudio(const ProcessDescription& description);

    const std::string& getSubProductName() const { return names_.subProduct; }

    // The current value of an option; null when the edition doesn't have it.
    const AudioPrefEnum* findPreference(std::string_view key) const;
    // Sets an option by the name of a value; null when either is unknown.
    const AudioPrefEnum* setPreference(std::string_view key, std::string_view valueName);
    // Takes from the preference file what has changed there since the last call.
    void followPreferences(const ProcessDescription& description);
    // The current values, in the order in which they are applied.
    std::vector<const AudioPrefEnum*> getPreferences() const;

    MidiAssignMap& getMidiAssignMap() { return midiAssigns_; }
    // Reads the assignments that earlier sessions have left.
    void loadMidiAssigns(const AM_IParameterProvider& provider);
    // Edits and writes them, and tells editors and instances. What other programs have written
    // stays.
    void editMidiAssigns(const AM_IParameterProvider& provider, iMessageSender* interCom,
                         const std::function<void(MidiAssignMap&)>& edit);
    // Whether assignments that couldn't be written are to be saved once more.
    bool isSavingDue() const { return unstored_.isAttemptDue(); }
    // Takes in what other programs have written.
    void followMidiAssigns(const AM_IParameterProvider& provider, iMessageSender* interCom);
    // Edits of the MIDI assignments, sent by an editor.
    void receiveCom(std::string_view command, std::string_view value, iMessageSender* interCom,
                    const AM_IParameterProvider& provider);

private:
    void announceMidiAssigns(iMessageSender* interCom);
    void editMidiAssign(int32_t position, const AM_IParameterProvider& provider,
                        iMessageSender* interCom, const std::function<void(int32_t)>& edit);

    ProductNames names_;
    MidiAssignMap midiAssigns_;
    UnstoredSettings unstored_;
    static constexpr size_t maximumOptions = 16;
    std::array<std::atomic<const AudioPrefEnum*>, maximumOptions> current_{};
    size_t numOptions_ = 0;

    std::mutex followLock_;
    AM_Platform::FileStamp knownFile_;
    std::vector<AM_StoredPreference> stored_;  // as the file had them
};

// Fills the engine's options from a preference file.
class AudioPreferenceExtractor : public AM_IPreferencesStorage {
public:
    explicit AudioPreferenceExtractor(AM_PreferencesAudio& preferences)
        : preferences_(preferences) {}
    void setPreference(std::string_view section, std::string_view key, std::string_view value,
                       uint32_t id, AM_PreferenceType type) override;
    const char* getPreference(std::string_view, std::string_view, uint32_t) override {
        return nullptr;
    }
    void setAuthor(std::string_view) override {}

private:
    AM_PreferencesAudio& preferences_;
};
