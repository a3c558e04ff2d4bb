// The search history and the saved searches: lists in memory that mirror a table each.
#pragma once

#include "presets/tags/SearchItem.h"

#include <memory>

class AM_Locale;
namespace AM_Menu {
class Menu;
}

namespace AM_Presets {

class Database;

// Main thread. Nothing throws; a failure is traced and leaves list and table as they were.
class SearchList {
public:
    using Item = std::shared_ptr<SearchItem>;  // the browser's folders hold them too

    virtual ~SearchList() = default;

    // In display order.
    const std::vector<Item>& items() const { return items_; }

    virtual std::string_view displayName() const = 0;
    // The labels of what can be done with the whole list.
    virtual std::vector<std::string> commands() const { return {}; }
    virtual void performCommand(std::string_view label) {}
    // One action for each command. Without a menu it only answers whether there are any.
    bool addMenuEntries(AM_Menu::Menu* menu);

    // These tell the database's delegates.
    void load();
    // Null when it couldn't be stored.
    Item addItem(std::string_view text, std::vector<TagID> tags, std::vector<GroupID> groups,
                 std::string_view name = {});
    bool insertItem(const Item& item);
    bool updateItem(const Item& item);
    bool changeItem(const Item& item, std::string_view text, std::vector<TagID> tags,
                    std::vector<GroupID> groups);
    bool deleteAll();
    // Deletes the other searches that equal this one; true when there were any. History only.
    virtual bool removeDuplicates(std::int64_t id) { return false; }

    // These leave the telling to the caller.
    bool deleteItem(std::int64_t id);
    // False also for a name that no file could have; with a locale, the user is told so.
    bool renameItem(AM_Locale* locale, const Item& item, std::string_view name);

    // Free in this process and in the others.
    std::int64_t lowestFreeID() const;

protected:
    SearchList(Database& database, std::string_view tableName, std::string_view orderClause)
        : database_(database), tableName_(tableName), orderClause_(orderClause) {}

    virtual bool isBefore(const SearchItem& a, const SearchItem& b) const = 0;
    // Makes room after an insertion.
    virtual void tidyUp(const SearchItem& newItem) {}

    Database& database_;

private:
    bool store(std::string_view statement, const SearchItem& item);
    void sortItems();

    std::string_view tableName_;
    std::string_view orderClause_;
    std::vector<Item> items_;
};

// The ten latest searches, newest first.
class SearchHistory : public SearchList {
public:
    static constexpr std::size_t maxItems = 10;

    explicit SearchHistory(Database& database)
        : SearchList(database, "main.searchHistory", "created DESC") {}

    std::string_view displayName() const override { return "Search History"; }
    std::vector<std::string> commands() const override;
    void performCommand(std::string_view label) override;
    bool removeDuplicates(std::int64_t id) override;

private:
    bool isBefore(const SearchItem& a, const SearchItem& b) const override {
        return a.created > b.created;
    }
    void tidyUp(const SearchItem& newItem) override;
};

// The searches that the user has named, and those that came with the library.
class SavedSearches : public SearchList {
public:
    explicit SavedSearches(Database& database)
        : SearchList(database, "main.savedSearches", "name COLLATE NOCASE") {}

    std::string_view displayName() const override { return "Saved Searches"; }

    // Adds those of the tag database that this library has never had.
    void installPredefinedSearches(const AM_Sqlite::Connection& tagDatabase);

private:
    bool isBefore(const SearchItem& a, const SearchItem& b) const override {
        return a.name < b.name;
    }
};

}  // namespace AM_Presets
