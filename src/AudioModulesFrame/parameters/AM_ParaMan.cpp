// Construction of the parameter manager, and the ways in and out of a value.
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/description/AM_MidiControllerNames.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineHost.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr uint32_t reportInterval = 2048;  // samples between two looks at the modules' own values

// Hosts that load Audio Units show the plain name.
std::string_view getApiName(std::string_view api) {
    const bool isAudioUnit = api.find("AU") != std::string_view::npos && !api.ends_with('*');
    return isAudioUnit ? "AU" : api;
}

}  // namespace

AM_ParaMan::AM_ParaMan(AM_AudioMan* owner, uint32_t numAxes, uint32_t targetsPerAxis,
                       uint32_t numMatrixSlots)
    : AM_ParameterInterface(owner, "PCore: Core"),
      pads_(numAxes, targetsPerAxis),
      numMatrixSlots_(numMatrixSlots),
      metaTexts_{AM_GrowingText(128), AM_GrowingText(128), AM_GrowingText(512), AM_GrowingText(512),
                 AM_GrowingText(512), AM_GrowingText(512), AM_GrowingText(512)},
      pluginApiName_(getApiName(owner->host().getPluginApi())) {
    addTypeFlags(AM_TYPE_AudioMetaProcess);
    setNumParameters(getFirstFixed() + numCoreParameters);
    AM_STD::trace("Starting REVISION %d", AM_buildRevision);

    controllerNames_.emplace_back("None");
    for (const MidiControllerName& controller : getMidiCCNames())
        controllerNames_.emplace_back(controller.name);
}

AM_ParaMan::~AM_ParaMan() = default;

AM_ParaMan::LoadScope::LoadScope(AM_ParaMan& manager, LoadMode mode)
    : manager_(manager),
      glides_(manager.keepsPlaying(mode)),
      counts_(mode != LoadMode::modulePreset) {
    ++manager_.numLoads_;
    if (!glides_)
        ++manager_.numJumpingLoads_;
}

AM_ParaMan::LoadScope::~LoadScope() {
    if (!glides_) {
        --manager_.numJumpingLoads_;
        manager_.skipRamps();
    }
    if (counts_)
        ++manager_.numFinishedLoads_;
    if (--manager_.numLoads_ == 0)
        manager_.refreshSourceUse();
}

AM_AudioObject* AM_ParaMan::getModuleOf(const ParamInfo& info) const {
    return globals_->modules[info.moduleID];
}

void AM_ParaMan::setParam(int32_t index, float value, bool immediate) {
    if (index < 0 || static_cast<size_t>(index) >= table_.size()) {
        AM_STD::trace("Can't set Parmeter with ID %d\n", index);
        return;
    }
    const ParamInfo& info = table_[index];
    if (info.kind == ParamKind::complex || !hasValues())
        return;
    if (info.kind == ParamKind::meter) {
        AM_STD::trace("AM_ParaMan::setParam k_meter %d %s\n", index, info.longName);
        return;
    }
    if (std::isnan(value)) {
        AM_STD::trace("ALERT! AM_ParaMan::setParam with NAN for %s", info.longName);
        return;
    }
    if (value < info.minValue) {
        if (index == getCoreIndex(CoreParameter::revision))
            AM_STD::trace("Preset for rev %d loaded into rev %d, %s", static_cast<int>(value),
                          static_cast<int>(info.minValue), info.longName);
        else
            AM_STD::trace("value < pinfo.minValue %s %f < %f", info.longName, value, info.minValue);
    }
    value = std::max(std::min(value, info.maxValue), info.minValue);
    if (info.isStoredAsInteger())
        value = std::floor(value + 0.5f);

    AM_AudioObject& module = *getModuleOf(info);
    if (&module == this && info.kind == ParamKind::target &&
        !isPossibleTarget(info.moduleParamIndex, value))
        value = -1.0f;

    values_.set(index, value, immediate || numJumpingLoads_.load(std::memory_order_relaxed) != 0);
    if (values_.hasFlag(index, ParamFlag::notifiesModule) || !values_.getPointer(index))
        module.setParameter(info.moduleParamIndex, value);
    // A circuit's switches decide whose selectors count.
    const bool affectsSources = values_.hasFlag(index, ParamFlag::sourceSelector) ||
                                (module.isCircuit() && info.kind == ParamKind::integer);
    if (affectsSources && !isReadingPreset())
        refreshSourceUse();
}

void AM_ParaMan::setParameterValueComplex(int32_t index, const void* data, uint32_t size) {
    if (!data) {
        AM_STD::trace("AM_ParaMan::setParameterValueComplex with NULL data");
        return;
    }
    if (index < 0 || static_cast<size_t>(index) >= table_.size()) {
        AM_STD::trace("AM_ParaMan::setParameterValueComplex Param %d is NULL", index);
        return;
    }
    const ParamInfo& info = table_[index];
    if (info.kind != ParamKind::complex)
        return;
    const uint32_t capacity = static_cast<uint32_t>(info.maxValue);
    const bool isText = info.complexType == ComplexType::text;
    AM_AudioObject& module = *getModuleOf(info);
    if (size > capacity && !isText) {
        AM_STD::trace("ALERT! PARAMAN COMPLEX PARAM TOO BIG (%d - %d) - %s %s", size, capacity,
                      module.getName(), info.longName);
        return;
    }
    if ((info.hostFlags & ParamHostFlag::grows) != 0 && size > capacity) {
        const char* const text = static_cast<const char*>(data);
        setGrowingText(index, {text, strnlen(text, size)});
        return;
    }
    uint32_t length = size == 0 ? capacity : std::min(size, capacity);
    if (isText) {
        const uint32_t room = length;
        length = static_cast<uint32_t>(strnlen(static_cast<const char*>(data), room));
        if (length == room) {
            AM_STD::trace("ALERT! AM_AudioMan::setParameterValueComplex text too long for %s (%d)",
                          info.longName, room);
            AM_STD::printStackTrace();
            return;
        }
    }

    // The whole value as the module shall see it: what a text doesn't fill is cleared.
    std::vector<std::byte> value(isText ? capacity : length);
    std::memcpy(value.data(), data, length);
    const uint32_t valueSize = static_cast<uint32_t>(value.size());
    void* pointer = module.getParameterPointer(info.moduleParamIndex);
    if (pointer && std::memcmp(pointer, value.data(), valueSize) != 0) {
        std::memcpy(pointer, value.data(), valueSize);
        requestComplexUpdate(index);
    }
    if (!pointer || info.hasFlag(ParamFlag::notifiesModule))
        module.setParameterComplex(info.moduleParamIndex, value.data(), valueSize);
    if (info.hasFlag(ParamFlag::notifiesModule))
        module.setParameter(info.moduleParamIndex, 0.0f);
    if (!pointer && !info.hasFlag(ParamFlag::hidden))
        requestComplexUpdate(index);
}

float AM_ParaMan::getParameterValue(int32_t index) const {
    if (!hasValues() || index < 0 || static_cast<size_t>(index) >= table_.size())
        return 0.0f;
    return values_.get(index);
}

std::span<const std::byte> AM_ParaMan::getParameterValueComplex(int32_t index) {
    const ParamInfo& info = table_[index];
    if (info.kind != ParamKind::complex)
        return {};
    AM_AudioObject& module = *getModuleOf(info);
    const void* const pointer = module.getParameterPointer(info.moduleParamIndex);
    if (!pointer)
        return module.getParameterData(info.moduleParamIndex);
    size_t size = static_cast<size_t>(info.maxValue);
    if ((info.hostFlags & ParamHostFlag::grows) != 0)
        size = std::max(size, std::strlen(static_cast<const char*>(pointer)) + 1);
    return {static_cast<const std::byte*>(pointer), size};
}

void AM_ParaMan::applyChanges() {
    if (!values_.applyChanges())
        return;
    getOwner()->output().requestRunLists();
    if (numMatrixSlots_ != 0)
        getOwner()->output().requestRenderUpdate();
}

void AM_ParaMan::process(uint32_t, uint32_t, circuitModule&, globalData&) {
    applyChanges();
    values_.advanceRamps();
    if (pads_.getNumAxes() != 0)
        pads_.apply(values_, table_, static_cast<int32_t>(getFirstParameterIndex()));
}

void AM_ParaMan::reportOutputs(uint32_t samples) {
    values_.publishMeters();
    samplesSinceReport_ += samples;
    if (samplesSinceReport_ < reportInterval)
        return;
    samplesSinceReport_ %= reportInterval;
    values_.adoptModuleValues();
}
