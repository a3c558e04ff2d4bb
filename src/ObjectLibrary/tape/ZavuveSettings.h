// What the tape machine is set to during one call of its routine.
#pragma once

#include <cstdint>

// What the two kinds of tape differ in. Levels are in dB, frequencies in Hz.
struct TapeFormulation {
    float drive;           // into the record electronics
    float playbackTrim;    // behind the playback electronics
    float hiss;            // beyond what the hiss is set to
    float bias;            // likewise
    float recordCutoff;    // of the high-pass in front of the tape's feedback
    float magneticCutoff;  // of the low-pass that the magnetisation passes
    float wowCutoff;       // of the low-pass for wow, at 1 inch per second
};
inline constexpr TapeFormulation tapeFormulations[] = {
    {10.0f, -5.0f, 49.0f, 0.9f, 1500.0f, 1000.0f, 1000.0f},
    {6.0f, -1.0f, 37.0f, 0.5f, 10000.0f, 5000.0f, 500.0f},
};

// Standards of tape equalisation.
enum class TapeEqualisation : int32_t { flat, iec7, iec15, nab, aes30 };

enum class NoiseReduction : int32_t { none, aType, aTypeModified, bType, kvx1, kvx2 };

// What can't change without a jump in the signal.
struct ZavuveChoices {
    int32_t tapeType = 0;
    TapeEqualisation recordEqualisation = TapeEqualisation::flat;
    TapeEqualisation playbackEqualisation = TapeEqualisation::flat;
    NoiseReduction encoder = NoiseReduction::none;
    NoiseReduction decoder = NoiseReduction::none;

    bool operator==(const ZavuveChoices&) const = default;
};

struct ZavuveSettings : ZavuveChoices {
    float sampleRate = 0.0f;
    float preEmphasis = 0.0f;  // 0 to 1
    float headroom = 0.0f;     // dB
    float speed = 15.0f;       // inches per second
    float wow = 0.0f;          // 0 to 1
    float bias = 0.0f;         // dB
    float crosstalk = 0.0f;    // dB
    float hiss = 0.0f;         // dB
    float asperity = 0.0f;     // dB
    bool mutesNoise = false;   // while there is no signal
    float bump = 0.0f;         // percent
    float gapWidth = 3.0f;

    bool operator==(const ZavuveSettings&) const = default;

    const TapeFormulation& getTape() const { return tapeFormulations[tapeType]; }
    // From here on, band-passes stand for high-passes that would lie too close to the Nyquist
    // frequency to be alike at every sample rate.
    bool hasBandpasses() const { return sampleRate > 46000.0f; }
};
