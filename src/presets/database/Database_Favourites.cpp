// Favourite sets as a whole: cleared, written to a favourites file, and read from one.
#include "AM_Files/AM_FileView.h"
#include "AM_STD/AM_TraceFormat.h"
#include "Platform/AM_Platform.h"
#include "presets/database/Database.h"

#include <nlohmann/json.hpp>
#include <numeric>
#include <utf8.h>

namespace AM_Presets {

namespace {

constexpr const char* favouriteSetsKey = "tag-category-fav";

struct ProductKey {
    const char* key;
    std::string ProductNames::*name;
    std::string_view label;
};
constexpr ProductKey productKeys[] = {
    {"manufacturer", &ProductNames::maker, "manufacturer"},
    {"main_product", &ProductNames::product, "main product"},
    {"sub_product", &ProductNames::subProduct, "sub product"},
};

// The one that is given, else all from the first to the last.
std::vector<std::int32_t> chosenSets(std::optional<std::int32_t> given, std::int32_t first,
                                     std::int32_t markCount) {
    if (given)
        return {*given};
    std::vector<std::int32_t> sets(static_cast<std::size_t>(std::max(markCount - first, 0)));
    std::iota(sets.begin(), sets.end(), first);
    return sets;
}

// JSON holds UTF-8 only. A name in another encoding has its bytes beside it, each as a character.
constexpr const char* bytesSuffix = "_bytes";

void writeName(nlohmann::json& entry, const std::string& key, const std::string& name) {
    entry[key] = name;
    if (utf8::is_valid(name.begin(), name.end()))
        return;
    std::string bytes;
    for (const char byte : name)
        utf8::append(static_cast<char32_t>(static_cast<unsigned char>(byte)), bytes);
    entry[key + bytesSuffix] = bytes;
}

std::string readName(const nlohmann::json& entry, const std::string& key) {
    const auto bytes = entry.find(key + bytesSuffix);
    if (bytes == entry.end())
        return entry.at(key);
    std::string name;
    for (const char32_t character : utf8::utf8to32(bytes->get<std::string>()))
        name += static_cast<char>(character);
    return name;
}

nlohmann::json favouriteEntries(const Database::PresetRecords& presets) {
    nlohmann::json entries = nlohmann::json::array();
    for (const PresetListItem::Data& preset : presets) {
        nlohmann::json& entry = entries.emplace_back();
        writeName(entry, "db_path", preset.folderDBPath.withForwardSlashes());
        writeName(entry, "name", preset.name);
        entry["extension"] = preset.extension;
    }
    return entries;
}

std::optional<std::string> findProductMismatch(const nlohmann::json& document,
                                               const ProductNames& product) {
    for (const auto& [key, name, label] : productKeys)
        if (const std::string found = document.at(key); found != product.*name)
            return fmt::format("{} is {}, but expected {}.", label, found, product.*name);
    return std::nullopt;
}

void importFavouriteSet(Database& database, const nlohmann::json& entries, std::int32_t target,
                        FavouritesImportResult& result) {
    for (const nlohmann::json& entry : entries) {
        const std::string folder = readName(entry, "db_path");
        const std::string name = readName(entry, "name");
        const std::string extension = entry.at("extension");
        const std::optional<PresetID> preset =
            database.getPresetID(name, extension, DbPath(folder));
        if (!preset) {
            AM_STD::traceFormat("Error: file '{}/{}{}' not found. Can not apply {}.", folder, name,
                                extension, favouriteSetName(target));
            ++result.notFound;
        } else if (database.getTagsInRange(*preset) == target) {
            ++result.unchanged;
        } else if (database.setTagInGroup(*preset, target)) {
            ++result.applied;
        } else {
            throw std::runtime_error("the preset database can't be written");
        }
    }
}

FavouritesImportResult failedImport(std::string error) {
    FavouritesImportResult result;
    result.error = std::move(error);
    return result;
}

}  // namespace

bool Database::clearFavouriteSets(const std::optional<std::vector<std::int32_t>>& sets) {
    return change([&] {
        AM_Sqlite::Statement marks(connection_, "DELETE FROM main.tagMap WHERE tagID=?;");
        AM_Sqlite::Statement dumped(connection_, "DELETE FROM main.favDump WHERE tagID=?;");
        AM_Sqlite::Statement deleted(connection_, "DELETE FROM main.deletedMarks WHERE tagID=?;");
        for (const std::int32_t set :
             sets.value_or(chosenSets({}, junkMark + 1, tagDescription_.countMarks()))) {
            if (!isMark(set))
                continue;
            marks.run(set);
            dumped.run(set);
            deleted.run(set);
        }
    });
}

bool Database::exportFavourites(const Path& file, const ProductNames& product,
                                std::optional<std::int32_t> onlySet) const {
    constexpr int indent = 4;
    if (onlySet && !isMark(*onlySet))
        return false;
    try {
        nlohmann::json document = {{"file_type", "favourites"}};
        for (const ProductKey& row : productKeys)
            document[row.key] = product.*row.name;
        for (const std::int32_t set :
             chosenSets(onlySet, junkMark + 1, tagDescription_.countMarks()))
            document[favouriteSetsKey][favouriteSetName(set)] = favouriteEntries(
                buildPresetListItems(connection_, buildTaggedPresetsQuery(set, true, {}), {}));
        if (AM_Platform::writeFileSafely(
                file, document.dump(indent, ' ', false, nlohmann::json::error_handler_t::replace)))
            return true;
        AM_STD::traceFormat("ERROR: Could not open/create file at '{}'", file);
    } catch (const std::exception& error) {
        AM_STD::traceFormat("Error writing favourties file to {} - {}", file, error.what());
    }
    return false;
}

FavouritesImportResult Database::importFavouritesFile(const Path& file, const ProductNames& product,
                                                      std::optional<std::int32_t> fromSet,
                                                      std::optional<std::int32_t> toSet) {
    const std::int64_t known = knownChangeCount_;
    try {
        auto document = nlohmann::json::parse(AM_FileView::FileMap::open(file).text());
        if (const std::optional<std::string> mismatch = findProductMismatch(document, product))
            return failedImport(*mismatch);

        FavouritesImportResult result;
        AM_Sqlite::Transaction transaction(connection_);
        const nlohmann::json& sets = document[favouriteSetsKey];
        for (const std::int32_t set : chosenSets(fromSet, junkMark, tagDescription_.countMarks())) {
            const auto entries = sets.find(favouriteSetName(set));
            if (entries == sets.end())
                continue;
            const std::int32_t target = toSet.value_or(set);
            if (!isMark(target))
                throw std::runtime_error(fmt::format("there is no favourite set {}", target));
            result.setsFound.push_back(set);
            importFavouriteSet(*this, *entries, target, result);
        }
        transaction.commit();
        return result;
    } catch (const std::exception& error) {
        knownChangeCount_ = known;
        return failedImport(
            fmt::format("Error reading favourites file {} - {}", file.native(), error.what()));
    }
}

}  // namespace AM_Presets
