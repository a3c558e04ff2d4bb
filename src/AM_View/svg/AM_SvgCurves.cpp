// Writing a curve's segments as path data, and making curve points of paths.
#include "AM_View/svg/AM_SvgCurves.h"

#include <fmt/format.h>

namespace {

// These ids are written by curveToSvgText and looked for by extractCurve. If one changes, texts
// written earlier are no longer recognised as curves of this kind.
constexpr std::string_view unselectedGroup = "Curve";
constexpr std::string_view selectedGroup = "Segments";

// The size fills both places marked {0}, which makes the view box square.
constexpr std::string_view curveDocumentStart =
    "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n"
    " <!-- Generator: Tolvane SVG support in Vantor1 -->\n"
    "<svg version=\"1.2\" baseProfile=\"tiny\" xmlns=\"http://www.w3.org/2000/svg\" "
    "xmlns:xlink=\"http://www.w3.org/1999/xlink\" x=\"0px\" y=\"0px\" viewBox=\"0 0 {0} {0}\" "
    "overflow=\"visible\" xml:space=\"preserve\">\n";
constexpr std::string_view curveGroup =
    "<g id=\"{}\">\n"
    "\t<path fill=\"none\" stroke=\"{}\" stroke-width=\"0.50\" stroke-miterlimit=\"1\" d=\"{}\"/>\n"
    "</g>\n";

// True if the segment can be written as a line. When both ends share an x or a y, the handles
// don't matter. Otherwise each handle must have equal coordinates, which puts it on the diagonal
// from start to end, as with (0.25, 0.25) and (0.5, 0.5).
bool isStraightBetween(const UnoSpline::Point& start, const UnoSpline::Point& end) {
    return start.position.x == end.position.x || start.position.y == end.position.y ||
           (start.outHandle.x == start.outHandle.y && end.inHandle.x == end.inHandle.y);
}

// Writes the segments whose mark equals selected, so two calls, one with each value, cover the
// curve without overlap. A curve with fewer than two points gives an empty text.
std::string writePathData(const UnoSpline::Array& curve, bool selected, const AM_Rect& area) {
    // Curve y grows upwards and SVG y downwards, hence 1 - y. In an area at 10, 10 of 80 by 80,
    // the point (0.25, 0.75) becomes 30, 30.
    const auto place = [&](vec2 point) {
        return fmt::format("{:.5f},{:.5f}", area.x + area.width * point.x,
                           area.y + area.height * (1.0f - point.y));
    };
    const std::span<const UnoSpline::Point> points = curve.points();
    std::string data;
    bool isRunning = false;
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        // A segment's mark is kept in the point that it starts from.
        const bool isWanted = points[i].has(UnoSpline::Point::segmentSelected) == selected;
        if (isWanted) {
            const UnoSpline::Segment segment = segmentFromPoints(points[i], points[i + 1]);
            data += isRunning ? "" : fmt::format("M{}", place(segment.start));
            data += isStraightBetween(points[i], points[i + 1])
                        ? fmt::format("L{}", place(segment.end))
                        : fmt::format("C{} {} {}", place(segment.control1), place(segment.control2),
                                      place(segment.end));
        }
        // A skipped segment ends the run, so the next wanted one starts with its own M. Without
        // this, a line would be drawn across the gap.
        isRunning = isWanted;
    }
    return data;
}

bool isCurveGroup(const AM_SvgShape& shape) {
    return shape.name == unselectedGroup || shape.name == selectedGroup;
}

// The runs of our own two groups become one path again, from left to right.
AM_Path joinCurveRuns(const AM_SvgDocument& document) {
    std::vector<AM_PathView> runs;
    for (const AM_SvgShape& shape : document.shapes) {
        for (const AM_SvgPath& path : shape.paths) {
            if (isCurveGroup(shape)) {
                runs.push_back(path.points);
            }
        }
    }
    // The end's x decides between runs that start at the same x: a vertical run from 0.5 to 0.5
    // comes before one from 0.5 to 0.8, so that the second can continue the first.
    std::ranges::stable_sort(
        runs, {}, [](AM_PathView run) { return std::pair(run.front().x, run.back().x); });

    AM_Path joined;
    for (const AM_PathView run : runs) {
        if (joined.empty()) {
            joined.push_back(run.front());
        } else if (joined.back() != run.front()) {
            // A gap is closed with a straight segment. It adds three points, which keeps the
            // joined path at one start plus three points for each segment.
            const auto bridge = UnoSpline::Segment::straight(joined.back(), run.front());
            joined.insert(joined.end(), {bridge.control1, bridge.control2, bridge.end});
        }
        // The run's first point is left out because the joined path already ends there.
        joined.insert(joined.end(), run.begin() + 1, run.end());
    }
    return joined;
}

void appendPathToCurve(UnoSpline::Array& curve, AM_PathView points) {
    // A point needs handles from two segments, so each end waits in last until the next segment
    // supplies its out handle. Seven path points make two segments and three curve points. The
    // path must not be empty, since its first point is read at once.
    UnoSpline::Point last{.position = points.front(), .inHandle = {0.5f, 0.5f}};
    for (std::size_t i = 0; i + 3 < points.size() && !curve.isFull(); i += 3) {
        const UnoSpline::Segment segment{points[i], points[i + 1], points[i + 2], points[i + 3]};
        if (segment.start != pathSeparator && segment.end != pathSeparator) {
            const UnoSpline::Handles handles = normalizeSegment(segment, true);
            curve.insertPoint(
                {.position = segment.start, .inHandle = last.inHandle, .outHandle = handles.out});
            last = {.position = segment.end, .inHandle = handles.in};
        }
    }
    curve.insertPoint(last);
}

}  // namespace

std::string curveToSvgText(UnoSpline::Array& curve, float size, float margin) {
    // This has to come before writePathData, which reads the marks that it updates.
    const bool hasSelectedSegments = curve.updateSegmentSelection() > 0;
    const bool hasSelectedPoints = std::ranges::any_of(
        curve.points(), [](const auto& point) { return point.has(UnoSpline::Point::selected); });
    const AM_Rect area = AM_Rect{0.0f, 0.0f, size, size}.inset(margin);

    std::string text = fmt::format(curveDocumentStart, size);
    text += fmt::format(curveGroup, unselectedGroup, "#00FF00", writePathData(curve, false, area));
    // With nothing selected, the second group is still written, with empty path data, unless the
    // curve has exactly one point. If points are selected but no segment is, it is left out.
    if (hasSelectedSegments || (!hasSelectedPoints && curve.numPoints != 1)) {
        text += fmt::format(curveGroup, selectedGroup, "#FF8800", writePathData(curve, true, area));
    }
    return text + "</svg>\n";
}

UnoSpline::Array extractCurve(const AM_SvgDocument& document) {
    UnoSpline::Array curve;
    const std::vector<AM_SvgShape>& shapes = document.shapes;
    // Written as a negation so that a height that isn't a number is refused too. The height is a
    // divisor below.
    if (shapes.empty() || !(document.height > 0.0f)) {
        return curve;
    }
    // The second test accepts a document whose first shape has another id. Either way at least one
    // shape bears one of the two names, so the joined path has a start.
    if (isCurveGroup(shapes[0]) || (shapes.size() > 1 && shapes[1].name == selectedGroup)) {
        appendPathToCurve(curve, joinCurveRuns(document));
    } else {
        for (const AM_SvgShape& shape : shapes) {
            for (const AM_SvgPath& path : shape.paths) {
                appendPathToCurve(curve, path.points);
            }
        }
    }

    for (UnoSpline::Point& point : curve.points()) {
        // Both coordinates are divided by the height, which keeps the proportions, so x can exceed
        // 1. At 200 by 100, the point (150, 25) becomes (1.5, 0.75).
        point.position = {point.position.x / document.height,
                          1.0f - point.position.y / document.height};
        if (!point.position.isFinite()) {
            return {};
        }
    }
    curve.sortPoints();
    return curve;
}

UnoSpline::Array loadCurveFromSvgText(std::string_view text) {
    return extractCurve(parseSvgText(text));
}
