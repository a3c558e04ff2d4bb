// The names under which the plug-in formats know an edition. Hosts store them with their projects.
#pragma once

#include "AudioModulesFrame/description/AM_PluginDefinition.h"

#include <array>
#include <cstdint>
#include <string>

// "com.Tolvane.Vantor-1"
inline constexpr char AM_clapIdPrefix[] = "com.Tolvane.";
std::string AM_getClapId(const PluginDefinition& definition);

// A VST 3 class id consists of four numbers; the last one is the plug-in code.
constexpr std::array<uint32_t, 4> AM_getVst3ClassNumbers(uint32_t pluginCode) {
    return {0xD39D5B69, 0xD6AF42FA, 0x12345678, pluginCode};
}
// The bytes as hosts on Linux compare them.
std::array<uint8_t, 16> AM_getVst3ClassId(uint32_t pluginCode);
// "{D39D5B69-D6AF-42FA-1234-5678586B5F31}"
std::string AM_getVst3ClassText(uint32_t pluginCode);

// In the state that an AAX host keeps, and in its preset files.
inline constexpr uint32_t AM_aaxManufacturerCode = pluginCode("TVqz");
inline constexpr uint32_t AM_aaxProductCode = pluginCode("Xk_1");  // of all editions
inline constexpr uint32_t AM_aaxChunkCode = pluginCode("tv-n");
