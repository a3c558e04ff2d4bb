// What a press on the multistage editor starts, and what each kind of drag does.
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_MultiStage.h"
#include "Platform/AM_Input.h"

namespace {

// By the boxes between points of the curve, a fifth of it apart: first from its start, then from a
// tenth on.
bool isOnCurve(const UnoSpline::Segment& curve, vec2 point) {
    constexpr float leastHeight = 5.0f;
    constexpr int numTenths = 10;
    const auto at = [&](int tenth) {
        return UnoSpline::cubicPointAt(curve, static_cast<float>(tenth) / numTenths);
    };
    // Nine boxes overlap: from 0 to 2 tenths, from 1 to 3, and so on up to 8 to 10.
    for (int tenth = 0; tenth + 2 <= numTenths; ++tenth) {
        const vec2 from = at(tenth);
        const vec2 to = at(tenth + 2);
        const AM_Rect box =
            AM_Rect::fromEdges(from.x, std::min(from.y, to.y), to.x, std::max(from.y, to.y));
        // A level stretch gives a box with hardly any height, which nobody could hit. Boxes lower
        // than 5 pixels therefore gain 2.5 above and below.
        if (box.inset(0.0f, box.height < leastHeight ? -leastHeight / 2 : 0.0f).contains(point))
            return true;
    }
    return false;
}

}  // namespace

// ---- Hit tests ----

std::optional<int> AM_View_MultiStage::findPointAt(vec2 point) const {
    // A segment lies between two points, so there is one point more than there are segments.
    return findNearestDot(point, envelope().numSegments + 1,
                          [this](int index) { return dotPosition(index); });
}

// The segment is chosen by its units, but the nearness to its curve is measured in pixels. The
// curve is therefore mapped to the screen before isOnCurve sees it.
std::optional<int> AM_View_MultiStage::findSegmentAt(vec2 point) const {
    const float unit = fromScreen(point).x;
    const auto place = [this](vec2 position) { return toScreen(position); };
    for (int segment = 0; segment < envelope().numSegments; ++segment) {
        const UnoSpline::Segment curve = envelope().segment(segment);
        // The range is half open: a unit on the border of two segments belongs to the right one,
        // and a segment without length is never found.
        if (curve.start.x <= unit && unit < curve.end.x && isOnCurve(curve.mapped(place), point))
            return segment;
    }
    return std::nullopt;
}

// The markers are sought only in the top 10 pixels, the start 3 pixels left of its point and the
// end 3 pixels right of its own, each with a reach of 8.
AM_View_MultiStage::Gesture AM_View_MultiStage::findLoopMarkerAt(vec2 point) const {
    constexpr float markerHeight = 10.0f;
    constexpr float outwards = 3.0f;
    constexpr float reach = 8.0f;
    if (point.y >= getBounds().y + markerHeight)
        return Gesture::none;
    const float start = dotPosition(envelope().loopStart).x;
    const float end = dotPosition(envelope().loopEnd).x;
    if (std::abs(start - outwards - point.x) < reach) {
        // With both on one point at x = 100, the start would take everything between 89 and 105. A
        // press at 102 means the end instead, so that a loop without length can be opened either
        // way.
        const bool meansEnd = envelope().loopStart == envelope().loopEnd && start < point.x;
        return meansEnd ? Gesture::loopEnd : Gesture::loopStart;
    }
    return std::abs(end + outwards - point.x) < reach ? Gesture::loopEnd : Gesture::none;
}

// ---- Presses ----

bool AM_View_MultiStage::mouseDown(vec2 point, unsigned modifiers) {
    // Nothing of an earlier drag may survive, as the drag functions read their state from here.
    // The answer is true exactly when a gesture has been begun: icons, menus and inserted points
    // leave none.
    drag_ = {.anchor = point};
    invalidate();
    if (pressIcon(point))
        return false;
    // Loop markers go before points, so where both are in reach the marker is taken.
    drag_.gesture = findLoopMarkerAt(point);
    if (drag_.gesture != Gesture::none)
        return true;
    const std::optional<int> index = findPointAt(point);
    return index ? pressPoint(*index, point, modifiers) : pressBesidePoints(point, modifiers);
}

bool AM_View_MultiStage::pressIcon(vec2 point) {
    constexpr float stripHeight = 14.0f;
    if (point.y <= getBounds().bottom() - stripHeight)
        return false;
    for (int icon = 0; icon < numDragModes; ++icon) {
        if (!getIconRect(icon).contains(point))
            continue;
        // The number of an icon is the value of its mode, so the icons have to stand in the order
        // of DragMode.
        const auto mode = static_cast<DragMode>(icon);
        // Pressing the icon of the current mode sends nothing, yet the press still counts as used.
        if (std::exchange(settings_.dragMode, mode) != mode)
            sendSettings();
        return true;
    }
    return false;
}

// The order decides here: alt inserts a point wherever the press falls, then a curve is bent, and
// only away from the curves does the secondary button open the menu. What remains zooms.
bool AM_View_MultiStage::pressBesidePoints(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::alt) {
        if (envelope().insertPoint(fromScreen(point)))
            sendEnvelope();
        return false;
    }
    if (const std::optional<int> segment = findSegmentAt(point)) {
        beginBend(*segment);
        return true;
    }
    if (modifiers & AM_Modifier::secondary) {
        showEnvelopeMenu(point);
        return false;
    }
    drag_.gesture = Gesture::zoom;
    return true;
}

bool AM_View_MultiStage::pressPoint(int index, vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary) {
        showPointMenu(index, point);
        return false;
    }
    if (modifiers & AM_Modifier::alt) {
        // An envelope keeps at least one segment, so its last two points stay.
        if (envelope().numSegments < 2)
            return false;
        envelope().removePoint(index);
        sendEnvelope();
        // The drag goes on erasing the points that the pointer comes upon.
        drag_.gesture = Gesture::erase;
        return true;
    }
    const bool isSwapped = modifiers & AM_Modifier::control;
    // Control swaps painting and moving: in draw mode it moves the point, in the other modes it
    // paints.
    const bool paints = (settings_.dragMode == DragMode::draw) != isSwapped;
    drag_.gesture = paints ? Gesture::paint : Gesture::movePoint;
    drag_.point = index;
    // The distance from the pointer to the dot is kept through the drag; without it the dot would
    // jump to the pointer at the first move.
    drag_.grip = dotPosition(index) - point;
    return true;
}

// The amount that doesn't show starts from 0.
void AM_View_MultiStage::beginBend(int segment) {
    // The amount of smaller size is cleared: an sCurve of 0.2 beside a bend of -0.5 becomes 0. If
    // both are equal in size, the sCurve goes.
    MultiStageEnvelope::Point& shape = envelope().points[segment];
    (std::abs(shape.sCurve) <= std::abs(shape.bend) ? shape.sCurve : shape.bend) = 0.0f;
    drag_.gesture = Gesture::bend;
    drag_.segment = segment;
    drag_.sCurve = shape.sCurve;
    drag_.bend = shape.bend;
}

// ---- Drags ----

void AM_View_MultiStage::mouseDrag(vec2 point) {
    if (std::exchange(drag_.last, point) != point)
        dragTo(point, true);
}

// Each gesture reports whether it altered the envelope, and only then is it sent, provided the
// caller wants that. Zooming changes just the view and so never sends.
void AM_View_MultiStage::dragTo(vec2 point, bool sends) {
    bool hasChanged = false;
    switch (drag_.gesture) {
        case Gesture::none:
            break;
        case Gesture::movePoint:
            hasChanged = dragPoint(point);
            break;
        case Gesture::zoom:
            dragView(point);
            break;
        case Gesture::bend:
            hasChanged = dragBend(point);
            break;
        case Gesture::paint:
            hasChanged = paintValue(point);
            break;
        case Gesture::erase:
            // The answer of removePoint decides whether anything is sent; with no point under the
            // pointer it is asked about index 0.
            hasChanged = envelope().removePoint(findPointAt(point).value_or(0));
            break;
        case Gesture::loopStart:
        case Gesture::loopEnd:
            hasChanged = dragLoopMarker(point);
            break;
    }
    if (hasChanged && sends)
        sendEnvelope();
}

bool AM_View_MultiStage::dragPoint(vec2 point) {
    const bool shiftsFollowers = settings_.dragMode == DragMode::shift;
    const vec2 wanted = fromScreen(point + drag_.grip);
    const vec2 position{envelope().limitUnit(drag_.point, wanted.x, shiftsFollowers),
                        unitRange.clamp(wanted.y)};
    // The comparison is made before snapping, so a move within one snap step still counts as a
    // change.
    if (position == envelope().position(drag_.point))
        return false;
    // The view follows a point dragged out of it: with a range of 4 and an offset of 0, a point at
    // unit 5 moves the offset to 1. Only shown_ changes; dragView goes on from requested_.
    shown_.offset = std::clamp(shown_.offset, position.x - shown_.range, position.x);
    // The key is read at each move, so snapping can be suspended in the middle of a drag.
    const bool snaps = !(getMouseModifiers() & AM_Modifier::shift);
    envelope().movePoint(drag_.point, snaps ? settings_.snap(position) : position, shiftsFollowers);
    return true;
}

// Upwards widens the range about the unit under the pointer; sideways pans.
void AM_View_MultiStage::dragView(vec2 point) {
    constexpr float pixelsPerStep = 4.0f;
    constexpr float unitsPerStep = 0.25f;
    constexpr float widest = MultiStageEnvelope::maximumUnits;
    const AM_Rect graph = getGraphRect();
    const vec2 way = drag_.anchor - point;

    // Every 4 whole pixels make a step of a quarter unit: 10 pixels upwards are 2 steps and widen
    // the range by 0.5.
    const float range = std::clamp(
        requested_.range + std::trunc(way.y / pixelsPerStep) * unitsPerStep, 1.0f, widest);
    // The anchor waits until the range has changed, so that slow movements of less than 4 pixels
    // add up to a step.
    if (range != requested_.range)
        drag_.anchor.y = point.y;
    drag_.anchor.x = point.x;

    // The first term holds the unit under the pointer, the second pans. In a graph 400 wide, with
    // the pointer 100 from its left and the range going from 4 to 5, the offset falls by 0.25; an
    // offset of 2 becomes 1.75, and unit 3 stays where it was.
    const float shift = (graph.x - point.x) * (range - requested_.range) + range * way.x;
    // The offset ends at widest - range, so the right edge of the view never passes the maximum. A
    // graph without width is left to safeDivide.
    requested_ = {range, std::clamp(requested_.offset + safeDivide(shift, graph.width), 0.0f,
                                    widest - range)};
    alignView();
}

bool AM_View_MultiStage::dragBend(vec2 point) {
    constexpr float amountPerPixel = 0.01f;
    // The anchor moves along, so this is the way since the last call, positive upwards and to the
    // left.
    const vec2 way = std::exchange(drag_.anchor, point) - point;
    if (way.y == 0.0f)
        return false;
    drag_.sCurve += way.x * amountPerPixel;
    drag_.bend += way.y * amountPerPixel;
    // Tells mouseUp that this was more than a click; otherwise it would straighten the curve
    // again.
    drag_.hasBent = true;
    // Only the written amounts are limited, while drag_ keeps the full sums. Pulled to 1.2, the
    // curve stays at 1.0 until the pointer has come back 20 pixels.
    shapeSegments(std::clamp(drag_.sCurve, -1.0f, 1.0f), std::clamp(drag_.bend, -1.0f, 1.0f));
    return true;
}

// Control extends the change to all segments, for a bend as well as for the click that
// straightens.
void AM_View_MultiStage::shapeSegments(float sCurve, float bend) {
    const bool shapesAll = getMouseModifiers() & AM_Modifier::control;
    for (int segment = 0; segment < envelope().numSegments; ++segment) {
        if (shapesAll || segment == drag_.segment) {
            envelope().points[segment].sCurve = sCurve;
            envelope().points[segment].bend = bend;
        }
    }
}

bool AM_View_MultiStage::paintValue(vec2 point) {
    constexpr float reach = 6.0f;
    const float value = unitRange.clamp(fromScreen(point).y);
    // The search runs from the right, so of several points within 6 pixels of the pointer the
    // rightmost takes the value. Their units stay as they are.
    for (int index = envelope().numSegments; index >= 0; --index) {
        if (std::abs(dotPosition(index).x - point.x) <= reach)
            return std::exchange(envelope().points[index].y, value) != value;
    }
    return false;
}

bool AM_View_MultiStage::dragLoopMarker(vec2 point) {
    // The direction is taken from the last position of the pointer; no sideways movement counts as
    // rightwards.
    const bool rightwards = point.x >= std::exchange(drag_.anchor, point).x;
    // Both indices are compared, so a movement that leaves the loop as it was sends nothing.
    const std::pair before(envelope().loopStart, envelope().loopEnd);
    if (drag_.gesture == Gesture::loopStart)
        envelope().dragLoopStart(fromScreen(point).x, rightwards);
    else
        envelope().dragLoopEnd(fromScreen(point).x, rightwards);
    return before != std::pair(envelope().loopStart, envelope().loopEnd);
}

// ---- Releases ----

// A mere click on a curve straightens it.
void AM_View_MultiStage::mouseUp(vec2) {
    // This has to come before cancelTracking, which clears the gesture, the segment and hasBent.
    // The straightened curve is sent by the last line.
    if (drag_.gesture == Gesture::bend && !drag_.hasBent)
        shapeSegments(0.0f, 0.0f);
    cancelTracking();
    sendEnvelope();
}

void AM_View_MultiStage::cancelTracking() {
    drag_ = {};
    invalidate();
}

void AM_View_MultiStage::mouseDoubleClick(vec2, unsigned) {
    constexpr float narrowestFit = 4.0f;
    // Shows the envelope from its start in whole units, but never fewer than 4: a length of 5.3
    // gives a range of 6, one of 2.2 gives 4.
    requested_ = {std::max(std::ceil(envelope().length()), narrowestFit), 0.0f};
    alignView();
}
