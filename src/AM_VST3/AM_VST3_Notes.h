// The notes of a VST 3 host on their way into the engine.
#pragma once

#include <array>
#include <cstdint>
#include <pluginterfaces/vst/ivstevents.h>

class AM_AudioMan;

// Audio thread.
class AM_VST3_Notes {
public:
    AM_VST3_Notes();
    void receive(AM_AudioMan& engine, Steinberg::Vst::IEventList& events);

private:
    void receive(AM_AudioMan& engine, const Steinberg::Vst::Event& event);

    // A host may tune a note as it starts, and leave that out when it ends. Both must mean the same
    // key of the engine.
    std::array<std::array<float, 128>, 16> keys_;  // by channel and pitch
};
