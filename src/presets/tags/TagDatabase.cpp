// Builds the tag database in memory from the definition, and stores it only when it is whole.
#include "presets/tags/TagDatabase.h"

#include "AM_Files/AM_FileView.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AudioModulesFrame/formats/AM_Parser.h"
#include "Platform/AM_Platform.h"
#include "presets/basics/Marks.h"

#include <algorithm>
#include <ctime>
#include <nlohmann/json.hpp>

namespace AM_Tags {

namespace {

constexpr const char* tagTables = R"(
    CREATE TABLE NKSPreDefinedModes(mode TEXT NOT NULL);
    CREATE TABLE NKSPreDefinedTypes(type TEXT NOT NULL, subtype TEXT NOT NULL);
    CREATE TABLE NKSFeatureApplicationModes(feature TEXT NOT NULL, mode TEXT NOT NULL);
    CREATE TABLE NKSCharacterModes(character TEXT NOT NULL, mode TEXT NOT NULL);
    CREATE TABLE NKSCategoryModes(category TEXT NOT NULL, subcategory TEXT NOT NULL,
        mode TEXT NOT NULL);
    CREATE TABLE NKSTypes(maptype INTEGER NOT NULL, category TEXT NOT NULL,
        subcategory TEXT NOT NULL, type TEXT NOT NULL, subtype TEXT NOT NULL);
    CREATE TABLE tagGroups(tagGroupID INTEGER PRIMARY KEY NOT NULL, name TEXT NOT NULL,
        mode INTEGER NOT NULL, parentID INTEGER, alt TEXT);
    CREATE TABLE tags(tagID INTEGER PRIMARY KEY NOT NULL, name TEXT NOT NULL,
        tagGroupID INTEGER NOT NULL, alt TEXT);
    CREATE TABLE tagGlobals(version INT NOT NULL, product TEXT NOT NULL, creation INT NOT NULL,
        displaysGroups INT NOT NULL, NKSKind INT NOT NULL, NKSVersion INT NOT NULL);)";

constexpr std::uint32_t fewestMarks = 2;
constexpr std::uint32_t mostMarks = 98;

// Writes the groups and tags of a definition as the parser finds them; throws at the first error.
class DatabaseCreationDelegate : public AM_Parser::Delegate {
public:
    explicit DatabaseCreationDelegate(const AM_Sqlite::Connection& connection)
        : connection_(connection) {}

    void setFavourites(std::uint32_t count) override {
        std::optional<GroupID> group = findTagGroup(favouritesGroupName, std::nullopt);
        if (!group)
            group = insertTagGroup(favouritesGroupName, GroupMode::favourites, {}, {});
        const auto marks = static_cast<std::int32_t>(std::clamp(count, fewestMarks, mostMarks));
        for (std::int32_t mark = 0; mark < marks; ++mark) {
            const std::string number = std::to_string(mark);
            insertTag(mark, AM_Presets::favouriteSetName(mark), *group,
                      mark == AM_Presets::junkMark ? std::nullopt : std::optional<Text>(number));
        }
    }

    void beginKey(Text key) override {
        if (findTagGroup(key, std::nullopt))
            fail("tag list has tag-category with same name: {}", key);
        const GroupMode mode = key == characterGroupName ? GroupMode::pairs : GroupMode::ordinary;
        currentCategory_ = currentGroup_ = insertTagGroup(key, mode, {}, {});
    }

    void setCategory(Text key, Text name, std::optional<Text> alternatives) override {
        if (findTagGroup(name, currentCategory_))
            fail("tag list has sub-category with same name {} of category{}", name, key);
        currentGroup_ = insertTagGroup(name, GroupMode::ordinary, currentCategory_, alternatives);
        if (groupsDisplayed_)
            insertTag(nextTagID_++, name, currentGroup_, alternatives);
    }

    void addValue(Text key, Text, Text name, std::optional<Text> alternatives,
                  AM_Parser::MetaEncoding) override {
        if (nextTagID_ < AM_Presets::firstDescriptionTag)
            fail("tag list begins with {}, whose tags would be taken for favourites", key);
        if (AM_Sqlite::Statement(connection_, "SELECT 1 FROM tags WHERE name=? AND tagGroupID=?;")
                .with(name, currentGroup_)
                .step())
            fail("tag already registered: {}", name);
        insertTag(nextTagID_++, name, currentGroup_, alternatives);
    }

    void setDisplaysGroups(bool displays) override {
        groupsDisplayed_ = displays;
        AM_Sqlite::Statement(connection_, "UPDATE tagGlobals SET displaysGroups=?;").run(displays);
    }

    bool end() override {
        if (nextGroupID_ == 0)
            fail("tag list holds no tag-category");
        return true;
    }
    bool eachTagOwnCategory() override { return false; }
    bool requiresHeader() override { return false; }

private:
    template <typename... Args>
    [[noreturn]] static void fail(fmt::format_string<Args...> pattern, Args&&... args) {
        throw std::runtime_error(fmt::format(pattern, std::forward<Args>(args)...));
    }

    std::optional<GroupID> findTagGroup(Text name, std::optional<GroupID> parent) const {
        return AM_Sqlite::Statement(
                   connection_, "SELECT tagGroupID FROM tagGroups WHERE name=? AND parentID IS ?;")
            .with(name, parent)
            .nextInt64();
    }

    GroupID insertTagGroup(Text name, GroupMode mode, std::optional<GroupID> parent,
                           std::optional<Text> alternatives) {
        AM_Sqlite::Statement(
            connection_,
            "INSERT INTO tagGroups(tagGroupID, name, mode, parentID, alt) VALUES(?,?,?,?,?);")
            .run(nextGroupID_, name, mode, parent, alternatives);
        nextTagID_ = nextGroupID_ * tagsPerGroup;
        return nextGroupID_++;
    }

    void insertTag(TagID id, Text name, GroupID group, std::optional<Text> alternatives) {
        AM_Sqlite::Statement(connection_,
                             "INSERT INTO tags(tagID, name, tagGroupID, alt) VALUES(?,?,?,?);")
            .run(id, name, group, alternatives);
    }

    const AM_Sqlite::Connection& connection_;
    GroupID currentCategory_ = 0;
    GroupID currentGroup_ = 0;  // the category, or its open sub-category
    GroupID nextGroupID_ = 0;
    TagID nextTagID_ = 0;
    bool groupsDisplayed_ = true;
};

bool isPresent(const std::filesystem::path& item) {
    std::error_code ignored;
    return exists(item, ignored);
}

void createPredefinedSearches(const AM_Sqlite::Connection& connection,
                              const std::filesystem::path& file) {
    if (!isPresent(file))
        return AM_STD::traceFormat("No file @ '{}' - Predefined Searches are not created.", file);
    AM_STD::traceFormat("Creating Predefined Searches from file '{}':", file);
    connection.execute(
        "CREATE TABLE predefinedSearches(id TEXT NOT NULL, name TEXT NOT NULL, "
        "search TEXT NOT NULL);");
    nlohmann::json document = nlohmann::json::parse(AM_FileView::FileMap::open(file).text());
    AM_Sqlite::Statement insert(connection,
                                "INSERT INTO predefinedSearches(id, name, search) VALUES(?,?,?);");
    int count = 0;
    for (const nlohmann::json& entry : document["predefinedSearches"]) {
        const std::string id = entry.at("id"), name = entry.at("name"), search = entry.at("search");
        AM_STD::traceFormat("  {}-id:'{}' name:'{}' search:'{}'", ++count, id, name, search);
        insert.run(id, name, search);
    }
}

std::filesystem::path predefinedSearchesBeside(const std::filesystem::path& nksMap) {
    return nksMap.parent_path() / (nksMap.stem().string() + "_PredefinedSearches.json");
}

AM_Sqlite::Connection createTagTables(const std::filesystem::path& definition,
                                      std::int64_t creation) {
    AM_Sqlite::Connection connection = AM_Sqlite::openDatabase(AM_Sqlite::inMemory);
    connection.execute(tagTables);
    AM_Sqlite::Statement(connection,
                         "INSERT INTO tagGlobals(version, product, creation, displaysGroups, "
                         "NKSKind, NKSVersion) VALUES(1,?,?,1,1,0);")
        .run(productOfLibraryFile(definition), creation);
    return connection;
}

TagDatabase buildWithoutDefinition(const std::filesystem::path& definition, std::int64_t creation) {
    const AM_Sqlite::Connection connection = createTagTables(definition, creation);
    DatabaseCreationDelegate(connection).setFavourites(fewestMarks);
    return {connection, TagDatabase::Origin::withoutDefinition};
}

TagDatabase buildTagDatabase(const std::filesystem::path& definition,
                             const std::filesystem::path& nksMap, std::int64_t creation) {
    if (!isPresent(nksMap) || !is_regular_file(definition) || is_empty(definition))
        return buildWithoutDefinition(definition, creation);

    const AM_Sqlite::Connection connection = createTagTables(definition, creation);
    DatabaseCreationDelegate delegate(connection);
    if (!AM_Parser::parseMeta(AM_FileView::FileMap::open(definition).text(), delegate))
        throw std::runtime_error("tag list ends a block that never began");
    readNksMap(nksMap, connection);
    createPredefinedSearches(connection, predefinedSearchesBeside(nksMap));
    return {connection, TagDatabase::Origin::built};
}

struct StoredTagDatabase {
    AM_Sqlite::Connection connection;
    std::int64_t creation;
};

std::optional<StoredTagDatabase> openStoredTagDatabase(const std::filesystem::path& file) {
    if (!isPresent(file))
        return std::nullopt;
    try {
        const AM_Sqlite::Connection connection = AM_Sqlite::openDatabase(file);
        checkIntegrity(connection);
        return {{connection, queryInt64(connection, "SELECT creation FROM tagGlobals;")}};
    } catch (const AM_Sqlite::sqlite_exception& error) {
        AM_STD::traceFormat("ERROR: tag database '{}' is damaged and is built anew - {}", file,
                            error.what());
        return std::nullopt;
    }
}

bool isOlderFile(const std::filesystem::path& file, const std::filesystem::path& other) {
    std::error_code ignored;  // a missing file is as old as can be
    return last_write_time(file, ignored) < last_write_time(other, ignored);
}

}  // namespace

std::string productOfLibraryFile(const std::filesystem::path& file) {
    constexpr std::size_t suffixLength = std::string_view("_Presets").size();
    const std::string stem = file.stem();
    return stem.size() < suffixLength ? stem : stem.substr(0, stem.size() - suffixLength);
}

TagDatabase createTagDatabase(const std::filesystem::path& definition,
                              const std::filesystem::path& nksMap) {
    const std::filesystem::path file = definition.string() + "db";
    const std::optional<StoredTagDatabase> stored = openStoredTagDatabase(file);
    const bool hasNewTags = isOlderFile(file, definition);
    if (stored && !(isPresent(nksMap) && (hasNewTags || isOlderFile(file, nksMap) ||
                                          isOlderFile(file, predefinedSearchesBeside(nksMap)))))
        return {stored->connection, TagDatabase::Origin::kept};

    // Two builds within a second must still differ, or the presets would keep the old tag IDs. With
    // the same tags they keep them, and need no scan.
    const std::int64_t creation =
        stored && !hasNewTags
            ? stored->creation
            : std::max<std::int64_t>(std::time(nullptr), stored ? stored->creation + 1 : 0);
    try {
        TagDatabase built = buildTagDatabase(definition, nksMap, creation);
        if (!AM_Platform::writeFileSafely(file, built.connection.serialize()))
            AM_STD::traceFormat("WARNING: could not write tag database '{}', keeping it in memory.",
                                file);
        return built;
    } catch (const std::exception& error) {
        AM_STD::traceFormat("ERROR: could not build the tag database from '{}' - {}", definition,
                            error.what());
    }
    return stored ? TagDatabase{stored->connection, TagDatabase::Origin::kept}
                  : buildWithoutDefinition(definition, creation);
}

}  // namespace AM_Tags
