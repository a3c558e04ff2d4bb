#include "AM_View/Controls/common/AM_EQ_Shapes.h"

#include <numbers>

namespace AM_EQ {

namespace {

constexpr float halfTurn = std::numbers::pi_v<float>;
constexpr int lastPoint = numPoints - 1;
constexpr float passBandHeight = 48.0f;  // pixels, at no gain
constexpr int widestFlank = 30;          // points

enum class From { left, right };

int wholePart(float value) {
    return AM_PixelRect::truncate(value);
}

int onGrid(int point) {
    return std::clamp(point, 0, numPoints);
}

// The sine's Taylor polynomial, good for a quarter turn to either side.
float quarterSine(float x) {
    const float square = x * x;
    return x * (1.0f + square * (-0.16666667f +
                                 square * (0.008333334f +
                                           square * (-0.0001984127f + square * 2.7557319e-6f))));
}

// From 0 at 0 to 1 at 1, flat at both ends.
float easeBetween(float share) {
    return 0.5f + 0.5f * quarterSine(halfTurn * (share - 0.5f));
}

float hermite(float from, float to, float startSlope, float endSlope, float u) {
    const float square = 3.0f * (to - from) - 2.0f * startSlope - endSlope;
    const float cube = 2.0f * (from - to) + startSlope + endSlope;
    return from + u * (startSlope + u * (square + u * cube));
}

// Raises the points from `first` up to before `end` by height(k), where k counts from `first`.
template <typename Height>
void raiseRun(Curve& curve, From side, int first, int end, const Height& height) {
    for (int point = onGrid(first); point < onGrid(end); ++point) {
        const int index = side == From::left ? point : lastPoint - point;
        curve[static_cast<std::size_t>(index)].y -= height(static_cast<float>(point - first));
    }
}

// The same by height(u), where u runs from 0 towards 1. A single point is no flank.
template <typename Height>
void raiseFlank(Curve& curve, From side, int first, int end, const Height& height) {
    if (end - first > 1)
        raiseRun(curve, side, first, end,
                 [&](float k) { return height(k / static_cast<float>(end - first)); });
}

// 1 for the gentlest slope, 1/6 for the steepest.
float shelfGentleness(const Band& band) {
    const float width = band.width * 0.01f;
    return 1.0f / (5.0f * width * width + 1.0f);
}

void addShelf(Curve& curve, From side, int corner, const Band& band) {
    const int length = wholePart(80.0f * shelfGentleness(band) + 5.0f);
    raiseRun(curve, side, 0, corner, [&](float) { return band.amount; });
    raiseFlank(curve, side, corner, corner + length, [&](float u) {
        const float t = 1.0f - u;
        return band.amount * easeBetween((t * t + 2.0f * t) / 3.0f);
    });
}

float resonanceHeight(const Band& band) {
    const float width = band.width * 0.01f;
    return 24.0f * width * width;
}

struct Flanks {
    int start;
    int corner;
    int end;
};

Flanks findFlanks(int corner, float narrowing) {
    const int length = widestFlank - wholePart(narrowing);
    return {onGrid(corner - length), onGrid(corner), onGrid(corner + length)};
}

void addPass(Curve& curve, From side, int corner, const Band& band) {
    constexpr float dropAtCorner = 6.0f;
    const float level = band.amount + passBandHeight;
    const float peak = level - dropAtCorner + resonanceHeight(band);
    const float slope = -0.5f * level;
    const Flanks flanks = findFlanks(corner, 0.26f * band.width);
    raiseRun(curve, side, 0, flanks.start, [&](float) { return level; });
    raiseFlank(curve, side, flanks.start, flanks.corner,
               [&](float u) { return hermite(level, peak, 0.0f, slope, u); });
    raiseFlank(curve, side, flanks.corner, flanks.end,
               [&](float u) { return hermite(peak, 0.0f, slope, -peak, u); });
}

}  // namespace

void addPeakShape(Curve& curve, const Band& band) {
    const float sharpness = band.width * 0.06f + 1.0f;
    const float step = sharpness * 0.02f;
    const int half = wholePart(50.0f / sharpness);
    const int centre = onGrid(wholePart(band.position));
    const auto bell = [&](float t) { return band.amount * easeBetween(t * t); };
    raiseRun(curve, From::left, centre, centre + half,
             [&](float k) { return bell(1.0f - k * step); });
    raiseRun(curve, From::left, centre - half, centre, [&](float k) { return bell(k * step); });
}

void addLowShelfShape(Curve& curve, const Band& band) {
    const int corner = wholePart(band.position - 5.0f - 15.0f * shelfGentleness(band));
    addShelf(curve, From::left, onGrid(corner), band);
}

void addHighShelfShape(Curve& curve, const Band& band) {
    const int corner = wholePart(15.0f * shelfGentleness(band) + band.position + 5.0f);
    addShelf(curve, From::right, onGrid(lastPoint - corner), band);
}

void addLowPassShape(Curve& curve, const Band& band) {
    addPass(curve, From::left, wholePart(band.position), band);
}

void addHighPassShape(Curve& curve, const Band& band) {
    addPass(curve, From::right, lastPoint - wholePart(band.position), band);
}

void addBandPassShape(Curve& curve, const Band& band) {
    addResonanceShape(
        curve, {band.position, band.amount + passBandHeight + resonanceHeight(band), band.width});
}

void addResonanceShape(Curve& curve, const Band& band) {
    const float peak = band.amount;
    const Flanks flanks = findFlanks(wholePart(band.position), 0.24f * band.width);
    raiseFlank(curve, From::left, flanks.start, flanks.corner,
               [&](float u) { return hermite(0.0f, peak, 0.0f, 0.0f, u); });
    raiseFlank(curve, From::left, flanks.corner, flanks.end,
               [&](float u) { return hermite(peak, 0.0f, 0.0f, 0.0f, u); });
}

}  // namespace AM_EQ
