/*
 * Turns positions on a graph into readings of frequency and value and back, and builds the hover
 * texts, the pins and the exported list of peaks on those two conversions. findHoverPoint picks a
 * point of a path together with its curve, and the texts, addPin and the search for a fundamental
 * start from that pair. Pins are kept as readings, so their places are worked out anew for
 * drawing, removing and updating. The curves, paths and bounds are held by reference and must
 * outlive the object. Only drawing adds the position of the bounds.
 */
#include "AM_View/ControlsForThemes/graphs/AM_GraphAnalysis.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/drawing/AM_Context.h"

#include <fmt/format.h>

namespace {

using GraphReading = AM_GraphAnalysis::Reading;

constexpr int numAnalysedCurves = AM_GraphPaths::maximumCurves;
constexpr float hoverReach = 100.0f;
constexpr float pinReach = 6.0f;
constexpr float pinSlack = 2.0f;  // pixels by which a curve moves before its pins follow

bool isGraphPeak(const AM_Path& line, std::size_t index) {
    return index > 0 && index + 1 < line.size() && line[index].y < line[index - 1].y &&
           line[index].y < line[index + 1].y;
}

std::optional<vec2> findHighestPeak(const AM_Path& line) {
    std::optional<vec2> highest;
    for (std::size_t index = 0; index < line.size(); ++index) {
        if (isGraphPeak(line, index) && (!highest || line[index].y < highest->y))
            highest = line[index];
    }
    return highest;
}

int countOvertones(float fundamental, std::span<const GraphReading> peaks) {
    constexpr float tolerance = 0.05f;
    return static_cast<int>(std::ranges::count_if(peaks, [=](const GraphReading& peak) {
        const float ratio = peak.frequency / fundamental;
        return std::abs(ratio - std::round(ratio)) < tolerance;
    }));
}

// Of its corners and the middles of its edges.
vec2 findNearestAnchor(const AM_Rect& box, vec2 point) {
    vec2 nearest = box.position();
    for (const float x : {box.x, box.centre().x, box.right()}) {
        for (const float y : {box.y, box.centre().y, box.bottom()}) {
            const vec2 anchor{x, y};
            if (anchor != box.centre() &&
                (anchor - point).lengthSquared() < (nearest - point).lengthSquared())
                nearest = anchor;
        }
    }
    return nearest;
}

}  // namespace

// ---- The axes ----

std::optional<vec2> AM_GraphAnalysis::curveToScreen(Reading reading, int curve) const {
    const DataGraphValueRecord& record = curves_.record();
    const AM_ValueRange axis{record.axisSecond, record.axisFirst};
    if (!paths_.hasFrequencyCurves || !(axis.minimum > 0.0f) || !axis.contains(reading.frequency))
        return std::nullopt;
    // The axis is logarithmic, which is why its lower end has to be above zero. From 20 to 20000
    // Hz, 200 Hz lies at log 10 / log 1000, a third of the width.
    const float share = safeDivide(std::log(reading.frequency / axis.minimum),
                                   std::log(axis.maximum / axis.minimum));
    // Heights run from 0 at the bottom to 1 at the top and are turned over for the screen. The
    // value is not limited, so the point may lie above or below the graph.
    const float height = record.zeroLevels[curve] + reading.value * record.scales[curve];
    return vec2{share * bounds_.width, (1.0f - height) * bounds_.height};
}

AM_GraphAnalysis::Reading AM_GraphAnalysis::screenToCurve(vec2 point, int curve) const {
    const DataGraphValueRecord& record = curves_.record();
    // A negative base would make pow return NaN for fractional exponents. From 20 to 20000 Hz the
    // ratio is 1000, and a third of the width gives 20 * 10 = 200 Hz.
    const float ratio = std::max(safeDivide(record.axisFirst, record.axisSecond), 0.0f);
    const float height = 1.0f - safeDivide(point.y, bounds_.height);
    return {record.axisSecond * std::pow(ratio, safeDivide(point.x, bounds_.width)),
            safeDivide(height - record.zeroLevels[curve], record.scales[curve])};
}

// ---- Hovering ----

void AM_GraphAnalysis::findHoverPoint(vec2 pointer) {
    // Point and curve are cleared together here and set together below, so a point that is present
    // has a curve too.
    hoverPoint_.reset();
    hoveredCurve_.reset();
    float nearest = hoverReach;
    for (int curve = 0; curve < numAnalysedCurves && paths_.hasFrequencyCurves; ++curve) {
        const AM_Path& line = paths_.lines[curve];
        for (std::size_t index = 0; index < line.size(); ++index) {
            const float distance = (line[index] - pointer).length();
            if (distance < nearest &&
                (hoverMode == HoverMode::closest || isGraphPeak(line, index))) {
                nearest = distance;
                hoverPoint_ = line[index];
                hoveredCurve_ = curve;
            }
        }
    }
    if (hoverPoint_)
        describeHoverPoint();
}

void AM_GraphAnalysis::describeHoverPoint() {
    const Reading here = screenToCurve(*hoverPoint_, *hoveredCurve_);
    const Reading highest = screenToCurve(
        findHighestPeak(paths_.lines[*hoveredCurve_]).value_or(*hoverPoint_), *hoveredCurve_);
    // Semitones on the MIDI scale, where 440 Hz is 69: 450 Hz gives about 69.39, shown as note 69
    // and 39 cents. Rounding to the nearest note keeps the cents between -50 and 50.
    const float pitch =
        AM_ValueRange{0.0f, 255.0f}.clamp(69.0f + 12.0f * std::log2(here.frequency / 440.0f));
    const int note = roundToInt(pitch);
    const float ratio = safeDivide(here.frequency, highest.frequency);
    hoverTexts_ = {
        AM_STD::toText("%f Hz (%M %d Cents)", here.frequency, note,
                       roundToInt((pitch - static_cast<float>(note)) * 100.0f)),
        ratio < 0.5f
            ? AM_STD::toText("max @ %fHz (x 1/%f)", highest.frequency, safeDivide(1.0f, ratio))
            : AM_STD::toText("max @ %fHz (x %f)", highest.frequency, ratio),
        AM_STD::toText("%.1fdB", here.value),
        AM_STD::toText("max @ %.1fdB (d %.1fdB )", highest.value, here.value - highest.value)};
}

// The box stands off from the point, towards the middle of the graph.
void AM_GraphAnalysis::drawHoverInfo(AM_Context& context) const {
    constexpr float fontSize = 10.0f, lineHeight = 12.0f, padding = 10.0f, standOff = 20.0f;
    if (!hoverPoint_)
        return;
    context.setFontSize(fontSize);
    float widest = 0.0f;
    for (const std::string& text : hoverTexts_)
        widest = std::max(widest, context.measureString(text));
    const vec2 size = vec2{std::ceil(widest), lineHeight * static_cast<float>(hoverTexts_.size())} +
                      vec2{padding, padding} * 2.0f;

    const vec2 point = *hoverPoint_ + bounds_.position();
    const vec2 inwards =
        point == bounds_.centre() ? vec2{1.0f, 0.0f} : (bounds_.centre() - point).normalized();
    // Half the diagonal is as far as a corner lies from the middle of the box, so the point keeps
    // at least the stand-off from the box in whatever direction it is moved.
    const vec2 corner = point + inwards * (size.length() * 0.5f + standOff) - size * 0.5f;
    const AM_Rect box{std::floor(corner.x), std::floor(corner.y), size.x, size.y};

    context.setColour(0.0f, 0.0f, 0.0f, 0.5f);
    context.fillRect(box);
    context.setColour(1.0f, 1.0f, 1.0f, 0.5f);
    context.frameRect(box, 1.0f);
    context.drawLine(point, findNearestAnchor(box, point), 1.0f);
    AM_Rect row{box.x + padding, box.y + padding, box.width - 2.0f * padding, lineHeight};
    for (const std::string& text : hoverTexts_) {
        context.drawText(text, row, AM_TextAlignment::left);
        row.y += lineHeight;
    }
}

// ---- Pins ----

void AM_GraphAnalysis::addPin() {
    if (!hoverPoint_)
        return;
    const Reading reading = screenToCurve(*hoverPoint_, *hoveredCurve_);
    std::vector<Reading>& pins = pins_[*hoveredCurve_];
    // Pinning the same path point twice gives an equal frequency while the axis is unchanged, so
    // an exact comparison finds it. The pin is overwritten in its place, which keeps the order
    // that describePeaks relies on.
    const auto same = std::ranges::find(pins, reading.frequency, &Reading::frequency);
    if (same != pins.end())
        *same = reading;
    else
        pins.push_back(reading);
}

bool AM_GraphAnalysis::removePinsAt(vec2 point) {
    std::size_t numRemoved = 0;
    for (int curve = 0; curve < numAnalysedCurves; ++curve) {
        numRemoved += std::erase_if(pins_[curve], [&](const Reading& pin) {
            const std::optional<vec2> place = curveToScreen(pin, curve);
            return place && (*place - point).length() <= pinReach;
        });
    }
    return numRemoved > 0;
}

void AM_GraphAnalysis::updatePins() {
    for (int curve = 0; curve < numAnalysedCurves; ++curve) {
        const AM_Path& line = paths_.lines[curve];
        for (Reading& pin : pins_[curve]) {
            const std::optional<vec2> place = curveToScreen(pin, curve);
            // The search needs lines sorted by x. It finds the first point strictly to the right
            // of the pin, so the pin lies between that point and the one before, and their
            // distance in x cannot be zero.
            const auto to =
                place ? std::ranges::upper_bound(line, place->x, {}, &vec2::x) : line.end();
            if (to == line.begin() || to == line.end())
                continue;
            const vec2 from = *(to - 1);
            const vec2 onCurve = from.towards(*to, (place->x - from.x) / (to->x - from.x));
            // Only the value follows, the frequency stays. With the line at y 60, a pin at 59
            // keeps its value and one at 57 takes the line's.
            if (std::abs(onCurve.y - place->y) > pinSlack)
                pin.value = screenToCurve(onCurve, curve).value;
        }
    }
}

void AM_GraphAnalysis::drawPins(AM_Context& context) const {
    constexpr float radius = 5.0f;
    context.setColour(1.0f, 0.0f, 1.0f, 0.3f);
    for (int curve = 0; curve < numAnalysedCurves; ++curve) {
        for (const Reading& pin : pins_[curve]) {
            if (const std::optional<vec2> place = curveToScreen(pin, curve))
                context.strokeCircle(*place + bounds_.position(), radius, 2.0f);
        }
    }
}

// ---- The list of peaks ----

// Peaks count as one, the highest, until the curve has sunk below the graph between them.
AM_GraphAnalysis::Readings AM_GraphAnalysis::collectPeaks() const {
    Readings peaks;
    for (int curve = 0; curve < numAnalysedCurves; ++curve) {
        const AM_Path& line = paths_.lines[curve];
        // Starts as sunk so that the first peak opens an entry, which the comparison with back()
        // below depends on.
        bool hasSunk = true;
        for (std::size_t index = 0; index < line.size() && isExported(curve); ++index) {
            hasSunk |= line[index].y > bounds_.height;
            if (!isGraphPeak(line, index) || line[index].y >= bounds_.height)
                continue;
            const Reading peak = screenToCurve(line[index], curve);
            // For peaks of -20 and -10, a dip below the bottom and then a peak of -30, the list
            // holds -10 and -30.
            if (std::exchange(hasSunk, false))
                peaks[curve].push_back(peak);
            else if (peak.value > peaks[curve].back().value)
                peaks[curve].back() = peak;
        }
    }
    return peaks;
}

// The peak under the pointer; else the one with the most overtones; else the highest.
float AM_GraphAnalysis::findFundamental(const Readings& peaks) const {
    constexpr float lowestFundamental = 50.0f;
    constexpr std::size_t fewestPeaks = 3;
    if (hoverPoint_)
        return screenToCurve(*hoverPoint_, *hoveredCurve_).frequency;

    float fundamental = 0.0f;
    int mostOvertones = 0;
    for (const std::span<const Reading> ofCurve : peaks) {
        for (std::size_t index = 0; index < ofCurve.size() && ofCurve.size() >= fewestPeaks;
             ++index) {
            const float frequency = ofCurve[index].frequency;
            // Later peaks lie at higher frequencies, as a line runs from left to right, so only
            // they can be overtones. Of 100, 200 and 300 Hz, the first counts two and the second
            // none, since 300 / 200 is 1.5.
            const int count = countOvertones(frequency, ofCurve.subspan(index + 1));
            if (frequency >= lowestFundamental && count > mostOvertones) {
                mostOvertones = count;
                fundamental = frequency;
            }
        }
    }
    for (const std::vector<Reading>& ofCurve : peaks) {
        // Once a curve has given a frequency above zero, the remaining ones are passed over. The
        // limit of 50 Hz does not apply here.
        if (!(fundamental > 0.0f) && !ofCurve.empty())
            fundamental = std::ranges::max(ofCurve, {}, &Reading::value).frequency;
    }
    return fundamental;
}

std::string AM_GraphAnalysis::describePeaks() const {
    // Pins replace the peaks of all curves as soon as one curve has any, and the oldest pin of the
    // first such curve becomes the fundamental.
    const auto pinned = std::ranges::find_if_not(pins_, &std::vector<Reading>::empty);
    const Readings peaks = pinned != pins_.end() ? pins_ : collectPeaks();
    const float found = pinned != pins_.end() ? pinned->front().frequency : findFundamental(peaks);
    // Without a fundamental the divisor is 1, so the frequencies are listed in Hz.
    const double fundamental = found > 0.0f ? found : 1.0f;

    std::string lists;
    for (int curve = 0; curve < numAnalysedCurves; ++curve) {
        if (peaks[curve].empty() || !isExported(curve))
            continue;
        lists += fmt::format("Graph {} ({} peaks)\n", curves_.record().names[curve],
                             peaks[curve].size());
        for (const Reading& peak : peaks[curve])
            lists += fmt::format("{},{}\n", peak.frequency / fundamental, double{peak.value});
    }
    if (lists.empty())
        return {};
    return fmt::format("Spectral Peaks Fundamental 1.0 = {}Hz\n", fundamental) + lists;
}
