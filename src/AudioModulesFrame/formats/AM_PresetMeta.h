// The comment at the start of a preset text in which the preset describes itself.
#pragma once

#include "AudioModulesFrame/description/AM_CoreParameters.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>

inline constexpr size_t numMetaTexts = static_cast<size_t>(MetaText::count);

// A text as it stands between the quotes of the block: escaped, and without the pair of characters
// that would end the block.
std::string escapeMetaText(std::string_view text);

// Empty when all texts are. Categories, features and character are written as they stand.
std::string writePresetMeta(const std::array<std::string_view, numMetaTexts>& texts);

struct PresetMetaBlock {
    std::array<std::optional<std::string>, numMetaTexts> texts;  // UTF-8; nothing for a missing key
    std::string_view body;  // what follows the block; all of a text without one
};
PresetMetaBlock readPresetMeta(std::string_view text);
