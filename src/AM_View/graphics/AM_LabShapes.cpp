// The cell pattern, and the shapes that exercise the line outliner.
#include "AM_View/graphics/AM_LabShapes.h"

#include "AM_View/drawing/AM_Context.h"
#include "AM_View/drawing/AM_NoiseGenerator.h"
#include "AM_View/geometry/AM_LineOutliner.h"

#include <numeric>

namespace {

constexpr int cellsPerSide = 256;
constexpr int paintsPerCellStep = 6;
constexpr float largestCellRadius = 50.0f;

// The sums of a row's first n cells; the row is laid out three times, so that ranges can wrap.
using CellRowSums = std::array<double, 3 * cellsPerSide + 1>;

std::vector<CellRowSums> sumUpCellRows(std::span<const float> cells) {
    std::vector<CellRowSums> rows(cellsPerSide);
    for (std::size_t y = 0; y < rows.size(); ++y) {
        for (std::size_t x = 0; x + 1 < rows[y].size(); ++x) {
            rows[y][x + 1] = rows[y][x] + cells[y * cellsPerSide + x % cellsPerSide];
        }
    }
    return rows;
}

// Adds to each cell's sum its neighbours within a disc, at offsets from -reach to reach - 1.
void addCellDiscs(std::span<double> sums, std::span<const CellRowSums> rows, int squaredRadius,
                  int reach, double weight) {
    for (int down = -reach; down < reach; ++down) {
        if (down * down > squaredRadius) {
            continue;
        }
        const int across = static_cast<int>(std::sqrt(squaredRadius - down * down));
        const int first = cellsPerSide - std::min(across, reach);
        const int end = cellsPerSide + std::min(across + 1, reach);
        for (int y = 0; y < cellsPerSide; ++y) {
            const CellRowSums& row = rows[(y + down + cellsPerSide) % cellsPerSide];
            for (int x = 0; x < cellsPerSide; ++x) {
                sums[y * cellsPerSide + x] += weight * (row[x + end] - row[x + first]);
            }
        }
    }
}

}  // namespace

AM_CellShape::AM_CellShape(iView_Owner* owner, int themeIndex) : AM_Shape(owner, themeIndex) {
    getPropertyDescriptions().reset();
}

AM_Properties AM_CellShape::getPropertyDescriptions() {
    return {
        {"radius1", nearRadius_, 1, largestCellRadius, 10, 1},
        {"radius2", farRadius_, 1, largestCellRadius, 20, 1},
        {"weight1", nearWeight_, 1, 50, 1, 1},
        {"weight2", farWeight_, 1, 50, 1, 1},
        {"offset", offset_, -10, 10, 0, 0.1f},
        {"restart", restart_, -10, 10, 0, 0.1f},
    };
}

void AM_CellShape::evolve() {
    const float near = std::clamp(nearRadius_, 1.0f, largestCellRadius);
    const int reach = static_cast<int>(near + std::clamp(farRadius_, 1.0f, largestCellRadius));
    const std::vector<CellRowSums> rows = sumUpCellRows(cells_);
    std::vector<double> sums(cells_.size());
    addCellDiscs(sums, rows, reach * reach, reach, -farWeight_);
    addCellDiscs(sums, rows, static_cast<int>(near * near), reach, nearWeight_ + farWeight_);

    const double mean = std::reduce(sums.begin(), sums.end()) / static_cast<double>(sums.size());
    std::ranges::transform(sums, cells_.begin(),
                           [&](double sum) { return sum > offset_ + mean ? 1.0f : 0.0f; });
}

void AM_CellShape::paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions&) {
    if (cells_.empty() || restart_ != 0.0f) {
        cells_.resize(cellsPerSide * cellsPerSide);
        std::ranges::generate(cells_, [] { return AM_NoiseGenerator::running().next(); });
        restart_ = 0.0f;
    }
    if (--paintsUntilStep_ < 0) {
        evolve();
        paintsUntilStep_ = paintsPerCellStep - 1;
    }

    const vec2 size = rect.size() / cellsPerSide;
    for (int y = 0; y < cellsPerSide; ++y) {
        for (int x = 0; x < cellsPerSide; ++x) {
            const float grey = cells_[y * cellsPerSide + x];
            context.setColour(grey, grey, grey, 1.0f);
            context.fillRect({rect.x + size.x * x, rect.y + size.y * y, size.x, size.y});
        }
    }
}

AM_Properties AM_FivePointShape::pointProperties() {
    constexpr std::string_view names[][2] = {
        {"x1", "y1"}, {"x2", "y2"}, {"x3", "y3"}, {"x4", "y4"}, {"x5", "y5"}};
    AM_Properties properties;
    for (std::size_t i = 0; i < points_.size(); ++i) {
        const float onDiagonal = 25.0f * static_cast<float>(i);
        properties.add({names[i][0], points_[i].x, 0, 100, onDiagonal, 1});
        properties.add({names[i][1], points_[i].y, 0, 100, onDiagonal, 1});
    }
    return properties;
}

AM_Path AM_FivePointShape::placePoints(const AM_Rect& rect) const {
    AM_Path placed;
    for (const vec2 point : points_) {
        placed.push_back(rect.position() +
                         vec2{rect.width * point.x, rect.height * point.y} / 100.0f);
    }
    return placed;
}

AM_MiterTest::AM_MiterTest(iView_Owner* owner, int themeIndex)
    : AM_FivePointShape(owner, themeIndex) {
    getPropertyDescriptions().reset();
}

AM_Properties AM_MiterTest::getPropertyDescriptions() {
    return pointProperties() + AM_Properties{{"Line Width", lineWidth_, 1, 100, 10, 1}};
}

void AM_MiterTest::paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) {
    constexpr AM_RGBA orange{1.0f, 0.5f, 0.0f, 1.0f};
    if (!useColour(context, 0, options)) {
        return;
    }
    const AM_Path points = placePoints(rect);
    AM_Path& outline = context.getPointBuffer();
    AM_LineOutliner(AM_LineOutliner::Cap::round).outlineLines(points, outline, lineWidth_, false);
    context.fillPath(outline);
    context.setColour(orange);
    context.strokePath(points, 1.0f, true);
}

AM_RingTest::AM_RingTest(iView_Owner* owner, int themeIndex)
    : AM_FivePointShape(owner, themeIndex) {
    getPropertyDescriptions().reset();
}

AM_Properties AM_RingTest::getPropertyDescriptions() {
    return pointProperties() + AM_Properties{{"Line Width", lineWidth_, 1, 100, 1.4f, 0.1f},
                                             {"Radius", radius_, 1, 100, 1, 0.1f}};
}

void AM_RingTest::paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) {
    if (useColour(context, 0, options)) {
        const AM_Path points = placePoints(rect);
        context.strokeCircle(points[points.size() / 2], radius_, lineWidth_);
    }
}
