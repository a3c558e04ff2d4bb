// A damaged database gives way to a sound one.
#pragma once

#include <filesystem>
#include <optional>

namespace AM_Presets {

// The new file has the marks and searches that can still be read, and a scan has to find the rest.
// Gives where the damaged one lies from now on; nothing if another program was quicker, or holds it
// for long. Throws what SQLite and the disk throw, and then the damaged file is where it was.
std::optional<std::filesystem::path> replaceDamagedDatabase(const std::filesystem::path& file);

}  // namespace AM_Presets
