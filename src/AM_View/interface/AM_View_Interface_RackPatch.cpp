// The state of the tremolo module as the patch document of its rack extension.
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AudioModulesFrame/hosts/HostParameters.h"

namespace {

constexpr const char* rackModule = "Trem1";
// Eight gates of 16 steps give 128 step properties, which with the 13 named ones make 141.
constexpr int numRackGates = 8;
constexpr int numRackSteps = 16;

// Leaves JukeboxPatch, Properties and Object open; rackPatchTail closes them in reverse order, so
// the values must go between the two.
constexpr const char* rackPatchHead =
    "<?xml version=\"1.0\"?>\n<JukeboxPatch version=\"1.0\" >\n"
    "\t<DeviceNameInEnglish>\n\t\tQuenstra T\n\t</DeviceNameInEnglish>\n"
    "\t<Properties deviceProductID=\"com.tolvaneplugins.QuenstraT\"  deviceVersion=\"0.0\" >\n"
    "\t\t<Object name=\"custom_properties\" >\n";
// The first %s takes the property's name in the patch, the second the text from formatRackValue.
constexpr const char* rackPatchValue =
    "\t\t\t<Value property=\"%s\"  type=\"number\" >\n\t\t\t\t%s\n\t\t\t</Value>\n";
constexpr const char* rackPatchTail = "\t\t</Object>\n\t</Properties>\n</JukeboxPatch>";

// Pairs a parameter's name in the module with the name that the patch uses for it.
struct RackProperty {
    std::string parameter;
    std::string name;
};

std::vector<RackProperty> listRackProperties() {
    std::vector<RackProperty> properties{{"TBase", "TimeBase"}, {"TUnits", "TimeUnits"},
                                         {"Phase", "Phase"},    {"Stereo", "ChannelOffset"},
                                         {"Sym", "Symmetry"},   {"Scale", "Scale"},
                                         {"Wave", "Wave"},      {"Vmod", "GainLaw"},
                                         {"Vol", "Vol"},        {"Del", "Delay"},
                                         {"Filt", "Filter"},    {"Gen", "Generator"},
                                         {"Stp", "Steps"}};
    // Both counts start at 1, as in the names: gate 2, step 5 is parameter "G2S5" and property
    // "Gate2Step5".
    for (int gate = 1; gate <= numRackGates; ++gate) {
        for (int step = 1; step <= numRackSteps; ++step)
            properties.push_back(
                {AM_STD::toText("G%dS%d", gate, step), AM_STD::toText("Gate%dStep%d", gate, step)});
    }
    return properties;
}

// Empty for the kinds that a patch doesn't hold.
std::string formatRackValue(const ParamInfo& info, float value) {
    // Integers are counted from the bottom of their range: with a minimum of 1, a value of 3 is
    // written as "2".
    if (info.kind == ParamKind::integer)
        return std::to_string(valueAsInt(value - info.minValue));
    if (info.kind == ParamKind::continuous)
        return AM_STD::toText("%.6f", HostParameters::toNormalized(info, value));
    return {};
}

}  // namespace

std::string AM_View_Interface::getRackExtensionPatch() const {
    std::string patch = rackPatchHead;
    for (const RackProperty& property : listRackProperties()) {
        const ParamInfo* const info = findParameterByName(rackModule, property.parameter);
        // One missing parameter gives up the whole patch and returns an empty string, whereas a
        // kind without a format only leaves its own property out.
        if (!info) {
            AM_STD::trace("can't find %s:%s", rackModule, property.parameter);
            return {};
        }
        const std::string value = formatRackValue(*info, getParameterValue(info->ParamID));
        if (!value.empty())
            patch += AM_STD::toText(rackPatchValue, property.name, value);
    }
    patch += rackPatchTail;
    AM_STD::traceText(patch);
    return patch;
}
