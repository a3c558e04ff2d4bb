// The numbered questions that hosts with NKS controllers ask a plug-in, over VST 2 and VST 3 alike.
#pragma once

#include <cstdint>

namespace NKS {

enum class Format { vst2, vst3 };  // VST 3 hosts ask for fewer properties

// `request` holds the kind of question in its high half and the property in its low one. Reads into
// or writes from `data`; `size` counts only when the host sets a property. False: not understood.
// Main thread.
bool answerHost(Format format, uint32_t request, uint64_t size, void* data);

// What a plug-in tells such a host.
inline constexpr char hostAbility[] = "NIMKPIVendorSpecificCallbacks";
inline constexpr uint32_t keyStateMessage = 0x4B490013;  // two bytes: the key; 127 down, 0 up

}  // namespace NKS
