// Checks a signal, follows its pitch, and cuts it into frames.
#include "wavetables/analysis/WavetableAnalysis.h"

#include "wavetables/analysis/FrameAlignment.h"
#include "wavetables/analysis/PitchDetection.h"

#include <algorithm>
#include <numeric>
#include <stdexcept>

namespace {

constexpr double lowestPitch = 25.0;  // Hz
constexpr double periodsPerExcerpt = 3.5;
// After 440 Hz the near search goes down to 242 Hz, so a fall by an octave is left to the wider
// one.
constexpr double largestPitchFall = 0.55;  // from one excerpt to the next, before a wider search
constexpr double periodWithoutPitch = 2048.0;
constexpr int mostTailFrames = 3;
constexpr double seamThreshold = 0.001;  // of the peak

// Beyond these, time and memory would run out: every frame takes 8 bytes per bin.
constexpr uint32_t highestSampleRate = 768000;
// With 1024 bins, that many frames take 131072 * 8192 bytes, or 1 GiB.
constexpr size_t mostSignalFrames = 131072;

double peakOf(std::span<const double> samples) {
    double peak = 0.0;
    for (const double sample : samples)
        peak = std::max(peak, std::abs(sample));
    return peak;
}

// From the first sample that sounds to before the last.
std::vector<double> normaliseAndTrim(std::span<const double> signal) {
    // Has to come first: NaN would count as sounding below, and an infinite peak would spoil the
    // division.
    if (!std::ranges::all_of(signal, [](double sample) { return std::isfinite(sample); })) {
        throw std::runtime_error(
            "Your Signal contains NaNs or inf values, which is generally considered a bad move");
    }
    const auto sounds = [](double sample) { return sample != 0.0; };
    const auto first = std::ranges::find_if(signal, sounds);
    const auto behindLast = std::find_if(signal.rbegin(), signal.rend(), sounds).base();
    // The last sounding sample is dropped, so two positions are the least that leave one. Of 0, 0,
    // 5, 3, 0 only the 5 remains; for zeros alone the difference is negative.
    if (behindLast - first < 2) {
        throw std::runtime_error(
            "Your Signal is digital silence, which is not particularily useful as wavetable");
    }
    std::vector<double> trimmed(first, behindLast - 1);
    const double peak = peakOf(signal);
    for (double& sample : trimmed)
        sample /= peak;
    return trimmed;
}

size_t roundedLength(double samples) {
    return static_cast<size_t>(std::llround(samples));
}

// Appends two frames at a time, each a period long.
class FrameCutter {
public:
    // Holds references to the frames and flags and a view of the signal, so the analysis must
    // outlive it and its signal must stay as it is. Members are set in the order of their
    // declaration, which lets period_ use the signal, and pitch_ use period_. The first period is
    // that of 25 Hz, 1920 samples at 48000 Hz, or a quarter of the signal if that is less.
    explicit FrameCutter(WavetableAnalysis& analysis)
        : frames_(analysis.frames_),
          voiced_(analysis.voiced_),
          signal_(analysis.signal_),
          sampleRate_(analysis.Fs_),
          tolerance_(analysis.tolerance_),
          period_(std::min(sampleRate_ / lowestPitch, static_cast<double>(signal_.size()) / 4.0)),
          pitch_(sampleRate_ / period_) {}

    // Pairs are cut while an excerpt of 3.5 periods fits, each from where the last one ended after
    // its shift; then up to three frames of the last period follow. When cutPair gives false,
    // position_ stays, so the tail can begin with the very frame that it appended.
    void cut() {
        while (fits(getExcerptLength()) && cutPair())
            position_ = frames_.back().end;
        const size_t length = roundedLength(period_);
        for (int i = 0; i < mostTailFrames && length > 0 && fits(length); ++i) {
            append(0, length, !voiced_.empty() && voiced_.back());
            position_ += length;
        }
    }

private:
    size_t getExcerptLength() const {
        return static_cast<size_t>(std::ceil(periodsPerExcerpt * period_));
    }
    // Strict, so that at least one sample is left behind a frame when it is cut.
    bool fits(size_t length) const { return position_ + length < signal_.size(); }

    void append(size_t from, size_t to, bool isVoiced) {
        if (frames_.size() == mostSignalFrames)
            throw std::runtime_error("Your Signal has too many cycles, please use a shorter one");
        frames_.push_back({position_ + from, position_ + to});
        voiced_.push_back(isVoiced);
    }

    // False when the signal has no room for two.
    bool cutPair() {
        // Comes before the lengths, which are taken from the period that it sets.
        const bool isVoiced = followPitch();
        const size_t one = roundedLength(period_);
        // Rounding the double keeps the pair within half a sample of two periods: 100.4 gives
        // frames of 100 and 101 samples.
        const size_t two = roundedLength(2.0 * period_);
        if (fits(one))
            append(0, one, isVoiced);
        if (!fits(two))
            return false;
        append(one, two, isVoiced);
        // Frames come in pairs here, so four is the first count with a frame before the pair to
        // match.
        if (tolerance_ > 0.0 && frames_.size() >= 4)
            alignLastPair();
        return true;
    }

    std::optional<double> detect(size_t length, double lowest) {
        const auto rest = signal_.subspan(position_);
        return detectPitch(rest.first(std::min(length, rest.size())), lowest, sampleRate_,
                           fourier_);
    }

    // Sets the period in any case; false when it is a guess.
    bool followPitch() {
        if (const auto near = detect(getExcerptLength(), largestPitchFall * pitch_)) {
            period_ = *near;
            pitch_ = sampleRate_ / period_;
            return true;
        }
        // Room for 3.5 periods of the lowest pitch: 6720 samples at 48000 Hz.
        const auto widest = static_cast<size_t>(periodsPerExcerpt * sampleRate_ / lowestPitch);
        if (const auto far = detect(widest, lowestPitch)) {
            period_ = *far;
            return true;
        }
        // A stretch without pitch is cut in the length of the frame before, or in 2048 samples
        // when there is none yet.
        period_ =
            frames_.empty() ? periodWithoutPitch : static_cast<double>(frames_.back().length());
        if (frames_.empty())
            pitch_ = sampleRate_ / period_;
        return false;
    }

    // Less than a period either way, so that the cutting always gets on.
    ShiftRange getShiftRange(std::span<const SignalFrame> pair) const {
        const double widest = std::floor(period_) - 1.0;
        const double wanted = period_ * tolerance_;
        const auto reach =
            static_cast<size_t>(wanted > 1.0 ? std::min(std::ceil(wanted), widest) : widest);
        // The whole pair moves, so the limits are the room before its first frame and behind its
        // second. A period of 410 and a tolerance of 0.04 give 16.4, hence a reach of 17 samples.
        return {-static_cast<std::ptrdiff_t>(std::min(reach, pair[0].start)),
                static_cast<std::ptrdiff_t>(std::min(reach, signal_.size() - pair[1].end))};
    }

    // Only the second frame is matched, against the last frame before the pair; the first moves
    // along with it, so the pair may then overlap that reference or leave a gap.
    void alignLastPair() {
        const auto pair = std::span(frames_).last(2);
        const SignalFrame reference = frames_[frames_.size() - 3];
        const size_t length = std::max(reference.length(), roundedLength(period_));
        const auto shift = static_cast<size_t>(
            findBestShift(signal_, pair[1], getShiftRange(pair), reference, length, fourier_));
        for (SignalFrame& frame : pair)
            frame = {frame.start + shift, frame.end + shift};
        period_ = static_cast<double>(pair[1].length());
    }

    std::vector<SignalFrame>& frames_;
    std::vector<bool>& voiced_;
    const std::span<const double> signal_;
    const double sampleRate_;
    const double tolerance_;
    double period_;  // in samples
    double pitch_;   // in Hz, near which the next search begins
    size_t position_ = 0;
    Fourier fourier_;
};

// At the edge of a pause, the pitch of an excerpt may belong to samples behind the frame.
void markSilentFrames(WavetableAnalysis& analysis) {
    for (size_t i = 0; i < analysis.frames_.size(); ++i) {
        const auto [lowest, highest] =
            std::ranges::minmax(analysis.frames_[i].in(analysis.signal_));
        // A constant frame counts as silent at any level. The flags are appended, so this may run
        // only once per analysis, and after the seams are set, which can bring sounding samples
        // into a frame.
        analysis.silent_.push_back(lowest == highest);
        if (lowest == highest)
            analysis.voiced_[i] = false;
    }
}

}  // namespace

WavetableAnalysis analyzeSignalToWavetable(std::span<const double> signal, uint32_t maxFrames,
                                           uint32_t Fs, double tolerance, uint32_t FFTLen) {
    if (Fs < 1 || FFTLen < 1)
        throw std::runtime_error("Your Fs_ or FFTLen are below 1, which is illegal");
    if (Fs > highestSampleRate)
        throw std::runtime_error("Your Signal has a sample rate that is too high");
    WavetableAnalysis analysis;
    analysis.Fs_ = Fs;
    analysis.tolerance_ = tolerance;
    analysis.maxFrames_ = maxFrames;
    analysis.signal_ = normaliseAndTrim(signal);

    // The order matters: the cutter reads the trimmed signal, the seams widen what it cut, and the
    // silence flags and spectra need the final frames.
    FrameCutter(analysis).cut();
    const double threshold = seamThreshold * peakOf(analysis.signal_);
    for (SignalFrame& frame : analysis.frames_)
        frame = adjustSeam(analysis.signal_, frame, threshold);
    markSilentFrames(analysis);
    analysis.spectrogram_ = computeSpectrogram(analysis.signal_, analysis.frames_, FFTLen);
    return analysis;
}

std::vector<std::vector<double>> analyzeFrames(const WavetableAnalysis& analysis,
                                               std::span<const size_t> indices) {
    std::vector<std::vector<double>> waves;
    for (const size_t index : indices) {
        const auto samples = analysis.frames_.at(index).in(analysis.signal_);
        std::vector<double>& wave = waves.emplace_back(samples.begin(), samples.end());
        // The mean goes before the peak is taken, since it shifts the peak: 0.2 and 0.6 become
        // -0.2 and 0.2, then -1 and 1. A wave left at 0 throughout stays 0 and isn't divided.
        const double mean =
            std::accumulate(wave.begin(), wave.end(), 0.0) / static_cast<double>(wave.size());
        for (double& sample : wave)
            sample -= mean;
        const double peak = peakOf(wave);
        for (double& sample : wave)
            sample = peak > 0.0 ? sample / peak : 0.0;
    }
    return waves;
}

std::vector<float> convertAnalysisResult(const WavetableAnalysis& analysis,
                                         std::span<const size_t> indices) {
    std::vector<float> positions;
    for (const size_t index : indices) {
        // A frame that starts at 12000 of 48000 samples gives 0.25. An index outside the list
        // throws std::out_of_range, as in analyzeFrames.
        positions.push_back(static_cast<float>(analysis.frames_.at(index).start) /
                            static_cast<float>(analysis.signal_.size()));
    }
    return positions;
}
