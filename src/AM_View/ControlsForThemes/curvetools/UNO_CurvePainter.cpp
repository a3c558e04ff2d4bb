// The layers of a curve's picture.
#include "AM_View/ControlsForThemes/curvetools/UNO_CurvePainter.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/ControlsForThemes/curvetools/UNO_Grids.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/geometry/AM_RectHelpers.h"
#include "AM_View/geometry/AM_SplineArray.h"

namespace {

// The part of a segment between the area's sides, if there is one.
std::optional<UnoSpline::Segment> findVisiblePart(UnoSpline::Segment segment,
                                                  const UNO_ViewMapping& view) {
    // The segment is in view coordinates and is taken to run from left to right. An end that isn't
    // shown and lies left of the area puts the whole segment outside, as does a hidden start that
    // lies right of the area's left side, since it must then be beyond the right one.
    const bool showsStart = view.showsViewX(segment.start.x);
    const bool showsEnd = view.showsViewX(segment.end.x);
    if ((!showsEnd && segment.end.x < view.area.x) ||
        (!showsStart && segment.start.x > view.area.x))
        return std::nullopt;
    // Cuts at the place where the curve reaches x, so the remaining part keeps its exact form
    // instead of being clipped as a chord.
    const auto splitAt = [&](float x) {
        return splitSegment(segment, static_cast<float>(findTForX(segment, x, -1.0, 0.001)));
    };
    if (!showsStart)
        segment = splitAt(view.area.x).second;
    // The lambda sees the segment as already shortened. With an area from 0 to 300, a segment from
    // -100 to 500 becomes 0 to 500 and then 0 to 300.
    if (!showsEnd)
        segment = splitAt(view.area.right()).first;
    return segment;
}

}  // namespace

// Makes the colour current in the context and tells whether there is one. Without one the former
// colour stays set, so callers must skip their drawing when this returns false, or have made sure
// of the colour before.
bool UNO_CurvePainter::use(const AM_Colour* colour) const {
    if (colour)
        context_.setColourObject(colour);
    return colour != nullptr;
}

void UNO_CurvePainter::drawBackground() const {
    fillWithColour(context_, style_.background, view_.area);
}

void UNO_CurvePainter::shade(const AM_Rect& rect) const {
    // White with an alpha of 32 out of 255, so what lies beneath stays visible.
    constexpr uint32_t veil = 0xFFFFFF20;
    if (rect.isEmpty())
        return;
    context_.setColourRGBA(veil);
    // Both corners are mapped and the rectangle is built anew from them, because toView maps
    // places and not sizes.
    context_.fillRect(makeRectFromPoints(view_.toView(rect.position()),
                                         view_.toView(rect.position() + rect.size())));
}

// ---- The grid ----

void UNO_CurvePainter::drawGrid(const Abstract_UNO_Grid& grid) const {
    // This colour switches the whole grid: without it there are no bands, labels or major lines
    // either.
    if (!style_.grid)
        return;
    // Half a unit more on both sides, so that the bands also cover the outer half of a line one
    // unit wide that stands on the area's edge.
    const AM_Rect wide = view_.area.inset(-0.5f, 0.0f);
    for (const AM_Rect& band :
         {AM_Rect{wide.x, wide.y - style_.gridBandTop, wide.width, style_.gridBandTop},
          AM_Rect{wide.x, wide.bottom(), wide.width, style_.gridBandBottom}}) {
        if (!band.isEmpty())
            fillWithColour(context_, style_.gridBand, band);
    }
    drawVerticalLines(grid);
    // Set again, since the vertical lines may have left the colour of a label or a major line in
    // the context.
    use(style_.grid);
    for (int line = 0; line < grid.numHorizontalLines(); ++line) {
        const float y = view_.toView({0.0f, grid.horizontalLinePos(line)}).y;
        context_.drawLine({view_.area.x, y}, {view_.area.right(), y}, 1.0f);
    }
}

// Minor lines are left out where they crowd, and a line gets its label when there is room behind.
void UNO_CurvePainter::drawVerticalLines(const Abstract_UNO_Grid& grid) const {
    constexpr float crowdedDistance = 5.0f;
    constexpr float labelDistance = 30.0f;
    constexpr vec2 labelSize{50.0f, 12.0f};
    const float top = view_.area.y + std::min(style_.gridLineOverflow, 0.0f);
    const float bottom = view_.area.bottom() + std::max(style_.gridLineOverflow, 0.0f);
    const auto viewXOf = [&](int line) { return view_.toViewX(grid.verticalLinePos(line)); };
    const auto alignment =
        style_.gridLabelAlignment == 1 ? AM_TextAlignment::centre : AM_TextAlignment::left;
    context_.setFont(nullptr);
    context_.setFontSize(style_.gridLabelSize);

    // Once set, this holds until a line is drawn. With a major line at 0, minor ones at 3 and 20
    // and a major one at 40, the line at 3 is too close, the one at 20 is left out as well, and
    // the one at 40 is drawn and clears it.
    bool isCrowded = false;
    int unlabelled = -1;
    for (int line = 0, count = grid.numVerticalLines(curve_.getWidth()); line < count; ++line) {
        const float x = viewXOf(line);
        isCrowded |= line > 0 && x - viewXOf(line - 1) < crowdedDistance;
        // The distance counts to any later line, even one that won't be drawn. The colour is asked
        // for last, so that it is set just when a label follows.
        if (unlabelled >= 0 && x - viewXOf(unlabelled) > labelDistance && use(style_.gridLabel)) {
            const vec2 corner = vec2{viewXOf(unlabelled), top} + style_.gridLabelOffset;
            // The exchange clears the waiting line, so it is labelled once.
            context_.drawText(grid.verticalLineLabel(std::exchange(unlabelled, -1)),
                              {corner.x, corner.y, labelSize.x, labelSize.y}, alignment);
        }
        const bool isMajor = grid.isMajorVerticalLine(line);
        // Lines outside the view leave isCrowded as it is, so crowding that begins there carries
        // on into the view.
        if (!view_.showsViewX(x) || (isCrowded && !isMajor))
            continue;
        isCrowded = false;
        use(isMajor && style_.majorGrid ? style_.majorGrid : style_.grid);
        context_.drawLine({x, top}, {x, bottom}, 1.0f);
        unlabelled = line;
    }
}

// ---- The loop ----

void UNO_CurvePainter::drawLoopRegion() const {
    if (!isLoopCurve(curve_))
        return;
    const bool isStartHeld = curve_.flags & UnoSpline::loopStartHeld;
    const bool isEndHeld = curve_.flags & UnoSpline::loopEndHeld;
    // The ends stay unlimited here, because the markers must vanish when their own place is out of
    // view, while the band is cut to the area. A loop from 50 to 400 over an area from 100 to 300
    // shows a band from 100 to 300 and no markers.
    const float start = view_.toViewX(curve_.loopStart);
    const float end = view_.toViewX(curve_.loopEnd);
    const float bottom = view_.area.y - view_.strip.offset;
    const AM_Rect band =
        AM_Rect::fromEdges(std::max(start, view_.area.x), bottom - view_.strip.size,
                           std::min(end, view_.area.right()), bottom);
    // The band belongs to the look with two marker graphics. Without them the markers are plain
    // boxes, and no band joins them.
    if (style_.startMarker && style_.endMarker && !band.isEmpty()) {
        const bool isActive = (isStartHeld || isEndHeld) && style_.activeRegion;
        fillWithColour(context_, isActive ? style_.activeRegion : style_.regionBand, band);
    }
    // The spreads have opposite signs, so the start marker moves left and the end marker right,
    // and the two stay apart in a short loop.
    drawRegionMarker(start, -view_.strip.handleSpread, isStartHeld, style_.startMarker);
    drawRegionMarker(end, view_.strip.handleSpread, isEndHeld, style_.endMarker);
}

void UNO_CurvePainter::drawRegionMarker(float x, float spread, bool isHeld,
                                        AM_Graphic* graphic) const {
    if (!view_.showsViewX(x))
        return;
    if (use(style_.regionLine))
        context_.drawLine({x, view_.area.y}, {x, view_.area.bottom()}, 1.0f);
    const UNO_RegionStrip& strip = view_.strip;
    // With a width of 10 and a spread of 4, a loop from 100 to 200 has its start marker from 91 to
    // 101 and its end marker from 199 to 209.
    const AM_Rect marker{x - strip.handleWidth / 2 + spread,
                         view_.area.y - strip.offset - strip.size, strip.handleWidth, strip.size};
    if (graphic)
        drawGraphicSlot(context_, graphic, marker);
    else if (!marker.isEmpty())
        fillWithColour(context_,
                       isHeld && style_.activeRegion ? style_.activeRegion : style_.regionBand,
                       marker);
}

// ---- The line ----

const AM_Colour* UNO_CurvePainter::getSegmentColour(int index, const UNO_Target& hovered) const {
    // Without shown selection the hovered segment isn't emphasised either. Otherwise hovering wins
    // over selection, and a segment counts as selected when both its ends are. The index must be
    // that of a segment, because the point behind it is read.
    if (!style_.showsSelection)
        return style_.line;
    if (hovered.is(UNO_Part::segment, index))
        return style_.highlightedLine;
    return isSelected(curve_, index) && isSelected(curve_, index + 1) ? style_.selectedLine
                                                                      : style_.line;
}

// Neighbouring segments of one colour are one stroke.
void UNO_CurvePainter::drawCurve(const UNO_Target& hovered) const {
    // The buffer belongs to the context and must be empty here. Nothing else may use it until the
    // loop ends; the last segment always reaches the clear below, which leaves it empty again.
    AM_Path& stroke = context_.getPointBuffer();
    for (int i = 0; i + 1 < curve_.numPoints; ++i) {
        if (const auto part = findVisiblePart(view_.segmentToScreen(i), view_))
            flattenSegment(stroke, *part, context_.getScale());
        const AM_Colour* colour = getSegmentColour(i, hovered);
        // Colours are compared as pointers. With segments coloured A, A, B, B, this goes on after
        // the first and third, and strokes follow the second and fourth.
        if (i + 2 < curve_.numPoints && getSegmentColour(i + 1, hovered) == colour)
            continue;
        // A run that is out of view has left no points, and one without a colour isn't stroked,
        // but both still reach the clear, or their points would join the next stroke.
        if (stroke.size() > 1 && use(colour))
            context_.strokePath(stroke, style_.lineWidth, false);
        stroke.clear();
    }
}

// ---- Points ----

void UNO_CurvePainter::drawPoints(const UNO_Target& hovered) const {
    for (int i = 0; i < curve_.numPoints; ++i) {
        const vec2 centre = view_.toView(curve_.Points[i].position);
        if (!view_.showsViewX(centre.x))
            continue;
        // Handles come before the dot, so that the dot covers the ends of their lines.
        if (style_.showsHandles && isSelected(curve_, i) && use(style_.handle)) {
            // The handle before a point is the second control point of the previous segment, and
            // the one behind it is the first of its own. The curve's first point lacks the former
            // and its last point the latter.
            if (i > 0)
                drawHandle(centre, view_.segmentToScreen(i - 1).control2,
                           hovered.is(UNO_Part::inHandle, i));
            if (i + 1 < curve_.numPoints)
                drawHandle(centre, view_.segmentToScreen(i).control1,
                           hovered.is(UNO_Part::outHandle, i));
        }
        const bool isMarked = style_.showsSelection && isSelected(curve_, i);
        // A selected point falls back to the ordinary colour when it has none of its own. This
        // also replaces the handle's colour, and the ring below uses what is set here.
        if (!(isMarked && use(style_.selectedPoint)) && !use(style_.point))
            continue;
        drawDot(curve_.Points[i]);
        if (hovered.is(UNO_Part::point, i))
            drawHoverRing(centre);
    }
}

void UNO_CurvePainter::drawHandle(vec2 point, vec2 handle, bool isHovered) const {
    // A handle that lies on its point has no line to show, and its circle would only clutter the
    // dot.
    if (handle == point)
        return;
    context_.drawLine(point, handle, style_.lineWidth / 2);
    if (isHovered)
        context_.fillCircle(handle, style_.dotRadius + 1.0f);
    else
        context_.strokeCircle(handle, style_.dotRadius, 1.0f);
}

// A loop's marker is a kite that points into the loop.
void UNO_CurvePainter::drawDot(const UnoSpline::Point& point) const {
    constexpr float kiteScale = 1.4f;
    const vec2 centre = view_.toView(point.position);
    const bool isStart = point.has(UnoSpline::Point::loopStart);
    const bool isEnd = point.has(UnoSpline::Point::loopEnd);
    if (!isStart && !isEnd)
        return context_.fillCircle(centre, style_.dotRadius);
    const float radius = kiteScale * style_.dotRadius;
    // Stretches one side and shortens the other. With a dot radius of 5 the radius is 7, and a
    // start marker reaches 3.5 to the left and 14 to the right; an end marker is its mirror image.
    // A point that is both gets an even diamond.
    const float toRight = isStart == isEnd ? 1.0f : isStart ? 2.0f : 0.5f;
    const vec2 kite[] = {centre - vec2{radius / toRight, 0.0f}, centre + vec2{0.0f, radius},
                         centre + vec2{radius * toRight, 0.0f}, centre - vec2{0.0f, radius}};
    context_.fillPath(kite);
}

void UNO_CurvePainter::drawHoverRing(vec2 centre) const {
    // A dot radius of 4 gives a ring of radius 8 and width 2, which leaves a gap around the dot.
    context_.strokeCircle(centre, 2 * style_.dotRadius, style_.dotRadius / 2);
}

void UNO_CurvePainter::drawMorphVectors(const UNO_Target& hovered) const {
    for (int i = 0; i < curve_.numPoints; ++i) {
        const UnoSpline::Point& point = curve_.Points[i];
        if (!point.has(UnoSpline::Point::hasMorphTarget))
            continue;
        const vec2 end = view_.toView(point.morphTarget);
        // The line and the dot at its end depend on separate colours, so either can appear without
        // the other.
        if (use(style_.morphLine))
            context_.drawLine(view_.toView(point.position), end, 1.0f);
        if (!use(style_.selectedPoint))
            continue;
        context_.fillCircle(end, style_.dotRadius);
        if (hovered.is(UNO_Part::morphVector, i))
            drawHoverRing(end);
    }
}
