// The user's preferences and the developers' overrides at work in an instance.
#pragma once

#include "AudioModulesFrame/basics/AM_EngineInterfaces.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <string_view>
#include <vector>

class AM_AudioMan;
class AM_PreferencesAudio;
class AudioPrefEnum;
struct AM_InstanceRecord;

// One for each instance; the instances of an edition share the preferences themselves. Main thread,
// except where any thread is named.
class AM_EnginePreferences {
public:
    explicit AM_EnginePreferences(AM_AudioMan& manager);

    void setOverride(uint32_t index, uint32_t value);
    // Any thread.
    uint32_t getOverride(uint32_t index) const {
        return index < AM_numOverrides ? overrides_[index].load(std::memory_order_relaxed) : 0;
    }

    void setPreference(std::string_view key, std::string_view valueName);
    const AudioPrefEnum* getPreference(std::string_view key) const;  // any thread
    bool isPreferenceOn(std::string_view key) const;  // false too when the edition lacks it

    // A text message to the editor, and one from it.
    void messageToInterCom(std::string_view addressees, std::string_view command,
                           std::string_view value);
    void receiveCom(std::string_view command, const char* value);

    // The steps of `engage`: before the parameters are there, and when the modules are ready.
    void attachPreferences();
    void loadPreferences();
    // What other instances and other programs have set. Once a second.
    void followPreferences();

    // Audio thread: the host's blocks need the base latency from now on. With the next tick the
    // preference and the editor hear of it.
    void forceBaseLatency();
    void reportForcedLatency();

private:
    AM_PreferencesAudio* getShared() const;  // the edition's; null when it has none
    void applyPreference(const AudioPrefEnum& value);
    void loadSharedSettings(AM_InstanceRecord& record);
    void loadDefaultPreset();
    void printPublishedParameters() const;
    void reportPreference(const char* key);
    void askForMissingFolders();

    AM_AudioMan& manager_;
    std::array<std::atomic<uint32_t>, AM_numOverrides> overrides_{};
    std::atomic<bool> latencyForced_{false};
    std::vector<const AudioPrefEnum*> appliedPreferences_;
};
