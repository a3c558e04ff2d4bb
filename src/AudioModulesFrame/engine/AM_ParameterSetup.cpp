#include "AudioModulesFrame/engine/AM_ParameterSetup.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

using namespace ParamFlag;

namespace {

constexpr const char* noInternalParameter =
    "ALERT! AM_AudioMan::makeParameterInternal couldn't find %s %s";

}  // namespace

template <typename Edit>
void AM_ParameterSetup::edit(const char* module, const char* parameter, const char* complaint,
                             Edit change) {
    if (const ParamInfo* info = manager_.parameters().findParameter(module, parameter))
        change(manager_.getParaMan()->getTable()[info->ParamID]);
    else
        AM_STD::trace(complaint, module, parameter);
}

void AM_ParameterSetup::makeParameterPresetOnly(const char* module, const char* parameter) {
    edit(module, parameter, "ALERT! AM_AudioMan::makeParameterPresetOnly couldn't find %s %s",
         [](ParamInfo& info) {
             info.flags &= ~(automatable | midiLearn);
             info.flags |= presetOnly | noMidiLearn;
         });
}

void AM_ParameterSetup::hideParameter(const char* module, const char* parameter) {
    edit(module, parameter, "ALERT! AM_AudioMan::hideParameter couldn't hide %s %s",
         [](ParamInfo& info) {
             info.flags &= ~(automatable | midiLearn);
             info.flags |= hidden | noMidiLearn;
         });
}

void AM_ParameterSetup::hideParameterFromHostModulation(const char* module, const char* parameter) {
    edit(module, parameter,
         "ALERT! AM_AudioMan::hideParameterFromHostModulation couldn't hide %s %s",
         [=](ParamInfo& info) {
             if ((info.hostFlags & ParamHostFlag::modulatable) == 0)
                 AM_STD::trace("Trying to make %s:%s not host modulatable, but it wasn't anyway",
                               module, parameter);
             info.hostFlags &= ~ParamHostFlag::modulatable;
         });
}

void AM_ParameterSetup::hideParameterFromMIDILearn(const char* module, const char* parameter) {
    edit(module, parameter, "ALERT! AM_AudioMan::hideParameterFromMIDILearn couldn't hide %s %s",
         [](ParamInfo& info) { info.flags = (info.flags & ~midiLearn) | noMidiLearn; });
}

void AM_ParameterSetup::makeParameterInternal(const char* module, const char* parameter,
                                              bool keepLearnable) {
    edit(module, parameter, noInternalParameter, [=](ParamInfo& info) {
        info.flags &= ~(keepLearnable ? automatable : automatable | midiLearn);
        info.flags |= internal;
    });
}

void AM_ParameterSetup::makeParameterInternal(const char* module, const char* parameter) {
    edit(module, parameter, noInternalParameter, [](ParamInfo& info) { info.flags |= hidden; });
}

void AM_ParameterSetup::makeModuleParametersInternal(const char* module) {
    const int moduleIndex = manager_.modules().getModuleIndex(module);
    for (ParamInfo& info : manager_.getParaMan()->getTable()) {
        if (info.moduleID == moduleIndex)
            info.flags = (info.flags & ~(automatable | midiLearn)) | hidden;
    }
}

void AM_ParameterSetup::setParameterHostOrder(const char* module, const char* parameter,
                                              uint32_t order) {
    if (const ParamInfo* info = manager_.parameters().findParameter(module, parameter))
        manager_.getParaMan()->getTable()[info->ParamID].hostOrder = order;
    else
        AM_STD::trace("Couldn't find parameter %s on module %s.", parameter, module);
}

void AM_ParameterSetup::increaseMaxValue(const char* module, const char* parameter, float amount) {
    edit(module, parameter, "AM_AudioMan::increaseMaxValue Couldn't find param object %s %s",
         [=](ParamInfo& info) { info.maxValue += amount; });
}

void AM_ParameterSetup::setParameterRange(const char* module, const char* parameter, float minimum,
                                          float maximum, std::optional<float> defaultValue) {
    edit(module, parameter, "AM_AudioMan::setParameterRange couldn't find %s %s",
         [=](ParamInfo& info) {
             info.minValue = minimum;
             info.maxValue = maximum;
             info.defaultValue = defaultValue.value_or(info.defaultValue);
         });
}

void AM_ParameterSetup::makeAutomatable(const char* module, const char* parameter, int32_t order) {
    edit(module, parameter, "AM_AudioMan::makeAutomatable Couldn't find param object %s %s",
         [=](ParamInfo& info) {
             info.flags |= automatable;
             if (order >= 0)
                 info.hostOrder = static_cast<uint32_t>(order);
         });
}

void AM_ParameterSetup::setDefaultModulation(const char* module, const char* parameter,
                                             const char* source) {
    edit(module, parameter, "AM_AudioMan::setDefaultModulation Couldn't find param object %s %s",
         [=, this](ParamInfo& info) {
             info.defaultValue = static_cast<float>(manager_.modules().requireModSource(source));
         });
}

void AM_ParameterSetup::setParameterDefault(const char* module, const char* parameter,
                                            float value) {
    edit(module, parameter, "AM_AudioMan::setParameterDefault Couldn't find param object %s %s",
         [=](ParamInfo& info) { info.defaultValue = value; });
}

void AM_ParameterSetup::setParameterDefault(const AM_AudioObject* module, const char* parameter,
                                            float value) {
    if (module)
        setParameterDefault(module->getShortName(), parameter, value);
}

void AM_ParameterSetup::setDisplayName(const char* module, std::string_view name,
                                       std::string_view shortName) {
    if (const int index = manager_.modules().getModuleIndex(module); index >= 0)
        manager_.modules().setDisplayName(index, name, shortName);
}

void AM_ParameterSetup::setDisplayName(const char* module, std::string_view parameter,
                                       std::string_view name,
                                       std::span<const ValueName> valueNames) {
    const int index = manager_.modules().getModuleIndex(module);
    for (ParamInfo& info : manager_.getParaMan()->getTable()) {
        if (info.moduleID != index || !info.hasName(parameter))
            continue;
        AM_STD::copyText(name, info.displayName);
        if (!valueNames.empty())
            manager_.getParaMan()->setDisplayValueNames(info.ParamID, valueNames);
    }
}

// The table's first parameter belongs to the root circuit and is never modulated.
void AM_ParameterSetup::setupParameterFlags(bool perVoice) {
    for (ParamInfo& info : manager_.getParaMan()->getTable().subspan(1)) {
        const bool isKnob = info.hasFlag(automatable) && info.hasFlag(midiLearn) &&
                            (info.kind == ParamKind::continuous || info.kind == ParamKind::meta);
        if (!isKnob)
            continue;
        info.hostFlags |= ParamHostFlag::modulatable;
        if (perVoice && manager_.modules().getModuleByIndex(info.moduleID)->getNumInstances() > 1)
            info.hostFlags |= ParamHostFlag::perVoiceModulation;
    }
}
