// Compares a soundset's product, version and editions with the plug-in's.
#include "soundsets/archives/SoundsetCompatibility.h"

#include "AM_STD/AM_TraceFormat.h"
#include "AudioModulesFrame/description/AM_PluginDefinition.h"

#include <algorithm>
#include <fmt/ranges.h>

namespace AM_FileArchive {

namespace {

// Two sibling products: the newer one also installs what was made for the older one alone.
constexpr std::string_view newerSibling = "StellinHZ";
constexpr std::string_view olderSibling = "Stellin2";

template <typename... Args>
bool refuse(AM_STD::LogPattern<Args...> reason, const Args&... args) {
    AM_STD::traceFormat<Args...>(reason, args...);
    return false;
}

bool refuseForMissingKey(const Reader& reader, std::string_view key) {
    return refuse("ERROR: soundset '{}' hasn't required key '{}'.", getTitle(reader), key);
}

bool isNewEnough(const Reader& reader, std::uint32_t version) {
    constexpr std::string_view key = "min_product_version";
    const auto* required = reader.getUserData<std::uint32_t>(key);
    return !required || *required <= version ||
           refuse(
               "ERROR: product version {} is smaller than required value {} in soundset '{}' key "
               "'{}'.",
               version, *required, getTitle(reader), key);
}

bool servesEdition(const Reader& reader, const std::string& edition, bool isForSibling) {
    const auto* editions = reader.getUserData<std::vector<std::string>>("sub_product");
    if (!editions)
        return refuseForMissingKey(reader, "sub_product");
    const std::string listed = fmt::format("{}", fmt::join(*editions, ", "));
    if (isForSibling)
        return listed == olderSibling ||
               refuse(
                   "ERROR: can only install Stellin2 only soundsets in StellinHZ. Soundset '{}' "
                   "has subproduts '{}'.",
                   getTitle(reader), listed);
    return std::ranges::count(*editions, edition) > 0 ||
           refuse("ERROR: subproduct {} not compatible with soundset '{}' subproducts '{}'.",
                  edition, getTitle(reader), listed);
}

}  // namespace

bool isCompatible(const Reader& reader, const ProcessDescription& plugin) {
    const std::string title = getTitle(reader);
    if (title == "." || title == "..")
        return refuse("ERROR: soundset '{}' has a title that no folder can have.", title);
    const auto* product = reader.getUserData<std::string>("main_product");
    if (!product)
        return isNksPreviewsArchive(reader, plugin.subProductName) ||
               refuseForMissingKey(reader, "main_product");

    const bool isForSibling = plugin.productName == newerSibling && *product == olderSibling;
    if (isForSibling)
        AM_STD::traceText("NOTE: found StellinHZ compatible soundset");
    else if (*product != plugin.productName)
        return refuse("ERROR: soundset '{}' product {} not compatible with product {}.", title,
                      *product, plugin.productName);
    return isNewEnough(reader, plugin.presetVersion) &&
           servesEdition(reader, plugin.subProductName, isForSibling);
}

bool isNksPreviewsArchive(const Reader& reader, std::string_view subProduct) {
    const std::string name = reader.getPath().filename();
    return name.starts_with(subProduct) && name.ends_with("_NKS_Previews.zip") &&
           std::ranges::all_of(reader.getEntries(), [](const Entry& entry) {
               return entry.name.native().starts_with(".previews");
           });
}

}  // namespace AM_FileArchive
