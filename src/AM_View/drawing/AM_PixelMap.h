// A decoded picture.
#pragma once

#include "AM_View/drawing/AM_PixelMath.h"

#include <vector>

// Unlike a context's, its pixels are not premultiplied.
struct AM_PixelMap {
    int width = 0;
    int height = 0;
    bool hasAlpha = false;  // some pixel is not opaque
    std::vector<AM_Pixel> pixels;

    const AM_Pixel* row(int y) const { return pixels.data() + std::ptrdiff_t{y} * width; }
    // Transparent black outside the picture.
    AM_Pixel getPremultiplied(int x, int y) const {
        const bool isInside = x >= 0 && y >= 0 && x < width && y < height;
        return isInside ? AM_PixelMath::premultiply(row(y)[x]) : 0;
    }
};
