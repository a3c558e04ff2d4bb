// The container of ".nksf" and ".nksfx" presets: a RIFF form "NIKS" with four chunks.
#pragma once

#include "soundsets/nks/NKS_Data.h"

// Both work on a file's bytes, on any thread. Wherever this code is linked, the engine loads NKS
// presets through it.
namespace NKS_File {

// Throws an AM_Exception for data that NKS hosts would refuse.
std::string write(const NKS_Data& data);

// The chunks may stand in any order, among others, and be of any version. Throws FormatException
// for a damaged container, and what the chunks throw.
NKS_Data read(std::string_view bytes);

}  // namespace NKS_File
