#include "AudioModulesFrame/stock/AM_GridRest.h"

#include "AudioModulesFrame/basics/AM_GlobalData.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float patience = 2.0f;       // seconds
constexpr float inaudible = 2.5e-10f;  // as a square: -96 dB
constexpr float tooLoud = 1e-4f;       // -40 dB: that is more than noise in the background

bool isSteady(float before, float now) {
    constexpr float tolerance = 0.1f;
    return std::max(before, now) < inaudible || std::abs(now - before) < tolerance * before;
}

}  // namespace

float AM_GridRest::Span::findPeak() const {
    float peak = 0.0f;
    for (const float* const channel : channels)
        peak = std::max(peak, AM_math::findPeak(channel, numSamples));
    return peak;
}

void AM_GridRest::wake() {
    isResting_ = false;
    progress_ = 0.0f;
    levels_ = lastLevels_ = {};
    length_ = 0;
}

void AM_GridRest::listen(const Span& output, const Effects& effects, float sampleRate) {
    record(output);
    const float step =
        static_cast<float>(output.numSamples) / (sampleRate * (patience + effects.pause));
    progress_ += step;
    levels_.output += step * AM_math::square(output.findPeak());
    levels_.echo += step * AM_math::square(effects.echoPeak);
    if (progress_ < 1.0f)
        return;

    isResting_ = hasSettled(effects);
    if (isResting_)
        fadeToAnotherPiece(output);
    lastLevels_ = levels_;
    levels_ = {};
    progress_ = 0.0f;
    length_ = isResting_ ? length_ : 0;
}

// The first samples of each period.
void AM_GridRest::record(const Span& output) {
    if (length_ + output.numSamples > maxLength)
        return;
    for (size_t i = 0; i < output.channels.size(); ++i)
        std::copy_n(output.channels[i], output.numSamples, &memory_[i * maxLength + length_]);
    length_ += output.numSamples;
}

bool AM_GridRest::hasSettled(const Effects& effects) const {
    return levels_.output < (effects.areModulated ? inaudible : tooLoud) &&
           isSteady(lastLevels_.output, levels_.output) && isSteady(lastLevels_.echo, levels_.echo);
}

void AM_GridRest::play(const Span& output) {
    for (size_t i = 0; i < output.channels.size(); ++i)
        std::copy_n(&memory_[i * maxLength + position_], output.numSamples, output.channels[i]);
    position_ += output.numSamples;
    if (pieceLeft_ > output.numSamples)
        pieceLeft_ -= output.numSamples;
    else
        fadeToAnotherPiece(output);
}

// Pieces begin in the first half and last for a quarter to a half of the recording.
void AM_GridRest::fadeToAnotherPiece(const Span& output) {
    const auto quarter = static_cast<float>(length_ / 4);
    position_ = static_cast<uint32_t>(2.0f * quarter * places_.next());
    pieceLeft_ = static_cast<uint32_t>(quarter * (1.0f + places_.next())) - AM_SIZE_BUFFER;
    for (uint32_t i = 0; i < output.numSamples; ++i) {
        // Of equal power
        const float share = static_cast<float>(i + 1) / static_cast<float>(output.numSamples);
        const float before = std::sqrt(1.0f - share);
        const float now = std::sqrt(share);
        for (size_t channel = 0; channel < output.channels.size(); ++channel) {
            float& sample = output.channels[channel][i];
            sample = before * sample + now * memory_[channel * maxLength + position_ + i];
        }
    }
    position_ += output.numSamples;
}
