// Which of several held keys sounds in a monophonic instrument.
#pragma once

#include "ObjectLibrary/MidiModules/keys/AM_Keyboard.h"

#include <array>

// Told of every key, asked for the one that sounds. Audio thread only. The keyboard holds the keys
// that are down once the event that is being handled is done. Velocities are 0 to 1.
class AbstractKeyPriority {
public:
    virtual ~AbstractKeyPriority() = default;

    virtual int getNote(const AM_Keyboard& keyboard) const = 0;  // or AM_Keyboard::none
    virtual float getVelocity(const AM_Keyboard& keyboard) const;
    virtual void noteOff(int) {}
    virtual void noteOn(int, float) {}
    virtual void reset() {}
};

class HighestNoteKeyPriority : public AbstractKeyPriority {
public:
    int getNote(const AM_Keyboard& keyboard) const override { return keyboard.getHighestKey(); }
};

class LowestNotePriority : public AbstractKeyPriority {
public:
    int getNote(const AM_Keyboard& keyboard) const override { return keyboard.getLowestKey(); }
};

// The newest key sounds; when it goes up, the newest of those still held takes over.
class LastNotePriority : public AbstractKeyPriority {
public:
    // None as well after the release of a key that didn't sound: nothing changes then.
    int getNote(const AM_Keyboard&) const override { return note_; }
    float getVelocity(const AM_Keyboard&) const override { return velocity_; }
    void noteOff(int note) override;
    void noteOn(int note, float velocity) override;
    void reset() override;

private:
    struct HeldKey {
        int note;
        float velocity;
    };

    std::array<HeldKey, AM_Keyboard::numNotes> history_{};  // oldest first
    int historySize_ = 0;
    int note_ = AM_Keyboard::none;
    float velocity_ = 0.0f;
};
