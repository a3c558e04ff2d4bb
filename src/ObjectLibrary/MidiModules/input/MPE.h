// Controllers that give each note a MIDI channel of its own, so that every finger bends and presses
// its note alone (MPE).
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <array>
#include <vector>

// For modules that events reach before the MPE processor: whether the first channel speaks for all.
class IMasterChannelListener {
public:
    virtual ~IMasterChannelListener() = default;
    virtual void setMasterChannel(bool on) = 0;  // on the audio thread
};

// While it is on, the first MIDI channel is the master, whose controllers reach all channels. Pitch
// bend, pressure and control A of the other 15, the members, become note expressions; their other
// controllers end here. Audio thread, except where it says otherwise.
class AM_MPE_GlobalChannelProcessor : public AM_AudioObject {
public:
    explicit AM_MPE_GlobalChannelProcessor(AM_AudioMan* owner);

    // Before engage.
    void addListener(IMasterChannelListener* listener) { listeners_.push_back(listener); }

    void setParameter(uint32_t index, float value) override;  // any thread
    void handleRequest(uint32_t request, int32_t value) override;
    void reset() override;
    ProcessFunction getProcessFunction(globalData&) override { return nullptr; }
    bool receiveEvent(const AM_MidiEvent& event, uint32_t offset) override;

private:
    // All that members' controllers have moved goes back to 0, and the master's controllers reach
    // the members anew.
    void sendControls();
    void endExpressions(uint32_t offset);
    void sendToMembers(const AM_MidiEvent& event, uint32_t offset);
    bool sendExpression(const AM_MidiEvent& event, uint32_t offset);

    std::vector<IMasterChannelListener*> listeners_;
    bool isOn_ = false;
    float memberBendRange_ = 48.0f;  // semitones
    static constexpr std::array<AM_EventType, 5> masterControls{
        AMET_ControlA, AMET_PitchBend, AMET_ControlB, AMET_Sustain, AMET_ModWheel};
    std::array<float, masterControls.size()> masterValues_{};
};
