#include "AudioModulesFrame/dsp/AM_AudioBuffer.h"

#include <utility>

AM_AudioBuffer::AM_AudioBuffer(uint64_t frames, int32_t channels, uint32_t sampleRate)
    : frames_(frames),
      stride_((frames + 3) & ~uint64_t{3}),
      numChannels_(channels),
      sampleRate_(sampleRate),
      samples_(AM_STD::makeRecordedArray<float>(stride_ * static_cast<uint64_t>(channels))) {}

AM_AudioBuffer::AM_AudioBuffer(AM_AudioBuffer&& other) noexcept {
    *this = std::move(other);
}

AM_AudioBuffer& AM_AudioBuffer::operator=(AM_AudioBuffer&& other) noexcept {
    if (this != &other) {
        frames_ = std::exchange(other.frames_, 0);
        stride_ = std::exchange(other.stride_, 0);
        numChannels_ = std::exchange(other.numChannels_, 0);
        sampleRate_ = other.sampleRate_;
        samples_ = std::move(other.samples_);
    }
    return *this;
}
