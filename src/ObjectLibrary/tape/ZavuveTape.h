// The tape and its heads: how a signal is magnetised, what noise it gathers, and what is heard of
// it.
//
// Tape ignores weak fields, so a machine adds an inaudible tone, the bias, which lifts the signal
// to where the tape is nearly linear. The frame rate is three times the bias's frequency.
#pragma once

#include "ObjectLibrary/tape/TwoFrames.h"
#include "ObjectLibrary/tape/ZavuveElectronics.h"
#include "ObjectLibrary/tape/ZavuveSettings.h"

#include <cstdint>

class ZavuveTape {
public:
    // How loud the noises are in each channel.
    struct NoiseLevels {
        TwoFrames hiss;
        TwoFrames asperity;
    };

    void set(const ZavuveSettings& settings, float frameRate);
    // Begins with a fresh tape, of the kind that `set` has told.
    void reset();

    // Replaces interleaved stereo frames; an even number.
    void process(float* frames, uint32_t numFrames, const NoiseLevels& noise);

private:
    // The loops work on copies of these two, which stay in registers.
    struct RecordHead {
        TwoFrameLowpass filter;
        TwoFrames feedback = {};
        float gain = 0.0f;
        float feedbackGain = 0.0f;
        float crosstalk = 0.0f;

        TwoFrames getField(TwoFrames signal);
    };
    struct PlaybackMemory {
        OnePole bumpFilters;  // two in series, side by side in one vector
        TwoFrames bumpOutputs = {};
        TwoFrameLowpass gapFilter;
        TwoFrames headInput = {};
        TwoFrames headOutput = {};
    };

    void setBias(float level, float frameRate);

    // These replace a field by flux, flux by noisy flux, and that by the signal of the head.
    void magnetize(float* frames, uint32_t numFrames);
    void addNoise(float* frames, uint32_t numFrames, const NoiseLevels& noise);
    void play(float* frames, uint32_t numFrames);

    // Recording
    TwoFrames bias_[3] = {};  // it repeats after three pairs of frames
    uint32_t biasPosition_ = 0;
    RecordHead recordHead_;
    TwoFrameLowpass magneticFilter_;
    TwoFrames restingFlux_ = {};  // what the bias alone leaves on the tape

    // Noise
    TwoFrameNoise hiss_{2};
    OnePole rumbleFilter_;
    TwoFrames rumble_ = {};
    TwoFrameNoise asperity_{6};
    OnePole asperityFilters_[2];

    // Playback head
    PlaybackMemory playback_;
    FrameLoop<16384> bumpLoop_;
    uint32_t bumpDelay_ = 0;  // frames
    float bump_ = 0.0f;
    FrameLoop<2048> gapLoop_;
    float gapDelay_ = 0.0f;  // frames
    TwoFrames restingOutput_ = {};
    float headPole_ = 0.0f;
    float outputGain_ = 0.0f;
};
