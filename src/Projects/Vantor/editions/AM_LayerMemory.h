// Remembers which layers the groups of the editor show.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <vector>

// "LayMem: Layer Memory": one parameter for each group, so that an instance's state keeps the
// layers. The engine never reads them.
class AM_LayerMemory : public AM_AudioObject {
public:
    struct Slot {
        std::string_view name;
        uint32_t numLayers;
    };

    AM_LayerMemory(AM_AudioMan* owner, std::initializer_list<Slot> slots);

    ProcessFunction getProcessFunction(globalData&) override { return nullptr; }

private:
    std::vector<ParamInfo> descriptors_;
};
