// Levels and peaks of the host's channels, as the editor's meters show them.
#pragma once

#include <array>
#include <atomic>

// Measured by the audio thread at the start and the end of every block. Any thread may read the
// channels; the values in decibels belong to the audio thread.
class AM_LevelMeters {
public:
    static constexpr int maximumChannels = 16;

    struct Side {
        std::array<std::atomic<float>, maximumChannels> level{};  // linear; -1: no such channel
        std::array<std::atomic<float>, maximumChannels> peak{};
        float levelDb = -100.0f;  // of the loudest channel
        float peakDb = -100.0f;
    };

    // Channels that are null count as missing.
    void measureInputs(const float* const* channels, int count, int samples);
    void measureOutputs(const float* const* channels, int count, int samples,
                        double secondsPerSample);
    // An instance without input busses.
    void clearInputs();
    // A bypassed instance: silence on the given number of channels.
    void clear(int channels);

    const Side& getInputs() const { return inputs_; }
    const Side& getOutputs() const { return outputs_; }
    // Linear; falls after four seconds.
    float getHeldOutputPeak() const { return heldOutputPeak_; }

private:
    Side inputs_;
    Side outputs_;
    float heldOutputPeak_ = 0.0f;
    double heldPeakAge_ = 0.0;  // seconds
};
