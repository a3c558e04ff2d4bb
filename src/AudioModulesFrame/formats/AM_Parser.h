// Reads what a preset file says about itself: its descriptive header, its kind, and for which
// product and module it was made.
#pragma once

#include "AudioModulesFrame/formats/AM_FileTypes.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace AM_Presets {

// A preset's descriptive record. Tags are grouped by tag group; the preset index fills them in.
struct PresetMeta {
    std::string author;
    std::string use;
    std::string desc;
    std::string bank;
    std::map<std::int64_t, std::vector<std::int64_t>> tags;
};

// What a favourites file says about itself.
struct FavouritesSummary {
    std::string manufacturer;
    std::string mainProduct;
    std::string subProduct;
    std::vector<std::int32_t> sets;    // 0 junk, 1 to 99 a favourite set, -1 unknown
    std::optional<std::string> error;  // why reading stopped
};
FavouritesSummary readFavouritesSummary(const std::filesystem::path& file);

}  // namespace AM_Presets

namespace AM_Parser {

// How the texts of a meta block are encoded; convertToUTF8 takes the same numbers.
enum class MetaEncoding : int { unknown = 0, windows1252 = 2, utf8 = 3 };

// Receives the entries of a meta block in the order of the text. Texts are valid during the call
// only, and stand as written: escapes and encoding are the delegate's affair.
class Delegate {
public:
    using Text = std::string_view;

    virtual ~Delegate() = default;

    // The number behind the key "Favourites".
    virtual void setFavourites(std::uint32_t count) = 0;
    virtual void beginKey(Text key) = 0;
    virtual void setCategory(Text key, Text category, std::optional<Text> subCategory) = 0;
    // The category is empty outside of tag lists.
    virtual void addValue(Text key, Text category, Text value, std::optional<Text> subPart,
                          MetaEncoding encoding) = 0;
    // The block was read to its end. The answer isn't used.
    virtual bool end() = 0;

    // When true, a tag without a category before it becomes its own category, for itself alone.
    virtual bool eachTagOwnCategory() = 0;
    // When true, a text without the opening marker is refused.
    virtual bool requiresHeader() = 0;
    // Called with false for the key "CategoriesHidden".
    virtual void setDisplaysGroups(bool displays) = 0;

    // For the delegate's owner, who may ask for the count afterwards.
    virtual std::optional<std::uint32_t> favourites() const { return std::nullopt; }
};

// Reads one meta block; false when the text was refused. Any thread.
bool parseMeta(std::string_view text, Delegate& delegate);

// Fills the four texts of a record, as written in the block.
class MetaDelegate : public Delegate {
public:
    explicit MetaDelegate(AM_Presets::PresetMeta& meta) : meta_(meta) {}

    void setFavourites(std::uint32_t) override {}
    void beginKey(Text) override {}
    void setCategory(Text, Text, std::optional<Text>) override {}
    void addValue(Text key, Text category, Text value, std::optional<Text> subPart,
                  MetaEncoding encoding) override;
    bool end() override { return true; }
    bool eachTagOwnCategory() override { return true; }
    bool requiresHeader() override { return true; }
    void setDisplaysGroups(bool) override {}

private:
    AM_Presets::PresetMeta& meta_;
};
AM_Presets::PresetMeta readMeta(std::string_view text);

// What a file is

struct TypeScanResult {
    AM_Clipboard::Type type = AM_Clipboard::Type::none;
    std::string product;
    std::string section;  // the module section, "main" for whole presets, "Tuning" for tunings
};
// With an expected product, foreign presets and favourites of other products count as nothing.
TypeScanResult determinteTypeFromFile(
    const std::filesystem::path& file,
    const std::optional<std::string>& expectedProduct = std::nullopt);

struct PresetHeader {
    std::string section;
    std::string product;
};
PresetHeader scanPresetHeader(std::string_view text);
PresetHeader scanPresetFileHeader(const std::filesystem::path& file);

// What follows the first marker, up to the end of its line. Nothing when no line end follows.
std::optional<std::string> findMarkerValue(std::string_view text, std::string_view marker);

// With its dot.
std::string lowerCaseExtension(const std::filesystem::path& file);

// The kind of module that a module name stands for: "Osc2" gives "Osc", "AmpEnv" gives "Env".
std::string modulePresetTypeName(std::string_view moduleName);

// Whether a file may be loaded here

enum class Compatibility : int {
    Compatible = 0,
    OtherProduct = 1,  // the detail names the product
    OtherModule = 2,   // the detail names what it was made for
    OtherKind = 3,     // no preset, but usable in another way
    UnknownFormat = 4,
    NotAccessible = 5,
};
struct CompatibilityResult {
    Compatibility code = Compatibility::Compatible;
    std::string detail;
};

// Compatible or OtherProduct: may whole presets of the one product be loaded in the other?
Compatibility productsCompatible(std::string_view runningProduct, std::string_view fileProduct);
// Compatible or OtherModule: may a module preset be loaded in the target module?
Compatibility presetMatchesProduct(std::string_view runningProduct, std::string_view fileProduct,
                                   std::string_view targetSection, std::string_view fileSection);

struct AdmittedPresets {
    bool nks = false;
    bool foreign = true;  // of other plug-in formats
};
// The target section is "main" for whole presets, "Tuning" for tunings, else a module's section.
CompatibilityResult determineTypeFromContent(const std::filesystem::path& file,
                                             std::string_view content,
                                             std::string_view runningProduct,
                                             std::string_view targetSection,
                                             AdmittedPresets admitted);
CompatibilityResult scanFileType(const std::filesystem::path& file, std::string_view runningProduct,
                                 std::string_view targetSection);

// Compatible, OtherProduct, OtherModule, or OtherKind for any other problem.
Compatibility checkFolderCompatibility(const std::filesystem::path& folder,
                                       std::string_view runningProduct,
                                       std::string_view targetSection);
// The same answers for a file or a folder, as a drop or a paste brings them.
Compatibility classifyPath(const std::filesystem::path& item, std::string_view runningProduct,
                           std::string_view targetSection);

}  // namespace AM_Parser
