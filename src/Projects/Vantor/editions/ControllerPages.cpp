// What hosts and hardware controllers show of an instance: pages of eight knobs.
#include "AudioModulesFrame/description/AM_ControllerPages.h"
#include "Projects/Vantor/editions/Vantor1_AudioMan.h"

#include <span>
#include <vector>

namespace {

struct Slot {
    const char* module;  // null leaves the place empty
    const char* parameter;
    const char* label;
};
constexpr Slot emptySlot = {nullptr, nullptr, ""};

struct Section {
    const char* name;
    std::vector<Slot> slots;
};

struct Page {
    const char* name;
    std::vector<Section> sections;
};

// The last pages are those of Vantor-1 alone.
constexpr size_t numCommonPages = 4;

const std::vector<Page>& getPages() {
    static const std::vector<Page> pages = {
        {"Filter",
         {{"Filter",
           {{"Filter", "Cutoff", "Cutoff"},
            {"Filter", "Reso", "Reso"},
            {"Filter", "EnvAmt", "Env Amt"},
            {"Filter", "KeyAmt", "Key Amt"}}},
          {"Envelope",
           {{"FEnv", "Atk", "Attack"},
            {"FEnv", "Dec", "Decay"},
            {"FEnv", "Sus", "Sustain"},
            {"FEnv", "Rel", "Release"}}}}},
        {"MixAmp",
         {{"Mixer",
           {{"MIX", "OscA", "OSC A"},
            {"MIX", "OscB", "OSC B"},
            {"MIX", "Noise", "Noise"},
            emptySlot}},
          {"Amp Env",
           {{"AEnv", "Atk", "Attack"},
            {"AEnv", "Dec", "Decay"},
            {"AEnv", "Sus", "Sustain"},
            {"AEnv", "Rel", "Release"}}}}},
        {"OSCA",
         {{"Oscillator A",
           {{"OscA", "Freq", "Frequency"},
            {"OscA", "Oct", "Octave"},
            {"OscA", "Fine", "Fine"},
            {"OscA", "SawOn", "Saw"},
            emptySlot,
            {"OscA", "RectOn", "Pulse"},
            {"OscA", "PWidth", "PW"},
            {"OscA", "Sync", "Sync"}}}}},
        {"OSCB",
         {{"Oscillator B",
           {{"OscB", "Freq", "Frequency"},
            {"OscB", "Oct", "Octave"},
            {"OscB", "SawOn", "Saw"},
            {"OscB", "TriOn", "Triangle"},
            {"OscB", "RectOn", "Pulse"},
            {"OscB", "PWidth", "PW"},
            {"OscB", "LowFrq", "Low"},
            {"OscB", "KPitch", "KYBD"}}}}},
        {"LFO",
         {{"LFO",
           {{"HCLK", "Base", "HostSync"},
            {"LFO", "Freq", "FreeRate"},
            {"LFO", "Mode", "Sync"},
            {"LFO", "Saw", "Saw"},
            {"LFO", "Triang", "Triangle"},
            {"LFO", "Sqre", "Pulse"}}},
          {"Mod LFO", {{"Mod", "LfoAmt", "Depth"}, {"Mod", "LfoDW", "Route"}}}}},
        {"Mod Depth",
         {{"Modulation",
           {{"Mod", "EnvAmt", "VCF Env"},
            {"Mod", "OscBAmt", "OSC B"},
            {"Mod", "LfoAmt", "LFO"},
            emptySlot}},
          {"Perform1", {{"MM1", "Source", "Source"}, {"MM1", "Depth1", "Depth"}}},
          {"Perform2", {{"MM2", "Source", "Source"}, {"MM2", "Depth1", "Depth"}}}}},
        {"Mod Bus",
         {{"Sources",
           {{"Mod", "EnvDW", "VCF Env"}, {"Mod", "OscBDW", "OSC B"}, {"Mod", "LfoDW", "LFO"}}},
          {"Targets",
           {{"OscA", "FM", "A Freq"},
            {"OscA", "PWM", "A PWM"},
            {"OscB", "FM", "B Freq"},
            {"OscB", "PWM", "B PWM"},
            {"Filter", "ModDW", "Cutoff"}}}}},
    };
    return pages;
}

// What the mixer's third knob does depends on a switch.
std::string getNoiseLabel(const AM_AudioMan& engine) {
    const int mode =
        static_cast<int>(engine.getParameterValue(engine.getParameterIndex("MIX", "ExtMode")));
    return mode == 1 ? "Feedback" : "Noise";
}

// A matrix depth is called after what it moves.
std::string getDepthLabel(const AM_AudioMan& engine, const char* matrix) {
    const int target =
        static_cast<int>(engine.getParameterValue(engine.getParameterIndex(matrix, "Dest1")));
    const ParamInfo* const parameter =
        target < 0 ? nullptr : engine.getParamInfo(AM_ParamIndex(target));
    return parameter ? parameter->longName : "Depth";
}

std::string getLabel(const AM_AudioMan& engine, const Slot& slot) {
    const std::string_view parameter = slot.parameter ? slot.parameter : "";
    if (parameter == "Noise")
        return getNoiseLabel(engine);
    if (parameter == "Depth1")
        return getDepthLabel(engine, slot.module);
    return slot.label;
}

}  // namespace

// Made anew for every call, since labels follow the instance's values.
void Vantor1_AudioMan::createControllerLayout(uint32_t, uint32_t,
                                              std::vector<AM_ControllerLayoutPage>& pages) {
    if (getEdition() != Edition::vantor1 && getEdition() != Edition::vantor5)
        return;
    const size_t numPages = getEdition() == Edition::vantor5 ? numCommonPages : getPages().size();
    for (const Page& page : std::span(getPages()).first(numPages)) {
        AM_ControllerLayoutPage& added = pages.emplace_back(page.name);
        for (const Section& section : page.sections) {
            AM_ControllerLayoutPageSection filled{section.name, {}};
            for (const Slot& slot : section.slots) {
                filled.parameters.push_back(
                    {getLabel(*this, slot),
                     slot.module ? findParameter(slot.module, slot.parameter) : nullptr});
            }
            added.addSection(filled);
        }
    }
}
