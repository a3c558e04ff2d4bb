// Pictures that tell what a parameter does, and move with it. They are sketches, not measurements.
#pragma once

#include "drawing/Picture.h"

namespace Illustration {

// What the figures lie on: a well with so many upright lines, and perhaps a level one.
Picture well(const Box& size, int numColumns = 1, bool hasZeroLine = false);

Picture lowPass(const Box& size, const Hue& hue);
Picture foldedWave(const Box& size, const Hue& hue);
Picture clippedWave(const Box& size, const Hue& hue);
Picture echoes(const Box& size, const Hue& hue);
Picture reverbTail(const Box& size, const Hue& hue);
Picture stereoField(const Box& size, const Hue& hue);

// What is grabbed in such a picture.
Picture handle(double radius, const Hue& hue);

}  // namespace Illustration
