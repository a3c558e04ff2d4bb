// Channels that don't touch each other, and buffers that change hands.
#include "AudioModulesFrame/dsp/AM_AudioBuffer.h"

#include <cstdint>
#include <gtest/gtest.h>
#include <utility>

namespace AM_AudioBuffer_test {

TEST(AudioBuffer, KeepsItsChannelsApartAndMoves) {
    AM_AudioBuffer buffer(5, 3, 44100);
    for (int32_t channel = 0; channel < 3; ++channel) {
        EXPECT_EQ(reinterpret_cast<uintptr_t>(buffer.channel(channel)) % 16, 0u);
        for (int i = 0; i < 5; ++i)
            buffer.channel(channel)[i] = static_cast<float>(10 * channel + i);
    }
    AM_AudioBuffer other(100, 1, 48000);
    other = std::move(buffer);
    EXPECT_EQ(other.getFrames(), 5u);
    EXPECT_EQ(other.getNumChannels(), 3);
    EXPECT_EQ(other.getSampleRate(), 44100u);
    EXPECT_EQ(other.channel(1)[4], 14.0f);
    EXPECT_EQ(buffer.getFrames(), 0u);
    EXPECT_EQ(buffer.getNumChannels(), 0);

    AM_AudioBuffer empty(0, 0, 0);
    other = std::move(empty);
    EXPECT_EQ(other.getNumChannels(), 0);
}

}  // namespace AM_AudioBuffer_test
