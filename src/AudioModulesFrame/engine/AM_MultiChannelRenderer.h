// Turns host blocks of any length into chunks of whole sub-blocks, always 16 samples late.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <functional>

class AM_AudioMan;
class AM_MainLoopCircuit;
struct globalData;

// Renders instances without audio inputs, which only tests do. Audio thread only.
//
// Vantor-1M's outputs are published in `outputMap` and `voltageOutputs`, which the engine's own
// output reads.
class AM_MultiChannelRenderer {
public:
    static constexpr int maximumChannels = 16;
    static constexpr int latency = 16;  // samples

    // Renders the given number of sub-blocks of the current chunk.
    using RenderCallback = std::function<void(uint32_t subBlocks, globalData& globals)>;

    // The root circuit, whose output level applies to the first bus. Before rendering.
    void setOwner(const AM_MainLoopCircuit* owner) { owner_ = owner; }
    void setRenderCallback(RenderCallback callback) { renderCallback_ = std::move(callback); }
    void setBusChannels(const std::array<int32_t, maximumChannels>& channels);

    // Empties the latency buffers; the next block takes the output level without a ramp.
    void reset();

    // Renders one host block; returns the samples that were rendered in chunks.
    int32_t render(AM_AudioMan& manager, globalData& globals);

    // For each host output the scratch channel that it takes.
    std::array<uint32_t, maximumChannels> outputMap{0, 1, 2,  3,  4,  5,  6,  7,
                                                    8, 9, 10, 11, 12, 13, 14, 15};
    // The host outputs that carry control voltages: the output level is for sound alone.
    std::bitset<maximumChannels> voltageOutputs;

private:
    static float* findOutput(const globalData& globals, int channel);
    void renderChunk(AM_AudioMan& manager, globalData& globals, int32_t position, int32_t samples);
    void deliverChunk(globalData& globals, int32_t outputPosition, int32_t samples);
    void deliverHeldSamples(globalData& globals, int32_t samples);
    void holdSamples(const globalData& globals, int32_t chunkPosition, int32_t samples);
    void applyOutputLevel(globalData& globals);

    const AM_MainLoopCircuit* owner_ = nullptr;
    RenderCallback renderCallback_;
    std::array<int32_t, maximumChannels> busChannels_{2};
    int numChannels_ = 2;                                             // of all busses
    std::array<std::array<float, latency>, maximumChannels> held_{};  // rendered, not delivered yet
    int32_t numHeld_ = latency;
    int32_t numUnrendered_ = 0;  // samples of the timeline that wait for a whole sub-block
    float outputGain_ = -1.0f;   // at the end of the previous block; negative before the first
};
