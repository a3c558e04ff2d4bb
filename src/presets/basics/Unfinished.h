// The hidden names under which files and folders are written until they are whole.
#pragma once

#include <filesystem>

namespace AM_Presets {

std::filesystem::path unfinishedPathIn(const std::filesystem::path& directory);

// True for such a name, and for those of AM_Platform::writeFileSafely.
bool isUnfinished(const std::filesystem::path& item);

// Deletes an unfinished item that nobody has written to for a day: its process was killed.
void removeIfAbandoned(const std::filesystem::path& item);

}  // namespace AM_Presets
