#include "AudioModulesFrame/engine/AM_ModuleTable.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/formats/AM_SourceNames.h"
#include "AudioModulesFrame/modules/AM_MainCircuit.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <algorithm>

void AM_ModuleTable::numberModules() {
    uint32_t numModules = 0;
    manager_.sendMessage(AM_TYPE_AudioObject, AM_Message_NumberModSources{numSources_});
    manager_.sendMessage(AM_TYPE_AudioObject, AM_Message_NumberCircuits{numCircuits_});
    manager_.sendMessage(AM_TYPE_AudioObject, AM_Message_NumberModules{numModules});
    modules_.resize(numModules);
    infos_.resize(numModules);
}

void AM_ModuleTable::collectModules(globalData& globals) {
    manager_.sendMessage(AM_TYPE_AudioObject, AM_Message_CollectModules{modules_.data()});
    manager_.sendMessage(AM_TYPE_AudioObject, AM_Message_CollectModuleInfo{infos_.data()});
    manager_.sendMessage(AM_TYPE_AudioObject, AM_Message_CollectCircuits{globals.circuitModules});
    globals.modules = modules_.data();
    globals.numModules = static_cast<uint32_t>(modules_.size());
}

const ModuleInfo* AM_ModuleTable::getModuleInfo(int index) const {
    return index >= 0 && index < getNumModules() ? &infos_[index] : nullptr;
}

AM_AudioObject* AM_ModuleTable::getModuleByIndex(int moduleIndex) const {
    return getModuleInfo(moduleIndex) ? modules_[moduleIndex] : nullptr;
}

const char* AM_ModuleTable::getModuleName(int moduleID) const {
    const AM_AudioObject* module = getModuleByIndex(moduleID);
    return module ? module->getName() : nullptr;
}

const ModuleInfo* AM_ModuleTable::findModuleInfoByName(std::string_view longName) const {
    const auto found = std::ranges::find(infos_, longName, &ModuleInfo::longName);
    return found == infos_.end() ? nullptr : &*found;
}

const ModuleInfo* AM_ModuleTable::findModuleIndex(const char* name) const {
    const auto found = std::find_if(infos_.begin(), infos_.end(),
                                    [=](const ModuleInfo& info) { return info.hasName(name); });
    return found == infos_.end() ? nullptr : &*found;
}

int AM_ModuleTable::getModuleIndex(const char* name) const {
    const ModuleInfo* info = findModuleIndex(name);
    return info ? static_cast<int>(info - infos_.data()) : -1;
}

AM_AudioObject* AM_ModuleTable::findModule(const char* name) const {
    if (infos_.empty()) {
        AM_MainLoopCircuit* const root = manager_.getRootCircuit();
        return root ? static_cast<AM_AudioObject*>(root->findChild(name)) : nullptr;
    }
    const auto found = std::find_if(infos_.begin(), infos_.end(), [=](const ModuleInfo& info) {
        return std::string_view(info.longName) == name || info.hasName(name);
    });
    return found == infos_.end() ? nullptr : modules_[found - infos_.begin()];
}

int AM_ModuleTable::findModSource(const char* name) const {
    const AM_ParaMan* const parameters = manager_.getParaMan();
    const std::span<const ModSourceName> sources =
        parameters ? parameters->getSources() : std::span<const ModSourceName>();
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

int AM_ModuleTable::requireModSource(const char* name) const {
    const int source = findModSource(name);
    if (source == 0)
        AM_STD::trace("ALERT! AM_AudioMan::requireModSource couldn't find %s", name);
    return source;
}

void AM_ModuleTable::setDisplayName(int moduleIndex, std::string_view name,
                                    std::string_view shortName) {
    ModuleInfo& info = infos_[moduleIndex];
    AM_STD::copyText(name, info.displayName);
    AM_STD::copyText(shortName.empty() ? name : shortName, info.shortDisplayName);
}
