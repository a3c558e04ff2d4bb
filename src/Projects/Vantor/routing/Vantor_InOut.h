// Where the multi-output edition's host channels come from and go to.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

// Takes signals from the host's inputs to the channels in which other modules expect them.
class Vantor_Input : public AM_AudioObject {
public:
    explicit Vantor_Input(AM_AudioMan* owner);
    void randomizeParameters(float) override {}  // cables are no sound
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;
};

// Makes audio signals of four modulation lanes and of the trigger, and tells the audio manager
// which channel each of the host's eight outputs takes.
class Vantor_Output : public AM_AudioObject {
public:
    explicit Vantor_Output(AM_AudioMan* owner);

    void randomizeParameters(float) override {}  // nor are these
    void initialize() override;
    void reset() override;
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;

private:
    struct State;

    void publishChannels(const float* parameters) const;
};
