// What a plug-in says about itself: its editions, their versions and busses, and what all live
// instances of one edition share.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

class AM_PreferencesAudio;
class CustomParamTable;

// A four-character code as a number, the first character in the most significant byte.
constexpr uint32_t pluginCode(const char (&text)[5]) {
    return uint32_t(uint8_t(text[0])) << 24 | uint32_t(uint8_t(text[1])) << 16 |
           uint32_t(uint8_t(text[2])) << 8 | uint32_t(uint8_t(text[3]));
}

// A version as three numbers, as text ("1.1.3") and packed as 0xMMmmpp.
struct AM_VersionInfo {
    AM_VersionInfo() = default;
    explicit AM_VersionInfo(uint32_t packedVersion);

    uint32_t packed() const { return major << 16 | minor << 8 | patch; }

    uint32_t major = 0;
    uint32_t minor = 0;
    uint32_t patch = 0;
    std::string text = "0.0.0";
};

// One edition that a plug-in factory can offer. Read-only once the library is loaded.
struct PluginDefinition {
    uint32_t isEffect = 0;  // 0: an instrument
    uint32_t pluginCode = 0;
    std::string name;  // also the suffix of every identifier
    uint32_t manufacturerCode = 0;
    std::string vendor;
    uint32_t inputBusses = 0;
    uint32_t channelsPerBus = 2;
    uint32_t secondChannelCount = 2;
    uint32_t outputBusses = 1;
    AM_VersionInfo version;
    std::string description;
    std::string productUrl;
    std::string manualUrl;
    std::string supportUrl;
    std::vector<std::string> features;  // words such as "instrument", "polyphonic"
};

// The process-wide list of editions, at most 32. The product adds its records while the library
// loads, in the order in which factories shall offer them; afterwards every thread may read.
bool addPluginDefinition(PluginDefinition definition);
size_t countPluginDefinitions();
const PluginDefinition* getPluginDefinition(size_t index);
const PluginDefinition* findPluginDefinition(std::string_view name);
const PluginDefinition* findPluginDefinition(uint32_t code);

// Exported for installers: the name of an edition, null behind the last one; the build's number.
extern "C" __attribute__((visibility("default"))) const char* getPlugName(int32_t index);
extern "C" __attribute__((visibility("default"))) int32_t getBuildNo();

// The static facts of one instance. The audio manager owns it; the product fills it before
// `engage`, formats read it, and editors keep a copy. Names have at most 31 characters.
struct ProcessDescription {
    std::string displayName = "AM_Plugin";  // with edition and version, as hosts show it
    std::string makerName = "Tolvane";
    std::string productName = "AM_PluginComponent";
    std::string subProductName = "AM_Plugin";  // the edition; names its files and preferences

    uint32_t inputBusses = 1;
    uint32_t outputBusses = 1;
    uint32_t channelsPerBus = 2;
    uint32_t secondChannelCount = 2;
    uint32_t minimumChannelsPerBus = 0;

    uint32_t latency = 16;       // samples, as reported to the host; also the bypass delay
    uint32_t presetVersion = 0;  // packed program version, stored with presets

    bool hasModSources = false;  // offers "Control A Default" and "Control B Default"
    bool isInstrument = false;
    bool modulePrefixedParameterNames = false;  // "Module:Parameter" where hosts show flat lists
    bool guiEditor = false;                     // editors may be edited themselves
};

// One preset that a MIDI program change selects.
struct AM_MidiProgram {
    // Where programs are counted through all banks.
    static constexpr int32_t perBank = 128;
    static constexpr int32_t none = -1;

    std::string name;  // "bank:program file name", at most 63 characters
    int32_t bank = 0;
    int32_t program = 0;
    std::vector<std::byte> snapshot;  // the parameter manager's binary snapshot
};

// What the live instances of one plug-in code share. Audio threads read copies of it.
struct AM_InstanceRecord {
    uint32_t pluginCode = 0;  // 0: free
    std::atomic<uint32_t> instanceCount{0};
    std::mutex lock;                                     // of the next four
    std::unique_ptr<CustomParamTable> publicParameters;  // null until the first instance is set up
    std::vector<std::filesystem::path> midiBankFolders;
    std::shared_ptr<const std::vector<AM_MidiProgram>> midiPrograms;
    AM_PreferencesAudio* preferences = nullptr;  // lives until the library is unloaded
};

// Count an instance in and out; the last one to go releases the shared tables. Null when 32 other
// plug-in codes have their records already.
AM_InstanceRecord* acquireInstanceRecord(uint32_t pluginCode);
void releaseInstanceRecord(AM_InstanceRecord* record);

// The engine's preferences of an edition, made on first use. Null when 32 other editions have
// theirs.
AM_PreferencesAudio* findAudioPreferences(const ProcessDescription& description);
