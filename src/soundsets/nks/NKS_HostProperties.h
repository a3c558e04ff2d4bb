// What a plug-in and a host with an NKS controller say to each other, in VST 2 and VST 3 alike.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace NKS {

enum class Format { vst2, vst3 };  // VST 3 hosts ask for fewer properties

// `request` holds the kind of question in its high half and the property in its low one. Reads into
// or writes from `data`; `size` counts only when the host sets a property. False: not understood.
// Main thread.
bool answerHost(Format format, uint32_t request, uint64_t size, void* data);

// What a plug-in tells such a host.
inline constexpr char hostAbility[] = "NIMKPIVendorSpecificCallbacks";
inline constexpr uint32_t keyStateMessage = 0x4B490013;               // a KeyMessage
inline constexpr uint32_t keyColourMessage = 0x4B490014;              // a KeyMessage
inline constexpr uint32_t controllerAssignmentsMessage = 0x4B490022;  // a packed chunk

struct KeyMessage {
    uint8_t key;
    uint8_t value;  // keyDown or keyUp, or the number of a colour
};
static_assert(sizeof(KeyMessage) == 2);
inline constexpr uint8_t keyDown = 127;
inline constexpr uint8_t keyUp = 0;
inline constexpr size_t numKeys = 128;

// The same colour for all keys: ours go from 0 to 100, the keyboard's from 0 to 15.
std::array<KeyMessage, numKeys> makeKeyColours(int32_t colour);

}  // namespace NKS
