/*
 * Turns a table of known content folders into target paths and uses these to sort the entries of a
 * soundset archive. mapAll crosses the table with the editions and collects a row for each pair
 * that SFindDirectory can place. These rows are then handed to map, which picks one by the first
 * two parts of an entry's path and returns its target with the remaining path. Both steps should
 * get the same list of editions, because map looks for the edition in the path again.
 */
#include "AM_Files/FolderMap.h"

#include "AM_STD/AM_TraceFormat.h"

#include <algorithm>

namespace FolderMap {

using std::filesystem::path;

namespace {

// The table and the NKS test in map share these two names, so that switching NKS off skips exactly
// these folders.
constexpr std::string_view nksPresets = "NKS Presets";
constexpr std::string_view nksPreviews = "NKS Previews";

constexpr ContentFolder contentFolderTable[] = {
    {"Presets", FolderKind::presets, FolderDomain::user, Placement::perSubProduct},
    {nksPresets, FolderKind::nks, FolderDomain::common, Placement::perSubProduct},
    {nksPreviews, FolderKind::nks, FolderDomain::common, Placement::previewsPerSubProduct},
    {"Documentation", FolderKind::documentation, FolderDomain::common, Placement::shared},
    {"Modules", FolderKind::modules, FolderDomain::common, Placement::shared},
    {"Wavetables", FolderKind::wavetables, FolderDomain::common, Placement::shared},
    {"Tunefiles", FolderKind::tuneFiles, FolderDomain::common, Placement::shared},
};

// "Bank/Pad.nksf.ogg" lies in "Bank/.previews", and so does what belongs to the folder "Bank".
path previewPath(const path& rest) {
    return rest.extension() == ".ogg" ? rest.parent_path() / ".previews" / rest.filename()
                                      : rest / ".previews";
}

// An empty range gives an empty path, so the entry "Documentation" maps to the target folder
// itself.
path joined(path::const_iterator first, path::const_iterator last) {
    path result;
    for (; first != last; ++first)
        result /= *first;
    return result;
}

}  // namespace

std::span<const ContentFolder> contentFolders() {
    return contentFolderTable;
}

void mapSubDirectory(std::vector<Row>& rows, const ContentFolder& content, std::string_view maker,
                     std::string_view product, std::string_view subProduct) {
    // Two sibling products share content, which lives with the older one.
    const std::string_view home =
        product == "StellinHZ" && subProduct == "Stellin2" ? subProduct : product;
    // Only the product is replaced by home; the edition is passed on unchanged. StellinHZ with
    // Stellin2 thus searches with Stellin2 in both places.
    const auto target = SFindDirectory(content.kind, content.domain, maker, home, subProduct,
                                       CreationMode::asPathOnly);
    if (target)
        rows.push_back({content, *target, std::string(subProduct)});
    else
        AM_STD::traceFormat("FolderMap: Can't find mapping for sub-dir {}.", content.name);
}

std::vector<Row> mapAll(std::string_view maker, std::string_view product,
                        const std::vector<std::string>& subProducts) {
    std::vector<Row> rows;
    // An upper bound, as pairs without a place add no row.
    rows.reserve(std::size(contentFolderTable) * subProducts.size());
    for (const ContentFolder& content : contentFolders())
        for (const std::string& subProduct : subProducts)
            mapSubDirectory(rows, content, maker, product, subProduct);
    return rows;
}

std::optional<std::pair<path, path>> map(const std::vector<Row>& rows, const path& entry,
                                         const std::vector<std::string>& subProducts,
                                         bool installNks) {
    if (entry.empty())
        return std::nullopt;
    const path first = *entry.begin();
    // A path of one part has no second one to read, so an empty path stands in for it.
    const path second =
        std::next(entry.begin()) == entry.end() ? path() : *std::next(entry.begin());
    if (!installNks && (first == nksPresets || first == nksPreviews))
        return std::nullopt;
    // Shared folders have a row for each edition, and the first one wins. The others need the
    // edition as second part: "Presets/A/Bank" matches the row of "Presets" for edition A.
    const auto row = std::find_if(rows.begin(), rows.end(), [&](const Row& candidate) {
        return first == candidate.content.name &&
               (candidate.content.placement == Placement::shared || second == candidate.subProduct);
    });
    if (row == rows.end())
        return std::nullopt;
    if (row->content.placement == Placement::shared)
        return std::pair(row->target, joined(std::next(entry.begin()), entry.end()));

    const auto edition = std::find_if(entry.begin(), entry.end(), [&](const path& part) {
        return std::find(subProducts.begin(), subProducts.end(), part.string()) !=
               subProducts.end();
    });
    // Reached when the rows name an edition that subProducts lacks.
    if (edition == entry.end()) {
        AM_STD::traceFormat("ERROR[map]: no subproduct for path {}", entry);
        return std::nullopt;
    }
    // What follows the edition is kept: "Presets/A/Bank/Pad" leaves "Bank/Pad".
    path rest = joined(std::next(edition), entry.end());
    if (row->content.placement == Placement::previewsPerSubProduct)
        rest = previewPath(rest);
    return std::pair(row->target, rest);
}

}  // namespace FolderMap
