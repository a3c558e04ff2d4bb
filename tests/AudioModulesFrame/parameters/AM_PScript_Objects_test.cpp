// Scripts of presets reach modules and parameters by their names, and only what is theirs.
#include "AudioModulesFrame/parameters/AM_PScript_Objects.h"

#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "support/ModuleInstance.h"

#include <gtest/gtest.h>
#include <string>

namespace AM_PScript_Objects_test {

class Oscillator : public AM_AudioObject {
public:
    Oscillator(AM_AudioMan* owner, std::string_view name) : AM_AudioObject(owner, name) {
        // Trim, Bias and Root differ only in what keeps scripts away: hidden, presetOnly and
        // noScripts. All three default to 5, so a 5 found later shows that a write was refused.
        static constexpr ParamInfo table[] = {
            {"Tune", "Tune", ParamKind::continuous, -12, 12, 0.5f, ParamFlag::knob},
            {"Oct", "Octave", ParamKind::integer, 0, 3, 1},
            {"Trim", "Calibration", ParamKind::continuous, 0, 9, 5, ParamFlag::hidden},
            {"Bias", "Bias", ParamKind::continuous, 0, 9, 5, ParamFlag::presetOnly},
            ParamInfo{"Root", "Root", ParamKind::integer, 0, 9, 5}.withHostFlags(
                ParamHostFlag::noScripts),
        };
        setParameterTable(table);
    }
};

class Sequencer : public AM_AudioObject {
public:
    static constexpr int numSteps = 12;

    explicit Sequencer(AM_AudioMan* owner) : AM_AudioObject(owner, "Seq: Step Sequencer") {
        // Short names are numbered by the size that the table has before each entry is added.
        // Pitch of step k is therefore S(2k - 2) and its velocity S(2k - 1): step 3 has S4 and S5,
        // step 12 has S22 and S23.
        for (int i = 1; i <= numSteps; ++i) {
            for (const char* name : {" Pitch", " Velocity"})
                table_.emplace_back("S" + std::to_string(table_.size()),
                                    "Step " + std::to_string(i) + name, ParamKind::continuous, 0,
                                    100, 0);
        }
        setParameterTable(table_);
    }
    // Only the first part of the path is looked at, so it must not be empty. Any name but "shift"
    // gives null, which means that there is no such method.
    std::unique_ptr<AM_AudioObjectMethod> getMethod(
        std::span<const std::string_view> path) override {
        return path[0] == "shift" ? std::make_unique<Shift>() : nullptr;
    }

    int shifted = 0;

private:
    // A call adds its first argument to the module's counter and returns the new sum. The script
    // can use that as a value, while the test sees in shifted that the call reached this module.
    struct Shift : AM_AudioObjectMethod {
        Shift() : AM_AudioObjectMethod("II") {}
        int32_t call() override {
            return static_cast<Sequencer*>(getModule())->shifted += arguments[0].intValue;
        }
    };
    std::vector<ParamInfo> table_;
};

class ScriptObjects : public testing::Test {
protected:
    // The callback runs while instance is being constructed, and it stores the sequencer in the
    // fixture on the way.
    ScriptObjects()
        : instance([this](AM_AudioMan& owner) {
              owner.addModule(new Oscillator(&owner, "Osc1: Oscillator 1"));
              owner.addModule(new Oscillator(&owner, "Osc2: Oscillator 2"));
              owner.addModule(sequencer = new Sequencer(&owner));
          }) {}

    // As part of a preset; parameters that it doesn't name get their defaults.
    void run(const std::string& script) {
        // The script stands between two lines of Osc1's section. Tune is already 7 when it runs,
        // and Oct=2 is read after it, which shows that loading continues.
        instance.states().setStateInfo(
            "#AM=" + std::string(instance.getProcessDescription().subProductName) +
                "\n#cm=Osc1\nTune=7\n<?" + script + "?>\nOct=2\n",
            LoadMode::preset);
    }
    float get(const char* module, const char* parameter) {
        return instance.parameters().getParameterValue(
            instance.parameters().getParameterIndex(module, parameter));
    }

    // Must be declared before instance. Members are initialized in this order, so the other way
    // round this null would overwrite the pointer that the callback has just stored.
    Sequencer* sequencer = nullptr;
    ModuleInstance instance;
};

TEST_F(ScriptObjects, areFoundByName) {
    // Current is the module whose section holds the script, here Osc1: 7 / 2 gives 3.5. An
    // underscore may stand for the space in "Oscillator 2". A whole-numbered parameter cuts off
    // the fraction, so 2.9 becomes 2.
    run("Oscillator_2.Tune = Current.Tune / 2; Oscillator_2.Octave = 2.9;");
    EXPECT_EQ(get("Osc1", "Tune"), 7);
    EXPECT_EQ(get("Osc1", "Oct"), 2) << "the preset goes on behind the script";
    EXPECT_EQ(get("Osc2", "Tune"), 3.5f);
    EXPECT_EQ(get("Osc2", "Oct"), 2);

    // Tune.min is -12, so i = 1 gives 10 - 12 = -2 and i = 2 gives 8. Numbers that don't exist are
    // passed over without ending the script: there is no third oscillator, and steps 13 to 19
    // leave S23 at 0. The last line writes the 5 returned by shift() to S5.
    run("for (int i = 1; i <= 3; i++) Oscillator[i].Tune = i * 10 + Oscillator[i].Tune.min;"
        "for (int k = 1; k < 20; k++) StepSequencer.Step[k].Pitch = k;"
        "StepSequencer.Step3.Velocity = StepSequencer.shift(5);");
    EXPECT_EQ(get("Osc1", "Tune"), -2);
    EXPECT_EQ(get("Osc2", "Tune"), 8);
    EXPECT_EQ(get("Seq", "S0"), 1);
    EXPECT_EQ(get("Seq", "S22"), 12);
    EXPECT_EQ(get("Seq", "S23"), 0);
    EXPECT_EQ(get("Seq", "S5"), 5);
    EXPECT_EQ(sequencer->shifted, 5);
}

TEST_F(ScriptObjects, areFoundByNumber) {
    // The number 42 arrives only if the modules' parameter counts add up to the global count.
    // Module[m].Parameter[p] counts within the module, whereas Global.Parameter takes the id,
    // which counts through the whole table.
    run("int sum; int all;"
        "for (int m = 0; m < Global.numModules; m++) {"
        "  all = all + Module[m].numParameters;"
        "  if (Module[m].id == Oscillator_2.id)"
        "    for (int p = 0; p < Module[m].numParameters; p++) Module[m].Parameter[p] = 3;"
        "}"
        "Oscillator_1.Bias = 3; Oscillator_1.Root = 3;"
        "if (all == Global.numParameters) Step_Sequencer.Step_1_Pitch = 42;"
        "if (Global.Parameter[StepSequencer.Step2.Pitch.id].max == 100)"
        "  Global.Parameter[StepSequencer.Step2.Pitch.id] = 43;");
    // By number the script reaches even Bias and Root, which it can't reach by name. Only the
    // hidden Trim keeps its 5.
    EXPECT_EQ(get("Osc2", "Tune"), 3);
    EXPECT_EQ(get("Osc2", "Oct"), 3);
    EXPECT_EQ(get("Osc2", "Trim"), 5) << "hidden";
    EXPECT_EQ(get("Osc2", "Bias"), 3);
    EXPECT_EQ(get("Osc2", "Root"), 3);
    EXPECT_EQ(get("Osc1", "Bias"), 5) << "not by its name";
    EXPECT_EQ(get("Osc1", "Root"), 5) << "not by its name";
    EXPECT_EQ(get("Seq", "S0"), 42);
    EXPECT_EQ(get("Seq", "S2"), 43);
}

TEST_F(ScriptObjects, keepTheirLocks) {
    // The lock is set directly in the table. Neither the name nor the global number gets past it,
    // so Oct keeps its default 1 even though the preset is loaded.
    instance.getParaMan()
        ->getTable()[instance.parameters().getParameterIndex("Osc2", "Oct")]
        .flags |= ParamFlag::locked;
    run("Oscillator_2.Octave = 3; Global.Parameter[Oscillator2.Octave.id] = 3;");
    EXPECT_EQ(get("Osc2", "Oct"), 1);
}

TEST_F(ScriptObjects, areReadAndWrittenByPath) {
    // The same paths work without a script. Writing 2.7 to a whole-numbered parameter gives 2, as
    // it does in scripts.
    ParamKeyWords keyWords(*instance.getParaMan());
    const int tune = instance.parameters().getParameterIndex("Osc2", "Tune");
    EXPECT_TRUE(keyWords.writeObject("Oscillator 2.Tune", 4.5f));
    EXPECT_TRUE(keyWords.writeObject("Oscillator 2.Octave", 2.7f));
    EXPECT_EQ(get("Osc2", "Oct"), 2);

    // The number behind Parameter counts through the whole table, so StepSequencer can be used to
    // read the oscillator's Tune. NumParameters includes the hidden one. A module that doesn't
    // exist reads as 1 and is no failure.
    const std::pair<std::string, float> values[] = {
        {"Oscillator2.Tune", 4.5f},
        {"StepSequencer.Parameter" + std::to_string(tune), 4.5f},
        {"Oscillator2.Tune.max", 12},
        {"Oscillator2.Tune.id", static_cast<float>(tune)},
        {"Oscillator2.NumParameters", 5},
        {"Modulator.count", static_cast<float>(instance.modules().getNumModSources())},
        {"Nothing.Tune", 1},
    };
    for (const auto& [path, expected] : values) {
        // None of the expected values is -1, so a read that succeeds without storing anything is
        // noticed.
        float value = -1;
        EXPECT_TRUE(keyWords.readObject(path, value)) << path;
        EXPECT_EQ(value, expected) << path;
    }
    float value = 0;
    // Unlike an unknown module, an unknown word behind Modulator makes the read fail.
    EXPECT_FALSE(keyWords.readObject("Modulator.nothing", value));
    EXPECT_FALSE(keyWords.readObject("Oscillator2.Parameter0", value));
    EXPECT_FALSE(keyWords.writeObject("Oscillator2.Parameter0", 1));
    // Nine parts are split without the last being lost or joined to the one before.
    EXPECT_EQ(ParamKeyWords::splitObjectPath("a.b.c.d.e.f.g.h.i").back(), "i");
}

}  // namespace AM_PScript_Objects_test
