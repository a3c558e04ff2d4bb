// Number texts, the choice of a converter, and what all converters share.
#include "AudioModulesFrame/values/AM_ValueToString.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_NoteNames.h"
#include "AudioModulesFrame/values/AM_IParameterProvider.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <fmt/format.h>
#include <limits>

namespace {

// Truncates; what an int32_t can't hold becomes its nearest value, and NaN becomes 0.
int32_t toInteger(double value) {
    using Limits = std::numeric_limits<int32_t>;
    if (std::isnan(value))
        return 0;
    return static_cast<int32_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

// "Filter: Cutoff" for the parameter that another one points at.
AM_ValueToString::ValueString describeTarget(const AM_IParameterProvider& provider, int32_t index) {
    if (index == -1)
        return AM_ValueToString::ValueString("none");
    const ParamInfo* target = provider.getParamInfo(AM_ParamIndex(index));
    const ModuleInfo* module = target ? provider.getModuleInfo(target->moduleID) : nullptr;
    if (!module)
        return {};
    return AM_ValueToString::ValueString(
        fmt::format("{}: {}", module->getShortDisplayName(), target->getDisplayName()));
}

void replaceFirst(std::string& text, std::string_view placeholder, std::string_view value) {
    const size_t position = text.find(placeholder);
    if (position != std::string::npos)
        text.replace(position, placeholder.size(), value);
}

}  // namespace

int32_t valueAsInt(AM_ParamValue value) {
    return value.isInteger() ? value.integer() : toInteger(std::round(value.number()));
}

std::string formatValueString(const AM_ValueToString::ValueString& text) {
    std::string result = text.pattern;
    replaceFirst(result, "{unit}", text.unit);
    replaceFirst(result, "{value}", text.value);
    return result;
}

std::vector<ValueName> collectValueNames(const AM_IParameterProvider& provider,
                                         const ParamInfo& info, AM_ValueToString::Flags flags) {
    std::vector<ValueName> names;
    const int32_t last = toInteger(info.maxValue);
    for (int64_t value = toInteger(info.minValue); value <= last; ++value) {
        const auto text = provider.getValueString(info.ParamID, static_cast<int32_t>(value), flags);
        names.emplace_back(text.value);
    }
    return names;
}

namespace AM_ValueToString {

ValueString::ValueString(std::string_view valueText, std::string_view unitText) {
    AM_STD::copyText(valueText, value);
    AM_STD::copyText(unitText, unit);
}

float valueAsFloat(AM_ParamValue value) {
    return value.isInteger() ? static_cast<float>(value.integer()) : value.number();
}

std::string noteName(int32_t note) {
    const int32_t pitchClass = (note % 12 + 12) % 12;
    const int32_t octave = (note - pitchClass) / 12 - 1;
    return fmt::format("{}{}", AM_STD::noteNames[pitchClass], octave);
}

std::string formatRounded(float value) {
    if (!std::isfinite(value))
        return fmt::format("{}", value);
    const float magnitude = std::abs(value);
    const int most = magnitude < 1.0f ? 2 : 3;
    const int exponent = static_cast<int>(std::floor(std::log10(std::max(magnitude, 1e-6f))));
    const int decimals = std::clamp(most - exponent - 1, 0, most);
    const float factor = static_cast<float>(std::pow(10.0, decimals));
    return formatFixed(std::round(value * factor) / factor, decimals);
}

std::string formatFixed(float value, int decimals) {
    return fmt::format("{:.{}f}", value, decimals);
}

ValueString Converter::describe(const AM_IParameterProvider& provider, const ParamInfo* info,
                                AM_ParamValue value, Flags flags) const {
    if (!info)
        return {};
    switch (info->kind) {
        case ParamKind::integer:
            return intToString(valueAsInt(value), flags);
        case ParamKind::continuous:
        case ParamKind::meta:
        case ParamKind::meter:
            return floatToString(valueAsFloat(value), flags);
        case ParamKind::target:
            return describeTarget(provider, valueAsInt(value));
        case ParamKind::complex:
            break;
    }
    return ValueString("unknown value");
}

ValueString Converter::toString(const AM_IParameterProvider& provider, const ParamInfo* info,
                                const void* valueBits) const {
    if (!info || info->kind == ParamKind::complex)
        return {};
    if (info->isStoredAsInteger()) {
        int32_t integer;
        std::memcpy(&integer, valueBits, sizeof(integer));
        return describe(provider, info, integer, 0);
    }
    float number;
    std::memcpy(&number, valueBits, sizeof(number));
    return describe(provider, info, number, 0);
}

const Converter* findConverter(std::string_view key) {
    static const Converter generic;
    static const RatioConverter ratio;
    static const HertzConverter hertz;
    static const MillisecondsConverter milliseconds;
    static const PercentConverter percent;
    static const MixConverter mix;
    static const BalanceConverter balance;
    static const DecibelConverter decibel;
    static const IpsConverter ips;
    static const BooleanConverter offOn("onoff", "Off", "On");
    static const EmptyConverter empty;
    static const BooleanConverter oneTwo("onetwo", "1", "2");
    static const BooleanConverter polarity("bipolarUnipolar", "Bipolar", "Unipolar");
    static const Converter* const all[] = {&generic, &ratio,   &hertz,   &milliseconds, &percent,
                                           &mix,     &balance, &decibel, &ips,          &offOn,
                                           &empty,   &oneTwo,  &polarity};

    const auto found = std::find_if(std::begin(all), std::end(all),
                                    [&](const Converter* each) { return each->key() == key; });
    return found == std::end(all) ? nullptr : *found;
}

ValueString valueToString(const AM_IParameterProvider& provider, const ParamInfo* info,
                          AM_ParamValue value, Flags flags) {
    const auto describe = [&](const Converter& converter) {
        return converter.describe(provider, info, value, flags);
    };
    switch (info ? info->unitType : UnitType::generic) {
        case UnitType::ratio:
            return describe(RatioConverter());
        case UnitType::mix:
            return describe(MixConverter());
        case UnitType::percent:
            return describe(PercentConverter());
        case UnitType::hertz:
            return describe(HertzConverter());
        case UnitType::milliseconds:
            return describe(MillisecondsConverter());
        case UnitType::decibel:
            return describe(DecibelConverter());
        case UnitType::inchPerSecond:
            return describe(IpsConverter());
        case UnitType::note:
            return describe(NoteConverter());
        case UnitType::balance:
            return describe(BalanceConverter());
        case UnitType::generic:
        case UnitType::custom:
            break;
    }
    return describe(Converter());
}

}  // namespace AM_ValueToString
