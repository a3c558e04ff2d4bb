// What each statement of a sound does to the engine.
#include "sounds/SoundDesk.h"

#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/formats/AM_Parser.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "AudioModulesFrame/stock/AM_GridStructure.h"

#include <algorithm>
#include <stdexcept>

namespace {

// What a module's preset doesn't name stays. The conditioner's gain sets the level of each sound.
std::string withoutGain(std::string preset) {
    // The line break in front makes sure that a whole name matches, not the end of a longer one.
    // It is erased with the line while the break after it stays: "A=1\nGain=5\nB=2" becomes
    // "A=1\nB=2". A preset without such a line makes erase throw std::out_of_range.
    const size_t line = preset.find("\nGain=");
    return preset.erase(line, preset.find('\n', line + 1) - line);
}

}  // namespace

SoundDesk::SoundDesk(Edition edition, const Sound& sound)
    : engine_(static_cast<uint32_t>(edition)) {
    // The order matters: the engine is engaged, then set to its defaults, and the statements come
    // last, since loading a state after them would undo them. Later statements override earlier
    // ones.
    engine_.engage();
    engine_.states().setStateInfo("#cm=main\n", LoadMode::preset);  // all else takes its default
    addText(MetaText::bank, "Factory", "");
    addText(MetaText::author, productMaker, "");
    for (const Statement& statement : sound.statements)
        apply(statement);
}

void SoundDesk::apply(const Statement& statement) {
    const auto& [word, rest] = statement;
    // The words handled here are reserved. Whatever else begins a statement is taken for the name
    // of a module.
    if (word == "about") {
        addText(MetaText::description, rest, " ");
    } else if (word == "usage") {
        addText(MetaText::usage, rest, " ");
    } else if (word == "tags") {
        addTags(rest);
    } else if (word == "mod") {
        addModulation(rest);
    } else if (word == "effects") {
        setEffects(splitIntoWords(rest));
    } else if (word == "steps") {
        setSteps(splitIntoWords(rest));
    } else {
        // "OscA Freq=20 Level=1" sets two parameters of OscA. A setting without "=" ends in
        // std::out_of_range from at, and one without a number in an exception from std::stof.
        for (const std::string& setting : splitIntoWords(rest)) {
            const std::vector<std::string> sides = splitAndTrim(setting, '=');
            set(word, sides.at(0), std::stof(sides.at(1)));
        }
    }
}

void SoundDesk::addText(MetaText kind, const std::string& text, const char* separator) {
    std::string& whole = texts_[static_cast<size_t>(kind)];
    // Text that is already contained is left out, even as part of a longer one: "warm" adds
    // nothing after "warm pad". An empty text adds nothing either.
    if (whole.find(text) == whole.npos)
        whole += (whole.empty() ? "" : separator) + text;
}

void SoundDesk::addTags(const std::string& lists) {
    // The lists between the slashes belong to these kinds by their order, as in "Bass, Lead /
    // Arpeggio / Warm". With a fourth list, kinds.at throws.
    constexpr std::array kinds{MetaText::categories, MetaText::features, MetaText::character};
    size_t kind = 0;
    for (const std::string& list : splitAndTrim(lists, '/')) {
        std::string& whole = texts_[static_cast<size_t>(kinds.at(kind++))];
        for (const std::string& tag : splitAndTrim(list, ',')) {
            // Compares whole tags, unlike addText, so "Bass" is added even if "Sub Bass" is there.
            if (std::ranges::count(splitAndTrim(whole, ','), tag) == 0)
                whole += (whole.empty() ? "" : ", ") + tag;
        }
    }
}

// "Filter Envelope > OscA Freq 20"
void SoundDesk::addModulation(const std::string& route) {
    // The example above splits into the source "Filter Envelope" and the words OscA, Freq and 20.
    // As the first route it sets Source, Dest1 and Depth1 of MM1. The words are split at spaces,
    // so the target's names can't contain one, while the source's name can.
    const std::vector<std::string> sides = splitAndTrim(route, '>');
    const std::vector<std::string> target = splitIntoWords(sides.at(1));
    const int source = engine_.modules().findModSource(sides[0].c_str());
    // The engine numbers its sources from 1; 0 means that none was found.
    if (source == 0)
        throw std::runtime_error("there is no source " + sides[0]);
    // Slots are taken in the order of the statements, from MM1 on. When the engine has no further
    // slot, findParameter throws inside set.
    const std::string slot = "MM" + std::to_string(++numSlots_);
    set(slot, "Source", static_cast<float>(source));
    set(slot, "Dest1", static_cast<float>(findParameter(target.at(0), target.at(1))));
    set(slot, "Depth1", std::stof(target.at(2)));
}

// The others stay on the grid, switched off.
void SoundDesk::setEffects(const std::vector<std::string>& effects) {
    const AM_ParamIndex index = findParameter("FXGrid", "Grid");
    // A copy, since the engine hands out its grid as const. It goes back as a whole at the end, so
    // an unknown effect throws before the engine's grid has changed.
    auto grid =
        *static_cast<const GridStructure*>(engine_.parameters().getParameterValueComplex(index));
    // Clears just this flag and leaves the others as they are. The named effects get it back
    // below, so their order in the statement doesn't matter.
    for (auto& row : grid.cells)
        row[0].flags &= ~AM_Grid_Active;
    for (const std::string& effect : effects) {
        GridCell* const cell = grid.findCell(effect);
        if (!cell)
            throw std::runtime_error("there is no effect " + effect);
        cell->flags |= AM_Grid_Active;
    }
    engine_.parameters().setParameterValueComplex(index, &grid, sizeof(grid));
}

void SoundDesk::setSteps(const std::vector<std::string>& steps) {
    // A step is a note number with at most one mark: "60!" is accented, "60." soft, "60~" tied and
    // "-" a rest.
    constexpr float plain = 0, rest = 1, tied = 2;
    constexpr float accented = 127, ordinary = 90, soft = 55;
    set("Seq1", "NumStps", static_cast<float>(steps.size()));
    for (size_t i = 0; i < steps.size(); ++i) {
        const std::string& step = steps[i];
        const std::string number = std::to_string(i + 1);
        // The last character alone decides, so a step can't be both tied and accented. A plain
        // "60" ends in a digit and gets ordinary velocity. std::stoi stops at the mark and reads
        // the number before it.
        const char mark = step.back();
        set("Seq1", "Type" + number, mark == '-' ? rest : mark == '~' ? tied : plain);
        set("Seq1", "Note" + number, mark == '-' ? 0.0f : static_cast<float>(std::stoi(step)));
        set("Seq1", "Velo" + number, mark == '!' ? accented : mark == '.' ? soft : ordinary);
    }
}

AM_ParamIndex SoundDesk::findParameter(const std::string& module,
                                       const std::string& parameter) const {
    const AM_ParamIndex index =
        engine_.parameters().getParameterIndex(module.c_str(), parameter.c_str());
    // Caught here, so that a misspelt name in a table ends the run with its full name instead of
    // passing a negative index on.
    if (index < 0)
        throw std::runtime_error("there is no parameter " + module + " " + parameter);
    return index;
}

void SoundDesk::set(const std::string& module, const std::string& parameter, float value) {
    const AM_ParamIndex index = findParameter(module, parameter);
    const ParamInfo& info = *engine_.parameters().getParamInfo(index);
    // Both limits are allowed. A value outside is refused, not clamped, so a mistake in a table
    // doesn't go unnoticed.
    if (value < info.minValue || value > info.maxValue)
        throw std::runtime_error(module + " " + parameter + " is out of its range");
    engine_.parameters().setParameterValue(index, value);
}

std::string SoundDesk::savePreset() {
    // These are views of texts_, good for the call below.
    std::array<std::string_view, numMetaTexts> texts;
    std::ranges::copy(texts_, texts.begin());
    return writePresetMeta(texts) + saveState();
}

std::string SoundDesk::saveState() {
    // Takes off the texts that the engine may put in front, or savePreset would write them twice.
    // The result is copied within the statement, while the string it came from still exists.
    return std::string(readPresetMeta(engine_.states().getStateInfo()).body);
}

std::string SoundDesk::saveModule(const std::string& module) {
    const ModuleInfo* const info = engine_.modules().findModuleIndex(module.c_str());
    if (!info)
        throw std::runtime_error("there is no module " + module);
    // getStateInfo writes the selected module, so this has to come before it. The selection isn't
    // restored afterwards.
    engine_.getParaMan()->setCoreValue(CoreParameter::selectedModule,
                                       static_cast<float>(info->moduleID));
    return module == "ZazoRar" ? withoutGain(engine_.states().getStateInfo())
                               : engine_.states().getStateInfo();
}

std::filesystem::path SoundDesk::placeOfModule(const std::string& module,
                                               const std::filesystem::path& sound) const {
    const ModuleInfo* const info = engine_.modules().findModuleIndex(module.c_str());
    if (!info)
        throw std::runtime_error("there is no module " + module);
    // Of the sound's own path just the last part is kept: "Pattern/Acid" ends up as "Acid" in the
    // folder of its module type.
    return std::filesystem::path(AM_Parser::modulePresetTypeName(info->longName)) /
           sound.filename();
}
