// Modules that render no audio but change the parameter values that other modules see.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <array>
#include <vector>

// The base of all sources of parameter modulation. The processors of an instance form one chain in
// the order of their construction. Each has up to four slots; a slot is bound to one parameter of
// the instance and moves it while the module that owns it runs.
class AM_ParameterProcessor : public AM_AudioObject {
public:
    static constexpr uint32_t maxSlots = 4;
    static constexpr uint32_t maxSettings = 16;  // words of a processor's own parameter block

    // `previous` is the processor that was made before this one, null for the first.
    AM_ParameterProcessor(AM_AudioMan* owner, std::string_view name,
                          AM_ParameterProcessor* previous);
    ~AM_ParameterProcessor() override;

    // Called on the chain's first processor, by the root circuit, before it makes the run lists:
    // binds the slots of the whole chain to their targets and gives each module the compiled list
    // of what modulates it. Audio thread; nothing renders meanwhile.
    void prepareModulation(const globalData& globals);

    virtual uint32_t getNumSlots() const = 0;
    // The table index of the parameter that a slot is to move; 0 or less for none.
    virtual int32_t getSlotTarget(uint32_t slot) const = 0;
    // The bound parameter and its module; null while the slot has no target that can be modulated.
    const ParamInfo* getTargetDescriptor(uint32_t slot) const { return slots_[slot].descriptor; }
    AM_AudioObject* getTargetModule(uint32_t slot) const { return slots_[slot].module; }

    AM_ParameterProcessor* getPrevious() const { return previous_; }

    // Processors are never run; what moves their own parameters is applied when they compute.
    ProcessFunction getProcessFunction(globalData& globals) override { return nullptr; }
    bool isModulated() const override { return false; }
    // The first processor makes itself known to the circuits with AM_Message_ProcessorRegistered.
    void initialize() override;

protected:
    // Brings up to date what depends on the sample rate. Audio thread, before the slots are
    // compiled.
    virtual void prepareSlots(const globalData& globals) {}
    // Adds to a step what computes its amount; target and range are there already.
    virtual void compileSlot(uint32_t slot, const globalData& globals, ModulationStep& step) = 0;

private:
    struct SlotRecord {
        int32_t targetParameter = -1;  // as asked for, also when it can't be modulated
        const ParamInfo* descriptor = nullptr;
        AM_AudioObject* module = nullptr;
        // Where the target's value lies; some modules keep theirs in their parent's block
        AM_AudioObject* blockOwner = nullptr;
        uint32_t word = 0;
    };

    void setSlotTarget(int32_t parameterIndex, SlotRecord& slot);
    ModulationStep makeStep(uint32_t slot);
    void shareSteps();

    std::array<SlotRecord, maxSlots> slots_;
    AM_ParameterProcessor* previous_ = nullptr;
    AM_ParameterProcessor* next_ = nullptr;
    std::vector<ModulationStep> steps_;  // of the whole chain; the first processor's alone
};
