// The icons, as strokes around their middle.
#pragma once

#include <string_view>

// Keeps each icon as a name and a string of SVG path data, with 0 0 in the middle and y growing
// downwards, so whoever draws one has to move it into place. The paths are open lines without
// closing commands, meant to be stroked. The views point at literals, so they stay valid for the
// whole run.
struct Icon {
    std::string_view name;
    std::string_view strokes;
};

namespace Icons {

// For tiles: 32 by 16.
inline constexpr Icon saw{"saw", "M-16 8L0 -8V8L16 -8V8"};
inline constexpr Icon pulse{"pulse", "M-16 8V-8H-8V8H0V-8H8V8H16V-8"};
inline constexpr Icon triangle{"tri", "M-16 8L-8 -8L0 8L8 -8L16 8"};
// A ramp of 11 units, then one of 5 that is cut off at half height; the pattern repeats after 16.
inline constexpr Icon sync{"sync", "M-16 8L-5 -8V8L0 0V8L11 -8V8L16 0V8"};
inline constexpr Icon repeat{"repeat", "M-18 7L-15 -7Q-13 5 -6 7L-3 -7Q-1 5 6 7L9 -7Q11 5 18 7"};
inline constexpr Icon drone{"drone", "M-18 7L-14 -6H18M14 -9L18 -6L14 -3"};
inline constexpr Icon gate{"gate", "M-18 7H-12V-7H12V7H18"};
inline constexpr Icon expression{
    "mpe", "M-12 0H12M-8 -4L-12 0L-8 4M8 -4L12 0L8 4M0 -9V9M-3 -6L0 -9L3 -6M-3 6L0 9L3 6"};

// The effects.
inline constexpr Icon folder{
    "folder", "M-16 0C-14 -11 -12 -11 -10 -4S-6 -4 -5 -8S-1 -6 0 0S4 12 5 8S8 -3 10 4S14 11 16 0"};
// Each reel is two half circles, since an SVG arc that ends where it starts is not drawn. The
// level line at 7 touches both reels from below, as their radius is 7.
inline constexpr Icon tape{"tape",
                           "M-15 0A7 7 0 1 0 -1 0A7 7 0 1 0 -15 0M1 0A7 7 0 1 0 15 0"
                           "A7 7 0 1 0 1 0M-8 7H8M-8.8 0H-7.2M7.2 0H8.8"};
inline constexpr Icon delay{"delay", "M-14 -9V9M-7 -7V7M0 -5V5M7 -3V3M14 -1.5V1.5"};
inline constexpr Icon equaliser{"equaliser", "M-16 -4H-13C-9 -4 -9 6 -4 6S1 -8 6 -8S10 1 14 1H16"};
inline constexpr Icon reverb{"reverb", "M-15 8V-8C-9 4 -2 7 16 8M-9 8V1M-3 8V5"};
inline constexpr Icon width{"width", "M-16 0H16M-11 -5L-16 0L-11 5M11 -5L16 0L11 5M-3 -8V8M3 -8V8"};

// For the cells of switches.
inline constexpr Icon curves[] = {{"curve 1", "M-7 6Q-7 -6 7 -6"},
                                  {"curve 2", "M-7 6Q-3 -3 7 -6"},
                                  {"curve 3", "M-7 6L7 -6"},
                                  {"curve 4", "M-7 6Q3 3 7 -6"},
                                  {"curve 5", "M-7 6Q7 6 7 -6"}};

// For buttons: up to 14 by 14.
inline constexpr Icon list{
    "list", "M-7.8 -5H-6.2M-3.5 -5H7.5M-7.8 0H-6.2M-3.5 0H7.5M-7.8 5H-6.2M-3.5 5H7.5"};
// The lines stop at the rings, as a stroked ring hides nothing behind it: the upper one pauses
// from 0 to 5 for a radius of 2.5.
inline constexpr Icon settings{
    "settings",
    "M-7 -4H0M5 -4H7M-7 4H-5M0 4H7M0 -4A2.5 2.5 0 1 0 5 -4A2.5 2.5 0 1 0 0 -4"
    "M-5 4A2.5 2.5 0 1 0 0 4A2.5 2.5 0 1 0 -5 4"};
inline constexpr Icon typing{
    "typing", "M-3 -6.5Q0 -6.5 0 -4V4Q0 6.5 -3 6.5M3 -6.5Q0 -6.5 0 -4M0 4Q0 6.5 3 6.5M-2 0H2"};
inline constexpr Icon previous{"previous", "M2 -5L-3 0L2 5"};
inline constexpr Icon next{"next", "M-2 -5L3 0L-2 5"};
inline constexpr Icon up{"up", "M-3.5 1.5L0 -2L3.5 1.5"};
inline constexpr Icon down{"down", "M-3.5 -1.5L0 2L3.5 -1.5"};
inline constexpr Icon undo{"undo", "M-3 -6L-7 -2L-3 2M-7 -2H2.5A4 4 0 0 1 2.5 6H-2"};
// Mirrors undo: each x changes its sign, and the sweep flag of the arc turns from 1 to 0, or the
// bend would bulge to the wrong side.
inline constexpr Icon redo{"redo", "M3 -6L7 -2L3 2M7 -2H-2.5A4 4 0 0 0 -2.5 6H2"};
inline constexpr Icon left{"left", "M5 0H-5M-1 -4L-5 0L-1 4"};
inline constexpr Icon right{"right", "M-5 0H5M1 -4L5 0L1 4"};
inline constexpr Icon cross{"cross", "M-4 -4L4 4M4 -4L-4 4"};
inline constexpr Icon copy{"copy", "M-2 -2H5V5H-2V-2M-5 2V-5H2"};
inline constexpr Icon paste{"paste", "M0 -5V2M-3 -1L0 2L3 -1M-5 2V5H5V2"};
inline constexpr Icon target{
    "target", "M-4 0A4 4 0 1 0 4 0A4 4 0 1 0 -4 0M0 -6.5V-3M0 6.5V3M-6.5 0H-3M6.5 0H3"};

}  // namespace Icons
