// Stores searches as rows, and keeps the history short.
#include "presets/database/SearchList.h"

#include "AM_Files/AM_String.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/dialogs/AM_MessageBox.h"
#include "presets/database/Attempt.h"
#include "presets/database/Database.h"
#include "presets/tags/SplitTrimmed.h"

#include <ctime>
#include <fmt/ranges.h>
#include <set>

namespace AM_Presets {

namespace {

// Mirrors a table of searches in a list of shared items. Insertions and deletions go to the table
// first and reach the list when the database has accepted them. Rows are written and read by
// position in one fixed column order, so the code that binds values and the code that reads them
// must change together. The two derived lists add their own order and upkeep: the history trims
// itself after an insertion, and the saved searches take in predefined ones from a tag database.
constexpr std::string_view searchColumns =
    "ID, created, name, searchString, searchPath, tagsIncluded, tagsExcluded, allInGroup, "
    "userInput";
constexpr std::string_view clearCommand = "Clear";

std::optional<std::string> nullIfEmpty(std::string text) {
    return text.empty() ? std::nullopt : std::optional(std::move(text));
}

// The IDs 3 and 17 become "3,17". An empty list becomes a null column rather than an empty text.
std::optional<std::string> writeIDList(const std::vector<std::int64_t>& ids) {
    return nullIfEmpty(fmt::format("{}", fmt::join(ids, ",")));
}

// Empty, after a trace line, when a part is no number.
std::vector<std::int64_t> readIDList(std::string_view text) {
    return attempt([&] {
        // Local to the lambda, so a throw also discards the parts already read: "3,x,5" gives an
        // empty list, not one that holds 3.
        std::vector<std::int64_t> ids;
        for (const std::string& part : splitTrimmed(text, ","))
            ids.push_back(std::stoll(part));
        return ids;
    });
}

// The indexes follow the order of searchColumns, and the initialisers must follow the order in
// which SearchItem declares its fields.
SearchItem readSearchRow(const AM_Sqlite::Statement& row) {
    return {.ID = row.columnInt64(0),
            .created = row.columnInt64(1),
            .name = row.columnText(2),
            .searchString = row.columnText(3),
            .searchPath = row.columnText(4),
            .tagsIncluded = readIDList(row.columnText(5)),
            .tagsExcluded = readIDList(row.columnText(6)),
            .allInGroup = readIDList(row.columnText(7)),
            .userInput = row.columnText(8)};
}

}  // namespace

bool SearchList::addMenuEntries(AM_Menu::Menu* menu) {
    if (menu)
        for (const std::string& label : commands())
            menu->addAction(label, [this, label] { performCommand(label); });
    return !commands().empty();
}

void SearchList::load() {
    attempt([&] {
        // Rows are gathered apart and swapped in at the end, so a failure halfway leaves the old
        // list whole. A successful load makes new objects: an Item that someone held before is
        // then no longer the one in the list.
        std::vector<Item> loaded;
        AM_Sqlite::Statement rows(
            database_.connection_,
            fmt::format("SELECT {} FROM {} ORDER BY {};", searchColumns, tableName_, orderClause_));
        while (rows.step())
            loaded.push_back(std::make_shared<SearchItem>(readSearchRow(rows)));
        items_ = std::move(loaded);
    });
    database_.notifySearchesChanged();
}

// Joins the IDs of the list with those of the table, which may hold rows that another process
// added since the last load. With 0, 1 and 3 in use the loop stops at 2; with none in use the
// answer is 0.
std::int64_t SearchList::lowestFreeID() const {
    std::set<std::int64_t> used;
    for (const Item& item : items_)
        used.insert(item->ID);
    for (const std::string& id :
         database_.queryStrings(fmt::format("SELECT ID FROM {};", tableName_)))
        used.insert(std::stoll(id));
    std::int64_t id = 0;
    while (used.contains(id))
        ++id;
    return id;
}

SearchList::Item SearchList::addItem(std::string_view text, std::vector<TagID> tags,
                                     std::vector<GroupID> groups, std::string_view name) {
    const Item item = std::make_shared<SearchItem>();
    item->ID = lowestFreeID();
    item->created = std::time(nullptr);
    item->name = name;
    item->assign(text, std::move(tags), std::move(groups), database_.tagDescription());
    return insertItem(item) ? item : nullptr;
}

// The statement takes the columns as its numbered parameters.
bool SearchList::store(std::string_view statement, const SearchItem& item) {
    // The statement has three gaps: table, columns and parameters. Numbering the parameters lets
    // an update use ?1 twice, once among the new values and once in its WHERE. The values must be
    // bound in the order of searchColumns.
    return database_.change([&] {
        AM_Sqlite::Statement(database_.connection_,
                             fmt::format(fmt::runtime(statement), tableName_, searchColumns,
                                         "(?1,?2,?3,?4,?5,?6,?7,?8,?9)"))
            .run(item.ID, item.created, nullIfEmpty(item.name), nullIfEmpty(item.searchString),
                 nullIfEmpty(item.searchPath), writeIDList(item.tagsIncluded),
                 writeIDList(item.tagsExcluded), writeIDList(item.allInGroup), item.userInput);
    });
}

bool SearchList::insertItem(const Item& item) {
    if (!store("INSERT INTO {}({}) VALUES{};", *item)) {
        AM_STD::traceFormat("Failed to add search item with ID:{}", item->ID);
        return false;
    }
    items_.insert(items_.begin(), item);  // before those of the same second
    sortItems();
    // Runs after the sort, because the history counts from the newest item down, and before the
    // notification, so that delegates meet the trimmed list. Deletions made here send no
    // notification of their own.
    tidyUp(*item);
    database_.notifySearchesChanged();
    return true;
}

bool SearchList::updateItem(const Item& item) {
    const bool isStored = store("UPDATE {} SET ({}) = {} WHERE ID = ?1;", *item);
    sortItems();
    database_.notify(&DatabaseUpdatesDelegate::onSearchItemChanged);
    return isStored;
}

bool SearchList::changeItem(const Item& item, std::string_view text, std::vector<TagID> tags,
                            std::vector<GroupID> groups) {
    item->assign(text, std::move(tags), std::move(groups), database_.tagDescription());
    return updateItem(item);
}

bool SearchList::renameItem(AM_Locale* locale, const Item& item, std::string_view name) {
    if (!AM_STD::isValidFileName(name)) {
        if (locale)
            AM_Dialog::messageBox(locale, "Renaming folder failed!",
                                  locale->getString("The name '{searchName}' can't be used.",
                                                    {{"searchName", name}}));
        return false;
    }
    // A null item gives false without touching the database. The name in memory changes only once
    // the row has been written.
    const bool isRenamed = item && database_.change([&] {
        AM_Sqlite::Statement(database_.connection_,
                             fmt::format("UPDATE {} SET name = ? WHERE ID = ?;", tableName_))
            .run(name, item->ID);
    });
    if (isRenamed) {
        item->name = name;
        sortItems();
    }
    return isRenamed;
}

bool SearchList::deleteItem(std::int64_t id) {
    const auto hasID = [id](const Item& item) { return item->ID == id; };
    // An ID that isn't in this list never reaches the database, even if the table has such a row.
    // The erasure invalidates iterators into items(), so a caller that loops must do so over a
    // copy.
    const bool isDeleted = std::ranges::any_of(items_, hasID) && database_.change([&] {
        database_.connection_.execute(fmt::format("DELETE FROM {} WHERE ID={};", tableName_, id));
    });
    if (isDeleted)
        std::erase_if(items_, hasID);
    return isDeleted;
}

bool SearchList::deleteAll() {
    if (!database_.change(
            [&] { database_.connection_.execute(fmt::format("DELETE FROM {};", tableName_)); }))
        return false;
    items_.clear();
    database_.notifySearchesChanged();
    return true;
}

// The sort must be stable: insertItem() puts a new item in front and relies on its staying ahead
// of those that compare as equal.
void SearchList::sortItems() {
    std::ranges::stable_sort(items_,
                             [this](const Item& a, const Item& b) { return isBefore(*a, *b); });
}

std::vector<std::string> SearchHistory::commands() const {
    return {std::string(clearCommand)};
}

void SearchHistory::performCommand(std::string_view label) {
    // The label is also the command's identity, so commands() and this comparison must share one
    // constant.
    if (label == clearCommand)
        deleteAll();
}

void SearchHistory::tidyUp(const SearchItem& newItem) {
    // The new item counts as the first one kept. With ten other non-empty searches the last of
    // them raises the count to 11, which exceeds maxItems, and is deleted. Empty searches are
    // deleted without being counted. The loop runs over a copy because deleteItem() changes the
    // list.
    std::size_t kept = 1;
    for (const Item& item : std::vector(items()))
        if (item->ID != newItem.ID && (item->isEmpty() || ++kept > maxItems))
            deleteItem(item->ID);
}

bool SearchHistory::removeDuplicates(std::int64_t id) {
    const std::vector<Item> all = items();
    const auto kept = std::ranges::find(all, id, &SearchItem::ID);
    // An unknown ID or an empty search has no duplicates to look for. The iterator points into the
    // copy, so it survives the deletions below.
    if (kept == all.end() || (*kept)->isEmpty())
        return false;
    bool hasDeleted = false;
    for (const Item& item : all)
        if (item->ID != id && *item == **kept)
            hasDeleted |= deleteItem(item->ID);
    if (hasDeleted)
        database_.notifySearchesChanged();
    return hasDeleted;
}

void SavedSearches::installPredefinedSearches(const AM_Sqlite::Connection& tagDatabase) {
    // The ID stays in installedSearches when the user deletes the search itself, so a deleted
    // search doesn't come back. The first query, outside the transaction, spares opening one for a
    // search that is already there.
    const auto isInstalled = [&](const std::string& id) {
        return database_.queryCountBound("SELECT COUNT(*) FROM main.installedSearches WHERE id=?;",
                                         {id}) != 0;
    };
    attempt([&] {
        if (!tableExists(tagDatabase, "predefinedSearches"))
            return;
        AM_Sqlite::Statement rows(tagDatabase, "SELECT id, name, search FROM predefinedSearches;");
        while (rows.step()) {
            const std::string id = rows.columnText(0);
            if (isInstalled(id))
                continue;
            // Asked again within the transaction: another process may be doing the same.
            database_.changeTogether([&] {
                if (isInstalled(id))
                    return false;
                const std::string name = rows.columnText(1), search = rows.columnText(2);
                AM_STD::traceFormat("Creating Saved Search: '{}'-'{}'-'{}'", id, name, search);
                AM_Sqlite::Statement(database_.connection_,
                                     "INSERT INTO main.installedSearches(id) VALUES(?);")
                    .run(id);
                // The search is added in the same transaction that records its ID, and the result
                // tells whether it could be stored.
                return addItem(search, {}, {}, name) != nullptr;
            });
        }
    });
}

}  // namespace AM_Presets
