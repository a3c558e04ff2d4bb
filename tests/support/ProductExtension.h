// What a test adds to an edition before it is engaged.
#pragma once

#include <cstdint>
#include <functional>

class AM_AudioMan;

struct ProductExtension {
    // Called behind the edition's own modules.
    std::function<void(AM_AudioMan&)> addModules = {};
    // Of the XY pads, which no edition has.
    uint32_t numPadAxes = 0;
    uint32_t targetsPerAxis = 0;
};
