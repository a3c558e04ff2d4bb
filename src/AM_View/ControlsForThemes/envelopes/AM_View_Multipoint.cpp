// The multipoint editor's ports, and its operations on whole waves.
#include "AM_View/ControlsForThemes/envelopes/AM_View_Multipoint.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_EditedRecord.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_MultiOrder.h"

namespace {

// The entries stand in the order of the enum Port, whose values serve as port numbers.
constexpr AM_PortDescriptor multipointPorts[] = {
    {"Curve", PortKind::of(ParamKind::complex, WaveSet::curvesType)},
    {"Wavetables", PortKind::of(ParamKind::complex, WaveSet::valuesType)},
    {"Select", PortKind::continuous},
    {"Mode", PortKind::integer},
};
// In the order of ColourSlot; a new colour needs its place in both.
constexpr std::string_view multipointColours[] = {
    "Background", "Border", "Dot", "Line", "Text", "SelectDot", "MorphCurve", "Curve Fill"};
constexpr std::string_view multipointGraphics[] = {"Background"};

}  // namespace

const AM_ControlType AM_View_Multipoint::type =
    AM_ControlType::of<AM_View_Multipoint>("MultiPoint", {200, 100}, LabelPlacement::below);

AM_View_Multipoint::AM_View_Multipoint(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.ports = multipointPorts, .colours = multipointColours, .graphics = multipointGraphics});
}

WaveSet::Ending AM_View_Multipoint::getEnding() const {
    return mode_ == Mode::endsAtBottom ? WaveSet::Ending::atBottom : WaveSet::Ending::periodic;
}

AM_Rect AM_View_Multipoint::getGraphRect() const {
    constexpr float margin = 5.0f;
    return getBounds().inset(margin);
}

// A y of 0 lies on the middle line, -1 at the top of the graph and 1 at its bottom, so positive
// values point downwards.
vec2 AM_View_Multipoint::toScreen(vec2 position) const {
    const AM_Rect graph = getGraphRect();
    return {graph.x + position.x * graph.width, graph.centre().y + position.y * graph.height / 2};
}

vec2 AM_View_Multipoint::fromScreen(vec2 point) const {
    const AM_Rect graph = getGraphRect();
    // An editor too small to have a graph would otherwise divide by zero.
    return {safeDivide(point.x - graph.x, graph.width),
            safeDivide(point.y - graph.centre().y, graph.height / 2)};
}

// ---- Values ----

void AM_View_Multipoint::setParameterValue(int port, const AM_PortValue& value) {
    // The mode is handled here alone and doesn't reach the base class.
    if (port == modePort) {
        takeMode(value.number());
        return;
    }
    AM_ViewControl::setParameterValue(port, value);
    if (port == curvePort || port == valuesPort) {
        takeRecord(port, value);
    } else if (port == selectPort && getParamInfo(selectPort)) {
        // Waves count from 0 whatever the parameter's minimum: with a minimum of 1, a value of 3.5
        // becomes position 2.5. The upper limit is one past the last wave, which getNearestWave
        // has to allow for.
        morphPosition_ =
            AM_EditedRecord::limit(value.number() - getMinValue(selectPort), 0, WaveSet::numWaves);
        if (followsSelect_)
            showWave(getNearestWave());
    }
}

void AM_View_Multipoint::takeRecord(int port, const AM_PortValue& value) {
    // A value that stems from the editor's own records brings nothing new, and reading it would
    // only replace a record by itself. Both are tested, whichever port it came through.
    if (AM_EditedRecord::isEcho(value, &curves_) || AM_EditedRecord::isEcho(value, &values_))
        return;
    if (!getParamInfo(port) || !value) {
        AM_STD::trace(
            "AM_View_Multipoint::setParameterValue ( int inNumPort, void* inValue ) value NULL\n");
        return;
    }
    if (port == curvePort) {
        curves_.read(value);
        // Points that the new record lacks must not stay selected. With 4 points the shifted mask
        // covers bit 4 and up, and its inverse keeps bits 0 to 3.
        selection_ &= ~(~WaveSet::Selection() << curves_.numPoints);
    } else if (getMaxValue(valuesPort) == sizeof(values_)) {
        values_.read(value);
    } else {
        AM_STD::trace("oops... Wavevalues size is %d\n", roundToInt(getMaxValue(valuesPort)));
    }
    tellStrip(Changed::allWaves);
}

void AM_View_Multipoint::takeMode(float value) {
    // The addition makes up for a number that arrives slightly too small: 0.95 still counts as 1.
    const int number = AM_PixelRect::truncate(value + 0.1f);
    const Mode mode = number == 1                  ? Mode::endsAtBottom
                      : number == 2 || number == 3 ? Mode::samples
                                                   : Mode::periodic;
    // A gesture begun on points makes no sense on samples, so a change of mode ends it. The same
    // mode again disturbs nothing.
    if (std::exchange(mode_, mode) != mode) {
        tellStrip(Changed::allWaves);
        cancelTracking();
    }
}

// A parameter of another size doesn't hold these samples, and isn't written.
void AM_View_Multipoint::sendRecord(Port port, Changed changed) {
    if (port == curvePort)
        AM_EditedRecord::send(*this, port, AM_PortValue::record(curves_));
    else if (getMaxValue(port) == sizeof(values_))
        AM_EditedRecord::send(*this, port, AM_PortValue::record(values_));
    invalidate();
    tellStrip(changed);
}

// ---- The current wave and the strip ----

int AM_View_Multipoint::getNearestWave() const {
    // Position 15.5 and above would round to 16, one past the last wave.
    return std::min(roundToInt(morphPosition_), WaveSet::numWaves - 1);
}

// The way from the parameter to the view: the strip is told of a new wave, but Select isn't
// written back.
void AM_View_Multipoint::showWave(int wave) {
    if (std::exchange(currentWave_, wave) != wave && strip_)
        strip_->showEntry(wave);
    invalidate();
}

// The opposite way, from a choice in the editor to the parameter. Select is written only while the
// current wave follows it, with its minimum added again. The strip isn't told here.
void AM_View_Multipoint::setCurrentWave(int wave) {
    currentWave_ = wave;
    if (followsSelect_)
        writeParameterValue(selectPort, static_cast<float>(wave) + getMinValue(selectPort));
    invalidate();
}

// Null detaches the strip. A new one learns the current wave at once, as showWave speaks up only
// when the wave changes.
void AM_View_Multipoint::attachMultiOrder(AM_View_MultiOrder* strip) {
    strip_ = strip;
    if (strip)
        strip->showEntry(currentWave_);
}

void AM_View_Multipoint::tellStrip(Changed changed) {
    if (strip_ && changed == Changed::allWaves)
        strip_->markAllStale();
    else if (strip_)
        strip_->markStale(currentWave_);
}

// ---- Whole waves ----

template <typename Edit>
void AM_View_Multipoint::editWaves(const Edit& edit) {
    // The two records have different types, so the edit must be generic and compile for both.
    // Afterwards the edited record goes out whole, and the strip takes all waves as changed.
    if (mode_ == Mode::samples)
        edit(values_);
    else
        edit(curves_);
    sendRecord(mode_ == Mode::samples ? valuesPort : curvePort, Changed::allWaves);
}

void AM_View_Multipoint::moveWave(int source, int target) {
    editWaves([&](auto& record) {
        // The loop overwrites the source first, so its wave is set aside. Moving 2 to 5 puts 3, 4
        // and 5 into places 2, 3 and 4, then the saved wave into 5.
        const auto moved = record.getWave(source);
        const int step = target > source ? 1 : -1;
        for (int wave = source; wave != target; wave += step)
            record.setWave(wave, record.getWave(wave + step));
        record.setWave(target, moved);
    });
}

void AM_View_Multipoint::copyWave(int source, int target) {
    if (source != target)
        editWaves([&](auto& record) { record.setWave(target, record.getWave(source)); });
}

void AM_View_Multipoint::interpolateWaves(int first, int second) {
    const int low = std::min(first, second);
    const int high = std::max(first, second);
    // Neighbours have nothing between them, so nothing is edited or sent.
    if (high - low <= 1)
        return;
    editWaves([&](auto& record) {
        // Between waves 2 and 6, waves 3, 4 and 5 become blends of 0.25, 0.5 and 0.75. The two
        // ends are only read, so the order of the loop doesn't matter.
        for (int wave = low + 1; wave < high; ++wave)
            record.setWave(wave,
                           record.blend(low, high, static_cast<float>(wave - low) / (high - low)));
    });
}

std::span<const float> AM_View_Multipoint::renderWave(int wave) {
    if (mode_ == Mode::samples) {
        // The samples are spread over the buffer without interpolation. The index is rounded down
        // and stays below numSamples - 1, hence inside the wave.
        for (std::size_t i = 0; i < rendered_.size(); ++i)
            rendered_[i] = values_.waves[wave][i * (WaveSet::numSamples - 1) / rendered_.size()];
    } else {
        curves_.getWave(wave).render(rendered_, getEnding());
    }
    return rendered_;
}

std::span<const float> AM_View_Multipoint::getWaveThumbnail(int wave, int numBins) {
    const std::span<const float> samples = renderWave(wave);
    const int size = static_cast<int>(samples.size());
    if (numBins < 1 || numBins >= size)
        return samples;
    // The bins are written into the buffer they are read from. That works because there are fewer
    // bins than samples: a bin's samples never begin before its own place, so no unread sample is
    // overwritten. With 64 bins, bin 1 is taken from samples 4 to 7. The largest counts by its
    // size but keeps its sign.
    for (int bin = 0; bin < numBins; ++bin) {
        rendered_[bin] = *std::ranges::max_element(samples.begin() + bin * size / numBins,
                                                   samples.begin() + (bin + 1) * size / numBins, {},
                                                   [](float sample) { return std::abs(sample); });
    }
    return samples.first(numBins);
}
