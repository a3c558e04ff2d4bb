// The kind of control that an NKS controller draws for each parameter, and the texts of its values.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_VST3/AM_VST3_NKSMetadata.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"

#include <algorithm>
#include <cctype>

namespace {

using Description = NKS::ParameterDescription;
using Style = Description::Style;
using Type = Description::Type;

// A value for which the controller has a picture, and the word by which it knows that picture.
struct Picture {
    uint32_t hostFlag;  // of the parameters whose values have this meaning
    std::string_view valueName;
    const char* word;
    Style style;
};
constexpr Picture pictures[] = {
    {ParamHostFlag::filterTypes, "LP 24db", "resonant_lo_pass", Style::filters},
    {ParamHostFlag::filterTypes, "LP 12db", "lo_pass", Style::filters},
    {ParamHostFlag::filterTypes, "HP", "hi_pass", Style::filters},
    {ParamHostFlag::filterTypes, "BP", "band_pass", Style::filters},
    {ParamHostFlag::waveShapes, "sine", "sine", Style::shapes},
    {ParamHostFlag::waveShapes, "Triangle", "triangle", Style::shapes},
    {ParamHostFlag::waveShapes, "triangle", "triangle", Style::shapes},
    {ParamHostFlag::waveShapes, "Saw", "saw", Style::shapes},
    {ParamHostFlag::waveShapes, "saw up", "saw", Style::shapes},
    {ParamHostFlag::waveShapes, "Pulse", "square", Style::shapes},
    {ParamHostFlag::waveShapes, "sqr hi-lo", "square", Style::shapes},
    {ParamHostFlag::waveShapes, "rand glide", "noise", Style::shapes},
    {ParamHostFlag::waveShapes, "Noise", "noise", Style::shapes},
};

const Picture* findPicture(const ParamInfo& info, const ValueName& name) {
    const auto found = std::ranges::find_if(pictures, [&](const Picture& picture) {
        return (info.hostFlags & picture.hostFlag) != 0 && picture.valueName == name.text;
    });
    return found == std::end(pictures) ? nullptr : found;
}

std::string fitToScreen(std::string name) {
    constexpr size_t longestText = 8;
    if (name.size() > longestText)
        std::erase_if(name, [](unsigned char character) { return std::isspace(character) != 0; });
    if (name.size() <= longestText)
        return name;
    const size_t lastCharacter = AM_STD::cutAtCharacter(name, name.size() - 1).size();
    return std::string(AM_STD::cutAtCharacter(name, 4)) + "..." + name.substr(lastCharacter);
}

Type findType(const ParamInfo& info) {
    const float range = info.maxValue - info.minValue;
    if (!info.isStoredAsInteger())
        return info.minValue < 0.0f && info.maxValue > 0.0f ? Type::continuousBipolar
                                                            : Type::continuous;
    if (range < 1.0f) {
        AM_STD::trace("NNG with range of 0 or smaller. What is this?");
        return Type::continuous;
    }
    if (range == 1.0f)
        return Type::toggle;
    return info.minValue + info.maxValue == 0.0f ? Type::steppedBipolar : Type::stepped;
}

// The controller draws a lamp for switches that just go on and off.
bool isOnOff(ValueNames names) {
    const auto is = [](const ValueName& name, std::string_view text) {
        return AM_STD::equalsIgnoringCase(name.text, text);
    };
    return names.size() != 2 || (is(names[0], "OFF") && is(names[1], "ON")) ||
           (is(names[0], "DISABLED") && is(names[1], "ENABLED"));
}

// One picture among the values decides; that of a filter goes before that of a wave.
Style findListStyle(const ParamInfo& info, ValueNames names) {
    Style style = Style::names;
    for (const ValueName& name : names) {
        if (const Picture* picture = findPicture(info, name))
            style = std::max(style, picture->style);
    }
    return style;
}

Style findStyle(const ParamInfo& info, Type type, ValueNames names) {
    switch (type) {
        case Type::toggle:
            return isOnOff(names) ? Style::onOff : Style::plainSteps;
        case Type::stepped:
            return findListStyle(info, names);
        case Type::steppedBipolar:
            return Style::plainSteps;
        default:
            return Style::knob;
    }
}

void traceMismatch(const ParamInfo& info, size_t numValues, size_t numNames) {
    AM_STD::trace(
        "NNG: Parameter %d/%s: Calculated int parameter range deviates from amount of strings "
        "reported from AudioMan (%d vs %d).\nWill try to make fit later.",
        info.publishedIndex.number(), info.longName, numValues, numNames);
    for (size_t i = numNames; i < numValues; ++i)
        AM_STD::trace("NNG: Adding MISMATCH value string!");
    for (size_t i = numValues; i < numNames; ++i)
        AM_STD::trace("NNG: Removing additional value string!");
}

// One text for each value; a list of names that is shorter or longer is made to fit.
std::vector<std::string> makeValueTexts(const ParamInfo& info, ValueNames names, size_t count) {
    std::vector<std::string> texts;
    for (const ValueName& name : names) {
        const Picture* const picture = findPicture(info, name);
        texts.push_back(picture ? picture->word : fitToScreen(name.text));
    }
    for (size_t value = 0; names.empty() && value < count; ++value)
        texts.push_back(std::to_string(static_cast<int>(info.minValue) + static_cast<int>(value)));
    texts.resize(count, "MISMATCH");
    return texts;
}

Description describe(const ParamInfo& info, ValueNames names) {
    Description description;
    description.type = findType(info);
    description.style = findStyle(info, description.type, names);
    if (!info.isStoredAsInteger())
        return description;
    description.valueCount = static_cast<uint32_t>(info.maxValue - info.minValue) + 1;
    description.valueTexts = makeValueTexts(info, names, description.valueCount);
    if (!names.empty() && names.size() != description.valueCount &&
        description.style != Style::onOff)
        traceMismatch(info, description.valueCount, names.size());
    return description;
}

}  // namespace

NKS::ParameterDescriptions getNKS_ParameterDescriptiveInfo(const AM_AudioMan& engine) {
    NKS::ParameterDescriptions descriptions;
    for (int index = 0; index < engine.parameters().getNumPublishedParameters(); ++index) {
        const ParamInfo& info = *engine.parameters().getParamInfo(AM_HostIndex(index));
        if (info.kind == ParamKind::meter || info.kind == ParamKind::complex)
            AM_STD::trace(
                "NNG: Neither stepped nor continuous parameter found. Decide what to do with this! "
                "Ignoring for now...");
        else
            descriptions[index] = describe(info, engine.parameters().getValueNames(info.ParamID));
    }
    return descriptions;
}
