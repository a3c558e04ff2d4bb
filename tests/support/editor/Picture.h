// Looking at what was drawn: PNG files for people, sums and differences for tests.
#pragma once

#include "AM_View/drawing/AM_Context.h"

#include <filesystem>
#include <string_view>

// Premultiplied pixels become a PNG with alpha. False when the file can't be written.
bool writePng(const AM_PixelView& pixels, const std::filesystem::path& file);
inline bool writePng(AM_Context& context, const std::filesystem::path& file) {
    return writePng(context.getPixels(), file);
}

// Writes NAME.png into the folder that VANTOR_PICTURES names; without that variable, nothing.
void showPicture(AM_Context& context, std::string_view name);

// The sum of all alphas, in opaque pixels.
double coveredArea(const AM_Context& context);
// The smallest rectangle around all pixels that aren't transparent.
AM_PixelRect paintedBounds(const AM_Context& context);
// The largest difference of any channel of any pixel.
int largestDifference(const AM_Context& first, const AM_Context& second);
