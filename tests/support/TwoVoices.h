// A circuit that runs its only child for two voices, one after the other.
#pragma once

#include "AudioModulesFrame/modules/AM_Circuit.h"

class TwoVoices : public AM_CircuitObject {
public:
    explicit TwoVoices(AM_AudioMan* owner = nullptr)
        : AM_CircuitObject(owner, "Voices: Voices", 2) {
        setNumChildCopies(2);
    }

    ProcessFunction getProcessFunction(globalData&) override {
        return [](uint32_t first, uint32_t count, circuitModule& record, globalData& globals) {
            auto& circuit = static_cast<TwoVoices&>(*record.module);
            for (uint8_t voice = 0; voice < 2; ++voice) {
                circuitModule child = circuit.getRecords()[0];
                child.voice = voice;
                child.state = child.module->getInstanceState(voice);
                runModule(first, count, child, globals);
            }
        };
    }
};
