// Transitions by samples, by bins, and by peaks that slide.
#include "wavetables/script/FrameInterpolation.h"

#include "wavetables/script/SpectralPeaks.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace WaveScript {

namespace {

using Magnitudes = std::array<float, binCount>;
constexpr float halfTurn = std::numbers::pi_v<float>;

// The result's size sets the length, so both sources must be at least as long.
void crossfade(std::span<float> result, std::span<const float> a, std::span<const float> b,
               float t) {
    for (size_t i = 0; i < result.size(); ++i)
        result[i] = a[i] + (b[i] - a[i]) * t;
}

float wrapPhase(float phase) {
    // Takes off a single turn, which is enough for the difference of two phases that lie within
    // half a turn of 0.
    return std::fabs(phase) > halfTurn ? phase - std::copysign(2.0f * halfTurn, phase) : phase;
}

// Each phase takes the shorter way.
PolarSpectrum mixSpectra(const PolarSpectrum& a, const PolarSpectrum& b, float t) {
    PolarSpectrum mix;
    crossfade(mix.magnitudes, a.magnitudes, b.magnitudes, t);
    // From 3 to -3 the difference of -6 wraps to about 0.283. At t = 0.75 that leads to 3.212,
    // which the outer wrap turns into -3.071.
    for (size_t bin = 0; bin < mix.phases.size(); ++bin)
        mix.phases[bin] = wrapPhase(a.phases[bin] + wrapPhase(b.phases[bin] - a.phases[bin]) * t);
    return mix;
}

// The first bin has its sign in its phase.
float offsetOf(const PolarSpectrum& spectrum) {
    return std::copysign(spectrum.magnitudes[0], spectrum.phases[0]);
}

// A peak's tapered region, cut out of its spectrum; the record counts bins from the region's start.
struct Snippet {
    std::vector<float> region;
    SpectralPeak peak;

    void addTo(Magnitudes& magnitudes, float octave, float gain) const {
        addShiftedPeak(magnitudes, region, std::exp2(octave), peak, gain);
    }
};

std::vector<SpectralPeak> chooseMovingPeaks(const Magnitudes& magnitudes,
                                            const Interpolation& settings) {
    std::vector<SpectralPeak> peaks = findSpectralPeaks(magnitudes);
    const double threshold = decibelsToLinear(settings.threshold);
    std::erase_if(peaks, [&](const SpectralPeak& peak) { return peak.magnitude < threshold; });
    // Strongest first, so that the cut to the permitted number drops the weakest. A negative
    // number of snippets counts as 0.
    std::ranges::stable_sort(peaks, std::greater(), &SpectralPeak::magnitude);
    peaks.resize(std::min(peaks.size(), static_cast<size_t>(std::max(settings.snippets, 0))));
    // The order decides who meets whom in PeakMorph::findPartners: here the highest peak pairs
    // with the highest, otherwise the loudest with the loudest.
    if (settings.type == Interpolation::Type::morph1)
        std::ranges::sort(peaks, std::greater(), &SpectralPeak::peakBin);
    return peaks;
}

// Leaves in the magnitudes what doesn't move.
std::vector<Snippet> cutSnippets(Magnitudes& magnitudes, const Interpolation& settings) {
    // Neighbouring regions overlap, so each peak has to be cut from the untouched spectrum.
    // Reading from the magnitudes being reduced would make a later peak lose what an earlier one
    // took.
    const Magnitudes whole = magnitudes;
    std::vector<Snippet> snippets;
    for (const SpectralPeak& peak : chooseMovingPeaks(whole, settings)) {
        // The steps of the new record stay 0 on purpose: the region gets its taper when it is
        // filled below, and addTo would otherwise apply it a second time.
        Snippet snippet{std::vector<float>(static_cast<size_t>(peak.lastBin - peak.firstBin + 1)),
                        {.peakBin = peak.peakBin - peak.firstBin,
                         .octave = peak.octave,
                         .magnitude = peak.magnitude,
                         .lastBin = peak.lastBin - peak.firstBin}};
        addShiftedPeak(snippet.region, whole, static_cast<float>(snippet.peak.peakBin), peak, 1.0f);
        // The tapers of two neighbours sum to 1, so if both move, nothing but rounding errors
        // remains between them.
        addShiftedPeak(magnitudes, whole, static_cast<float>(peak.peakBin), peak, -1.0f);
        snippets.push_back(std::move(snippet));
    }
    return snippets;
}

// How much a peak claims of a partner that it shares with others.
double claimOf(const SpectralPeak& peak, const SpectralPeak& partner,
               Interpolation::Weighting weighting) {
    using enum Interpolation::Weighting;
    // Keeps the division finite when the distance vanishes.
    constexpr float smallestDistance = 1e-6f;
    const double nearness =
        1.0 / std::max(std::fabs(peak.octave + 1.0f - partner.octave), smallestDistance);
    // Without weighting each claim is 1, so peaks with the same partner share it equally.
    return (weighting == level || weighting == both ? peak.magnitude : 1.0) *
           (weighting == distance || weighting == both ? nearness : 1.0);
}

// Pairs the peaks of two spectra, once, and lets each pair meet on its way.
class PeakMorph {
public:
    // Takes the moving peaks out of the spectra.
    PeakMorph(PolarSpectrum& a, PolarSpectrum& b, const Interpolation& settings)
        : more_(cutSnippets(a.magnitudes, settings)), fewer_(cutSnippets(b.magnitudes, settings)) {
        // findPartners gives each snippet of the longer list one partner from the shorter, so the
        // lists may have to change places. addPeaks then runs the time backwards to match.
        isReversed_ = more_.size() < fewer_.size();
        if (isReversed_)
            std::swap(more_, fewer_);
        if (!fewer_.empty())
            findPartners(settings.weighting);
    }

    // Both snippets of a pair are laid down at the same place, which slides from one peak to the
    // other while their gains cross over. With octaves 3 and 5 and a way of 0.25 they meet at
    // octave 3.5, near bin 11.3, with gains of 0.75 and 0.25 times the share.
    void addPeaks(PolarSpectrum& spectrum, float t) const {
        const float way = isReversed_ ? 1.0f - t : t;
        Magnitudes moved{};
        for (size_t i = 0; i < more_.size(); ++i) {
            float octave = more_[i].peak.octave;
            if (!partners_.empty()) {  // else it fades where it is
                const Snippet& partner = fewer_[partners_[i].index];
                octave += (partner.peak.octave - octave) * way;
                partner.addTo(moved, octave, way * partners_[i].share);
            }
            more_[i].addTo(moved, octave, 1.0f - way);
        }
        // What has slid into the first or last bin is dropped. The first holds the constant
        // offset, which render sets itself.
        for (size_t bin = 1; bin + 1 < moved.size(); ++bin)
            spectrum.magnitudes[bin] += moved[bin];
    }

private:
    struct Partner {
        size_t index;
        float share;
    };

    // Spreads the longer list evenly over the shorter, which must not be empty. With 5 and 3
    // snippets the step is 0.5, and the places 0, 0.5, 1, 1.5 and 2 round to the partners 0, 1, 1,
    // 2 and 2.
    void findPartners(Interpolation::Weighting weighting) {
        const size_t last = fewer_.size() - 1;
        // With more than one partner the longer list has at least two entries, so the divisor
        // isn't 0.
        const float step =
            last == 0 ? 0.0f : static_cast<float>(last) / static_cast<float>(more_.size() - 1);
        std::vector<double> claims;
        std::vector<double> sums(fewer_.size());
        float place = 0.0f;
        for (const Snippet& snippet : more_) {
            const size_t index = std::min(static_cast<size_t>(place + 0.5f), last);
            partners_.push_back({index, 0.0f});
            claims.push_back(claimOf(snippet.peak, fewer_[index].peak, weighting));
            sums[index] += claims.back();
            place += step;
        }
        // Needs the finished sums, hence a second loop. Claims of 0.6 and 0.2 on one partner
        // become shares of 0.75 and 0.25, so it arrives at its full level in total.
        for (size_t i = 0; i < partners_.size(); ++i)
            partners_[i].share = static_cast<float>(claims[i] / sums[partners_[i].index]);
    }

    std::vector<Snippet> more_;
    std::vector<Snippet> fewer_;
    std::vector<Partner> partners_;  // for each of the more
    bool isReversed_ = false;        // the more are those of the second spectrum
};

// Does the analysis and the pairing once, so that render can be called for each frame between at
// little cost.
class Transition {
public:
    Transition(ConstFrame a, ConstFrame b, const Interpolation& settings)
        : type_(settings.type),
          a_(a),
          b_(b),
          spectrumA_(PolarSpectrum::of(a)),
          spectrumB_(PolarSpectrum::of(b)) {
        // Must follow the analysis of both frames. It takes the moving peaks out of the two
        // spectra, so render mixes what is left and adds the peaks back at their places.
        if (type_ == Type::morph1 || type_ == Type::morph2)
            morph_.emplace(spectrumA_, spectrumB_, settings);
    }

    void render(Frame frame, float t) const {
        if (type_ == Type::none || type_ == Type::switchOver || type_ == Type::crossfade) {
            crossfade(frame, a_, b_, t);
            return;
        }
        PolarSpectrum mix = mixSpectra(spectrumA_, spectrumB_, t);
        if (type_ == Type::zeroPhase) {
            mix.magnitudes[0] = 0.0f;
            mix.phases.fill(0.0f);
        }
        if (morph_) {
            morph_->addPeaks(mix, t);
            // Mixes the offsets with their signs, which magnitudes alone would lose: from 0.4 to
            // -0.2 the middle is 0.1, not 0.3. The sign then goes back into the phase, where
            // offsetOf looks for it.
            const float offset = std::lerp(offsetOf(spectrumA_), offsetOf(spectrumB_), t);
            mix.magnitudes[0] = std::fabs(offset);
            mix.phases[0] = std::copysign(0.5f * halfTurn, offset);
        }
        mix.synthesise(frame);
    }

private:
    using Type = Interpolation::Type;

    Type type_;
    ConstFrame a_;
    ConstFrame b_;
    PolarSpectrum spectrumA_;
    PolarSpectrum spectrumB_;
    std::optional<PeakMorph> morph_;
};

}  // namespace

void interpolateFrames(Table& table, int from, int to, const Interpolation& settings) {
    const Transition transition(table.frame(from), table.frame(to), settings);
    const int span = std::abs(to - from);
    // From 2 to 6 this fills frames 3, 4 and 5 at 0.25, 0.5 and 0.75; from 6 to 2 it fills 5, 4
    // and 3. Equal or adjacent frames leave nothing to do.
    for (int k = 1; k < span; ++k) {
        transition.render(table.frame(to > from ? from + k : from - k),
                          static_cast<float>(k) / static_cast<float>(span));
    }
}

}  // namespace WaveScript
