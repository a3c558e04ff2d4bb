// Gate, trigger and pitch from outside: control voltages on the host's inputs become modulation
// sources.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

// Reads one scratch channel through a low-pass.
class Vantor_ExternalInput : public AM_AudioObject {
public:
    void randomizeParameters(float) override {}  // they fit what the host sends
    void getModSourceName(uint32_t index, ModSourceName& out) override;
    void reset() override;

protected:
    struct State;

    // The texts and the table must outlive the module.
    Vantor_ExternalInput(AM_AudioMan* owner, std::string_view name, std::string_view sourceName,
                         std::span<const ParamInfo> parameters);

private:
    const std::string_view sourceName_;
};

// 1 while the voltage lies above a threshold.
class Vantor_GateAD : public Vantor_ExternalInput {
public:
    explicit Vantor_GateAD(AM_AudioMan* owner);
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;
};

// 1 for a single value when the voltage rises above the threshold.
class Vantor_TriggerAD : public Vantor_ExternalInput {
public:
    explicit Vantor_TriggerAD(AM_AudioMan* owner);
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;
};

// What the voltage adds to the key.
class Vantor_PitchAD : public Vantor_ExternalInput {
public:
    explicit Vantor_PitchAD(AM_AudioMan* owner);
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;
};
