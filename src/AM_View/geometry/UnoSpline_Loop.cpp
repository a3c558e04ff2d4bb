// Keeping the loop's places and markers together.
#include "AM_View/geometry/UnoSpline_Loop.h"

#include "AM_View/geometry/UnoSpline_Selection.h"

namespace UnoSpline {
namespace {

// With -1 no point has it.
void moveLoopMarker(Array& curve, Point::Flag marker, int index) {
    // Going through all the points clears the marker elsewhere, so at most one point carries it
    // afterwards.
    for (int i = 0; i < curve.numPoints; ++i)
        curve.Points[i].set(marker, i == index);
}

int findLastPointAt(const Array& curve, float x) {
    const PointRun at = findPointsAt(curve, x);
    // A place without a point comes back as an empty run, whose last index lies before its first.
    return at.last < at.first ? -1 : at.last;
}

void placeLoopEnd(Array& curve, Point::Flag marker, float x) {
    (marker == Point::loopStart ? curve.loopStart : curve.loopEnd) = x;
    // The place itself is kept even where no point lies; the marker is then taken off the curve.
    moveLoopMarker(curve, marker, findLastPointAt(curve, x));
}

}  // namespace

int findLoopMarker(const Array& curve, Point::Flag marker) {
    const PointRun range = getRange(curve);
    for (int i = range.last; i >= range.first; --i) {
        if (curve.Points[i].has(marker))
            return i;
    }
    return -1;
}

void setLoopStartPoint(Array& curve, int index) {
    if (!isPoint(curve, index))
        return;
    moveLoopMarker(curve, Point::loopStart, index);
    // An end on the same point may stay, as a loop without length is allowed here.
    if (const int end = findLoopMarker(curve, Point::loopEnd); end >= 0 && end < index)
        moveLoopMarker(curve, Point::loopEnd, index);
    normalizeLoopMarkers(curve);
}

void setLoopEndPoint(Array& curve, int index) {
    if (!isPoint(curve, index))
        return;
    moveLoopMarker(curve, Point::loopEnd, index);
    // A missing start marker gives -1, which is greater than no valid index, so nothing is moved
    // then.
    if (findLoopMarker(curve, Point::loopStart) > index)
        moveLoopMarker(curve, Point::loopStart, index);
    normalizeLoopMarkers(curve);
}

void setLoopStart(Array& curve, float x) {
    placeLoopEnd(curve, Point::loopStart, x);
    // With the end at 0.5, a start set to 0.8 takes the end to 0.8 too.
    if (curve.loopEnd < x)
        placeLoopEnd(curve, Point::loopEnd, x);
}

void setLoopEnd(Array& curve, float x) {
    placeLoopEnd(curve, Point::loopEnd, x);
    if (curve.loopStart > x)
        placeLoopEnd(curve, Point::loopStart, x);
}

void normalizeLoopMarkers(Array& curve) {
    int start = findLoopMarker(curve, Point::loopStart);
    int end = findLoopMarker(curve, Point::loopEnd);
    const auto xOf = [&](int index) { return curve.Points[index].position.x; };
    // A place without a marker is compared by its x. With loopStart at 0.7 and the end's point at
    // 0.6, the start joins that point and loopStart becomes 0.6.
    if (start < 0 && end >= 0 && curve.loopStart >= xOf(end))
        start = end;
    else if (end < 0 && start >= 0 && xOf(start) >= curve.loopEnd)
        end = start;
    else if (start >= 0 && end >= 0 && xOf(start) > xOf(end))
        std::swap(start, end);

    // A side that still has no marker keeps its place as it was.
    if (start >= 0) {
        moveLoopMarker(curve, Point::loopStart, start);
        curve.loopStart = xOf(start);
    }
    if (end >= 0) {
        moveLoopMarker(curve, Point::loopEnd, end);
        curve.loopEnd = xOf(end);
    }
}

}  // namespace UnoSpline
