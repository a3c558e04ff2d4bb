// The private copies of a voice.
#include "ObjectLibrary/MidiModules/voices/VoiceRecord.h"

#include <algorithm>

VoiceRecord::VoiceRecord(const globalData& instance, uint32_t firstLane, uint32_t endLane,
                         std::unique_ptr<AM_VoiceManager::AVoiceHandle> voiceHandle)
    : handle(std::move(voiceHandle)),
      firstLane_(firstLane),
      endLane_(endLane),
      channels_(instance.numChannels),
      lanes_(instance.numLanes) {
    takeOver(instance);
}

void VoiceRecord::takeOver(const globalData& instance) {
    float ownValues[AM_MAX_LANES];
    std::copy(globals.laneValues + firstLane_, globals.laneValues + endLane_, ownValues);
    globals = instance;
    std::copy_n(ownValues, endLane_ - firstLane_, globals.laneValues + firstLane_);

    globals.channelBuffers = channels_.data()->samples;
    std::copy_n(instance.channelBuffers, channels_.size() * AM_SIZE_BUFFER, globals.channelBuffers);

    globals.laneBuffers = lanes_.data()->values;
    const auto copyLanes = [&](uint32_t first, uint32_t end) {
        std::copy(instance.laneBuffers + first * AM_SIZE_LANE,
                  instance.laneBuffers + end * AM_SIZE_LANE,
                  globals.laneBuffers + first * AM_SIZE_LANE);
    };
    copyLanes(0, firstLane_);
    copyLanes(endLane_, instance.numLanes);
}

void VoiceRecord::clearOutput() {
    for (int32_t channel = 0; channel < 2; ++channel)
        std::fill_n(globals.channelOut(0, channel), AM_SIZE_BUFFER, 0.0f);
}
