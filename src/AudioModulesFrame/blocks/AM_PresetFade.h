// Keeps a preset load from clicking: mutes the output, resets the engine once, and fades back in.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>

// The loading thread says when a load begins and ends; everything else runs on the audio thread, at
// the end of every block. Gain and stage share one word, so that neither side loses the other's.
class AM_PresetFade {
public:
    static constexpr int maximumChannels = 16;

    enum Stage : int32_t {
        loading,      // muted; no module runs
        loaded,       // from here to `settling` modules run for one sub-block per chunk
        engineReset,  // the reset has run
        settling,
        fadeIn,  // the gain rises, or has reached 1
    };

    // Any thread.
    void beginLoad();
    void endLoad();

    // Full gain at once, for the first block of an instance.
    void finish();

    Stage getStage() const;

    // Applies the fade to the host's channels (they end at the first null pointer) and moves on by
    // one stage. True when the engine has to be reset now.
    bool process(float* const* outputs, int channels, int samples);

private:
    struct State {
        float gain;
        Stage stage;
    };
    static uint64_t pack(State state);
    static State unpack(uint64_t word);

    float fade(float* const* outputs, int channels, int samples, float gain, float step);
    void rememberLastSamples(float* const* outputs, int channels, int samples);
    void clearSamples();

    std::atomic<uint64_t> state_{pack({1.0f, fadeIn})};
    bool holdTaken_ = false;
    std::array<float, maximumChannels> held_{};  // decays while the output is muted
    std::array<float, maximumChannels> last_{};  // the last sample of the previous block
};
