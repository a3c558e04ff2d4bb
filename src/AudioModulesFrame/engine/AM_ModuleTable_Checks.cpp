// What a module tree is checked for after engage. Nothing here changes anything.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <string_view>

namespace {

void checkNames(AM_AudioObject& module) {
    for (uint32_t i = 0; i < module.getNumParameters(); ++i) {
        const ParamInfo* const info = module.getParameterInfo(i);
        if (!info)
            continue;
        // The next call may overwrite the descriptor.
        const ParamInfo parameter = *info;
        for (uint32_t j = 0; j < i; ++j) {
            const ParamInfo* const earlier = module.getParameterInfo(j);
            if (!earlier)
                continue;
            if (std::string_view(earlier->longName) == parameter.longName)
                AM_STD::trace("ERROR! parameter name %s in module %s is not unique ",
                              parameter.longName, module.getName());
            if (std::string_view(earlier->shortName) == parameter.shortName)
                AM_STD::trace("ERROR! parameter short name %s in module %s is not unique",
                              parameter.shortName, module.getName());
        }
    }
}

// The module below the next circuit, whose parameter block holds the module's values. Null without
// a circuit.
AM_AudioObject* findBlockOwner(AM_AudioObject& module) {
    AM_AudioObject* owner = &module;
    AM_AudioObject* parent = module.getParentModule();
    while (parent && !parent->isCircuit()) {
        owner = parent;
        parent = parent->getParentModule();
    }
    return parent ? owner : nullptr;
}

void checkPointers(AM_AudioObject& module, AM_AudioObject& owner) {
    const float* const begin = owner.getParameterMemory();
    const float* const end = begin + owner.getParameterMemorySize() / sizeof(float);
    for (uint32_t i = 0; i < module.getNumParameters(); ++i) {
        const ParamInfo* const parameter = module.getParameterInfo(i);
        if (!parameter || parameter->kind != ParamKind::continuous ||
            !parameter->hasFlag(ParamFlag::midiLearn))
            continue;
        const auto* const pointer = static_cast<const float*>(module.getParameterPointer(i));
        if (pointer < begin)
            AM_STD::trace("ALERT! Parameter %s:%s points below Param Struct", module.getName(),
                          parameter->longName);
        else if (pointer >= end)
            AM_STD::trace("ALERT! Parameter %s:%s points beyond Param Struct", module.getName(),
                          parameter->longName);
    }
}

void checkModule(AM_AudioObject& module) {
    checkNames(module);
    if (module.isCircuit())
        return;
    AM_AudioObject* const owner = findBlockOwner(module);
    if (!owner) {
        AM_STD::trace("ALERT! Object %s is not a circuit and has no parent", module.getName());
        return;
    }
    if (owner != &module && !module.hasTypeFlag(AM_TYPE_AudioProxy))
        AM_STD::trace("ALERT! Object %s has parameter struct in %s but isn't a AM_TYPE_AudioProxy",
                      module.getName(), owner->getName());
    checkPointers(module, *owner);
}

}  // namespace

void AM_ModuleTable::checkModuleTree() const {
    for (AM_AudioObject* module : modules_)
        checkModule(*module);
}
