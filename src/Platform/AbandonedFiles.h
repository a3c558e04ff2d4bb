// Clears away what killed processes have left where we write.
#pragma once

#include <filesystem>

// For whoever is about to write into the folder. The first time in this process, it removes the
// files that have the name of an unfinished one and were left alone for a day.
void removeAbandonedFiles(const std::filesystem::path& folder);
