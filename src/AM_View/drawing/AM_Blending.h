// The ways in which one premultiplied pixel is laid over another.
#pragma once

#include "Platform/AM_Geometry.h"

#include <string_view>

enum class AM_BlendMode {
    selected,  // whichever mode the destination context has
    normal,
    multiply,
    screen,
    overlay,
    darken,
    lighten,
    colourDodge,
    colourBurn,
    difference,
    colour,
    alpha,
    erase,
};

// As skins spell them.
inline constexpr std::string_view blendModeNames[] = {
    "selected",    "normal",     "multiply",   "screen", "overlay", "darken", "lighten",
    "colourdodge", "colourburn", "difference", "colour", "alpha",   "erase"};
inline constexpr std::string_view resamplingNames[] = {
    "Nearest Neighbour", "Bilinear",    "Cubic",        "Catrom",
    "Mitchell",          "Cubic 2pass", "Catrom 2pass", "Mitchell 2pass"};

// `selected` counts as normal; a mode that doesn't exist changes nothing.
void blendPixel(AM_Pixel& destination, AM_Pixel source, AM_BlendMode mode);
