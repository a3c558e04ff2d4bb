// Sixteen single-cycle waves, as curves through points and as samples: the records and their edits.
#pragma once

#include "AM_View/core/AM_Port.h"
#include "Platform/AM_Geometry.h"

#include <array>
#include <bitset>

namespace WaveSet {

inline constexpr int numWaves = 16;
inline constexpr int minimumPoints = 4;
inline constexpr int maximumPoints = 32;
inline constexpr int numSamples = 128;

// The types of the two complex parameters.
inline constexpr auto curvesType = static_cast<ComplexType>(2);
inline constexpr auto valuesType = static_cast<ComplexType>(4);

namespace Smoothness {
inline constexpr float smooth = 1.0f / 3.0f;  // the tangent of a Catmull-Rom spline
inline constexpr float linear = 0.0f;
inline constexpr float peak = -1.0f;
}  // namespace Smoothness

using Selection = std::bitset<maximumPoints>;

// Where the last segment leads.
enum class Ending { periodic, atBottom };

struct Point {
    float x = 0.0f;         // 0..1 over the period, ascending
    float y = 0.0f;         // -1..1, downwards: the wave's value is -y
    float smoothIn = 0.0f;  // -1..1, of the segment that ends here
    float smoothOut = 0.0f;
};

// A cubic Hermite segment, along which x moves evenly.
struct Segment {
    vec2 start;
    vec2 end;
    float startTangent;
    float endTangent;

    vec2 at(float t) const;
};

// One wave, taken out of the record. Point `count` closes the period, and stands for point 0.
struct Curve {
    std::array<Point, maximumPoints> points;
    int count = minimumPoints;

    vec2 position(int point, Ending ending) const;
    Segment segment(int index, Ending ending) const;
    Curve towards(const Curve& other, float share) const;
    // The wave's values over one period.
    void render(std::span<float> samples, Ending ending) const;

    // The shifts of x and y that keep all selected points within their limits.
    AM_Rect findRoom(const Selection& selection) const;
    // A point that passes another takes its number, and the selection follows.
    void move(Selection& selection, vec2 shift);
    void distribute();
    void flatten();
    // Puts the selected points on the line from the first of them to the last.
    void lineUp(const Selection& selection);
};

// All waves have the same number of points. A new record is the default one, and what comes from
// outside goes through read().
struct CurveRecord {
    using Field = std::array<std::array<float, maximumPoints>, numWaves>;

    CurveRecord();
    // Fewer bytes than the record has leave its rest.
    void read(const AM_PortValue& value);

    Curve getWave(int wave) const;
    void setWave(int wave, const Curve& curve);
    Curve blend(int wave, int other, float share) const;

    bool canInsertPoint() const { return numPoints < maximumPoints; }
    bool canRemovePoint(int point) const {
        return point > 0 && point < numPoints && numPoints > minimumPoints;
    }
    // The other waves get a point on their curves. Answers the number that it has in this wave.
    int insertPoint(int wave, vec2 position, Ending ending);
    void removePoint(int point);

    Field x{};
    Field y{};
    Field smoothIn{};
    Field smoothOut{};
    int32_t numPoints = minimumPoints;
};
static_assert(sizeof(CurveRecord) == 8196);

using Samples = std::array<float, numSamples>;  // -1..1, upwards

struct ValueRecord {
    void read(const AM_PortValue& value);

    const Samples& getWave(int wave) const { return waves[wave]; }
    void setWave(int wave, const Samples& samples) { waves[wave] = samples; }
    Samples blend(int wave, int other, float share) const;

    std::array<Samples, numWaves> waves{};
};
static_assert(sizeof(ValueRecord) == 8192);

// Both keep the largest magnitude.
void blur(Samples& samples);
void sharpen(Samples& samples);
// Stretches the range of the samples and of 0 to -1..1.
void maximize(Samples& samples);

}  // namespace WaveSet
