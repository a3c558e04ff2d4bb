// The morph logic that pairs peaks with peaks and valleys with valleys.
#include "AM_STD/AM_Trace.h"
#include "AM_View/geometry/AM_SplineMorph.h"

namespace UnoSpline {
namespace {

// A peak or a valley; a plateau reaches from `first` to `last`.
struct Extremum {
    int first = 0;
    int last = 0;
    // Merging can replace this with the level of a neighbour, so it needn't be the y of the point
    // at `first`.
    float value = 0.0f;
    bool isPeak = false;
};
using Extrema = std::vector<Extremum>;

Extremum valleyAtEnd(const Array& curve) {
    return {curve.numPoints - 1, curve.numPoints - 1, curve.points().back().position.y, false};
}

// The curve counts as periodic: the last point comes before the first.
Extrema findExtrema(const Array& curve) {
    Extrema found;
    // The furthest point so far in the present direction. It is replaced while the curve goes on
    // the same way and is stored once the curve turns. The levels 0, 1, 1, 0 give a peak from 1 to
    // 2 and a valley at 3.
    std::optional<Extremum> open;
    float previous = curve.points().back().position.y;
    for (int i = 0; i < curve.numPoints; ++i) {
        const float y = curve.Points[i].position.y;
        if (y != previous) {
            const bool isRising = y > previous;
            if (open && open->isPeak != isRising) {
                found.push_back(*open);
            }
            open = Extremum{i, i, y, isRising};
        } else if (open) {
            open->last = i;
        }
        previous = y;
    }
    // A level curve never opens an extremum, so it gets a peak at its first point and, below, a
    // valley at its last. The list therefore holds at least two entries, with peaks and valleys
    // taking turns.
    found.push_back(open.value_or(Extremum{0, 0, curve.Points[0].position.y, true}));
    if (found.size() == 1) {
        found.push_back(valleyAtEnd(curve));
    }
    return found;
}

std::ptrdiff_t countPeaks(const Extrema& list) {
    return std::ranges::count(list, true, &Extremum::isPeak);
}

struct Weakest {
    std::size_t index = 0;
    // Stays infinite if the list has no extremum of the wanted kind, so that kind loses the
    // comparison of significance.
    float significance = std::numeric_limits<float>::infinity();
};

Weakest findWeakest(const Extrema& list, bool isPeak) {
    const std::size_t count = list.size();
    Weakest weakest;
    for (std::size_t i = 0; i < count; ++i) {
        // The list is a ring, and adding `count` keeps the unsigned index from wrapping below
        // zero. A peak of 1 between valleys of 0 and 0.4 has 0.2 around it and a significance of
        // 0.8.
        const float around =
            (list[(i + 1) % count].value + list[(i + count - 1) % count].value) / 2;
        const float significance = std::abs(list[i].value - around);
        if (list[i].isPeak == isPeak && significance < weakest.significance) {
            weakest = {i, significance};
        }
    }
    return weakest;
}

// An inner extremum goes with its successor, and its two neighbours become one.
void removeLeastSignificant(Extrema& list) {
    const auto isInside = [&](Weakest at) { return at.index > 0 && at.index + 1 < list.size(); };
    const Weakest peak = findWeakest(list, true);
    const Weakest valley = findWeakest(list, false);
    // An inner extremum is preferred to one at an end of the list. If both or neither are inside,
    // the less significant goes, and the valley on a tie.
    const bool takesPeak = isInside(peak) != isInside(valley)
                               ? isInside(peak)
                               : peak.significance < valley.significance;
    const Weakest chosen = takesPeak ? peak : valley;
    const auto gone = list.begin() + static_cast<std::ptrdiff_t>(chosen.index);
    if (!isInside(chosen)) {
        // At an end, one entry can go alone without two of a kind becoming neighbours.
        list.erase(gone);
        return;
    }
    Extremum& merged = gone[-1];
    const Extremum& after = gone[1];
    // Between two valleys the lower level survives, between two peaks the higher. Taking the peak
    // from 0, 0.5, 0.4 leaves one valley of 0 that reaches from the start of the first to the end
    // of the second.
    merged.value =
        takesPeak ? std::min(merged.value, after.value) : std::max(merged.value, after.value);
    merged.last = after.last;
    list.erase(gone, gone + 2);
}

void evenOut(Extrema& source, Extrema& target) {
    // Taking an inner extremum costs one peak and one valley. Taking a valley at an end leaves the
    // number of peaks as it was, and another round follows.
    while (countPeaks(source) != countPeaks(target)) {
        removeLeastSignificant(countPeaks(source) > countPeaks(target) ? source : target);
    }
    // With equally many peaks, a valley at the start of only one list would shift all its partners
    // by one. Once it is gone, the same index means the same kind in both lists.
    if (!source.empty() && !target.empty() && source[0].isPeak != target[0].isPeak) {
        Extrema& startsLow = source[0].isPeak ? target : source;
        startsLow.erase(startsLow.begin());
    }
}

// Spreads pairs evenly from the cursor up to and including `goal`.
void addInterConnects(std::vector<MorphMatch>& matches, MorphMatch& cursor, MorphMatch goal) {
    // The longer of the two ways sets the number of pairs, so the index on the shorter way
    // repeats.
    const int steps = std::max(goal.source - cursor.source, goal.target - cursor.target);
    for (int step = 1; step <= steps; ++step) {
        const auto between = [&](int from, int to) {
            // Integer division that rounds to the nearest index. From {0, 0} to {4, 2} the pairs
            // are {1, 1}, {2, 1}, {3, 2} and {4, 2}.
            return (2 * (from * steps + (to - from) * step) + steps) / (2 * steps);
        };
        matches.push_back(
            {between(cursor.source, goal.source), between(cursor.target, goal.target)});
    }
    if (steps != 0) {
        cursor = goal;
    }
}

void startAtZero(Array& curve, const char* name) {
    // This changes the stored curve itself, but moves only its first point.
    if (float& x = curve.Points[0].position.x; x != 0.0f) {
        AM_STD::trace("%s[0].x() is %.7f", name, x);
        x = 0.0f;
    }
}

}  // namespace

void PeaksAndValleys_Morph::pairPoints() {
    startAtZero(data.target, "L");
    startAtZero(data.source, "U");
    Extrema source = findExtrema(data.source);
    Extrema target = findExtrema(data.target);
    evenOut(source, target);
    const std::size_t count = std::max(source.size(), target.size());
    // After evenOut the lists differ by no more than a closing valley, which is filled in here at
    // the last point of the curve.
    source.resize(count, valleyAtEnd(data.source));
    target.resize(count, valleyAtEnd(data.target));

    MorphMatch cursor;
    data.matches.push_back(cursor);
    for (std::size_t i = 0; i < count; ++i) {
        // Going to the start of a plateau and then to its end spreads the points of one plateau
        // over those of the other.
        addInterConnects(data.matches, cursor, {source[i].first, target[i].first});
        addInterConnects(data.matches, cursor, {source[i].last, target[i].last});
    }
    // Covers the points behind the last extremum, and adds nothing if both curves have already
    // reached their ends.
    addInterConnects(data.matches, cursor, {data.source.numPoints - 1, data.target.numPoints - 1});
}

}  // namespace UnoSpline
