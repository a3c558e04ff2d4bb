// The record of a multistage envelope, and the edits that keep it in order.
#pragma once

#include "AM_View/core/AM_Port.h"
#include "AM_View/geometry/UnoSpline_Segment.h"

#include <array>

// A chain of points over a time axis of units. Every instance is within its limits: a new one is
// the default envelope, and what comes from outside goes through read().
struct MultiStageEnvelope {
    static constexpr int maximumSegments = 32;
    static constexpr float maximumUnits = 128.0f;

    // The segment that starts at a point has its shape; of the two amounts the larger one counts.
    struct Point {
        float x = 0.0f;       // in units, ascending
        float y = 0.0f;       // 0..1
        float sCurve = 0.0f;  // -1..1
        float bend = 0.0f;    // -1..1
    };

    enum class DragMode { single, shift, draw };

    // What the editor remembers with each envelope. A snap of 0 is off.
    struct Settings {
        DragMode dragMode = DragMode::shift;
        int unitSnap = 0;   // divisions of a unit
        int valueSnap = 0;  // steps from 0 to 1

        vec2 snap(vec2 position) const;
    };

    MultiStageEnvelope();
    // Fewer bytes than the record has leave its rest.
    void read(const AM_PortValue& value);

    Settings getSettings() const;
    void setSettings(const Settings& settings);

    std::span<Point> pointsInUse() { return std::span(points).first(numSegments + 1); }
    vec2 position(int point) const { return {points[point].x, points[point].y}; }
    float length() const { return points[numSegments].x; }
    UnoSpline::Segment segment(int index) const;

    // False, and nothing changes, for a full envelope; for its first point and its only segment.
    bool insertPoint(vec2 position);
    bool removePoint(int point);
    bool canRemovePoint(int point) const { return point > 0 && numSegments > 1; }
    // The nearest unit to which the point may go, alone or with all that follow it.
    float limitUnit(int point, float unit, bool shiftsFollowers) const;
    void movePoint(int point, vec2 position, bool shiftsFollowers);
    // The marker passes every point that the unit has passed, rightwards or leftwards.
    void dragLoopStart(float unit, bool rightwards);
    void dragLoopEnd(float unit, bool rightwards);

    void stretch(float factor);
    void turnUpsideDown();
    void quantise(const Settings& settings);
    void spaceBy(float units);

    uint32_t reserved1 = 0;
    int32_t numSegments = 16;
    int32_t loopStart = 4;  // both are numbers of points
    int32_t loopEnd = 12;
    uint32_t editorSettings = 0;
    uint32_t reserved2[3] = {};
    std::array<Point, maximumSegments + 1> points;

private:
    int dragMarker(int marker, int lowest, int highest, float unit, bool rightwards) const;
};
static_assert(sizeof(MultiStageEnvelope) == 560);
