// The geometry and parameters of pointer, tick ring, circle, star and hexagon.
#include "AM_View/graphics/AM_ValueShapes.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/geometry/AM_SplineArray.h"

namespace {

constexpr float percent = 0.01f;

constexpr int fewestTicks = 2;
constexpr int mostTicks = 100;
constexpr int mostDivisions = 10;
constexpr int fewestStarEdges = 3;
constexpr int mostStarEdges = 23;

constexpr int arcOption = 1;
constexpr int pipSlot = 3;
constexpr std::string_view circleColourNames[][4] = {{"Start", "Mid", "End", "Pip"},
                                                     {"Outer", "Inner", "none", "none"}};
constexpr std::string_view numberedCircleRecords[] = {"angles", "radius"};

// Records are not checked when they are read, so counts are where they are used.
int countWithin(float number, int fewest, int most) {
    return std::clamp(AM_PixelRect::truncate(number), fewest, most);
}

void appendArcBand(AM_SplineArray& band, vec2 centre, float radius, float width, float start,
                   float sweep) {
    const float halfTurn = sweep < 0.0f ? -180.0f : 180.0f;
    const vec2 first = dialVector(start);
    const vec2 last = dialVector(start + sweep);
    const float outer = radius + width * 0.5f;
    const float inner = radius - width * 0.5f;
    appendArc(band, centre, centre + first * outer, sweep);
    appendArc(band, centre + last * radius, centre + last * outer, halfTurn);
    appendArc(band, centre, centre + last * inner, -sweep);
    appendArc(band, centre + first * radius, centre + first * inner, halfTurn);
}

void appendStarArc(AM_Path& points, vec2 centre, float radius, float middle, float span,
                   int count) {
    for (int i = 0; i < count; ++i) {
        const float share = static_cast<float>(i) / static_cast<float>(count - 1);
        points.push_back(centre + unitVector(middle + span * (share - 0.5f)) * radius);
    }
}

// Anticlockwise on the screen. The slanted edges stand at 60 degrees and are cut at the sides.
void appendHexagon(AM_Path& points, const AM_Rect& rect, float cornerPercent) {
    constexpr float slope = std::numbers::sqrt3_v<float>;
    const float corner = cornerPercent * percent * rect.width;
    const float tip = corner - rect.height * 0.5f / slope;
    const std::size_t first = points.size();
    points.push_back({rect.x + corner, rect.y});
    if (tip >= 0.0f) {
        points.push_back({rect.x + tip, rect.centre().y});
    } else {
        points.push_back({rect.x, rect.y + corner * slope});
        points.push_back({rect.x, rect.bottom() - corner * slope});
    }
    points.push_back({rect.x + corner, rect.bottom()});

    // The right side is the left one turned about the centre.
    for (std::size_t i = first, end = points.size(); i < end; ++i) {
        points.push_back(rect.centre() * 2.0f - points[i]);
    }
}

}  // namespace

AM_ShapeRotateTri::AM_ShapeRotateTri(iView_Owner* owner, int themeIndex)
    : AM_Shape(owner, themeIndex) {
    getPropertyDescriptions().reset();
}

AM_Properties AM_ShapeRotateTri::getPropertyDescriptions() {
    return {
        {"minAngle", minAngle_, -360, 360, -150, 1},  {"maxAngle", maxAngle_, -360, 360, 150, 1},
        {"innerRadius", innerRadius_, 0, 100, 50, 1}, {"outerRadius", outerRadius_, 0, 100, 70, 1},
        {"arrowAngle", arrowAngle_, 1, 120, 60, 1},
    };
}

void AM_ShapeRotateTri::buildGeometry(AM_Path& points, const AM_Rect& rect, float value) const {
    const float angle = std::lerp(minAngle_, maxAngle_, value);
    const float unit = rect.width * 0.5f * percent;
    const float length = (outerRadius_ - innerRadius_) * unit;
    const vec2 tip = rect.centre() + dialVector(angle) * (outerRadius_ * unit);
    points.insert(points.end(), {tip - dialVector(angle - arrowAngle_ * 0.5f) * length, tip,
                                 tip - dialVector(angle + arrowAngle_ * 0.5f) * length});
}

AM_ShapeTickRing::AM_ShapeTickRing(iView_Owner* owner, int themeIndex)
    : AM_Shape(owner, themeIndex, "Tick Ring") {
    getPropertyDescriptions().reset();
}

AM_Properties AM_ShapeTickRing::getPropertyDescriptions() {
    return {
        {"minAngle", minAngle_, -360, 360, -150, 1},
        {"maxAngle", maxAngle_, -360, 360, 150, 1},
        {"numTicks", numTicks_, fewestTicks, mostTicks, 5, 1},
        {"numDivs", numDivs_, 0, mostDivisions, 0, 1},
        {"innerRadius", innerRadius_, 0, 100, 50, 1},
        {"outerRadius", outerRadius_, 0, 100, 70, 1},
        {"tickWidth", tickWidth_, 0.1f, 10, 2, 0.1f},
        {"divWidth", divWidth_, 1, 100, 1, 1},
        {"divLen", divLen_, 0, 100, 0, 1},
        {"shape", shape_, 0, 1, 0, 1},
    };
}

void AM_ShapeTickRing::paint(AM_Context& context, const AM_Rect& rect,
                             const AM_PaintOptions& options) {
    const int stride = countWithin(numDivs_, 0, mostDivisions) + 1;
    const int last = (countWithin(numTicks_, fewestTicks, mostTicks) - 1) * stride;
    for (int tick = 0; tick <= last; ++tick) {
        const float share = static_cast<float>(tick) / static_cast<float>(last);
        if (useColourAt(context, 0, share, options)) {
            AM_Path& points = context.getPointBuffer();
            buildTick(points, rect, std::lerp(minAngle_, maxAngle_, share), tick % stride == 0);
            context.fillPolygon(points);
        }
    }
}

void AM_ShapeTickRing::buildTick(AM_Path& points, const AM_Rect& rect, float degrees,
                                 bool isMain) const {
    constexpr int fewestDotPoints = 5;
    constexpr int mostDotPoints = 30;
    const float unit = rect.width * 0.5f * percent;
    const float outer = outerRadius_ * unit * (isMain ? 1.0f : divLen_ * percent);
    const float width = tickWidth_ * unit * (isMain ? 1.0f : divWidth_ * percent);
    const vec2 direction = dialVector(degrees);
    const vec2 foot = rect.centre() + direction * (innerRadius_ * unit);

    const int shape = AM_PixelRect::truncate(shape_);
    if (shape == 0) {
        const vec2 head = rect.centre() + direction * outer;
        const vec2 side = normalOf(direction) * (width * 0.5f);
        points = {foot + side, foot - side, head - side, head + side};
    } else if (shape == 1) {
        const int count = countWithin(2.0f * outer, fewestDotPoints, mostDotPoints);
        for (int i = 0; i < count; ++i) {
            const float angle = 360.0f * static_cast<float>(i) / static_cast<float>(count);
            points.push_back(foot + dialVector(angle) * outer);
        }
    }
}

AM_ShapeCirc::AM_ShapeCirc(iView_Owner* owner, int themeIndex)
    : AM_Shape(owner, themeIndex, "Circ") {
    getPropertyDescriptions().reset();
    for (int slot = 0; owner && slot < getNumColours(); ++slot) {
        setColour(slot, owner->findColour(AM_STD::toText("defaultCirc%d", slot + 1)));
    }
}

std::string AM_ShapeCirc::colourName(int index) const {
    if (index < 0 || index >= getNumColours()) {
        return {};
    }
    if (shapeOption_ < 0 || shapeOption_ >= std::ssize(circleColourNames)) {
        return AM_Shape::colourName(index);
    }
    return std::string(circleColourNames[shapeOption_][index]);
}

AM_Properties AM_ShapeCirc::getPropertyDescriptions() {
    return {
        {"Rotate Min", atMinimum_.rotation, -360, 360, -135, 1},
        {"Angle Min", atMinimum_.angle, -360, 360, 1, 1},
        {"Inner Min", atMinimum_.inner, 0, 1, 0.4f, 0.01f},
        {"Outer Min", atMinimum_.outer, 0, 1, 0.45f, 0.01f},
        {"Rotate Max", atMaximum_.rotation, -360, 360, -135, 1},
        {"Angle Max", atMaximum_.angle, -360, 360, 270, 1},
        {"Inner Max", atMaximum_.inner, 0, 1, 0.4f, 0.01f},
        {"Outer Max", atMaximum_.outer, 0, 1, 0.45f, 0.01f},
        {"OptionSize", optionSize_, 0, 100, 50, 1},
        {"Shape Option", shapeOption_, 0, 4, 0},
    };
}

std::vector<float*> AM_ShapeCirc::getNumberedFields(std::string_view name) {
    if (name == "angles") {
        return {&atMinimum_.rotation, &atMinimum_.angle, &atMaximum_.rotation, &atMaximum_.angle};
    }
    if (name == "radius") {
        return {&atMinimum_.inner, &atMinimum_.outer, &atMaximum_.inner, &atMaximum_.outer};
    }
    return {};
}

void AM_ShapeCirc::setProperty(std::string_view name, int id, std::string_view value) {
    AM_Shape::setProperty(name, id, value);
    if (const auto fields = getNumberedFields(name); id >= 0 && id < std::ssize(fields)) {
        *fields[id] = AM_STD::readFiniteNumber(value);
    }
}

void AM_ShapeCirc::writeRecord(std::ostream& script) {
    AM_Shape::writeRecord(script);
    for (const std::string_view name : numberedCircleRecords) {
        int id = 0;
        for (const float* field : getNumberedFields(name)) {
            writeProperty(script, name, id++, *field);
        }
    }
}

void AM_ShapeCirc::paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) {
    if (shapeOption_ == arcOption) {
        paintArc(context, rect, {.value = options.value, .colour = options.colour});
    } else if (options.opacity > 0.0f) {
        paintRingSegment(
            context, rect,
            {.value = options.value, .opacity = options.opacity, .colour = options.colour});
    }
}

AM_RGBA AM_ShapeCirc::mixColours(const AM_PaintOptions& options) const {
    const int slot = options.value < 0.5f ? 0 : 1;
    const AM_Colour* first = chooseColour(slot, options);
    const AM_Colour* second = chooseColour(slot + 1, options);
    if (first && second) {
        const float share = 2.0f * options.value - static_cast<float>(slot);
        return first->getRGBA().towards(second->getRGBA(), share).faded(options.opacity);
    }
    return first || second ? (first ? first : second)->getRGBA().faded(options.opacity) : AM_RGBA{};
}

void AM_ShapeCirc::paintRingSegment(AM_Context& context, const AM_Rect& rect,
                                    const AM_PaintOptions& options) {
    const auto now = [&](float Sector::*field) {
        return std::lerp(atMinimum_.*field, atMaximum_.*field, options.value);
    };
    const float size = std::min(rect.width, rect.height);
    const float inner = size * now(&Sector::inner);
    const float outer = size * now(&Sector::outer);
    const float start = now(&Sector::rotation);
    const float end = start + now(&Sector::angle);

    context.setColour(mixColours(options));
    context.fillRingSector(rect.centre(), inner, outer, std::min(start, end), std::max(start, end));
    if (const AM_Colour* pip = getColour(pipSlot)) {
        context.setColour(pip->getRGBA().faded(options.opacity));
        context.drawLine(rect.centre() + dialVector(end) * inner,
                         rect.centre() + dialVector(end) * outer, 1.0f);
    }
}

void AM_ShapeCirc::paintArc(AM_Context& context, const AM_Rect& rect,
                            const AM_PaintOptions& options) {
    const float size = std::min(rect.width, rect.height);
    const float radius = size * (atMinimum_.inner + atMinimum_.outer) * 0.5f;
    const float width = size * std::abs(atMinimum_.outer - atMinimum_.inner);
    const float sweep = (atMinimum_.angle - atMinimum_.rotation) * options.value;
    const float widths[] = {width, width * optionSize_ * percent};
    for (int slot = 0; slot < std::ssize(widths); ++slot) {
        if (useColourAt(context, slot, options.value, options)) {
            AM_SplineArray& band = context.getSegmentBuffer();
            appendArcBand(band, rect.centre(), radius, widths[slot], atMinimum_.rotation, sweep);
            context.fillSplineArray(band);
        }
    }
}

AM_ShapeStar::AM_ShapeStar(iView_Owner* owner, int themeIndex)
    : AM_Shape(owner, themeIndex, "Star Shape") {
    getOwnParameters().reset();
}

AM_Properties AM_ShapeStar::getOwnParameters() {
    return {
        {"minAngle", minAngle_, -360, 360, 0, 1},
        {"maxAngle", maxAngle_, -360, 360, 0, 1},
        {"numEdges", numEdges_, fewestStarEdges, mostStarEdges, 5, 1},
        {"cornerRadius", cornerRadius_, 0, 50, 0, 1},
        {"edgeBow", edgeBow_, 0, 100, 0, 1},
        {"outlineWidth", outlineWidth_, 0, 100, 0, 1},
    };
}

std::string_view AM_ShapeStar::getParameterName(int index) {
    const std::string_view recordName = AM_Shape::getParameterName(index);
    return recordName == "outlineWidth" ? "outline" : recordName;
}

void AM_ShapeStar::buildGeometry(AM_Path& points, const AM_Rect& rect, float value) const {
    constexpr float bowPerEdge = 0.002f;
    constexpr int mostArcPoints = 10;
    const int edges = countWithin(numEdges_, fewestStarEdges, mostStarEdges);
    const vec2 centre = rect.centre();
    const float radius = rect.width * 0.5f;
    const float cornerRadius = radius * cornerRadius_ * percent;
    const float bow = edgeBow_ * bowPerEdge * static_cast<float>(edges) + 1.0f;
    const int arcPoints = countWithin(cornerRadius * bow, 0, mostArcPoints);
    const float turn = 360.0f / static_cast<float>(edges);
    const float span = turn * bow;

    for (int i = 0; i < edges; ++i) {
        const float angle = std::lerp(minAngle_, maxAngle_, value) + turn * static_cast<float>(i);
        if (arcPoints < 2) {
            points.push_back(centre + unitVector(angle) * radius);
            continue;
        }
        const vec2 cornerCentre = centre + unitVector(angle) * (radius - cornerRadius);
        appendStarArc(points, cornerCentre, cornerRadius, angle, span, arcPoints);
        if (bow > 1.0f) {
            // The edge is an arc that touches both corners; its centre lies on the edge's bisector.
            const vec2 outwards = unitVector(angle + span * 0.5f);
            const vec2 bisector = unitVector(angle + turn * 0.5f);
            const float bowRadius =
                (points.back() - centre).cross(bisector) / bisector.cross(outwards);
            appendStarArc(points, points.back() + outwards * bowRadius, bowRadius,
                          angle + turn * 0.5f + 180.0f, turn - span, arcPoints);
        }
    }
}

void AM_ShapeStar::paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) {
    AM_Shape::paint(context, rect, options);
    if (options.opacity > 0.0f && useColour(context, 1, {})) {
        AM_Path& points = context.getPointBuffer();
        buildGeometry(points, rect, options.value);
        context.drawPolyline(points, outlineWidth_, true);
    }
}

int AM_ShapeHexaRect::buildOutline(AM_Path& points, float cornerPercent, const AM_Rect& rect) {
    if (!(cornerPercent > 0.0f)) {
        return 0;
    }
    const std::size_t before = points.size();
    appendHexagon(points, rect.inset(1.0f), cornerPercent);
    return static_cast<int>(points.size() - before);
}

AM_Properties AM_ShapeHexaRect::getPropertyDescriptions() {
    return {{"hexOut", cornerPercent_, 0, 50, 0, 1}};
}

void AM_ShapeHexaRect::buildGeometry(AM_Path& points, const AM_Rect& rect, float /*value*/) const {
    appendHexagon(points, rect, cornerPercent_);
}
