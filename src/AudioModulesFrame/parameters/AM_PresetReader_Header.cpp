// The lines of a preset that name no parameter: where it comes from, its sources, its sections.
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/formats/AM_SourceNames.h"
#include "AudioModulesFrame/parameters/AM_ModulePreset.h"
#include "AudioModulesFrame/parameters/AM_PresetReader.h"

#include <algorithm>
#include <charconv>

struct PresetReader::HeaderLine {
    std::string_view name;
    void (PresetReader::*read)(std::string_view value);
};

const PresetReader::HeaderLine* PresetReader::findHeaderLine(std::string_view name) {
    static constexpr HeaderLine lines[] = {
        {"#AM", &PresetReader::readProduct},          {"#nm", &PresetReader::readSourceCount},
        {"#nv", &PresetReader::readRestrictedCount},  {"#ms", &PresetReader::readSource},
        {"#mv", &PresetReader::readRestrictedSource}, {"#defaults", &PresetReader::readDefaults},
        {"#Vers", &PresetReader::readVersion},        {"#patchname", &PresetReader::readPatchNamed},
        {"#lock", &PresetReader::readLock},           {"#cm", &PresetReader::readSection},
    };
    const auto found = std::ranges::find(lines, name, &HeaderLine::name);
    return found == std::end(lines) ? nullptr : found;
}

void PresetReader::readLine(std::string_view name, std::string_view value) {
    if (const HeaderLine* header = findHeaderLine(name)) {
        (this->*header->read)(value);
    } else if (const ParamInfo* info = findParameter(name)) {
        manager_.getTable()[info->ParamID].setFlag(ParamFlag::unnamed, false);
        if (isApplicable(*info))
            applyText(*info, value);
    } else if (manager_.acceptsEditorLines_ && name.starts_with('!')) {
        readDeveloperCommand(name, value);
    }
}

// --- Presets of other products

// Before any line is read: the adapter may have a say in what becomes of unnamed parameters.
void PresetReader::findAdapter(std::string_view body) {
    constexpr std::string_view mark = "#AM=";
    constexpr size_t maxNameLength = 31;
    const size_t position = body.find(mark);
    if (position == body.npos)
        return;
    std::string_view name = body.substr(position + mark.size(), maxNameLength);
    const auto end = std::ranges::find_if(
        name, [](char character) { return static_cast<unsigned char>(character) < ' '; });
    name = name.substr(0, end - name.begin());
    if (name == owner_.getProcessDescription().subProductName)
        return;
    AM_STD::trace("seeking for a PresetAdapter for '%s'", name);
    useAdapter(name);
}

void PresetReader::useAdapter(std::string_view productName) {
    adapter_ = owner_.states().findPresetAdapter(productName);
    if (!adapter_)
        return;
    AM_STD::trace("FOUND IT");
    adapter_->begin(manager_);
    if (!adapter_->usesDefaults()) {
        AM_STD::trace("no defaults");
        defaults_ = Defaults::keep;
    }
}

void PresetReader::readProduct(std::string_view value) {
    AM_STD::trace("Preset from '%s'", value);
}

// --- Modulation sources

void PresetReader::SourceMap::start(std::string_view countText) {
    count = std::max(toInteger(countText), 0);
    numbers.clear();
}

void PresetReader::SourceMap::add(std::optional<int32_t> number) {
    if (numbers.size() < static_cast<size_t>(count))
        numbers.push_back(number.value_or(0));
}

// Nothing beyond the preset's list; "none" for a source that the list has left out.
std::optional<int32_t> PresetReader::SourceMap::find(int32_t number) const {
    if (number < 0 || number >= count)
        return std::nullopt;
    return static_cast<size_t>(number) < numbers.size() ? numbers[number] : 0;
}

void PresetReader::readSourceCount(std::string_view value) {
    sources_.start(value);
    // These presets don't say where they come from, but all have the same list.
    constexpr int32_t numVarnowSources = 13;
    if (isWhole_ && sources_.count == numVarnowSources && !adapter_ &&
        owner_.getProcessDescription().subProductName == "LumbrickVA") {
        AM_STD::trace("importing Varnow preset into LumbrickVA\n");
        useAdapter("Varnow");
    }
}

void PresetReader::readRestrictedCount(std::string_view value) {
    restrictedSources_.start(value);
}

void PresetReader::readSource(std::string_view value) {
    const std::optional<int32_t> number = findPresetSource(value, manager_.getSources());
    if (!number)
        AM_STD::trace("ALERT! Can't find Modulation Source '%s'", value);
    sources_.add(number);
}

void PresetReader::readRestrictedSource(std::string_view value) {
    const std::optional<int32_t> number = findPresetSource(value, manager_.getRestrictedSources());
    if (!number)
        AM_STD::trace("ALERT! '%s' is not a known VCA Source", value);
    restrictedSources_.add(number);
}

// --- Single settings

void PresetReader::readDefaults(std::string_view value) {
    if (value == "yes" && defaults_ != Defaults::reset) {
        markUnnamed();
        defaults_ = Defaults::reset;
    } else if (value == "no") {
        if (defaults_ == Defaults::reset)
            forgetUnnamed();
        defaults_ = Defaults::keep;
    }
}

// Before the first value is set: a whole preset resets what it doesn't name, unless it says no.
void PresetReader::decideDefaults() {
    if (defaults_ == Defaults::undecided)
        readDefaults("yes");
}

void PresetReader::readVersion(std::string_view value) {
    std::from_chars(value.data(), value.data() + value.size(), version_, 16);
    if (adapter_)
        adapter_->versionRead(version_);
}

void PresetReader::readPatchNamed(std::string_view value) {
    if (value == "yes" || value == "no")
        manager_.setCoreValue(CoreParameter::presetNamed, value == "yes" ? 1.0f : 0.0f);
}

void PresetReader::readLock(std::string_view value) {
    constexpr size_t lastSeparator = 7;
    const size_t separator = value.rfind(':', lastSeparator);
    if (mode_ != LoadMode::fullState || separator == value.npos)
        return;
    const std::string module(value.substr(0, separator));
    const std::string parameter(value.substr(separator + 1));
    if (const ParamInfo* info =
            owner_.parameters().findParameter(module.c_str(), parameter.c_str()))
        manager_.getTable()[info->ParamID].setFlag(ParamFlag::locked, true);
    else
        AM_STD::trace("#lock, no Param found : '%s:%s'\n", module, parameter);
}

// --- Sections

void PresetReader::readSection(std::string_view value) {
    decideDefaults();
    if (selected_ == 0) {
        module_ = findSection(value);
    } else {
        module_ = findSelectedSection(value);
        hasEnded_ = module_ == nullptr;
    }
    manager_.currentModule_ = module_ ? static_cast<int32_t>(module_->getModuleID()) : -1;
}

AM_AudioObject* PresetReader::findSection(std::string_view name) {
    std::string moduleName(name);
    if (moduleName == "COsc1")
        moduleName = "OSC1";
    else if (moduleName == "COsc2")
        moduleName = "OSC2";
    translatesNames_ = adapter_ && adapter_->enterModule(moduleName);
    const ModuleInfo* info = owner_.modules().findModuleIndex(moduleName.c_str());
    return info ? owner_.modules().getModuleByIndex(static_cast<int>(info->moduleID)) : nullptr;
}

// The preset of one module may be loaded into another one of its kind. Its sections bear the names
// of families, so that several can have the same name: each then belongs to the next member.
AM_AudioObject* PresetReader::findSelectedSection(std::string_view name) {
    enum Rank { none, similar, sameAgain, sameFamily, same };
    AM_AudioObject* best = nullptr;
    Rank bestRank = none;
    for (int32_t i = 0; i < owner_.modules().getNumModules(); ++i) {
        AM_AudioObject& module = *owner_.modules().getModuleByIndex(i);
        if (!isWithinModule(module, selected_))
            continue;
        const bool isFinished = std::ranges::count(finishedSections_, &module) != 0;
        Rank rank = module.matchesShortName(name) ? similar : none;
        if (module.hasName(name))
            rank = isFinished ? sameAgain : same;
        else if (!isFinished && getModuleFamily(module.getShortName()) == name)
            rank = sameFamily;
        if (rank > bestRank) {
            best = &module;
            bestRank = rank;
        }
    }
    if (best)
        finishedSections_.push_back(best);
    return best;
}

// --- Lines of a developer's start-up preset

void PresetReader::readDeveloperCommand(std::string_view name, std::string_view value) {
    struct Command {
        std::string_view name;
        std::string_view value;  // empty: any other
        AM_Override option;
        uint32_t setting;
    };
    static constexpr Command commands[] = {
        {"!EDITOR", "YES", AM_Override_GuiEditor, 1},
        {"!MIDI_LATENCY_OFFSET", "NO", AM_Override_NoEventOffset, 1},
        {"!MIDI_LATENCY_OFFSET", "", AM_Override_NoEventOffset, 0},
        {"!DEBUG_SOME_MIDI_NOTE_CASES", "YES", AM_Override_DebugMidiNotes, 1},
        {"!PRINT_PUBLIC_PARAMS", "YES", AM_Override_PrintParameters, 1},
        {"!PRINT_BINARY_STATE", "YES", AM_Override_PrintBinaryState, 1},
        {"!SMOOTH_MIDI_CTRLS", "OFF", AM_Override_LaneSmoothing, 0},
        {"!SMOOTH_MIDI_CTRLS", "LIGHT", AM_Override_LaneSmoothing, 1},
        {"!SMOOTH_MIDI_CTRLS", "SMOOTH", AM_Override_LaneSmoothing, 2},
    };
    const auto command = std::ranges::find_if(commands, [=](const Command& each) {
        return each.name == name && (each.value.empty() || each.value == value);
    });
    const int32_t number = toInteger(value);
    if (command != std::end(commands))
        owner_.preferences().setOverride(command->option, command->setting);
    else if (name == "!EDITOR_WIDTH" && number > 0)
        owner_.preferences().setOverride(AM_Override_EditorWidth, static_cast<uint32_t>(number));
    else if (name == "!EDITOR_HEIGHT" && number > 0)
        owner_.preferences().setOverride(AM_Override_EditorHeight, static_cast<uint32_t>(number));
}
