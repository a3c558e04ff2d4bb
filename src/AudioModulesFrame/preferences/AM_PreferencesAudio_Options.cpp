// The table of the engine's options: who offers them, their values and their defaults.
#include "AudioModulesFrame/basics/AM_EngineInterfaces.h"
#include "AudioModulesFrame/description/AM_MidiControllerNames.h"
#include "AudioModulesFrame/description/AM_PluginDefinition.h"
#include "AudioModulesFrame/preferences/AM_PreferencesAudio.h"

#include <deque>

namespace {

using Names = std::span<const char* const>;

constexpr const char* noYes[] = {"NO", "YES"};
constexpr const char* smoothing[] = {"OFF", "LIGHT", "SMOOTH"};
constexpr const char* conversions[] = {"off", "display both", "converted only"};
constexpr const char* tagging[] = {"never", "on load", "if empty"};
constexpr const char* threadCounts[] = {"2", "3", "4", "5", "6", "7", "8"};
// Stays empty here. AudioOption takes an empty span as the sign to build the values at run time,
// from "none" and getMidiCCNames().
constexpr Names midiControllers;  // "none" and the names of all controllers

bool always(const ProcessDescription&) {
    return true;
}
bool hasModSources(const ProcessDescription& description) {
    return description.hasModSources;
}
bool isEffect(const ProcessDescription& description) {
    return !description.isInstrument;
}
bool isVantor1(const ProcessDescription& description) {
    return description.subProductName == "Vantor-1";
}
bool isVantor5(const ProcessDescription& description) {
    return description.subProductName == "Vantor-5";
}

// One option as constant data. AudioOption turns it into the values that callers get, and keeps a
// reference to it, so a row has to outlive its option.
struct OptionRow {
    const char* key;
    Names names;
    // Counted from `firstIndex`, not from the start of `names`.
    int32_t defaultIndex;
    bool (*isOffered)(const ProcessDescription&) = always;
    int32_t overrideIndex = -1;
    // The index that the first name gets; the names after it count up from there.
    int32_t firstIndex = 0;
};

// In the order in which the options are applied.
constexpr OptionRow rows[] = {
    {"SmoothMidiCtrls", smoothing, 1, always, AM_Override_LaneSmoothing},
    {"BaseLatencyBuffer16", noYes, 1, always, AM_Override_BaseLatency},
    {"Control A Default", midiControllers, 2, hasModSources},
    {"Control B Default", midiControllers, 11, hasModSources},
    {"RT Latency Compensation", noYes, 0, isEffect},
    {"PrefixParamNamesWithModule", noYes, 1},
    {"ShortModuleName", noYes, 1},
    {"Convert Units", conversions, 0},
    {"Auto Tag Features", tagging, 0},
    {"SequencerAutoRoot", noYes, 1, isVantor1},
    {"Sleepy Default", noYes, 0, isVantor1},
    {"Number Of Threads", threadCounts, 4, isVantor5, -1, 2},
    {"HQ Default", noYes, 0},
};

}  // namespace

// Holds a row's values, each made with a reference to this object, through which AudioPrefEnum
// finds its key, its override and its siblings.
struct AudioOption {
    explicit AudioOption(const OptionRow& source) : row(source) {
        int32_t index = row.firstIndex;
        for (const char* const name : row.names)
            values.emplace_back(*this, name, index++);
        if (!row.names.empty())
            return;
        // "none" takes 0 and a controller its own number, whereas getDefault() goes by position.
        // The two agree only as long as the controllers are numbered from 1 without gaps.
        values.emplace_back(*this, "none", 0);
        for (const MidiControllerName& controller : getMidiCCNames())
            values.emplace_back(*this, controller.name, controller.number);
    }
    // A copy's values would still refer to the option they were made for.
    AudioOption(const AudioOption&) = delete;
    AudioOption& operator=(const AudioOption&) = delete;

    // "Number Of Threads" has the default 4 and starts at 2, so this picks values[2], which is
    // "4".
    const AudioPrefEnum& getDefault() const { return values[row.defaultIndex - row.firstIndex]; }

    const OptionRow& row;
    std::vector<AudioPrefEnum> values;
};

const char* AudioPrefEnum::getKey() const {
    return option_->row.key;
}

int32_t AudioPrefEnum::getOverrideIndex() const {
    return option_->row.overrideIndex;
}

std::span<const AudioPrefEnum> AudioPrefEnum::getEntries() const {
    return option_->values;
}

std::vector<const AudioPrefEnum*> makeDefaultAudioPreferences(
    const ProcessDescription& description) {
    // Built once, on the first call. The options never move afterwards, so the returned pointers
    // stay good while the process runs.
    static const std::deque<AudioOption> options(std::begin(rows), std::end(rows));
    std::vector<const AudioPrefEnum*> defaults;
    for (const AudioOption& option : options) {
        // Rows that aren't offered leave no gap, so a position in the result isn't a position in
        // `rows`.
        if (option.row.isOffered(description))
            defaults.push_back(&option.getDefault());
    }
    return defaults;
}
