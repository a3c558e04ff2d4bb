#include "Projects/Vantor/editions/Vantor_Globals.h"

#include "Projects/Vantor/common/Vantor_Messages.h"

namespace {

enum Parameter : uint32_t { quality, sleepyMode };

constexpr uint32_t settingFlags =
    ParamFlag::noMidiLearn | ParamFlag::instanceSetting | ParamFlag::notifiesModule;
constexpr ValueName qualityNames[] = {"CPU Saver", "High Quality"};
constexpr ValueName sleepyNames[] = {"Never Sleep", "Sleepy"};
constexpr ParamInfo parameters[] = {
    {"Quality", "Quality", ParamKind::integer, 0, 1, 0, settingFlags, qualityNames},
    {"Sleepy", "Sleepy Mode", ParamKind::integer, 0, 1, 0, settingFlags, sleepyNames},
};

}  // namespace

Vantor_Globals::Vantor_Globals(AM_AudioMan* owner) : AM_AudioObject(owner, "Globals: Globals") {
    setParameterTable<parameters, sleepyMode>();
}

void Vantor_Globals::setParameter(uint32_t index, float value) {
    if (index > sleepyMode)
        return;
    const auto setting = static_cast<int32_t>(value);
    if (index == quality)
        sendMessage(AM_TYPE_AudioObject, AM_Message_GlobalQuality{setting});
    else
        sendMessage(AM_TYPE_AudioObject, AM_Message_SleepyMode{setting != 0});
}

Vantor_ModulePresetMemory::Vantor_ModulePresetMemory(AM_AudioMan* owner)
    : AM_AudioObject(owner, "PMem: Preset Memory") {
    addTypeFlags(AM_TYPE_AudioProxy);
    static constexpr ParamInfo table[] = {
        {"Zavuve", "Zavuve", ComplexType::text, textSize, 0, ParamFlag::byteData}};
    setParameterTable(table);
}

void* Vantor_ModulePresetMemory::getParameterPointer(uint32_t index) {
    return index == 0 ? tapePreset_ : nullptr;
}
