// Selecting, moving and deleting the points of a curve that is sorted by x.
#pragma once

#include "AM_View/geometry/UnoSpline.h"

namespace UnoSpline {

// The curve editor's bits in Array::flags, while an end of the loop is dragged.
inline constexpr uint32_t loopStartHeld = 0x10;
inline constexpr uint32_t loopEndHeld = 0x20;

inline constexpr float maximumLoopCurveWidth = 128.0f;

// An envelope: it has a loop region, and its length may change.
inline bool isLoopCurve(const Array& curve) {
    return (curve.flags & Array::endAtZero) != 0;
}
// The first and the last point count as one.
inline bool isWrapped(const Array& curve) {
    return (curve.flags & (Array::startAtEndLevel | Array::endAtStartLevel)) != 0;
}
inline float firstX(const Array& curve) {
    return curve.Points[0].position.x;
}
inline float lastX(const Array& curve) {
    return curve.Points[std::max(curve.numPoints - 1, 0)].position.x;
}
inline bool isPoint(const Array& curve, int index) {
    return index >= 0 && index < curve.numPoints;
}
// False where there is no such point.
inline bool isSelected(const Array& curve, int index) {
    return isPoint(curve, index) && curve.Points[index].has(Point::selected);
}
inline Segment segmentAt(const Array& curve, int index) {
    return segmentFromPoints(curve.Points[index], curve.Points[index + 1]);
}
// Unlike std::clamp, defined for crossed bounds: the lower one wins.
constexpr float limited(float value, float lowest, float highest) {
    return std::max(lowest, std::min(value, highest));
}

// Whether the tools can work on it: it has a width, and its numbers are finite and of a sane size.
bool isEditable(const Array& curve);
// After an edit: sorts, keeps the levels within 0..1 and sanitizes. When that leaves no editable
// curve it becomes `before` again, and the answer is false.
bool settleEdit(Array& curve, const Array& before);
// Whether they sound or morph differently; the selection doesn't count.
bool differsFrom(const Array& curve, const Array& other);

// Point numbers, both included.
struct PointRun {
    int first = 0;
    int last = -1;
};
// The points that range operations treat.
PointRun getRange(const Array& curve);
std::span<Point> pointsOf(Array& curve, PointRun run);
std::span<const Point> pointsOf(const Array& curve, PointRun run);
inline std::span<Point> pointsInRange(Array& curve) {
    return pointsOf(curve, getRange(curve));
}
// A plain curve of these points.
Array copyPoints(const Array& curve, PointRun run);
// The points exactly at x; an empty run when there is none.
PointRun findPointsAt(const Array& curve, float x);

// The predicate gets the points' numbers, from left to right.
template <typename Predicate>
int removePointsIf(Array& curve, Predicate&& isUnwanted) {
    std::array<bool, Array::maximumPoints> isMarked{};
    for (int i = 0; i < curve.numPoints; ++i)
        isMarked[i] = isUnwanted(i);
    int numKept = 0;
    for (int i = 0; i < curve.numPoints; ++i) {
        if (!isMarked[i])
            curve.Points[numKept++] = curve.Points[i];
    }
    const int numRemoved = std::exchange(curve.numPoints, numKept) - numKept;
    curve.sortPoints();
    return numRemoved;
}

// Also its twin at the other end of a wrapped curve.
void setSelected(Array& curve, int index, bool isOn);
void selectAll(Array& curve, bool isOn = true);
int countSelected(const Array& curve);
// From the first to the last selected point of the range; empty without one.
PointRun getSelectedSpan(const Array& curve);
// The runs of at least two selected points. Empty when the whole curve is meant: nothing or all.
std::vector<PointRun> getSelectedRuns(const Array& curve);
// The level where the curve is selected; 0 without any selection.
std::optional<float> getSelectedValueAt(const Array& curve, float x);

// While it lives, a selection of fewer points than `minimum` becomes one of all.
class SelectionOrAll {
public:
    SelectionOrAll(Array& curve, int minimum);
    SelectionOrAll(const SelectionOrAll&) = delete;
    ~SelectionOrAll();

private:
    Array& curve_;
    bool hasSelectedAll_;
};

enum class SelectionStep { moveLeft, moveRight, growLeft, growRight, similar };
void stepSelection(Array& curve, SelectionStep step);

enum class MoveMode {
    keepOrder,  // stops at unselected neighbours
    keepShape,  // stops at the curve's edges
    squish,     // each point stops for itself
    envelope,   // all later points move along
};
void moveSelection(Array& curve, vec2 offset, MoveMode mode);

}  // namespace UnoSpline
