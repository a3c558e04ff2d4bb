// Finds parameters by name.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <algorithm>
#include <string>

namespace {

template <typename Predicate>
const ParamInfo* findFirst(const AM_ParaMan* manager, Predicate matches) {
    if (!manager)
        return nullptr;
    const std::span<const ParamInfo> table = manager->getTable();
    const auto found = std::find_if(table.begin(), table.end(), matches);
    return found == table.end() ? nullptr : &*found;
}

const ParamInfo* findInModule(const AM_ParaMan* manager, int moduleIndex, std::string_view name) {
    return findFirst(manager, [&](const ParamInfo& info) {
        return info.moduleID == moduleIndex && info.hasName(name);
    });
}

}  // namespace

const ParamInfo* AM_EngineParameters::findParameter(const char* module,
                                                    const char* parameter) const {
    const int moduleIndex = manager_.modules().getModuleIndex(module);
    if (moduleIndex < 0)
        return nullptr;
    const ParamInfo* info = findInModule(manager_.getParaMan(), moduleIndex, parameter);
    if (!info)
        AM_STD::trace("ALERT! AM_AudioMan::findParameter can't find %s:%s", module, parameter);
    return info;
}

const ParamInfo* AM_EngineParameters::findParameter(int moduleIndex, const char* parameter) const {
    if (moduleIndex < 0)
        return nullptr;
    const ParamInfo* info = findInModule(manager_.getParaMan(), moduleIndex, parameter);
    if (!info)
        AM_STD::trace("ALERT! AM_AudioMan::findParameter can't find Module ID %d:%s", moduleIndex,
                      parameter);
    return info;
}

const ParamInfo* AM_EngineParameters::findParameterByShortName(const char* name) const {
    return findFirst(manager_.getParaMan(),
                     [=](const ParamInfo& info) { return info.hasName(name); });
}

AM_ParamIndex AM_EngineParameters::getParameterIndex(const char* module,
                                                     const char* parameter) const {
    if (const ParamInfo* info = findParameter(module, parameter))
        return info->ParamID;
    AM_STD::trace("ALERT: can't find param %s %s", module, parameter);
    return {};
}

AM_ParamIndex AM_EngineParameters::findParameterIndex(int moduleIndex,
                                                      uint32_t indexInModule) const {
    const ParamInfo* found = findFirst(manager_.getParaMan(), [=](const ParamInfo& info) {
        return info.moduleID == moduleIndex && info.moduleParamIndex == indexInModule;
    });
    return found ? found->ParamID : AM_ParamIndex();
}

std::string AM_EngineParameters::getParamStr8(const char* moduleLongName,
                                              const char* parameter) const {
    const AM_AudioObject* module = manager_.modules().findModule(moduleLongName);
    if (!module) {
        AM_STD::trace("ERROR: AM_AudioMan::getParamStr8 -> module not found for long name %s",
                      moduleLongName);
        return parameter;
    }
    const ParamInfo* info = findParameter(static_cast<int>(module->getModuleID()), parameter);
    if (!info)
        return parameter;
    const std::string name = info->getDisplayName();
    if (name.size() <= 8)
        return name;
    AM_STD::trace("WARNING: AM_AudioMan::getParamStr8 -> orig param name too long %s",
                  name.c_str());
    return parameter;
}
