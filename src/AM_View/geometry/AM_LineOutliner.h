// Turns lines of some width into polygons that can be filled.
#pragma once

#include "AM_View/geometry/AM_Path.h"

// Keeps its storage from line to line.
class AM_LineOutliner {
public:
    enum class Cap { butt, square, round };
    enum class Join { miter, bevel, round };

    // A miter that would reach further than miterFactor / 2 half widths is cut off there.
    explicit AM_LineOutliner(Cap cap = Cap::butt, Join join = Join::miter, float miterFactor = 3.0f)
        : cap_(cap), join_(join), miterFactor_(miterFactor) {}

    // Replaces the outline by one polygon for each sub-path that has a length; a closed one gives
    // two rings that are wound against each other.
    void outlineLines(AM_PathView path, AM_Path& outline, float width, bool isClosed);

private:
    void takeDistinctPoints(AM_PathView line, bool isClosed);
    void outlineOpenLine(AM_Path& outline);
    void outlineClosedLine(AM_Path& outline);
    void addCap(AM_Path& side, vec2 point, vec2 outwards) const;
    void addJoint(vec2 previous, vec2 corner, vec2 next);
    void addMiter(AM_Path& side, vec2 corner, vec2 incoming, vec2 outgoing, float offset) const;
    void addBluntJoin(AM_Path& side, vec2 corner, vec2 incoming, vec2 outgoing, float offset) const;

    Cap cap_;
    Join join_;
    float miterFactor_;
    float halfWidth_ = 0.0f;
    AM_Path points_;
    AM_Path leftSide_;
    AM_Path rightSide_;
};

// Replaces the outline by a polygon at a distance around a polyline, with blunt ends and without
// miters: quick, and good for smooth lines. Fewer than two points give none.
void outlinePath(AM_PathView line, float distance, AM_Path& outline);
