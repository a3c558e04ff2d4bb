/*
 * Draws the frequency responses of four filter bands on a logarithmic frequency axis, together
 * with their sum in decibels and a handle for each band. Values come in through
 * setParameterValue(), which updates a band and empties its cached curve; the next draw() computes
 * it again. The mouse methods never write to the bands but send port values. The conversions
 * between frequency or gain and place are shared by painting, hit tests and dragging, so they must
 * stay inverse to each other. The sum is built from the cached curves and therefore has to be
 * drawn after the bands.
 */
#include "AM_View/ControlsForThemes/pads/AM_View_SplineEQ.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/pads/AM_NumberedSlots.h"
#include "AM_View/drawing/AM_Context.h"
#include "AudioModulesFrame/dsp/AM_DSP.h"

#include <complex>

namespace {

constexpr AM_ValueRange eqFrequencies{20.0f, 20000.0f};
constexpr AM_ValueRange eqGains{-12.0f, 12.0f};
constexpr AM_ValueRange eqQs{0.1f, 12.0f, 4.0f};  // the third is that of 50 %
// A shelf uses the same Q port as a bell, but designBand() maps its position in eqQs to this
// smaller range.
constexpr AM_ValueRange eqShelfQs{0.1f, 2.0f};
constexpr float eqSampleRate = 48000.0f;
constexpr float frequencyOfPitchZero = 55.0f;
constexpr float eqHandleRadius = 8.0f;
// As wide as a handle's radius, so the ring of a handle at the edge of the graph still has room
// within the control's bounds, which clip the drawing.
constexpr float eqMargin = 8.0f;
constexpr int numEvenSamples = 200;

float eqOctaves() {
    return std::log2(eqFrequencies.maximum / eqFrequencies.minimum);
}

// The exponent that puts the default Q at the middle of the percent scale: 0.5 raised to it is the
// default's share of the range, while 0 and 1 stay where they are.
float qExponent() {
    return -std::log2(eqQs.shareOf(eqQs.defaultValue));
}

AM_NumberedSlots makeSplineEQSlots() {
    AM_NumberedSlots slots;
    // The order must follow the Port enum: eight ports for each pattern put the gains at 8, the Qs
    // at 16 and the global gain at 24.
    for (const char* pattern : {"Freq Band %d", "Gain Band %d", "Q Band %d"})
        slots.addPorts(pattern, AM_View_SplineEQ::numBandSlots, PortKind::continuous);
    for (const char* name : {"Global Gain", "Snapshot Morph", "Morph Gain 1"})
        slots.addPort(name, PortKind::continuous);
    for (const char* name : {"Background", "Zero Line", "Mixed Curve"})
        slots.addColours(name);
    // Six rows of four colours, in the order that useBandColour() computes: the parts as in the
    // enum Part, then the same parts for the hovered band.
    for (const char* pattern :
         {"Handle%d", "Curve%d", "Fill%d", "HoveredHandle%d", "HoveredCurve%d", "HoveredFill%d"})
        slots.addColours(pattern, AM_View_SplineEQ::numBands);
    slots.addGraphics("Background");
    return slots;
}

SvfCoefficients designBand(const SplineEQBand& band) {
    using enum SplineEQBand::Type;
    const SvfType type = band.type == bell       ? SvfType::bell
                         : band.type == lowShelf ? SvfType::lowShelf
                                                 : SvfType::highShelf;
    SvfCoefficients filter;
    // The last argument is the square root of the linear gain, hence 40 and not 20: 12 dB give
    // about 2, whose square is the factor of about 4. A shelf takes its Q from eqShelfQs at the
    // same share, so 12 becomes 2.
    setFilterTypeCoefficients(filter, type, warpCutoff(band.frequency, eqSampleRate),
                              band.type == bell ? band.q : eqShelfQs.at(eqQs.shareOf(band.q)),
                              std::pow(10.0f, band.gain / 40.0f));
    return filter;
}

// The bilinear transform takes the frequency to s of the analogue filter, whose cutoff is 1.
float decibelsAt(const SvfCoefficients& filter, float frequency) {
    // Dividing by g as the filter's design left it normalises the frequency to the cutoff; s is
    // purely imaginary because only the steady response is wanted.
    const std::complex<float> s{0.0f, warpCutoff(frequency, eqSampleRate) / filter.g};
    const auto response = filter.m0 + (filter.m1 * s + filter.m2) / (s * (s + filter.k) + 1.0f);
    // std::norm() is the squared magnitude, so the factor is 10 instead of 20.
    return 10.0f * std::log10(std::norm(response));
}

}  // namespace

const AM_ControlType AM_View_SplineEQ::type =
    AM_ControlType::of<AM_View_SplineEQ>("SplineEQ_View", {320, 160});

AM_View_SplineEQ::AM_View_SplineEQ(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds, type),
      bands_{{{SplineEQBand::Type::lowShelf, 100.0f},
              {SplineEQBand::Type::bell, 500.0f},
              {SplineEQBand::Type::bell, 2000.0f},
              {SplineEQBand::Type::highShelf, 10000.0f}}} {
    // Made once, at the first construction, and shared by all objects of the class.
    static const AM_NumberedSlots slots = makeSplineEQSlots();
    setupPortsAndResources(slots.get());
    AM_FontControl::setName(AM_STD::toText("EQ_Spline_View %d", getObjectId()));
    setWantsWheelGestures(true);
}

// ---- Values ----

float AM_View_SplineEQ::qFromPercent(float percent) {
    // The clamp keeps the base of the power within 0 to 1. So 0 % gives 0.1, 50 % gives 4 and 100
    // % gives 12; mouseWheel() does the reverse.
    return eqQs.at(std::pow(unitRange.clamp(percent / 100.0f), qExponent()));
}

void AM_View_SplineEQ::setParameterValue(int port, const AM_PortValue& value) {
    // Wider than the visible ranges, so a band may lie outside the graph, yet extreme values stay
    // finite: 120 semitones are ten octaves, or 56320 Hz.
    constexpr AM_ValueRange drawnPitches{-120.0f, 120.0f};
    constexpr AM_ValueRange drawnGains{-96.0f, 96.0f};
    AM_FontControl::setParameterValue(port, value);
    // The band's index within its group of eight ports: port 10 is the gain of band 2.
    const auto slot = static_cast<std::size_t>(port % numBandSlots);
    if (port == globalGainPort)
        globalGain_ = drawnGains.clamp(value.number());
    else if (port == morphPort)
        AM_STD::trace("MORPH: %f", value.number());
    // The ports from the global gain on must not reach the bands, as 24 % 8 would name band 0. The
    // ports of slots 4 to 7 exist, but no band is drawn for them.
    if (port >= globalGainPort || slot >= bands_.size())
        return;

    SplineEQBand& band = bands_[slot];
    if (port < firstGainPort)
        band.frequency = frequencyOfPitchZero * std::exp2(drawnPitches.clamp(value.number()) / 12);
    else if (port < firstQPort)
        band.gain = drawnGains.clamp(value.number());
    else
        band.q = qFromPercent(value.number());
    // Only this band's curve is made anew. The global gain needs no such step, since the curves
    // are stored without it.
    curves_[slot].clear();
}

// The parameter's own value, whatever its curve.
void AM_View_SplineEQ::send(int port, float value) {
    sendParameterValue(port, applyValueCurve(port, Curve::toControl, value));
}

// ---- Places ----

AM_Rect AM_View_SplineEQ::getGraph() const {
    return getBounds().inset(eqMargin);
}

float AM_View_SplineEQ::freqToX(float frequency) const {
    // Equal ratios take equal widths: the range is about 9.97 octaves, so 200 Hz lies at a third
    // of the width and 2000 Hz at two thirds. Frequencies outside the range end up on the edges.
    return std::log2(eqFrequencies.clamp(frequency) / eqFrequencies.minimum) / eqOctaves() *
           getGraph().width;
}

float AM_View_SplineEQ::xToFreq(float x) const {
    // Not limited to the graph: an x beyond the edges gives a frequency outside the range, so
    // mouseDrag() clamps the result.
    return eqFrequencies.minimum * std::exp2(eqOctaves() * safeDivide(x, getGraph().width));
}

float AM_View_SplineEQ::gainToY(float gain) const {
    // Subtracted from 1 because y grows downwards: 12 dB is at the top, -12 dB at the bottom.
    return (1.0f - eqGains.shareOf(gain)) * getGraph().height;
}

vec2 AM_View_SplineEQ::getOrigin() const {
    // A positive global gain moves everything up. At 12 dB the zero line lies on the top edge of
    // the graph.
    return getGraph().position() + vec2{0.0f, gainToY(globalGain_) - gainToY(0.0f)};
}

vec2 AM_View_SplineEQ::getHandle(int band) const {
    return getOrigin() + vec2{freqToX(getBand(band).frequency), gainToY(getBand(band).gain)};
}

bool AM_View_SplineEQ::hitsHandle(int band, vec2 point) const {
    return squareAround(getHandle(band), eqHandleRadius).contains(point);
}

// Where handles overlap, the band with the lowest number wins.
std::optional<int> AM_View_SplineEQ::findBand(vec2 point) const {
    for (int band = 0; band < numBands; ++band) {
        if (hitsHandle(band, point))
            return band;
    }
    return std::nullopt;
}

// ---- The mouse ----

bool AM_View_SplineEQ::mouseDown(vec2 point, unsigned) {
    const std::optional<int> band = findBand(point);
    // Off the handles dragged_ becomes 0, so it is a valid band index at all times; the result
    // tells the caller that nothing was hit.
    dragged_ = band.value_or(0);
    return band.has_value();
}

void AM_View_SplineEQ::mouseDrag(vec2 point) {
    // Measured from the moved origin, so the global gain isn't counted into the gain of the band.
    const vec2 place = point - getOrigin();
    const float frequency = eqFrequencies.clamp(xToFreq(place.x));
    // Semitones above 55 Hz, the reverse of setParameterValue(): 440 Hz is three octaves up and is
    // sent as 36.
    send(firstPitchPort + dragged_, 12.0f * std::log2(frequency / frequencyOfPitchZero));
    send(firstGainPort + dragged_,
         eqGains.clamp(eqGains.at(1.0f - safeDivide(place.y, getGraph().height))));
}

void AM_View_SplineEQ::mouseWheel(int step, unsigned) {
    if (!hovered_)
        return;
    // Turns the Q back into its percentage, undoing the power in qFromPercent(): a Q of 4 is 50 %,
    // and one step up sends 51. The clamp matters because a share slightly below 0 would make the
    // power NaN.
    const float share =
        std::pow(unitRange.clamp(eqQs.shareOf(getBand(*hovered_).q)), 1 / qExponent());
    send(firstQPort + *hovered_,
         std::clamp(100.0f * share + static_cast<float>(step), 0.0f, 100.0f));
}

void AM_View_SplineEQ::mouseDoubleClick(vec2 point, unsigned) {
    for (int band = 0; band < numBands; ++band) {
        if (hitsHandle(band, point)) {
            // The undo state is recorded before the value changes. The loop goes on after a hit,
            // so all handles under the point return to 0 dB.
            pushParameterUndo(firstGainPort + band);
            send(firstGainPort + band, 0.0f);
        }
    }
}

bool AM_View_SplineEQ::handleMouseMove(vec2 previous, vec2 point) {
    mouseMove(previous, point);
    return true;
}

void AM_View_SplineEQ::mouseMove(vec2, vec2 point) {
    // Repaints only when another band, or none, comes under the pointer.
    if (std::exchange(hovered_, findBand(point)) != hovered_)
        invalidate();
}

// ---- Painting ----

void AM_View_SplineEQ::computeBandCurve(std::vector<vec2>& curve, const SplineEQBand& band) {
    const float width = getGraph().width;
    std::array<vec2, numEvenSamples + 1> samples;
    for (int index = 0; vec2 & sample : samples)
        sample.x = width * static_cast<float>(index++) / numEvenSamples;
    // One of them moves onto the peak; the ends stay.
    const float peak = freqToX(band.frequency);
    // Without this a narrow bell could have its peak between two samples and be drawn too low.
    // With a width of 400 the samples are 2 apart; a peak at 133.3 is nearest to sample 67, which
    // moves from 134 to 133.3. The shift is at most half a spacing, so x keeps rising.
    const int nearest = roundToInt(safeDivide(peak, width) * numEvenSamples);
    if (nearest > 0 && nearest < numEvenSamples)
        samples[static_cast<std::size_t>(nearest)].x = peak;

    const SvfCoefficients filter = designBand(band);
    for (vec2& sample : samples)
        sample.y = gainToY(decibelsAt(filter, xToFreq(sample.x)));
    resampleBySpline(samples, curve, segments_);
}

bool AM_View_SplineEQ::useBandColour(AM_Context& context, int band, Part part) const {
    constexpr int numParts = 3;
    // An empty hovered_ equals no band. The curve of hovered band 2 is in row 1 + 3 = 4, so its
    // colour is slot 3 + 4 * 4 + 2 = 21.
    const int row = static_cast<int>(part) + (band == hovered_ ? numParts : 0);
    return useColour(context, firstBandColour + row * numBands + band);
}

void AM_View_SplineEQ::draw(AM_Context& context) {
    const AM_Rect graph = getGraph();
    if (graph.isEmpty())
        return;
    // The cached points are in units of the graph, so a new size makes all curves invalid.
    if (std::exchange(sizeOfCurves_, graph.size()) != graph.size())
        std::ranges::for_each(curves_, &std::vector<vec2>::clear);

    const AM_ClipScope inside(context, getBounds());
    // The bands come first for two reasons: the handles are to lie above every fill, and
    // drawSumCurve() reads the curves that are filled in here.
    for (int band = 0; band < numBands; ++band)
        drawBand(context, band);
    for (int band = 0; band < numBands; ++band)
        drawBandHandle(context, band);
    const vec2 zero = getOrigin() + vec2{0.0f, gainToY(0.0f)};
    if (useColour(context, zeroLineColour))
        context.drawLine(zero, zero + vec2{graph.width, 0.0f}, 2.0f);
    if (useColour(context, sumColour))
        drawSumCurve(context);
}

void AM_View_SplineEQ::drawBand(AM_Context& context, int band) {
    std::vector<vec2>& curve = curves_[static_cast<std::size_t>(band)];
    if (curve.empty())
        computeBandCurve(curve, getBand(band));
    const vec2 origin = getOrigin();
    AM_Path& outline = context.getPointBuffer();
    outline.push_back(origin + vec2{0.0f, gainToY(0.0f)});
    // The curve must hold at least one point, also when computeBandCurve() is overridden, or
    // subspan(1) is out of range.
    for (const vec2 point : std::span(curve).subspan(1))
        outline.push_back(origin + point);
    // Together with the first point this closes the shape along the zero line, so the fill covers
    // the area between that line and the response.
    outline.push_back(origin + vec2{getGraph().width, gainToY(0.0f)});

    if (useBandColour(context, band, Part::fill))
        context.fillPath(outline);
    // The first and last points belong to the fill only and are left out, or the stroke would run
    // down to the zero line at both ends.
    if (useBandColour(context, band, Part::curve))
        context.strokePath(std::span(outline).subspan(1, outline.size() - 2), 1.0f, false);
}

void AM_View_SplineEQ::drawSumCurve(AM_Context& context) const {
    const vec2 origin = getOrigin();
    const float zero = gainToY(0.0f);
    AM_Path& sum = context.getPointBuffer();
    // Points are paired by index, which requires all curves to have the same number of points at
    // the same x.
    for (std::size_t index = 1; index < curves_.front().size(); ++index) {
        vec2 point{curves_.front()[index].x, zero};
        // Filters in series multiply, so their decibels add: the heights relative to the zero line
        // are summed, and +6 dB and -2 dB make +4 dB.
        for (const std::vector<vec2>& curve : curves_)
            point.y += curve[index].y - zero;
        sum.push_back(origin + point);
    }
    context.strokePath(sum, 2.0f, false);
}

void AM_View_SplineEQ::drawBandHandle(AM_Context& context, int band) const {
    if (!useBandColour(context, band, Part::handle))
        return;
    if (band == hovered_)
        drawFrequency(context, band);
    context.fillCircle(getHandle(band), eqHandleRadius / 2);
    context.strokeCircle(getHandle(band), eqHandleRadius, 2.0f);
}

// Beside the handle, away from the zero line, and within the graph.
void AM_View_SplineEQ::drawFrequency(AM_Context& context, int band) const {
    constexpr vec2 size{20.0f, 10.0f};
    const AM_Rect graph = getGraph();
    const vec2 handle = getHandle(band);
    // To the right of the handle, unless less than 40 units are left there; below it in the lower
    // half of the graph, otherwise above.
    vec2 place = handle + vec2{handle.x + 2 * size.x > graph.right() ? -size.x : size.x,
                               handle.y > graph.centre().y ? size.y / 2 : -2 * size.y};
    // Moves the text back towards the handle if it would come too near the edge: with the graph's
    // top at 8 and the handle at 20, y is first 0 and then 10.
    if (place.y - size.y < graph.y)
        place.y += size.y;
    else if (place.y + size.y > graph.bottom())
        place.y -= 2 * size.y;

    // Sixteen characters suffice, as the limit on pitches keeps the number at five digits.
    char text[16];
    AM_STD::sprintf(text, "%d Hz", roundToInt(getBand(band).frequency));
    // The font has to be set before the text is measured.
    useFont(context);
    const float width = context.measureString(text);
    // Leaves 10 units between handle and text on either side. For a handle at x = 200 the text
    // starts at 210, or ends at 190 when it stands to the left.
    const float left = place.x < handle.x ? place.x + size.x / 2 - width : place.x - size.x / 2;
    context.drawText(text, {left, place.y, width, size.y}, AM_TextAlignment::left, true);
}
