// What an NKS controller learns about a VST 3 instance: its parameters, and pages of knobs.
#include "AM_Files/AM_String.h"
#include "AM_VST3/AM_VST3_Processor.h"
#include "AM_VST3/AM_VST3_Stream.h"
#include "AudioModulesFrame/AM_ControllerPages.h"
#include "soundsets/NKS_HostProperties.h"
#include "soundsets/NKS_ParameterMetadata.h"

#include <algorithm>
#include <cctype>

using namespace Steinberg;
using Description = NKS::ParameterDescription;

namespace {

constexpr size_t longestText = 8;  // characters on the controller's screen

std::string fitValueName(std::string name) {
    if (name.size() > longestText)
        std::erase_if(name, [](unsigned char character) { return std::isspace(character) != 0; });
    return name.size() > longestText ? name.substr(0, 4) + "..." + name.back() : name;
}

Description::Type findType(const ParamInfo& info) {
    const bool isSymmetrical = info.minValue + info.maxValue == 0.0f;
    const float range = info.maxValue - info.minValue;
    if (!info.isStoredAsInteger()) {
        const bool isBipolar =
            (range > 0.0f && isSymmetrical) || (info.minValue < 0.0f && info.maxValue > 0.0f);
        return isBipolar ? Description::Type::continuousBipolar : Description::Type::continuous;
    }
    if (range <= 1.0f)
        return range == 1.0f ? Description::Type::toggle : Description::Type::continuous;
    return isSymmetrical ? Description::Type::steppedBipolar : Description::Type::stepped;
}

// The controller draws a lamp for switches that just go on and off.
bool isOnOff(ValueNames names) {
    const auto is = [](const ValueName& name, std::string_view text) {
        return std::ranges::equal(std::string_view(name.text), text, {}, AM_STD::toUpper);
    };
    return names.size() != 2 || (is(names[0], "OFF") && is(names[1], "ON")) ||
           (is(names[0], "DISABLED") && is(names[1], "ENABLED"));
}

// One text for each value; a list of names that is shorter or longer is made to fit.
std::vector<std::string> makeValueTexts(const ParamInfo& info, ValueNames names, size_t count) {
    std::vector<std::string> texts;
    for (const ValueName& name : names)
        texts.push_back(fitValueName(name.text));
    for (size_t value = 0; names.empty() && value < count; ++value)
        texts.push_back(std::to_string(static_cast<int>(info.minValue) + static_cast<int>(value)));
    texts.resize(count, "MISMATCH");
    return texts;
}

Description describe(const AM_AudioMan& engine, const ParamInfo& info) {
    Description description;
    description.type = findType(info);
    if (!info.isStoredAsInteger())
        return description;
    const ValueNames names = engine.getValueNames(static_cast<int>(info.ParamID), false);
    description.valueCount = static_cast<uint32_t>(info.maxValue - info.minValue) + 1;
    description.valueTexts = makeValueTexts(info, names, description.valueCount);
    if (description.type == Description::Type::stepped)
        description.style = Description::Style::names;
    else if (description.type == Description::Type::toggle && isOnOff(names))
        description.style = Description::Style::onOff;
    else
        description.style = Description::Style::plainSteps;
    return description;
}

NKS::NavigationPage::Entry makeEntry(const AM_AudioMan& engine,
                                     const AM_ControllerLayoutParameter& knob) {
    if (!knob.descriptor)
        return {-1, "space"};
    const ParamInfo& info = *knob.descriptor;
    const ModuleInfo* const module = engine.getModuleInfo(info.moduleID);
    return {info.publishedIndex,
            module ? engine.getParamStr8(module->longName, info.shortName) : info.shortName};
}

// What we call a section is a page on the controller, which has room for two of ours.
std::vector<NKS::NavigationPage> makePages(AM_AudioMan& engine) {
    constexpr uint32_t tag = 2;  // tells the product who asks
    constexpr size_t numUsed = 2;
    std::vector<AM_ControllerLayoutPage> layout;
    engine.createControllerLayout(tag, AM_ControllerLayoutPage::maximum, layout);
    layout.erase(layout.begin() + std::min(layout.size(), numUsed), layout.end());

    std::vector<NKS::NavigationPage> pages;
    for (const AM_ControllerLayoutPage& ours : layout) {
        const size_t first = pages.size();
        for (const AM_ControllerLayoutPageSection& section : ours.getSections()) {
            if (pages.size() == first || pages.back().name != section.name)
                pages.push_back({section.name, {}});
            for (const AM_ControllerLayoutParameter& knob : section.parameters)
                pages.back().entries.push_back(makeEntry(engine, knob));
        }
    }
    return pages;
}

}  // namespace

tresult PLUGIN_API AM_VST3_Processor::nksVendorCall(int32 opcode, uint64 size, void* data) {
    return NKS::answerHost(NKS::Format::vst3, static_cast<uint32>(opcode), size, data) ? 1 : 0;
}

tresult PLUGIN_API AM_VST3_Processor::getNKSMetadata(IBStream* stream) {
    return serve([&](AM_VST3_Instance& instance) {
        NKS::ParameterMetadata metadata;
        const int numParameters = instance.engine.getNumParameters(true);
        for (int index = 0; index < numParameters; ++index)
            metadata.parameters[index] =
                describe(instance.engine, *instance.engine.getParamInfo(index, true));
        metadata.pages = makePages(instance.engine);
        const bool isWritten = stream && AM_VST3_writeAll(*stream, NKS::serialize(metadata));
        return isWritten ? kResultOk : kResultFalse;
    });
}
