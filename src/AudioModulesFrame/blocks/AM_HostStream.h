// Joins the host's blocks of any length to the engine's chunks of whole sub-blocks.
#pragma once

#include <array>
#include <cstdint>

// The engine hears each input 16 samples late and renders up to 15 samples ahead, so that its
// output leaves without a gap, whatever lengths the host asks for. Where every block consists of
// whole sub-blocks, the latency can be left out.
//
// One block, on the audio thread: start(); then, for each chunk, fetch() for every input, deliver()
// for every output, and advance(); then finish(). Inputs and outputs may share their buffers.
class AM_HostStream {
public:
    static constexpr int32_t latency = 16;  // samples
    static constexpr int numInputs = 32;    // main inputs, then side-chain inputs
    static constexpr int numOutputs = 16;

    // Forgets all samples that are under way.
    void reset();

    // Returns how many samples the engine has to render for the block; may be 0.
    int32_t start(int32_t blockLength, bool withLatency);

    // The next samples that the engine hears of a host channel; silence when it is null.
    void fetch(int input, const float* host, float* chunk, int32_t samples);
    // Hands over what the engine has rendered; nothing is written when the host channel is null.
    void deliver(int output, float* host, const float* chunk, int32_t samples);
    void advance(int32_t samples);

    // For a block without a chunk: each channel once, inputs first.
    void keep(int input, const float* host);
    void deliverHeld(int output, float* host);

    void finish();

    // Samples that have been rendered for the next block.
    int32_t getSurplus() const { return surplus_; }

private:
    std::array<std::array<float, latency>, numInputs> carried_{};  // heard, but not by the engine
    std::array<std::array<float, latency>, numOutputs> held_{};    // rendered, but not delivered

    int32_t surplus_ = 0;           // of held_; with numCarried_ always 16 between two blocks
    int32_t numCarried_ = latency;  // of carried_

    // The current block
    bool withLatency_ = true;
    int32_t blockLength_ = 0;
    int32_t toRender_ = 0;
    int32_t rendered_ = 0;
    int32_t inputPosition_ = 0;  // host samples that have been heard
    int32_t numAhead_ = 0;       // of carried_, in the middle of a block
};
