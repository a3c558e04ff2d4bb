// Modules that show a slice of another module's parameters, or choose between its calibrations.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <string>
#include <vector>

class ParameterContainerModule;

// What a module implements whose parameters appear under several module names.
class ParameterContainerOwner {
public:
    // The value of a container's parameter within the owner's own parameter block; null if it has
    // none. The owner tells its containers apart by their addresses.
    virtual void* getContainerParameterPointer(const ParameterContainerModule& container,
                                               uint32_t index) = 0;

protected:
    ~ParameterContainerOwner() = default;
};

// A child of the owning module with a name and a parameter list of its own, but no memory.
class ParameterContainerModule : public AM_AudioObject {
public:
    // The table and the owner must outlive the container; the owner adds it as its child.
    ParameterContainerModule(AM_AudioMan* manager, std::string_view name,
                             ParameterContainerOwner* owner, std::span<const ParamInfo> table);

    void* getParameterPointer(uint32_t index) override;
    uint32_t getParameterMemorySize() const override { return 0; }

private:
    ParameterContainerOwner* containerOwner_;
};

// One stepped parameter, "Chip", that applies one of several short presets to another module.
class PresetSelectorModule : public AM_AudioObject {
public:
    struct Preset {
        std::string name;
        std::string text;  // a module section of a preset
    };

    PresetSelectorModule(AM_AudioMan* manager, std::string_view name);

    // Refused once anybody has asked for the parameter.
    void setPresetList(std::vector<Preset> presets);

    const ParamInfo* getParameterInfo(uint32_t index) override;
    ValueNames getValueNames(uint32_t index) override;
    void* getParameterPointer(uint32_t index) override;
    uint32_t getParameterMemorySize() const override { return sizeof(int32_t); }
    // Has the preset applied at once, on the calling thread, which can't be the audio thread.
    void setParameter(uint32_t index, float value) override;
    ProcessFunction getProcessFunction(globalData&) override { return nullptr; }

private:
    void publish();

    std::vector<Preset> presets_;
    std::vector<ValueName> names_;
    ParamInfo chip_;
    bool published_ = false;
};
