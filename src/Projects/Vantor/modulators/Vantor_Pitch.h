// What happens to a voice's pitch before the oscillators read it: glide, tuning and pitch wheel.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

// Both work on the lane of "KeyFollow", first Vantor_Glide, and run in silent voices too.

// Slides from key to key where one note has all voices.
class Vantor_Glide : public AM_AudioObject {
public:
    explicit Vantor_Glide(AM_AudioMan* owner);

    // Before the first block.
    void setKeyLane(int32_t lane) { keyLane_ = lane; }

    void reset() override;
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;

private:
    struct Voice;

    int32_t keyLane_ = 0;
};

// Adds an octave and the master tune; its source "KeyFollow+PB" also follows the pitch wheel.
class Vantor_Pitch : public AM_AudioObject {
public:
    explicit Vantor_Pitch(AM_AudioMan* owner);

    // Before the first block.
    void setLanes(int32_t key, int32_t pitchWheel);

    void getModSourceName(uint32_t index, ModSourceName& out) override;
    void reset() override;
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;

private:
    int32_t keyLane_ = 0;
    int32_t pitchWheelLane_ = 0;
};
