// What the database's tests share: a library in the case's folder, and ways to look into it.
#pragma once

#include "support/PresetLibrary.h"
#include "support/TestFolder.h"
#include "support/TraceText.h"

#include <gmock/gmock.h>

class LibraryTest : public testing::Test {
protected:
    using Database = AM_Presets::Database;
    using Texts = std::vector<std::string>;

    AM_Presets::PresetID idOf(std::string_view file) const {
        return database->getPresetIDForPath(library.folder / file).value();
    }
    AM_Presets::TagID tag(std::string_view path) const {
        return database->tagDescription().resolveTagPath(path).at(0);
    }
    // Without its mark.
    std::uint32_t countTags(AM_Presets::PresetID preset) const {
        return database->queryCount(
            "SELECT COUNT(*) FROM main.tagMap WHERE tagID > 19999 AND "
            "presetID = " +
            std::to_string(preset));
    }
    Texts found(std::string_view text) const { return namesOf(search(*database, text)); }

    // "/User/Bass/Deep.qpf" for each preset, with "=3" behind it for a mark.
    static Texts rowsOf(const Database& database) {
        Texts rows;
        for (const auto& item : search(database, "", true))
            rows.push_back(item.folderDBPath.withForwardSlashes() + '/' + item.name +
                           item.extension +
                           (item.tagID < 0 ? "" : '=' + std::to_string(item.tagID)));
        std::ranges::sort(rows);
        return rows;
    }
    Texts rows() const { return rowsOf(*database); }

    void reopen(bool forceRescan = false) {
        database.reset();
        database = library.open(forceRescan);
    }
    void rescan(AM_Presets::ScanOptions options = {}) {
        ASSERT_TRUE(database->startRescan(options));
        library.tickUntilReady(*database);
    }
    void tamper(const std::string& statements) const {
        AM_Sqlite::openDatabase(library.databaseFile()).execute(statements);
    }
    // As if it was edited after the tag database was built.
    void editTags(std::string_view text) const {
        writeText(library.tagFile(), text);
        std::error_code ignored;
        last_write_time(std::filesystem::path(library.tagFile().string() + "db"),
                        last_write_time(library.tagFile()) - std::chrono::seconds(1), ignored);
    }

    PresetLibrary library{testFolder() / "library"};
    TraceText trace;
    std::unique_ptr<Database> database;
};

// Writes down what it is told.
struct NoticeLog : AM_Presets::DatabaseUpdatesDelegate {
    using Database = AM_Presets::Database;

    void onDatabaseStateChanged(Database* database, AM_Presets::DatabaseState state,
                                bool) override {
        text += "state" + std::to_string(static_cast<int>(state)) + ' ';
        if (onState)
            onState(*database);
    }
    void onPresetsChanged(Database*) override { text += "presets "; }
    void onFoldersChanged(Database*) override { text += "folders "; }
    void onFolderTreeChanged(Database*, bool) override { text += "tree "; }
    void onSearchesChanged(Database*) override { text += "searches "; }
    void onSearchItemChanged(Database*) override { text += "item "; }

    std::string take() { return std::exchange(text, {}); }

    std::string text;
    std::function<void(Database&)> onState;
};

// "Local User(Bass(Sub) Pads)"
inline std::string outline(const AM_Presets::FolderNode& node) {
    std::string text;
    for (const AM_Presets::FolderNode& child : node.children)
        text += (text.empty() ? "" : " ") + std::string(child.dbPath.last()) +
                (child.children.empty() ? "" : '(' + outline(child) + ')');
    return text;
}
