// A picture that is mostly transparent, kept as the runs of its visible pixels.
#pragma once

#include "Platform/AM_Geometry.h"

#include <span>
#include <vector>

class AM_Context;

struct AM_ViewPixelRun {
    int x;
    int y;
    int length;

    bool operator==(const AM_ViewPixelRun&) const = default;
};

class AM_ViewCompressedImageData {
public:
    // Row after row, from left to right.
    void createPixelRuns(AM_Context& context);
    std::span<const AM_ViewPixelRun> getRuns() const { return runs_; }

    // Lays it over the context pixel for pixel, from a corner in logical units, within the clip.
    void drawInto(AM_Context& context, vec2 corner) const;

private:
    std::vector<AM_ViewPixelRun> runs_;
    std::vector<AM_Pixel> pixels_;  // of one run after the other
};
