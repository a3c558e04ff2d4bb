// Descriptors and texts of the linked modules.
#include "AudioModulesFrame/stock/AM_PresetLink.h"

#include <algorithm>

AM_ModulePresetLink::AM_ModulePresetLink(AM_AudioMan* owner,
                                         const std::vector<AM_AudioObject*>& modules)
    : AM_AudioObject(owner, "MPreset: Module Presets"), values_(modules.size()) {
    addTypeFlags(AM_TYPE_AlwaysActive | AM_TYPE_AudioModulator);
    setNumChannels(0);
    for (const AM_AudioObject* module : modules) {
        ParamInfo& descriptor =
            descriptors_.emplace_back(module->getShortName(), module->getLongName(),
                                      ComplexType::text, textSize, 0, ParamFlag::byteData);
        // With the module's older names, by which presets may call it.
        std::ranges::copy(module->getShortName(), descriptor.shortName);
    }
    setParameterTable(descriptors_);
}

void* AM_ModulePresetLink::getParameterPointer(uint32_t index) {
    return index < values_.size() ? values_[index].data() : nullptr;
}
