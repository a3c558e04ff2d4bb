// The linear ramp of a controller or a voice's pressure.
#include "ObjectLibrary/MidiModules/signals/ValueRamp.h"

#include <algorithm>

void ValueRamp::retime(uint32_t length) {
    length_ = std::max(length, 1u);
    start();
}

void ValueRamp::setTarget(float value, uint32_t time) {
    if (value == target_)
        return;
    advanceTo(std::min(time / AM_SAMPLES_PER_LANE_VALUE, AM_SIZE_LANE - 1));
    target_ = value;
    isConstant_ = false;
    start();
}

// Most ramps rest most of the time: their values already stand there.
void ValueRamp::finishChunk(uint32_t position) {
    if (!isConstant_) {
        isConstant_ = remaining_ == 0 && next_ == 0 && position >= AM_SIZE_LANE;
        advanceTo(std::min(position, AM_SIZE_LANE));
    }
    next_ = 0;
}

void ValueRamp::jumpTo(float value) {
    values_.fill(value);
    current_ = target_ = value;
    remaining_ = 0;
    isConstant_ = true;
}

void ValueRamp::start() {
    increment_ = (target_ - current_) / static_cast<float>(length_);
    remaining_ = current_ == target_ ? 0 : length_;
}

void ValueRamp::advanceTo(uint32_t position) {
    for (; next_ < position; ++next_) {
        if (remaining_ > 0)
            current_ = --remaining_ == 0 ? target_ : current_ + increment_;
        values_[next_] = current_;
    }
}
