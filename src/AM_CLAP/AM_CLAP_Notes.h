// The notes between host and engine: the engine knows them by channel and key, hosts may name them
// by numbers of their own.
#pragma once

#include "PluginABI/clap_abi.h"

#include <array>
#include <atomic>
#include <cstdint>

// Which notes an event is for; -1 stands for all.
struct AM_CLAP_NoteAddress {
    int32_t noteId = -1;
    int16_t port = -1;
    int16_t channel = -1;
    int16_t key = -1;
};

// Audio thread; the engine may tell of ended notes from any.
class AM_CLAP_Notes {
public:
    AM_CLAP_Notes();

    // Completes an address that names its note by number alone. False when no such note has been
    // played, and for addresses that can't be ours.
    bool resolve(AM_CLAP_NoteAddress& note) const;

    // A key is pressed, after `resolve`. If the engine has just ended its last note, the host hears
    // of that first, since the message would end the new one too.
    void start(const AM_CLAP_NoteAddress& note, const Clap::OutputEvents& events, uint32_t time);

    // Nothing sounds any more for the key.
    void markEnded(int32_t channel, int32_t key);
    void sendEnded(const Clap::OutputEvents& events, uint32_t time);

private:
    static constexpr int numChannels = 16;
    static constexpr int numKeys = 128;
    static constexpr int keysPerWord = 64;

    std::array<std::array<int32_t, numKeys>, numChannels> ids_;
    std::array<std::atomic<uint64_t>, numChannels * numKeys / keysPerWord> ended_{};
};
