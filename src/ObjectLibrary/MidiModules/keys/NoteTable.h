// One value for every key of every MIDI channel.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

template <typename Value>
class NoteTable {
public:
    static constexpr int32_t numChannels = 16;
    static constexpr int32_t numKeys = 128;

    // Calls function(channel, key, value) for one note. Channel or key -1 stands for all; where
    // MIDI has no such channel or key, nothing happens.
    template <typename Function>
    void forEach(int32_t channel, int32_t key, Function&& function) {
        const Range channels(channel, numChannels);
        const Range keys(key, numKeys);
        for (int32_t c = channels.first; c < channels.end; ++c) {
            for (int32_t k = keys.first; k < keys.end; ++k)
                function(c, k, values_[c][k]);
        }
    }

    const Value& get(uint32_t channel, uint32_t key) const { return values_[channel][key]; }
    void clear() { values_ = {}; }

private:
    struct Range {
        Range(int32_t number, int32_t size)
            : first(std::max(number, 0)), end(number == -1 ? size : std::min(number + 1, size)) {}
        int32_t first;
        int32_t end;
    };

    std::array<std::array<Value, numKeys>, numChannels> values_{};
};
