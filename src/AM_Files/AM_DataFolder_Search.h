// The steps by which the data folder is found.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// "Vantor-1" gives "Vantor-1.data".
std::string dataFolderName(std::string_view product);

// A folder of exactly the data folder's name that holds an entry "Data".
bool isValidDataFolder(const std::filesystem::path& folder, std::string_view product);

// Beside the plug-in, then where the user's and the machine's settings point, then beside another
// product's data folder that a link names.
std::optional<std::filesystem::path> findDataFolder(std::string_view product);

// For tests, which must not share the build's folder: no other is found until this is called
// without one. Only while no other thread looks for folders.
void overrideDataFolder(std::optional<std::filesystem::path> folder);

std::optional<std::filesystem::path> getPluginFilePath();
