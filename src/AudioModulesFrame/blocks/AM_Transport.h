// The musical clock of an instance: follows the host's transport and applies swing.
#pragma once

#include "AudioModulesFrame/basics/AM_GlobalData.h"

#include <cstdint>

// All of it runs on the audio thread and keeps its state in `globalData`. Positions are in quarter
// notes.

// The host's report, once per host block, after tempo and quarters per bar were stored.
void setCurrentQuarter(globalData& globals, double position, double barStart, bool playing);

// With the swing trigger on, swing counts its periods from the present position.
void restartSwing(globalData& globals);

// Moves the clock to the chunk that is about to be rendered.
void advanceTransport(globalData& globals, int32_t samples);

// Raises the bar-start event when a bar begins within the chunk or the host has jumped.
void detectBarStart(globalData& globals, double chunkStart, double advance);

// Ends the chunk: its end becomes the next one's start, and the events of the chunk are cleared.
void finishTransportChunk(globalData& globals);
