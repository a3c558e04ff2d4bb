// Turns the notes of one voice into its control signals, one value for every four samples.
#pragma once

#include "ObjectLibrary/MidiModules/keys/NoteTable.h"
#include "ObjectLibrary/MidiModules/signals/MicroTuning.h"
#include "ObjectLibrary/MidiModules/signals/ValueRamp.h"
#include "ObjectLibrary/MidiModules/voices/AM_VoiceManager.h"

#include <array>

class BufferedVoiceHandle : public AM_VoiceManager::AVoiceHandle {
public:
    using AVoiceHandle::AVoiceHandle;

    void noteOn(uint32_t time, const AM_VoiceManager::Note& note, bool retrigger) override;
    void noteOff(uint32_t time) override;

    // Without a provider a key is its own pitch.
    void setTuningProvider(IMicroTuningProvider* provider) { tuning_ = provider; }
    // That notes start with; without them, with none.
    void setKeyPressures(const NoteTable<float>* pressures) { pressures_ = pressures; }

    // Fills the signals up to the position where the chunk ends, once all its events are handled.
    void completeChunk(uint32_t end);

    ControlValues gate{};
    ControlValues trigger{};
    ControlValues keyFollow{};  // see KeyLane.h
    ControlValues velocity{};   // 0 to 1
    ValueRamp pressure;         // 0 to 1

private:
    void fillTo(uint32_t end);
    uint32_t moveTo(uint32_t time);
    void writeHeldValues(uint32_t position);

    IMicroTuningProvider* tuning_ = nullptr;
    const NoteTable<float>* pressures_ = nullptr;
    float heldGate_ = 0.0f;
    float heldKeyFollow_ = 0.0f;
    float heldVelocity_ = 0.0f;
    uint32_t filled_ = 0;  // positions of this chunk that have their values
};
