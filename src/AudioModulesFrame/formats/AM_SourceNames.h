// Finds modulation sources by the names that other versions and products have given them.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

// The name that a renamed source had before, or has now; empty for any other.
std::string_view findOtherSourceName(std::string_view name);

// The place of the source that a preset means; letter case and blanks don't count.
std::optional<int32_t> findPresetSource(std::string_view name,
                                        std::span<const ModSourceName> sources);
