// What an NKS controller learns about an instance: its parameters, and two ways to reach them.
#pragma once

#include "soundsets/nks/NKS_ParameterMetadata.h"

class AM_AudioMan;

// Main thread. Each call reads the engine's tables anew.

// How the controller shows each published parameter (AM_VST3_NKSMetadata_Parameters.cpp)
NKS::ParameterDescriptions getNKS_ParameterDescriptiveInfo(const AM_AudioMan& engine);

// The knobs for playing, and the parameters by module (AM_VST3_NKSMetadata_Pages.cpp)
std::vector<NKS::NavigationPage> buildNKSPages(AM_AudioMan& engine);
std::vector<NKS::NavigationSection> buildNKSSections(const AM_AudioMan& engine);
