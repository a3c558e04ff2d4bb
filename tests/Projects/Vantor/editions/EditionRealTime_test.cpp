// No instrument makes the audio thread wait, whatever is played and turned.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_ControllerInput.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "AudioModulesFrame/preferences/AM_PreferencesAudio.h"
#include "Projects/Vantor/editions/BuiltInPresets.h"
#include "support/EditionPlayer.h"
#include "support/RealTimeWatch.h"

#include <gtest/gtest.h>
#include <random>

namespace {

class WatchedPlayer : public EditionPlayer {
public:
    using EditionPlayer::EditionPlayer;

private:
    void renderEngine() override {
        expectNoCalls([this] { engine.render(); });
    }
};

void turnSomething(EditionPlayer& player, std::mt19937& random) {
    const AM_ParamIndex index(random() % player.engine.parameters().getNumParameters());
    const ParamInfo& info = *player.engine.parameters().getParamInfo(index);
    if (info.kind == ParamKind::complex || info.kind == ParamKind::meter ||
        info.hasFlag(ParamFlag::hidden | ParamFlag::readOnly))
        return;
    std::uniform_real_distribution<float> values(info.minValue, info.maxValue);
    player.engine.parameters().setParameterValue(index, values(random));
}

}  // namespace

TEST(EditionRealTime, NeitherAllocatesNorLocks) {
    for (const Edition edition : {Edition::vantor1, Edition::vantor5, Edition::vantor1M}) {
        WatchedPlayer player(edition);
        player.startSong(120.0);
        if (edition == Edition::vantor5)
            player.set("Circuit", "MCAct", 1.0f);
        std::mt19937 random(1);
        for (int i = 0; i < 600; ++i) {
            player.play({{0.001, 0.05, 36 + static_cast<int>(random() % 48)}});
            player.addEvent(0.0, AMET_PitchBend, 0.0f, static_cast<float>(random() % 3) - 1.0f);
            player.engine.setNoteParameterModulation(AM_ParamIndex(random() % 400), 1.0f, -1, 0, 60,
                                                     0);
            for (int k = 0; k < 5; ++k)
                turnSomething(player, random);
            if (i % 200 == 199 && edition == Edition::vantor5)
                player.engine.states().setStateInfo(getBuiltInPreset(edition, i / 200 % 3),
                                                    LoadMode::preset);
            player.render(0.005, 64);
        }
    }
}

TEST(EditionRealTime, LeavesAChipThatAControllerChoosesToTheMainThread) {
    EditionPlayer player(Edition::vantor5);
    ASSERT_NE(player.get("FltrIC", "Chip"), 0.0f);
    MidiAssignMap& map = player.engine.getInstanceRecord()->preferences->getMidiAssignMap();
    map.addAssign({.controller = 74,
                   .parameter = player.engine.parameters().getParameterIndex("FltrIC", "Chip"),
                   .mode = MidiAssignMode::normal,
                   .type = MidiAssignType::continuous7bit});
    player.engine.renderWatchdog();
    expectNoCalls([&] {
        const AM_STD::AudioThreadScope audioThread;
        player.engine.controllers().handleMidiLearn(0, 74, 0, 0);
    });
    player.engine.renderWatchdog();
    EXPECT_EQ(player.get("FltrIC", "Chip"), 0.0f);
    map.removeAllAssigns();
}
