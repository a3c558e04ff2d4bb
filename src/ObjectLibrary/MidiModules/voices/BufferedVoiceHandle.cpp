// The control signals of one voice.
#include "ObjectLibrary/MidiModules/voices/BufferedVoiceHandle.h"

#include "ObjectLibrary/MidiModules/signals/KeyLane.h"

#include <algorithm>

void BufferedVoiceHandle::noteOn(uint32_t time, const AM_VoiceManager::Note& note, bool retrigger) {
    const uint32_t position = moveTo(time);
    const float pitch = tuning_ ? tuning_->getTunedNote(note.key) : static_cast<float>(note.key);
    heldKeyFollow_ = KeyLane::fromNote(pitch);
    heldGate_ = 1.0f;
    heldVelocity_ = static_cast<float>(note.velocity) / 127.0f;
    pressure.setTarget(pressures_ ? pressures_->get(note.channel, note.key) : 0.0f, time);
    if (retrigger)
        trigger[position] = 1.0f;
    writeHeldValues(position);
}

void BufferedVoiceHandle::noteOff(uint32_t time) {
    // A trigger that stands at this position stays: a very short note sounds too.
    const uint32_t position = moveTo(time);
    heldGate_ = 0.0f;
    writeHeldValues(position);
}

void BufferedVoiceHandle::completeChunk(uint32_t end) {
    fillTo(end);
    filled_ = 0;
    pressure.finishChunk(end);
}

// Fills the signals up to and including the position that belongs to the time, or to the event
// before, should that have been a later one.
uint32_t BufferedVoiceHandle::moveTo(uint32_t time) {
    fillTo(std::min(time / AM_SAMPLES_PER_LANE_VALUE + 1, AM_SIZE_LANE));
    return filled_ - 1;
}

void BufferedVoiceHandle::fillTo(uint32_t end) {
    for (; filled_ < end; ++filled_) {
        trigger[filled_] = 0.0f;
        writeHeldValues(filled_);
    }
}

void BufferedVoiceHandle::writeHeldValues(uint32_t position) {
    gate[position] = heldGate_;
    keyFollow[position] = heldKeyFollow_;
    velocity[position] = heldVelocity_;
}
