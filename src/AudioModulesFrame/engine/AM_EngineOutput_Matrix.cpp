// Sorts the slots of the global modulation matrix by the circuits that apply them.
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

namespace {

// The circuit that runs a module, by its number; -1 for none.
int32_t findCircuit(const AM_AudioObject* module) {
    while (module && !module->isCircuit())
        module = module->getParentModule();
    return module ? module->getCircuitNumber() : -1;
}

void append(MatrixSlotList& list, uint32_t slot) {
    list.slots[list.count++] = slot;
}

}  // namespace

// Audio thread, before the block's first chunk.
void AM_EngineOutput::rebuildModulationTargets() {
    runListsRequested_ = true;
    for (uint32_t circuit = 0; circuit < globals_->numCircuits; ++circuit) {
        globals_->matrixToApply[circuit].count = 0;
        globals_->matrixToUndo[circuit].count = 0;
    }
    for (uint32_t number = 0; number < globals_->numMatrixSlots; ++number) {
        MatrixSlot& slot = globals_->matrixSlots[number];
        slot.target = nullptr;
        const ParamInfo* const parameter =
            slot.targetParameter >= 0
                ? manager_.parameters().getParamInfo(AM_ParamIndex(slot.targetParameter))
                : nullptr;
        if (!parameter || parameter->kind != ParamKind::continuous)
            continue;
        const int32_t circuit =
            findCircuit(manager_.modules().getModuleByIndex(parameter->moduleID));
        if (circuit < 0)
            continue;
        slot.target = static_cast<float*>(parameters_->getValuePointer(slot.targetParameter));
        if (!slot.target)
            continue;
        slot.minimum = parameter->minValue;
        slot.maximum = parameter->maxValue;
        slot.scale = (parameter->maxValue - parameter->minValue) * 0.01f;
        append(globals_->matrixToApply[circuit], number);
        append(globals_->matrixToUndo[circuit], number);
    }
}
