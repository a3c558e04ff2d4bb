// A decoded picture.
#pragma once

#include "Platform/AM_Geometry.h"

#include <vector>

// Unlike a context's, its pixels are not premultiplied.
struct AM_PixelMap {
    int width = 0;
    int height = 0;
    bool hasAlpha = false;  // some pixel is not opaque
    std::vector<AM_Pixel> pixels;

    const AM_Pixel* row(int y) const { return pixels.data() + std::ptrdiff_t{y} * width; }
};
