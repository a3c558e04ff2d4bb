// Which frames are offered to a selection, and how typical each is.
#include "wavetables/analysis/FrameSelectors.h"

#include <algorithm>

namespace {

// Picks up to a given number of frames out of an analysed signal. analyzePeaks narrows the frames
// to candidates by their flags, takes their spectra and passes these to one of several selectors,
// then turns the positions it gets back into frame numbers. The spectrogram and the two lists of
// typicality scores stay in the WavetableAnalysis between calls and are renewed when the frame
// length changes.
std::vector<size_t> findFrames(const std::vector<bool>& flags, bool wanted) {
    std::vector<size_t> frames;
    for (size_t frame = 0; frame < flags.size(); ++frame) {
        if (flags[frame] == wanted)
            frames.push_back(frame);
    }
    return frames;
}

std::vector<FrameSpectrum> spectraOf(const WavetableAnalysis& analysis,
                                     std::span<const size_t> frames) {
    std::vector<FrameSpectrum> spectra;
    for (const size_t frame : frames)
        spectra.push_back(analysis.spectrogram_.column(frame));
    return spectra;
}

// The less a frame differs from the others, the higher; always above 0 among two or more.
std::vector<double> scoreTypicality(std::span<const FrameSpectrum> frames, BinWeights weights) {
    constexpr double headroom = 1.01;
    std::vector<double> scores = sumDissimilarities(weights, frames);
    // Sums of 2, 4 and 5 give a ceiling of 5.05 and so scores of 3.05, 1.05 and 0.05. The maximum
    // of an empty list is undefined, hence the test.
    const double ceiling = scores.empty() ? 0.0 : headroom * std::ranges::max(scores);
    for (double& score : scores)
        score = ceiling - score;
    return scores;
}

// Each of the two lists of scores is computed when it is first wanted.
const std::vector<double>& get_TotalDissVector(WavetableAnalysis& analysis, bool allFrames,
                                               std::span<const FrameSpectrum> candidates,
                                               BinWeights weights) {
    // Scores made with another number of weights no longer apply, so both lists go, not just the
    // one wanted now.
    if (analysis.dissFrameLength_ != weights.size()) {
        analysis.scoresAll_.clear();
        analysis.scoresFlagged_.clear();
        analysis.dissFrameLength_ = static_cast<uint32_t>(weights.size());
    }
    std::vector<double>& scores = allFrames ? analysis.scoresAll_ : analysis.scoresFlagged_;
    // An empty list means "not computed yet"; otherwise the candidates are not looked at.
    if (scores.empty())
        scores = scoreTypicality(candidates, weights);
    return scores;
}

// The indices are positions in `scores`, not frame numbers, and the scores copied out run parallel
// to them.
FrameSelection selectHighest(std::span<const double> scores, size_t count) {
    FrameSelection selection{{}, findHighest(scores, count)};
    for (const size_t position : selection.frameIndices)
        selection.scores.push_back(scores[position]);
    return selection;
}

// SelectionMode::typical has no selector of its own here; analyzePeaks handles it before asking.
FrameSelector selectorOf(SelectionMode mode) {
    switch (mode) {
        case SelectionMode::segmentSums:
            return selectBySegmentSums;
        case SelectionMode::chain:
            return selectByChain;
        case SelectionMode::bisection:
            return selectByBisection;
        default:
            return selectByAnchoredBisection;
    }
}

}  // namespace

FrameSelection analyzePeaks(WavetableAnalysis& analysis, size_t count, uint32_t frameLength,
                            bool allFrames, SelectionMode mode) {
    count = std::min({count, analysis.frames_.size(), size_t{analysis.maxFrames_}});
    // Returns before the kept spectrogram is touched.
    if (count == 0 || frameLength == 0)
        return {};
    if (analysis.spectrogram_.getBinCount() != frameLength) {
        analysis.spectrogram_ = {};  // so that only one takes memory
        analysis.spectrogram_ = computeSpectrogram(analysis.signal_, analysis.frames_, frameLength);
    }

    const std::vector<size_t> candidates =
        allFrames ? findFrames(analysis.silent_, false) : findFrames(analysis.voiced_, true);
    const std::vector<FrameSpectrum> spectra = spectraOf(analysis, candidates);
    const std::vector<double> weights = binWeights(frameLength, analysis.Fs_);
    FrameSelection selection =
        mode == SelectionMode::typical
            ? selectHighest(get_TotalDissVector(analysis, allFrames, spectra, weights), count)
            : selectorOf(mode)(spectra, weights, count);
    // The selectors only know positions among the candidates: with candidates 2, 5 and 9, position
    // 1 becomes frame 5.
    for (size_t& index : selection.frameIndices)
        index = candidates[index];
    return selection;
}
