// Lines, rectangles, circles, ring sectors and curves, each built as a path.
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/geometry/AM_PathThinning.h"
#include "AM_View/geometry/AM_RectHelpers.h"
#include "AM_View/geometry/AM_SplineArray.h"

namespace {

// Works out one quarter and turns each arm by right angles for the other three. With 10 points per
// quarter, arm 3 fills indices 3, 13, 23 and 33, so the path runs once around in order. Earlier
// contents of the path are overwritten.
void makeCircle(AM_Path& path, vec2 centre, float radius, float scale) {
    constexpr int mostPointsPerQuarter = 64;
    // Points follow the size on the device: radius 10 at scale 2 gives 20 per quarter, 80 in all.
    // At least one per quarter keeps the division below valid.
    const int count = std::clamp(AM_PixelRect::truncate(radius * scale), 1, mostPointsPerQuarter);
    path.resize(4 * static_cast<std::size_t>(count));
    for (int i = 0; i < count; ++i) {
        vec2 arm = unitVector(90.0f * static_cast<float>(i) / static_cast<float>(count)) * radius;
        for (int quarter = 0; quarter < 4; ++quarter) {
            path[static_cast<std::size_t>(quarter * count + i)] = centre + arm;
            arm = normalOf(arm);
        }
    }
}

void appendDialArc(AM_Path& path, vec2 centre, float radius, float fromDegrees, float toDegrees) {
    constexpr float pointsPerUnit = 2.6f;
    constexpr int fewestPoints = 8;
    constexpr int mostPoints = 512;
    const float length = radius * degreesToRadians(std::abs(toDegrees - fromDegrees));
    // Radius 100 over 90 degrees is about 157 long and gets 408 points. The lower limit also keeps
    // count - 1 above zero.
    const int count =
        std::clamp(AM_PixelRect::truncate(length * pointsPerUnit), fewestPoints, mostPoints);
    // Both ends are included, hence count - 1 steps. When toDegrees is the smaller angle the step
    // is negative and the arc runs backwards, which fillRingSector relies on.
    const vec2 step = unitVector((toDegrees - fromDegrees) / static_cast<float>(count - 1));
    vec2 arm = dialVector(fromDegrees) * radius;
    for (int i = 0; i < count; ++i) {
        path.push_back(centre + arm);
        arm = turnedBy(arm, step);
    }
}

}  // namespace

void AM_Context::drawLine(vec2 from, vec2 to, float width) {
    constexpr float shortestLine = 0.2f;
    if ((to - from).length() >= shortestLine) {
        const vec2 ends[] = {from, to};
        strokePath(ends, width, false);
    }
}

void AM_Context::fillRect(const AM_Rect& rect) {
    constexpr float narrowest = 0.1f;
    constexpr float lowest = 0.01f;
    // The limits apply to the rectangle before it is converted to device units, and they reject
    // negative sizes too.
    if (rect.width > narrowest && rect.height >= lowest && !isPaintInvisible()) {
        devicePath_.clear();
        appendRectCorners(devicePath_, toDevice(rect));
        rasterizeDevicePath(nullptr);
    }
}

void AM_Context::frameRect(const AM_Rect& rect, float width) {
    if (rect.width < width || rect.height < width) {
        // The border would leave no hole, so its outer edge is filled instead: a 2 by 10 rectangle
        // with width 4 becomes a solid 6 by 14.
        return fillRect(rect.inset(-0.5f * width));
    }
    shapePath_.clear();
    appendRectCorners(shapePath_, rect);
    strokePath(shapePath_, width, true);
}

void AM_Context::fillCircle(vec2 centre, float radius) {
    // The shape methods share shapePath_ as working space, so its contents last only until the
    // next shape.
    makeCircle(shapePath_, centre, radius, scale_);
    fillPolygon(shapePath_);
}

void AM_Context::strokeCircle(vec2 centre, float radius, float width) {
    makeCircle(shapePath_, centre, radius, scale_);
    strokePath(shapePath_, width, true);
}

void AM_Context::fillRingSector(vec2 centre, float innerRadius, float outerRadius,
                                float startDegrees, float endDegrees) {
    constexpr float smallestHole = 0.01f;
    constexpr float nearlyFullTurn = 359.6f;
    // A full disc without a hole is drawn as a circle, which avoids a seam where start and end
    // meet.
    if (innerRadius < smallestHole && std::abs(endDegrees - startDegrees) >= nearlyFullTurn) {
        return fillCircle(centre, outerRadius);
    }
    shapePath_.clear();
    appendDialArc(shapePath_, centre, outerRadius, startDegrees, endDegrees);
    // The inner arc runs back from end to start, so both arcs join into one closed outline. An
    // inner radius of 0 puts all its points on the centre and gives a pie slice.
    appendDialArc(shapePath_, centre, innerRadius, endDegrees, startDegrees);
    fillPolygon(shapePath_);
}

void AM_Context::fillSplineArray(const AM_SplineArray& segments) {
    if (!isPaintInvisible()) {
        // The result goes to outlinePath_ because finishFill uses shapePath_ for its own work.
        finishFill(segments, outlinePath_);
        fillFinished(outlinePath_);
    }
}

void AM_Context::strokeSplineArray(const AM_SplineArray& segments, float width, bool isClosed) {
    if (!isPaintInvisible()) {
        finishStroke(segments, width, isClosed, outlinePath_);
        fillFinished(outlinePath_);
    }
}

void AM_Context::finishFill(const AM_SplineArray& segments, AM_Path& polygon) {
    flattenRepaired(shapePath_, segments, true, scale_);
    // Adding the count before simplifying and subtracting it afterwards leaves the number removed:
    // 120 points reduced to 90 add 30.
    pointsDropped_ += std::ssize(shapePath_);
    // Dividing by the scale turns the tolerance into the shape's units, so 0.5 at scale 2 becomes
    // 0.25.
    simplifyPolygons(shapePath_, tolerance_ / scale_);
    pointsDropped_ -= std::ssize(shapePath_);
    polygon = shapePath_;
}

void AM_Context::finishStroke(const AM_SplineArray& segments, float width, bool isClosed,
                              AM_Path& polygon) {
    // Clearing first means a width of zero yields an empty polygon. The caller must not pass
    // shapePath_, which holds the flattened curve while the outline is built.
    polygon.clear();
    if (width != 0.0f) {
        flattenRepaired(shapePath_, segments, isClosed, scale_);
        outlineStroke(shapePath_, width, isClosed, polygon);
    }
}
