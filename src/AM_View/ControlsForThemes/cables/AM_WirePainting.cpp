/*
 * Computes the hanging curve of a cable as a list of points, and paints such a list. The bounds,
 * the nearness test and the painters work on the points that computeWireCurve() leaves.
 * paintWire() chooses by weight between flat layers, strands side by side and a simple line,
 * whereas paintShadedWire() fills an outline through a shader. Outlines and strands are built in
 * the context's point buffer.
 */
#include "AM_View/ControlsForThemes/cables/AM_WirePainting.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/geometry/AM_LineOutliner.h"
#include "AM_View/geometry/AM_PathThinning.h"
#include "AM_View/geometry/AM_PlaneGeometry.h"

namespace {

// Indexed by Weight, and the opacities by Transparency, so the order must match the enumerators. A
// natural cable's 3 is measured to one side, the others' widths from edge to edge.
constexpr float wireWidths[] = {9.0f, 7.0f, 3.0f, 1.0f, 3.0f};
constexpr float wireOpacities[] = {1.0f, 0.5f, 0.35f, 0.2f};
// More than any weight reaches from its middle line: about 4.5 for thick and about 3 for natural.
constexpr float wireMargin = 8.0f;
constexpr float wireBodyShare = 0.94f;  // of the width, from a natural cable's middle to its edge

// Treats each pixel as a spot on a round tube: its offset from the middle line tells which way the
// surface faces and how high it lies. It keeps a view of the points, which must outlive it.
class WireShader final : public iView_Shader {
public:
    WireShader(AM_PathView points, float width, const AM_WireLighting& lighting)
        : points_(points), width_(width), lighting_(lighting) {}

    void shade(vec2 pixel, AM_RGBA& colour) override {
        constexpr vec2 lamp{500.0f, 1240.0f};
        constexpr float pi = std::numbers::pi_v<float>;
        constexpr float faintestGlint = 0.45f;
        const vec2 offset = findOffset(pixel);
        const vec2 light = (pixel - lamp).normalized();
        // On the middle line the offset is zero and has no direction, so the light's is taken.
        const vec2 normal = offset == vec2{} ? light : offset.normalized();
        // 1 when both directions agree, about 0.71 at a right angle, 0 when they are opposed.
        const float facing = ((normal + light) * 0.5f).length();
        // 1 on the middle line, 0 at the edge and beyond.
        const float height = unitRange.clamp(1.0f - offset.length() / width_);

        // The maximum matters, as the even power would turn a cosine of -1 into full light. On the
        // middle line the cosine is 1, whatever the direction.
        const float lit =
            std::pow(std::max(0.0f, std::cos((1.0f - height) * pi * (1.0f - facing))), 6.0f);
        const float glint = std::pow(lit, 6.0f) * std::pow(facing, 3.0f);
        const float direct =
            lit * lighting_.lightAndShadow + std::sin(height * pi * 0.5f) * lighting_.roundness;
        // With the default lighting, the middle line has 0.35 + 0.35 = 0.7 direct light and so a
        // brightness of 0.05 + 0.95 * 0.7 = 0.715. The glint adds 0.4 * 0.18 = 0.072 of white.
        const float brightness = std::lerp(lighting_.ambient, 1.0f, std::min(direct, 1.0f));
        const float white = glint < faintestGlint ? 0.0f : 0.4f * glint * lighting_.highlight;
        for (float* channel : {&colour.red, &colour.green, &colour.blue})
            *channel = unitRange.clamp(brightness * *channel + white);
    }

private:
    // From the cable's middle line.
    vec2 findOffset(vec2 pixel) const {
        const AM_NearestSegments near = findNearestPathPoint(pixel, points_);
        // Longer than the width, so a pixel for which no segment is found counts as outside the
        // cable.
        vec2 shortest{width_, width_};
        for (int index = 0; index < near.count; ++index) {
            const auto [start, end] = near.segments[index];
            const vec2 offset = pointToSegmentOffset(pixel, start, end);
            if (index == 0 || offset.lengthSquared() < shortest.lengthSquared())
                shortest = offset;
        }
        return shortest;
    }

    AM_PathView points_;
    float width_;
    AM_WireLighting lighting_;
};

AM_Path& makeWireOutline(AM_Context& context, AM_PathView points, float distance, vec2 shift = {}) {
    // The outline lies in the context's buffer, so it has to be painted before the next one is
    // made.
    AM_Path& outline = context.getPointBuffer();
    outlinePath(points, distance, outline);
    for (vec2& point : outline)
        point += shift;
    return outline;
}

void paintWireUsingFillPath(AM_Context& context, AM_PathView points, AM_RGBA colour,
                            const AM_WireStyle& style) {
    // With a width of 3 the body reaches 2.82 from the middle line, the highlight 1.2, moved half
    // a unit up and left, and the rim runs at 2.7.
    const float width = style.getWidth();
    const auto useShade = [&](float brightness, float opacity) {
        colour.alpha = style.getOpacity() * opacity;
        // The black has the same alpha, so mixing changes the brightness but not the opacity.
        context.setColour(AM_RGBA{0.0f, 0.0f, 0.0f, colour.alpha}.towards(colour, brightness));
    };
    useShade(0.4f, 1.0f);
    context.fillPolygon(makeWireOutline(context, points, wireBodyShare * width));
    useShade(0.8f, 1.0f);  // the highlight
    context.fillPolygon(makeWireOutline(context, points, 0.4f * width, {-0.5f, -0.5f}));
    useShade(0.08f, 0.8f);  // the rim
    context.drawPolyline(makeWireOutline(context, points, 0.9f * width, {0.2f, 0.0f}),
                         0.13f * width, true);
}

// Strands side by side, of the cable's colour in the middle and black at its edges.
void paintWireAsTube(AM_Context& context, AM_PathView points, AM_RGBA core,
                     const AM_WireStyle& style) {
    const float width = style.getWidth();
    // Strands lie 1 apart. Solid ones may overlap and leave no gaps; translucent ones would add up
    // where they overlap.
    const float strandWidth = style.transparency == AM_WireStyle::Transparency::solid ? 2.0f : 1.0f;
    const AM_RGBA edge = AM_RGBA{}.faded(style.getOpacity());
    const auto forEachStrand = [&](const auto& paint) {
        // A width of 7 gives strands at 0.5 to 6.5; the one at 3.5 has the pure colour.
        for (float strand = 0.5f; strand < width; ++strand) {
            const float across = strand / width;
            context.setColour(core.towards(edge, std::abs(2.0f * across - 1.0f)));
            paint(across);
        }
    };

    forEachStrand([&](float across) {
        // For a width of 7 the circles' radii go from 0.25 to 3.25, brightest at 1.75, so each end
        // looks like a ring. The strands are painted over them.
        for (const vec2 end : {points.front(), points.back()})
            context.strokeCircle(end, 0.5f * width * across, strandWidth);
    });
    forEachStrand([&](float across) {
        AM_Path& strand = context.getPointBuffer();
        for (std::size_t index = 0; index < points.size(); ++index) {
            // The direction runs from the previous point to the next one; at the ends the point
            // itself stands in. Taking the maximum before subtracting keeps index 0 from wrapping
            // around.
            const vec2 direction = points[std::min(index + 1, points.size() - 1)] -
                                   points[std::max<std::size_t>(index, 1) - 1];
            strand.push_back(points[index] +
                             normalOf(direction.normalized()) * (width * (0.5f - across)));
        }
        context.drawPolyline(strand, strandWidth, false);
    });
}

}  // namespace

float AM_WireStyle::getWidth() const {
    return wireWidths[static_cast<int>(weight)];
}

float AM_WireStyle::getOpacity() const {
    return wireOpacities[static_cast<int>(transparency)];
}

void computeWireCurve(vec2 start, vec2 end, AM_Path& points) {
    constexpr float deepestSag = 60.0f, pointsPerUnit = 0.1f;
    constexpr int fewestPoints = 16, mostPoints = 64;
    // Sorting the ends by height, with y growing downwards, gives the same curve whichever end the
    // cable is drawn from.
    const auto [upper, lower] = end.y > start.y ? std::pair(start, end) : std::pair(end, start);
    const float length = (lower - upper).length();
    const vec2 middle = upper.towards(lower, 0.5f);
    // The control point of a quadratic curve, which sags half as far as this point lies below
    // level ends. Ends 100 apart sag by 30, ends 20 apart by 10. A vertical cable stays straight.
    const vec2 pull = start.x == end.x
                          ? middle
                          : vec2{middle.x, std::min(lower.y + deepestSag, upper.y + length)};
    // A length of 100 still gets 16 points, 400 gets 40, and from 640 on it is 64.
    const int count =
        std::clamp(AM_PixelRect::truncate(length * pointsPerUnit), fewestPoints, mostPoints);

    points.clear();
    for (int index = 0; index < count; ++index) {
        // Dividing by one less than the count makes the last point fall exactly on the lower end.
        const float t = static_cast<float>(index) / static_cast<float>(count - 1);
        points.push_back(upper.towards(pull, t).towards(pull.towards(lower, t), t));
    }
    optimizePath(points, 0.5f, 0.2f);
}

AM_Rect wirePointsBounds(AM_PathView points) {
    // Starting at the first point keeps the origin out of the bounds; only an empty path gets a
    // square there.
    AM_Rect bounds = squareAround(points.empty() ? vec2{} : points.front(), 0.0f);
    for (const vec2 point : points)
        bounds = bounds.united(squareAround(point, 0.0f));
    return AM_PixelRect::enclosing(bounds.inset(-wireMargin)).toRect();
}

bool isWireNear(AM_PathView points, const AM_Rect& rect) {
    const AM_Rect around = rect.inset(-wireMargin);
    // It compares each segment's box, so a long slanting segment may count as near when it isn't.
    // Fewer than two points are never near.
    return std::ranges::adjacent_find(points, [&](vec2 from, vec2 to) {
               return makeRectFromPoints(from, to).meets(around);
           }) != points.end();
}

void paintWire(AM_Context& context, AM_PathView points, AM_RGBA colour, const AM_WireStyle& style) {
    using enum AM_WireStyle::Weight;
    if (points.size() < 2)
        return;
    if (style.weight == natural)
        return paintWireUsingFillPath(context, points, colour, style);
    // A solid cable keeps the alpha that its colour came with.
    if (style.transparency != AM_WireStyle::Transparency::solid)
        colour.alpha = style.getOpacity();
    if (style.weight == thick || style.weight == slim)
        return paintWireAsTube(context, points, colour, style);
    // The root makes the thin line more opaque: 0.5 becomes about 0.71, and 0.2 about 0.45.
    if (style.weight == hair)
        colour.alpha = std::sqrt(colour.alpha);
    context.setColour(colour);
    context.drawPolyline(points, style.getWidth(), false);
}

void paintShadedWire(AM_Context& context, AM_PathView points, AM_RGBA colour,
                     const AM_WireStyle& style, const AM_WireLighting& lighting) {
    // Outline and shader share this distance, so the height reaches 0 right at the filled edge.
    const float reach = wireBodyShare * style.getWidth();
    WireShader shader(points, reach, lighting);
    // The shader leaves alpha alone, so the opacity has to be set here.
    colour.alpha = style.getOpacity();
    context.setColour(colour);
    context.fillPolygon(makeWireOutline(context, points, reach), &shader);
}
