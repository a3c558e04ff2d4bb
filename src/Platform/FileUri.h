// Paths as "file:" URIs, the form in which the desktop passes them on.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace FileUri {

// With "%XX" for every byte that can't stand in the path of a URI.
std::string escape(const std::filesystem::path& file);
std::string fromPath(const std::filesystem::path& file);
// Nothing for other schemes, other machines and damaged texts.
std::optional<std::filesystem::path> toPath(std::string_view uri);

}  // namespace FileUri
