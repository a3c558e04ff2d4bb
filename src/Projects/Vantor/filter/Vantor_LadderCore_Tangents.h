// The ladder in a single pass for each step, for voices whose feedback changes little from one step
// to the next.
//
// The exponentials are taken as straight lines, and the saturated feedback as its tangent. What the
// exponentials have above their lines, and where that tangent touches, is guessed from the steps
// before, so that no step waits for an exponential or a tanh. The charge that a wrong guess has
// missed follows one step later.
//
// A vector holds one stage of eight voices, or all stages of two, which takes less time. Both ways
// compute the same, to the bit: a product to which something is added is written as mulAdd, which
// leaves no compiler a choice.
#pragma once

#include "AudioModulesFrame/dsp/AM_Math.h"
#include "Projects/Vantor/filter/Vantor_LadderCore_Kernel.h"

#ifdef __AVX2__

namespace {

AM_INLINE Vector mulAdd(Vector a, Vector b, Vector c) {
    return _mm256_fmadd_ps(a, b, c);
}

// What the exponential of the stages, e^-x, has above its tangent 1 - x.
AM_INLINE Vector getBend(Vector x) {
    const Vector square = x * x;
    const Vector middle = mulAdd(fill(-0.16665032f), x, fill(0.50000101f));
    const Vector high = mulAdd(fill(-0.0084448549f), x, fill(0.041650711f));
    return square * mulAdd(square, mulAdd(fill(0.0014543585f), square, high), middle);
}

// ---- voices in vectors ---------------------------------------------------------------------

struct EightVoices {
    static constexpr uint32_t numVoices = 8;

    // A value for each stage
    struct Stages {
        Vector values[4];
    };

    // `valueOf` gives a voice's value, `stagesOf` the four of its stages.
    template <typename Function>
    AM_INLINE static Vector gather(Function valueOf) {
        return Vector{valueOf(0), valueOf(1), valueOf(2), valueOf(3),
                      valueOf(4), valueOf(5), valueOf(6), valueOf(7)};
    }
    template <typename Function>
    AM_INLINE static Stages gatherStages(Function stagesOf) {
        const auto getStage = [&](uint32_t stage) {
            return gather([&](uint32_t voice) { return stagesOf(voice)[stage]; });
        };
        return {{getStage(0), getStage(1), getStage(2), getStage(3)}};
    }
    AM_INLINE static float getValue(Vector x, uint32_t voice) { return x[voice]; }
    AM_INLINE static void copyStages(const Stages& x, uint32_t voice, float* stages) {
        for (uint32_t i = 0; i < 4; ++i)
            stages[i] = x.values[i][voice];
    }

    // Calls the function for each stage.
    template <typename Function, typename... Arguments>
    AM_INLINE static Stages map(Function function, const Arguments&... arguments) {
        return {{function(arguments.values[0]...), function(arguments.values[1]...),
                 function(arguments.values[2]...), function(arguments.values[3]...)}};
    }
    AM_INLINE static Stages make(Vector first, Vector second, Vector third, Vector fourth) {
        return {{first, second, third, fourth}};
    }
    // Each stage gets what the one before it has.
    AM_INLINE static Stages handOn(Vector first, const Stages& x) {
        return {{first, x.values[0], x.values[1], x.values[2]}};
    }
    AM_INLINE static Vector getLast(const Stages& x) { return x.values[3]; }
    AM_INLINE static Stages addToFirst(Stages x, Vector a, Vector b) {
        x.values[0] = mulAdd(a, b, x.values[0]);
        return x;
    }
    // Each stage adds its share of the one before it, which has added its own.
    AM_INLINE static Stages addUp(const Stages& x, Vector share, Vector square) {
        const auto& [a, b, c, d] = x.values;
        const Vector second = mulAdd(share, a, b);
        return {{a, second, mulAdd(square, a, mulAdd(share, b, c)),
                 mulAdd(square, second, mulAdd(share, c, d))}};
    }

    // The signals of a position.
    class Steps {
    public:
        AM_INLINE void read(const float* const (&buffers)[Simd::size], uint32_t first,
                            uint32_t count) {
            for (uint32_t k = 0; k < count; k += Simd::size)
                readSteps(buffers, first + k, values_ + k);
        }
        AM_INLINE Vector get(uint32_t k) const { return values_[k]; }
        AM_INLINE void put(uint32_t k, Vector value) { values_[k] = value; }
        AM_INLINE void write(float* const (&buffers)[Simd::size], uint32_t first, uint32_t count) {
            for (uint32_t k = 0; k < count; k += Simd::size) {
                Vector steps[Simd::size];
                std::copy_n(values_ + k, Simd::size, steps);
                writeSteps(steps, buffers, first + k);
            }
        }

    private:
        Vector values_[maxStepsInPosition];
    };
};

// The same, with a half of the vector for each voice.
struct TwoVoices {
    static constexpr uint32_t numVoices = 2;

    using Float4 = AM_math::Float4;
    using Stages = Vector;

    AM_INLINE static Vector join(Float4 a, Float4 b) {
        return __builtin_shufflevector(a, b, 0, 1, 2, 3, 4, 5, 6, 7);
    }
    template <typename Function>
    AM_INLINE static Vector gather(Function valueOf) {
        return join(valueOf(0) - Float4{}, valueOf(1) - Float4{});
    }
    template <typename Function>
    AM_INLINE static Stages gatherStages(Function stagesOf) {
        return join(AM_math::load(stagesOf(0)), AM_math::load(stagesOf(1)));
    }
    AM_INLINE static float getValue(Vector x, uint32_t voice) { return x[4 * voice]; }
    AM_INLINE static void copyStages(Stages x, uint32_t voice, float* stages) {
        for (uint32_t i = 0; i < 4; ++i)
            stages[i] = x[4 * voice + i];
    }

    template <typename Function, typename... Arguments>
    AM_INLINE static Stages map(Function function, const Arguments&... arguments) {
        return function(arguments...);
    }
    AM_INLINE static Stages make(Vector first, Vector second, Vector third, Vector fourth) {
        const Vector a = __builtin_shufflevector(first, second, 0, 9, 0, 9, 4, 13, 4, 13);
        const Vector b = __builtin_shufflevector(third, fourth, 2, 11, 2, 11, 6, 15, 6, 15);
        return __builtin_shufflevector(a, b, 0, 1, 8, 9, 4, 5, 12, 13);
    }
    AM_INLINE static Stages handOn(Vector first, Stages x) {
        return __builtin_shufflevector(first, x, 0, 8, 9, 10, 4, 12, 13, 14);
    }
    AM_INLINE static Vector getLast(Stages x) {
        return __builtin_shufflevector(x, x, 3, 3, 3, 3, 7, 7, 7, 7);
    }
    AM_INLINE static Stages addToFirst(Stages x, Vector a, Vector b) {
        return mulAdd(handOn(a, Vector{}), b, x);
    }
    AM_INLINE static Stages addUp(Stages x, Vector share, Vector square) {
        constexpr Vector none = {};
        const Vector shares = __builtin_shufflevector(none, share, 0, 9, 9, 9, 4, 13, 13, 13);
        const Vector squares = __builtin_shufflevector(none, square, 0, 0, 9, 9, 4, 4, 13, 13);
        x = mulAdd(shares, __builtin_shufflevector(x, x, 0, 0, 1, 2, 4, 4, 5, 6), x);
        return mulAdd(squares, __builtin_shufflevector(x, x, 0, 1, 0, 1, 4, 5, 4, 5), x);
    }

    // Where they lie.
    class Steps {
    public:
        AM_INLINE void read(const float* const* buffers, uint32_t first, uint32_t) {
            for (uint32_t voice = 0; voice < numVoices; ++voice)
                from_[voice] = buffers[voice] + first;
        }
        AM_INLINE void read(float* const* buffers, uint32_t first, uint32_t) {
            for (uint32_t voice = 0; voice < numVoices; ++voice)
                from_[voice] = to_[voice] = buffers[voice] + first;
        }
        AM_INLINE Vector get(uint32_t k) const {
            return join(from_[0][k] - Float4{}, from_[1][k] - Float4{});
        }
        AM_INLINE void put(uint32_t k, Vector value) {
            to_[1][k] = getValue(value, 1);
            to_[0][k] = getValue(value, 0);
        }
        AM_INLINE void write(float* const (&)[Simd::size], uint32_t, uint32_t) {}

    private:
        const float* from_[numVoices];
        float* to_[numVoices];
    };
};

// ---- the ladder ----------------------------------------------------------------------------

// Voices with and without modulation of the cutoff go apart.
template <typename Layout, LadderModel model, bool isModulated>
class TangentRun {
public:
    // Places without a voice repeat the first.
    AM_INLINE TangentRun(const LadderVoice* voices, uint32_t numVoices, uint32_t factor)
        : numSteps_(LadderCore::samplesInPosition * factor) {
        for (uint32_t i = 0; i < Simd::size; ++i) {
            const LadderVoice& voice = voices[i < numVoices ? i : 0];
            memories_[i] = voice.memory;
            circuits_[i] = voice.circuit;
            positions_[i] = voice.positions;
            signals_[i] = voice.signal;
            modulations_[i] = voice.modulation;
        }
        gatherMemory();
        for (uint32_t i = 0; i < sizeof(circuit_) / sizeof(Vector); ++i) {
            reinterpret_cast<Vector*>(&circuit_)[i] = Layout::gather([=, this](uint32_t voice) {
                return reinterpret_cast<const float*>(circuits_[voice])[i];
            });
        }
    }

    AM_INLINE void run(uint32_t numPositions) {
        solveSteps(numPositions);
        for (uint32_t i = Layout::numVoices; i-- > 0;)
            scatterMemory(i, *memories_[i]);
    }

private:
    using Stages = typename Layout::Stages;
    static constexpr bool isSmooth = Traits<model>::isSmooth;
    static constexpr uint32_t stepsOfAnswer = isModulated ? 2 : 4;  // that share a cutoff

    // How the stages answer for some steps: y = share s + base + input (bend - x), where s is a
    // stage's integrator and x comes from the stage before it.
    struct Answer {
        Vector share;
        Vector base;
        Vector input;
        Vector coupling;  // input times what x has of the stage before
    };
    // The feedback's tangent: voltage + slope z, where z is what the loop hears of the last stage.
    struct Line {
        Vector voltage;
        Vector slope;
    };
    struct Memory {
        Stages integrators;
        Stages solutions;
        Stages bends;      // at the last step
        Stages guess;      // for that step,
        Stages next;       // this one
        Stages afterNext;  // and the one after it
        Vector feedback;
        Vector dc;
        Vector shelf;
        Vector inputs[3];  // of the loop, the newest first
        Line lines[2];     // for this step and the next one
    };

    template <typename Member>
    AM_INLINE Vector gatherValues(Member member) const {
        return Layout::gather([=, this](uint32_t voice) { return member(*memories_[voice]); });
    }
    template <typename Member>
    AM_INLINE Stages gatherStages(Member member) const {
        return Layout::gatherStages(
            [=, this](uint32_t voice) { return member(*memories_[voice]); });
    }
    AM_INLINE void gatherMemory() {
        using Voice = const LadderMemory<float>&;
        memory_.integrators = gatherStages([](Voice m) { return m.integrators; });
        memory_.bends = gatherStages([](Voice m) { return m.bends; });
        memory_.guess = gatherStages([](Voice m) { return m.guesses[0]; });
        memory_.next = gatherStages([](Voice m) { return m.guesses[1]; });
        memory_.afterNext = gatherStages([](Voice m) { return m.guesses[2]; });
        memory_.feedback = gatherValues([](Voice m) { return m.feedback; });
        memory_.dc = gatherValues([](Voice m) { return m.dc; });
        memory_.shelf = gatherValues([](Voice m) { return m.shelf; });
        for (int i = 0; i < 3; ++i)
            memory_.inputs[i] = gatherValues([i](Voice m) { return m.loopInputs[i]; });
        for (int i = 0; i < 2; ++i) {
            memory_.lines[i] = {gatherValues([i](Voice m) { return m.loopVoltages[i]; }),
                                gatherValues([i](Voice m) { return m.loopSlopes[i]; })};
        }
        pitch_ = gatherValues([](Voice m) { return m.pitch; });
    }
    AM_INLINE void scatterMemory(uint32_t voice, LadderMemory<float>& memory) const {
        Layout::copyStages(memory_.integrators, voice, memory.integrators);
        Layout::copyStages(memory_.solutions, voice, memory.solutions[3]);
        Layout::copyStages(memory_.bends, voice, memory.bends);
        Layout::copyStages(memory_.guess, voice, memory.guesses[0]);
        Layout::copyStages(memory_.next, voice, memory.guesses[1]);
        Layout::copyStages(memory_.afterNext, voice, memory.guesses[2]);
        memory.feedback = Layout::getValue(memory_.feedback, voice);
        memory.dc = Layout::getValue(memory_.dc, voice);
        memory.shelf = Layout::getValue(memory_.shelf, voice);
        for (int i = 0; i < 3; ++i)
            memory.loopInputs[i] = Layout::getValue(memory_.inputs[i], voice);
        for (int i = 0; i < 2; ++i) {
            memory.loopVoltages[i] = Layout::getValue(memory_.lines[i].voltage, voice);
            memory.loopSlopes[i] = Layout::getValue(memory_.lines[i].slope, voice);
        }
        memory.pitch = Layout::getValue(pitch_, voice);
    }

    // For the steps of a position; all at once would need more room than the processor has nearby.
    [[gnu::noinline]] void prepare(uint32_t position, Loop& loop, Answer* answer) {
        const auto valueOf = [&](auto member) {
            return Layout::gather(
                [&](uint32_t voice) { return member(positions_[voice][position]); });
        };
        using Position = const LadderPosition<float>&;
        const Vector resonance = valueOf([](Position p) { return p.resonance; });
        const Vector noise = valueOf([](Position p) { return p.noise; });
        const Vector start = valueOf([](Position p) { return p.pitch.start; });
        const Vector increment = valueOf([](Position p) { return p.pitch.increment; });
        const Vector highpass = 1.0f - circuit_.feedbackShare;
        loop.drive = highpass * circuit_.saturationDrive;
        loop.bias = circuit_.saturationBias;
        loop.gain = resonance * circuit_.saturationGain;
        loop.offset = loop.gain * (circuit_.saturatedBias + noise);
        loop.slope = resonance * highpass;

        const Vector noiseOfCutoff = noise * mulAdd(fill(0.5f), noise, fill(1.0f));
        if constexpr (isModulated)
            steps_.read(modulations_, position * numSteps_, numSteps_);
        for (uint32_t k = 0; k < numSteps_; k += stepsOfAnswer) {
            constexpr float middle = 0.5f * (stepsOfAnswer - 1);
            Vector pitch = mulAdd(increment, fill(static_cast<float>(k) + middle), start);
            if constexpr (isModulated)
                pitch = mulAdd(0.5f * circuit_.modulationScale, steps_.get(k) + steps_.get(k + 1),
                               pitch);
            *answer++ = getAnswer(pitch, noiseOfCutoff);
        }
    }

    AM_INLINE Answer getAnswer(Vector pitch, Vector noiseOfCutoff) {
        if constexpr (isSmooth) {
            // The filter makes as many steps at once.
            const Vector share = static_cast<float>(stepsOfAnswer) * circuit_.pitchShare;
            pitch = smooth(pitch_, share / (1.0f + (share - circuit_.pitchShare)), pitch);
        }
        const Vector cutoff = getCutoff(pitch, circuit_);
        const Vector current = mulAdd(cutoff, noiseOfCutoff, cutoff);
        const Vector share = 1.0f / (1.0f + current);
        const Vector input = current * share;
        const Vector base = mulAdd(cutoff, noiseOfCutoff, -getCorrection(pitch, circuit_));
        return {share, base * share, input, -circuit_.stageGain * input};
    }

    // As `lowpass`.
    AM_INLINE static Vector smooth(Vector& state, Vector share, Vector x) {
        const Vector last = state;
        state = mulAdd(share + share, x - last, last);
        return 0.5f * (last + state);
    }

    AM_INLINE void solveSteps(uint32_t numPositions) {
        const LadderCircuit<Vector> circuit = circuit_;
        const Vector outputGain = circuit.outputGain * (1.0f - circuit.feedbackShare);
        Memory m = memory_;  // a copy stays in registers
        for (uint32_t position = 0; position < numPositions; ++position) {
            Answer answers[maxStepsInPosition / stepsOfAnswer];
            Loop loop;
            prepare(position, loop, answers);
            steps_.read(signals_, position * numSteps_, numSteps_);
            for (uint32_t first = 0; first < numSteps_; first += stepsOfAnswer) {
                const Answer answer = answers[first / stepsOfAnswer];
#pragma GCC unroll 4
                for (uint32_t k = first; k < first + stepsOfAnswer; ++k) {
                    const Vector z = solveStep(circuit, loop, answer, steps_.get(k), m);
                    steps_.put(k, finish(circuit, m, outputGain * z));
                }
            }
            steps_.write(signals_, position * numSteps_, numSteps_);
        }
        memory_ = m;
    }

    // Returns what the loop hears of the last stage.
    AM_INLINE static Vector solveStep(const LadderCircuit<Vector>& circuit, const Loop& loop,
                                      const Answer& answer, Vector input, Memory& m) {
        const Line line = m.lines[0];
        const Vector one = fill(1.0f);
        const Vector square = answer.coupling * answer.coupling;
        const Vector cube = square * answer.coupling;

        // As if the first stage didn't hear the last one's answer...
        const Vector voltage = mulAdd(-circuit.inputGain, input, line.voltage);
        Stages y = Layout::map(
            [&](Vector guess, Vector integrator) {
                return mulAdd(answer.share, integrator, mulAdd(answer.input, guess, answer.base));
            },
            m.next, m.integrators);
        y = Layout::addToFirst(y, answer.input, mulAdd(-line.slope, m.feedback, voltage));
        y = Layout::addUp(y, answer.coupling, square);

        // ...and what each stage gets when it does
        const Vector corner = answer.input * line.slope;
        const Vector inverse = one / mulAdd(-corner, cube, one);
        const Vector weight = corner * inverse;
        const Vector last = Layout::getLast(y);
        y = Layout::map(
            [&](Vector value, Vector power) { return mulAdd(weight * power, last, value); }, y,
            Layout::make(one, answer.coupling, square, cube));

        const Vector z = mulAdd(inverse, last, -m.feedback);
        m.feedback = mulAdd(circuit.feedbackShare + circuit.feedbackShare, z, m.feedback);
        charge(m, answer, circuit.stageGain, y, -mulAdd(line.slope, z, voltage));
        m.lines[0] = m.lines[1];
        m.lines[1] = getLine(loop, m.inputs);
        m.inputs[2] = m.inputs[1];
        m.inputs[1] = m.inputs[0];
        m.inputs[0] = z;
        return z;
    }

    // The tangent for the step after the next one. It touches where the steps before this one lead.
    AM_INLINE static Line getLine(const Loop& loop, const Vector (&inputs)[3]) {
        const Vector guess = mulAdd(fill(9.0f), inputs[0] - inputs[1],
                                    mulAdd(fill(-6.0f), inputs[1] - inputs[2], inputs[0]));
        const Vector saturated = Simd::fastTanh(mulAdd(guess, loop.drive, loop.bias));
        const Vector slope = mulAdd(-loop.slope * saturated, saturated, loop.slope);
        return {mulAdd(-slope, guess, mulAdd(saturated, loop.gain, -loop.offset)), slope};
    }

    AM_INLINE static Vector finish(const LadderCircuit<Vector>& circuit, Memory& m, Vector output) {
        if constexpr (isSmooth) {
            output -= smooth(m.dc, circuit.dcShare, output);
            const Vector low = smooth(m.shelf, circuit.shelfShare, output);
            output = mulAdd(circuit.shelfMix, low - output, output);
        }
        return output;
    }

    // Moves the integrators on, and the guesses of how far the exponentials bend.
    AM_INLINE static void charge(Memory& m, const Answer& answer, Vector stageGain, const Stages& y,
                                 Vector heardByFirst) {
        const Stages bends =
            Layout::map([](Vector value, Vector before,
                           Vector gain) { return getBend(mulAdd(gain, before, value)); },
                        y, Layout::handOn(heardByFirst, y),
                        Layout::make(fill(1.0f), stageGain, stageGain, stageGain));
        m.integrators = Layout::map(
            [&](Vector value, Vector bend, Vector guess, Vector integrator) {
                const Vector missed =
                    mulAdd(answer.input + answer.input, bend - guess, -integrator);
                return mulAdd(fill(2.0f), value, missed);
            },
            y, m.bends, m.guess, m.integrators);
        m.guess = m.next;
        m.next = m.afterNext;
        m.afterNext = Layout::map(
            [](Vector now, Vector before) { return mulAdd(fill(2.0f), now - before, now); }, bends,
            m.bends);
        m.bends = bends;
        m.solutions = y;
    }

    const uint32_t numSteps_;  // in a lane position
    LadderMemory<float>* memories_[Simd::size];
    const LadderCircuit<float>* circuits_[Simd::size];
    const LadderPosition<float>* positions_[Simd::size];
    float* signals_[Simd::size];
    const float* modulations_[Simd::size];
    LadderCircuit<Vector> circuit_;
    Memory memory_;
    Vector pitch_;  // smoothed
    typename Layout::Steps steps_;
};

}  // namespace

#endif
