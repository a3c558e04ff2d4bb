// The noise reduction of the tape machine: an encoder in front of the tape, a decoder behind it.
#pragma once

#include "ObjectLibrary/tape/ZavuveElectronics.h"
#include "ObjectLibrary/tape/ZavuveSettings.h"

#include <span>

// "A-Type" raises what is quiet in each of four bands. Encoder and decoder each have their own.
class FourBandCompander {
public:
    // An encoder puts out another level when the decoder is of the same kind.
    void set(bool treatsLowerBands, bool hasCounterpart, float sampleRate);
    AM_math::Float4 encode(AM_math::Float4 x);
    AM_math::Float4 decode(AM_math::Float4 x);

private:
    // Left and right of one band, then of the next one.
    struct TwoBands {
        OnePole level;
        AM_math::Float4 last = {};

        AM_math::Float4 tick(AM_math::Float4 x);
    };
    AM_math::Float4 getQuietParts(AM_math::Float4 x);

    BasicSvf<AM_math::Float4> lowest_;
    BasicSvf<AM_math::Float4> high_;
    BasicSvf<AM_math::Float4> highest_;
    TwoBands lowerBands_;
    TwoBands upperBands_;
    float lowerWeight_ = 0.0f;
    bool hasCounterpart_ = false;
};

// "B-Type" raises the treble, from a frequency that slides up with the level.
class SlidingBandCompander {
public:
    void set(float sampleRate);
    AM_math::Float4 encode(AM_math::Float4 x);
    AM_math::Float4 decode(AM_math::Float4 x);

private:
    // How far the filters go for a cutoff of so much of the one that follows the level.
    float getFilterShare(float ratio);

    AM_math::Float4 last_ = {};
    AM_math::Float4 level_ = {};
    float risePole_ = 0.0f;
    float fallPole_ = 0.0f;
    float radiansPerHertz_ = 0.0f;
    OnePole filters_[2];
};

// "kvx" halves the range of levels, with more treble on the tape.
class BroadbandCompander {
public:
    struct Circuit {
        float sideHighpass;  // Hz
        float sideLowpass;
        float sideOutput;
        float directGain;
        float gain;
        float trebleCutoff;
    };
    void set(const Circuit& circuit, float sampleRate);
    AM_math::Float4 encode(AM_math::Float4 x);
    AM_math::Float4 decode(AM_math::Float4 x);

private:
    // Octaves above the threshold; the louder channel counts for both.
    float measureLevel(AM_math::Float4 x);

    OnePole sideHighpasses_[3];
    OnePole sideLowpasses_[3];
    OnePole sideTreble_;
    OnePole sideOutput_;
    float sideTrebleGain_ = 0.0f;
    BasicOnePole<float> power_;
    BasicOnePole<float> smoother_;

    OnePole blocker_;
    OnePole treble_;
    float directGain_ = 0.0f;
    float gain_ = 0.0f;
    AM_math::Float4 last_ = {};
};

class ZavuveCompander {
public:
    void set(const ZavuveSettings& settings);

    // The mix goes from 0, for the signal as it is, to 1.
    void encode(std::span<AM_math::Float4> frames, float mix) { encoder_.run(frames, mix, true); }
    void decode(std::span<AM_math::Float4> frames, float mix) { decoder_.run(frames, mix, false); }

private:
    struct Side {
        NoiseReduction type = NoiseReduction::none;
        FourBandCompander fourBands;
        SlidingBandCompander slidingBand;
        BroadbandCompander broadband;

        void set(const Side& other, const BroadbandCompander::Circuit* circuits, float sampleRate);
        void run(std::span<AM_math::Float4> frames, float mix, bool encodes);
        bool hasFourBands() const {
            return type == NoiseReduction::aType || type == NoiseReduction::aTypeModified;
        }
    };
    Side encoder_;
    Side decoder_;
};
