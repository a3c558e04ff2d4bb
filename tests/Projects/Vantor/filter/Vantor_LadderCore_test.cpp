// The ladder against a slow solution of its equations, and the same whoever shares a call.
#include "Projects/Vantor/filter/Vantor_LadderCore.h"

#include "Projects/Vantor/filter/Vantor_LadderCore_Alone.h"

#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <vector>

namespace Vantor_LadderCore_test {

constexpr uint32_t factor = 4;
constexpr uint32_t numPositions = 16;
constexpr uint32_t stepsInCall = numPositions * LadderCore::samplesInPosition * factor;

struct Knobs {
    float pitch;
    float resonance;
    float level;
};

LadderParts makeParts(LadderModel model) {
    return {.model = model,
            .sampleRate = 48000.0f,
            .factor = factor,
            .ratio = 3.0f,
            .loopBias = 0.73f,
            .loopCutoff = 1.48f,
            .stageGain = 0.84f,
            .correctorShift = 0.26f,
            .correctorAmount = -0.22f,
            .modulationScale = 5.25f,
            .shelfCutoff = 60.0f};
}

float saw(uint32_t step) {
    constexpr float period = 437.3f;  // steps
    return std::fmod(static_cast<float>(step), period) / period - 0.5f;
}

// Voices with different knobs, fed with a saw.
class Voices {
public:
    Voices(std::vector<Knobs> knobs, LadderModel model)
        : model_(model), circuit_(makeLadderCircuit(makeParts(model))), voices_(knobs.size()) {
        for (size_t i = 0; i < knobs.size(); ++i) {
            voices_[i].knobs = knobs[i];
            voices_[i].memory.pitch = knobs[i].pitch;
            for (LadderPosition<float>& position : voices_[i].positions) {
                position.pitch.start = knobs[i].pitch;
                position.resonance = knobs[i].resonance;
            }
        }
    }

    // From now on all cutoffs swing, by so many semitones and once in so many positions.
    void swing(float semitones, float period) {
        swing_ = semitones;
        period_ = period;
    }

    using Routine =
        std::function<uint32_t(LadderModel, const LadderVoice*, uint32_t, uint32_t, uint32_t)>;
    // The filtered signal of each voice.
    std::vector<std::vector<float>> play(uint32_t numCalls, const Routine& routine) {
        std::vector<std::vector<float>> signals(voices_.size());
        for (uint32_t call = 0; call < numCalls; ++call) {
            std::vector<LadderVoice> ladders;
            for (Voice& voice : voices_) {
                movePitch(voice, call * numPositions);
                for (uint32_t i = 0; i < stepsInCall; ++i)
                    voice.signal[i] = voice.knobs.level * saw(call * stepsInCall + i);
                ladders.push_back(
                    {&voice.memory, &circuit_, voice.positions, voice.signal, nullptr, nullptr});
            }
            const auto numVoices = static_cast<uint32_t>(ladders.size());
            EXPECT_EQ(routine(model_, ladders.data(), numVoices, numPositions, factor), 0u);
            for (size_t i = 0; i < voices_.size(); ++i)
                signals[i].insert(signals[i].end(), voices_[i].signal,
                                  voices_[i].signal + stepsInCall);
        }
        return signals;
    }

private:
    struct Voice {
        Knobs knobs;
        LadderMemory<float> memory = {};
        LadderPosition<float> positions[numPositions] = {};
        float signal[stepsInCall];
    };

    void movePitch(Voice& voice, uint32_t firstPosition) const {
        constexpr auto stepsInPosition = static_cast<float>(stepsInCall / numPositions);
        const auto getPitch = [&](uint32_t i) {
            const float cycles = static_cast<float>(firstPosition + i) / period_;
            return voice.knobs.pitch + swing_ * std::sin(6.2831853f * cycles);
        };
        for (uint32_t i = 0; i < numPositions; ++i)
            voice.positions[i].pitch = {getPitch(i),
                                        (getPitch(i + 1) - getPitch(i)) / stepsInPosition};
    }

    float swing_ = 0.0f;
    float period_ = 1.0f;
    LadderModel model_;
    LadderCircuit<float> circuit_;
    std::vector<Voice> voices_;
};

// Where a falling function crosses zero.
double findZero(const std::function<double(double)>& function) {
    double low = -4.0;
    double high = 4.0;
    for (int i = 0; i < 45; ++i) {
        const double middle = 0.5 * (low + high);
        (function(middle) > 0.0 ? low : high) = middle;
    }
    return 0.5 * (low + high);
}

// The circuit as it is drawn: each stage is solved for itself, and the last one for the loop.
class SlowLadder {
public:
    SlowLadder(const LadderCircuit<float>& circuit, const Knobs& knobs, bool isCoupled)
        : circuit_(circuit), resonance_(knobs.resonance), isCoupled_(isCoupled) {
        const double exponent = 0.6900005 / 12.0 * knobs.pitch + circuit.exponentOffset;
        current_ = std::exp(std::min<double>(exponent, circuit.exponentLimit));
        rest_ = current_ + circuit.corrector *
                               std::clamp(knobs.pitch / 150.0 + circuit.correctorShift, 0.0, 1.0);
    }

    double next(double input) {
        input *= circuit_.inputGain;
        double y[4];
        const double last = findZero([&](double guess) {
            passStages(input, guess, y);
            return y[3] - guess;
        });
        passStages(input, last, y);
        for (int i = 0; i < 4; ++i) {
            const double direct = i == 0 ? input : y[i - 1];
            integrators_[i] = 2.0 * (isCoupled_ ? y[i] - direct : y[i]) - integrators_[i];
        }
        const double output = highpass(y[3]);
        feedback_ = 2.0 * (y[3] - output) - feedback_;
        return circuit_.outputGain * output;
    }

private:
    double highpass(double x) const { return (x - feedback_) * (1.0 - circuit_.feedbackShare); }

    void passStages(double input, double last, double (&y)[4]) const {
        const double drive = highpass(last) * circuit_.saturationDrive + circuit_.saturationBias;
        const double loop =
            resonance_ * (std::tanh(drive) - circuit_.saturatedBias) * circuit_.saturationGain;
        for (int i = 0; i < 4; ++i) {
            const double before = i == 0 ? input : y[i - 1];
            const double exponent = isCoupled_ ? (i == 0 ? loop : 0.0)
                                    : i == 0   ? loop - input
                                               : -circuit_.stageGain * before;
            y[i] = findZero([&](double out) {
                return integrators_[i] + current_ * std::exp(exponent - out) - rest_ +
                       (isCoupled_ ? before : 0.0) - out;
            });
        }
    }

    const LadderCircuit<float>& circuit_;
    double resonance_;
    bool isCoupled_;
    double current_;
    double rest_;
    double integrators_[4] = {};
    double feedback_ = 0.0;
};

TEST(LadderCore, SolvesTheCircuit) {
    struct Case {
        LadderModel model;
        Knobs knobs;
    };
    const Case cases[] = {
        {LadderModel::single, {60.0f, 0.0f, 0.4f}},  {LadderModel::single, {95.0f, 6.0f, 0.2f}},
        {LadderModel::exact, {95.0f, 6.0f, 0.2f}},   {LadderModel::exact, {130.0f, 3.0f, 1.5f}},
        {LadderModel::coupled, {50.0f, 2.0f, 0.3f}},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(testing::Message()
                     << "model " << static_cast<int>(test.model) << " pitch " << test.knobs.pitch);
        const LadderCircuit<float> circuit = makeLadderCircuit(makeParts(test.model));
        SlowLadder slow(circuit, test.knobs, test.model == LadderModel::coupled);
        const std::vector<float> fast =
            Voices({test.knobs}, test.model).play(4, LadderCore::run)[0];
        double largest = 0.0;
        double difference = 0.0;
        double dc = 0.0;
        for (uint32_t i = 0; i < fast.size(); ++i) {
            double expected = slow.next(test.knobs.level * saw(i));
            largest = std::max(largest, std::abs(expected));
            if (test.model == LadderModel::coupled) {
                const double change = circuit.dcShare * (expected - dc);
                expected -= dc + change;
                dc += 2.0 * change;
            }
            difference = std::max(difference, std::abs(fast[i] - expected));
        }
        EXPECT_GT(largest, 0.1);
        EXPECT_LT(difference, 0.001 * largest);
    }
}

const std::vector<Knobs> manyKnobs = {
    {40.0f, 0.0f, 0.1f}, {60.0f, 9.0f, 0.3f},  {120.0f, 9.0f, 0.3f}, {80.0f, 7.0f, 0.0f},
    {90.0f, 5.0f, 1.2f}, {100.0f, 0.0f, 0.3f}, {130.0f, 9.0f, 0.7f}, {70.0f, 8.0f, 0.2f}};

// But for rounding. `some` may be shorter.
void expectSame(const std::vector<std::vector<float>>& some,
                const std::vector<std::vector<float>>& others) {
    for (size_t voice = 0; voice < some.size(); ++voice) {
        for (size_t i = 0; i < some[voice].size(); ++i)
            ASSERT_NEAR(some[voice][i], others[voice][i], 0.001) << voice << ' ' << i;
    }
}

TEST(LadderCore, SoundsTheSameInEveryCompany) {
    const std::vector<Knobs>& knobs = manyKnobs;
    for (const LadderModel model : {LadderModel::single, LadderModel::poly, LadderModel::exact}) {
        const auto together = Voices(knobs, model).play(20, LadderCore::run);
        const auto apart =
            Voices(knobs, model)
                .play(20, [](auto kind, auto* ladders, auto count, auto positions, auto steps) {
                    for (uint32_t i = 0; i < count; ++i)
                        LadderCore::run(kind, ladders + i, 1, positions, steps);
                    return 0u;
                });
        EXPECT_EQ(together, apart);

        // Processors without AVX2 round differently, and have no eight places.
        expectSame(Voices(knobs, model).play(4, runVoices), together);
    }
}

// Tangents take the place of Newton's method only where nobody hears it.
TEST(LadderCore, NewtonsMethodTakesOverInTime) {
    struct Case {
        const char* what;
        Knobs knobs;
        float swing = 0.0f;
        float period = 1.0f;  // positions
    };
    const Case cases[] = {
        {"slowly to and fro", {85.0f, 6.0f, 0.2f}, 50.0f, 3000.0f},
        {"several times a call", {90.0f, 9.0f, 0.2f}, 45.0f, 5.0f},
        {"fully open", {135.0f, 0.0f, 0.2f}},
        {"loud", {115.0f, 0.0f, 4.0f}},
        {"loud and low", {60.0f, 3.0f, 4.0f}},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        const auto play = [&](const Voices::Routine& routine) {
            Voices voices({test.knobs}, LadderModel::poly);
            voices.swing(test.swing, test.period);
            return voices.play(400, routine)[0];
        };
        const std::vector<float> exact = play(runVoices);
        const std::vector<float> signal = play(LadderCore::run);
        double largest = 0.0;
        double energy = 0.0;
        double error = 0.0;
        for (size_t i = stepsInCall; i < exact.size(); ++i) {
            largest = std::max<double>(largest, std::abs(signal[i] - exact[i]));
            energy += exact[i] * exact[i];
            error += (signal[i] - exact[i]) * (signal[i] - exact[i]);
        }
        EXPECT_LT(std::sqrt(error / energy), 0.003);
        EXPECT_LT(largest, 0.02);
    }
}

TEST(LadderCore, AVoiceAloneSoundsTheSame) {
    for (const auto& routine : {LadderAVX2::runAlone, runVoiceAlone}) {
        if (routine == LadderAVX2::runAlone && !processorHasAVX2())
            continue;
        const auto playAlone = [&](auto, auto* ladders, auto count, auto positions, auto steps) {
            uint32_t unsolved = 0;
            for (uint32_t i = 0; i < count; ++i)
                unsolved |= routine(ladders[i], positions, steps);
            return unsolved;
        };
        expectSame(Voices(manyKnobs, LadderModel::single).play(4, playAlone),
                   Voices(manyKnobs, LadderModel::single).play(4, LadderCore::run));
    }
}

}  // namespace Vantor_LadderCore_test
