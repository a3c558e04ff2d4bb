// Two instances are worked at random while they play, all on one thread and without a screen, so
// that a seed gives the same run again. tests/stress has the threads and the windows.
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "ShippedSkin.h"
#include "support/EditionPlayer.h"
#include "support/editor/RandomUser.h"

namespace Stress_test {

// An instance with its user and its host.
class BusyInstance {
public:
    BusyInstance(EditorRig& rig, int number) : rig_(rig), user_(rig, number) {}

    void step() {
        user_.act();
        play();
        const int chance = user_.below(100);
        if (chance < 2) {
            rig_.run([&] { state_ = rig_.viewInterface().getModuleStateInfo(); });
        } else if (chance < 4 && !state_.empty()) {
            rig_.run([&] { EXPECT_TRUE(rig_.viewInterface().setModuleStateInfo(state_)); });
        } else if (chance == 4) {
            rig_.close();
            rig_.open();
        }
    }

private:
    void play() {
        EditionPlayer& player = rig_.player();
        if (user_.below(4) == 0)
            player.play({{.length = 0.1, .key = 24 + user_.below(72)}});
        const AM_HostIndex index(
            user_.below(player.engine.parameters().getNumPublishedParameters()));
        const ParamInfo& info = *player.engine.parameters().getParamInfo(index);
        player.engine.parameters().setParameterValue(
            info.ParamID, user_.below(2) ? info.minValue : info.maxValue);
        rig_.render(0.01);
        for (std::vector<float>& channel : player.outputs) {
            EXPECT_TRUE(std::ranges::all_of(channel, [](float x) { return std::isfinite(x); }));
            channel.clear();
        }
    }

    EditorRig& rig_;
    RandomUser user_;
    std::string state_;
};

class Stress : public ShippedSkin {
protected:
    Stress() : ShippedSkin(true) {}
};
INSTANTIATE_TEST_SUITE_P(Editions, Stress, testing::ValuesIn(skinCases));

TEST_P(Stress, AHostileRandomUserBreaksNothing) {
    constexpr int stepsPerVisit = 16;
    EditorRig other(EditorRig::shippedSkin, {.edition = GetParam().edition});
    BusyInstance first(rig, 0);
    BusyInstance second(other, 1);
    const std::vector<std::string> all = GetParam().tabsAndOverlays();
    const int numSteps = RandomUser::getNumSteps(stepsPerVisit * std::ssize(all));
    for (int step = 0; step < numSteps; ++step) {
        if (step % stepsPerVisit == 0) {
            rig.open();  // ends whatever lies over the tabs
            turnTo(all.front());
            turnTo(all[step / stepsPerVisit % all.size()]);
        }
        first.step();
        second.step();
    }
}

}  // namespace Stress_test
