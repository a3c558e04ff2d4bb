// The note lengths to which clocks and phases may be locked, longest first.
#pragma once

#include "AudioModulesFrame/basics/AM_GlobalData.h"
#include "AudioModulesFrame/basics/AM_Types.h"

#include <array>

inline constexpr ValueName syncRateNames[] = {
    "8/1",     "7/1",      "6/1",      "5/1",     "4/1",      "3/1",       "2/1",     "1/1",
    "1/2 dot", "1/1 trip", "1/2",      "1/4 dot", "1/2 trip", "1/4",       "1/8 dot", "1/4 trip",
    "1/8",     "1/16 dot", "1/8 trip", "1/16",    "1/32 dot", "1/16 trip", "1/32",    "1/64"};

// Cycles in a quarter note.
inline constexpr std::array<double, 24> syncRates = {
    1.0 / 32, 1.0 / 28, 1.0 / 24, 1.0 / 20, 1.0 / 16, 1.0 / 12, 1.0 / 8, 1.0 / 4,
    1.0 / 3,  3.0 / 8,  1.0 / 2,  2.0 / 3,  3.0 / 4,  1.0,      4.0 / 3, 3.0 / 2,
    2.0,      8.0 / 3,  3.0,      4.0,      16.0 / 3, 6.0,      8.0,     16.0};

// How far the song moves in a sample.
inline double getQuartersPerSample(const globalData& globals) {
    return globals.tempo / 60.0 * globals.exactSecondsPerSample;
}
