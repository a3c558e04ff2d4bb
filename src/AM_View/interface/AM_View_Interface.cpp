// Binding to a manager, and what the editor asks about parameters, modules and value texts.
#include "AM_View/core/AM_View_Interface.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/interface/AM_ControlBindings.h"
#include "AM_View/interface/AM_ParameterNames.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <algorithm>

AM_View_Interface::AM_View_Interface() = default;
AM_View_Interface::~AM_View_Interface() = default;

void AM_View_Interface::setViewMan(AM_ViewMan* viewMan) {
    clearPresetLists();
    replacement_.reset();
    viewMan_ = viewMan;
    bindings_.reset();
    selectedModule_ = {};
    if (!viewMan)
        return;
    bindParameters();
    bindModulation();
}

void AM_View_Interface::bindParameters() {
    names_ = std::make_unique<AM_ParameterNames>(*this);
    bindings_ = std::make_unique<AM_ControlBindings>(getNumParameters());
    core_ = {.sourceUse = {findCoreIndex("ModU1"), findCoreIndex("ModU2")},
             .led = findCoreIndex("LED"),
             .page = findCoreIndex("PAGE"),
             .pagesOn = findCoreIndex("PagesOn"),
             .presetFile = findCoreIndex("PFile")};
    AM_STD::trace("LEDParam %d", core_.led);
    AM_STD::trace("PAGEParam %d", core_.page);
    AM_STD::trace("PagesOn %d", core_.pagesOn);

    // What has happened without an editor is in the values that the new controls start with.
    numLoads_ = countLoads();
    takeChangedBlocks();
}

bool AM_View_Interface::isLive() const {
    return viewMan_ && !viewMan_->isBeingDeleted();
}

// ---- parameters --------------------------------------------------------------------------------

const ParamInfo* AM_View_Interface::getParamInfo(int index) const {
    const AM_AudioMan* const engine = getAudioMan();
    const bool exists = engine && index >= 0 && index < engine->parameters().getNumParameters();
    return exists ? engine->parameters().getParamInfo(AM_ParamIndex(index)) : nullptr;
}

const ParamInfo* AM_View_Interface::getParamInfo(AM_HostIndex index) const {
    const AM_AudioMan* const engine = getAudioMan();
    return engine ? getParamInfo(engine->parameters().getInternalIndex(index)) : nullptr;
}

int AM_View_Interface::getNumPublishedParameters() const {
    const AM_AudioMan* const engine = getAudioMan();
    return engine ? engine->parameters().getNumPublishedParameters() : 0;
}

int AM_View_Interface::getNumParameters() const {
    if (const AM_AudioMan* const engine = getAudioMan())
        return engine->parameters().getNumParameters();
    AM_STD::trace("AM_View_Interface::getNumParameters() failed...\n");
    return 0;
}

const ParamInfo* AM_View_Interface::findParameterByName(std::string_view module,
                                                        std::string_view parameter) const {
    return names_ ? names_->find(module, parameter) : nullptr;
}

int AM_View_Interface::findCoreIndex(std::string_view name) const {
    const ParamInfo* const info = findParameterByName("PCore", name);
    return info ? info->ParamID : -1;
}

int AM_View_Interface::getParameterIdSafe(int id) const {
    if (getParamInfo(id))
        return id;
    if (id < 0)
        AM_STD::trace("AM_View_Interface::getParameterIdSafe with paramID %d", id);
    else
        AM_STD::trace("AM_View_Interface::getParameterIdSafe with excessive paramID %d", id);
    return -1;
}

float AM_View_Interface::getParameterValue(int index) const {
    const ParamInfo* const info = getParamInfo(index);
    if (!info || info->kind == ParamKind::complex)
        return 0.0f;
    return getParameterValuePointer(index).number();
}

std::string AM_View_Interface::getStringParameter(int index) const {
    const ParamInfo* const info = getParamInfo(index);
    if (!info || info->complexType != ComplexType::text)
        return {};
    return std::string(getParameterValuePointer(index).text());
}

// ---- modules -----------------------------------------------------------------------------------

int AM_View_Interface::getNumModules() const {
    const AM_AudioMan* const engine = getAudioMan();
    return engine ? engine->modules().getNumModules() : 0;
}

const ModuleInfo* AM_View_Interface::getModuleInfo(int moduleId) const {
    const AM_AudioMan* const engine = getAudioMan();
    return engine ? engine->modules().getModuleInfo(moduleId) : nullptr;
}

bool AM_View_Interface::isModuleActive(int moduleId) const {
    const AM_AudioMan* const engine = getAudioMan();
    AM_AudioObject* const module = engine ? engine->modules().getModuleByIndex(moduleId) : nullptr;
    return module && module->isActiveSelf();
}

const ModuleInfo* AM_View_Interface::findModuleIndex(const char* name) const {
    for (int id = 0; name && id < getNumModules(); ++id) {
        if (getModuleInfo(id)->hasName(name))
            return getModuleInfo(id);
    }
    return nullptr;
}

const ModuleInfo* AM_View_Interface::findModuleRecord(std::string_view name) const {
    const std::string wanted(moduleNameBeforeSlash(name));
    for (int id = 0; !wanted.empty() && id < getNumModules(); ++id) {
        if (getModuleInfo(id)->longName == wanted)
            return getModuleInfo(id);
    }
    return findModuleIndex(wanted.c_str());
}

AM_View_Interface::KindCounts AM_View_Interface::countParametersOfKinds(
    std::span<const ParamKind> kinds) const {
    KindCounts counts{std::vector<int>(getNumModules())};
    for (int index = 0; index < getNumParameters(); ++index) {
        const ParamInfo& info = *getParamInfo(index);
        if (info.hasFlag(ParamFlag::presetOnly))
            continue;
        const auto matches = static_cast<int>(std::ranges::count(kinds, info.kind));
        counts.perModule[info.moduleID] += matches;
        counts.total += matches;
    }
    return counts;
}

void AM_View_Interface::setSelectedModule(std::string_view name, uint32_t extra) {
    selectedModule_ = {};
    if (name.empty())
        return;
    selectedModule_.extra = extra;
    if (const ModuleInfo* const module = findModuleRecord(name)) {
        selectedModule_.id = static_cast<int>(module->moduleID);
        selectedModule_.name = moduleNameBeforeSlash(name);
        AM_STD::trace("module selected: %s as %s", name, selectedModule_.name);
    }
}

// ---- value texts -------------------------------------------------------------------------------

AM_View_Interface::ValueString AM_View_Interface::getValueString(int index, AM_ParamValue value,
                                                                 TextFlags flags) const {
    const ParamInfo* const info = getParamInfo(index);
    if (!info || info->kind == ParamKind::complex)
        return {};
    if (info->unitType == UnitType::custom)
        return getParameterString(index, value, flags);
    return AM_ValueToString::valueToString(*this, info, value, flags);
}

AM_View_Interface::ValueString AM_View_Interface::getValueStringWithUnit(int index,
                                                                         TextFlags flags) const {
    const ParamInfo* const info = getParamInfo(index);
    if (!info || info->kind == ParamKind::complex)
        return ValueString(getStringParameter(index));
    return getValueString(index, AM_ParamValue::of(*info, getParameterValue(index)), flags);
}

AM_View_Interface::ValueString AM_View_Interface::getValueStringShortForValue(
    int index, AM_ParamValue value, int conversion, TextFlags flags) const {
    const ParamInfo* const info = getParamInfo(index);
    if (!info || info->kind == ParamKind::complex)
        return {};
    return getParameterStringWithUnit(index, value, conversion, flags);
}

AM_View_Interface::ValueString AM_View_Interface::getValueStringShort(int index, int conversion,
                                                                      TextFlags flags) const {
    const ParamInfo* const info = getParamInfo(index);
    if (!info)
        return {};
    return getValueStringShortForValue(index, AM_ParamValue::of(*info, getParameterValue(index)),
                                       conversion, flags);
}

std::vector<ValueName> AM_View_Interface::buildValueNameList(const ParamInfo& info,
                                                             TextFlags flags) const {
    return collectValueNames(*this, info, flags);
}
