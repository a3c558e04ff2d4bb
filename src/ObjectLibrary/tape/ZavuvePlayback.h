// The electronics between the playback head and the output.
#pragma once

#include "ObjectLibrary/tape/ZavuveElectronics.h"
#include "ObjectLibrary/tape/ZavuveSettings.h"

#include <span>

class ZavuvePlayback {
public:
    void set(const ZavuveSettings& settings);

    // Everything in front of the noise reduction.
    void equalize(std::span<AM_math::Float4> frames);
    // What follows it. Returns by how much the loudest peak was limited.
    float limit(std::span<AM_math::Float4> frames);

private:
    void setEqualisation(TapeEqualisation standard, float sampleRate);

    OnePole integrator_;  // the head hears changes only
    float directShare_ = 0.0f;

    // Treble: at low sample rates from a high-pass, else from a band-pass
    bool isFlat_ = false;
    bool hasBandpass_ = false;
    OnePole highpass_;
    BasicSvf<AM_math::Float4> bandpass_;
    float level_ = 1.0f;
    float treble_ = 0.0f;
    OnePole lowCut_;

    float saturationDrive_ = 1.0f;
    float trim_ = 1.0f;
    BandLimit bandLimit_;
    OnePole blocker_;  // keeps constants out
};
