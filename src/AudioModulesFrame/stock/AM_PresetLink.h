// One text parameter per linked module: the name of the module preset that it plays.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <array>
#include <vector>

// The module "MPreset: Module Presets". It renders nothing; presets and the editor write the texts.
class AM_ModulePresetLink : public AM_AudioObject {
public:
    AM_ModulePresetLink(AM_AudioMan* owner, const std::vector<AM_AudioObject*>& modules);

    void* getParameterPointer(uint32_t index) override;
    uint32_t getParameterMemorySize() const override { return 0; }
    ProcessFunction getProcessFunction(globalData&) override { return nullptr; }

private:
    static constexpr uint32_t textSize = 32;  // with its terminating zero

    std::vector<ParamInfo> descriptors_;
    std::vector<std::array<char, textSize>> values_;
};
