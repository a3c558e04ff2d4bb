// Words as outlines, for the pictures of controls that can't carry a label.
#pragma once

#include "drawing/Outline.h"

#include <string_view>

// ASCII in the editor's face, centred on a point of the baseline. Throws without the font.
std::string letteringOutline(std::string_view text, Point middle, double size);
