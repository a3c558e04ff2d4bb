#include "AudioModulesFrame/parameters/AM_PScript_Parameters.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "AudioModulesFrame/scripts/AM_PScript.h"

#include <algorithm>
#include <span>
#include <utility>

namespace {

bool isPlainSourceSelector(const ParamInfo& info) {
    return info.kind == ParamKind::integer && info.hasFlag(ParamFlag::sourceSelector) &&
           !info.hasFlag(ParamFlag::defaultRestrictedSource | ParamFlag::defaultSource);
}

}  // namespace

ParamPropertyCode getPropertyCode(std::string_view text) {
    using enum ParamPropertyCode;
    constexpr std::pair<std::string_view, ParamPropertyCode> codes[] = {
        {"type", type},           {"id", id}, {"min", min}, {"max", max}, {"moduleID", moduleID},
        {"modSource", modSource},
    };
    const auto found =
        std::ranges::find(codes, text, &std::pair<std::string_view, ParamPropertyCode>::first);
    return found == std::end(codes) ? none : found->second;
}

ScriptParameters::~ScriptParameters() {
    for (const int32_t index : written_)
        paraMan_.getOwner()->mainThread().sendHostNotification(
            AM_HostNotification::parameterChanged, index);
}

const ParamInfo* ScriptParameters::getInfo(size_t index) const {
    const std::span<const ParamInfo> table = paraMan_.getTable();
    return index < table.size() ? &table[index] : nullptr;
}

float ScriptParameters::read(const ParamInfo& info, ParamPropertyCode code) const {
    switch (code) {
        case ParamPropertyCode::none:
            break;
        case ParamPropertyCode::value:
            return paraMan_.getParameterValue(info.ParamID);
        case ParamPropertyCode::type:
            return static_cast<float>(info.kind);
        case ParamPropertyCode::id:
            return static_cast<float>(info.ParamID);
        case ParamPropertyCode::min:
            return info.minValue;
        case ParamPropertyCode::max:
            return info.maxValue;
        case ParamPropertyCode::moduleID:
            return static_cast<float>(info.moduleID);
        case ParamPropertyCode::modSource:
            return isPlainSourceSelector(info) ? 1.0f : 0.0f;
    }
    return 0.0f;
}

// Presets come from anywhere: what belongs to the instance, or is locked, isn't theirs.
bool ScriptParameters::isWritable(const ParamInfo& info, float value, ScriptAccess access) const {
    constexpr uint32_t alwaysRefused =
        ParamFlag::hidden | ParamFlag::readOnly | ParamFlag::locked | ParamFlag::instanceSetting;
    const bool needsPlace =
        info.hasFlag(ParamFlag::presetOnly) || (info.hostFlags & ParamHostFlag::noScripts) != 0;
    if (info.kind == ParamKind::meter || info.kind == ParamKind::complex ||
        info.hasFlag(alwaysRefused) || (needsPlace && access != ScriptAccess::byPlace))
        return false;
    if (info.kind != ParamKind::target)
        return true;
    const int32_t index = toScriptInteger(std::clamp(value, info.minValue, info.maxValue));
    const ParamInfo* const target = index < 0 ? nullptr : getInfo(static_cast<size_t>(index));
    return target && target->kind == ParamKind::continuous && target->hasFlag(ParamFlag::midiLearn);
}

void ScriptParameters::write(const ParamInfo& info, float value, ScriptAccess access) {
    if (!isWritable(info, value, access))
        return;
    const int32_t index = info.ParamID;
    AM_STD::trace("setting Parameter %d (%s) to %.2f\n", index, info.longName, value);
    // Or the end of the preset would put the default back.
    paraMan_.getTable()[index].setFlag(ParamFlag::unnamed, false);
    paraMan_.setParam(index, value, true);
    written_.insert(index);
}
