// Finds parameters, modules and modulation sources by name.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/formats/AM_SourceNames.h"
#include "AudioModulesFrame/modules/AM_MainCircuit.h"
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

const ParamInfo* AM_AudioMan::findParameter(const char* module, const char* parameter) const {
    const int moduleIndex = getModuleIndex(module);
    if (moduleIndex < 0)
        return nullptr;
    const ParamInfo* info = findInModule(parameterManager_, moduleIndex, parameter);
    if (!info)
        AM_STD::trace("ALERT! AM_AudioMan::findParameter can't find %s:%s", module, parameter);
    return info;
}

const ParamInfo* AM_AudioMan::findParameter(int moduleIndex, const char* parameter) const {
    if (moduleIndex < 0)
        return nullptr;
    const ParamInfo* info = findInModule(parameterManager_, moduleIndex, parameter);
    if (!info)
        AM_STD::trace("ALERT! AM_AudioMan::findParameter can't find Module ID %d:%s", moduleIndex,
                      parameter);
    return info;
}

const ParamInfo* AM_AudioMan::findParameterByShortName(const char* name) const {
    return findFirst(parameterManager_, [=](const ParamInfo& info) { return info.hasName(name); });
}

AM_ParamIndex AM_AudioMan::getParameterIndex(const char* module, const char* parameter) const {
    if (const ParamInfo* info = findParameter(module, parameter))
        return info->ParamID;
    AM_STD::trace("ALERT: can't find param %s %s", module, parameter);
    return {};
}

AM_ParamIndex AM_AudioMan::findParameterIndex(int moduleIndex, uint32_t indexInModule) const {
    const ParamInfo* found = findFirst(parameterManager_, [=](const ParamInfo& info) {
        return info.moduleID == moduleIndex && info.moduleParamIndex == indexInModule;
    });
    return found ? found->ParamID : AM_ParamIndex();
}

const ModuleInfo* AM_AudioMan::findModuleInfoByName(std::string_view longName) const {
    const auto found = std::ranges::find(moduleInfos_, longName, &ModuleInfo::longName);
    return found == moduleInfos_.end() ? nullptr : &*found;
}

const ModuleInfo* AM_AudioMan::findModuleIndex(const char* name) const {
    const auto found = std::find_if(moduleInfos_.begin(), moduleInfos_.end(),
                                    [=](const ModuleInfo& info) { return info.hasName(name); });
    return found == moduleInfos_.end() ? nullptr : &*found;
}

int AM_AudioMan::getModuleIndex(const char* name) const {
    const ModuleInfo* info = findModuleIndex(name);
    return info ? static_cast<int>(info - moduleInfos_.data()) : -1;
}

AM_AudioObject* AM_AudioMan::findModule(const char* name) const {
    if (moduleInfos_.empty())
        return root_ ? static_cast<AM_AudioObject*>(root_->findChild(name)) : nullptr;
    const auto found =
        std::find_if(moduleInfos_.begin(), moduleInfos_.end(), [=](const ModuleInfo& info) {
            return std::string_view(info.longName) == name || info.hasName(name);
        });
    return found == moduleInfos_.end() ? nullptr : moduleTable_[found - moduleInfos_.begin()];
}

AM_AudioObject* AM_AudioMan::getModuleByIndex(int moduleIndex) const {
    return getModuleInfo(moduleIndex) ? moduleTable_[moduleIndex] : nullptr;
}

const char* AM_AudioMan::getModuleName(int moduleID) const {
    const AM_AudioObject* module = getModuleByIndex(moduleID);
    return module ? module->getName() : nullptr;
}

int AM_AudioMan::getNumModSources() const {
    return static_cast<int>(numSources_);
}

int AM_AudioMan::findModSource(const char* name) const {
    const std::span<const ModSourceName> sources =
        parameterManager_ ? parameterManager_->getSources() : std::span<const ModSourceName>();
    if (sources.empty()) {
        AM_STD::trace("can't not find modSource %s yet", name);
        return 0;
    }
    for (const std::string_view wanted : {std::string_view(name), findOtherSourceName(name)}) {
        const auto found = std::find_if(
            sources.begin(), sources.end(),
            [=](const ModSourceName& source) { return std::string_view(source.name) == wanted; });
        if (found != sources.end())
            return static_cast<int>(found - sources.begin());
    }
    return 0;
}

int AM_AudioMan::requireModSource(const char* name) const {
    const int source = findModSource(name);
    if (source == 0)
        AM_STD::trace("ALERT! AM_AudioMan::requireModSource couldn't find %s", name);
    return source;
}

std::string AM_AudioMan::getParamStr8(const char* moduleLongName, const char* parameter) const {
    const AM_AudioObject* module = findModule(moduleLongName);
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
