// The modulation that all voices share: LFO and noise, or random steps, behind the mod wheel.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"
#include "Projects/Vantor/common/NameSeededRandom.h"

// Stands behind the LFO, whose rising clock edges draw the random steps.
class Vantor_GlobalMod : public AM_AudioObject {
public:
    explicit Vantor_GlobalMod(AM_AudioMan* owner);

    // Before the first block: scratch channels for the LFO's signal and for the result, and the
    // lane between whose ends the two limits apply.
    void setChannels(int32_t input, int32_t output);
    void setAmountLane(int32_t lane) { amountLane_ = lane; }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void reset() override;
    void handleValues(int32_t type, int32_t id, float field1, float field2,
                      uint32_t offset) override;
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;

private:
    struct State;

    const NameSeededRandom firstSteps_;  // every reset and every song starts them again
    int32_t inputChannel_ = -1;
    int32_t outputChannel_ = -1;
    int32_t amountLane_ = 0;
};
