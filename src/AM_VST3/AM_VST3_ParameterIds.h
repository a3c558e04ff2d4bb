// The numbers under which VST 3 hosts know parameters, and store their automation.
#pragma once

#include <cstdint>

namespace ParameterId {

// Below it: the published parameters by their index. From it on, and in no list: all parameters by
// their index in the engine's table.
inline constexpr uint32_t firstInternal = 100000;

// One parameter for each controller of each MIDI channel: hosts of this format hand controllers
// over as parameter changes. Numbers 128 and 129 stand for the channel's pressure and pitch bend.
inline constexpr uint32_t firstController = 200000;
inline constexpr uint32_t numChannels = 16;
inline constexpr uint32_t numControllers = 130;
inline constexpr uint32_t numControllerParameters = numControllers * numChannels;
enum Controller : uint32_t { bankSelect = 0, channelPressure = 128, pitchBend = 129 };

// In no list; the whole plug-in falls silent.
inline constexpr uint32_t bypass = 400000;
inline constexpr uint32_t program = 400001;

constexpr bool isController(uint32_t id) {
    return id >= firstController && id - firstController < numControllerParameters;
}
constexpr uint32_t ofController(uint32_t controller, uint32_t channel) {
    return firstController + controller * numChannels + channel;
}
constexpr uint32_t getController(uint32_t id) {
    return (id - firstController) / numChannels;
}
constexpr uint32_t getChannel(uint32_t id) {
    return (id - firstController) % numChannels;
}
// Until it is moved. Hosts that set all parameters again after loading must not bend the notes.
constexpr double getRestingValue(uint32_t id) {
    return getController(id) == pitchBend ? 0.5 : 0.0;
}

}  // namespace ParameterId
