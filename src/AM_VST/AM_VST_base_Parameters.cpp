// Parameters, the program and the state of a VST 2 instance.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"
#include "AM_VST/AM_VST_base.h"
#include "AudioModulesFrame/HostState.h"
#include "Platform/AM_Platform.h"

using namespace std::chrono_literals;

const ParamInfo* AM_VST_base::findParameter(int32_t index) const {
    const bool exists = index >= 0 && index < effect_.numParameters;
    return exists ? engine_.getParamInfo(index, true) : nullptr;
}

void AM_VST_base::setParameter(int32_t index, float value) {
    if (const ParamInfo* info = findParameter(index))
        engine_.setParameterValue(
            index, static_cast<float>(HostParameters::fromNormalized(*info, value)), true);
}

float AM_VST_base::getParameter(int32_t index) const {
    const ParamInfo* const info = findParameter(index);
    if (!info)
        return 0.0f;
    const float value = engine_.getParameterValue(index, true);
    return static_cast<float>(HostParameters::toNormalized(*info, value));
}

// Hosts show a flat list, so each name begins with its module's.
std::string AM_VST_base::getParameterName(int32_t index) const {
    const ParamInfo* const info = findParameter(index);
    const ModuleInfo* const module = info ? engine_.getModuleInfo(info->moduleID) : nullptr;
    if (!module)
        return {};
    const std::string name = AM_STD::toText("%s: %s", module->shortName, info->longName);
    return name.size() < Vst2::parameterTextSize
               ? name
               : AM_STD::toText("%s: %s", module->shortName, info->shortName);
}

// Value and unit come by two calls, so the unit must not depend on the value.
AM_ValueToString::ValueString AM_VST_base::getValueText(int32_t index) const {
    const ParamInfo* const info = findParameter(index);
    return info ? parameters_.getValueText(*info, engine_.getParameterValue(index, true),
                                           AM_ValueToString::KeepBaseUnit)
                : AM_ValueToString::ValueString();
}

std::string AM_VST_base::getParameterDisplay(int32_t index) const {
    return getValueText(index).value;
}

std::string AM_VST_base::getParameterLabel(int32_t index) const {
    return getValueText(index).unit;
}

void AM_VST_base::setProgramName(std::string_view name) {
    if (name != getPresetName())
        engine_.setPresetName(name);
}

std::string AM_VST_base::getPresetName() const {
    std::array<char, 128> name{};
    engine_.getPresetName(name.data(), name.size());
    return name.data();
}

std::string AM_VST_base::getProgramName() const {
    constexpr size_t shortened = 20;
    std::string name = getPresetName();
    if (name.size() >= Vst2::programNameSize)
        name = std::string(AM_STD::cutAtCharacter(name, shortened)) + "...";
    return name;
}

std::string_view AM_VST_base::getChunk(bool isProgram) {
    chunk_ = isProgram ? engine_.getStateInfo() : HostState::write(engine_);
    return chunk_;
}

void AM_VST_base::setChunk(std::string_view chunk) {
    constexpr size_t shortestChunk = 9;
    constexpr auto startTime = 2s;
    if (chunk.size() < shortestChunk)
        return;
    const std::chrono::nanoseconds sinceStart(AM_Platform::nowNanoseconds() - creationTime_);
    const bool isOfProject =
        numBlocks_ <= 1 && HostState::isProjectLoad(engine_, sinceStart, startTime);
    HostState::read(engine_, chunk, isOfProject);
}
