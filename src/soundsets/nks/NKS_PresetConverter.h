// Describes a native preset in the words of NKS.
#pragma once

#include "soundsets/nks/NKS_Data.h"
#include "soundsets/nks/NKS_Mapping.h"

namespace NKS_PresetConverter {

// What the preset's text doesn't say about itself. Nothing may be empty.
struct PresetInfo {
    std::string name;
    std::string vendor;
    std::string deviceType;              // "INST" or "FX"
    std::vector<std::string> bankchain;  // at most three levels, with the preset's own bank
};

// Fills the sound information from the text's meta block, and makes the text the state. False for
// a wrong PresetInfo, which leaves the data as it was. A product without tags has no mapping.
bool convert(NKS_Data& data, PresetInfo info, const NKS_Mapping* mapping, std::string_view preset,
             const AM_Tags::Vocabulary& tags);

}  // namespace NKS_PresetConverter
