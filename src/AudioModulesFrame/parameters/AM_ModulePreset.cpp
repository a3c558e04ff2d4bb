#include "AudioModulesFrame/parameters/AM_ModulePreset.h"

#include "AudioModulesFrame/modules/AM_AudioObject.h"

bool isWithinModule(const AM_AudioObject& module, int32_t moduleID) {
    const AM_AudioObject* current = &module;
    while (current && current->getModuleID() != static_cast<uint32_t>(moduleID))
        current = current->getParentModule();
    return current != nullptr;
}

std::string_view getModuleFamily(std::string_view shortName) {
    constexpr char lastBeforeLetters = '@';
    for (int i = 0; i < 2 && !shortName.empty() && shortName.back() <= lastBeforeLetters; ++i)
        shortName.remove_suffix(1);
    return shortName;
}
