// The kinds of preset file, by extension.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string_view>

namespace AM_Presets {

// The numbers stand in the index's column "format".
enum class PresetFileKind : std::uint32_t {
    none = 0,
    native = 1,
    nks = 2,
    audioUnit = 3,
    vst2 = 4,
    vst3 = 5,
    nksEffect = 6,
    aax = 7,
};

// Of a file or of a bare extension, with or without its dot; letter case counts. None for what the
// index leaves out, which includes NKS files.
PresetFileKind presetFileKind(const std::filesystem::path& fileOrExtension);
// With its dot; empty for an unknown kind.
std::string_view presetExtensionForKind(PresetFileKind kind);
// With or without its dot; true for NKS files too.
bool isPresetExtension(std::string_view extension);
// What a list shows behind the name of a foreign preset; an unknown extension shows as itself.
std::string_view displaySuffix(std::string_view extension);

// False for the "._" companions that macOS leaves beside files on other systems' disks.
bool isOrdinaryFileName(const std::filesystem::path& file);

// In the root folder "Local", the sound with which every instance starts.
inline constexpr std::string_view startUpPresetFile = "default.qpf";
// False for companions, and for the start-up preset's name in any folder.
bool isListedFileName(const std::filesystem::path& file);

}  // namespace AM_Presets
