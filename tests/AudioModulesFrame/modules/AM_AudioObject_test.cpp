// A module's names, parameters, states, sources and place in the event chains.
#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include "support/ModuleTree.h"

#include <gtest/gtest.h>
#include <string>

namespace AM_AudioObject_test {

using enum ParamKind;

constexpr ValueName octaveNames[] = {"Low", "Middle", "High"};
constexpr ParamInfo parameters[] = {
    {"Oct", "Octave", integer, 0, 2, 1, ParamFlag::automatable, octaveNames},
    {"Freq", "Frequency", continuous, -12, 12, 0, ParamFlag::knob},
};

struct State {
    float phase;
    char more[70];
};

class Module : public AM_AudioObject {
public:
    Module(std::string_view name, uint32_t numSources = 0, uint32_t typeFlags = 0)
        : AM_AudioObject(nullptr, name) {
        setParameterTable(parameters);
        setNumSources(numSources);
        addTypeFlags(typeFlags);
    }
    uint32_t getStateMemorySize() const override { return sizeof(State); }
    void reinitialize(globalData&) override { getState<State>().phase = 0.25f; }
    bool handleEvent(const AM_MidiEvent&, uint32_t) override {
        log() += getShortName();
        return claims;
    }
    void handleValues(int32_t, int32_t, float, float, uint32_t) override {
        log() += std::string("(") + getShortName() + ")";
    }
    void handleGateValues(uint32_t voice, int32_t, float, float, globalData&) override {
        log() += getShortName() + std::to_string(voice);
    }

    static std::string& log() {
        static std::string text;
        return text;
    }
    bool claims = false;
};

class VoiceCircuit : public AM_CircuitObject {
public:
    VoiceCircuit() : AM_CircuitObject(nullptr, "Voice: Voices", 2) { setNumChildCopies(8); }
};

TEST(AudioObject, TakesItsNamesFromOneText) {
    struct Case {
        const char* name;
        const char* shortName;
        const char* longName;
    };
    for (const Case& expected : {Case{"FEnv: Filter Envelope", "FEnv", "Filter Envelope"},
                                 Case{"StdAlne: StandAloneParams", "StdAlne", "StandAloneParams"},
                                 Case{"untitled", "untitle", "untitled"},
                                 Case{"A name that is longer than its field", "A name",
                                      "A name that is longer than its "}}) {
        const AM_AudioObject module(nullptr, expected.name);
        EXPECT_STREQ(module.getShortName(), expected.shortName);
        EXPECT_STREQ(module.getLongName(), expected.longName);
    }
    AM_AudioObject module(nullptr, "FEnv: Filter Envelope");
    module.addAlias("Env1");
    module.addAlias("VCFEnv");
    EXPECT_TRUE(module.hasName("FEnv") && module.hasName("Env1") && module.hasName("VCFEnv"));
    EXPECT_FALSE(module.hasName("Env") || module.hasName(""));
    EXPECT_TRUE(module.matchesShortName("FEn2") && module.matchesShortName("FE"));
    EXPECT_FALSE(module.matchesShortName("FEnv2"));
}

TEST(AudioObject, NumbersItsSubtreesParameters) {
    ModuleTree tree;
    Module& first = tree.add(std::make_unique<Module>("VCO: Oscillator"));
    first.add(new Module("Mod: Modulation"));
    Module& last = tree.add(std::make_unique<Module>("VCF: Filter"));
    tree.engage();

    EXPECT_EQ(tree.root->getNumSubtreeParameters(), 6u);
    ParamInfo info;
    EXPECT_EQ(tree.root->copyParameterInfo(5, info), &last);
    EXPECT_STREQ(info.longName, "Frequency");
    EXPECT_EQ(info.moduleID, static_cast<int32_t>(last.getModuleID()));
    EXPECT_EQ(info.moduleParamIndex, 1u);
    EXPECT_EQ(tree.root->getSubtreeParameterPointer(4), last.getParameterMemory());
    EXPECT_EQ(tree.root->getSubtreeParameterInfo(6), nullptr);
    EXPECT_STREQ(last.getValueNames(0)[2].text, "High");
    *static_cast<int32_t*>(last.getParameterPointer(0)) = 2;
    EXPECT_EQ(last.getParameterFloat(0), 2.0f);
}

TEST(AudioObject, EachVoiceStartsWithACopyOfTheStateOnItsOwnCacheLine) {
    ModuleTree tree;
    auto& voices = tree.add(std::make_unique<VoiceCircuit>());
    auto* inner = new Module("VCO: Oscillator");
    voices.add(inner);
    voices.add(new Module("VCF: Filter"));
    Module& outer = tree.add(std::make_unique<Module>("FX: Effect"));
    tree.engage();

    EXPECT_EQ(inner->getNumInstances(), 8u);
    EXPECT_EQ(outer.getNumInstances(), 1u);
    std::byte* previousEnd = inner->getInstanceState();
    for (uint32_t voice = 0; voice < 8; ++voice) {
        std::byte* const state = inner->getInstanceState(voice);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(state) % AM_CACHE_LINE, 0u);
        EXPECT_GE(state, previousEnd);
        EXPECT_EQ(inner->getState<State>(voice).phase, 0.25f);
        previousEnd = state + 2 * sizeof(State);
    }
    EXPECT_GE(outer.getInstanceState(), previousEnd);
    EXPECT_EQ(tree.end, tree.memoryEnd());
}

TEST(AudioObject, NumbersModulationSourcesAcrossTheInstance) {
    ModuleTree tree;
    Module& one = tree.add(std::make_unique<Module>("LFO: LFO", 1, AM_TYPE_AudioMixer));
    tree.add(std::make_unique<Module>("Filler: Filler", 22));
    Module& two = tree.add(std::make_unique<Module>("Env: Envelope", 2, AM_TYPE_AudioMixer));
    tree.engage();
    EXPECT_EQ(one.getFirstSource(), 1u);
    EXPECT_EQ(two.getFirstSource(), 24u);

    ModSourceName name;
    one.getModSourceName(0, name);
    EXPECT_STREQ(name.name, "LFO");
    two.getModSourceName(1, name);
    EXPECT_STREQ(name.name, "Envelope 1");

    float use[2] = {1.0f, 1.0f};
    tree.globals.sourceUse = use;
    EXPECT_FALSE(one.isNeededFor(tree.globals) || two.isNeededFor(tree.globals));
    tree.globals.setSourceUseBits(1, 1u << 1);
    EXPECT_FALSE(one.isNeededFor(tree.globals));
    EXPECT_TRUE(two.isNeededFor(tree.globals));

    tree.add(std::make_unique<Module>("Many: Many", 30));
    EXPECT_THROW(tree.engage(), const char*);
}

TEST(EventChain, RunsInTreeOrderAndPastEveryLink) {
    ModuleTree tree;
    Module& first = tree.add(std::make_unique<Module>("A", 0, AM_TYPE_MidiEvents));
    first.add(new Module("B"));
    first.add(new Module("C", 0, AM_TYPE_MidiEvents | AM_TYPE_GateEvents));
    tree.add(std::make_unique<Module>("D", 0, AM_TYPE_MidiEvents | AM_TYPE_GateEvents));

    AM_MidiEventChain midi;
    AM_GateEventChain gates;
    tree.root->collectMidiChain(&midi);
    tree.root->collectGateChain(&gates);

    const AM_MidiEvent event = AM_MidiEvent::make(AMET_Note, 0, 60, 100, 0);
    EXPECT_FALSE(midi.passEvent(event, 3));
    midi.passValues(event.type, event.id, event.field1, event.field2, 3);
    EXPECT_EQ(Module::log(), "ACD(A)(C)(D)");

    Module::log().clear();
    first.claims = true;
    EXPECT_TRUE(midi.passEvent(event, 3));
    EXPECT_EQ(Module::log(), "ACD");

    Module::log().clear();
    gates.passGateEvent({.voice = 5, .state = 1}, tree.globals);
    EXPECT_EQ(Module::log(), "C5D5");
}

TEST(MidiEvent, SurvivesStorage) {
    const AM_MidiEvent event = AM_MidiEvent::make(AMET_Controller, 3, 74, 0.5f, 1234);
    EXPECT_EQ(event.controller, 74);
    auto bytes = event.serialize();
    AM_MidiEvent copy;
    ASSERT_TRUE(copy.deserialize(bytes));
    EXPECT_EQ(copy.serialize(), bytes);

    bytes[0] = std::byte{0};
    copy = {};
    EXPECT_FALSE(copy.deserialize(bytes));
    EXPECT_FALSE(copy.deserialize(std::span(bytes).first(39)));
    EXPECT_EQ(copy.id, 0);
}

TEST(ParamInfo, GuardsItsFields) {
    ParamInfo info("Rect", "Rectify", integer, 0, 5, 0);
    info.addAlias("Polar");
    info.addAlias("OldName");
    EXPECT_TRUE(info.hasName("Rect") && info.hasName("Polar") && info.hasName("OldName"));
    for (int i = 0; i < 8; ++i)
        info.addAlias("Another");  // the list fills up
    EXPECT_STREQ(info.longName, "Rectify");
    info.setNames("NineChars", std::string(80, 'x'));
    EXPECT_STREQ(info.shortName, "NineChar");
    EXPECT_EQ(std::string(info.longName), std::string(59, 'x'));
    EXPECT_THROW(ParamInfo("Src", "Source", continuous, 0, 1, 0, ParamFlag::sourceSelector),
                 const char*);
    EXPECT_STREQ(AM_Types::getUnitText(UnitType::decibel), "dB");
    EXPECT_STREQ(AM_Types::getUnitTypeName(static_cast<UnitType>(99)), "");
}

}  // namespace AM_AudioObject_test
