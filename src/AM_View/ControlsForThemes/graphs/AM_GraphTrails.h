// What becomes of a graph's last picture before the next is painted over it.
#pragma once

#include "AM_View/drawing/AM_RGBA.h"
#include "AudioModulesFrame/basics/AM_Types.h"

class AM_Context;

enum class AM_GraphMode { eco, fast, glow, fire, wind };
inline constexpr ValueName graphModeNames[] = {"eco", "fast", "glow", "fire", "wind"};

namespace AM_GraphTrails {

// Glow, fire and wind smear the picture, each in its own direction. The first two modes clear it.
constexpr bool leavesTrail(AM_GraphMode mode) {
    return mode >= AM_GraphMode::glow;
}

// The same in all directions, in the colours that are there.
void fadeEvenly(AM_Context& picture);
// Without smearing; 0 percent clears, 100 keeps the picture.
void fadeByPersistence(AM_Context& picture, float percent);

// An oscilloscope's trail has colours of its own: those of embers, or of a phosphor.
enum class Palette { embers, phosphor };
void fadeScope(AM_Context& picture, AM_GraphMode mode, Palette palette);
// A glow that rises like fire.
void fadeScopeSmouldering(AM_Context& picture);

// Alpha is multiplied by the tint's, and each colour by twice the tint's.
void fadeTinted(AM_Context& picture, AM_GraphMode mode, const AM_RGBA& tint);

}  // namespace AM_GraphTrails
