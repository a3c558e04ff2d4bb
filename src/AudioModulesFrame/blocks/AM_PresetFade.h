// Keeps a preset load from clicking: mutes the output, resets the engine once, and fades back in.
#pragma once

#include <array>
#include <atomic>
#include <bitset>
#include <cstdint>

// The loading thread says when a load begins and ends; everything else runs on the audio thread.
// Gain and stage share one word, so that neither side loses the other's.
class AM_PresetFade {
public:
    static constexpr int maximumChannels = 16;

    enum Stage : int32_t {
        loading,  // muted; no module runs
        loaded,   // the same, until the next block begins with a reset
        fadeIn,   // the gain rises, or has reached 1
    };

    // Any thread.
    void beginLoad();
    void endLoad();

    // Full gain at once, for the first block of an instance and after a reset by the host.
    void finish();

    // Between two calls of `process`: the sound so far ends, and what follows comes in quickly.
    // False while a load is under way, which does the same.
    bool cut();

    Stage getStage() const;

    // At the start of a block: true when a load has ended, so that the engine has to be reset now.
    // The block's notes then sound, while the gain rises.
    bool beginFadeIn();
    // At its end: applies the fade to the host's channels, which end at the first null pointer.
    // Control voltages don't fade, but stay as they are until the engine runs again: a faded pitch
    // is another pitch.
    void process(float* const* outputs, int channels, int samples,
                 std::bitset<maximumChannels> voltages = {});

private:
    struct State {
        float gain;
        Stage stage;
    };
    static uint64_t pack(State state);
    static State unpack(uint64_t word);

    float fade(float* const* outputs, int channels, int samples, State state, float step,
               std::bitset<maximumChannels> voltages);
    void rememberLastSamples(float* const* outputs, int channels, int samples);
    void clearSamples();

    std::atomic<uint64_t> state_{pack({1.0f, fadeIn})};
    bool holdTaken_ = false;
    bool risesFast_ = false;                     // until the gain is 1 again
    std::array<float, maximumChannels> held_{};  // decays while the output is muted
    std::array<float, maximumChannels> last_{};  // the last sample of the previous block
};
