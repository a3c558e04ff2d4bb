// The electronics that a signal passes on its way to the record head.
#pragma once

#include "ObjectLibrary/tape/ZavuveElectronics.h"
#include "ObjectLibrary/tape/ZavuveSettings.h"

#include <span>

class ZavuveRecord {
public:
    void set(const ZavuveSettings& settings);

    // Everything in front of the noise reduction. Returns by how much the loudest peak was limited.
    float amplify(std::span<AM_math::Float4> frames);
    // What follows it.
    void equalize(std::span<AM_math::Float4> frames);

private:
    void setPreEmphasis(const ZavuveSettings& settings);
    void setEqualisation(TapeEqualisation standard, float sampleRate);

    OnePole blocker_;  // keeps constants out
    BandLimit bandLimit_;
    float inputDrive_ = 1.0f;
    float saturationDrive_ = 1.0f;

    // Pre-emphasis: at low sample rates two high-passes in series, else a band-pass
    bool hasBandpass_ = false;
    float emphasis_ = 0.0f;
    OnePole highpasses_[2];
    BasicSvf<AM_math::Float4> bandpass_;

    bool isFlat_ = false;
    OnePole trebleCut_;
    OnePole bass_;
    float level_ = 1.0f;
    float trebleCutLevel_ = 0.0f;
    float bassLevel_ = 0.0f;
};
