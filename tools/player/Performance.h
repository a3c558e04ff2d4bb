// Plays a song through a plug-in instance of either small host, block by block.
#pragma once

#include "player/Song.h"

#include <algorithm>
#include <vector>

inline constexpr int sampleRate = 48000;
inline constexpr uint32_t blockSize = 256;

using Sound = std::vector<std::vector<float>>;  // by channel

// On the host's audio thread, with an active instance.
template <class Instance>
class Performance {
public:
    Performance(Instance& instance, const Song& song) : instance_(instance), song_(song) {}

    bool hasEnded() const { return next_ == song_.size(); }

    const Sound& playBlock() {
        const double quartersPerSample = tempo_ / 60.0 / sampleRate;
        const double end = quarter_ + blockSize * quartersPerSample;
        for (; next_ < song_.size() && song_[next_].quarter < end; ++next_) {
            const SongEvent& event = song_[next_];
            const double at = std::max(0.0, (event.quarter - quarter_) / quartersPerSample);
            if (event.status)
                instance_.midi(std::min(uint32_t(at), blockSize - 1), event.status, event.data[0],
                               event.data[1]);
            else
                tempo_ = event.tempo;
        }
        quarter_ = end;
        instance_.setTransport(true, tempo_);
        return instance_.process(blockSize);
    }

private:
    Instance& instance_;
    const Song& song_;
    double tempo_ = firstTempo;
    double quarter_ = 0.0;
    size_t next_ = 0;
};
