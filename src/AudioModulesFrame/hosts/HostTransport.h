// The transport as hosts report it once per block.
#pragma once

#include <cstdint>

struct globalData;

// What a host leaves out keeps the value that it has here. Positions are in quarter notes.
struct HostTransport {
    double tempo = 120.0;  // beats per minute
    int32_t numerator = 4;
    int32_t denominator = 4;
    double position = 0.0;
    double barStart = 0.0;
    double loopStart = 0.0;
    double loopEnd = 0.0;
    bool isLooping = false;
    bool isPlaying = false;
};

// Audio thread, before the block is rendered.
void applyHostTransport(globalData& globals, const HostTransport& transport);
