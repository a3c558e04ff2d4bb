// The same equations for a voice that runs alone, as in the monophonic editions. Here a vector
// holds the four stages instead of one stage of several voices, which takes half the time.
//
// Two sources include this: one for every processor, and one for AVX2.
#pragma once

#include "AudioModulesFrame/dsp/AM_Math.h"
#include "Projects/Vantor/filter/Vantor_LadderCore_Kernel.h"

namespace {

using AM_math::Float4;

// Stage i + n comes to place i.
template <int n>
AM_INLINE Float4 rotate(Float4 x) {
    return __builtin_shufflevector(x, x, n % 4, (n + 1) % 4, (n + 2) % 4, (n + 3) % 4);
}
AM_INLINE Float4 fill4(float x) {
    return x - Float4{};
}

// A Tangent, solved for any error: the way to the solution is the sum of ways[n] times the error of
// the stage that is n places ahead in the loop.
struct LoneTangent {
    Float4 y;
    Float4 error;
    Float4 ways[4];
    Float4 feedback;  // the state of the feedback's filter that the guess takes for granted
    Float4 corner;    // for the first stage alone
    Float4 curves;
};

class LoneLadderRun {
public:
    AM_INLINE LoneLadderRun(const LadderVoice& voice, uint32_t factor)
        : numSteps_(LadderCore::samplesInPosition * factor),
          circuit_(*voice.circuit),
          memory_(*voice.memory),
          signal_(voice.signal),
          modulation_(voice.modulation),
          integrators_(AM_math::load(memory_.integrators)),
          feedback_(fill4(memory_.feedback)) {
        for (int i = 0; i < 4; ++i)
            solutions_[i] = AM_math::load(memory_.solutions[i]);
        std::copy_n(memory_.outputs, 2, outputs_);
    }

    // Returns whether there was a step that couldn't be solved.
    AM_INLINE bool run(const LadderPosition<float>* positions, uint32_t numPositions) {
        for (uint32_t i = 0; i < numPositions; ++i) {
            enterPosition(positions[i]);
            prepareSteps(positions[i]);
            solveSteps();
            std::copy_n(outputs_ + 2, numSteps_, signal_);
            signal_ += numSteps_;
            if (modulation_)
                modulation_ += numSteps_;
            std::copy_n(solutions_ + numSteps_, 4, solutions_);
            std::copy_n(outputs_ + numSteps_, 2, outputs_);
        }
        AM_math::store(memory_.integrators, integrators_);
        memory_.feedback = feedback_[0];
        for (int i = 0; i < 4; ++i)
            AM_math::store(memory_.solutions[i], solutions_[i]);
        std::copy_n(outputs_, 2, memory_.outputs);
        return isUnsolved_;
    }

private:
    AM_INLINE void enterPosition(const LadderPosition<float>& position) {
        const float highpass = 1.0f - circuit_.feedbackShare;
        noisy_ = 1.0f + position.noise * (1.0f + 0.5f * position.noise);
        drive_ = highpass * circuit_.saturationDrive;
        gain_ = position.resonance * circuit_.saturationGain;
        offset_ = gain_ * (circuit_.saturatedBias + position.noise);
        slope_ = position.resonance * highpass;
        mixerFeedback_ = position.mixerFeedback * circuit_.mixerFeedbackGain;
    }

    // Vectors of successive steps.
    AM_INLINE void prepareSteps(const LadderPosition<float>& position) {
        for (uint32_t k = 0; k < numSteps_; k += Simd::size) {
            const Vector steps = Simd::countUp + static_cast<float>(k);
            Vector pitch = position.pitch.start + position.pitch.increment * steps;
            if (modulation_)
                pitch += circuit_.modulationScale * Simd::load(modulation_ + k);
            const Vector cutoff = getCutoff(pitch, circuit_);
            Simd::store(inputs_ + k, circuit_.inputGain * Simd::load(signal_ + k));
            Simd::store(cutoffs_ + k, cutoff + getCorrection(pitch, circuit_));
            Simd::store(noisyCutoffs_ + k, cutoff * noisy_);
        }
    }

    // Each step is made linear while the step before it is being solved.
    AM_INLINE void solveSteps() {
        LoneTangent next = approach(0);
        for (uint32_t k = 0; k < numSteps_; ++k) {
            const LoneTangent tangent = next;
            if (k + 1 < numSteps_)
                next = approach(k + 1);
            Float4 d;
            bool isOpen = follow(tangent, d);
            Float4 y = tangent.y + d;
            for (int pass = 1;
                 __builtin_expect(isOpen, false) && pass < Traits<LadderModel::single>::maxPasses;
                 ++pass) {
                isOpen = follow(linearize(k, y), d);
                y += d;
            }
            isUnsolved_ |= isOpen;
            finishStep(k, y);
        }
    }

    // Begins where the steps before the last one lead.
    AM_INLINE LoneTangent approach(uint32_t k) {
        if (mixerFeedback_ != 0.0f)
            inputs_[k] += mixerFeedback_ * Simd::fastTanh(Simd::fill(outputs_[k]))[0];
        return linearize(
            k, 6.0f * solutions_[k + 2] - 8.0f * solutions_[k + 1] + 3.0f * solutions_[k]);
    }

    AM_INLINE LoneTangent linearize(uint32_t k, Float4 y) const {
        const float drive = (y[3] - feedback_[0]) * drive_ + circuit_.saturationBias;
        const float saturated = Simd::fastTanh(Simd::fill(drive))[0];
        const Float4 loop = fill4(saturated * gain_ - offset_ - inputs_[k]);
        const Float4 before = __builtin_shufflevector(circuit_.stageGain * y, -loop, 4, 0, 1, 2);
        const Float4 current = noisyCutoffs_[k] * expPoly6(-before - y);

        LoneTangent t;
        t.y = y;
        t.error = current - (y + cutoffs_[k]);
        t.feedback = feedback_;
        const Float4 corner = current * (slope_ - slope_ * (saturated * saturated));
        t.corner = __builtin_shufflevector(corner, Float4{}, 0, 4, 4, 4);

        // What a stage hands on to the next, the last one to the first, and what it resists
        const Float4 coupling =
            __builtin_shufflevector(-circuit_.stageGain * current, corner, 4, 1, 2, 3);
        const Float4 diagonal = 1.0f + current;
        const Float4 next = rotate<1>(diagonal);
        const Float4 nextTwo = next * rotate<2>(diagonal);
        const Float4 nextThree = nextTwo * rotate<3>(diagonal);
        const Float4 lastTwo = coupling * rotate<3>(coupling);
        const Float4 lastThree = lastTwo * rotate<2>(coupling);
        const Float4 scale = 1.0f / (diagonal * nextThree - rotate<1>(coupling) * lastThree);
        t.ways[0] = scale * nextThree;
        t.ways[1] = scale * nextTwo * coupling;
        t.ways[2] = scale * next * lastTwo;
        t.ways[3] = scale * lastThree;

        const float stageCurve = 2.0f * noisyCutoffs_[k];
        const float loopCurve = corner[0] * drive_ * std::abs(saturated);
        t.curves = Float4{stageCurve, stageCurve, stageCurve, stageCurve + loopCurve};
        return t;
    }

    // Finds the way to the tangent's solution. Returns whether that is still too far from the
    // solution of the equations.
    AM_INLINE bool follow(const LoneTangent& t, Float4& d) const {
        const Float4 error = t.error + integrators_ + t.corner * (t.feedback - feedback_);
        d = (t.ways[0] * error + t.ways[1] * rotate<3>(error)) +
            (t.ways[2] * rotate<2>(error) + t.ways[3] * rotate<1>(error));
        const Float4 rest = t.curves * (d * d);
        const Float4 pairs = rest + rotate<2>(rest);
        return pairs[0] + pairs[1] > tolerance;
    }

    AM_INLINE void finishStep(uint32_t k, Float4 y) {
        integrators_ = 2.0f * y - integrators_;
        solutions_[k + 4] = y;
        const Float4 last = __builtin_shufflevector(y, y, 3, 3, 3, 3);
        const Float4 change = circuit_.feedbackShare * (last - feedback_);
        outputs_[k + 2] = circuit_.outputGain * (last - feedback_ - change)[0];
        feedback_ += 2.0f * change;
    }

    const uint32_t numSteps_;  // in a lane position
    const LadderCircuit<float> circuit_;
    LadderMemory<float>& memory_;
    float* signal_;
    const float* modulation_;
    bool isUnsolved_ = false;
    Float4 integrators_;
    Float4 feedback_;  // the same in all places

    // Of the current position
    float noisy_;
    float drive_;
    float gain_;
    float offset_;
    float slope_;
    float mixerFeedback_;

    // Of its steps; the last two begin with those before it
    alignas(32) float inputs_[maxStepsInPosition];
    alignas(32) float cutoffs_[maxStepsInPosition];
    alignas(32) float noisyCutoffs_[maxStepsInPosition];
    Float4 solutions_[4 + maxStepsInPosition];
    float outputs_[2 + maxStepsInPosition];
};

AM_INLINE uint32_t runVoiceAlone(const LadderVoice& voice, uint32_t numPositions, uint32_t factor) {
    return LoneLadderRun(voice, factor).run(voice.positions, numPositions) ? 1 : 0;
}

}  // namespace
