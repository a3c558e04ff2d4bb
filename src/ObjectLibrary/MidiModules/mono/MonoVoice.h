// The control signals of a monophonic keyboard's one voice.
#pragma once

#include "AudioModulesFrame/basics/AM_GlobalData.h"
#include "ObjectLibrary/MidiModules/signals/PitchGlide.h"
#include "ObjectLibrary/MidiModules/signals/TriggerPulse.h"

#include <utility>

// Notes and clocks open and close the gate; each call of `advance` makes the signals of the next
// four samples. Audio thread.
class MonoVoice {
public:
    struct Settings {
        bool triggersAlways;  // also notes that are tied to the one before
        bool glidesWhenTied;  // and only then
    };

    // --- Between two control values

    // A note that finds the gate closed is fresh, any other tied to the one before.
    void openGate() {
        isFresh_ = isFresh_ || !isOpen_;
        isOpen_ = true;
        hasNote_ = true;
    }
    // A note that began just before is still heard, as a very short one.
    void closeGate() { isOpen_ = false; }
    void silence() {
        isOpen_ = false;
        hasNote_ = isFresh_ = false;
    }
    // Of the notes to come, 0 to 1.
    void setVelocity(float velocity) { nextVelocity_ = velocity; }

    // --- Signals

    // Once per call of the module's routine; glide and saturation as in PitchGlide.
    void prepare(float glide, float saturation, const globalData& globals) {
        glide_.setSpeed(glide, saturation, globals.exactSecondsPerSample);
        triggerPulse_.setSampleRate(globals.sampleRate);
    }

    // `key` is where the pitch is heading, in semitones.
    void advance(double key, const Settings& settings, bool triggersFromOutside) {
        const bool isFresh = std::exchange(isFresh_, false);
        const bool triggers =
            std::exchange(hasNote_, false) && (isFresh || settings.triggersAlways);
        if (triggers)
            velocity = nextVelocity_;
        if (!hasPitch_ || (isFresh && settings.glidesWhenTied))
            glide_.jumpTo(key);
        hasPitch_ = hasPitch_ || isFresh;
        pitch = glide_.step(key);
        trigger = triggerPulse_.next(triggers || triggersFromOutside);
    }
    float getGate() const { return isOpen_ ? 1.0f : 0.0f; }

    float pitch = 0.0f;  // semitones
    float trigger = 0.0f;
    float velocity = 0.0f;

private:
    bool isOpen_ = false;
    bool hasNote_ = false;  // one began since the last control value
    bool isFresh_ = false;
    bool hasPitch_ = false;  // from which the next note may glide
    float nextVelocity_ = 0.0f;
    PitchGlide glide_;
    TriggerPulse triggerPulse_;
};
