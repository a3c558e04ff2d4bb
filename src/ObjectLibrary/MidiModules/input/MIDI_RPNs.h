// Understands the MIDI messages by which a controller says how far it bends the pitch.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

// Watches the controllers that select a registered parameter (RPN) and set its value. For the pitch
// bend range it sends an AMET_BendRange, in semitones, ahead of the controller. Audio thread only.
class AM_MIDI_RPNs : public AM_AudioObject {
public:
    explicit AM_MIDI_RPNs(AM_AudioMan* owner);

    ProcessFunction getProcessFunction(globalData&) override { return nullptr; }
    bool handleEvent(const AM_MidiEvent& event, uint32_t offset) override;

private:
    static constexpr int32_t none = 127;
    static constexpr int32_t missing = -1;

    bool isSelected() const { return numberHigh_ != none || numberLow_ != none; }
    void startOn(int32_t channel);
    void sendBendRange(uint32_t offset);

    int32_t channel_ = 0;
    int32_t numberHigh_ = none;
    int32_t numberLow_ = none;
    int32_t valueHigh_ = missing;
    int32_t valueLow_ = missing;
};
