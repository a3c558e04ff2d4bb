// The lines of the regular and of the harmonic grid.
#include "AM_View/ControlsForThemes/curvetools/UNO_Grids.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"

namespace {

// Places grid lines as fractions of the curve and derives labels, coordinates and snapped points
// from them. Rows are evenly spaced in both grids, which differ in their columns: one divides each
// cycle evenly, the other looks its lines up in a list. prepare() has to fill that list first;
// until then it holds just the two outer lines.
constexpr float numGridOctaves = 10.0f;
constexpr int highestGridHarmonic = 1024;

float placeOfHarmonic(int harmonic) {
    return std::log2(static_cast<float>(harmonic)) / numGridOctaves;
}

// Of two lines that are equally near, the lower one.
int nearestGridLine(float place, int divisions) {
    // With 4 divisions, 0.375 gives ceil(1.0) = 1 and 0.38 gives ceil(1.02) = 2.
    const float line = std::ceil(place * static_cast<float>(divisions) - 0.5f);
    return std::max(AM_PixelRect::truncate(line), 0);
}

}  // namespace

std::string Abstract_UNO_Grid::horizontalLineLabel(int line) const {
    return AM_STD::toText("%.2f", 1.0f - horizontalLinePos(line));
}

vec2 Abstract_UNO_Grid::snap(vec2 point) const {
    return {snapX(point.x), horizontalLinePos(std::min(nearestGridLine(point.y, rows), rows))};
}

int UNO_Grid_NormalizedAdjustable::numVerticalLines(float x) const {
    return AM_PixelRect::truncate(static_cast<float>(columns) * x + 1.0f);
}

float UNO_Grid_NormalizedAdjustable::verticalLinePos(int line) const {
    return static_cast<float>(line) / static_cast<float>(columns);
}

std::string UNO_Grid_NormalizedAdjustable::verticalLineLabel(int line) const {
    if (plainNumbering)
        return std::to_string(line + 1);
    return std::to_string(line / columns + 1) + "." + std::to_string(line % columns + 1);
}

Abstract_UNO_Grid::Coordinates UNO_Grid_NormalizedAdjustable::toGridCoordinates(vec2 point) const {
    const float column = static_cast<float>(columns) * point.x;
    const float row = static_cast<float>(rows) * point.y;
    if (plainNumbering || column < 0.0f)
        return {{column + 1.0f, row}};
    // With 4 columns, column 5.5 is in cycle 1 from 0, which is told as 2.5 in cycle 2.
    const int cycle = AM_PixelRect::truncate(column) / columns;
    return {{column - static_cast<float>(cycle * columns) + 1.0f, row}, cycle + 1};
}

float UNO_Grid_NormalizedAdjustable::snapX(float x) const {
    return verticalLinePos(nearestGridLine(x, columns));
}

void UNO_Grid_LogarithmicX::prepare(float minimumSpacing) {
    lines_.assign(1, 0.0f);
    int step = 1;
    for (int octave = 2; octave < highestGridHarmonic; octave *= 2) {
        for (int harmonic = octave; harmonic < 2 * octave; harmonic += step)
            lines_.push_back(placeOfHarmonic(harmonic));
        // The same step would put the next octave's lines about half as far apart, so it doubles
        // before they get too close. It stays at most half the octave, hence each octave keeps its
        // first line.
        if (lines_.back() - lines_[lines_.size() - 2] <= 2.0f * minimumSpacing)
            step *= 2;
    }
    lines_.push_back(1.0f);
}

float UNO_Grid_LogarithmicX::verticalLinePos(int line) const {
    constexpr float farLeft = -1.0f;
    constexpr float farRight = 1000.0f;
    // The far right place ends searches that count lines upwards until one lies beyond a point.
    return hasLine(line) ? lines_[line] : line < 0 ? farLeft : farRight;
}

std::string UNO_Grid_LogarithmicX::verticalLineLabel(int line) const {
    if (!hasLine(line))
        return "n/a";
    return std::to_string(roundToInt(std::exp2(numGridOctaves * lines_[line])));
}

bool UNO_Grid_LogarithmicX::isMajorVerticalLine(int line) const {
    constexpr float tolerance = 0.0001f;
    // The remainder is taken to the nearest whole octave, so rounding errors on either side pass.
    return hasLine(line) &&
           std::abs(std::remainder(numGridOctaves * lines_[line], 1.0f)) < tolerance;
}

Abstract_UNO_Grid::Coordinates UNO_Grid_LogarithmicX::toGridCoordinates(vec2 point) const {
    return {
        {std::exp2(numGridOctaves * unitRange.clamp(point.x)), static_cast<float>(rows) * point.y}};
}

float UNO_Grid_LogarithmicX::snapX(float x) const {
    return std::ranges::min(lines_, {}, [&](float line) { return std::abs(line - x); });
}
