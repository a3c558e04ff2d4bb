// Where a ray meets a sphere, a cylinder or a box.
#include "AM_View/ControlsForThemes/filters/AM_ViewPrimitive.h"

namespace {

using Ray = AM_ViewPrimitive::Ray;
using Meeting = AM_ViewPrimitive::Meeting;

// Computes where a ray enters a sphere, cylinder or box, by how much it passes, and the surface
// normal there. Heights run along z towards the viewer; box and cylinder stand on level 0 and end
// at the extrusion, where the sphere has its centre. intersect() picks the solid, and cylinder and
// box then tell the straight view ray, which gets a cap or bevel normal, from slanted ones, which
// are mostly a light's. All of it reads what prepareAsPrimitive() stored and expects directions of
// length 1.
constexpr float almostParallel = 0.001f;

vec3 pointOn(const Ray& ray, float length) {
    return ray.origin + ray.direction * length;
}

// How far along the ray it crosses a level plane.
std::optional<float> crossLevel(const Ray& ray, float height) {
    // From height 1000 straight down to level 10 the length is 990; a negative one lies behind the
    // origin. A nearly level ray has no crossing unless it starts in the plane.
    if (std::abs(ray.direction.z) >= almostParallel)
        return (height - ray.origin.z) / ray.direction.z;
    return ray.origin.z == height ? std::optional(0.0f) : std::nullopt;
}

bool isBetween(vec3 point, vec3 low, vec3 high, int axis) {
    return point[axis] > low[axis] && point[axis] < high[axis];
}

Meeting segmentHitsBox(vec3 low, vec3 high, vec3 from, vec3 to) {
    // Fixed distances that stand for a hit and a miss, as no gap is measured for a box.
    constexpr float hit = -100.0f, miss = 100.0f;
    if (isBetween(from, low, high, 0) && isBetween(from, low, high, 1) &&
        isBetween(from, low, high, 2))
        return {true, from, hit};
    for (const int axis : {2, 0, 1}) {
        // Only the face towards the start can be the one through which the segment enters: the
        // high one when it moves down the axis, otherwise the low one.
        const bool entersHigh = to[axis] < from[axis];
        const float face = (entersHigh ? high : low)[axis];
        const float before = from[axis] - face, after = to[axis] - face;
        // Both ends on one side, or one on the plane, is no crossing. Past this test the signs
        // differ, so the divisor below is not 0: 30 before and 10 behind the face gives 30 / 40 of
        // the way.
        if (before * after >= 0.0f)
            continue;
        const vec3 point = from + (to - from) * (before / (before - after));
        if (isBetween(point, low, high, (axis + 1) % 3) &&
            isBetween(point, low, high, (axis + 2) % 3)) {
            const vec3 outwards{axis == 0 ? 1.0f : 0.0f, axis == 1 ? 1.0f : 0.0f,
                                axis == 2 ? 1.0f : 0.0f};
            return {true, point, hit, outwards * (entersHigh ? 1.0f : -1.0f)};
        }
    }
    return {false, {}, miss};
}

}  // namespace

Meeting AM_ViewPrimitive::intersect(const Ray& ray) const {
    return shape_ == Shape::cylinder ? intersectCylinder(ray)
           : shape_ == Shape::box    ? intersectBox(ray)
                                     : intersectSphere(ray);
}

vec3 AM_ViewPrimitive::surfaceNormal(vec3 point) const {
    const vec3 inwards = centre_ - point;
    const float distance = inwards.length();
    const float radius = radius_ * getBounds().width;
    // The normal leans towards the axis, like that of a hollow: at radius 50 and distance 30 its
    // height is 40, so it tilts by 0.6 to 0.8. Beyond the radius the cap is flat.
    if (cap_ == Cap::spherical && distance <= radius)
        return vec3{inwards.x, inwards.y, std::sqrt(radius * radius - distance * distance)}
            .normalized();
    // The sine makes the normal lean in and out by turns, in rings that repeat every 2 pi /
    // density. The centre itself is left out, since the slope divides by the distance.
    if (cap_ == Cap::rippled && distance > 0.0f) {
        const float phase = distance * rippleDensity_;
        const float slope = std::sin(phase) / distance;
        return vec3{inwards.x * slope, inwards.y * slope,
                    rippleFlatness_ * (std::cos(phase) + 1.0f)}
            .normalized();
    }
    return {0, 0, 1};
}

Meeting AM_ViewPrimitive::intersectSphere(const Ray& ray) const {
    const float radius = radius_ * getBounds().width;
    const vec3 nearest = pointOn(ray, (centre_ - ray.origin).dot(ray.direction));
    const float distance = (centre_ - nearest).length();
    // Negated so that a distance that is not a number also counts as a miss. The nearest point
    // goes along, because illuminate() weighs the gap by its place.
    if (!(distance <= radius))
        return {false, nearest, distance - radius};
    // Back from the middle of the chord to the entry: radius 5 and distance 3 give a step of 4.
    const vec3 point = nearest - ray.direction * std::sqrt(radius * radius - distance * distance);
    return {true, point, distance - radius, (point - centre_).normalized()};
}

Meeting AM_ViewPrimitive::intersectCylinder(const Ray& ray) const {
    const float radius = extents_.y * getBounds().width;
    if (ray.direction != vec3{0, 0, -1})
        return passCylinder(ray, radius);
    // A ray straight down can only enter through the top, so its point is lifted there and the
    // distance is measured from the axis. The rim itself is a miss.
    const vec3 point{ray.origin.x, ray.origin.y, centre_.z};
    const float distance = (point - centre_).length() - radius;
    return distance < 0.0f ? Meeting{true, point, distance, surfaceNormal(point)}
                           : Meeting{false, point, distance};
}

// For the rays of lights, which need no normal.
Meeting AM_ViewPrimitive::passCylinder(const Ray& ray, float radius) const {
    constexpr float farAway = 10000.0f;
    // Where the ray's line and the axis come nearest: so far along the ray, so high above the top.
    const vec3 start = ray.origin - centre_;
    const float slope = ray.direction.z, ahead = ray.direction.dot(start);
    const float level = 1.0f - slope * slope;
    // A nearly upright ray has no distinct nearest place, and the division would blow up; its
    // origin is taken instead. A level ray from 10 before the axis and 3 beside it gives along 10
    // and gap 3.
    const float along = level >= almostParallel ? (slope * start.z - ahead) / level : 0.0f;
    const float height = level >= almostParallel ? (start.z - slope * ahead) / level : start.z;
    const float gap = (start + ray.direction * along - vec3{0, 0, height}).length();
    // The limit at 0 leaves the nearest point itself when the ray passes outside the radius.
    const vec3 wall = pointOn(ray, along - std::sqrt(std::max(radius * radius - gap * gap, 0.0f)));

    const std::optional<float> top = crossLevel(ray, centre_.z), bottom = crossLevel(ray, 0.0f);
    if (!top) {
        const float beyond = height > 0.0f ? -height : -(std::abs(centre_.z) + height);
        if (height > 0.0f || beyond > 0.0f)
            return {false, wall, std::max(beyond, gap)};
        // Between the lids a level ray can only enter through the wall, so the gap alone decides.
        return {gap < radius, wall, gap - radius};
    }
    // The lid that faces the ray
    if (const std::optional<float> lid = slope < 0.0f   ? top
                                         : slope > 0.0f ? bottom
                                                        : std::nullopt) {
        const vec3 point = pointOn(ray, *lid);
        const float fromAxis = vec2{point.x - centre_.x, point.y - centre_.y}.length();
        // If the ray came nearest to the axis before it reached the lid, that was outside the
        // solid, so the distance at the lid counts instead.
        if (fromAxis < radius)
            return {true, point, (along < *lid ? fromAxis : gap) - radius};
    }
    // The product is negative just when the nearest place lies between both crossings: 100 between
    // 90 and 110 gives 10 * -10. The bottom has no crossing when a nearly level ray starts exactly
    // at the top's height.
    const bool passesBetweenLids = bottom && (along - *top) * (along - *bottom) < 0.0f;
    // The far distance exceeds the 1000 with which illuminate() starts, so such a miss casts no
    // soft shadow.
    return passesBetweenLids && gap < radius ? Meeting{true, wall, gap - radius}
                                             : Meeting{false, wall, farAway};
}

Meeting AM_ViewPrimitive::intersectBox(const Ray& ray) const {
    constexpr float reach = 4000.0f;
    // A slanted ray is followed for 4000 units only; a box farther off is not met.
    if (ray.direction.z != -1.0f)
        return segmentHitsBox(boxLow_, boxHigh_, ray.origin, pointOn(ray, reach));
    const vec3 point{ray.origin.x, ray.origin.y, extrusion_};
    if (!isBetween(point, boxLow_, boxHigh_, 0) || !isBetween(point, boxLow_, boxHigh_, 1))
        return {false, {}, reach};
    return {true, point, 0.0f, bevelNormal(point)};
}

vec3 AM_ViewPrimitive::bevelNormal(vec3 point) const {
    // At most a fifth of the rectangle's width, for all four edges. At bevel 0 no edge test holds,
    // as the point lies strictly inside the box, and so nothing is divided by 0.
    const float width = getBounds().width * 0.2f * bevel_;
    const vec3 fromLow = point - boxLow_, fromHigh = boxHigh_ - point;
    vec3 normal = surfaceNormal(point);
    // Turns from sideways at the edge to upright at the bevel's end: 2.5 into a width of 10 gives
    // x -0.75 and z 0.25.
    if (fromLow.x < width)
        normal = {fromLow.x / width - 1.0f, normal.y, fromLow.x / width};
    if (fromHigh.x < width)
        normal = {1.0f - fromHigh.x / width, normal.y, fromHigh.x / width};
    // Has to follow the x edges: it keeps their x and scales their z, so that both slopes blend in
    // a corner.
    if (fromLow.y < width)
        normal = {normal.x, fromLow.y / width - 1.0f, normal.z * fromLow.y / width};
    if (fromHigh.y < width)
        normal = {normal.x, 1.0f - fromHigh.y / width, normal.z * fromHigh.y / width};
    return normal.normalized();
}
