/*
 * Builds a closed outline around a line, or around a band whose two edges alternate in one path.
 * appendPenSide offsets one side of a line, and outlineBetween joins it to the opposite side of
 * the second line, reversed. The outline is cleared first, so the points must not lie in it. A
 * line or edge of fewer than three points gives an empty outline.
 */
#include "AM_View/ControlsForThemes/graphs/AM_GraphOutlines.h"

namespace {

constexpr float longestGraphMiter = 3.0f;  // pixels

// Every point of a path, or every second one.
struct PenLine {
    AM_PathView points;
    std::size_t first;
    std::size_t stride;

    std::size_t size() const { return points.size() / stride; }
    vec2 operator[](std::size_t index) const { return points[first + index * stride]; }
    bool isEdgeOfBand() const { return stride > 1; }
};

float penWidening(const PenLine& line, int function, vec2 incoming, vec2 outgoing) {
    // Both directions have length 1, so a level run gives 2 and a widening of 4, a vertical one 0.
    const float level = incoming.x + outgoing.x;
    const float slant = std::abs(incoming.x - outgoing.y);
    switch (function) {
        case AM_GraphPen::widerWhenLevel:
            return level * level;
        case AM_GraphPen::upright:
            return line.isEdgeOfBand() ? std::sqrt(slant) : 0.0f;
        case AM_GraphPen::slanted:
            return slant;
        case AM_GraphPen::slantedSquared:
            return slant * slant;
        default:
            return 0.0f;
    }
}

// The side is +1 or -1.
void appendPenSide(const PenLine& line, float side, const AM_GraphPen& pen, AM_Path& outline) {
    const bool isUpright = pen.function == AM_GraphPen::upright && !line.isEdgeOfBand();
    const float half = pen.width * 0.5f;
    for (std::size_t index = 1; index + 1 < line.size(); ++index) {
        const vec2 corner = line[index];
        const vec2 before = corner - line[index - 1];
        const vec2 behind = line[index + 1] - corner;
        // With fixed directions the pen is offset straight up and down, whatever the slope.
        const vec2 incoming = isUpright ? vec2{1.0f, 0.0f} : before.normalized();
        const vec2 outgoing = isUpright ? vec2{1.0f, 0.0f} : behind.normalized();
        const vec2 firstNormal = normalOf(incoming) * side;
        const vec2 secondNormal = normalOf(outgoing) * side;
        const float reach =
            half * (1.0f + pen.depth * penWidening(line, pen.function, incoming, outgoing));
        if (index == 1)
            outline.push_back(line[0] + firstNormal * half);

        const vec2 bisector = (firstNormal + secondNormal).normalized();
        // The reach is divided by the cosine of half the turn: a straight line keeps the reach, a
        // right angle gives 1.41 times as much. The lower limit prevents a division by zero where
        // the line doubles back.
        const float miter =
            reach / std::sqrt(std::max(1.0f + incoming.dot(outgoing), 1e-6f) * 0.5f);
        if (miter <= longestGraphMiter) {
            outline.push_back(corner + bisector * miter);
        } else if (bisector.dot(before) < 0.0f) {
            // Inside a narrow peak the miter would reach out of its foot.
            const float room = std::max(std::min(before.length(), behind.length()), reach);
            // With a reach of 1, a miter of 5 and neighbours 2 and 8 long, the corner moves by 2.
            outline.push_back(corner + bisector * std::min(miter, room));
        } else {
            outline.insert(outline.end(),
                           {corner + firstNormal * reach, corner + secondNormal * reach});
        }
        if (index + 2 == line.size())
            outline.push_back(line[index + 1] + secondNormal * reach);
    }
}

// Along one line and back along the other.
void outlineBetween(const PenLine& there, const PenLine& back, float side, const AM_GraphPen& pen,
                    AM_Path& outline) {
    outline.clear();
    appendPenSide(there, side, pen, outline);
    // Kept as an index because appending may move the outline's storage and invalidate iterators.
    const auto turn = std::ssize(outline);
    appendPenSide(back, -side, pen, outline);
    std::reverse(outline.begin() + turn, outline.end());
}

}  // namespace

void strokeWithOffsetFunction(AM_PathView points, AM_Path& outline, const AM_GraphPen& pen) {
    outlineBetween({points, 0, 1}, {points, 0, 1}, 1.0f, pen, outline);
}

// The side +1 of a line that runs to the right is the lower one on the screen.
void strokeBandOutline(AM_PathView points, AM_Path& outline, const AM_GraphPen& pen) {
    const PenLine first{points, 0, 2};
    const PenLine second{points, 1, 2};
    // As y grows downwards, a positive sum means that the first edge is on the whole the lower
    // one. Each edge is then offset away from the other, so the pen widens the band outwards.
    float firstBelow = 0.0f;
    for (std::size_t index = 0; index < first.size(); ++index)
        firstBelow += first[index].y - second[index].y;
    outlineBetween(first, second, firstBelow < 0.0f ? -1.0f : 1.0f, pen, outline);
}
