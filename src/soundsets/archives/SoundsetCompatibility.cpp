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

// Nothing when it fits.
using Misfit = std::optional<std::string>;

template <typename... Args>
Misfit refuse(AM_STD::LogPattern<Args...> reason, const Args&... args) {
    return AM_STD::formatLogText<Args...>(reason, args...);
}

Misfit refuseForMissingKey(const Reader& reader, std::string_view key) {
    return refuse("soundset '{}' hasn't required key '{}'.", getTitle(reader), key);
}

Misfit findVersionMisfit(const Reader& reader, std::uint32_t version) {
    constexpr std::string_view key = "min_product_version";
    const auto* required = reader.getUserData<std::uint32_t>(key);
    if (!required || *required <= version)
        return std::nullopt;
    return refuse("product version {} is smaller than required value {} in soundset '{}' key '{}'.",
                  version, *required, getTitle(reader), key);
}

Misfit findEditionMisfit(const Reader& reader, const std::string& edition, bool isForSibling) {
    const auto* editions = reader.getUserData<std::vector<std::string>>("sub_product");
    if (!editions)
        return refuseForMissingKey(reader, "sub_product");
    const std::string listed = fmt::format("{}", fmt::join(*editions, ", "));
    if (isForSibling ? listed == olderSibling : std::ranges::count(*editions, edition) > 0)
        return std::nullopt;
    if (isForSibling)
        return refuse(
            "can only install Stellin2 only soundsets in StellinHZ. Soundset '{}' has subproduts "
            "'{}'.",
            getTitle(reader), listed);
    return refuse("subproduct {} not compatible with soundset '{}' subproducts '{}'.", edition,
                  getTitle(reader), listed);
}

Misfit findMisfit(const Reader& reader, const ProcessDescription& plugin) {
    const std::string title = getTitle(reader);
    if (!reader.getConfigError().empty())
        return reader.getConfigError();
    if (title == "." || title == "..")
        return refuse("soundset '{}' has a title that no folder can have.", title);
    const auto* product = reader.getUserData<std::string>("main_product");
    if (!product)
        return isNksPreviewsArchive(reader, plugin.subProductName)
                   ? std::nullopt
                   : refuseForMissingKey(reader, "main_product");

    const bool isForSibling = plugin.productName == newerSibling && *product == olderSibling;
    if (isForSibling)
        AM_STD::traceText("NOTE: found StellinHZ compatible soundset");
    else if (*product != plugin.productName)
        return refuse("soundset '{}' product {} not compatible with product {}.", title, *product,
                      plugin.productName);
    const Misfit misfit = findVersionMisfit(reader, plugin.presetVersion);
    return misfit ? misfit : findEditionMisfit(reader, plugin.subProductName, isForSibling);
}

}  // namespace

bool isCompatible(const Reader& reader, const ProcessDescription& plugin, std::string* reason) {
    const Misfit misfit = findMisfit(reader, plugin);
    if (misfit)
        AM_STD::traceText("ERROR: " + *misfit);
    if (reason)
        *reason = misfit.value_or("");
    return !misfit;
}

bool isNksPreviewsArchive(const Reader& reader, std::string_view subProduct) {
    const std::string name = reader.getPath().filename();
    return name.starts_with(subProduct) && name.ends_with("_NKS_Previews.zip") &&
           std::ranges::all_of(reader.getEntries(), [](const Entry& entry) {
               return entry.name.native().starts_with(".previews");
           });
}

}  // namespace AM_FileArchive
