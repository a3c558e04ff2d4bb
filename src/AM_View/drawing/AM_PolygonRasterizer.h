// Fills polygons with exact area coverage.
#pragma once

#include "AM_View/drawing/AM_RGBA.h"
#include "AM_View/geometry/AM_Path.h"

class iView_Shader;

// Each edge leaves its signed area in the cells that it crosses; summed up along a row, the cells
// give the coverage of every pixel. Storage is kept from fill to fill. All units are pixels.
class AM_PolygonRasterizer {
public:
    struct Job {
        AM_PixelView target;
        AM_PixelRect clip;
        std::span<const AM_GradientStop> paint;  // one stop is a plain colour
        // The gradient's axis: fractions of the polygon's bounds, unless it is absolute.
        vec2 gradientStart{0.0f, 0.0f};
        vec2 gradientEnd{0.0f, 1.0f};
        bool isGradientAbsolute = false;
        // It is asked for (the pixel's middle) * shaderScale + shaderOffset.
        iView_Shader* shader = nullptr;
        float shaderScale = 1.0f;
        vec2 shaderOffset{};
    };

    // A polygon with a point that isn't finite paints nothing.
    void fill(const Job& job, AM_PathView polygon);

    int64_t getPixelsDrawn() const { return pixelsDrawn_; }
    void resetPixelsDrawn() { pixelsDrawn_ = 0; }

private:
    struct Cell {
        int x;
        float cover;
    };
    using Row = std::vector<Cell>;

    void addEdge(vec2 from, vec2 to);
    void addRowPiece(Row& row, double left, double right, double height) const;
    void addCell(Row& row, int x, double cover) const;
    void paintRows(const Job& job, const AM_Rect& bounds);
    template <typename PaintSpan>
    void forEachSpan(Row& row, PaintSpan&& paintSpan);

    AM_PixelRect area_;  // what the clip leaves of the polygon's bounds
    std::vector<Row> rows_;
    int64_t pixelsDrawn_ = 0;
};
