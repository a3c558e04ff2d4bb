// Which plug-ins of the older format the VST 3 classes replace, so that hosts can convert projects.
#pragma once

#include "AM_VST3/Vst3SdkGaps.h"

#include <string>

// The editions with the identifiers that they have had, as a JSON text.
std::string buildCompatibilityJSON();

Steinberg::FUnknown* createPluginCompatibility();
