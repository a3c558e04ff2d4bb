// Takes the preset text out of a preset file of any format.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

// By the file's extension. Nothing, after a trace line, for a file that can't be read, is damaged,
// was made for another plug-in code, or holds no preset.
std::optional<std::string> readPresetState(const std::filesystem::path& file,
                                           std::uint32_t pluginCode);
