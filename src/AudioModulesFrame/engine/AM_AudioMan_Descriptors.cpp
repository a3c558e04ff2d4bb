// With these the product changes what its modules say about their parameters.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

using namespace ParamFlag;

namespace {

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

void AM_AudioMan::makeParameterInternal(const char* module, const char* parameter,
                                        bool keepLearnable) {
    edit(*this, module, parameter, "ALERT! AM_AudioMan::makeParameterInternal couldn't find %s %s",
         [=](ParamInfo& info) {
             info.flags &= ~(keepLearnable ? automatable : automatable | midiLearn);
             info.flags |= internal;
         });
}

void AM_AudioMan::setParameterRange(const char* module, const char* parameter, float minimum,
                                    float maximum, float defaultValue) {
    edit(*this, module, parameter, "AM_AudioMan::setParameterRange couldn't find %s %s",
         [=](ParamInfo& info) {
             info.minValue = minimum;
             info.maxValue = maximum;
             info.defaultValue = defaultValue;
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
             info.defaultValue = static_cast<float>(findModSource(source));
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
