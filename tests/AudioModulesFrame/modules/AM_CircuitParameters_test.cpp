// The parameters of circuits, driven through a whole instance.
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/modules/AM_MainCircuit.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <cmath>
#include <gtest/gtest.h>
#include <utility>

namespace AM_CircuitParameters_test {

using enum ParamKind;

constexpr ParamInfo parameters[] = {
    {"Level", "Level", continuous, 0, 100, 40, ParamFlag::knob},
    {"Steps", "Steps", integer, 0, 1000, 500, ParamFlag::automatable | ParamFlag::midiLearn},
    {"Tweak", "Tweak", continuous, 0, 100, 40, ParamFlag::internal},
};
constexpr ValueName routes[] = {"Serial", "Parallel", "Split"};

class Module : public AM_AudioObject {
public:
    explicit Module(AM_AudioMan* owner) : AM_AudioObject(owner, "Mod: Module") {
        setParameterTable(parameters);
        addTypeFlags(AM_TYPE_ActiveSwitch);
    }
};

class Synth : public AM_AudioMan {
public:
    Synth() { engage(); }
    void createModules() override {
        auto* circuit = new AM_CircuitObject(this, "Sub: Circuit", 2);
        circuit->addRoutingParameter(3, "", 1);
        circuit->addRoutingParameter(2, "Order", 0);
        circuit->setRoutingValueNames(0, routes);
        module = new Module(this);
        circuit->add(module);
        addModule(circuit);
    }
    void circuitRoutingChanged(AM_CircuitObject&, uint32_t index, uint32_t value) override {
        lastRouting = {index, value};
    }
    void set(const char* circuit, const char* name, float value) {
        parameters().setParameterValue(parameters().getParameterIndex(circuit, name), value);
    }

    Module* module = nullptr;
    std::pair<uint32_t, uint32_t> lastRouting;
};

TEST(CircuitParameters, RandomizeWhatTheUserMayTouch) {
    Synth synth;
    const auto randomize = [&](float amount) {
        synth.set("main", "RnDm", amount);
        synth.set("main", "RnDmB", 0.0f);
        synth.set("main", "RnDmB", 1.0f);
    };
    const auto value = [&](uint32_t index) { return synth.module->getParameterValue(index); };

    randomize(10.0f);
    EXPECT_NE(value(0), 40.0f);
    EXPECT_LE(std::abs(value(0) - 40.0f), 6.0f);  // a tenth of the way to anywhere

    bool hasStepped = false;
    for (int i = 0; i < 20; ++i) {
        randomize(100.0f);
        EXPECT_TRUE(value(0) >= 0.0f && value(0) <= 100.0f);
        EXPECT_EQ(value(1), std::round(value(1)));
        hasStepped |= value(1) != 500.0f;
    }
    EXPECT_TRUE(hasStepped);
    EXPECT_EQ(value(2), 40.0f);
}

TEST(CircuitParameters, SwitchAndRoute) {
    Synth synth;
    EXPECT_TRUE(synth.module->isActiveSelf());
    synth.set("Sub", "#Mod", 0.0f);
    EXPECT_FALSE(synth.module->isActiveSelf());

    synth.set("Sub", "CrcR", 2.0f);
    EXPECT_EQ(synth.lastRouting, std::pair(0u, 2u));
    synth.set("Sub", "CrcR2", 1.0f);
    EXPECT_EQ(synth.lastRouting, std::pair(1u, 1u));
    synth.getParaMan()->applyChanges();
    EXPECT_EQ(static_cast<AM_CircuitObject*>(synth.modules().findModule("Sub"))->getRoutingValue(0),
              2u);
    EXPECT_STREQ(synth.parameters().findParameter("Sub", "CrcR")->longName, "Circuit Routing");
    EXPECT_STREQ(synth.parameters().findParameter("Sub", "CrcR2")->longName, "Order");
    EXPECT_STREQ(synth.parameters().findParameter("Sub", "CrcR")->valueNames[1].text, "Parallel");
}

}  // namespace AM_CircuitParameters_test
