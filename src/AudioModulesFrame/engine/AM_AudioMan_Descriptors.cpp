// With these the product changes what its modules say about their parameters.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

using namespace ParamFlag;

namespace {

constexpr const char* noInternalParameter =
    "ALERT! AM_AudioMan::makeParameterInternal couldn't find %s %s";

// `complaint` is traced, with both names, when there is no such parameter.
template <typename Edit>
void edit(AM_AudioMan& manager, const char* module, const char* parameter, const char* complaint,
          Edit change) {
    if (const ParamInfo* info = manager.findParameter(module, parameter))
        change(manager.getParaMan()->getTable()[info->ParamID]);
    else
        AM_STD::trace(complaint, module, parameter);
}

}  // namespace

void AM_AudioMan::makeParameterPresetOnly(const char* module, const char* parameter) {
    edit(*this, module, parameter,
         "ALERT! AM_AudioMan::makeParameterPresetOnly couldn't find %s %s", [](ParamInfo& info) {
             info.flags &= ~(automatable | midiLearn);
             info.flags |= presetOnly | noMidiLearn;
         });
}

void AM_AudioMan::hideParameter(const char* module, const char* parameter) {
    edit(*this, module, parameter, "ALERT! AM_AudioMan::hideParameter couldn't hide %s %s",
         [](ParamInfo& info) {
             info.flags &= ~(automatable | midiLearn);
             info.flags |= hidden | noMidiLearn;
         });
}

void AM_AudioMan::hideParameterFromHostModulation(const char* module, const char* parameter) {
    edit(*this, module, parameter,
         "ALERT! AM_AudioMan::hideParameterFromHostModulation couldn't hide %s %s",
         [=](ParamInfo& info) {
             if ((info.hostFlags & ParamHostFlag::modulatable) == 0)
                 AM_STD::trace("Trying to make %s:%s not host modulatable, but it wasn't anyway",
                               module, parameter);
             info.hostFlags &= ~ParamHostFlag::modulatable;
         });
}

void AM_AudioMan::hideParameterFromMIDILearn(const char* module, const char* parameter) {
    edit(*this, module, parameter,
         "ALERT! AM_AudioMan::hideParameterFromMIDILearn couldn't hide %s %s",
         [](ParamInfo& info) { info.flags = (info.flags & ~midiLearn) | noMidiLearn; });
}

void AM_AudioMan::makeParameterInternal(const char* module, const char* parameter,
                                        bool keepLearnable) {
    edit(*this, module, parameter, noInternalParameter, [=](ParamInfo& info) {
        info.flags &= ~(keepLearnable ? automatable : automatable | midiLearn);
        info.flags |= internal;
    });
}

void AM_AudioMan::makeParameterInternal(const char* module, const char* parameter) {
    edit(*this, module, parameter, noInternalParameter,
         [](ParamInfo& info) { info.flags |= hidden; });
}

void AM_AudioMan::makeModuleParametersInternal(const char* module) {
    const int moduleIndex = getModuleIndex(module);
    for (ParamInfo& info : parameterManager_->getTable()) {
        if (info.moduleID == moduleIndex)
            info.flags = (info.flags & ~(automatable | midiLearn)) | hidden;
    }
}

void AM_AudioMan::setParameterHostOrder(const char* module, const char* parameter, uint32_t order) {
    if (const ParamInfo* info = findParameter(module, parameter))
        parameterManager_->getTable()[info->ParamID].hostOrder = order;
    else
        AM_STD::trace("Couldn't find parameter %s on module %s.", parameter, module);
}

void AM_AudioMan::increaseMaxValue(const char* module, const char* parameter, float amount) {
    edit(*this, module, parameter, "AM_AudioMan::increaseMaxValue Couldn't find param object %s %s",
         [=](ParamInfo& info) { info.maxValue += amount; });
}

void AM_AudioMan::setParameterRange(const char* module, const char* parameter, float minimum,
                                    float maximum, std::optional<float> defaultValue) {
    edit(*this, module, parameter, "AM_AudioMan::setParameterRange couldn't find %s %s",
         [=](ParamInfo& info) {
             info.minValue = minimum;
             info.maxValue = maximum;
             info.defaultValue = defaultValue.value_or(info.defaultValue);
         });
}

void AM_AudioMan::makeAutomatable(const char* module, const char* parameter, int32_t order) {
    edit(*this, module, parameter, "AM_AudioMan::makeAutomatable Couldn't find param object %s %s",
         [=](ParamInfo& info) {
             info.flags |= automatable;
             if (order >= 0)
                 info.hostOrder = static_cast<uint32_t>(order);
         });
}

void AM_AudioMan::setDefaultModulation(const char* module, const char* parameter,
                                       const char* source) {
    edit(*this, module, parameter,
         "AM_AudioMan::setDefaultModulation Couldn't find param object %s %s",
         [=, this](ParamInfo& info) {
             info.defaultValue = static_cast<float>(requireModSource(source));
         });
}

void AM_AudioMan::setParameterDefault(const char* module, const char* parameter, float value) {
    edit(*this, module, parameter,
         "AM_AudioMan::setParameterDefault Couldn't find param object %s %s",
         [=](ParamInfo& info) { info.defaultValue = value; });
}

void AM_AudioMan::setParameterDefault(const AM_AudioObject* module, const char* parameter,
                                      float value) {
    if (module)
        setParameterDefault(module->getShortName(), parameter, value);
}

void AM_AudioMan::setDisplayName(const char* module, std::string_view name,
                                 std::string_view shortName) {
    if (const int index = getModuleIndex(module); index >= 0) {
        AM_STD::copyText(name, moduleInfos_[index].displayName);
        AM_STD::copyText(shortName.empty() ? name : shortName,
                         moduleInfos_[index].shortDisplayName);
    }
}

void AM_AudioMan::setDisplayName(const char* module, std::string_view parameter,
                                 std::string_view name, std::span<const ValueName> valueNames) {
    const int index = getModuleIndex(module);
    for (ParamInfo& info : parameterManager_->getTable()) {
        if (info.moduleID != index || !info.hasName(parameter))
            continue;
        AM_STD::copyText(name, info.displayName);
        if (!valueNames.empty())
            parameterManager_->setDisplayValueNames(info.ParamID, valueNames);
    }
}

// The table's first parameter belongs to the root circuit and is never modulated.
void AM_AudioMan::setupParameterFlags(bool perVoice) {
    for (ParamInfo& info : parameterManager_->getTable().subspan(1)) {
        const bool isKnob = info.hasFlag(automatable) && info.hasFlag(midiLearn) &&
                            (info.kind == ParamKind::continuous || info.kind == ParamKind::meta);
        if (!isKnob)
            continue;
        info.hostFlags |= ParamHostFlag::modulatable;
        if (perVoice && moduleTable_[info.moduleID]->getNumInstances() > 1)
            info.hostFlags |= ParamHostFlag::perVoiceModulation;
    }
}
