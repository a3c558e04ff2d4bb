// The bands' weights, and totals of dissimilarity by sorting each bin.
#include "wavetables/analysis/Dissimilarity.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <numeric>

namespace {

struct WeightingBand {
    double centre;  // Hz
    double level;   // dB
};

// The last band takes all above.
constexpr WeightingBand weightingBands[] = {
    {6.3, -85.4}, {8, -77.6},    {10, -70.4},   {12.5, -63.6}, {16, -56.4},   {20, -50.5},
    {25, -44.7},  {31.5, -39.4}, {40, -34.6},   {50, -30.2},   {63, -26.2},   {80, -22.5},
    {100, -19.1}, {125, -16.1},  {160, -13.4},  {200, -10.9},  {250, -8.6},   {315, -6.6},
    {400, -4.8},  {500, -3.2},   {630, -1.9},   {800, -0.8},   {1000, 0},     {1250, 0.6},
    {1600, 1.0},  {2000, 1.2},   {2500, 1.3},   {3150, 1.2},   {4000, 1.0},   {5000, 0.5},
    {6300, -0.1}, {8000, -1.1},  {10000, -2.5}, {12500, -4.3}, {16000, -6.6}, {20000, -9.3},
    {96000, -90},
};

struct BinValue {
    double magnitude;
    size_t frame;
};

// Adds up one bin after the other. In ascending order, a value's ratios to all others are the value
// times the sum of 1 / v over the smaller ones, plus the sum of the larger ones over the value.
class BinTotals {
public:
    explicit BinTotals(size_t frames)
        : totals(frames),
          sorted_(frames),
          bucketEnds_(bucketsPerValue * frames),
          sumFrom_(frames + 1) {}

    void addBin(std::span<const double> magnitudes, double weight) {
        sort(magnitudes);
        for (size_t i = sorted_.size(); i-- > 0;)
            sumFrom_[i] = sumFrom_[i + 1] + sorted_[i].magnitude;

        // Equal values get the same total, so that rounding breaks no tie.
        double reciprocalsBelow = 0.0;
        for (size_t begin = 0, end = 0; begin < sorted_.size(); begin = end) {
            const double value = sorted_[begin].magnitude;
            while (++end < sorted_.size() && sorted_[end].magnitude == value) {
            }
            const double reciprocal = 1.0 / value;
            const auto equals = static_cast<double>(end - begin);
            const double ratios =
                value * reciprocalsBelow + (equals - 1.0) + sumFrom_[end] * reciprocal;
            for (size_t i = begin; i < end; ++i)
                totals[sorted_[i].frame] += weight * ratios;
            reciprocalsBelow += equals * reciprocal;
        }
    }

    std::vector<double> totals;

private:
    // Positive numbers are in the order of their bit patterns: dealt into buckets by these, they
    // leave little to compare.
    void sort(std::span<const double> magnitudes) {
        const auto [lowest, highest] = std::ranges::minmax(magnitudes);
        const auto offsetOf = [base = std::bit_cast<uint64_t>(lowest)](double magnitude) {
            return std::bit_cast<uint64_t>(magnitude) - base;
        };
        const auto shift = std::bit_width(offsetOf(highest) / bucketEnds_.size());

        std::ranges::fill(bucketEnds_, 0);
        for (const double magnitude : magnitudes)
            ++bucketEnds_[offsetOf(magnitude) >> shift];
        std::exclusive_scan(bucketEnds_.begin(), bucketEnds_.end(), bucketEnds_.begin(), 0);
        for (size_t frame = 0; frame < magnitudes.size(); ++frame)
            sorted_[bucketEnds_[offsetOf(magnitudes[frame]) >> shift]++] = {magnitudes[frame],
                                                                            frame};

        auto begin = sorted_.begin();
        for (const uint32_t bucketEnd : bucketEnds_) {
            const auto end = sorted_.begin() + bucketEnd;
            if (end - begin > smallBucket)
                std::ranges::sort(begin, end, {}, &BinValue::magnitude);
            begin = end;
        }
        sortByInsertion();
    }

    // One pass over all is quicker than a call for each small bucket.
    void sortByInsertion() {
        for (size_t i = 1; i < sorted_.size(); ++i) {
            for (size_t k = i; k > 0 && sorted_[k].magnitude < sorted_[k - 1].magnitude; --k)
                std::swap(sorted_[k], sorted_[k - 1]);
        }
    }

    static constexpr std::ptrdiff_t smallBucket = 16;
    static constexpr size_t bucketsPerValue = 3;

    std::vector<BinValue> sorted_;
    std::vector<uint32_t> bucketEnds_;
    std::vector<double> sumFrom_;  // of the sorted values from there on
};

}  // namespace

std::vector<double> binWeights(size_t bins, double sampleRate) {
    const double edgeOverCentre = std::pow(10.0, 0.05);
    const auto frequencyOf = [&](size_t bin) {
        return static_cast<double>(bin) * sampleRate / static_cast<double>(2 * bins);
    };
    std::vector<double> weights;
    for (const WeightingBand& band : weightingBands) {
        const bool isLast = &band == std::end(weightingBands) - 1;
        size_t end = weights.size();
        while (end < bins && (isLast || frequencyOf(end) <= band.centre * edgeOverCentre))
            ++end;
        if (const size_t count = end - weights.size(); count > 0)
            weights.resize(end, std::pow(10.0, band.level / 10.0) / static_cast<double>(count));
    }
    return weights;
}

double frameDissimilarity(BinWeights weights, FrameSpectrum a, FrameSpectrum b) {
    double sum = 0.0;
    for (size_t bin = 0; bin < weights.size(); ++bin)
        sum += weights[bin] * (std::max(a[bin], b[bin]) / std::min(a[bin], b[bin]));
    return sum;
}

std::vector<double> sumDissimilarities(BinWeights weights, std::span<const FrameSpectrum> frames) {
    if (frames.empty())
        return {};
    // Bins are gathered in groups, since those of one frame lie side by side in memory.
    constexpr size_t binsAtOnce = 16;
    std::vector<double> rows(binsAtOnce * frames.size());
    BinTotals sums(frames.size());
    for (size_t firstBin = 0; firstBin < weights.size(); firstBin += binsAtOnce) {
        const size_t count = std::min(binsAtOnce, weights.size() - firstBin);
        for (size_t frame = 0; frame < frames.size(); ++frame) {
            for (size_t row = 0; row < count; ++row)
                rows[row * frames.size() + frame] = frames[frame][firstBin + row];
        }
        for (size_t row = 0; row < count; ++row) {
            sums.addBin(std::span(rows).subspan(row * frames.size(), frames.size()),
                        weights[firstBin + row]);
        }
    }
    return std::move(sums.totals);
}
