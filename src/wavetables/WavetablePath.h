// The check of file names that scripts and presets give.
#pragma once

#include "AM_Files/AM_FilesystemSupport.h"

#include <algorithm>
#include <filesystem>
#include <optional>
#include <string>

// Nothing for a name that is absolute or climbs out of the folder that it is joined to.
inline std::optional<std::filesystem::path> toContainedPath(std::string name) {
    const std::filesystem::path path = AM_FilesystemSupport::withForwardSlashes(std::move(name));
    if (path.has_root_path() || std::find(path.begin(), path.end(), "..") != path.end())
        return std::nullopt;
    return path;
}

enum class WavetableFileKind { none, wave, script };

inline WavetableFileKind kindOfWavetableFile(const std::filesystem::path& file) {
    const std::filesystem::path extension = file.extension();
    if (extension == ".wav" || extension == ".WAV")
        return WavetableFileKind::wave;
    return extension == ".zrm" || extension == ".ZRM" ? WavetableFileKind::script
                                                      : WavetableFileKind::none;
}
