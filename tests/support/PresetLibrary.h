// A preset library in a folder, with the tags that ship, for tests and benchmarks of its users.
#pragma once

#include "AudioModulesFrame/formats/AM_PresetMeta.h"
#include "presets/database/Database.h"
#include "support/TestFiles.h"

#include <random>

// The defaults let a test name just the fields it cares about and leave the others empty.
struct PresetTexts {
    std::string bank = {}, author = {}, description = {}, usage = {};
    std::string categories = {}, features = {}, character = {};  // as a meta block lists them

    // The fields are passed by position and are all strings, so a swapped pair would still
    // compile. The order has to follow the struct that writePresetMeta() takes.
    std::string metaBlock() const {
        return writePresetMeta({bank, author, description, usage, categories, features, character});
    }
};

// Lays out a folder with Local, User and Scripts, fills it with presets through add(), and opens
// databases over it. It keeps no database itself: start() and open() hand each one to the caller,
// so several can be opened in turn on the same files.
class PresetLibrary {
public:
    using Database = AM_Presets::Database;
    using Path = std::filesystem::path;

    // The three files are copied under their own names from VANTOR_SCRIPTS, so the edition must be
    // one that has them there. Those names are built from edition_, which the initialiser list has
    // set by then.
    explicit PresetLibrary(Path where, std::string edition = "Vantor-1")
        : folder(std::move(where)), edition_(std::move(edition)) {
        create_directories(folder / "Local");
        create_directories(folder / "User");
        for (const Path& file : {tagFile(), mapFile(), searchesFile()})
            writeText(file, readText(VANTOR_SCRIPTS / file.filename()));
    }

    Path databaseFile() const { return folder / (edition_ + "_Presets.presetsdb"); }
    Path tagFile() const { return folder / "Scripts" / (edition_ + "_Presets.tags"); }
    Path mapFile() const { return folder / "Scripts" / (edition_ + ".nksmap"); }
    Path searchesFile() const {
        return folder / "Scripts" / (edition_ + "_PredefinedSearches.json");
    }

    // add("User/Bass/Deep.qpf", {.author = "Ann"})
    Path add(const Path& file, const PresetTexts& texts = {}, std::string_view body = {}) const {
        // The meta block comes first, then the lines with the edition and the module, then the
        // body. The returned path includes the folder.
        writeText(folder / file,
                  texts.metaBlock() + "#AM=" + edition_ + "\n#cm=main\n" + std::string(body));
        return folder / file;
    }

    // Initialised; a scan may be running.
    std::unique_ptr<Database> start(bool forceRescan = false, AM_Presets::ScanOptions options = {},
                                    const Path& file = {}) const {
        auto database = std::make_unique<Database>(file.empty() ? databaseFile() : file);
        // Root folders are added before initialize(), which may already start a scan.
        for (const char* root : {"Local", "User"})
            database->addRootFolder(AM_Presets::DbPath(root), folder / root);
        database->initialize(tagFile(), mapFile(), forceRescan, options);
        return database;
    }

    // Ready.
    std::unique_ptr<Database> open(bool forceRescan = false, const Path& file = {}) const {
        auto database = start(forceRescan, {}, file);
        tickUntilReady(*database);
        return database;
    }

    // Each round calls timerCallback() before it looks at the state, so there is at least one
    // tick. The loop also ends when the callback returns false, and the caller is not told which
    // of the two it was.
    static void tickUntil(Database& database, AM_Presets::DatabaseState state) {
        while (database.timerCallback() && database.state() != state)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    static void tickUntilReady(Database& database) {
        tickUntil(database, AM_Presets::DatabaseState::ready);
    }

    const Path folder;

private:
    std::string edition_;
};

// What the browser lists for a search text.
inline AM_Presets::Database::PresetRecords search(const AM_Presets::Database& database,
                                                  std::string_view text, bool showJunk = false) {
    AM_Presets::SearchItem item;
    item.assign(text, {}, {}, database.tagDescription());
    return database.queryPresetList(
        item.buildListQuery(database.tagDescription(), {}, {}, showJunk));
}

// Sorted, so that a test can compare names whatever order the query returned. Equal names are all
// kept.
inline std::vector<std::string> namesOf(const AM_Presets::Database::PresetRecords& records) {
    std::vector<std::string> names;
    for (const PresetListItem::Data& record : records)
        names.push_back(record.name);
    std::ranges::sort(names);
    return names;
}

// Makes up presets from a list of words and from a tag description.
class PresetDice {
public:
    // Keeps a reference to the tags, which must outlive the dice, but owns its words.
    PresetDice(const AM_Tags::Description& tags, std::vector<std::string> words)
        : tags_(tags), words_(std::move(words)) {}

    // count must not be 0, so word() needs a list that is not empty. The remainder of a standard
    // mt19937 is the same with each standard library, which a distribution does not promise.
    std::size_t below(std::size_t count) { return random_() % count; }
    const std::string& word() { return words_[below(words_.size())]; }

    std::string words(std::size_t count) {
        std::string text;
        for (std::size_t i = 0; i < count; ++i)
            text += (i > 0 ? " " : "") + word();
        return text;
    }

    // The chosen tags are appended to the list.
    PresetTexts texts(std::vector<AM_Tags::TagID>& chosen) {
        // Wraps one group in a list, so that tagList() can take it just like the child groups of
        // "Categories". That group has to exist, since its ID is read right below.
        const auto flat = [&](std::string_view name) {
            return std::vector{tags_.findGroupByName(name)};
        };
        const auto categories = tags_.getChildGroups(flat("Categories")[0]->tagGroupID);
        // Braces evaluate from left to right, which function arguments need not do, so the draws
        // come in a fixed order. below(3) gives 0 to 2 words. The tag lists share chosen, so no
        // tag is picked twice.
        return {words(below(3)),
                words(below(3)),
                words(below(14)),
                words(below(8)),
                tagList(categories, below(4), chosen),
                tagList(flat("Features"), below(6), chosen),
                tagList(flat("Character"), below(6), chosen)};
    }

private:
    std::string tagList(const std::vector<const AM_Tags::TagGroup*>& groups, std::size_t count,
                        std::vector<AM_Tags::TagID>& chosen) {
        std::string list;
        for (std::size_t i = 0; i < count; ++i) {
            const AM_Tags::TagGroup& group = *groups[below(groups.size())];
            const AM_Tags::Tag& tag = group.tags[below(group.tags.size())];
            // A repeated tag is dropped without another draw, so the list can be shorter than
            // count.
            if (std::ranges::count(chosen, tag.tagID))
                continue;
            chosen.push_back(tag.tagID);
            // A tag in a child group is written with its group, one in a top group alone: a tag
            // Sub in a child group Bass becomes "Bass:Sub".
            list +=
                (list.empty() ? "" : ", ") + (group.parentID ? group.name + ':' : "") + tag.name;
        }
        return list;
    }

    const AM_Tags::Description& tags_;
    std::vector<std::string> words_;
    // The fixed seed makes each new dice produce the same presets from the same tags, words and
    // calls.
    std::mt19937 random_{7};
};
