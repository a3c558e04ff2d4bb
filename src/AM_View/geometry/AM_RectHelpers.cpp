// Rectangles: corners, alignment and resize handles; and where two lines cross.
#include "AM_View/geometry/AM_RectHelpers.h"

namespace {

// Places, hit-tests and outlines rectangles, and finds where two lines cross. Alignment treats the
// axes separately: both go through alignedPosition, which moves a rectangle but leaves its size
// alone, and the overload with a code merely unpacks it for the other one. The outline functions
// write into the caller's path; one appends to it, the other replaces what it held. Nothing is
// kept between calls.
float alignedPosition(float position, float size, float referencePosition, float referenceSize,
                      AM_RectAlignment alignment) {
    switch (alignment) {
        case AM_RectAlignment::before:
            return referencePosition - size;
        case AM_RectAlignment::start:
            return referencePosition;
        case AM_RectAlignment::centre:
            // A width of 20 in a reference at 10 with width 100 gives 10 + 40 = 50. A rectangle
            // larger than its reference sticks out equally on both sides.
            return referencePosition + (referenceSize - size) * 0.5f;
        case AM_RectAlignment::end:
            return referencePosition + referenceSize - size;
        case AM_RectAlignment::behind:
            return referencePosition + referenceSize;
        // Besides `unchanged` this takes values outside the enum, which a code of 36 or more can
        // produce.
        default:
            return position;
    }
}

}  // namespace

AM_Rect makeRectFromPoints(vec2 first, vec2 second) {
    return {std::min(first.x, second.x), std::min(first.y, second.y), std::abs(first.x - second.x),
            std::abs(first.y - second.y)};
}

void alignRectTo(AM_Rect& rect, const AM_Rect& reference, AM_RectAlignment horizontal,
                 AM_RectAlignment vertical) {
    rect.x = alignedPosition(rect.x, rect.width, reference.x, reference.width, horizontal);
    rect.y = alignedPosition(rect.y, rect.height, reference.y, reference.height, vertical);
}

void alignRectTo(AM_Rect& rect, const AM_Rect& reference, int code) {
    constexpr int alignmentCount = 6;
    // Code 15 gives 15 / 6 = 2, `start`, across and 15 % 6 = 3, `centre`, down. Reordering the
    // enum would therefore change what the codes mean.
    alignRectTo(rect, reference, static_cast<AM_RectAlignment>(code / alignmentCount),
                static_cast<AM_RectAlignment>(code % alignmentCount));
}

AM_ResizeHandle hitTestResizeHandle(const AM_Rect& rect, vec2 point) {
    constexpr float largeSide = 7.0f;
    constexpr float smallSide = 5.0f;
    // The large squares need a shorter side above 14, so that two of them fit beside each other;
    // at exactly 14 the small ones are used.
    const float side = std::min(rect.width, rect.height) > 2.0f * largeSide ? largeSide : smallSide;
    // No handle reaches further inwards than its own side, so the whole interior can be ruled out
    // at once. Points outside the rectangle pass this test but match none of the squares below.
    if (rect.inset(side).contains(point)) {
        return AM_ResizeHandle::none;
    }

    // Rounded down, 7 gives 3 and 5 gives 2, which shifts the middle squares by whole units.
    const float toMiddle = std::floor(side * 0.5f);
    const vec2 near = rect.position();
    const vec2 middle = rect.centre() - vec2{toMiddle, toMiddle};
    const vec2 far = {rect.right() - side, rect.bottom() - side};
    const std::pair<AM_ResizeHandle, vec2> handles[] = {
        {AM_ResizeHandle::bottom, {middle.x, far.y}},
        {AM_ResizeHandle::right, {far.x, middle.y}},
        {AM_ResizeHandle::left, {near.x, middle.y}},
        {AM_ResizeHandle::top, {middle.x, near.y}},
        {AM_ResizeHandle::topLeft, near},
        {AM_ResizeHandle::topRight, {far.x, near.y}},
        {AM_ResizeHandle::bottomLeft, {near.x, far.y}},
        {AM_ResizeHandle::bottomRight, far},
    };
    // The first match wins. In a small rectangle the squares overlap, and there the edges come
    // before the corners because of their order in the list.
    for (const auto& [handle, corner] : handles) {
        if (AM_Rect{corner.x, corner.y, side, side}.contains(point)) {
            return handle;
        }
    }
    return AM_ResizeHandle::none;
}

void appendRectCorners(AM_Path& path, const AM_Rect& rect) {
    path.insert(path.end(), {{rect.x, rect.bottom()},
                             {rect.right(), rect.bottom()},
                             {rect.right(), rect.y},
                             {rect.x, rect.y}});
}

void makeRoundRectPolygon(AM_Path& path, const AM_Rect& rect, float radius) {
    constexpr float mostPointsPerCorner = 63.0f;
    // Written as a negation so that a NaN radius also gets sharp corners.
    if (!(radius >= smallestCornerRadius)) {
        path = {rect.position(),
                {rect.x, rect.bottom()},
                {rect.right(), rect.bottom()},
                {rect.right(), rect.y}};
        return;
    }

    // The radius is at least 2 here, so each corner has two points or more and the division by
    // count - 1 is sound. A radius of 10.7 gives 10 points per corner, 40 in all.
    const auto count = static_cast<std::size_t>(std::min(radius, mostPointsPerCorner));
    const AM_Rect centres = rect.inset(radius);
    path.resize(4 * count);
    for (std::size_t i = 0; i < count; ++i) {
        // Both 0 and 90 degrees are included, so the straight edges arise between the last point
        // of one corner and the first of the next.
        const float degrees = 90.0f * static_cast<float>(i) / static_cast<float>(count - 1);
        // One arm serves all four corners, turned by a further quarter for each, which keeps them
        // exactly alike.
        const vec2 arm = unitVector(degrees) * radius;
        path[i] = {centres.x - arm.x, centres.y - arm.y};
        path[count + i] = {centres.right() + arm.y, centres.y - arm.x};
        path[2 * count + i] = {centres.right() + arm.x, centres.bottom() + arm.y};
        path[3 * count + i] = {centres.x - arm.y, centres.bottom() + arm.x};
    }
}

// Cross products give the share of each segment at which the lines meet. For (0, 0) to (4, 0) and
// (1, -1) to (1, 1) the denominator is 8 and the numerators are 2 and 4: shares 0.25 and 0.5, both
// within, at the point (1, 0).
AM_Intersection vec2RayIntersect(vec2 a1, vec2 a2, vec2 b1, vec2 b2) {
    constexpr float negligible = 1e-5f;
    const vec2 first = a2 - a1;
    const vec2 second = b2 - b1;
    const float denominator = first.cross(second);
    const float alongFirst = second.cross(a1 - b1);
    const float alongSecond = first.cross(a1 - b1);
    // The cross product grows with both lengths, so very short segments count as parallel whatever
    // their angle.
    if (std::abs(denominator) < negligible) {
        if (std::abs(alongFirst) < negligible && std::abs(alongSecond) < negligible) {
            return {AM_Crossing::coinciding, a1.towards(a2, 0.5f)};
        }
        return {};
    }

    // Dividing first makes the test hold for a negative denominator too. The ends of a segment
    // belong to it.
    const auto isWithin = [denominator](float numerator) {
        return numerator / denominator >= 0.0f && numerator / denominator <= 1.0f;
    };
    return {isWithin(alongFirst) && isWithin(alongSecond) ? AM_Crossing::segments
                                                          : AM_Crossing::linesOnly,
            a1 + first * (alongFirst / denominator)};
}
