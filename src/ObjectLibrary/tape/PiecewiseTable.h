// Curves that are given by points, with straight lines between them.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <span>

// What `read` makes of the two entries on either side of x, mixed; entries are sorted by their x.
// Beyond the ends, the outermost entry holds.
template <typename Entry, typename Read>
auto interpolateEntries(std::span<const Entry> entries, float x, Read read) {
    const auto next = std::upper_bound(entries.begin(), entries.end(), x,
                                       [](float key, const Entry& entry) { return key < entry.x; });
    if (next == entries.begin())
        return read(entries.front());
    auto result = read(next[-1]);
    if (next != entries.end()) {
        const auto end = read(*next);
        const float share = (x - next[-1].x) / (next->x - next[-1].x);
        for (size_t i = 0; i < result.size(); ++i)
            result[i] += share * (end[i] - result[i]);
    }
    return result;
}

// Several curves over the same x.
template <size_t numValues>
struct PiecewiseTable {
    struct Point {
        float x;
        std::array<float, numValues> values;
    };
    std::span<const Point> points;

    std::array<float, numValues> read(float x) const {
        return interpolateEntries(points, x, [](const Point& point) { return point.values; });
    }
};

// Surfaces: a table for each of some positions on the second axis.
template <size_t numValues>
struct PiecewiseTable2D {
    struct Row {
        float x;
        PiecewiseTable<numValues> curve;
    };
    std::span<const Row> rows;

    std::array<float, numValues> read(float rowPosition, float curvePosition) const {
        return interpolateEntries(rows, rowPosition,
                                  [=](const Row& row) { return row.curve.read(curvePosition); });
    }
};
