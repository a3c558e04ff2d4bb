// A delay line over a ring whose size is a power of two.
#pragma once

#include "AM_STD/AM_Memory.h"
#include "AudioModulesFrame/dsp/AM_Kernels.h"

#include <algorithm>
#include <cstdint>

// Traces the length that a ring is too short for.
void reportLongSampleDelay(int length, int mask);

// One delayed signal. Constructed outside the audio thread, then used by one rendering thread.
template <typename Element>
class BasicSampleDelay {
public:
    // Allocates and clears `size` elements, a power of two; the delay is size - 1.
    explicit BasicSampleDelay(int size)
        : ownMemory_(AM_STD::makeRecordedArray<Element>(static_cast<size_t>(size))),
          buffer_(ownMemory_.get()),
          length_(size - 1),
          mask_(size - 1) {}
    // Works in memory of its user, which is cleared and outlives it.
    BasicSampleDelay(Element* memory, int size)
        : buffer_(memory), length_(size - 1), mask_(size - 1) {}

    // The delay in elements; one that the ring can't hold becomes size - 1, with a trace line.
    void set(int length) {
        if (length > mask_) {
            reportLongSampleDelay(length, mask_);
            length = mask_;
        }
        length_ = length;
    }
    int length() const { return length_; }
    void clear() { std::fill_n(buffer_, mask_ + 1, Element{}); }

    AM_INLINE void write(Element element) {
        buffer_[writeIndex_] = element;
        writeIndex_ = (writeIndex_ + 1) & mask_;
    }

    // What was written `age` writes before the newest element. tap(length()) after a write is the
    // signal `length` elements ago, before the write one more.
    AM_INLINE Element tap(int age) const { return buffer_[(writeIndex_ - 1 - age) & mask_]; }

private:
    AM_STD::RecordedArray<Element> ownMemory_;
    Element* buffer_;
    int32_t length_;
    int32_t mask_;
    int32_t writeIndex_ = 0;
};

using sampleDelay = BasicSampleDelay<float>;
