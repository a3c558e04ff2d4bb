/*
 * Turns a band's type, frequency, gain and q into a line across the plot, in one of two ways. The
 * first bends drawn SVG frames: loadShapeFrames prepares them for a family, and makeSpline blends
 * two by q, stretches the blend to the gain, moves it to the frequency and cuts it at the plot's
 * edges. It answers false where there are no frames or no usable stretch. The second,
 * makeFilterResponse, needs no frames and computes the line by formula. A curve from either can go
 * into addToSum. Calls to makeSpline share blend_ and flattened_, so each overwrites the last
 * one's work.
 */
#include "AM_View/ControlsForThemes/graphs/AM_GenericEQ_Curves.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_EQ_Shapes.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/graphics/AM_MultiFrameGraphic.h"
#include "AM_View/graphics/AM_View_SVG.h"
#include "AM_View/svg/AM_SvgCurves.h"

namespace AM_GenericEQ {

namespace {

struct TypeRow {
    Shapes::Family family;
    bool isMirrored;
    float depth;  // dB from a filter's level to the foot of its drawing; 0: scaled by the gain
    AM_EQ::Shape formula;
};

// In the order of FilterType.
constexpr TypeRow typeRows[] = {
    {Shapes::peaking, false, 0.0f, AM_EQ::addPeakShape},
    {Shapes::bandPass, false, 60.0f, AM_EQ::addBandPassShape},
    {Shapes::shelving, true, 0.0f, AM_EQ::addLowShelfShape},
    {Shapes::highPass, true, 120.0f, AM_EQ::addLowPassShape},
    {Shapes::shelving, false, 0.0f, AM_EQ::addHighShelfShape},
    {Shapes::highPass, false, 120.0f, AM_EQ::addHighPassShape},
};
constexpr float filterFillDepth = 200.0f;  // dB: far below the control
// Below four points, the second point and the last but one, which Skirt treats as two separate
// places, would coincide.
constexpr int fewestFramePoints = 4;

const TypeRow& rowOf(FilterType type) {
    return typeRows[static_cast<int>(type)];
}

// A band may stand at either end of the plot, so its drawing must be twice as wide.
void widen(UnoSpline::Array& curve, bool movesFirstPoint) {
    // Both ends are copied and the width is taken before the curve changes. A drawing from 0 to 1
    // then reaches from -0.5 to 1.5. A high pass moves its first point outwards, while the others
    // gain a new one.
    const float half = curve.getWidth() * 0.5f;
    UnoSpline::Point before = curve.points().front();
    UnoSpline::Point behind = curve.points().back();
    before.position.x -= half;
    behind.position.x += half;
    if (movesFirstPoint)
        curve.Points[0] = before;
    else
        curve.insertPoint(before);
    curve.insertPoint(behind);
    curve.sanitize();
}

std::vector<UnoSpline::Array> readFrameCurves(AM_Graphic* graphic, Shapes::Family family) {
    std::vector<UnoSpline::Array> curves;
    // A null graphic, or one that is not a strip, ends up null here; the loop does not run and the
    // result is empty.
    const auto* strip = dynamic_cast<AM_MultiFrameGraphic*>(graphic);
    for (int index = 0; strip && index < strip->getFrameCount(); ++index) {
        const auto* frame = dynamic_cast<AM_View_SVG*>(strip->getFrame(index));
        if (!frame) {
            AM_STD::trace("not a SVG: %s frame %d", strip->getName(), index);
            continue;
        }
        UnoSpline::Array curve = extractCurve(frame->getDocument());
        if (curve.getWidth() > 0.0f)
            widen(curve, family == Shapes::highPass);
        if (curve.numPoints >= fewestFramePoints)
            curves.push_back(curve);
    }
    return curves;
}

// The slope with which a filter's first frame begins; all its frames carry it on outwards.
struct Skirt {
    // Measures the slope from the second point to the curve's height halfway towards the third.
    // The foot is that slope carried out to the first point's x, with height 0 at the halfway
    // place.
    explicit Skirt(const UnoSpline::Array& first) {
        start = first.Points[1];
        end = first.Points[first.numPoints - 2];
        const float x = (start.position.x + first.Points[2].position.x) * 0.5f;
        const float slope =
            safeDivide(first.getValueAtX(x, false) - start.position.y, x - start.position.x);
        foot = {first.Points[0].position.x, (first.Points[0].position.x - x) * slope};
        lastX = first.points().back().position.x;
        apex = (first.Points[first.numPoints / 2].position.x - start.position.x) * slope;
    }

    void attachToBandPass(UnoSpline::Array& curve) const {
        curve.Points[0].position = foot;
        curve.Points[1] = start;
        curve.Points[curve.numPoints - 2] = end;
        curve.Points[curve.numPoints - 2].inHandle = {1.0f, 1.0f};
        curve.points().back().position = {lastX, foot.y};
    }

    void attachToHighPass(UnoSpline::Array& curve) const {
        curve.Points[0].position = foot;
        curve.Points[0].outHandle = curve.Points[1].inHandle = {};
    }

    UnoSpline::Point start;
    UnoSpline::Point end;
    vec2 foot;
    float lastX;
    float apex;  // the height at which the two skirts of a band pass would meet
};

AM_SplineArray toSegments(const UnoSpline::Array& curve) {
    AM_SplineArray segments;
    for (int point = 1; point < curve.numPoints; ++point)
        segments.push_back(segmentFromPoints(curve.Points[point - 1], curve.Points[point]));
    return segments;
}

// Behind its end a frame stands still at its last point.
UnoSpline::Segment segmentOrEnd(const AM_SplineArray& segments, std::size_t index) {
    // Needs at least one segment, even when the index lies beyond the end. Frames with unequal
    // numbers of segments can so be blended pair by pair.
    const vec2 end = segments.back().end;
    return index < segments.size() ? segments[index] : UnoSpline::Segment{end, end, end, end};
}

// Covers the end points of the segments only; a curve between them may swing outside.
AM_Rect boundsOfKnots(const AM_SplineArray& segments) {
    AM_Rect bounds = squareAround(segments.front().start, 0.0f);
    for (const UnoSpline::Segment& segment : segments)
        bounds = bounds.united(squareAround(segment.end, 0.0f));
    return bounds;
}

// The heights on the screen of a drawing's lowest and highest knot.
struct Stretch {
    float lowest;
    float highest;
};

// Maps the rest level to 0 dB and the full level to the gain. From rest 0 to full 1 with a top
// knot at 1.1, a gain of 6 puts the top at 6.6 dB. At -6 the top knot goes to -6.6 and the lowest
// knot to +0.66, so the overshoot reappears on the other side.
Stretch stretchToGain(const AM_Rect& knots, float rest, float full, float gain, const Plot& plot) {
    const float reach = (knots.bottom() - rest) / (full - rest);  // above 1 with an overshoot
    if (gain < 0.0f)
        return {plot.yOf(-gain * reach * (reach - 1.0f)), plot.yOf(gain * reach)};
    return {plot.yOf(gain * (knots.y - rest) / (full - rest)), plot.yOf(gain * reach)};
}

// Puts the lowest knot at gain - depth and the rest level at the gain. For gain 3, depth 60, knots
// from 0 to 1.2 and rest 1, the ends lie at -57 and 15 dB, and the rest level lands on 3.
Stretch stretchToDepth(const AM_Rect& knots, float rest, float depth, float gain,
                       const Plot& plot) {
    return {plot.yOf(gain - depth),
            plot.yOf(gain - depth + depth * knots.height / (rest - knots.y))};
}

// Walks a line once, for places that come from left to right; it is level beyond its ends.
class LineMarcher {
public:
    explicit LineMarcher(AM_PathView line) : line_(line) {}

    // The position only moves forward, so a smaller x than in the call before would get a wrong
    // height. The line must have at least one point.
    float heightAt(float x) {
        while (next_ < line_.size() && line_[next_].x < x)
            ++next_;
        if (next_ == 0 || next_ == line_.size())
            return (next_ == 0 ? line_.front() : line_.back()).y;
        const vec2 from = line_[next_ - 1];
        // safeDivide covers two points with the same x.
        return from.towards(line_[next_], safeDivide(x - from.x, line_[next_].x - from.x)).y;
    }

private:
    AM_PathView line_;
    std::size_t next_ = 0;
};

// Adds a point exactly on each edge, and keeps only those strictly between, so that an edge is not
// doubled. The whole line must run from left to right and must not be the output itself, which is
// overwritten first.
void cutToPlot(AM_PathView whole, const Plot& plot, AM_Path& line) {
    LineMarcher marcher(whole);
    line.assign(1, {plot.left(), marcher.heightAt(plot.left())});
    std::ranges::copy_if(whole, std::back_inserter(line), [&](vec2 point) {
        return point.x > plot.left() && point.x < plot.right();
    });
    line.push_back({plot.right(), marcher.heightAt(plot.right())});
}

}  // namespace

void Shapes::loadShapeFrames(Family family, AM_Graphic* graphic) {
    // Cleared first, so a graphic without usable curves leaves the family empty and makeSpline
    // refuses it.
    frames_[family].clear();
    std::vector<UnoSpline::Array> curves = readFrameCurves(graphic, family);
    if (curves.empty())
        return;
    // Must happen before the skirt is measured, since it changes the curve that the skirt reads.
    if (family == bandPass || family == highPass)
        curves.front().Points[1].outHandle = {};
    const Skirt skirt(curves.front());
    for (UnoSpline::Array& curve : curves) {
        // These heights are read before the skirts are attached, because attaching moves the end
        // points.
        const float first = curve.points().front().position.y;
        const float middle = curve.Points[curve.numPoints / 2].position.y;
        const float last = curve.points().back().position.y;
        if (family == bandPass)
            skirt.attachToBandPass(curve);
        else if (family == highPass)
            skirt.attachToHighPass(curve);
        const float rest = family == bandPass ? skirt.apex : family == highPass ? last : first;
        frames_[family].push_back({toSegments(curve), rest, family == shelving ? last : middle});
    }
}

void Shapes::blendFrames(const std::vector<Frame>& frames, float q) {
    // Spreads q from 0 to 100 over the frames: with 5 frames, a q of 60 gives 2.4, so frame 2 goes
    // 0.4 of the way to frame 3. At 100 the index is the last frame, and the next one is capped to
    // it. The list must not be empty, or the size minus 1 would wrap around.
    const float position = static_cast<float>(frames.size() - 1) * unitRange.clamp(q * 0.01f);
    const auto index = static_cast<std::size_t>(position);
    const float share = position - static_cast<float>(index);
    const Frame& from = frames[index];
    const Frame& to = frames[std::min(index + 1, frames.size() - 1)];

    blend_.restLevel = std::lerp(from.restLevel, to.restLevel, share);
    blend_.fullLevel = std::lerp(from.fullLevel, to.fullLevel, share);
    blend_.segments.clear();
    for (std::size_t i = 0; i < std::max(from.segments.size(), to.segments.size()); ++i) {
        const UnoSpline::Segment a = segmentOrEnd(from.segments, i);
        const UnoSpline::Segment b = segmentOrEnd(to.segments, i);
        blend_.segments.push_back(
            {a.start.towards(b.start, share), a.control1.towards(b.control1, share),
             a.control2.towards(b.control2, share), a.end.towards(b.end, share)});
    }
}

bool Shapes::makeSpline(FilterType type, const Band& band, const Plot& plot, float pixelScale,
                        Curve& curve) {
    const TypeRow& row = rowOf(type);
    if (frames_[row.family].empty())
        return false;
    blendFrames(frames_[row.family], band.q);

    const AM_Rect knots = boundsOfKnots(blend_.segments);
    const Stretch stretch =
        row.depth > 0.0f
            ? stretchToDepth(knots, blend_.restLevel, row.depth, band.gain, plot)
            : stretchToGain(knots, blend_.restLevel, blend_.fullLevel, band.gain, plot);
    // Catches flat drawings, which would divide by a width or height of 0 below, and levels that
    // coincide and make the stretch infinite or NaN.
    if (knots.isEmpty() || !vec2{stretch.lowest, stretch.highest}.isFinite())
        return false;

    // The drawing spans twice the top frequency around the band, so it covers the plot for a band
    // at either end. A mirrored type swaps start and end, which draws it from right to left.
    const float reach = row.isMirrored ? -Plot::topFrequency : Plot::topFrequency;
    const float startX = plot.xOf(band.frequency - reach);
    const float endX = plot.xOf(band.frequency + reach);
    const auto place = [&](vec2 point) {
        return vec2{std::lerp(startX, endX, (point.x - knots.x) / knots.width),
                    std::lerp(stretch.lowest, stretch.highest, (point.y - knots.y) / knots.height)};
    };
    flattened_.assign(1, place(blend_.segments.front().start));
    for (const UnoSpline::Segment& segment : blend_.segments)
        flattenSegment(flattened_, segment.mapped(place), pixelScale);
    // Puts a mirrored line back in order from left to right, as cutToPlot needs.
    if (row.isMirrored)
        std::ranges::reverse(flattened_);

    cutToPlot(flattened_, plot, curve.line);
    curve.baseline = plot.yOf(row.depth > 0.0f ? -filterFillDepth : 0.0f);
    curve.isDrawing = true;
    return true;
}

void makeFilterResponse(FilterType type, const Band& band, const Plot& plot, Curve& curve) {
    const TypeRow& row = rowOf(type);
    AM_EQ::Curve response{};
    // The formula adds to the response, which therefore starts zeroed. The gain goes in as pixels
    // at the plot's base size; the plot's scale is applied to the heights below.
    row.formula(response, {band.frequency, Plot::pixelsPerUnit * band.gain,
                           AM_ValueRange{0.0f, 100.0f}.clamp(band.q)});

    curve.baseline = row.depth > 0.0f ? plot.floor() : plot.yOf(0.0f);
    curve.isDrawing = false;
    curve.line.clear();
    for (const vec2 point : response) {
        // The number of points so far is the frequency of the next one, so it must be read before
        // the push: 0, 1, 2 and so on.
        const auto frequency = static_cast<float>(curve.line.size());
        curve.line.push_back({plot.xOf(frequency), curve.baseline + point.y * plot.scale().y});
    }
}

// Adds only the curve's distance from the level: with level 100, a curve at 80 moves a sum point
// from 90 to 70. The points of the sum must run from left to right, as one marcher serves them
// all.
void addToSum(AM_Path& sum, const Curve& curve, float level) {
    LineMarcher marcher(curve.line);
    for (vec2& point : sum)
        point.y += marcher.heightAt(point.x) - level;
}

}  // namespace AM_GenericEQ
