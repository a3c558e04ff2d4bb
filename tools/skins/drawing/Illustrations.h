// Pictures that tell what a parameter does, and move with it. They are sketches, not measurements.
#pragma once

#include "drawing/Picture.h"

namespace Illustration {

// What the figures lie on: a well with so many upright lines, and perhaps a level one.
Picture well(const Box& size, int numColumns = 1, bool hasZeroLine = false);

inline constexpr double filterHandleRadius = 9;
Picture lowPass(const Box& size, const Hue& hue);
// Its shade alone, without the line.
Picture lowPassInside(const Box& size, const Hue& hue);
// It doesn't change, but is moved about; the tip is in the middle of the upper edge.
Picture resonancePeak(const Box& size, const Hue& hue);
Picture foldedWave(const Box& size, const Hue& hue);
Picture clippedWave(const Box& size, const Hue& hue);
Picture echoes(const Box& size, const Hue& hue);
Picture reverbTail(const Box& size, const Hue& hue);
Picture stereoField(const Box& size, const Hue& hue);

// What is grabbed in such a picture.
Picture handle(double radius, const Hue& hue);

}  // namespace Illustration
