// The search for the two handles with which one segment best follows its samples.
#include "AM_STD/AM_Trace.h"
#include "AM_View/geometry/AM_CurveFitting.h"

#include <map>

namespace {

using HandleMode = SplineFitter::HandleMode;

// A segment's end handle is measured from its far corner, so that both point inwards.
vec2 fromFarCorner(vec2 handle) {
    return vec2{1.0f, 1.0f} - handle;
}

// The RMS vertical error of segments between two fixed ends. Only the controls' x decide at which
// t a sample lies, and the squared error is a quadratic in their y: so the samples are walked once
// for each pair of x, whatever y are tried with it.
class SegmentErrors {
public:
    SegmentErrors(AM_PathView subset, vec2 from, vec2 to) : start(from), box(to - from) {
        std::ranges::copy_if(subset, std::back_inserter(inside),
                             [&](vec2 sample) { return from.x <= sample.x && sample.x <= to.x; });
        parameters.resize(inside.size(), -1.0);
    }

    float fitError(vec2 outHandle, vec2 inHandle) {
        if (inside.empty()) {
            return 0.0f;
        }
        const auto [entry, isNew] = known.try_emplace({outHandle.x, inHandle.x});
        if (isNew) {
            entry->second = sumUp(outHandle.x, inHandle.x);
        }
        const Sums& sums = entry->second;
        const double a = double{outHandle.y} * box.y;
        const double b = double{inHandle.y} * box.y;
        const double squared = sums.rr - 2 * (a * sums.ra + b * sums.rb) + a * a * sums.aa +
                               2 * a * b * sums.ab + b * b * sums.bb;
        return static_cast<float>(std::sqrt(std::max(squared, 0.0) / std::ssize(inside)));
    }

private:
    // Sums of products of r, what the ends leave of a sample, and the weights of the two controls.
    struct Sums {
        double rr = 0, ra = 0, rb = 0, aa = 0, ab = 0, bb = 0;
    };

    // Each solve starts where the last candidate's ended, which is seldom more than a step away.
    Sums sumUp(float outX, float inX) {
        const UnoSpline::Segment unit{{0.0f, 0.0f}, {outX, 0.0f}, {inX, 0.0f}, {1.0f, 0.0f}};
        Sums sums;
        for (std::size_t i = 0; i < inside.size(); ++i) {
            const double x = box.x > 0.0f ? (inside[i].x - start.x) / box.x : 0.0;
            const double t = parameters[i] = UnoSpline::findTForX(unit, x, parameters[i]);
            const double a = 3 * (1 - t) * (1 - t) * t;
            const double b = 3 * (1 - t) * t * t;
            const double r = double{inside[i].y} - start.y - t * t * t * box.y;
            sums = {sums.rr + r * r, sums.ra + r * a, sums.rb + r * b,
                    sums.aa + a * a, sums.ab + a * b, sums.bb + b * b};
        }
        return sums;
    }

    vec2 start;
    vec2 box;
    AM_Path inside;
    std::vector<double> parameters;
    std::map<std::pair<float, float>, Sums> known;
};

AM_Path buildCandidates(float step, vec2 handle, HandleMode mode, vec2 tangent) {
    if (mode == HandleMode::keep) {
        return {handle};
    }
    if (mode == HandleMode::alongTangent && tangent != vec2{}) {
        const vec2 longer = tangent * (handle.length() + step);
        return {tangent * std::max(handle.length() - step, 0.0f),
                longer / std::max({longer.x, longer.y, 1.0f})};
    }
    const auto corner = [&](float dx, float dy) {
        return vec2{std::clamp(handle.x + dx, 0.0f, 1.0f), std::clamp(handle.y + dy, 0.0f, 1.0f)};
    };
    return {corner(-step, -step), corner(-step, step), corner(step, -step), corner(step, step),
            handle};
}

}  // namespace

float SplineFitter::runApproximate(int index, float maxError) {
    constexpr std::size_t fewestSamples = 3;
    constexpr float firstStep = 0.25f;
    constexpr float smallestStep = 1e-14f;
    if (index < 0 || index + 1 >= curve.numPoints) {
        return 0.0f;
    }
    UnoSpline::Point& start = curve.Points[index];
    UnoSpline::Point& end = curve.Points[index + 1];
    const AM_Path subset = getSampleSubset(start.position.x, end.position.x, maxSubset);
    const HandleMode startMode = std::exchange(modeA, HandleMode::free);
    const HandleMode endMode = std::exchange(modeB, HandleMode::free);
    if (subset.size() < fewestSamples) {
        AM_STD::trace("runApproximate %d has only %d subsamples", index,
                      static_cast<int>(subset.size()));
        if (startMode == HandleMode::free) {
            reflectHandles(index);
        }
        return 0.0f;
    }

    SegmentErrors errors(subset, start.position, end.position);
    const vec2 startTangent = start.outHandle.normalized();
    const vec2 endTangent = fromFarCorner(end.inHandle).normalized();
    float best = errors.fitError(start.outHandle, end.inHandle);
    float step = firstStep;
    for (int round = 0; round < iterations && step >= smallestStep && effort > 0; ++round) {
        effort -= std::ssize(subset);
        const float before = best;
        const AM_Path ends =
            buildCandidates(step, fromFarCorner(end.inHandle), endMode, endTangent);
        for (const vec2 out : buildCandidates(step, start.outHandle, startMode, startTangent)) {
            for (const vec2 in : ends) {
                if (const float error = errors.fitError(out, fromFarCorner(in)); error < best) {
                    best = error;
                    start.outHandle = out;
                    end.inHandle = fromFarCorner(in);
                }
            }
        }
        if (best < maxError) {
            break;
        }
        if (best == before && round > 0) {
            step *= 2.0f / 3.0f;
        }
    }
    return best;
}

// With too few samples to go by, the segment continues the directions of its neighbours.
void SplineFitter::reflectHandles(int index) {
    constexpr float longestHandle = 0.5f;
    const auto at = [&](int offset) {
        return curve.Points[(index + offset + curve.numPoints) % curve.numPoints].position;
    };
    const auto shortened = [&](vec2 handle) {
        return handle.normalized() * std::min(handle.length(), longestHandle);
    };
    const UnoSpline::Handles handles = UnoSpline::normalizeSegment(
        {at(0), at(0) * 2.0f - at(-1), at(1) * 2.0f - at(2), at(1)}, true);
    curve.Points[index].outHandle = shortened(handles.out);
    curve.Points[index + 1].inHandle = fromFarCorner(shortened(fromFarCorner(handles.in)));
}
