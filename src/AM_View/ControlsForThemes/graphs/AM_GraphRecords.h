// The records in which an engine publishes what its graphs show, and their checked readers.
#pragma once

#include "Platform/AM_Geometry.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

// No reader looks beyond its bytes. Counts are limited to what is there, texts are ended, and what
// is no number becomes 0. The readers keep their storage from one record to the next.

using AM_GraphBytes = std::span<const std::byte>;
inline constexpr std::size_t mostGraphPoints = 32768;

// Its values follow it, curve after curve: heights from 0 at the bottom to 1 at the top.
struct DataGraphValueRecord {
    static constexpr int maximumCurves = 4;
    static constexpr float absent = -10000.0f;  // as a curve's first value
    enum Kind : int32_t { sampled = 0, frequencies = 3, vectors = 5 };
    static constexpr int32_t bandForm = 4;  // upper and lower points take turns

    template <typename T>
    using PerCurve = std::array<T, maximumCurves>;

    int32_t numCurves;
    int32_t numValues;  // of each curve
    int32_t reserved1[2];
    char names[maximumCurves][32];
    PerCurve<float> zeroLevels;       // the height of the value 0
    PerCurve<float> scales;           // the height of one unit
    PerCurve<uint64_t> sampleCounts;  // of sampled curves
    float axisFirst;                  // the highest frequency, or the grid's share of the width
    float axisSecond;                 // the lowest frequency, or the grid's offset in steps
    float reserved2[2];
    char text[128];
    PerCurve<int32_t> kinds;
    PerCurve<int32_t> outlineForms;
};
static_assert(sizeof(DataGraphValueRecord) == 384);

class AM_GraphCurves {
public:
    void read(AM_GraphBytes bytes);

    const DataGraphValueRecord& record() const { return record_; }
    // At least two; none for a curve that is absent.
    std::span<const float> getValues(int curve) const;

private:
    DataGraphValueRecord record_{};
    std::vector<float> values_;
};

// Levels from 0 at the bottom to 255 at the top.
using ScopeRecord = std::array<uint8_t, 512>;
static_assert(sizeof(ScopeRecord) == 512);
std::optional<ScopeRecord> readScopeRecord(AM_GraphBytes bytes);

struct SpectrumRecord {
    static constexpr int32_t mostSamples = 8192;

    int32_t numSamples;
    int32_t sampleRate;
    float spectrum[mostSamples];  // the real parts of all bins, then their imaginary parts
    char label[64];
};
static_assert(sizeof(SpectrumRecord) == 32840);
// Too few bytes read as 0 dB in every bin.
void readSpectrumRecord(AM_GraphBytes bytes, SpectrumRecord& record);

// Pairs from -100 to 100.
void readPointCloudRecord(AM_GraphBytes bytes, std::vector<vec2>& points);

struct RenderConfigRecord {
    float yMinimum = 0.0f;
    float yMaximum = 1.0f;
    float xMinimum = 0.0f;
    float xMaximum = 1.0f;
    uint32_t isXLogarithmic = 0;
    uint32_t isYLogarithmic = 0;

    bool operator==(const RenderConfigRecord&) const = default;
};
static_assert(sizeof(RenderConfigRecord) == 24);
std::optional<RenderConfigRecord> readRenderConfigRecord(AM_GraphBytes bytes);

struct MultiGraphRecord {
    uint64_t reserved1;
    uint32_t numCurves;
    uint32_t reserved2;
    int64_t firstCurve;     // bytes from the record's start
    int64_t curveDistance;  // bytes
    RenderConfigRecord config;
    uint8_t hasConfig;
    uint8_t reserved3[3];
    uint8_t hasChangeCount;
    uint8_t reserved4[3];
    int32_t changeCount;
    uint32_t reserved5;
};
static_assert(sizeof(MultiGraphRecord) == 72);

struct MultiGraphCurve {
    enum class Style : uint32_t { line, closedLine, filled, fromBottom, fromLeft };

    uint64_t reserved1;
    int64_t firstPoint;  // bytes from the curve's start
    uint32_t reserved2;
    uint32_t numPoints;
    uint8_t isShown;
    uint8_t reserved3[3];
    uint32_t colour;
    Style style;
    uint32_t reserved4;
};
static_assert(sizeof(MultiGraphCurve) == 40);

// The curves that are shown.
struct AM_MultiGraphCurves {
    struct Curve {
        uint32_t colour;
        MultiGraphCurve::Style style;
        std::size_t firstPoint;
        std::size_t numPoints;
    };

    void read(AM_GraphBytes bytes);

    std::optional<RenderConfigRecord> config;
    std::optional<int32_t> changeCount;
    std::vector<Curve> curves;
    std::vector<vec2> points;
};
