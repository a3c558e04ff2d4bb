// For tests that a refresh of all controls at an unknown moment would disturb.
#pragma once

#include "support/editor/EditorRig.h"

// Ticks until the presets have been scanned and the controls have heard of it.
inline void settle(EditorRig& rig) {
    const iPresetList* presets = rig.viewInterface().findModule(mainPresetListName);
    if (!presets || !rig.waitUntil([&] { return presets->isDatabaseReady(); }))
        throw std::runtime_error("the presets never became ready");
    rig.tick(5);
}
