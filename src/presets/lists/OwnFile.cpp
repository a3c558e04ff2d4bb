// Reads and writes the text that names a sound's own file.
#include "presets/lists/OwnFile.h"

#include "presets/lists/PresetFiles.h"

#include <charconv>
#include <fmt/format.h>

namespace {

constexpr std::string_view foundAgainMark = "?";

}  // namespace

OwnFile OwnFile::describe(const AM_Presets::DbPath& folder, const std::filesystem::path& file) {
    return folder.empty()
               ? OwnFile()
               : OwnFile{folder.join(file.filename().native()), PresetFiles::hashSoundOf(file)};
}

OwnFile OwnFile::fromText(std::string_view text) {
    constexpr int hexadecimal = 16;
    OwnFile file;
    const char* const end = text.data() + text.size();
    const auto [numberEnd, error] = std::from_chars(text.data(), end, file.sound, hexadecimal);
    std::string_view rest(numberEnd, end);
    file.isFoundAgain = rest.starts_with(foundAgainMark);
    if (file.isFoundAgain)
        rest.remove_prefix(foundAgainMark.size());
    if (error != std::errc() || !rest.starts_with(' '))
        return {};
    file.place = AM_Presets::DbPath(rest.substr(1));
    return file;
}

std::string OwnFile::text() const {
    if (!*this)
        return "";
    return fmt::format("{:x}{} {}", sound, isFoundAgain ? foundAgainMark : "", place.text());
}

AM_Presets::DbPath OwnFile::placeOfSound() const {
    return place.join(fmt::format("{:x}", sound));
}
