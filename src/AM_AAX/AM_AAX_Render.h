// The audio path of AAX: one block for each instance that the host names.
#pragma once

#include "PluginABI/aax_abi.h"

namespace AM_AAX {

// The fields of an instance's context.
enum Field : AAX_CFieldIndex {
    bypassField,  // int32_t
    midiInField,
    midiOutField,
    transportField,
    engineField,  // AM_AudioMan*
    inputField,
    outputField,
    lengthField,
    meterField,      // the inputs' peaks, then the outputs'
    sideChainField,  // only in editions with a second input bus
};

// Audio thread.
void renderMono(const AAX_Context* first, const AAX_Context* end);
void renderStereo(const AAX_Context* first, const AAX_Context* end);

}  // namespace AM_AAX
