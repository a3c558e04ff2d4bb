#include "ObjectLibrary/tape/ZavuveTransport.h"

#include "ObjectLibrary/tape/ZavuveElectronics.h"

#include <cmath>
#include <numbers>

namespace {

// What friction adds to the movement, as a part of the depth. It changes with every frame; a step
// sees the mean of its frames.
constexpr float meanFriction = 2.5f;
constexpr float frictionRange = 5.0f / 4.0f;
static_assert(ZavuveTransport::framesInStep == 4 * 4);

float getSine(float turns) {
    return std::sin(2.0f * std::numbers::pi_v<float> * turns);
}

}  // namespace

void ZavuveTransport::reset() {
    loop_.clear();
    positions_ = {};
    movements_.fill(meanFriction * depth_);
    delays_.fill(1.0f + meanFriction * depth_);
}

void ZavuveTransport::set(const ZavuveSettings& settings, float frameRate) {
    const float stepRate = frameRate / framesInStep;
    const float speed = settings.speed / 7.5f;
    turnsInStep_ = {6.67f * speed / stepRate, (6.71f * speed + 21.0f) / stepRate};
    depth_ = 0.0007f * frameRate * settings.wow;
    movementShare_ = getOnePoleShare(settings.getTape().wowCutoff / settings.speed, stepRate);
    delayShare_ = getOnePoleShare(2.5f, stepRate);
}

void ZavuveTransport::process(float* frames, uint32_t numFrames) {
    constexpr float tapeLevel = 0.05f;
    for (uint32_t start = 0; start < numFrames; start += framesInStep) {
        const Stereo before = delays_;
        advance();
        // Within a step the delay changes by much less than a frame, so the whole part stays.
        const uint32_t left = static_cast<uint32_t>(before[0]);
        const uint32_t right = static_cast<uint32_t>(before[1]);
        const float leftRest = before[0] - static_cast<float>(left);
        const float rightRest = before[1] - static_cast<float>(right);
        const float leftChange = (delays_[0] - before[0]) / framesInStep;
        const float rightChange = (delays_[1] - before[1]) / framesInStep;
        const TwoFrames change = 2.0f * TwoFrames{leftChange, rightChange, leftChange, rightChange};
        TwoFrames rest = {leftRest, rightRest, leftRest + leftChange, rightRest + rightChange};

        float* const step = frames + 2 * start;
        for (uint32_t i = 0; i < 2 * framesInStep; i += 4) {
            loop_.write(AM_math::load(step + i));
            const TwoFrames newer = joinChannels(loop_.read(left + 2), loop_.read(right + 2));
            const TwoFrames older = joinChannels(loop_.read(left + 3), loop_.read(right + 3));
            AM_math::store(step + i, tapeLevel * (newer + rest * (older - newer)));
            rest += change;
        }
    }
}

void ZavuveTransport::advance() {
    const float a = getSine(positions_[0]);
    const float b = getSine(positions_[1]);
    for (uint32_t i = 0; i < 2; ++i) {
        positions_[i] += turnsInStep_[i];
        positions_[i] -= std::floor(positions_[i]);
    }
    noiseLevel_ = 1.0f + 0.01f * a;

    // Each channel feels one of the parts more than the other.
    const Stereo rotations = {a * b * (0.63f * a + 0.37f * b), a * b * (0.37f * a + 0.63f * b)};
    for (uint32_t channel = 0; channel < 2; ++channel) {
        const float friction = meanFriction + frictionRange * (noises_[channel].next() - 0.5f);
        const float movement = depth_ * (rotations[channel] + 0.35f * (a + b) + friction);
        movements_[channel] += movementShare_ * (movement - movements_[channel]);
        delays_[channel] += delayShare_ * (1.0f + movements_[channel] - delays_[channel]);
    }
}
