#include "AudioModulesFrame/hosts/AM_PluginIdentifiers.h"

#include "AudioModulesFrame/description/AM_PluginDefinition.h"

#include <fmt/format.h>

std::string AM_getClapId(const PluginDefinition& definition) {
    return AM_clapIdPrefix + definition.name;
}

std::array<uint8_t, 16> AM_getVst3ClassId(uint32_t pluginCode) {
    std::array<uint8_t, 16> bytes;
    size_t position = 0;
    for (const uint32_t number : AM_getVst3ClassNumbers(pluginCode)) {
        for (int shift = 24; shift >= 0; shift -= 8)
            bytes[position++] = static_cast<uint8_t>(number >> shift);
    }
    return bytes;
}

std::string AM_getVst3ClassText(uint32_t pluginCode) {
    const auto [first, second, third, fourth] = AM_getVst3ClassNumbers(pluginCode);
    return fmt::format("{{{:08X}-{:04X}-{:04X}-{:04X}-{:04X}{:08X}}}", first, second >> 16,
                       second & 0xFFFF, third >> 16, third & 0xFFFF, fourth);
}
