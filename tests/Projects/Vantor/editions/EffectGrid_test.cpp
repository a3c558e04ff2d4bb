// The effects where they are at work: switched and moved while they sound, and fed with anything.
#include "AudioModulesFrame/stock/AM_GridCircuit.h"
#include "ObjectLibrary/tape/AM_Zavuve.h"
#include "Projects/Vantor/effects/AM_DistortionBrannock.h"
#include "Projects/Vantor/effects/Brannock_Reverb.h"
#include "Projects/Vantor/effects/Vantor_Buckets.h"
#include "Projects/Vantor/effects/Vantor_Conditioner.h"
#include "Projects/Vantor/effects/Vantor_EQ.h"
#include "Projects/Vantor/effects/Vantor_Wavefolder.h"
#include "support/EffectOrder.h"
#include "support/EffectPlayer.h"
#include "support/ModuleInstance.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <limits>

namespace EffectGrid_test {

class EffectGrid : public testing::Test {
protected:
    EffectGrid()
        : instance([this](AM_AudioMan& manager) {
              manager.addModule(grid = new AM_GridCircuit(&manager));
              grid->setGridSize(1, 6);
              grid->add(new AM_Zavuve(&manager));
              grid->add(new Vantor_Wavefolder(&manager));
              grid->add(new Vantor_Buckets(&manager));
              grid->add(new Vantor_EQ(&manager));
              grid->add(new Brannock_Reverb(&manager));
              grid->add(new Vantor_Conditioner(&manager));
          }) {
        // Tape noise is rough by itself.
        instance.set("Zavuve", "hiss", -120);
        instance.set("Zavuve", "mnoise", -100);
    }

    void arrange(std::initializer_list<const char*> modules) { arrangeEffects(instance, modules); }
    // How rough a low sine becomes that goes on from call to call.
    double play(double seconds) {
        std::vector<float> signal(static_cast<size_t>(seconds * ModuleInstance::sampleRate));
        for (float& sample : signal) {
            sample = 0.3f * static_cast<float>(std::sin(phase_));
            phase_ += 2.0 * std::numbers::pi * 150.0 / ModuleInstance::sampleRate;
        }
        return Measure::roughness(instance.play(signal));
    }

    AM_GridCircuit* grid = nullptr;
    ModuleInstance instance;

private:
    double phase_ = 0.0;
};

TEST_F(EffectGrid, NobodyHearsAnEffectBeingSwitched) {
    for (const char* effect : {"Zavuve", "Zura", "Vadazod", "VorA", "Devava", "ZazoRar"}) {
        arrange({});
        play(0.3);
        const double without = play(0.5);
        arrange({effect});
        const double switchedOn = play(0.5);
        const double with = play(1.0);
        arrange({});
        const double switchedOff = play(0.5);
        EXPECT_LT(std::max(switchedOn, switchedOff), 1.5 * std::max(without, with)) << effect;
    }
}

TEST_F(EffectGrid, NobodyHearsEffectsBeingMoved) {
    arrange({});
    play(0.3);
    const double plain = play(0.5);
    instance.set("Zura", "Folds", 10);  // still gentler than the plain sine
    arrange({"Zavuve", "Zura", "Vadazod", "VorA", "Devava", "ZazoRar"});
    play(2.0);
    arrange({"Devava", "Zura", "VorA", "ZazoRar", "Zavuve", "Vadazod"});
    EXPECT_LT(play(2.0), 1.5 * plain);
}

template <typename Effect>
class AnyEffect : public testing::Test {};

using Effects = testing::Types<AM_DistortionBrannock, AM_Zavuve, Brannock_Reverb, Vantor_Buckets,
                               Vantor_Conditioner, Vantor_EQ, Vantor_Wavefolder>;
TYPED_TEST_SUITE(AnyEffect, Effects);

TYPED_TEST(AnyEffect, RecoversFromWhatIsNoSignal) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    static constexpr float poison[] = {infinity, -infinity, infinity - infinity,
                                       1e30f,    -1e30f,    1e-40f};
    for (const double rate : {44100.0, 192000.0}) {
        const auto play = [rate](bool isPoisoned) {
            EffectPlayer<TypeParam> player(rate);
            player.feed([=](uint64_t n) {
                if (static_cast<double>(n) < 0.1 * rate)
                    return isPoisoned ? poison[n % std::size(poison)] : 0.0f;
                return 0.3f * static_cast<float>(std::sin(0.02 * static_cast<double>(n)));
            });
            player.harness.render(1.5);
            EXPECT_TRUE(Measure::isFinite(player.left()));
            EXPECT_LT(Measure::peak(player.left()), 2.0);
            return Measure::rms(player.render(0.5));
        };
        EXPECT_NEAR(play(true), play(false), 1e-3) << rate;
    }
}

}  // namespace EffectGrid_test
