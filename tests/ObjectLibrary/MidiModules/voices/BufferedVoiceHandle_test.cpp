// The control signals that notes leave in one chunk.
#include "ObjectLibrary/MidiModules/voices/BufferedVoiceHandle.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace BufferedVoiceHandle_test {

using testing::ElementsAre;

struct QuarterTone : IMicroTuningProvider {
    float getTunedNote(uint32_t note) const override { return static_cast<float>(note) + 0.5f; }
};

TEST(BufferedVoiceHandle, SignalsChangeWhereTheNoteDoes) {
    const AM_VoiceManager::Note note{.id = 1, .key = 80, .velocity = 127};
    BufferedVoiceHandle voice(0);
    // Four steps of position share one value of the signals: 20 lands at index 5, 41 at 10, and 60
    // and 63 both at 15.
    voice.noteOn(20, note, true);
    voice.noteOff(41);
    voice.noteOn(60, note, true);
    voice.noteOff(63);  // the same position: the trigger stays
    voice.completeChunk(16);

    EXPECT_THAT(voice.gate, ElementsAre(0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 0, 0, 0, 0, 0, 0));
    EXPECT_THAT(voice.trigger, ElementsAre(0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1));
    EXPECT_FLOAT_EQ(voice.keyFollow[4], 0.0f);
    // Key 64 is the zero point: (80 - 64) / 64 = 0.25. The tuned key 80.5 further down gives 16.5
    // / 64 in the same way.
    EXPECT_FLOAT_EQ(voice.keyFollow[5], 0.25f);
    EXPECT_FLOAT_EQ(voice.velocity[15], 1.0f);

    QuarterTone tuning;
    voice.setTuningProvider(&tuning);
    // With false as the last argument the note raises the gate but leaves no trigger.
    voice.noteOn(0, note, false);
    voice.completeChunk(16);
    EXPECT_THAT(voice.gate, testing::Each(1));
    EXPECT_THAT(voice.trigger, testing::Each(0));
    EXPECT_FLOAT_EQ(voice.keyFollow[0], 16.5f / 64.0f);
}

// Short blocks make short chunks.
TEST(BufferedVoiceHandle, PressureTakesItsTimeInChunksOfAnyLength) {
    BufferedVoiceHandle voice(0);
    voice.pressure.retime(8);
    voice.pressure.setTarget(1.0f, 0);
    // Four steps of 1/8 reach 0.5. The second chunk has to carry on from there to arrive at 1.0.
    voice.completeChunk(4);
    EXPECT_FLOAT_EQ(voice.pressure.values()[3], 0.5f);
    voice.completeChunk(4);
    EXPECT_EQ(voice.pressure.values()[3], 1.0f);
}

TEST(ValueRamp, ReachesItsTargetInTime) {
    ValueRamp ramp;
    ramp.retime(20);
    // Position 32 is index 8, which already shows the first of 20 steps, 0.05. Index 15 holds step
    // 8, 0.4. In the next chunk index 10 holds step 19 and index 11 step 20, which must be the
    // target exactly.
    ramp.setTarget(1.0f, 32);
    ramp.finishChunk(16);
    EXPECT_FLOAT_EQ(ramp.values()[7], 0.0f);
    EXPECT_FLOAT_EQ(ramp.values()[8], 0.05f);
    EXPECT_FLOAT_EQ(ramp.values()[15], 0.4f);
    ramp.finishChunk(16);
    EXPECT_FLOAT_EQ(ramp.values()[10], 0.95f);
    EXPECT_EQ(ramp.values()[11], 1.0f);
    EXPECT_EQ(ramp.values()[15], 1.0f);
}

}  // namespace BufferedVoiceHandle_test
