// Which host channel feeds which channel of the engine, and back.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>

struct globalData;

// Built anew for every block from the busses that the format has written into `globalData`.
// Channels of the engine are scratch channels, counted from 0.
struct AM_ChannelSettings {
    static constexpr int maximumChannels = 16;
    static constexpr int none = -1;

    // For the core parameters "ChLay" and "SurrO", and for what the host offers.
    void update(globalData& globals);
    // Two channels; a host with one output gets their sum.
    void setStereo(const globalData& globals);
    // Host channel c feeds scratch channel c; output k takes the scratch channel that is named.
    void setDirect(const globalData& globals, const std::array<uint32_t, maximumChannels>& outputs,
                   std::bitset<maximumChannels> voltages);

    // False for an output that is left as it is: its buffer may be another channel's too.
    bool isWritten(int output) const { return passThrough[output] || outputMap[output] != none; }

    std::array<int32_t, maximumChannels> inputMap{};   // host input of scratch channel c
    std::array<int32_t, maximumChannels> outputMap{};  // scratch channel of host output c
    std::array<bool, maximumChannels> passThrough{};   // output c takes input c unchanged
    std::bitset<maximumChannels> voltageOutputs;       // keep their scale at any output level
    bool sumsToMono = false;                           // output 0 takes scratch channels 0 and 1
    std::array<float, maximumChannels> positions{};    // stereo pairs at -1 and 1, -2 and 2, ...
    float layoutCode = 0.0f;                           // the number of the layout that was chosen
};
