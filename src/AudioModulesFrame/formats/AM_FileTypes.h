// The kinds of item that files, copies and drags can be, with their extensions and their hierarchy.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string_view>

namespace AM_Clipboard {

// Numbers are fixed: the system clipboard's formats and the preset index rely on them.
enum class Type : std::uint32_t {
    none = 0,
    file = 1,
    folder = 2,
    packedFolder = 3,
    zipArchive = 4,
    preset = 5,
    patch = 6,
    nativePatch = 7,
    modulePreset = 8,
    tolvanePreset = 9,
    vst2Preset = 10,
    vst3Preset = 11,
    audioUnitPreset = 12,
    nksPreset = 13,
    nksSynthPreset = 14,
    nksEffectPreset = 15,
    tuning = 16,
    midiFile = 17,
    favourites = 18,
    soundset = 19,
    zrmScript = 20,
    svgImage = 21,
    wavAudio = 22,
    text = 23,
    xml = 24,
    json = 25,
    privateText = 26,
    product = 27,
    subProduct = 28,
    shortModuleType = 29,
    folderDatabasePath = 30,
    shortModuleName = 31,
};

struct TypeInfo {
    Type type;
    std::string_view name;
    std::string_view extensions;  // separated by commas, each with its dot
    Type parent;                  // the kind it is a kind of
    bool productBound;            // carries product identification when copied from a preset list
};
// Null for none and for unknown numbers.
const TypeInfo* findTypeInfo(Type type);

bool isKindOf(Type type, Type base);

// The first type that lists the path's extension as written and is a kind of the base, if given.
std::optional<Type> detectFileType(const std::filesystem::path& file,
                                   std::optional<Type> base = std::nullopt);

}  // namespace AM_Clipboard
