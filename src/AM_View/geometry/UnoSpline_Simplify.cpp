// Removing the points of a curve that its shape can do without.
#include "AM_View/geometry/AM_PlaneGeometry.h"
#include "AM_View/geometry/UnoSpline_Shaping.h"

#include <bit>
#include <map>

namespace UnoSpline {
namespace {

// One segment in place of the two around a point.
struct JoinedSegment {
    Handles handles{{0.5f, 0.5f}, {0.5f, 0.5f}};
    // Larger than any tolerance simplifyCurve uses, so a pair for which no candidate does better
    // keeps its middle point.
    float error = 1.0f;  // root mean square of its distance from them
};

// Finds the single segment that comes closest to two adjoining ones. join samples the pair as a
// chain of short edges, fitToSamples searches for the best handles, and sumOfSquares rates each
// candidate against that chain. samples_ is scratch space for the pair being fitted, so join must
// fill it before a fit.
class SegmentJoiner {
public:
    // A fit doesn't depend on the tolerance, so each is made once.
    const JoinedSegment& join(const Point& left, const Point& middle, const Point& right) {
        const std::array halves{segmentFromPoints(left, middle), segmentFromPoints(middle, right)};
        // The key is the exact bits of both segments, so a neighbour with a changed position or
        // handle leads to a new fit.
        const auto [entry, isNew] = fits_.try_emplace(std::bit_cast<Key>(halves));
        if (isNew) {
            // Both halves write sample 32, the point they share, which makes 65 samples and 64
            // edges.
            for (int k = 0; k <= samplesPerHalf; ++k) {
                const float t = static_cast<float>(k) / samplesPerHalf;
                samples_[k] = cubicPointAt(halves[0], t);
                samples_[samplesPerHalf + k] = cubicPointAt(halves[1], t);
            }
            entry->second = fitToSamples(left, right);
        }
        return entry->second;
    }

private:
    using Key = std::array<uint32_t, 16>;
    static constexpr int samplesPerHalf = 32;
    static constexpr int numEdges = 2 * samplesPerHalf;
    // At t = 1/32 to 31/32; the ends are left out because every candidate shares them with the
    // samples.
    static constexpr int numProbes = 31;

    // Each of the four fractions tries a step down, none and a step up; then the step is halved.
    JoinedSegment fitToSamples(Point start, Point end) const {
        constexpr int numRounds = 12;
        constexpr int numCombinations = 81;
        JoinedSegment best;
        // Stands for a mean square of 1 and so agrees with the default error.
        float bestSum = numProbes;
        float step = 0.25f;
        // The steps 0.25, 0.125 and so on add up to less than 0.5, so fractions that start at 0.5
        // stay between 0 and 1 and the handles inside the box.
        for (int round = 0; round < numRounds; ++round, step /= 2.0f) {
            const Handles centre = best.handles;
            for (int combination = 0; combination < numCombinations; ++combination) {
                // Reads the combination as four digits in base 3, each giving -1, 0 or +1 steps.
                // 47 is 1202, so the out handle moves by (+1, -1) and the in handle by (+1, 0).
                const auto move = [&](int digit) {
                    return step * static_cast<float>(combination / digit % 3 - 1);
                };
                start.outHandle = centre.out + vec2{move(1), move(3)};
                end.inHandle = centre.in + vec2{move(9), move(27)};
                const float sum = sumOfSquares(segmentFromPoints(start, end), bestSum);
                if (sum < bestSum) {
                    bestSum = sum;
                    best = {{start.outHandle, end.inHandle}, std::sqrt(sum / numProbes)};
                }
            }
        }
        return best;
    }

    // Probes and samples run the same way, so each search starts at the last one's edge.
    float sumOfSquares(const Segment& candidate, float limit) const {
        float sum = 0.0f;
        int edge = 0;
        for (int k = 1; k <= numProbes && sum < limit; ++k) {
            const vec2 probe = cubicPointAt(candidate, static_cast<float>(k) / (numProbes + 1));
            float nearest = squareToEdge(probe, edge);
            for (int next = edge + 1; next < numEdges; ++next) {
                const float there = squareToEdge(probe, next);
                if (there <= nearest) {
                    nearest = there;
                    edge = next;
                } else if (samples_[next].x > probe.x) {
                    break;
                }
            }
            sum += nearest;
        }
        // After an early stop this is a partial sum, but at least `limit`, so the caller rejects
        // the candidate.
        return sum;
    }

    float squareToEdge(vec2 point, int edge) const {
        return pointToSegmentOffset(point, samples_[edge], samples_[edge + 1]).lengthSquared();
    }

    std::array<vec2, numEdges + 1> samples_;
    // A map keeps its entries in place, so references returned by join outlast later fits.
    std::map<Key, JoinedSegment> fits_;
};

// The curve's ends keep their x.
void mergeClosePoints(Array& curve, float distance) {
    for (int i = 1; i < curve.numPoints && curve.numPoints > 2;) {
        Point& kept = curve.Points[i - 1];
        const Point& point = curve.Points[i];
        if (!isSelected(curve, i - 1) || !isSelected(curve, i) ||
            (point.position - kept.position).length() >= distance) {
            ++i;
            continue;
        }
        const vec2 middle = kept.position.towards(point.position, 0.5f);
        const bool isLast = i == curve.numPoints - 1;
        kept.position = {i == 1 ? kept.position.x : isLast ? point.position.x : middle.x, middle.y};
        // The segment between the two vanishes: the merged point keeps its own in handle and takes
        // the other's out handle. This must precede the removal, which changes what `point` refers
        // to.
        kept.outHandle = point.outHandle;
        curve.removePoint(i);
        // Steps back because the merged point has moved and may now be close to its left
        // neighbour.
        i = std::max(i - 1, 1);
    }
}

// Of the selected points, those between unselected ones or those between selected ones.
int removeRedundantPoints(Array& curve, SegmentJoiner& joiner, float tolerance, bool isolated) {
    const int before = curve.numPoints;
    for (int count = 0; count != curve.numPoints;) {
        count = curve.numPoints;
        for (int i = 1; i + 1 < curve.numPoints; ++i) {
            Point& left = curve.Points[i - 1];
            Point& right = curve.Points[i + 1];
            const float level = curve.Points[i].position.y;
            // A point with one selected and one unselected neighbour fits neither mode. Peaks and
            // dips stay too: between levels 0.2 and 0.3, with tolerance 0.1, a point at 0.9 is
            // kept and one at 0.35 may go.
            if (!isSelected(curve, i) || isSelected(curve, i - 1) == isolated ||
                isSelected(curve, i + 1) == isolated ||
                level < std::min(left.position.y, right.position.y) - tolerance ||
                level > std::max(left.position.y, right.position.y) + tolerance)
                continue;
            const JoinedSegment& joined = joiner.join(left, curve.Points[i], right);
            if (joined.error <= tolerance) {
                // Set before the removal, after which `right` would refer to a different point.
                left.outHandle = joined.handles.out;
                right.inHandle = joined.handles.in;
                curve.removePoint(i);  // which skips its successor in this pass
            }
        }
    }
    return before - curve.numPoints;
}

}  // namespace

void simplifyCurve(Array& curve) {
    constexpr float mergeDistance = 0.01f;
    constexpr float isolatedStep = 0.1f;
    constexpr int numIsolatedSteps = 4;
    constexpr float innerStep = 0.01f;
    constexpr int numInnerSteps = 49;

    const SelectionOrAll selection(curve, 1);
    SegmentJoiner joiner;
    mergeClosePoints(curve, mergeDistance);
    for (int k = 1; k <= numIsolatedSteps; ++k)
        removeRedundantPoints(curve, joiner, static_cast<float>(k) * isolatedStep, true);
    // Stops at the smallest tolerance that removes anything, so each call thins the inner points
    // gently and a further call can go on. The shared joiner makes the repeated passes cheap.
    for (int k = 1; k <= numInnerSteps; ++k) {
        if (removeRedundantPoints(curve, joiner, static_cast<float>(k) * innerStep, false) > 0)
            break;
    }
}

}  // namespace UnoSpline
