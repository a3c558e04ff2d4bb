// Reads and writes the text that names a sound's own file.
#include "presets/lists/OwnFile.h"

#include "presets/lists/PresetFiles.h"

#include <charconv>
#include <fmt/format.h>

OwnFile OwnFile::describe(const AM_Presets::DbPath& folder, const std::filesystem::path& file) {
    return folder.empty()
               ? OwnFile()
               : OwnFile{folder.join(file.filename().native()), PresetFiles::hashSoundOf(file)};
}

OwnFile OwnFile::fromText(std::string_view text) {
    constexpr int hexadecimal = 16;
    OwnFile file;
    const char* const end = text.data() + text.size();
    const auto [blank, error] = std::from_chars(text.data(), end, file.sound, hexadecimal);
    if (error != std::errc() || blank == end || *blank != ' ')
        return {};
    file.place = AM_Presets::DbPath(std::string_view(blank + 1, end));
    return file;
}

std::string OwnFile::text() const {
    return !*this ? "" : fmt::format("{:x} {}", sound, place.text());
}

AM_Presets::DbPath OwnFile::placeOfSound() const {
    return place.join(fmt::format("{:x}", sound));
}
