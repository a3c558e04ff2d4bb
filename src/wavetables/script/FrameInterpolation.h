// Fills the frames between two frames of a table with a transition from one to the other.
#pragma once

#include "wavetables/script/ScriptSettings.h"

namespace WaveScript {

// The two frames themselves stay; either may be the higher.
void interpolateFrames(Table& table, int from, int to, const Interpolation& settings);

}  // namespace WaveScript
