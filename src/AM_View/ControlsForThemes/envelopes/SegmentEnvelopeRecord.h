// The record of a segment envelope, and the curves of its segments.
#pragma once

#include "AM_View/core/AM_Port.h"
#include "AM_View/geometry/AM_SplineArray.h"

#include <array>

// Eight groups of four positions. A segment starts at every active position and reaches to the
// next one. A new record is the default one, and what comes from outside goes through read().
struct SegmentEnvelopeRecord {
    static constexpr int numPositions = 32;
    static constexpr int groupSize = 4;
    static constexpr int numShapes = 3;
    static constexpr float maximumRatchet = 4.0f;
    enum Shape : int32_t { saw, square, triangle };

    template <typename Value>
    using Field = std::array<Value, numPositions>;

    SegmentEnvelopeRecord();
    // Fewer bytes than the record has leave its rest.
    void read(const AM_PortValue& value);
    bool operator==(const SegmentEnvelopeRecord&) const = default;

    // False outside the positions; always true of a group's first.
    bool segmentActive(int inSegment) const;
    // In positions.
    int segmentWidth(int position) const;
    // The nearest active position before or behind, for a direction of -1 or +1.
    std::optional<int> findNeighbour(int position, int direction) const;

    std::array<uint32_t, 2> header{};
    Field<int32_t> shape{};
    Field<int32_t> active{};
    Field<float> curve{};     // -1..1: the bend, or where a square steps
    Field<float> minLevel{};  // 0..1
    Field<float> maxLevel{};
    Field<float> ratchet{};  // how often the shape repeats
    Field<uint32_t> reserved{};
};
static_assert(sizeof(SegmentEnvelopeRecord) == 904);

// Replaces the curve by that of the segment at a position: x from 0 to 1, and y the level.
void buildSegmentCurve(AM_SplineArray& curve, const SegmentEnvelopeRecord& record, int position);

// Repeats the curve within its width. Between whole numbers a gap opens at the level, out of which
// the next copy then grows.
void applyRatchet(AM_SplineArray& curve, float ratchet, float level);
