// Lets an effect follow its switches without a click.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

class AM_AudioObject;
struct circuitModule;

// Knobs glide, but switches jump, and a preset moves many of both. The effect then fades to the
// unprocessed signal as it was set before, and comes back as it is set now. Audio thread.
class AM_SettingsFade {
public:
    // Before rendering, once the module has its parameter block.
    void follow(AM_AudioObject& module);
    // Nothing sounds: the next span plays at once what is set by then.
    void reset();

    // Before a span, for the records that the module has in its circuit. Their own fade, when it is
    // switched on or off, goes on beneath.
    void begin(std::span<circuitModule> records, uint32_t numSamples, float sampleRate);
    // After it, for records that the circuit keeps: gives them their own fade back.
    void end(std::span<circuitModule> records) const;

private:
    struct Fade {
        float level = 0.0f;
        float step = 0.0f;  // per sample
    };

    bool isOutdated() const;
    bool hasArrived(float seconds);

    std::span<float> block_;          // the module's
    std::vector<float> heard_;        // what it plays with, or did in the last span
    std::vector<uint32_t> switches_;  // places in both
    bool hasPlayed_ = false;
    bool playsOn_ = false;  // as it was set before, until it has faded out
    Fade circuitFade_;      // of the records
    float dryLevel_ = 0.0f;
    float dryTime_ = 0.0f;   // seconds without the effect
    float calmTime_ = 0.0f;  // of these, since a knob has moved
};
