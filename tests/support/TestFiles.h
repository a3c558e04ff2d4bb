// Whole files written and read, and folders counted.
#pragma once

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <string_view>

// Makes the folders that are missing.
inline void writeText(const std::filesystem::path& file, std::string_view text) {
    create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << text;
}

// Empty when the file is missing.
inline std::string readText(const std::filesystem::path& file) {
    return (std::ostringstream() << std::ifstream(file, std::ios::binary).rdbuf()).str();
}

inline size_t countEntries(const std::filesystem::path& folder) {
    return static_cast<size_t>(std::distance(std::filesystem::directory_iterator(folder), {}));
}
