// The compiled modulation of one module: which words of its parameter block move, and by how much.
#pragma once

#include <cstdint>

class AM_ParameterProcessor;
struct globalData;
struct ModulationStep;

inline constexpr uint32_t maxModulators = 31;           // per module
inline constexpr uint32_t maxModulationInstances = 16;  // voices that one processor tells apart

// The run of a module that a modulation is computed for.
struct ModulationRun {
    const globalData* globals;  // the voice's own record where voices have one
    uint32_t instance;          // the module's state instance, that is its voice
    uint32_t position;          // index of the lane value at the span's end; 0 without a span
    bool isRepeated = false;    // comes again for the same span, which then must find all as it was
};

// Computes what a step adds to a parameter whose value is `base`. `settings` is the parameter block
// of the step's own processor, with everything in it that other processors move in the same run.
using ModulationFunction = float (*)(const ModulationStep& step, const ModulationRun& run,
                                     const float* settings, float base);

// A modulation lane as a step reads it.
struct ModulationLane {
    uint16_t number = 0;        // 0 for none
    bool hasPositions = false;  // it has a value for each position, not just the latest
};

// One modulation of one parameter. Whole-number settings of the processor are compiled in; depths
// are read from its block at each run, because they may be automated or modulated. One cache line.
struct alignas(64) ModulationStep {
    ModulationFunction compute = nullptr;
    AM_ParameterProcessor* processor = nullptr;
    uint32_t slot = 0;
    uint32_t word = 0;   // the target's place in the block that its module runs with
    float scale = 1.0f;  // 1 % of the target's range, half of that if it is symmetric around 0
    float minimum = 0.0f;
    float maximum = 0.0f;
    bool clamps = true;  // the result stays within minimum and maximum

    // The modulation matrix's
    bool sourceIsRandom = false;
    bool slewRestartsFromZero = false;
    uint8_t curve = 0;
    uint8_t rectify = 0;
    uint8_t quantize = 0;
    uint8_t slew = 0;
    ModulationLane source;
    ModulationLane via;
    ModulationLane trigger;
};

// What modulates one module, in the order in which it is applied. The audio thread rebuilds all
// lists of an instance when it prepares the run lists; nothing renders meanwhile.
struct ModulationList {
    const ModulationStep* steps = nullptr;
    uint32_t count = 0;  // at most maxModulators
};

// Adds a module's modulation to a private copy of its parameter block, with which the module is
// about to run. Called by whichever thread renders the module, side by side for several voices.
void applyModulation(const ModulationList& modulation, const ModulationRun& run, float* parameters);
