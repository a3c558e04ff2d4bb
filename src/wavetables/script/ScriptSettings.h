// What the arguments of a wavetable script's lines set.
#pragma once

#include "AM_View/geometry/UnoSpline.h"
#include "wavetables/script/WaveFrames.h"

#include <optional>
#include <string>

namespace WaveScript {

enum class TableName { main, aux1, aux2 };
enum class Direction { forward, backward };

struct Interpolation {
    enum class Type { none, switchOver, crossfade, spectrum, zeroPhase, morph1, morph2 };
    enum class Weighting { none, level, distance, both };

    Type type = Type::none;
    Weighting weighting = Weighting::level;
    float threshold = -60.0f;  // dB: weaker peaks don't move
    int snippets = 500;        // the most peaks of a frame that move
};

struct Normalization {
    enum class Metric { rms, peak, average, peakToPeak };
    enum class Base { each, all };

    Metric metric = Metric::rms;
    Base base = Base::each;
    float level = 0.0f;  // dB
};

struct Envelope {
    enum class Curve { linear, exponential, quadric, logarithmic };
    static constexpr int segmentCount = 8;

    double evaluateEnvelope(double x) const;

    Curve curve = Curve::linear;
    std::array<float, segmentCount> times{100, 100, 100, 100, 100, 100, 100, 100};
    std::array<float, segmentCount + 1> levels{};
};

struct CurveSettings {
    int id = 1;
    float morphPosition = 0.0f;
    UnoSpline::MorphMode morphMode = UnoSpline::MorphMode::peaksAndValleys;
    // Of a fit.
    int maxPoints = 15;
    int simplifyTo = frameSize;
    int maxRounds = 100;
    float maxError = 0.00001f;
};

// Pairs of bit patterns, as "3F800000/0".
struct PointTexts {
    std::optional<std::string> position, inHandle, outHandle, morphTarget;
};

// The starting values are the arguments' defaults.
struct Settings {
    std::optional<std::string> value;  // the line's text, formula or file name
    int numFrames = mostFrames;
    int startFrame = 0;
    int endFrame = mostFrames - 1;
    int otherFrame = 0;  // "From" of Import, "To" of Move
    int lowestBin = 1;
    int highestBin = binCount - 1;
    int seed = 0;
    Blend blend = Blend::replace;
    Direction direction = Direction::forward;
    TableName source = TableName::main;
    TableName target = TableName::main;
    Interpolation interpolation;
    Normalization normalization;
    Envelope envelope;
    int maxHarmonics = 32;
    float scriptifyThreshold = -60.0f;  // dB
    CurveSettings curve;
    PointTexts point;
};

}  // namespace WaveScript
