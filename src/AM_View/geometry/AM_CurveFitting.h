// Turns a list of samples into a curve of few points that follows them.
#pragma once

#include "AM_View/geometry/UnoSpline.h"

#include <cstdint>
#include <limits>

// Fill `samples`, adjust the settings, call one method and read `curve`.
class SplineFitter {
public:
    // What the search may do to a handle.
    enum class HandleMode { keep, alongTangent, free };

    // Adds a point at the worst sample and fits the handles around it, until no sample is further
    // off than maxError or the curve has maxPoints (0: a third of the samples). A curve that has
    // exactly two points is taken as the start.
    void approximateSamples(int maxPoints, float maxError);
    // Fits the handles of the segment that starts at this point; answers its RMS error.
    float runApproximate(int index, float maxError);
    // Straight segments: through the samples that matter most, or with `lengthMode` through points
    // at equal distances along them.
    void resampleByLength(int maxPoints, float tolerance);
    // The same with rounded corners.
    void resampleSplineByLength(int maxPoints, float tolerance);

    // The samples that cover a range of x; of too many, those that best keep the shape.
    AM_Path getSampleSubset(float x0, float x1, int maxCount) const;

    AM_Path samples;  // in ascending x
    UnoSpline::Array curve;
    int iterations = 100;  // most search steps for one segment
    // Most samples that all steps together may look at; each fit leaves what it hasn't used.
    std::int64_t effort = std::numeric_limits<std::int64_t>::max();
    HandleMode modeA = HandleMode::free;  // of the next segment's start; then free again
    HandleMode modeB = HandleMode::free;  // of its end
    bool closestInitial = false;          // errors are distances to the curve from the start
    bool lengthMode = false;
    bool chordMode = false;  // errors are distances to the chord, not vertical ones
    int maxSubset = 2048;

private:
    // The segment that holds an x, and the number of its first point.
    struct Found {
        int start = 0;
        UnoSpline::Segment segment;
    };

    std::optional<Found> findSegment(float x) const;
    float sampleError(vec2 sample) const;
    void measure(std::vector<float>& errors, float x0, float x1) const;
    std::size_t findWorstSample(std::vector<float>& errors);
    void reflectHandles(int index);
    void finishFit();
    void keepImportantSamples(int maxPoints, float tolerance);
    void placeAtEqualLengths(int maxPoints);

    bool closestMode = false;
};
