// The commands Wave, Spectrum and Phase: a formula for every sample or bin of a range of frames.
#include "AM_STD/AM_Trace.h"
#include "wavetables/script/AM_WavLoader.h"
#include "wavetables/script/Expression.h"
#include "wavetables/script/FormulaFilters.h"

// Lives for one command.
class AM_WavLoader::Renderer {
public:
    // The compiled formula holds the addresses of this object's members, so a Renderer must stay
    // where it was built.
    Renderer(AM_WavLoader& loader, std::string_view formula, RenderMode mode)
        : loader_(loader),
          settings_(loader.settings_),
          mode_(mode),
          formula_(formula, bindNames()) {}

    Result run() {
        if (formula_.getErrorPosition() != 0) {
            AM_STD::trace("parse error while compiling at %d", formula_.getErrorPosition());
            return Result::badFormula;
        }
        // Wave needs no such choice: the defaults of first_ and steps_ cover the whole frame.
        if (mode_ != RenderMode::wave && !chooseBins())
            return Result::badFormula;

        const int frames = loader_.getFrameSpan() + 1;
        // With End below Start the frames are rendered downwards. The order matters to formulas
        // that read other frames, as these may have been rendered already.
        const int step = settings_.endFrame < settings_.startFrame ? -1 : 1;
        Result result = Result::ok;
        for (int k = 0; k < frames && result == Result::ok; ++k) {
            // Checked for each frame, because a single line can render up to 256 of them. Frames
            // that are finished stay as they are.
            if (loader_.isOverdue())
                return Result::tookTooLong;
            // From 7 to 4 this visits 7, 6, 5 and 4 with `table` at 0, 0.25, 0.5 and 0.75; it
            // never reaches 1.
            enterFrame(settings_.startFrame + k * step, static_cast<double>(k) / frames);
            result = mode_ == RenderMode::wave ? renderSamples() : renderBins();
        }
        return result;
    }

private:
    using Table = WaveScript::Table;
    using Mode = FormulaFilters::Mode;
    static constexpr size_t binCount = WaveScript::binCount;
    static constexpr double largestResult = 16.0;

    enum class Pass { warmUp, stored };

    // These functions get back the pointer that stands last in their binding, so each cast must
    // match the type bound in bindNames. All share one signature with three numbers; names that
    // take fewer arguments leave the rest unused.
    template <Mode mode>
    static double filter(void* filters, double input, double cutoff, double resonance) {
        return static_cast<FormulaFilters*>(filters)->process(mode, input, cutoff, resonance);
    }
    static double valueAtIndex(void* table, double frame, double index, double) {
        return static_cast<Table*>(table)->tableValueAtIndex(frame, index);
    }
    static double valueAtPosition(void* table, double frame, double position, double) {
        return static_cast<Table*>(table)->tableValueAtPosition(frame, position);
    }
    static double envelopeValue(void* envelope, double x, double, double) {
        return static_cast<WaveScript::Envelope*>(envelope)->evaluateEnvelope(x);
    }
    // The first argument of `curve` is not looked at. With no curve, or more than one, the result
    // is 0.
    static double curveValue(void* list, double, double x, double) {
        const auto& all = *static_cast<std::vector<Curve>*>(list);
        return all.size() == 1 ? all[0].spline.getValueAtX(static_cast<float>(x), true) : 0.0;
    }

    std::vector<ExprBinding> bindNames() {
        // The order is that of tables_, which samples_ and frames_ follow too.
        auto& [main, aux1, aux2] = loader_.tables_;
        // The formula reads the variables through these addresses at each evaluation, so it is
        // compiled once and sees whatever was stored last. Two names with the same address, such
        // as "x" and "input", are the same variable.
        return {
            {"phase", &phase_},
            {"table", &tablePosition_},
            {"input", &input_},
            {"x", &input_},
            {"value", &y_},
            {"y", &y_},
            {"yz", &yz_},
            {"index", &index_},
            {"frame", &frame_},
            {"main", &samples_[0]},
            {"aux1", &samples_[1]},
            {"aux2", &samples_[2]},
            {"rand", &random_},
            {"randf", &frameRandom_},
            {"rands", &sampleRandom_},
            {"env", nullptr, envelopeValue, 1, &loader_.settings_.envelope},
            {"lowpass", nullptr, filter<Mode::lowpass>, 3, &filters_},
            {"bandpass", nullptr, filter<Mode::bandpass>, 3, &filters_},
            {"highpass", nullptr, filter<Mode::highpass>, 3, &filters_},
            {"main_fi", nullptr, valueAtIndex, 2, &main},
            {"aux1_fi", nullptr, valueAtIndex, 2, &aux1},
            {"aux2_fi", nullptr, valueAtIndex, 2, &aux2},
            {"main_fp", nullptr, valueAtPosition, 2, &main},
            {"aux1_fp", nullptr, valueAtPosition, 2, &aux1},
            {"aux2_fp", nullptr, valueAtPosition, 2, &aux2},
            {"curve", nullptr, curveValue, 2, &loader_.curves},
        };
    }

    // "Phase" changes the phase of the bin after the one that it names; scripts rely on that.
    bool chooseBins() {
        const bool isPhase = mode_ == RenderMode::phase;
        // Phase stops one bin earlier because it writes one place further on.
        const int limit = WaveScript::binCount - (isPhase ? 2 : 1);
        // Both ends are clamped before they are compared, so a range wholly above the limit
        // shrinks to the last bin instead of failing.
        const int lowest = std::clamp(settings_.lowestBin, 0, limit);
        const int highest = std::clamp(settings_.highestBin, 0, limit);
        if (highest < lowest) {
            AM_STD::trace("Error: highestBin %d < lowestBin %d", highest, lowest);
            return false;
        }
        first_ = static_cast<size_t>(lowest);
        steps_ = static_cast<size_t>(highest - lowest + 1);
        // Position 0 of Phase lies at 1,025, the phase of bin 1, since 1,024 magnitudes come
        // first. The highest position, 1,022, then falls on 2,047, the last value of the frame.
        valueOffset_ = isPhase ? binCount + 1 : 0;
        return true;
    }

    void enterFrame(int number, double tablePosition) {
        frame_ = number;
        tablePosition_ = tablePosition;
        // Drawn when the generator was seeded, so a frame gets the same value in every command
        // until the next Seed.
        frameRandom_ = loader_.frameRandom_[static_cast<size_t>(number)];
        for (size_t i = 0; i < frames_.size(); ++i)
            frames_[i] = loader_.tables_[i].frame(number).data();
        target_ = loader_.table(settings_.target).frame(number);
    }

    // A cycle ahead of the stored one lets filters and feedback settle, so that the wave loops.
    Result renderSamples() {
        // The first pass leaves the table alone, but the filters, `y` and `yz` carry over into the
        // second. It draws from `rand` as well, so a frame uses up two cycles of random numbers.
        const Result result = runPass(Pass::warmUp);
        return result == Result::ok ? runPass(Pass::stored) : result;
    }

    // Meanwhile the frame holds its magnitudes and phases, where the formula can read them.
    Result renderBins() {
        const WaveScript::Frame frame = target_.first<WaveScript::frameSize>();
        // Kept so that a formula that fails leaves the samples of this frame as they were.
        WaveScript::FrameBuffer before;
        std::ranges::copy(frame, before.begin());
        auto spectrum = WaveScript::PolarSpectrum::of(frame);
        // This overwrites the table itself, so the formula also finds the magnitudes under the
        // name of the target table.
        std::ranges::copy(spectrum.magnitudes, frame.begin());
        std::ranges::copy(spectrum.phases, frame.begin() + binCount);

        if (const Result result = runPass(Pass::stored); result != Result::ok) {
            std::ranges::copy(before, frame.begin());
            return result;
        }
        // The whole halves are taken back, so bins outside the chosen range keep their magnitude
        // and phase.
        std::ranges::copy(frame.first<binCount>(), spectrum.magnitudes.begin());
        std::ranges::copy(frame.last<binCount>(), spectrum.phases.begin());
        spectrum.synthesise(frame);
        return Result::ok;
    }

    Result runPass(Pass pass) {
        const bool isBackward = settings_.direction == WaveScript::Direction::backward;
        for (size_t step = 0; step < steps_; ++step) {
            const size_t offset = isBackward ? steps_ - 1 - step : step;
            // Follows the steps, not the position: running backward, `phase` still rises from 0
            // while `index` falls. For bins 4 to 7 it is 0, 0.25, 0.5 and 0.75.
            phase_ = static_cast<double>(step) / static_cast<double>(steps_);
            const double value = evaluateAt(first_ + offset);
            // One such value would spread through `y` and the filters to all that follow, so the
            // pass ends before anything is blended into the frame.
            if (!std::isfinite(value))
                return std::isnan(value) ? Result::notANumber : Result::infinite;
            // Has to precede the next assignment: `y` is the last result and `yz` the one before
            // it.
            yz_ = y_;
            // In the stored pass the feedback is limited along with the output: a result of 20 is
            // kept as 16, and the next evaluation reads 16.
            y_ = pass == Pass::stored ? std::clamp(value, -largestResult, largestResult) : value;
            results_[offset] = static_cast<float>(y_);
        }
        // The results reach the frame only now. A formula that reads the table it writes to
        // therefore sees the old values throughout the pass, not a mixture.
        if (pass == Pass::stored)
            blendFrames(target_.subspan(valueOffset_ + first_, steps_), results_, settings_.blend);
        return Result::ok;
    }

    double evaluateAt(size_t position) {
        index_ = static_cast<double>(position);
        // `input` is taken from the place that the result will go to, while the samples of the
        // three tables below are read at the plain position.
        input_ = target_[valueOffset_ + position];
        for (size_t i = 0; i < frames_.size(); ++i)
            samples_[i] = frames_[i][position];
        // A fresh number for each evaluation, whereas `rands` repeats at the same position of
        // every frame.
        random_ = loader_.random_.next();
        sampleRandom_ = loader_.sampleRandom_[position];
        filters_.beginEvaluation();
        return formula_.evaluate();
    }

    AM_WavLoader& loader_;
    const WaveScript::Settings& settings_;
    const RenderMode mode_;

    // The positions of a pass, and where the value of position 0 lies in the frame.
    size_t first_ = 0;
    // Positions count from first_ in results_ as well, so its first steps_ values are the ones in
    // use.
    size_t steps_ = WaveScript::frameSize;
    size_t valueOffset_ = 0;
    std::array<const float*, 3> frames_{};  // the present one of each table
    std::span<float> target_;
    WaveScript::FrameBuffer results_{};

    // What the formula sees.
    double phase_ = 0.0;
    double tablePosition_ = 0.0;
    double input_ = 0.0;
    double y_ = 0.0;
    double yz_ = 0.0;
    double index_ = 0.0;
    double frame_ = 0.0;
    std::array<double, 3> samples_{};
    double random_ = 0.0;
    double frameRandom_ = 0.0;
    double sampleRandom_ = 0.0;
    FormulaFilters filters_;

    // Declared last so that the loader and the variables it is bound to are initialised before it
    // is compiled.
    Expression formula_;
};

AM_WavLoader::Result AM_WavLoader::renderWave(std::string_view formula, RenderMode mode) {
    return Renderer(*this, formula, mode).run();
}
