// Tells what kind of item a file is, by its extension and by the marks inside it.
#include "AM_Files/AM_FileView.h"
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/formats/AM_Parser.h"

#include <algorithm>
#include <cstdlib>
#include <fmt/format.h>
#include <nlohmann/json.hpp>

namespace AM_Presets {

// A std::exception ends up in the summary's error, while fields read before it keep their values:
// without "sub_product", manufacturer and mainProduct are filled in and sets is empty. Test the
// error before using the rest.
FavouritesSummary readFavouritesSummary(const std::filesystem::path& file) {
    FavouritesSummary summary;
    try {
        const auto view = AM_FileView::FileMap::open(file);
        const auto favourites = nlohmann::json::parse(view.text());
        favourites.at("manufacturer").get_to(summary.manufacturer);
        favourites.at("main_product").get_to(summary.mainProduct);
        favourites.at("sub_product").get_to(summary.subProduct);
        for (const auto& [name, marks] : favourites.at("tag-category-fav").items()) {
            constexpr std::string_view setName = "Favourite ";
            int set = name == "Junk" ? 0 : -1;
            // "Favourite 12" gives 12, "Favourite 100" gives -1. One number is added for each
            // category, so -1 can occur several times, and the names come sorted as texts,
            // "Favourite 10" before "Favourite 2".
            if (name.starts_with(setName)) {
                const int number = std::atoi(name.c_str() + setName.size());
                set = number >= 1 && number <= 99 ? number : -1;
            }
            summary.sets.push_back(set);
        }
    } catch (const std::exception& error) {
        summary.error =
            fmt::format("Error scanning favourites file {} - {}", file.string(), error.what());
    }
    return summary;
}

}  // namespace AM_Presets

namespace AM_Parser {

namespace fs = std::filesystem;
using AM_Clipboard::Type;

namespace {

using ExpectedProduct = std::optional<std::string>;

// The expected product isn't compared here; the caller finds the file's product in the result.
// Sections are already reduced, so "#cm=Osc2" arrives as "Osc" and makes a module preset, while a
// file without "#cm=" is none.
TypeScanResult scanNativePreset(const fs::path& file, const ExpectedProduct&) {
    PresetHeader header = scanPresetFileHeader(file);
    Type type = Type::modulePreset;
    if (header.section.empty())
        type = Type::none;
    else if (header.section == "main")
        type = Type::tolvanePreset;
    else if (header.section == "Tuning")
        type = Type::tuning;
    return {type, std::move(header.product), std::move(header.section)};
}

// Presets of other plug-in formats carry the preset text inside them.
TypeScanResult scanForeignPreset(const fs::path& file, const ExpectedProduct& expected) {
    PresetHeader header = scanPresetFileHeader(file);
    Type type = Type::none;
    // A preset of another product than the expected one, or one for a single module, stays none.
    // Its header is returned all the same and cleared by determinteTypeFromFile.
    if ((!expected || *expected == header.product) && header.section == "main")
        type = AM_Clipboard::detectFileType(file, Type::nativePatch).value_or(Type::none);
    return {type, std::move(header.product), std::move(header.section)};
}

TypeScanResult scanTuning(const fs::path&, const ExpectedProduct&) {
    return {Type::tuning, {}, "Tuning"};
}

TypeScanResult scanFavourites(const fs::path& file, const ExpectedProduct& expected) {
    AM_Presets::FavouritesSummary summary = AM_Presets::readFavouritesSummary(file);
    // Favourites are matched by their sub-product, not by the main product.
    if (summary.error || (expected && *expected != summary.subProduct))
        return {};
    return {Type::favourites, std::move(summary.subProduct), {}};
}

template <Type type>
TypeScanResult byExtension(const fs::path&, const ExpectedProduct&) {
    return {type, {}, {}};
}

// Extensions must be in lower case and with their dot, since they're compared with what
// lowerCaseExtension returns.
struct Scanner {
    std::string_view extension;
    TypeScanResult (*scan)(const fs::path&, const ExpectedProduct&);
};
constexpr Scanner scanners[] = {
    {".qpf", scanNativePreset},
    {".fxp", scanForeignPreset},
    {".vstpreset", scanForeignPreset},
    {".tfx", scanForeignPreset},
    {".tolvane-soundset", byExtension<Type::soundset>},
    {".zip", byExtension<Type::packedFolder>},
    {".tun", scanTuning},
    {".wav", byExtension<Type::wavAudio>},
    {".svg", byExtension<Type::svgImage>},
    {".zrm", byExtension<Type::zrmScript>},
    {".tolvane-fav", scanFavourites},
    {".mid", byExtension<Type::midiFile>},
    {".midi", byExtension<Type::midiFile>},
    {".json", byExtension<Type::json>},
    {".xml", byExtension<Type::xml>},
};

}  // namespace

TypeScanResult determinteTypeFromFile(const fs::path& file,
                                      const ExpectedProduct& expectedProduct) {
    std::error_code error;
    const fs::file_status status = fs::status(file, error);
    if (!fs::exists(status)) {
        AM_STD::trace("Error(determinteTypeFromFile): can't find file path:%s", file);
        return {};
    }
    // Folders are recognised before the extension is looked at, so a folder named "Bank.zip" isn't
    // taken for a packed one.
    if (fs::is_directory(status))
        return {Type::folder, {}, {}};
    const std::string extension = lowerCaseExtension(file);
    const auto scanner =
        std::find_if(std::begin(scanners), std::end(scanners),
                     [&extension](const Scanner& row) { return row.extension == extension; });
    if (scanner == std::end(scanners))
        return {};
    TypeScanResult result = scanner->scan(file, expectedProduct);
    // A scanner may return none together with a product and a section; both are dropped, so that
    // none comes with empty texts.
    return result.type == Type::none ? TypeScanResult() : result;
}

std::string lowerCaseExtension(const fs::path& file) {
    return AM_STD::inLowerCase(file.extension());
}

PresetHeader scanPresetHeader(std::string_view text) {
    PresetHeader header;
    if (const auto section = findMarkerValue(text, "#cm="))
        header.section = modulePresetTypeName(*section);
    // "#AM=" takes precedence. The second marker begins with a line feed, so it matches only at
    // the start of a line and not on the very first one.
    auto product = findMarkerValue(text, "#AM=");
    if (!product)
        product = findMarkerValue(text, "\nM=");
    header.product = product.value_or("");
    // Without this, the name would fail the exact comparisons with "LumbrickVA".
    if (header.product == "Lumbrick VA")  // as its early presets spell it
        header.product = "LumbrickVA";
    return header;
}

PresetHeader scanPresetFileHeader(const fs::path& file) {
    return scanPresetHeader(AM_FileView::FileMap::open(file).text());
}

// "#cm=Osc2" with a line end behind it gives "Osc2". A line end right behind the marker gives an
// empty text, which differs from nothing. If the first occurrence fails, later ones aren't tried.
std::optional<std::string> findMarkerValue(std::string_view text, std::string_view marker) {
    const std::size_t found = text.find(marker);
    if (found == text.npos)
        return std::nullopt;
    const std::size_t start = found + marker.size();
    const std::size_t end = text.find_first_of("\r\n", start);
    if (end == text.npos)
        return std::nullopt;
    return std::string(text.substr(start, end - start));
}

// "Osc 2/Sub" is cut at the slash to "Osc 2", then loses its trailing digits and spaces and gives
// "Osc". Digits in the middle stay, and a name of digits alone becomes empty. "main" and "Tuning"
// pass unchanged, which the section tests rely on.
std::string modulePresetTypeName(std::string_view moduleName) {
    moduleName = moduleName.substr(0, moduleName.find('/'));
    const std::size_t last = moduleName.find_last_not_of("0123456789 \t\r\n\v\f");
    moduleName = moduleName.substr(0, last == moduleName.npos ? 0 : last + 1);
    if (moduleName == "AmpEnv" || moduleName == "ModEnv")
        return "Env";
    return std::string(moduleName);
}

}  // namespace AM_Parser
