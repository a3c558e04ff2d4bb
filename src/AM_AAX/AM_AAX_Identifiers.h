// The names and numbers under which AAX hosts know the effects and their parameters. Hosts store
// them with their sessions.
#pragma once

#include "AM_STD/AM_Text.h"
#include "AudioModulesFrame/basics/AM_ParamIndex.h"
#include "AudioModulesFrame/hosts/AM_PluginIdentifiers.h"
#include "PluginABI/aax_abi.h"

#include <charconv>
#include <string>
#include <string_view>

namespace AM_AAX {

inline constexpr AAX_CTypeID manufacturerId = AM_aaxManufacturerCode;
inline constexpr AAX_CTypeID productId = AM_aaxProductCode;
inline constexpr AAX_CTypeID chunkId = AM_aaxChunkCode;
inline constexpr uint32_t chunkVersion = 1;
inline constexpr char masterBypassId[] = "MasterBypassID";

inline std::string makeEffectId(const PluginDefinition& definition) {
    return AM_STD::toText("com.Tolvane.%s.aax.effect.id", definition.name);
}

inline std::string makeParameterId(AM_HostIndex index) {
    return AM_STD::toText("%x", index.number());
}

// None for a text that is no hexadecimal number.
inline AM_HostIndex readParameterId(AAX_CParamID id) {
    const std::string_view text = id ? id : "";
    int index = -1;
    const char* const end = text.data() + text.size();
    return std::from_chars(text.data(), end, index, 16).ptr == end ? AM_HostIndex(index)
                                                                   : AM_HostIndex();
}

}  // namespace AM_AAX
