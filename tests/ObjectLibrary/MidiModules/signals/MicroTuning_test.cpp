// Pitches from the preset's table, and from a program that tunes the whole machine.
#include "ObjectLibrary/MidiModules/signals/MicroTuning.h"

#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "support/ModuleInstance.h"

#include <gtest/gtest.h>
#include <limits>

namespace MicroTuning_test {

TEST(MicroTuning, FollowsThePresetsTable) {
    AM_MicroTuningModule* tuning = nullptr;
    ModuleInstance engine([&](AM_AudioMan& owner) {
        tuning = new AM_MicroTuningModule(&owner);
        owner.addModule(tuning);
    });
    EXPECT_EQ(tuning->getTunedNote(60), 60.0f);

    float table[128] = {};
    table[60] = 60.5f;
    // Neither NaN nor a value as far off as 1e30 is passed on as a pitch: for such entries the
    // note comes back untuned, 61 as 61.0 and 62 as 62.0.
    table[61] = std::numeric_limits<float>::quiet_NaN();
    table[62] = 1e30f;
    const AM_ParamIndex tableIndex = engine.parameters().getParameterIndex("Tune", "MTunT");
    engine.parameters().setParameterValueComplex(tableIndex, table, sizeof(table));
    EXPECT_EQ(tuning->getTunedNote(60), 60.0f);  // switched off
    engine.set("Tune", "MTunS", 1);
    // A short stretch of playing lets the module take up the switch before it is asked again.
    engine.playSilence(0.01);
    EXPECT_EQ(tuning->getTunedNote(60), 60.5f);
    EXPECT_EQ(tuning->getTunedNote(61), 61.0f);
    EXPECT_EQ(tuning->getTunedNote(62), 62.0f);
    // The table ends at note 127, so 128 has no entry and must come back unchanged.
    EXPECT_EQ(tuning->getTunedNote(128), 128.0f);
    const std::string state = engine.states().getStateInfo();

    // A preset that doesn't know tunings has none.
    const std::string product = engine.getProcessDescription().subProductName;
    engine.states().setStateInfo("#AM=" + product + "\n#cm=main\n", LoadMode::preset);
    // Switched on again, so that the 60.0 below shows that the table is gone and not merely that
    // tuning is off.
    engine.set("Tune", "MTunS", 1);
    engine.playSilence(0.01);
    EXPECT_EQ(tuning->getTunedNote(60), 60.0f);
    engine.states().setStateInfo(state, LoadMode::fullState);
    EXPECT_EQ(tuning->getTunedNote(60), 60.5f);
}

TEST(MicroTuning, FollowsTheTuningProgramOfTheMachine) {
    EXPECT_EQ(TuningClient("/no/such/library.so").getRetuning(69), 0.0f);
    const TuningClient client(TEST_TUNER);  // all notes at 432 Hz
    // 12 * log2(432 / 440) is -0.3177 semitones. Key 57 stands at 220 Hz, an octave lower, so the
    // same 432 Hz is 12 semitones more: 11.6823.
    EXPECT_NEAR(client.getRetuning(69), -0.3177f, 1e-4f);
    EXPECT_NEAR(client.getRetuning(57), 11.6823f, 1e-4f);
}

}  // namespace MicroTuning_test
