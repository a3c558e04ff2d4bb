// One converter for each unit: how its numbers look.
#include "AudioModulesFrame/values/AM_ValueToString.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>

namespace AM_ValueToString {

namespace {

std::string twoDecimals(float value) {
    return fmt::format("{:.2f}", value);
}

// 1500 Hz reads "1.50kHz". A number that is none takes the divided form.
bool takesLargeUnit(float value, Flags flags) {
    return !(std::abs(value) < 1000.0f) && (flags & KeepBaseUnit) == 0;
}

ValueString scaledFloat(float value, Flags flags, const char* unit, const char* largeUnit) {
    return takesLargeUnit(value, flags) ? ValueString(formatRounded(value / 1000.0f), largeUnit)
                                        : ValueString(formatRounded(value), unit);
}

ValueString scaledInteger(int32_t value, Flags flags, const char* unit, const char* largeUnit) {
    const float number = static_cast<float>(value);
    return takesLargeUnit(number, flags) ? ValueString(formatRounded(number / 1000.0f), largeUnit)
                                         : ValueString(fmt::format("{}", value), unit);
}

}  // namespace

ValueString Converter::floatToString(float value, Flags) const {
    return ValueString(twoDecimals(value));
}
ValueString Converter::intToString(int32_t value, Flags) const {
    return ValueString(fmt::format("{}", value));
}

ValueString RatioConverter::floatToString(float value, Flags) const {
    return ValueString(formatRounded(value), " : 1");
}
ValueString RatioConverter::intToString(int32_t value, Flags) const {
    return ValueString(fmt::format("{}", value), " : 1");
}

ValueString HertzConverter::floatToString(float value, Flags flags) const {
    return scaledFloat(value, flags, "Hz", "kHz");
}
ValueString HertzConverter::intToString(int32_t value, Flags flags) const {
    return scaledInteger(value, flags, "Hz", "kHz");
}

ValueString MillisecondsConverter::floatToString(float value, Flags flags) const {
    return scaledFloat(value, flags, "ms", "s");
}
ValueString MillisecondsConverter::intToString(int32_t value, Flags flags) const {
    return scaledInteger(value, flags, "ms", "s");
}

ValueString PercentConverter::floatToString(float value, Flags) const {
    return ValueString(twoDecimals(value), "%");
}
ValueString PercentConverter::intToString(int32_t value, Flags) const {
    return ValueString(fmt::format("{}", value), "%");
}

ValueString MixConverter::floatToString(float value, Flags flags) const {
    if ((flags & PlainNumber) != 0)
        return Converter::floatToString(value, flags);
    if ((flags & ShowDecimals) != 0)
        return ValueString(fmt::format("{:.2f}:{:.2f}", 100.0f - value, value));
    const float wet = std::trunc(value) + 0.0f;  // no "-0"
    return ValueString(fmt::format("{:.0f}:{:.0f}", 100.0f - wet, wet));
}
ValueString MixConverter::intToString(int32_t value, Flags flags) const {
    if ((flags & PlainNumber) != 0)
        return Converter::intToString(value, flags);
    return ValueString(fmt::format("{}:{}", int64_t{100} - value, value));
}

ValueString BalanceConverter::floatToString(float value, Flags flags) const {
    if ((flags & PlainNumber) != 0)
        return Converter::floatToString(value, flags);
    const float left = std::min(2.0f * (100.0f - value), 100.0f);
    const float right = std::min(2.0f * value, 100.0f);
    if ((flags & ShowDecimals) != 0)
        return ValueString(fmt::format("{:.1f} : {:.1f}", left, right));
    return ValueString(
        fmt::format("{:.0f} : {:.0f}", std::floor(left + 0.5f), std::floor(right + 0.5f)));
}
ValueString BalanceConverter::intToString(int32_t value, Flags flags) const {
    if ((flags & PlainNumber) != 0)
        return Converter::intToString(value, flags);
    const int64_t twice = int64_t{2} * value;
    return ValueString(
        fmt::format("{} : {}", std::min<int64_t>(200 - twice, 100), std::min<int64_t>(twice, 100)));
}

ValueString DecibelConverter::floatToString(float value, Flags) const {
    return ValueString(twoDecimals(value), "dB");
}
ValueString DecibelConverter::intToString(int32_t value, Flags) const {
    return ValueString(fmt::format("{}", value), "dB");
}

ValueString NoteConverter::floatToString(float value, Flags) const {
    return ValueString(noteName(valueAsInt(std::trunc(value))));
}
ValueString NoteConverter::intToString(int32_t value, Flags) const {
    return ValueString(noteName(value));
}

ValueString IpsConverter::floatToString(float value, Flags) const {
    return ValueString(twoDecimals(value), "ips");
}
ValueString IpsConverter::intToString(int32_t value, Flags) const {
    return ValueString(fmt::format("{}", value), "ips");
}

ValueString BooleanConverter::intToString(int32_t value, Flags) const {
    return ValueString(value < 1 ? falseText_ : trueText_);
}

ValueString EmptyConverter::describe(const AM_IParameterProvider&, const ParamInfo*, AM_ParamValue,
                                     Flags) const {
    return {};
}

}  // namespace AM_ValueToString
