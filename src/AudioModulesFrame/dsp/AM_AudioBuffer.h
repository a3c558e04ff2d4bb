// Samples of several channels in one block of memory.
#pragma once

#include "AM_STD/AM_Memory.h"

#include <cstdint>

// Every channel starts on a 16-byte boundary, as silence.
class AM_AudioBuffer {
public:
    AM_AudioBuffer() = default;
    // The sample rate is kept for the creator; nothing here depends on it.
    AM_AudioBuffer(uint64_t frames, int32_t channels, uint32_t sampleRate);
    AM_AudioBuffer(AM_AudioBuffer&& other) noexcept;
    AM_AudioBuffer& operator=(AM_AudioBuffer&& other) noexcept;

    uint64_t getFrames() const { return frames_; }
    int32_t getNumChannels() const { return numChannels_; }
    uint32_t getSampleRate() const { return sampleRate_; }
    float* channel(int32_t index) { return samples_.get() + index * stride_; }
    const float* channel(int32_t index) const { return samples_.get() + index * stride_; }

private:
    uint64_t frames_ = 0;
    uint64_t stride_ = 0;  // floats from one channel to the next
    int32_t numChannels_ = 0;
    uint32_t sampleRate_ = 0;
    AM_STD::RecordedArray<float> samples_;
};

// Names a wavetable for a module and describes its layout; stored and sent as these raw bytes.
struct FileReference {
    char path[512] = {};  // relative to the wavetable folder, or the formula when source is 3
    char tag[8] = {'r', 'D', 'F', 'S'};
    uint32_t checksum = 0;
    // 0 not found, 2 from the wavetable folder, 3 beside the preset, 6 embedded
    uint32_t status = 0;
    uint32_t source = 0;  // 0 a file, 3 a formula, 4 nothing loaded
    uint32_t totalSamples = 0;
    uint32_t samplesPerFrame = 0;
    uint32_t frameCount = 0;
    char reserved[80] = {};
};
static_assert(sizeof(FileReference) == 624);

// A wave file in memory, together with the wavetable that it holds.
struct WaveRecord {
    char name[256] = {};
    AM_AudioBuffer buffer;
    FileReference reference;
};
