// The curve record: cubic segments through at most 256 points in ascending order of x.
#pragma once

#include "AM_View/geometry/UnoSpline_Segment.h"

#include <array>
#include <optional>
#include <string_view>

namespace UnoSpline {

// With these handles a segment is a straight line.
inline constexpr vec2 straightOutHandle{1.0f / 3.0f, 1.0f / 3.0f};
inline constexpr vec2 straightInHandle{2.0f / 3.0f, 2.0f / 3.0f};

struct Point {
    enum Flag : uint16_t {
        first = 0x01,
        last = 0x02,
        hasMorphTarget = 0x04,
        loopStart = 0x08,
        loopEnd = 0x10,
        selected = 0x20,
        segmentSelected = 0x40,  // the segment that starts here
    };

    vec2 position{};
    // The control points of the segments that end and that start here, each as fractions of the
    // box from that segment's start to its end.
    vec2 inHandle = straightInHandle;
    vec2 outHandle = straightOutHandle;
    vec2 morphTarget{};
    uint16_t flags = 0;
    int16_t indexUnsorted = 0;  // the point's number before the last sort

    bool operator==(const Point&) const = default;
    bool has(Flag flag) const { return (flags & flag) != 0; }
    void set(unsigned mask, bool isOn) {
        flags = static_cast<uint16_t>(isOn ? flags | mask : flags & ~mask);
    }
    int getIndexUnsorted() const { return indexUnsorted; }
};
static_assert(sizeof(Point) == 36);

Segment segmentFromPoints(const Point& start, const Point& end);
// Answers the point at t between the two, and changes their handles so that the shape stays.
Point splitPointSegment(Point& start, Point& end, float t);

enum class MorphMode : int32_t { crossfade, pointByPoint, closestX, closestXAndY, peaksAndValleys };

// A plain value whose bytes are also its stored form. Edits may leave it in any order: sort it if
// they may have, and sanitize it before it is drawn, stored or morphed.
struct Array {
    static constexpr int maximumPoints = 256;
    static constexpr std::size_t recordSize = 9328;

    enum Option : uint32_t {
        startAtEndLevel = 0x02,
        endAtStartLevel = 0x04,
        endAtZero = 0x08,
    };
    enum class SortMode {
        renumber = 1,
        keepNumbers,
        checkNumbers,  // keeps them, and traces if they weren't the points' positions
    };

    // The one way in for bytes from a preset or the clipboard: nothing unless they are a curve
    // whose counts are within bounds and whose numbers are finite.
    static std::optional<Array> fromBytes(std::span<const std::byte> bytes);

    // The points in use.
    std::span<Point> points() { return {Points.data(), static_cast<std::size_t>(numPoints)}; }
    std::span<const Point> points() const {
        return {Points.data(), static_cast<std::size_t>(numPoints)};
    }
    bool isFull() const { return numPoints >= maximumPoints; }

    float getWidth() const;
    // At a vertical step `upper` chooses the level. Outside the curve it gives 0, and else 1.
    float getValueAtX(float x, bool upper) const;

    // Behind the point `after`; with -1, or behind the last point, in the order of x. Answers the
    // point's position, or -1 when the curve is full.
    int insertPoint(Point point, int after = -1);
    // Leaves flags and numbers as they are.
    void removePoint(int index);
    // Adds a point without changing the shape; false if there is one, no room or no segment.
    bool splitAtX(float x);
    // Cuts off what lies outside.
    void splitAtRange(float from, float to);

    // Stable, by x.
    void sortPoints(SortMode mode = SortMode::renumber);
    // Removes needless points, applies the options and marks the first and the last point.
    void sanitize();
    // Marks the segments whose two ends are selected; answers how many.
    int updateSegmentSelection();

    // Morphing works on handles that are positions.
    void handlesToAbsolute();
    void handlesToRelative();

    std::array<char, 4> magic{'A', ':', ':', 'U'};
    uint32_t version = 1;
    uint64_t size = recordSize;
    uint64_t pointSize = sizeof(Point);
    uint32_t reserved1 = 0;
    int32_t numPoints = 0;
    uint32_t capacity = maximumPoints;
    std::array<Point, maximumPoints> Points{};
    std::array<uint32_t, 8> reserved2{};
    MorphMode morphMode = MorphMode::peaksAndValleys;
    float easeIn = 0.0f;
    float easeOut = 0.0f;
    float loopStart = 0.0f;
    float loopEnd = 0.0f;
    std::array<uint32_t, 2> reserved3{};
    int32_t curvePosition = 0;  // its place in a set of curves, 0..100
    uint32_t flags = 0;         // the options above, and those of the curve editor
    int32_t regionFirst = 0;
    int32_t regionLast = -1;  // below regionFirst: up to the last point
};
static_assert(sizeof(Array) == Array::recordSize);

// Traces the curve as source code.
void dumpAsCode(const Array& curve, std::string_view name);

}  // namespace UnoSpline
