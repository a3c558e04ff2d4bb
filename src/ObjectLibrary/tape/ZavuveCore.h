// The machine between its record and playback electronics: transport, heads and tape, at several
// times the sample rate.
#pragma once

#include "AudioModulesFrame/dsp/AM_Polyphase.h"
#include "ObjectLibrary/tape/ZavuveTape.h"
#include "ObjectLibrary/tape/ZavuveTransport.h"

#include <span>

class ZavuveCore {
public:
    void set(const ZavuveSettings& settings);
    // Both begin anew, with what `set` has told; the second one leaves the transport running.
    void reset();
    void changeTape();

    void process(std::span<AM_math::Float4> frames);

private:
    static constexpr uint32_t maxFactor = 8;

    void followSignal(std::span<const AM_math::Float4> frames);

    uint32_t factor_ = maxFactor;
    HalfbandStage upStages_[3];
    HalfbandStage downStages_[3];
    ZavuveTransport transport_;
    ZavuveTape tape_;

    float hiss_ = 0.0f;
    float asperity_ = 0.0f;
    bool mutesNoise_ = false;
    AM_math::Float4 presence_ = {};  // how much of the last time there was a signal, 0 to 1
    float sampleRate_ = 44100.0f;

    float fadeIn_ = 0.0f;
    float fadeInShare_ = 0.0f;
};
