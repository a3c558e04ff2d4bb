// Tells an AAX host of the library's effects: one for each edition, in mono and in stereo.
#pragma once

#include "PluginABI/aax_abi.h"

#include <cstddef>

// The result is that of the last effect; one that can't be described is left out.
AAX_Result GetEffectDescriptions(AAX_ICollection& collection);

namespace AM_AAX {

// For the plug-in definition at that position; null for an unknown id.
AAX_ProcPtr findCreationFunction(size_t definition, AAX_EProcPtrID id);

}  // namespace AM_AAX
