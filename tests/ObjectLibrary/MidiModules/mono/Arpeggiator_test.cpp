// The keys that the arpeggiator comes to, tick by tick.
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "ObjectLibrary/MidiModules/keys/AM_Keyboard.h"
#include "ObjectLibrary/MidiModules/mono/Vantor_Arpeggiator.h"
#include "support/TestInstance.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace Arpeggiator_test {

using testing::Each;
using testing::ElementsAre;

enum Status { upDown, off, up };

class Arpeggio : public AM_AudioMan {
public:
    Arpeggio() {
        engage();
        getGlobalData()->setSampleRate(48000.0);
        arpeggiator->setKeyboard(&keyboard);
    }
    void createModules() override { addModule(arpeggiator = new Vantor_Arpeggiator(this)); }

    void set(const char* parameter, int value) {
        parameters().setParameterValue(parameters().getParameterIndex("Arp", parameter),
                                       static_cast<float>(value));
        renderChunk();
    }
    void renderChunk() {
        getGlobalData()->hostBlockSamples = 64;
        render();
    }
    std::vector<int> play(int numTicks) {
        std::vector<int> keys;
        for (int i = 0; i < numTicks; ++i) {
            arpeggiator->onClockTick();
            keys.push_back(arpeggiator->getCurrentKey());
        }
        return keys;
    }

    AM_LatchKeyboard keyboard;
    Vantor_Arpeggiator* arpeggiator = nullptr;
};

TEST(Arpeggiator, walksThroughTheKeysAndTurnsWhenItMay) {
    Arpeggio arpeggio;
    for (const int key : {60, 64, 67})
        arpeggio.keyboard.onKeyDown(key, 100);
    EXPECT_FALSE(arpeggio.arpeggiator->isRunning());
    arpeggio.set("Status", upDown);
    EXPECT_EQ(arpeggio.arpeggiator->getCurrentKey(), 60);
    EXPECT_THAT(arpeggio.play(7), ElementsAre(64, 67, 64, 60, 64, 67, 64));

    arpeggio.set("Status", up);
    EXPECT_THAT(arpeggio.play(6), ElementsAre(60, 64, 67, 60, 64, 67)) << "from the turning point";

    arpeggio.set("Status", off);
    EXPECT_THAT(arpeggio.play(3), ElementsAre(60, 64, 67)) << "until it is stopped";
    EXPECT_TRUE(arpeggio.arpeggiator->isRunning());
    arpeggio.arpeggiator->stop();
    EXPECT_FALSE(arpeggio.arpeggiator->isRunning());

    arpeggio.set("Status", upDown);
    arpeggio.keyboard.onKeyRelease(60);
    arpeggio.keyboard.onKeyRelease(67);
    EXPECT_THAT(arpeggio.play(4), Each(64));
}

TEST(Arpeggiator, holdsLatchedKeysUntilItLetsGo) {
    Arpeggio arpeggio;
    arpeggio.set("Status", up);
    arpeggio.keyboard.onKeyDown(60, 100);
    arpeggio.keyboard.onKeyDown(64, 100);
    arpeggio.set("Latch", 1);
    EXPECT_FALSE(arpeggio.arpeggiator->takeLatchReleased());
    arpeggio.keyboard.onKeyRelease(60);
    arpeggio.keyboard.onKeyRelease(64);
    EXPECT_THAT(arpeggio.play(4), testing::UnorderedElementsAre(60, 60, 64, 64));

    // The state that a host begins with lets go too.
    arpeggio.sendMessage(0, AM_Message_PluginInitState{});
    arpeggio.renderChunk();
    EXPECT_TRUE(arpeggio.arpeggiator->takeLatchReleased());
    EXPECT_FALSE(arpeggio.arpeggiator->isLatching());
    EXPECT_EQ(arpeggio.keyboard.getNumKeysDown(), 0);
}

}  // namespace Arpeggiator_test
