// From edges to cells, from cells to spans, from spans to pixels.
#include "AM_View/drawing/AM_PolygonRasterizer.h"

#include "AM_View/drawing/AM_Context.h"
#include "AM_View/drawing/AM_PixelMath.h"

#include <limits>
#include <optional>

namespace {

// Fills a polygon by noting, for each pixel row, how much signed area its edges leave in the
// columns they cross, and then painting runs of one coverage. fill narrows area_ to what can be
// painted, clears that many rows and sends the edges through addEdge, addRowPiece and addCell,
// which leave unsorted cells behind. paintRows then has each row sorted and summed by forEachSpan,
// and blends the runs. area_ and rows_ carry the state from step to step, so area_ must be set and
// the rows cleared before the first edge, and one object can't do two fills at once.
constexpr float fullCoverage = 0.999f;
// Up to here even an opaque colour's alpha is cut off to 0, as 255 / 256 is below 1.
constexpr float leastVisibleCoverage = 1.0f / 256.0f;

std::optional<AM_Rect> findFiniteBounds(AM_PathView polygon) {
    constexpr float largest = std::numeric_limits<float>::max();
    vec2 low{largest, largest};
    vec2 high = -low;
    for (const vec2 point : polygon) {
        // This comes before the separator test, so the separator itself has to be a finite point.
        if (!point.isFinite()) {
            return std::nullopt;
        }
        if (point != pathSeparator) {
            low = {std::min(low.x, point.x), std::min(low.y, point.y)};
            high = {std::max(high.x, point.x), std::max(high.y, point.y)};
        }
    }
    return AM_Rect::fromEdges(low.x, low.y, high.x, high.y);
}

// A colour as the rasterizer paints with it.
class SpanPaint {
public:
    // The colour is kept at full alpha and its alpha apart, so that coverage and alpha are
    // multiplied before anything is rounded.
    explicit SpanPaint(const AM_RGBA& colour)
        : solid_(AM_RGBA{colour.red, colour.green, colour.blue, 1.0f}.toPixel()),
          alpha_(static_cast<float>(AM_PixelMath::alphaOf(colour.toPixel()))) {}

    void apply(AM_Pixel* pixels, int count, float coverage) const {
        const auto alpha = static_cast<uint32_t>(alpha_ * coverage);
        // Takes an opaque colour at coverage 1: already at 0.998 the product is 254.49, cut off to
        // 254, and the pixels are blended.
        if (alpha == AM_PixelMath::opaque) {
            std::fill_n(pixels, count, solid_);
            return;
        }
        const AM_Pixel source = AM_PixelMath::scaleBy255ths(solid_, alpha);
        for (int i = 0; i < count; ++i) {
            pixels[i] = AM_PixelMath::over(pixels[i], source);
        }
    }

private:
    AM_Pixel solid_;
    float alpha_;
};

// The colours of a job's gradient on one polygon.
class GradientField {
public:
    GradientField(const AM_PolygonRasterizer::Job& job, const AM_Rect& bounds) : stops_(job.paint) {
        const auto place = [&](vec2 point) {
            return job.isGradientAbsolute
                       ? point
                       : bounds.position() + vec2{point.x * bounds.width, point.y * bounds.height};
        };
        start_ = place(job.gradientStart);
        const vec2 axis = place(job.gradientEnd) - start_;
        // Divided by the squared length, the dot product in at() is 0 at the start and 1 at the
        // end. An axis of (0, 20) gives a slope of (0, 0.05), so 10 pixels below the start is 0.5.
        // An axis without length gives location 0 everywhere instead of a division by zero.
        slope_ = axis.lengthSquared() > 0.0f ? axis / axis.lengthSquared() : vec2{};
    }

    bool changesAlongRows() const { return stops_.size() > 1 && slope_.x != 0.0f; }
    AM_RGBA at(vec2 pixel) const { return interpolateStops(stops_, (pixel - start_).dot(slope_)); }

private:
    std::span<const AM_GradientStop> stops_;
    vec2 start_;
    vec2 slope_;
};

// The shader starts from the first stop's colour; further stops have no effect beside a shader.
AM_RGBA shadedColour(const AM_PolygonRasterizer::Job& job, vec2 pixel) {
    AM_RGBA colour = job.paint.front().colour;
    job.shader->shade((pixel + vec2{0.5f, 0.5f}) * job.shaderScale + job.shaderOffset, colour);
    return colour;
}

}  // namespace

void AM_PolygonRasterizer::fill(const Job& job, AM_PathView polygon) {
    const std::optional<AM_Rect> bounds = findFiniteBounds(polygon);
    if (polygon.size() < 3 || !bounds || job.target.isEmpty()) {
        return;
    }
    area_ = AM_PixelRect::enclosing(*bounds).intersected(job.clip).intersected(job.target.bounds());
    if (area_.isEmpty()) {
        return;
    }
    // Rows are added but never removed, so their memory serves later fills. Those below the area
    // may hold old cells, which are cleared once an area reaches them.
    rows_.resize(std::max(rows_.size(), static_cast<std::size_t>(area_.height)));
    for (Row& row : std::span(rows_).first(static_cast<std::size_t>(area_.height))) {
        row.clear();
    }

    forEachSubPath(polygon, [this](AM_PathView contour) {
        // Starting at the last point closes the contour. Left open, its heights wouldn't cancel
        // out and coverage would run on to the area's right end.
        vec2 previous = contour.back();
        for (const vec2 point : contour) {
            addEdge(previous, point);
            previous = point;
        }
    });
    paintRows(job, *bounds);
}

void AM_PolygonRasterizer::addEdge(vec2 from, vec2 to) {
    const double sign = from.y < to.y ? 1.0 : -1.0;
    if (from.y > to.y) {
        std::swap(from, to);
    }
    // Edges are cut at the top and bottom only, since one to the left still covers the pixels to
    // its right. Horizontal edges end here too, before the division by their height.
    const double top = std::max<double>(from.y, area_.y);
    const double bottom = std::min<double>(to.y, area_.bottom());
    if (top >= bottom) {
        return;
    }

    const double slope = (double{to.x} - from.x) / (double{to.y} - from.y);
    double y = top;
    double x = from.x + (y - from.y) * slope;
    for (int row = static_cast<int>(top); y < bottom; ++row) {
        const double nextY = std::min<double>(row + 1, bottom);
        // Reckoned from the edge's start each time, so that rounding errors don't add up from row
        // to row.
        const double nextX = from.x + (nextY - from.y) * slope;
        addRowPiece(rows_[static_cast<std::size_t>(row - area_.y)], std::min(x, nextX),
                    std::max(x, nextX), sign * (nextY - y));
        x = nextX;
        y = nextY;
    }
}

// The part of an edge within one row. What lies left of the area counts in its first column.
void AM_PolygonRasterizer::addRowPiece(Row& row, double left, double right, double height) const {
    // Splits a piece between its column and the next, from where on it counts in full. At a middle
    // of 3.25 a height of 1 leaves 0.75 in column 3 and 0.25 in column 4, so the sum is 1 from
    // column 4 on.
    const auto addWithinColumn = [&](int column, double middle, double part) {
        const double beyond = part * (middle - column);
        addCell(row, column, part - beyond);
        addCell(row, column + 1, beyond);
    };
    if (left >= area_.right()) {
        return;
    }
    if (right <= area_.x) {
        return addCell(row, area_.x, height);
    }
    double x = std::max<double>(left, area_.x);
    int column = static_cast<int>(x);
    // A vertical piece always ends here, so the division below never meets a width of 0.
    if (x == left && right <= column + 1) {
        return addWithinColumn(column, (left + right) * 0.5, height);
    }

    const double heightPerPixel = height / (right - left);
    addCell(row, area_.x, (x - left) * heightPerPixel);
    // A height of 1 from x 2.5 to 4.5 has 0.5 per pixel, and the sums become 0.0625, 0.5, 0.9375
    // and then 1 from column 5 on.
    for (; x < right && column < area_.right(); ++column) {
        const double nextX = std::min<double>(column + 1, right);
        addWithinColumn(column, (x + nextX) * 0.5, (nextX - x) * heightPerPixel);
        x = nextX;
    }
}

void AM_PolygonRasterizer::addCell(Row& row, int x, double cover) const {
    if (cover == 0.0 || x >= area_.right()) {
        return;
    }
    if (!row.empty() && row.back().x == x) {
        row.back().cover += static_cast<float>(cover);
    } else {
        row.push_back({x, static_cast<float>(cover)});
    }
}

template <typename PaintSpan>
void AM_PolygonRasterizer::forEachSpan(Row& row, PaintSpan&& paintSpan) {
    std::sort(row.begin(), row.end(), [](Cell first, Cell second) { return first.x < second.x; });
    float sum = 0.0f;
    for (std::size_t i = 0; i < row.size(); ++i) {
        sum += row[i].cover;
        // Cells of the same column give a count of 0 until the last of them, so nothing is painted
        // from half a sum.
        const int count = (i + 1 < row.size() ? row[i + 1].x : area_.right()) - row[i].x;
        // The sign only tells which way a contour runs. Contours running the same way add up and
        // are capped at 1 below; opposite ones cancel out, which makes holes.
        const float coverage = std::abs(sum);
        if (count > 0 && coverage > leastVisibleCoverage) {
            paintSpan(row[i].x, count, coverage > fullCoverage ? 1.0f : coverage);
            pixelsDrawn_ += count;
        }
    }
}

void AM_PolygonRasterizer::paintRows(const Job& job, const AM_Rect& bounds) {
    const GradientField gradient(job, bounds);
    SpanPaint paint(job.paint.front().colour);
    for (int y = area_.y; y < area_.bottom(); ++y) {
        Row& row = rows_[static_cast<std::size_t>(y - area_.y)];
        AM_Pixel* pixels = job.target.row(y);
        if (job.shader || gradient.changesAlongRows()) {
            forEachSpan(row, [&](int first, int count, float coverage) {
                for (int x = first; x < first + count; ++x) {
                    const vec2 pixel{static_cast<float>(x), static_cast<float>(y)};
                    SpanPaint(job.shader ? shadedColour(job, pixel) : gradient.at(pixel))
                        .apply(pixels + x, 1, coverage);
                }
            });
            continue;
        }
        if (job.paint.size() > 1) {
            // Any x will do, because the slope has no horizontal part here.
            paint = SpanPaint(gradient.at({0.0f, static_cast<float>(y)}));
        }
        forEachSpan(row, [&](int first, int count, float coverage) {
            paint.apply(pixels + first, count, coverage);
        });
    }
}
