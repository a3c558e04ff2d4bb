// Switches on the effects of an engine's grid.
#pragma once

#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/stock/AM_GridStructure.h"

// One below the other, by their modules' names; all others are off.
inline void arrangeEffects(AM_AudioMan& engine, std::initializer_list<const char*> modules) {
    GridStructure structure;
    uint32_t row = 0;
    for (const char* name : modules) {
        structure.cells[row][0].setName(name);
        structure.cells[row++][0].flags = AM_Grid_Active;
    }
    engine.parameters().setParameterValueComplex(
        engine.parameters().getParameterIndex("FXGrid", "Grid"), &structure, sizeof(structure));
}
