// XY pads that move other parameters of the instance around their own values.
#pragma once

#include "AudioModulesFrame/parameters/AM_ParameterValues.h"

#include <cstdint>
#include <vector>

// Each pad has two axes, each axis the same number of slots, and each slot a target parameter with
// a depth for either side of the axis. The slots hold the values of core parameters and belong to
// the engine side.
class AM_XYPads {
public:
    static constexpr uint32_t maxAxes = 8;
    static constexpr uint32_t maxSlots = 64;  // of all axes together

    struct Slot {
        int32_t target = -1;       // table index of a float parameter, -1 for none
        float downDepth = -50.0f;  // percent of the axis's value that the target moves by
        float upDepth = 50.0f;
        float contribution = 0.0f;
    };

    AM_XYPads(uint32_t numAxes, uint32_t slotsPerAxis);

    uint32_t getNumAxes() const { return numAxes_; }
    uint32_t getSlotsPerAxis() const { return slotsPerAxis_; }
    Slot& getSlot(uint32_t axis, uint32_t slot) { return slots_[axis * slotsPerAxis_ + slot]; }
    float* getAxisValue(uint32_t axis) { return &axisValues_[axis]; }

    // Adds the contributions of all slots to their targets, and gives released targets their own
    // value back. The axes are the parameters from `firstAxis` on. After the ramps.
    void apply(AM_ParameterValues& values, std::span<const ParamInfo> table, int32_t firstAxis);

private:
    struct Moved {
        int32_t parameter;
        float value;
    };

    uint32_t numAxes_;
    uint32_t slotsPerAxis_;
    std::vector<Slot> slots_;
    float axisValues_[maxAxes] = {};
    std::vector<Moved> moved_;        // in this chunk; at most one entry per slot
    std::vector<Moved> movedBefore_;  // in the last one
};
