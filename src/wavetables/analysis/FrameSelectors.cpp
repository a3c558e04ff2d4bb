// Choosing by segments and by bisection.
#include "wavetables/analysis/FrameSelectors.h"

#include <algorithm>
#include <numeric>
#include <queue>
#include <stdexcept>

namespace {

// From `begin` to before `end`.
struct FrameRange {
    size_t begin;
    size_t end;
};

struct FramePick {
    size_t frame;
    double score;
};

void requireFrames(size_t present, size_t needed) {
    if (present < needed)
        throw std::invalid_argument("The Signal is too short for this mode");
}

// The first segments are a frame longer where the frames don't divide evenly.
FrameRange segmentOf(size_t frames, size_t count, size_t index) {
    // The first `frames % count` segments take the extra frames, and startOf(count) is the number
    // of frames, so none is left out: 10 frames in 3 segments give starts at 0, 4 and 7 and the
    // end at 10.
    const auto startOf = [&](size_t k) {
        return k * (frames / count) + std::min(frames % count, k);
    };
    return {startOf(index), startOf(index + 1)};
}

FrameSelection toSelection(std::span<const FramePick> picks) {
    FrameSelection selection;
    for (const FramePick& pick : picks) {
        selection.frameIndices.push_back(pick.frame);
        selection.scores.push_back(pick.score);
    }
    return selection;
}

// Of equal scores, the earliest frame is picked.
struct FramePicker {
    double between(size_t a, size_t b) const {
        return frameDissimilarity(weights, frames[a], frames[b]);
    }

    // The scores count from range.begin. There must be at least one, since the highest is read
    // without a check; requireFrames and the minimum of two in bisect see to that.
    static FramePick pickHighest(FrameRange range, std::span<const double> scores) {
        const auto best = std::ranges::max_element(scores);
        return {range.begin + static_cast<size_t>(best - scores.begin()), *best};
    }

    FramePick pickUnlikeItsRange(FrameRange range) const {
        const auto members = frames.subspan(range.begin, range.end - range.begin);
        return pickHighest(range, sumDissimilarities(weights, members));
    }

    FramePick pickUnlike(FrameRange range, std::initializer_list<size_t> others) const {
        std::vector<double> scores(range.end - range.begin);
        for (size_t i = 0; i < scores.size(); ++i) {
            for (const size_t other : others)
                scores[i] += between(other, range.begin + i);
        }
        return pickHighest(range, scores);
    }

    // Keeps those that differ most from their neighbours; an end counts its one neighbour twice.
    std::vector<FramePick> prune(std::span<const FramePick> picks, size_t count) const {
        std::vector<double> scores;
        for (size_t i = 0; i < picks.size(); ++i) {
            // An end has no neighbour on one side, so the other index serves for both. This needs
            // two picks, which bisect ensures by calling only with more picks than a count of at
            // least 1.
            const size_t before = i > 0 ? i - 1 : i + 1;
            const size_t after = i + 1 < picks.size() ? i + 1 : i - 1;
            scores.push_back(between(picks[i].frame, picks[before].frame) +
                             between(picks[i].frame, picks[after].frame));
        }
        std::vector<FramePick> kept;
        // The scores come from the full list, before any pick is dropped. findHighest orders by
        // score, so the sort below restores the order of frames.
        for (const size_t i : findHighest(scores, count))
            kept.push_back({picks[i].frame, scores[i]});
        std::ranges::sort(kept, {}, &FramePick::frame);
        return kept;
    }

    // Breadth first. Ranges that wait when there are enough picks still give theirs.
    template <typename PickIn>
    FrameSelection bisect(FrameRange whole, std::vector<FramePick> picks, size_t count,
                          PickIn pickIn) const {
        std::queue<FrameRange> ranges;
        for (ranges.push(whole); !ranges.empty(); ranges.pop()) {
            const FrameRange range = ranges.front();
            const size_t split = picks.emplace_back(pickIn(range)).frame;
            // The split belongs to neither side, so no frame is picked twice: 0 to 9 split at 3
            // gives 0 to 3 and 4 to 9, each without its end.
            for (const FrameRange side : {FrameRange{range.begin, split}, {split + 1, range.end}}) {
                // A side is still queued when the picks just reach the count, so more can come
                // than are wanted, and prune then chooses among them.
                if (picks.size() <= count && side.end - side.begin >= 2)
                    ranges.push(side);
            }
        }
        // prune takes adjacent picks for neighbours, so they must be in the order of frames before
        // it runs.
        std::ranges::sort(picks, {}, &FramePick::frame);
        return toSelection(picks.size() > count ? prune(picks, count) : picks);
    }

    std::span<const FrameSpectrum> frames;
    BinWeights weights;
};

}  // namespace

FrameSelection selectBySegmentSums(std::span<const FrameSpectrum> frames, BinWeights weights,
                                   size_t count) {
    // With at least `count` frames, no segment is empty.
    requireFrames(frames.size(), count);
    const FramePicker picker{frames, weights};
    std::vector<FramePick> picks;
    for (size_t k = 0; k < count; ++k)
        picks.push_back(picker.pickUnlikeItsRange(segmentOf(frames.size(), count, k)));
    return toSelection(picks);
}

FrameSelection selectByChain(std::span<const FrameSpectrum> frames, BinWeights weights,
                             size_t count) {
    requireFrames(frames.size(), count);
    const FramePicker picker{frames, weights};
    std::vector<FramePick> picks{picker.pickUnlikeItsRange({0, frames.size() / count})};
    // Each pick is measured against the one before, so the segments must be taken in order.
    for (size_t k = 1; k < count; ++k)
        picks.push_back(
            picker.pickUnlike(segmentOf(frames.size(), count, k), {picks.back().frame}));
    return toSelection(picks);
}

FrameSelection selectByBisection(std::span<const FrameSpectrum> frames, BinWeights weights,
                                 size_t count) {
    requireFrames(frames.size(), 1);
    const FramePicker picker{frames, weights};
    return picker.bisect({0, frames.size()}, {}, count,
                         [&](FrameRange range) { return picker.pickUnlikeItsRange(range); });
}

FrameSelection selectByAnchoredBisection(std::span<const FrameSpectrum> frames, BinWeights weights,
                                         size_t count) {
    // The two anchors and at least one frame between them, or the range from 1 to `last` would be
    // empty.
    requireFrames(frames.size(), 3);
    const FramePicker picker{frames, weights};
    const size_t last = frames.size() - 1;
    // Both bounds of a range are picks already: 1 to 8 split at 4 gives 1 to 4, between the picks
    // 0 and 4, and 5 to 8, between 4 and 8. The anchors start with a score of 0, and prune may
    // drop them like other picks.
    return picker.bisect({1, last}, {{0, 0.0}, {last, 0.0}}, count, [&](FrameRange range) {
        return picker.pickUnlike(range, {range.begin - 1, range.end});
    });
}

std::vector<size_t> findHighest(std::span<const double> values, size_t count) {
    std::vector<size_t> order(values.size());
    std::iota(order.begin(), order.end(), 0);
    // Rising order, with equal values left in sequence, puts the wanted positions at the tail: for
    // 5, 1, 5, 3 the order is 1, 3, 0, 2, and a count of 2 gives 0 and 2.
    std::ranges::stable_sort(order, {}, [&](size_t position) { return values[position]; });
    return {order.end() - static_cast<std::ptrdiff_t>(std::min(count, order.size())), order.end()};
}
