// Curves of cubic segments that share one fixed pool.
#pragma once

#include "AM_View/geometry/UnoSpline_Segment.h"

#include <array>

// y lies within 0..1. A segment starts where the one before it ends.
struct SplineWaveSegment : UnoSpline::Segment {
    enum class Shape : uint8_t { straight, singleHandle, free };

    // Keeps all four points within 0..1 in y, and puts the handles where the shape wants them.
    void reshape();
    // Shifts the whole segment to the point's x; the start and its handle go to its y.
    void setStartPoint(vec2 point);

    Shape shape = Shape::straight;
    bool isEndOfCurve = false;
    bool isStartSelected = false;
    bool isEndSelected = false;
};

// Point 0 of a curve is the start of its first segment, point i the end of segment i - 1.
class SplineContainer {
public:
    static constexpr int maxSegments = 1024;

    // Empty, and a trace line, when there is no such curve.
    std::span<SplineWaveSegment> getCurve(int curve);
    float getCurveLength(int curve);

    // A new curve 0 of one segment; the others keep their order behind it.
    void insertCurve(SplineWaveSegment segment);
    // A new second segment of curve 0.
    void insertSegments(SplineWaveSegment segment);
    // Joins the two segments at the point. An end goes only with a segment that has no width.
    bool removePoint(int curve, int point);

    bool isPointSelected(int curve, int point);
    void selectPoint(int curve, int point, bool isSelected);
    void clearSelection();
    // The ends move only up and down. Other points pass their neighbours, and go when they leave
    // the curve.
    void moveSelection(int curve, vec2 distance);

private:
    bool insertAt(const SplineWaveSegment* place, const SplineWaveSegment& segment);
    void erase(const SplineWaveSegment* segment);
    // Moves each segment to the end of the one before it, and each curve to x = 0.
    void relink();
    // False when the point has gone.
    bool moveInnerPoint(int curve, int point, vec2 distance);
    // Answers the new point.
    int splitAtX(int curve, float x);

    std::array<SplineWaveSegment, maxSegments> segments_{};
    int segmentsUsed_ = 0;
};
