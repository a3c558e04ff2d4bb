// Turns parameter values into the texts that people and hosts read.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"

#include <cmath>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class AM_IParameterProvider;

// A parameter value on its way to a converter: a whole number or a float, and it knows which.
class AM_ParamValue {
public:
    constexpr AM_ParamValue(int32_t value) : integer_(value), isInteger_(true) {}
    constexpr AM_ParamValue(float value) : float_(value), isInteger_(false) {}
    // Of the kind that the parameter stores; halves go up.
    static AM_ParamValue of(const ParamInfo& parameter, float value) {
        if (parameter.isStoredAsInteger())
            return static_cast<int32_t>(std::floor(value + 0.5f));
        return value;
    }

    constexpr bool isInteger() const { return isInteger_; }
    constexpr int32_t integer() const { return integer_; }
    constexpr float number() const { return float_; }

private:
    union {
        int32_t integer_;
        float float_;
    };
    bool isInteger_;
};

// The integer, or the float rounded to the nearest integer, halves away from zero.
int32_t valueAsInt(AM_ParamValue value);

namespace AM_ValueToString {

// How the caller wants the text: a combination of the bits below. Hosts pass 0.
using Flags = uint32_t;
constexpr Flags ShowDecimals = 1;
constexpr Flags KeepBaseUnit = 2;  // 1500 Hz stays "1500Hz" instead of "1.50kHz"
constexpr Flags PlainNumber = 4;
constexpr Flags OwnNames = 8;  // names of values as scripts and skins know them

// A value text in three parts; formatValueString joins them. Each text holds up to 94 characters.
struct ValueString {
    static constexpr std::size_t capacity = 95;

    char value[capacity] = "";
    char unit[capacity] = "";
    char pattern[capacity] = "{value}{unit}";

    ValueString() = default;
    explicit ValueString(std::string_view valueText, std::string_view unitText = {});
};

float valueAsFloat(AM_ParamValue value);

// "C4" for 60.
std::string noteName(int32_t note);
// Two decimals below 10, one below 100, none above.
std::string formatRounded(float value);
std::string formatFixed(float value, int decimals);

// The base of all converters, and the generic one. Converters have no state but their key, so one
// instance may serve any thread.
class Converter {
public:
    Converter() : Converter("generic") {}
    virtual ~Converter() = default;

    // The name under which the editor's scripts choose the converter.
    const std::string& key() const { return key_; }

    virtual ValueString floatToString(float value, Flags flags) const;
    virtual ValueString intToString(int32_t value, Flags flags) const;
    // The text of a value of this parameter; empty without a descriptor.
    virtual ValueString describe(const AM_IParameterProvider& provider, const ParamInfo* info,
                                 AM_ParamValue value, Flags flags) const;

    // For controls, which keep values as 32 raw bits: an integer for kinds 0 and 5, else a float.
    ValueString toString(const AM_IParameterProvider& provider, const ParamInfo* info,
                         const void* valueBits) const;

protected:
    explicit Converter(std::string key) : key_(std::move(key)) {}

private:
    std::string key_;
};

class RatioConverter : public Converter {
public:
    RatioConverter() : Converter("ratio") {}
    ValueString floatToString(float value, Flags flags) const override;
    ValueString intToString(int32_t value, Flags flags) const override;
};

class HertzConverter : public Converter {
public:
    HertzConverter() : Converter("hertz") {}
    ValueString floatToString(float value, Flags flags) const override;
    ValueString intToString(int32_t value, Flags flags) const override;
};

class MillisecondsConverter : public Converter {
public:
    MillisecondsConverter() : Converter("msec") {}
    ValueString floatToString(float value, Flags flags) const override;
    ValueString intToString(int32_t value, Flags flags) const override;
};

class PercentConverter : public Converter {
public:
    PercentConverter() : Converter("percent") {}
    ValueString floatToString(float value, Flags flags) const override;
    ValueString intToString(int32_t value, Flags flags) const override;
};

// "70:30", dry and wet.
class MixConverter : public Converter {
public:
    MixConverter() : Converter("mix") {}
    ValueString floatToString(float value, Flags flags) const override;
    ValueString intToString(int32_t value, Flags flags) const override;
};

// "100 : 50", the levels of the two sides.
class BalanceConverter : public Converter {
public:
    BalanceConverter() : Converter("balance") {}
    ValueString floatToString(float value, Flags flags) const override;
    ValueString intToString(int32_t value, Flags flags) const override;
};

class DecibelConverter : public Converter {
public:
    DecibelConverter() : Converter("dbval") {}
    ValueString floatToString(float value, Flags flags) const override;
    ValueString intToString(int32_t value, Flags flags) const override;
};

class NoteConverter : public Converter {
public:
    NoteConverter() : Converter("note") {}
    ValueString floatToString(float value, Flags flags) const override;
    ValueString intToString(int32_t value, Flags flags) const override;
};

// Tape speed in inches per second.
class IpsConverter : public Converter {
public:
    IpsConverter() : Converter("ips") {}
    ValueString floatToString(float value, Flags flags) const override;
    ValueString intToString(int32_t value, Flags flags) const override;
};

class BooleanConverter : public Converter {
public:
    BooleanConverter(std::string key, std::string falseText, std::string trueText)
        : Converter(std::move(key)),
          falseText_(std::move(falseText)),
          trueText_(std::move(trueText)) {}
    ValueString intToString(int32_t value, Flags flags) const override;

private:
    std::string falseText_;
    std::string trueText_;
};

class EmptyConverter : public Converter {
public:
    EmptyConverter() : Converter("empty") {}
    ValueString describe(const AM_IParameterProvider& provider, const ParamInfo* info,
                         AM_ParamValue value, Flags flags) const override;
};

// The shared converter of a key that a control's "Value To String" property may name; null for an
// unknown key.
const Converter* findConverter(std::string_view key);

// The text of a value by the unit type of its parameter.
ValueString valueToString(const AM_IParameterProvider& provider, const ParamInfo* info,
                          AM_ParamValue value, Flags flags);

}  // namespace AM_ValueToString

// The text to show: the pattern with "{value}" and "{unit}" filled in.
std::string formatValueString(const AM_ValueToString::ValueString& text);

// One name for each whole number from the parameter's minimum to its maximum, for menus.
std::vector<ValueName> collectValueNames(const AM_IParameterProvider& provider,
                                         const ParamInfo& info, AM_ValueToString::Flags flags = 0);
