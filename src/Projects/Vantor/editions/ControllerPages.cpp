// What hosts and hardware controllers show of an instance: pages of eight knobs.
#include "AudioModulesFrame/description/AM_ControllerPages.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "Projects/Vantor/editions/Vantor1_AudioMan.h"

#include <span>
#include <vector>

namespace {

// Names a parameter by its module and its own name; the engine's parameter is looked up whenever a
// layout is made.
struct Slot {
    const char* module;  // null leaves the place empty
    const char* parameter;
    const char* label = nullptr;  // where the parameter's name doesn't say enough
};
// Holds a knob's place open. In the mixer it fills the fourth, so that the amp envelope begins at
// the fifth, just as the filter envelope does on its page.
constexpr Slot emptySlot = {nullptr, nullptr};

struct Section {
    const char* name;
    std::vector<Slot> slots;
};

// The slots of a page's sections, empty ones included, add up to eight. The LFO page has six and
// two, the buses three and five.
struct Page {
    const char* name;
    std::vector<Section> sections;
};

// The last pages are those of Vantor-1 alone.
constexpr size_t numCommonPages = 4;

// Built at the first call and shared by all instances, so it may hold nothing that depends on one
// of them. The order matters: Vantor-5 gets the pages from the front, and one inserted before
// "LFO" would push "Osc B" out of its four.
const std::vector<Page>& getPages() {
    static const std::vector<Page> pages = {
        {"Filter",
         {{"Filter",
           {{"Filter", "Cutoff"}, {"Filter", "Reso"}, {"Filter", "EnvAmt"}, {"Filter", "KeyAmt"}}},
          {"Filter env", {{"FEnv", "Atk"}, {"FEnv", "Dec"}, {"FEnv", "Sus"}, {"FEnv", "Rel"}}}}},
        {"Mixer",
         {{"Mixer", {{"MIX", "OscA"}, {"MIX", "OscB"}, {"MIX", "Noise"}, emptySlot}},
          {"Amp env", {{"AEnv", "Atk"}, {"AEnv", "Dec"}, {"AEnv", "Sus"}, {"AEnv", "Rel"}}}}},
        {"Osc A",
         {{"Oscillator A",
           {{"OscA", "Freq"},
            {"OscA", "Oct"},
            {"OscA", "Fine"},
            {"OscA", "SawOn"},
            emptySlot,
            {"OscA", "RectOn"},
            {"OscA", "PWidth"},
            {"OscA", "Sync"}}}}},
        {"Osc B",
         {{"Oscillator B",
           {{"OscB", "Freq"},
            {"OscB", "Oct"},
            {"OscB", "SawOn"},
            {"OscB", "TriOn"},
            {"OscB", "RectOn"},
            {"OscB", "PWidth"},
            {"OscB", "LowFrq"},
            {"OscB", "KPitch"}}}}},
        {"LFO",
         {{"LFO",
           {{"HCLK", "Base"},
            {"LFO", "Freq"},
            {"LFO", "Mode"},
            {"LFO", "Saw"},
            {"LFO", "Triang"},
            {"LFO", "Sqre"}}},
          {"Modulation", {{"Mod", "LfoAmt"}, {"Mod", "LfoDW"}}}}},
        {"Modulation",
         {{"Modulation", {{"Mod", "EnvAmt"}, {"Mod", "OscBAmt"}, {"Mod", "LfoAmt"}, emptySlot}},
          {"Matrix 1", {{"MM1", "Source"}, {"MM1", "Depth1"}}},
          {"Matrix 2", {{"MM2", "Source"}, {"MM2", "Depth1"}}}}},
        {"Buses",
         {{"Sources", {{"Mod", "EnvDW"}, {"Mod", "OscBDW"}, {"Mod", "LfoDW"}}},
          {"Destinations",
           {{"OscA", "FM", "A pitch"},
            {"OscA", "PWM", "A width"},
            {"OscB", "FM", "B pitch"},
            {"OscB", "PWM", "B width"},
            {"Filter", "ModDW", "Cutoff"}}}}},
    };
    return pages;
}

// What the mixer's third knob does depends on a switch.
std::string getNoiseLabel(const AM_AudioMan& engine) {
    const int mode = static_cast<int>(engine.parameters().getParameterValue(
        engine.parameters().getParameterIndex("MIX", "ExtMode")));
    return mode == 1 ? "Feedback" : "Noise";
}

// A matrix depth is called after what it moves.
std::string getDepthLabel(const AM_AudioMan& engine, const char* matrix) {
    // "Dest1" holds the index of the parameter that the matrix moves. A negative one means no
    // target, and that, like an index without a descriptor, leads to the plain "Depth".
    const int target = static_cast<int>(engine.parameters().getParameterValue(
        engine.parameters().getParameterIndex(matrix, "Dest1")));
    const ParamInfo* const parameter =
        target < 0 ? nullptr : engine.parameters().getParamInfo(AM_ParamIndex(target));
    return parameter ? parameter->getDisplayName() : "Depth";
}

std::string getLabel(const AM_AudioMan& engine, const Slot& slot) {
    // A string_view must not be made from a null pointer, which is what an empty slot has here.
    const std::string_view parameter = slot.parameter ? slot.parameter : "";
    if (parameter.empty())
        return "";
    // This test and the next look at the parameter's name alone and come before the slot's own
    // label. So a slot of another module with a parameter called "Noise" would be labelled like
    // the mixer's.
    if (parameter == "Noise")
        return getNoiseLabel(engine);
    if (parameter == "Depth1")
        return getDepthLabel(engine, slot.module);
    // {"OscA", "FM", "A pitch"} gives "A pitch", while {"Filter", "Cutoff"} gives the parameter's
    // display name. The result of the search is used at once, so a slot without a label must name
    // a parameter that the engine has.
    return slot.label
               ? slot.label
               : engine.parameters().findParameter(slot.module, slot.parameter)->getDisplayName();
}

}  // namespace

// Made anew for every call, since labels follow the instance's values. Who asks (the tag) and the
// number of slots make no difference in any edition.
void Vantor1_AudioMan::createControllerLayout(uint32_t, uint32_t,
                                              std::vector<AM_ControllerLayoutPage>& pages) {
    // For Vantor-1M the list stays as the caller passed it.
    if (getEdition() != Edition::vantor1 && getEdition() != Edition::vantor5)
        return;
    // Four pages for Vantor-5, all seven for Vantor-1.
    const size_t numPages = getEdition() == Edition::vantor5 ? numCommonPages : getPages().size();
    for (const Page& page : std::span(getPages()).first(numPages)) {
        // The reference holds only until the next page is appended, so a page is filled completely
        // before the loop goes on.
        AM_ControllerLayoutPage& added = pages.emplace_back(page.name);
        for (const Section& section : page.sections) {
            AM_ControllerLayoutPageSection filled{section.name, {}};
            for (const Slot& slot : section.slots) {
                // Empty slots are added too, with an empty label and no parameter; leaving them
                // out would shift the knobs behind them.
                filled.parameters.push_back(
                    {getLabel(*this, slot),
                     slot.module ? parameters().findParameter(slot.module, slot.parameter)
                                 : nullptr});
            }
            added.addSection(filled);
        }
    }
}
