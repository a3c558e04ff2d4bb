// Values become the texts that musicians read, and are read back.
#include "AudioModulesFrame/values/AM_ValueToString.h"

#include "AudioModulesFrame/values/AM_IParameterProvider.h"
#include "AudioModulesFrame/values/AM_ValueFromText.h"

#include <cmath>
#include <cstring>
#include <gtest/gtest.h>
#include <limits>

namespace AM_ValueToString_test {

using namespace AM_ValueToString;

// One module, "VCF", with one parameter.
class Provider : public AM_IParameterProvider {
public:
    Provider() {
        info.moduleID = 0;
        std::strcpy(module.shortName, "VCF");
    }

    const ParamInfo* getParamInfo(AM_ParamIndex index) const override {
        return index == 0 ? &info : nullptr;
    }
    const ParamInfo* getParamInfo(AM_HostIndex) const override { return nullptr; }
    int getNumParameters() const override { return 1; }
    int getNumPublishedParameters() const override { return 0; }
    int getNumModules() const override { return 1; }
    const ModuleInfo* findModuleIndex(const char*) const override { return &module; }
    const ModuleInfo* getModuleInfo(int index) const override {
        return index == 0 ? &module : nullptr;
    }
    bool hasBypassParameter() const override { return false; }
    float getParameterValue(AM_ParamIndex) const override { return 0.0f; }
    void setParameterValue(AM_ParamIndex, float) override {}
    ValueString getValueString(AM_ParamIndex, AM_ParamValue value, Flags flags) const override {
        return valueToString(*this, &info, value, flags);
    }
    ValueString getValueStringWithUnit(AM_ParamIndex, Flags) const override { return {}; }
    ValueString getValueStringShortForValue(AM_ParamIndex, AM_ParamValue, int,
                                            Flags) const override {
        return {};
    }
    ValueString getValueStringShort(AM_ParamIndex, int, Flags) const override { return {}; }

    ParamInfo info{"Cut", "Cutoff", ParamKind::continuous, 0, 20000, 0};
    ModuleInfo module;
};

std::string textOf(UnitType unit, AM_ParamValue value, Flags flags = 0) {
    const Provider provider;
    ParamInfo info = provider.info;
    info.unitType = unit;
    info.kind = value.isInteger() ? ParamKind::integer : ParamKind::continuous;
    return formatValueString(valueToString(provider, &info, value, flags));
}

TEST(ValueToString, WritesEachUnitAsMusiciansReadIt) {
    const struct {
        UnitType unit;
        AM_ParamValue value;
        const char* text;
        Flags flags = 0;
    } cases[] = {
        {UnitType::generic, 3, "3"},
        {UnitType::generic, 0.126f, "0.13"},
        {UnitType::ratio, 4, "4 : 1"},
        {UnitType::ratio, 2.5f, "2.50 : 1"},
        {UnitType::hertz, 999, "999Hz"},
        {UnitType::hertz, 1000, "1.00kHz"},
        {UnitType::hertz, 12000, "12.0kHz"},
        {UnitType::hertz, 150000, "150kHz"},
        {UnitType::hertz, -2500, "-2.50kHz"},
        {UnitType::hertz, 1500, "1500Hz", KeepBaseUnit},
        {UnitType::hertz, 440.0f, "440Hz"},
        {UnitType::hertz, 27.5f, "27.5Hz"},
        {UnitType::hertz, 8.1758f, "8.18Hz"},
        {UnitType::hertz, 0.05f, "0.05Hz"},
        {UnitType::milliseconds, 250, "250ms"},
        {UnitType::milliseconds, 1500.0f, "1.50s"},
        {UnitType::percent, 50.0f, "50.00%"},
        {UnitType::mix, 30, "70:30"},
        {UnitType::mix, 30.6f, "70:30"},
        {UnitType::mix, 30.6f, "69.40:30.60", ShowDecimals},
        {UnitType::mix, 30.6f, "30.60", PlainNumber},
        {UnitType::balance, 25, "100 : 50"},
        {UnitType::balance, 100, "0 : 100"},
        {UnitType::balance, 25.4f, "100 : 51"},
        {UnitType::balance, 25.4f, "100.0 : 50.8", ShowDecimals},
        {UnitType::decibel, -6.0f, "-6.00dB"},
        {UnitType::inchPerSecond, 7.5f, "7.50ips"},
        {UnitType::note, 60, "C4"},
        {UnitType::note, -1, "B-2"},
        {UnitType::note, 127.9f, "G9"},
    };
    for (const auto& each : cases)
        EXPECT_EQ(textOf(each.unit, each.value, each.flags), each.text);
    EXPECT_EQ(valueAsInt(2.5f), 3);
    EXPECT_EQ(valueAsInt(-2.5f), -3);
    EXPECT_EQ(valueAsInt(std::numeric_limits<float>::quiet_NaN()), 0);
    EXPECT_NE(textOf(UnitType::hertz, INFINITY), "");
}

TEST(ValueToString, NamesReferencesAndLists) {
    Provider provider;
    ParamInfo reference = provider.info;
    reference.kind = ParamKind::target;
    EXPECT_EQ(formatValueString(valueToString(provider, &reference, -1, 0)), "none");
    EXPECT_EQ(formatValueString(valueToString(provider, &reference, 0, 0)), "VCF: Cutoff");
    EXPECT_EQ(formatValueString(valueToString(provider, &reference, 7, 0)), "");

    const int32_t on = 1;
    provider.info.kind = ParamKind::integer;
    EXPECT_STREQ(findConverter("onoff")->toString(provider, &provider.info, &on).value, "On");
    EXPECT_STREQ(findConverter("empty")->toString(provider, &provider.info, &on).value, "");
    EXPECT_EQ(findConverter("note"), nullptr);

    provider.info.minValue = 1.7f;
    provider.info.maxValue = 3.2f;
    const std::vector<ValueName> names = collectValueNames(provider, provider.info);
    ASSERT_EQ(names.size(), 3u);
    EXPECT_STREQ(names[2].text, "3");
}

TEST(ValueToString, EveryTextReadsBackAsItsValue) {
    for (const UnitType unit :
         {UnitType::generic, UnitType::ratio, UnitType::mix, UnitType::percent, UnitType::hertz,
          UnitType::milliseconds, UnitType::decibel, UnitType::inchPerSecond, UnitType::note,
          UnitType::balance}) {
        const float largest =
            unit == UnitType::mix || unit == UnitType::balance ? 100.0f : 20000.0f;
        for (float value = unit == UnitType::note ? 1.0f : 0.01f; value <= largest;
             value *= 1.37f) {
            const std::string text = textOf(unit, value);
            const std::optional<double> read = AM_parseValue(text, unit);
            ASSERT_TRUE(read) << text;
            EXPECT_EQ(textOf(unit, static_cast<float>(*read)), text);
        }
    }
}

TEST(ValueFromText, TakesWhatUsersType) {
    const struct {
        UnitType unit;
        const char* text;
        double value;
    } cases[] = {
        {UnitType::hertz, "440,5 Hz", 440.5},  {UnitType::hertz, " 1.5 khz", 1500.0},
        {UnitType::hertz, "2k", 2000.0},       {UnitType::milliseconds, "2s", 2000.0},
        {UnitType::milliseconds, "20", 20.0},  {UnitType::mix, "40", 40.0},
        {UnitType::balance, "50 : 100", 75.0}, {UnitType::note, "c#-1", 1.0},
        {UnitType::decibel, "+3", 3.0},
    };
    for (const auto& each : cases) {
        const std::optional<double> value = AM_parseValue(each.text, each.unit);
        ASSERT_TRUE(value) << each.text;
        EXPECT_DOUBLE_EQ(*value, each.value) << each.text;
    }
    for (const char* text : {"", "Hz", "nan", "inf", "C"})
        EXPECT_FALSE(AM_parseValue(text, UnitType::note)) << text;
}

}  // namespace AM_ValueToString_test
