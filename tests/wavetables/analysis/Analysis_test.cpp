// Recordings fall into cycles, and the right ones are chosen.
#include "wavetables/analysis/FrameAlignment.h"
#include "wavetables/analysis/FrameSelectors.h"
#include "wavetables/analysis/PitchDetection.h"

#include <gmock/gmock.h>
#include <numeric>
#include <random>

namespace Analysis_test {

using Signal = std::vector<double>;
using testing::ElementsAre;
constexpr uint32_t rate = 44100;
constexpr uint32_t bins = 128;

// With the first partials only, so that every cycle looks the same.
Signal saw(double frequency, int cycles, int partials = 8) {
    // Rounds down to whole samples: four cycles at 440 Hz take 400.9, which gives 400.
    Signal signal(static_cast<size_t>(cycles * rate / frequency));
    for (size_t i = 0; i < signal.size(); ++i) {
        // Partial n has an amplitude of 1/n, and a single partial makes a plain sine. The offset
        // of 0.1 cycles keeps the signal from starting at a zero crossing.
        for (int partial = 1; partial <= partials; ++partial)
            signal[i] += std::sin(2 * M_PI * partial * (frequency * i / rate + 0.1)) / partial;
    }
    return signal;
}

Signal noise(size_t length, unsigned seed = 1) {
    // A fixed seed makes each run see the same noise; different seeds give unrelated signals.
    std::mt19937 generator(seed);
    Signal signal(length);
    std::ranges::generate(signal,
                          [&] { return std::uniform_real_distribution(-1.0, 1.0)(generator); });
    return signal;
}

Signal joined(std::initializer_list<Signal> parts) {
    Signal signal;
    for (const Signal& part : parts)
        signal.insert(signal.end(), part.begin(), part.end());
    return signal;
}

WavetableAnalysis analyse(const Signal& signal) {
    return analyzeSignalToWavetable(signal, 32, rate, 0.04, bins);
}

TEST(Fourier, TransformsEveryKindOfLength) {
    Fourier fourier;
    // Besides powers of two, the lengths include 1, the prime 101, and 34 and 404, which have
    // large prime factors, so a transform that handles just small factors would fail.
    for (const size_t length : {1, 2, 3, 4, 8, 30, 34, 101, 128, 404}) {
        const Signal x = noise(length);
        const HalfSpectrum spectrum = fourier.rfft(x);
        // A real signal needs just the bins from zero to half the length, which is 51 for a length
        // of 101.
        ASSERT_EQ(spectrum.size(), length / 2 + 1);
        for (size_t k = 0; k < spectrum.size(); ++k) {
            // Works out the bin directly from the definition of the transform, as an independent
            // reference.
            std::complex<double> bin;
            for (size_t j = 0; j < length; ++j)
                bin += x[j] * std::polar(1.0, -2 * M_PI * static_cast<double>(j * k) / length);
            ASSERT_LT(std::abs(bin - spectrum[k]), 1e-9) << length;
        }
        const auto near = testing::Pointwise(testing::DoubleNear(1e-9), x);
        EXPECT_THAT(fourier.irfft(spectrum, length), near);
        // At twice the length, the even samples fall on the original ones. Index 2 * length - 2 is
        // therefore the last original sample.
        const Signal doubled = fourier.resample(x, 2 * length);
        EXPECT_NEAR(doubled[2 * length - 2], x.back(), 1e-9) << length;
        EXPECT_THAT(fourier.resample(doubled, length), near);
    }
}

TEST(Analysis, FindsThePeriodBetweenSamples) {
    Fourier fourier;
    // The period is 100.23 samples, so a rounded answer of 100 would miss by more than the
    // tolerance.
    EXPECT_NEAR(detectPitch(saw(440, 4), 50, rate, fourier).value(), rate / 440.0, 0.05);
    // With a limit of 600 the 440 Hz tone is too low to be found, and the silence in the next line
    // has no pitch at all.
    EXPECT_FALSE(detectPitch(saw(440, 4), 600, rate, fourier));
    EXPECT_FALSE(detectPitch(Signal(400), 50, rate, fourier));
}

TEST(Analysis, AlignsWithAnInvertedCycleOfAnotherLength) {
    Fourier fourier;
    const Signal cycle = noise(50);
    // The copy is 53 samples long instead of 50, and the next line turns it upside down and lifts
    // it by 0.3. None of this may hide the match.
    Signal stretched = fourier.resample(cycle, 53);
    std::ranges::transform(stretched, stretched.begin(), [](double x) { return 0.3 - x; });
    const Signal signal = joined({cycle, noise(17, 2), stretched, noise(20, 3)});
    // The stretched cycle starts at 50 + 17 = 67 and ends at 120. The frame given starts at 70, so
    // it has to move by -3.
    EXPECT_EQ(findBestShift(signal, {70, 123}, {-9, 9}, {0, 50}, 50, fourier), -3);
}

TEST(Analysis, TonesGiveAVoicedFramePerCycleAndNoiseNone) {
    for (const double frequency : {55.0, 440.0, 1250.0}) {
        const auto analysis = analyse(saw(frequency, 30));
        // The tolerance leaves room for a cycle gained or lost at the ends.
        EXPECT_NEAR(std::ranges::count(analysis.voiced_, true), 30, 1.5) << frequency;
        for (const SignalFrame& frame : analysis.frames_)
            EXPECT_NEAR(frame.length(), rate / frequency, 6) << frequency;
    }
    auto hiss = analyse(noise(20000));
    EXPECT_EQ(std::ranges::count(hiss.voiced_, true), 0);
    // Without voiced frames the modes differ: typical returns an empty choice, while chain throws.
    // When unvoiced frames are allowed too, as below, the four requested ones are found.
    EXPECT_TRUE(analyzePeaks(hiss, 4, bins, false, SelectionMode::typical).frameIndices.empty());
    EXPECT_THROW(analyzePeaks(hiss, 4, bins, false, SelectionMode::chain), std::invalid_argument);
    EXPECT_EQ(analyzePeaks(hiss, 4, bins, true, SelectionMode::typical).frameIndices.size(), 4u);
}

TEST(Analysis, NoChosenFrameLiesInAPause) {
    auto analysis = analyse(joined({saw(440, 20), Signal(5000), saw(660, 30)}));
    // Makes sure that the pause really produces silent frames, as otherwise the checks below would
    // prove nothing.
    EXPECT_GT(std::ranges::count(analysis.silent_, true), 10);
    for (const bool allFrames : {false, true}) {
        for (int mode = 0; mode < 5; ++mode) {
            const auto chosen = analyzePeaks(analysis, 16, 256, allFrames, SelectionMode{mode});
            EXPECT_EQ(chosen.frameIndices.size(), 16u) << mode;
            for (const Signal& wave : analyzeFrames(analysis, chosen.frameIndices)) {
                // Each wave is scaled to a peak of 1, which a frame of pure silence couldn't
                // reach, and its sum is zero, so it has no constant offset.
                EXPECT_DOUBLE_EQ(std::max(-std::ranges::min(wave), std::ranges::max(wave)), 1);
                EXPECT_NEAR(std::accumulate(wave.begin(), wave.end(), 0.0), 0, 1e-9);
            }
        }
    }
}

TEST(Analysis, TypicalWavesComeFromTheLongerSound) {
    // At 441 Hz a cycle is exactly 100 samples. The sine fills the first 10 of 50 cycles, so the
    // longer sound starts at 0.2 of the signal; the limit of 0.19 below leaves a little slack.
    auto analysis = analyse(joined({saw(441, 10, 1), saw(441, 40)}));
    const auto chosen = analyzePeaks(analysis, 5, bins, false, SelectionMode::typical);
    EXPECT_TRUE(std::ranges::is_sorted(chosen.scores));
    EXPECT_THAT(convertAnalysisResult(analysis, chosen.frameIndices),
                testing::AllOf(testing::SizeIs(5), testing::Each(testing::Gt(0.19f))));
}

TEST(Analysis, HostileSignalsThrowOrGiveFramesWithinThem) {
    // Nothing usable remains of the first three signals, and the last contains a value that isn't
    // a number.
    for (const Signal& signal : {Signal(), Signal(9), Signal{0, 1, 0}, Signal{1, NAN, 1}})
        EXPECT_THROW(analyse(signal), std::runtime_error);
    // The zeros at the ends go, and so does the last sample above zero. That sample still sets the
    // peak, so 1 and 2 are divided by 3.
    EXPECT_THAT(analyse({0, 0, 1, 2, 3, 0}).signal_, ElementsAre(1 / 3.0, 2 / 3.0));

    // Includes very short signals, a constant one, a tone at half the sample rate, and jumps
    // between very high and very low pitches.
    const Signal signals[] = {{1, 1},
                              noise(7),
                              noise(40),
                              Signal(9000, 1.0),
                              saw(22050, 99, 1),
                              joined({saw(15000, 9, 1), saw(30, 3), saw(9000, 20, 1)})};
    for (const Signal& signal : signals) {
        // The signals stay the same while the claimed rate changes, so pitches and frame lengths
        // come out extreme.
        for (const uint32_t sampleRate : {1u, rate, 384000u}) {
            auto analysis = analyzeSignalToWavetable(signal, 32, sampleRate, 0.04, 8);
            // Frames must not be empty and are measured against the stored signal, which can be
            // shorter than the input because its ends are trimmed.
            for (const SignalFrame& frame : analysis.frames_)
                ASSERT_TRUE(frame.start < frame.end && frame.end <= analysis.signal_.size());
            for (const double score :
                 analyzePeaks(analysis, 4, 8, true, SelectionMode::typical).scores)
                EXPECT_TRUE(std::isfinite(score));
        }
    }
}

TEST(Dissimilarity, BinsShareTheGainOfTheirBand) {
    const Signal weights = binWeights(1024, rate);
    EXPECT_NEAR(std::accumulate(weights.begin(), weights.end(), 0.0), 15.61, 0.01);
    // Bin 7 shares its band with one other bin, so it gets half of the band's gain.
    EXPECT_DOUBLE_EQ(weights[7], std::pow(10, -1.34) / 2);
    // A band ends between these two bins, and the last one runs from 834 to 1023 with equal
    // weights.
    EXPECT_NE(weights[833], weights[834]);
    EXPECT_EQ(weights[834], weights[1023]);
}

TEST(Dissimilarity, TotalsEqualTheSumsOverAllPairs) {
    std::vector<Signal> columns;
    for (unsigned i = 0; i < 60; ++i) {
        // Seeds repeat after 50, so the last ten columns equal the first ten. This covers pairs of
        // identical frames.
        columns.push_back(noise(37, i % 50));
        // Maps the noise from between -1 and 1 to powers of ten from -8 to 0, and lifts what lies
        // below the floor.
        for (double& value : columns.back())
            value = std::max(std::pow(10.0, 4 * value - 4), Spectrogram::floor);
    }
    // The spectra refer to the columns' memory, so the columns must stay in place and unchanged
    // from here on.
    const std::vector<FrameSpectrum> frames(columns.begin(), columns.end());
    const Signal weights = binWeights(37, rate);
    const Signal totals = sumDissimilarities(weights, frames);
    for (size_t i = 0; i < frames.size(); ++i) {
        double sum = 0;
        // Adds up the pairs one by one, leaving out a frame's comparison with itself, to check the
        // faster total.
        for (size_t j = 0; j < frames.size(); ++j)
            sum += i == j ? 0 : frameDissimilarity(weights, frames[i], frames[j]);
        // A ratio makes the tolerance relative, whatever the size of the sum.
        EXPECT_NEAR(totals[i] / sum, 1, 1e-12);
    }
}

TEST(Dissimilarity, EachSelectorHasItsRule) {
    const auto select = [](FrameSelector selector, const Signal& levels, size_t count) {
        std::vector<FrameSpectrum> frames;
        // The reference is essential: each spectrum points at the level itself, and a copy made by
        // the loop would be gone after its round.
        for (const double& level : levels)
            frames.emplace_back(&level, 1);
        return selector(frames, Signal{1}, count).frameIndices;
    };
    // Single-bin frames keep the cases easy to follow: index 3 stands out with 64, index 5 with 8,
    // and equal neighbours occur at 0 and 1 and at 7 and 8.
    const Signal levels{1, 1, 2, 64, 1, 8, 1, 4, 4, 1};
    EXPECT_THAT(select(selectBySegmentSums, levels, 3), ElementsAre(3, 5, 9));
    EXPECT_THAT(select(selectByChain, levels, 3), ElementsAre(2, 5, 9));
    EXPECT_THAT(select(selectByBisection, levels, 2), ElementsAre(2, 3));
    // Plain bisection may return fewer frames than requested, here one instead of three. The
    // anchored selector returns all three for the same levels.
    EXPECT_THAT(select(selectByBisection, {1, 9, 1}, 3), ElementsAre(1));
    EXPECT_THAT(select(selectByAnchoredBisection, levels, 3), ElementsAre(1, 3, 4));
    EXPECT_THAT(select(selectByAnchoredBisection, {1, 9, 1}, 3), ElementsAre(0, 1, 2));
    // Eleven frames can't be chosen from ten, and the anchored selector also refuses two out of
    // two.
    EXPECT_THROW(select(selectBySegmentSums, levels, 11), std::invalid_argument);
    EXPECT_THROW(select(selectByAnchoredBisection, {1, 2}, 2), std::invalid_argument);
}

}  // namespace Analysis_test
