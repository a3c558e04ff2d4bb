// The families of segment shapes: from handles to a parameter, and back.
#include "AM_View/ControlsForThemes/curvetools/UNO_SegmentTools.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/geometry/AM_RectHelpers.h"

namespace {

using SegmentHandles = UnoSpline::Handles;

constexpr AM_ValueRange bendRange{-1.0f, 1.0f};

// Inverts makeRoundCorner(): the lines from (0, 0) through the in handle and from (1, 1) through
// the out handle meet at (t, 1 - t), which gives t back. Lines that don't meet give 0.5, which
// also covers t = 0.5, where both handles lie on the diagonal.
vec2 readRoundCorner(const SegmentHandles& handles) {
    const auto [crossing, at] = vec2RayIntersect({}, handles.in, {1.0f, 1.0f}, handles.out);
    const bool meet = crossing == AM_Crossing::segments || crossing == AM_Crossing::linesOnly;
    return {0.0f, meet ? (at.x + 1.0f - at.y) / 2 : 0.5f};
}

// Puts each handle at distance 1 from the opposite corner of the unit square. For t = 1 both land
// on (1, 0), for t = 0 both on (0, 1).
SegmentHandles makeRoundCorner(vec2 parameter) {
    const float t = unitRange.clamp(parameter.y);
    const vec2 in = vec2{t, 1.0f - t}.normalized();
    return {{1.0f - in.y, 1.0f - in.x}, in};
}

// Serves the pointy and the sharp corner alike, since the sum stays the same when the two handles
// are swapped. Handles out (0.5, 1) and in (0, 0.5) give -0.5.
vec2 readCornerBend(const SegmentHandles& handles) {
    return {0.0f,
            bendRange.clamp((handles.out.x - handles.out.y + handles.in.x - handles.in.y) / 2)};
}

// The handles slide along the edges of the unit square. Both branches agree at 0, with out at (1,
// 1) and in at (0, 0), so a drag through the middle doesn't jump.
SegmentHandles makePointyCorner(vec2 parameter) {
    const float q = bendRange.clamp(parameter.y);
    return q <= 0 ? SegmentHandles{{1 + q, 1}, {0, -q}} : SegmentHandles{{1, 1 - q}, {q, 0}};
}

SegmentHandles makeSharpCorner(vec2 parameter) {
    const SegmentHandles pointy = makePointyCorner(parameter);
    return {pointy.in, pointy.out};
}

vec2 readSharpS(const SegmentHandles& handles) {
    return {0.0f,
            bendRange.clamp((handles.out.x - handles.out.y + handles.in.y - handles.in.x) / 2)};
}

// The in handle is the out handle mirrored through the square's centre. That is why readSharpS()
// takes the in handle's difference with the opposite sign.
SegmentHandles makeSharpS(vec2 parameter) {
    const vec2 out = makeSharpCorner(parameter).out;
    return {out, vec2{1.0f, 1.0f} - out};
}

vec2 readRoundS(const SegmentHandles& handles) {
    return {0.0f, (handles.out.x + handles.in.y) / 2};
}

SegmentHandles makeRoundS(vec2 parameter) {
    const float q = unitRange.clamp(parameter.y);
    return {{q, 1 - q}, {1 - q, q}};
}

// Its y counts from the segment's end, so that all parameters grow with the same drag.
vec2 readQuadric(const SegmentHandles& handles) {
    // The handles may lie apart before the press, so their middle stands for both. Out (0.2, 0.4)
    // and in (0.6, 0.8) give the parameter (0.4, 0.4), from which makeQuadric() puts both at (0.4,
    // 0.6).
    const vec2 middle = handles.out.towards(handles.in, 0.5f);
    return {middle.x, 1.0f - middle.y};
}

SegmentHandles makeQuadric(vec2 parameter) {
    const vec2 control{unitRange.clamp(parameter.x), unitRange.clamp(1.0f - parameter.y)};
    return {control, control};
}

// For handles that `make` produced from a parameter in range, `read` returns that parameter. Other
// handles are reduced to one that `make` can work with.
struct SegmentFamily {
    vec2 (*read)(const SegmentHandles&);
    SegmentHandles (*make)(vec2 parameter);
    UNO_Hint hint;
};

// familyOf() indexes this table with the enum's value, so the rows must keep the order of Shape,
// and a new shape needs its row at the same place.
constexpr SegmentFamily segmentFamilies[UNO_Segment_Standard_Tool::numShapes] = {
    {readRoundCorner,
     makeRoundCorner,
     {"UnoSplineWave.Curve_L", "Click & drag: Change curvature in L-shape."}},
    {readRoundS,
     makeRoundS,
     {"UnoSplineWave.Curve_S", "Click & drag: Change curvature in S-shape."}},
    {readCornerBend,
     makePointyCorner,
     {"UnoSplineWave.Curve_Lpointy", "Click & drag: Change curvature in pointy L-shape."}},
    {readCornerBend,
     makeSharpCorner,
     {"UnoSplineWave.Curve_Lsharp", "Click & drag: Change curvature in sharp L-shape."}},
    {readSharpS,
     makeSharpS,
     {"UnoSplineWave.Curve_Ssharp", "Click & drag: Change curvature in sharp S-shape."}},
    {readQuadric,
     makeQuadric,
     {"System.PointingHand", "Click & drag: Change curvature in quadric shape."}},
};

const SegmentFamily& familyOf(UNO_Segment_Standard_Tool::Shape shape) {
    return segmentFamilies[static_cast<int>(shape)];
}

}  // namespace

UNO_Segment_Standard_Tool::UNO_Segment_Standard_Tool(Shape shape)
    : Abstract_UNO_Edit({UNO_Part::segment, familyOf(shape).hint}), shape_(shape) {}

void UNO_Segment_Standard_Tool::MouseDown(vec2 /*position*/) {
    const auto& points = workSpline().Points;
    pressParameter_ = familyOf(shape_).read(
        {points[target().index].outHandle, points[target().index + 1].inHandle});
    // A drag of no length gives the segment the chosen shape at the press already.
    MouseDragDelta({});
}

// The delta is added to the parameter read at the press, so it must be the whole way since then
// and not the last step. The sign of y flips on a rising segment; a level one counts as falling.
void UNO_Segment_Standard_Tool::MouseDragDelta(vec2 delta) {
    const bool rises = positionOf(target().index + 1).y > positionOf(target().index).y;
    setSegmentHandles(
        familyOf(shape_).make(pressParameter_ + vec2{delta.x, rises ? -delta.y : delta.y}));
}

bool UNO_Segment_Standard_Tool::Click() {
    setSegmentHandles({UnoSpline::straightOutHandle, UnoSpline::straightInHandle});
    return true;
}

// The target always changes. Others join only if both their ends and both ends of the target are
// selected: with points 2, 3 and 4 selected, a press on segment 2 also changes segment 3, while
// one on segment 5 changes only that.
void UNO_Segment_Standard_Tool::setSegmentHandles(const UnoSpline::Handles& handles) {
    UnoSpline::Array& curve = workSpline();
    const auto isChosen = [&](int i) { return isSelected(curve, i) && isSelected(curve, i + 1); };
    for (int i = 0; i + 1 < curve.numPoints; ++i) {
        if (i == target().index || (isChosen(target().index) && isChosen(i))) {
            curve.Points[i].outHandle = handles.out;
            curve.Points[i + 1].inHandle = handles.in;
        }
    }
}
