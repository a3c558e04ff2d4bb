// The steps by which the data folder is found.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// "Vantor-1" gives "Vantor-1.data".
std::string dataFolderName(std::string_view product);

// A folder of exactly the data folder's name that holds an entry "Data".
bool isValidDataFolder(const std::filesystem::path& folder, std::string_view product);

// The plug-in's folder and those around it, from the inside out.
struct FoldersAroundPlugin {
    std::vector<std::filesystem::path> own;      // of the plug-in, its bundle and its build
    std::vector<std::filesystem::path> further;  // anybody's, such as the user's home
};
FoldersAroundPlugin foldersAround(const std::filesystem::path& pluginFile);

// Beside the plug-in, then where the user's and the machine's settings point, then in the further
// folders around it, and then beside another product's data folder that a link names.
std::optional<std::filesystem::path> findDataFolder(std::string_view product);

// For tests, which must not share the build's folder: no other is found until this is called
// without one. Only while no other thread looks for folders.
void overrideDataFolder(std::optional<std::filesystem::path> folder);

std::optional<std::filesystem::path> getPluginFilePath();
