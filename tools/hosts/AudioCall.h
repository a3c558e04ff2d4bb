// Tells a plug-in's work on the audio thread from its host's, for whoever watches that thread.
#pragma once

#include <utility>

// Says who is at work on the calling thread for as long as it lives. A host makes one around its
// call, and another in what the plug-in calls back.
class AudioCall {
public:
    enum Party { host, plugin };

    explicit AudioCall(Party party) : outer_(std::exchange(atWork_, party)) {}
    ~AudioCall() { atWork_ = outer_; }
    AudioCall(const AudioCall&) = delete;
    AudioCall& operator=(const AudioCall&) = delete;

    static bool isInPlugin() { return atWork_ == plugin; }

private:
    static inline thread_local Party atWork_ = host;
    const Party outer_;
};
