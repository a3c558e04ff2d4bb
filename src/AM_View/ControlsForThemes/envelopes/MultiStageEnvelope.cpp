#include "AM_View/ControlsForThemes/envelopes/MultiStageEnvelope.h"

#include "AM_View/Controls/common/AM_EditedRecord.h"

namespace {

constexpr uint32_t dragModeMask = 0x7;
constexpr uint32_t snapMask = 0x7F;
constexpr int unitSnapShift = 8;
constexpr int valueSnapShift = 16;

float snapToDivisions(float value, int divisions, float highest) {
    const auto count = static_cast<float>(divisions);
    return divisions > 0 ? std::min(std::trunc(count * value + 0.5f) / count, highest) : value;
}

}  // namespace

vec2 MultiStageEnvelope::Settings::snap(vec2 position) const {
    return {snapToDivisions(position.x, unitSnap, maximumUnits),
            snapToDivisions(position.y, valueSnap, 1.0f)};
}

MultiStageEnvelope::MultiStageEnvelope() {
    constexpr float defaultBend = -0.3f;
    for (int point = 0; point < maximumSegments; ++point)
        points[point] = {.x = static_cast<float>(point), .bend = defaultBend};
}

void MultiStageEnvelope::read(const AM_PortValue& value) {
    using AM_EditedRecord::limit;
    *this = AM_EditedRecord::overlay(*this, value);
    numSegments = std::clamp(numSegments, 0, maximumSegments);
    loopEnd = std::clamp(loopEnd, 0, numSegments);
    loopStart = std::clamp(loopStart, 0, loopEnd);
    float earliest = 0.0f;
    for (Point& point : pointsInUse()) {
        point = {limit(point.x, earliest, maximumUnits), limit(point.y, 0, 1),
                 limit(point.sCurve, -1, 1), limit(point.bend, -1, 1)};
        earliest = point.x;
    }
}

MultiStageEnvelope::Settings MultiStageEnvelope::getSettings() const {
    return {std::min(static_cast<DragMode>(editorSettings & dragModeMask), DragMode::draw),
            static_cast<int>(editorSettings >> unitSnapShift & snapMask),
            static_cast<int>(editorSettings >> valueSnapShift & snapMask)};
}

void MultiStageEnvelope::setSettings(const Settings& settings) {
    editorSettings = static_cast<uint32_t>(static_cast<int>(settings.dragMode) |
                                           settings.unitSnap << unitSnapShift |
                                           settings.valueSnap << valueSnapShift);
}

// The control points start on the straight line and are pulled towards corners of its box.
UnoSpline::Segment MultiStageEnvelope::segment(int index) const {
    const Point& shape = points[index];
    const vec2 start = position(index);
    const vec2 end = position(index + 1);
    const vec2 early{start.x, end.y};
    const vec2 late{end.x, start.y};

    const bool isS = std::abs(shape.sCurve) > std::abs(shape.bend);
    const float amount = isS ? shape.sCurve : shape.bend;
    const vec2 secondCorner = amount >= 0.0f ? late : early;
    const vec2 firstCorner = isS ? early + late - secondCorner : secondCorner;

    const UnoSpline::Segment line = UnoSpline::Segment::straight(start, end);
    return {start, line.control1.towards(firstCorner, std::abs(amount)),
            line.control2.towards(secondCorner, std::abs(amount)), end};
}

bool MultiStageEnvelope::insertPoint(vec2 position) {
    if (numSegments >= maximumSegments)
        return false;
    const float unit = std::clamp(position.x, points[0].x, maximumUnits);
    int index = 1;
    while (index <= numSegments && points[index].x <= unit)
        ++index;
    ++numSegments;
    for (int point = numSegments; point >= index; --point)
        points[point] = points[point - 1];
    points[index].x = unit;
    points[index].y = std::clamp(position.y, 0.0f, 1.0f);
    loopStart += loopStart >= index;
    loopEnd += loopEnd >= index;
    return true;
}

bool MultiStageEnvelope::removePoint(int point) {
    if (!canRemovePoint(point) || point > numSegments)
        return false;
    std::copy(points.begin() + point + 1, points.begin() + numSegments + 1, points.begin() + point);
    --numSegments;
    loopEnd -= point <= loopEnd;
    loopStart = std::min(loopStart - (point < loopStart), loopEnd);
    return true;
}

float MultiStageEnvelope::limitUnit(int point, float unit, bool shiftsFollowers) const {
    if (point == 0)
        return 0.0f;
    const bool isFree = shiftsFollowers || point == numSegments;
    return std::min(std::max(unit, points[point - 1].x),
                    isFree ? maximumUnits : points[point + 1].x);
}

void MultiStageEnvelope::movePoint(int point, vec2 position, bool shiftsFollowers) {
    const float unit = limitUnit(point, position.x, shiftsFollowers);
    const float distance = unit - points[point].x;
    for (int follower = point + 1; shiftsFollowers && follower <= numSegments; ++follower)
        points[follower].x = std::clamp(points[follower].x + distance, unit, maximumUnits);
    points[point].x = unit;
    points[point].y = position.y;
}

int MultiStageEnvelope::dragMarker(int marker, int lowest, int highest, float unit,
                                   bool rightwards) const {
    while (rightwards && marker < highest && points[marker + 1].x < unit)
        ++marker;
    while (!rightwards && marker > lowest && points[marker - 1].x > unit)
        --marker;
    return marker;
}

void MultiStageEnvelope::dragLoopStart(float unit, bool rightwards) {
    loopStart = dragMarker(loopStart, 0, loopEnd, unit, rightwards);
}

void MultiStageEnvelope::dragLoopEnd(float unit, bool rightwards) {
    loopEnd = dragMarker(loopEnd, loopStart, numSegments, unit, rightwards);
}

void MultiStageEnvelope::stretch(float factor) {
    for (Point& point : pointsInUse())
        point.x = std::min(point.x * factor, maximumUnits);
}

void MultiStageEnvelope::turnUpsideDown() {
    for (Point& point : pointsInUse())
        point.y = 1.0f - point.y;
}

void MultiStageEnvelope::quantise(const Settings& settings) {
    for (Point& point : pointsInUse()) {
        const vec2 snapped = settings.snap({point.x, point.y});
        point.x = snapped.x;
        point.y = snapped.y;
    }
}

void MultiStageEnvelope::spaceBy(float units) {
    for (int point = 0; point <= numSegments; ++point)
        points[point].x = std::min(static_cast<float>(point) * units, maximumUnits);
}
