// Preset files that only an upper floor understands: it installs its reader here.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

// Returns the plug-in's state out of an NKS file; throws a std::exception when it can't.
using AM_ForeignPresetReader = std::string (*)(const std::filesystem::path& file,
                                               uint32_t pluginCode);

// While the library loads.
void AM_setForeignPresetReader(AM_ForeignPresetReader reader);

// Throws without a reader too.
std::string AM_readForeignPreset(const std::filesystem::path& file, uint32_t pluginCode);
