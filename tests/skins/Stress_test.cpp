// Two instances are worked at random while they play. Meant for the sanitizers.
#include "ShippedSkin.h"
#include "support/EditionPlayer.h"
#include "support/editor/RandomUser.h"

#include <thread>

namespace Stress_test {

// An instance with its user and its audio thread, on which notes and automation run.
class BusyInstance {
public:
    explicit BusyInstance(EditorRig& rig)
        : rig_(rig), user_(rig), audio_([this](std::stop_token stop) { play(stop); }) {}

    void step() {
        user_.act();
        rig_.player().engine.renderWatchdog();
        const int chance = user_.below(100);
        if (chance < 2) {
            rig_.run([&] { state_ = rig_.viewInterface().getModuleStateInfo(); });
        } else if (chance < 4 && !state_.empty()) {
            rig_.run([&] { rig_.viewInterface().setModuleStateInfo(state_); });
        } else if (chance == 4) {
            rig_.close();
            rig_.open();
        }
    }

    bool wasFinite() const { return isFinite_; }

private:
    void play(std::stop_token stop) {
        constexpr double seconds = 0.005;
        std::mt19937 random;
        EditionPlayer& player = rig_.player();
        while (!stop.stop_requested()) {
            if (random() % 8 == 0)
                player.play({{.length = 0.1, .key = static_cast<int>(24 + random() % 72)}});
            const auto index = static_cast<int>(random() % player.engine.getNumParameters(true));
            const ParamInfo& info = *player.engine.getParamInfo(index, true);
            player.engine.setParameterValue(index, random() % 2 ? info.minValue : info.maxValue,
                                            true);
            player.render(seconds);
            for (std::vector<float>& channel : player.outputs) {
                if (!std::ranges::all_of(channel, [](float x) { return std::isfinite(x); }))
                    isFinite_ = false;
                channel.clear();
            }
            std::this_thread::sleep_for(std::chrono::duration<double>(seconds));
        }
    }

    EditorRig& rig_;
    RandomUser user_;
    std::string state_;
    std::atomic<bool> isFinite_ = true;
    std::jthread audio_;
};

class Stress : public ShippedSkin {
protected:
    Stress() : ShippedSkin(true) {}
};
INSTANTIATE_TEST_SUITE_P(Editions, Stress, testing::ValuesIn(skinCases));

TEST_P(Stress, AHostileRandomUserBreaksNothing) {
    EditorRig other(EditorRig::shippedSkin, {.edition = GetParam().edition});
    BusyInstance first(rig);
    BusyInstance second(other);
    for (int step = RandomUser::getNumSteps(100); step > 0; --step) {
        first.step();
        second.step();
    }
    EXPECT_TRUE(first.wasFinite() && second.wasFinite());
}

}  // namespace Stress_test
