// The low-frequency oscillator: a signal, a modulation source and a clock.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"
#include "ObjectLibrary/MidiModules/clocks/ClockMeter.h"
#include "ObjectLibrary/MidiModules/keys/GatePublisher.h"

class BLEPFloat;

// Its clock edges go down the event chain: a rising one as each cycle begins, a falling one
// half-way through. With the rising one, AM_Message_LFOWrapped goes to all modules.
class Vantor_LFO : public AM_AudioObject, public IRestartableCycle {
public:
    explicit Vantor_LFO(AM_AudioMan* owner);

    // The next sample starts a cycle, unless the host's tempo leads.
    void restart() override;

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void* getParameterPointer(uint32_t index) override;
    void getModSourceName(uint32_t index, ModSourceName& out) override;
    void reset() override;
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;

private:
    enum class Clock : uint8_t;
    struct Voice;

    static float followSong(Voice& voice, uint32_t first, uint32_t count,
                            const circuitModule& record, const globalData& globals);
    void sendEdges(Voice& voice, double phase, double increment, uint32_t start, uint32_t count);
    void setClock(Voice& voice, Clock clock, uint32_t sample);

    const BLEPFloat& table_;
    ClockMeter meter_;
};
