// Mono signals on their way up and down: every two of them travel as one stereo signal.
#include "AudioModulesFrame/dsp/AM_Polyphase.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <memory>

using AM_math::Float4;
using AM_math::load;
using AM_math::store;

namespace {

constexpr int maxPairs = 4;

// The two paths of a signal in places 0 and 1.
Float4 loadPaths(const float (&paths)[2]) {
    return Float4{paths[0], paths[1]};
}
void storePaths(float (&paths)[2], Float4 values) {
    std::memcpy(paths, &values, sizeof(paths));
}

// Two signals; the last one of an odd number travels with itself.
class Pair {
public:
    Pair() {}
    void start(std::span<const AM_Polyphase::MonoSignal> signals, int number, int factor) {
        a = &signals[2 * number];
        b = &signals[std::min<size_t>(2 * number + 1, signals.size() - 1)];
        numStages_ = std::bit_width(static_cast<unsigned>(factor)) - 1;
        for (int stage = 0; stage < numStages_; ++stage) {
            std::construct_at(&stages[stage]);
            for (size_t i = 0; i < std::size(stages[stage].memory); ++i) {
                const Float4 first = loadPaths(a->stages[stage].memory[i]);
                const Float4 second = loadPaths(b->stages[stage].memory[i]);
                stages[stage].memory[i] = __builtin_shufflevector(first, second, 0, 4, 1, 5);
            }
        }
    }
    void finish() const {
        for (int stage = 0; stage < numStages_; ++stage) {
            for (size_t i = 0; i < std::size(stages[stage].memory); ++i) {
                const Float4 both = stages[stage].memory[i];
                storePaths(a->stages[stage].memory[i],
                           __builtin_shufflevector(both, both, 0, 2, 0, 2));
                storePaths(b->stages[stage].memory[i],
                           __builtin_shufflevector(both, both, 1, 3, 1, 3));
            }
        }
    }

    void join(int count) {
        const float* const stepsOfA = a->steps;  // copies stay in registers
        const float* const stepsOfB = b->steps;
        for (int i = 0; i < count; i += 4) {
            const Float4 first = load(stepsOfA + i), second = load(stepsOfB + i);
            store(frames + 2 * i, __builtin_shufflevector(first, second, 0, 4, 1, 5));
            store(frames + 2 * i + 4, __builtin_shufflevector(first, second, 2, 6, 3, 7));
        }
    }
    void separate(int count) const {
        float* const stepsOfA = a->steps;
        float* const stepsOfB = b->steps;
        for (int i = 0; i < count; i += 4) {
            const Float4 first = load(frames + 2 * i), second = load(frames + 2 * i + 4);
            store(stepsOfA + i, __builtin_shufflevector(first, second, 0, 2, 4, 6));
            store(stepsOfB + i, __builtin_shufflevector(first, second, 1, 3, 5, 7));
        }
    }

    const AM_Polyphase::MonoSignal* a;
    const AM_Polyphase::MonoSignal* b;
    union {  // not cleared: only those in use are made
        HalfbandStage stages[AM_Polyphase::maximumStages];
    };
    alignas(32) float frames[2 * AM_Polyphase::maximumMonoSteps];

private:
    int numStages_;
};

// Calls resample(pairs, number of pairs) for as many signals as it takes at once.
template <typename Function>
void forPairs(std::span<const AM_Polyphase::MonoSignal> signals, int factor, Function resample) {
    constexpr size_t signalsAtOnce = 2 * maxPairs;
    while (!signals.empty()) {
        const auto some = signals.first(std::min(signals.size(), signalsAtOnce));
        const int numPairs = static_cast<int>(some.size() + 1) / 2;
        Pair pairs[maxPairs];
        for (int i = 0; i < numPairs; ++i)
            pairs[i].start(some, i, factor);
        resample(pairs, numPairs);
        for (int i = 0; i < numPairs; ++i)
            pairs[i].finish();
        signals = signals.subspan(some.size());
    }
}

}  // namespace

void AM_Polyphase::upsample(std::span<const MonoSignal> signals, int n, int factor,
                            bool longFilters, Way way) {
    forPairs(signals, factor, [=](Pair* pairs, int numPairs) {
        Upsampled paths[maxPairs];
        for (int i = 0; i < numPairs; ++i)
            paths[i] = {pairs[i].frames, pairs[i].a->samples, pairs[i].b->samples, pairs[i].stages};
        upsample({paths, static_cast<size_t>(numPairs)}, n, factor, longFilters, way);
        for (int i = 0; i < numPairs; ++i)
            pairs[i].separate(factor * n);
    });
}

void AM_Polyphase::downsample(std::span<const MonoSignal> signals, int n, int factor,
                              bool longFilters, Way way) {
    forPairs(signals, factor, [=](Pair* pairs, int numPairs) {
        Downsampled paths[maxPairs];
        for (int i = 0; i < numPairs; ++i) {
            pairs[i].join(factor * n);
            paths[i] = {pairs[i].a->samples, pairs[i].b->samples, pairs[i].frames, pairs[i].stages};
        }
        downsample({paths, static_cast<size_t>(numPairs)}, n, factor, longFilters, way);
    });
}
