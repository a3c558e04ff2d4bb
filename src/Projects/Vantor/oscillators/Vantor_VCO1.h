// The oscillators of the monophonic editions, with their modulation section.
#pragma once

#include "Projects/Vantor/common/VoiceSleep.h"
#include "Projects/Vantor/oscillators/Vantor_VCO.h"

// Writes oscillator A, oscillator B and two modulation signals: the sum of all sources that go the
// "Direct" way, and the sum of those that the mod wheel brings in.
class Vantor_VCO1 : public Vantor_VCO {
public:
    Vantor_VCO1(AM_AudioMan* owner, std::string_view name, std::string_view nameOfA,
                std::string_view nameOfB);

    // The lane of "KeyFollow". Before the first block.
    void setKeyLane(int32_t lane) { keyLane_ = lane; }
    int32_t getKeyLane() const { return keyLane_; }

    // Audio thread.
    bool isSleeping() const { return sleep_.isAsleep(); }
    // Of the residuals with which oscillator B modulates itself.
    const BLEPFloat& getFeedbackTable() const { return feedbackTable_; }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    uint32_t getParameterMemorySize() const override;
    void initialize() override;
    void reset() override;
    ProcessFunction getProcessFunction(globalData& globals) override;

private:
    int32_t keyLane_ = -1;
    VoiceSleep sleep_;
    const BLEPFloat& feedbackTable_;
};
