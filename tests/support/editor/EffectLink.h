// Where the page Effects shows an effect in its chain.
#pragma once

#include "AudioModulesFrame/stock/AM_GridStructure.h"
#include "support/editor/EditorRig.h"

inline vec2 findEffectLink(EditorRig& rig, std::string_view module) {
    const int index = rig.parameter("FXGrid:Grid").ParamID;
    const auto grid =
        rig.viewInterface().getParameterValuePointer(index).as<GridStructure>().value();
    uint32_t row = 0;
    while (row < grid.GridRows && grid.cells[row][0].getName() != module)
        ++row;
    const AM_Rect chain = rig.control("FXGrid:Grid").getBounds();
    const float step = chain.height / static_cast<float>(grid.GridRows);
    return {chain.centre().x, chain.y + (static_cast<float>(row) + 0.5f) * step};
}
