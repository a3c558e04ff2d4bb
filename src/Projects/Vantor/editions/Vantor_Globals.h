// Settings of the whole instance that are kept as parameters.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

// "Quality" and "Sleepy Mode", which it announces to all modules.
class Vantor_Globals : public AM_AudioObject {
public:
    explicit Vantor_Globals(AM_AudioMan* owner);

    void setParameter(uint32_t index, float value) override;
    ProcessFunction getProcessFunction(globalData&) override { return nullptr; }
};

// The name of the preset that the editor shows for the tape machine.
class Vantor_ModulePresetMemory : public AM_AudioObject {
public:
    explicit Vantor_ModulePresetMemory(AM_AudioMan* owner);

    void* getParameterPointer(uint32_t index) override;
    uint32_t getParameterMemorySize() const override { return 0; }
    ProcessFunction getProcessFunction(globalData&) override { return nullptr; }

private:
    static constexpr uint32_t textSize = 32;  // with its terminating zero

    char tapePreset_[textSize] = {};
};
