// Stands in for the effect grid while nothing comes in and nothing of it comes back.
#pragma once

#include "AudioModulesFrame/dsp/AM_DSP.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

// Once all echoes have died away, the effects put out silence, or the same noise for ever: that of
// a tape machine, say. Pieces of this noise, taken anywhere and mixed, sound like the noise itself,
// so a recording can take over from the effects. Audio thread.
class AM_GridRest {
public:
    // A span of every channel of the grid; up to AM_SIZE_BUFFER samples.
    struct Span {
        std::span<float* const> channels;
        uint32_t numSamples;

        float findPeak() const;
    };
    // What the effects say of themselves in a span.
    struct Effects {
        float echoPeak = 0.0f;      // how loud their input comes back, mixed in or not
        float pause = 0.0f;         // for how many seconds that may be silent in between
        bool areModulated = false;  // what moves them may move their noise too
    };

    // Before rendering.
    void setNumChannels(uint32_t count) { memory_.assign(size_t{count} * maxLength, 0.0f); }

    // Something has come in, or somebody has moved a knob.
    void wake();
    bool isResting() const { return isResting_; }
    // After the effects have rendered a span. The rest may begin within it.
    void listen(const Span& output, const Effects& effects, float sampleRate);
    // In place of the effects.
    void play(const Span& output);

private:
    static constexpr uint32_t maxLength = 32768;  // samples

    // Mean squares of peaks.
    struct Levels {
        float output = 0.0f;
        float echo = 0.0f;
    };

    void record(const Span& output);
    bool hasSettled(const Effects& effects) const;
    // Several play at once, each on its own, so that nobody hears one return.
    struct Piece {
        uint32_t position = 0;
        uint32_t numLeft = 0;  // samples
        float gain = 0.0f;
    };
    Piece choosePiece();
    // Its power may rise or fall within the span, between 0 and 1.
    void addPiece(Piece& piece, const Span& output, float powerBefore, float powerAfter) const;
    void fadeToPieces(const Span& output);

    bool isResting_ = false;

    // Listening goes on in periods, each longer than any pause.
    float progress_ = 0.0f;  // of this period, 0 to 1
    Levels levels_;
    Levels lastLevels_;

    std::vector<float> memory_;  // maxLength samples of each channel
    uint32_t length_ = 0;        // recorded in this period
    std::array<Piece, 8> pieces_;
    NoiseGenerator choices_;
};
