// Binds the slots of the parameter processors and compiles what modulates each module.
#include "AudioModulesFrame/modules/AM_ParameterProcessor.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <algorithm>

namespace {

bool canBeModulated(const AM_ParaMan& parameters, const ParamInfo& parameter) {
    const auto hasFlag = [&](uint32_t flag) { return parameters.hasFlag(parameter.ParamID, flag); };
    const bool isKnob = parameter.kind == ParamKind::continuous && hasFlag(ParamFlag::midiLearn);
    const bool hostMayModulate =
        (parameter.hostFlags & ParamHostFlag::modulatable) != 0 && hasFlag(ParamFlag::automatable);
    return isKnob || hostMayModulate;
}

AM_AudioObject* findBlockOwner(AM_AudioObject& module) {
    AM_AudioObject* const parent = module.getParentModule();
    return module.hasTypeFlag(AM_TYPE_AudioProxy) && parent ? parent : &module;
}

// 1 % of a parameter's range. Ranges that are symmetric around 0 count once: a depth of 100 % moves
// a parameter of -1 to 1 by 1.
float rangeScale(const ParamInfo& parameter) {
    const float scale = (parameter.maxValue - parameter.minValue) * 0.01f;
    return parameter.minValue == -parameter.maxValue ? scale * 0.5f : scale;
}

}  // namespace

AM_ParameterProcessor::AM_ParameterProcessor(AM_AudioMan* owner, std::string_view name,
                                             AM_ParameterProcessor* previous)
    : AM_AudioObject(owner, name), previous_(previous) {
    while (previous_ && previous_->next_)
        previous_ = previous_->next_;
    if (previous_)
        previous_->next_ = this;
}

AM_ParameterProcessor::~AM_ParameterProcessor() {
    if (previous_)
        previous_->next_ = next_;
    if (next_)
        next_->previous_ = previous_;
}

void AM_ParameterProcessor::initialize() {
    if (previous_)
        return;
    size_t numSlots = 0;
    for (const AM_ParameterProcessor* processor = this; processor; processor = processor->next_)
        numSlots += processor->getNumSlots();
    steps_.reserve(numSlots);
    sendMessage(0, AM_Message_ProcessorRegistered{});
}

void AM_ParameterProcessor::prepareModulation(const globalData& globals) {
    for (AM_ParameterProcessor* processor = this; processor; processor = processor->next_) {
        for (const SlotRecord& slot : processor->slots_) {
            if (slot.blockOwner)
                slot.blockOwner->setModulation({});
        }
    }

    steps_.clear();
    for (AM_ParameterProcessor* processor = this; processor; processor = processor->next_) {
        processor->prepareSlots(globals);
        for (uint32_t i = 0; i < processor->getNumSlots(); ++i) {
            SlotRecord& slot = processor->slots_[i];
            const int32_t target = processor->getSlotTarget(i);
            if (target != slot.targetParameter)
                processor->setSlotTarget(target, slot);
            if (!slot.blockOwner || steps_.size() == steps_.capacity())
                continue;
            steps_.push_back(processor->makeStep(i));
            processor->compileSlot(i, globals, steps_.back());
        }
    }
    shareSteps();
}

void AM_ParameterProcessor::setSlotTarget(int32_t parameterIndex, SlotRecord& slot) {
    slot = {};
    slot.targetParameter = parameterIndex;
    if (parameterIndex <= 0)
        return;

    const ParamInfo* const descriptor =
        getOwner()->parameters().getParamInfo(AM_ParamIndex(parameterIndex));
    const AM_ParaMan& parameters = *getOwner()->getParaMan();
    if (!descriptor || !canBeModulated(parameters, *descriptor)) {
        AM_STD::trace("ALERT! - Wrong parameter for AM_ParameterProcessor %d %d %d", !descriptor,
                      descriptor && descriptor->kind != ParamKind::continuous,
                      descriptor && !parameters.hasFlag(parameterIndex, ParamFlag::midiLearn));
        return;
    }
    AM_AudioObject* const module = getOwner()->modules().getModuleByIndex(descriptor->moduleID);
    if (!module || module->isCircuit())
        return;

    AM_AudioObject* const blockOwner = findBlockOwner(*module);
    const auto* const value =
        static_cast<const float*>(module->getParameterPointer(descriptor->moduleParamIndex));
    const float* const block = blockOwner->getParameterMemory();
    const uint32_t numWords = blockOwner->getParameterMemorySize() / sizeof(float);
    if (!value || std::less<>()(value, block) || !std::less<>()(value, block + numWords)) {
        AM_STD::trace("Param %d Module %s - %s is outside param data struct",
                      descriptor->moduleParamIndex, module->getName(), descriptor->longName);
        return;
    }
    slot.descriptor = descriptor;
    slot.module = module;
    slot.blockOwner = blockOwner;
    slot.word = static_cast<uint32_t>(value - block);
}

ModulationStep AM_ParameterProcessor::makeStep(uint32_t slot) {
    const SlotRecord& record = slots_[slot];
    ModulationStep step;
    step.processor = this;
    step.slot = slot;
    step.word = record.word;
    step.scale = rangeScale(*record.descriptor);
    step.minimum = record.descriptor->minValue;
    step.maximum = record.descriptor->maxValue;
    step.clamps = record.module->clampsModulation();
    return step;
}

// Brings the steps of each module together, in the order of the chain, and hands them out.
void AM_ParameterProcessor::shareSteps() {
    const auto blockOwner = [](const ModulationStep& step) {
        return step.processor->slots_[step.slot].blockOwner;
    };
    const auto byModule = [&](const ModulationStep& a, const ModulationStep& b) {
        return std::less<>()(blockOwner(a), blockOwner(b));
    };
    for (auto step = steps_.begin(); step != steps_.end(); ++step)
        std::rotate(std::upper_bound(steps_.begin(), step, *step, byModule), step, step + 1);

    for (auto first = steps_.begin(); first != steps_.end();) {
        const auto last = std::upper_bound(first, steps_.end(), *first, byModule);
        const auto count = std::min<uint32_t>(last - first, maxModulators);
        blockOwner(*first)->setModulation({&*first, count});
        first = last;
    }
}
