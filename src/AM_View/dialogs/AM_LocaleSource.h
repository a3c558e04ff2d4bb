// Packs the translators' folders into locale archives and checks them against each other.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

// A source holds one folder per language ("en", "pt_BR") with "config.json", a folder "strings" of
// JSON objects that are merged, the platforms' own strings, and "dialogs".
namespace AM_LocaleSource {

inline constexpr std::string_view archiveExtension = ".tolvane-locale";
inline constexpr std::string_view stringsFile = "strings.json";
inline constexpr std::string_view platformStringsFile = "strings_linux.json";

// Writes one archive per language into the locale folder and gives a line for each mistake. English
// is the reference where it is present, else the first language by name. A language whose archive
// can't be completed keeps its old one.
std::vector<std::string> compile(const std::filesystem::path& sourceFolder,
                                 const std::filesystem::path& localeFolder);

std::string joinErrors(const std::vector<std::string>& errors);

}  // namespace AM_LocaleSource
