// A linear ramp written into the 16 control values of a chunk, one for every four samples.
#pragma once

#include "AudioModulesFrame/basics/AM_GlobalData.h"

#include <array>
#include <cstdint>

using ControlValues = std::array<float, AM_SIZE_LANE>;

class ValueRamp {
public:
    // Valid up to the position of the last finishChunk.
    const ControlValues& values() const { return values_; }

    // The number of control values that a full ramp takes; a ramp under way starts again.
    void retime(uint32_t length);

    // The ramp starts at the time, a sample offset within the chunk.
    void setTarget(float value, uint32_t time);

    // Writes the values up to the position; the next chunk starts at 0 again.
    void finishChunk(uint32_t position);

    // Without a ramp.
    void jumpTo(float value);
    // Ends the ramp where it leads.
    void settle() { jumpTo(target_); }

private:
    void advanceTo(uint32_t position);
    void start();

    ControlValues values_{};
    uint32_t next_ = 0;  // position to write
    float current_ = 0.0f;
    float target_ = 0.0f;
    float increment_ = 0.0f;
    uint32_t length_ = 1;
    uint32_t remaining_ = 0;  // steps to the target
    bool isConstant_ = true;  // all values are the current one
};
