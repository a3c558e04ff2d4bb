// What a product may change about its parameters, and how they are found and set afterwards.
#include "AudioModulesFrame/engine/AM_ParameterSetup.h"

#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "support/TraceText.h"

#include <functional>
#include <gtest/gtest.h>

namespace AM_ParameterSetup_test {

using namespace ParamFlag;

constexpr ParamInfo amplifierParameters[] = {
    {"Gain", "Gain", ParamKind::continuous, -12, 12, 3, knob},
    {"On", "Power", ParamKind::integer, 0, 1, 1, automatable | midiLearn, offOnNames},
};

class Amplifier : public AM_AudioObject {
public:
    explicit Amplifier(AM_AudioMan* owner) : AM_AudioObject(owner, "Amp: Amplifier") {
        setParameterTable(amplifierParameters);
    }
};

using Edit = std::function<void(AM_AudioMan&)>;

class Product : public AM_AudioMan {
public:
    explicit Product(Edit edit = [](AM_AudioMan&) {}) : edit_(std::move(edit)) { engage(); }
    void createModules() override { addModule(new Amplifier(this)); }
    void setupParameters() override { edit_(*this); }

    const ParamInfo& gain() const { return *parameters().findParameter("Amp", "Gain"); }
    const ParamInfo& power() const { return *parameters().findParameter("Amp", "On"); }
    float get(const ParamInfo& info) const { return parameters().getParameterValue(info.ParamID); }

private:
    Edit edit_;
};

TEST(Descriptors, editsDecideWhoSeesAParameter) {
    const struct {
        Edit edit;
        uint32_t flags;
    } cases[] = {
        {[](auto& p) { p.setup().hideParameter("Amp", "Gain"); }, hidden | noMidiLearn},
        {[](auto& p) { p.setup().hideParameterFromMIDILearn("Amp", "Gain"); },
         automatable | noMidiLearn},
        {[](auto& p) { p.setup().makeParameterPresetOnly("Amp", "Gain"); },
         presetOnly | noMidiLearn},
        {[](auto& p) { p.setup().makeParameterInternal("Amp", "Gain", true); },
         internal | midiLearn},
        {[](auto& p) { p.setup().makeParameterInternal("Amp", "Gain"); },
         hidden | automatable | midiLearn},
        {[](auto& p) { p.setup().makeModuleParametersInternal("Amp"); }, hidden},
        {[](auto& p) { p.setup().makeModuleParametersInternal("Nobody"); },
         automatable | midiLearn},
    };
    for (const auto& [edit, flags] : cases) {
        const Product product(edit);
        EXPECT_EQ(product.gain().flags & ~(fractional | smoothed), flags);
        EXPECT_EQ(product.gain().publishedIndex.exists(), (flags & automatable) != 0) << flags;
    }
}

TEST(Descriptors, hostsGetTheEditedRangeOrderAndModulation) {
    TraceText trace;
    Product product([](AM_AudioMan& p) {
        p.setup().setParameterRange("Amp", "Gain", -6, 6);
        p.setup().increaseMaxValue("Amp", "Gain", 4);
        p.setup().setParameterHostOrder("Amp", "Gain", 2000);
        p.setup().setParameterHostOrder("Amp", "Loss", 1);
    });
    EXPECT_NE(trace.take().find("Couldn't find parameter Loss on module Amp."), std::string::npos);
    EXPECT_GT(product.gain().publishedIndex.number(), product.power().publishedIndex.number());
    EXPECT_EQ(product.get(product.gain()), 3.0f) << "the default stays";
    product.parameters().setParameterValueNormalized(product.gain().ParamID, 0.75f);
    EXPECT_EQ(product.get(product.gain()), 6.0f);

    product.setup().setupParameterFlags(false);
    EXPECT_EQ(product.gain().hostFlags, ParamHostFlag::modulatable);
    product.setup().hideParameterFromHostModulation("Amp", "Gain");
    EXPECT_EQ(product.gain().hostFlags, 0u);
}

TEST(Descriptors, areFoundByTheirPlaceInTheModule) {
    const Product product;
    const ModuleInfo* const module = product.modules().findModuleInfoByName("Amplifier");
    ASSERT_NE(module, nullptr);
    const auto number = static_cast<int>(module->moduleID);
    const AM_ParamIndex power = product.parameters().findParameterIndex(number, 1);
    EXPECT_EQ(power, product.parameters().getParameterIndex("Amp", "On"));
    EXPECT_STREQ(product.parameters().getDisplayValueString(power, 0).value, "On");
    EXPECT_EQ(product.parameters().findParameterIndex(number, 2), -1);
    EXPECT_EQ(product.modules().findModuleInfoByName("Amp"), nullptr);
}

TEST(Descriptors, theHostsBypassMovesTheParameterThatTheProductNames) {
    Product product([](AM_AudioMan& p) {
        p.parameters().setBypassParameter(p.parameters().getParameterIndex("Amp", "On"));
    });
    product.parameters().setHostBypass(true);
    EXPECT_EQ(product.get(product.power()), 0.0f);
    product.parameters().setHostBypass(false);
    EXPECT_EQ(product.get(product.power()), 1.0f);
}

}  // namespace AM_ParameterSetup_test
