// The database's two lists of searches as folders.
#include "presets/folders/PresetSearchFolders.h"

#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "presets/folders/PresetDrop.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetNotices.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

namespace {

PresetSearchItemFolder* draggedHistorySearch(AM_DragDrop::Session& session,
                                             ModulePresetList& list) {
    auto* search = dynamic_cast<PresetSearchItemFolder*>(
        PresetDrop(session, list, PresetDrop::Formats::any).onlyTreeFolder());
    return search && !search->isSaved() ? search : nullptr;
}

// A search that is being typed may for a while equal an older one, which stays in the history.
std::vector<AM_Presets::SearchList::Item> withoutRepeated(
    const std::vector<AM_Presets::SearchList::Item>& searches) {
    std::vector<AM_Presets::SearchList::Item> distinct;
    for (const auto& search : searches)
        if (std::ranges::none_of(distinct, [&](const auto& other) { return *other == *search; }))
            distinct.push_back(search);
    return distinct;
}

}  // namespace

PresetSearchFolder::PresetSearchFolder(ModulePresetList& list, Kind kind)
    : PresetFolder(list, kind == Kind::saved ? "Saved Searches" : "Search History",
                   kind == Kind::saved ? Look{"BrowserIcon-SavedSearch", false,
                                              &AM_Presets::Preferences::hideSavedSearchesFolder}
                                       : Look{"BrowserIcon-SearchFolder", false,
                                              &AM_Presets::Preferences::hideSearchHistoryFolder}),
      kind_(kind) {}

AM_Presets::SearchList* PresetSearchFolder::getSearchList() const {
    AM_Presets::Database* database = list_.library().getDatabase(LibraryDatabase::Access::any);
    if (!database)
        return nullptr;
    if (kind_ == Kind::saved)
        return &database->savedSearches();
    return &database->searchHistory();
}

void PresetSearchFolder::onSearchesChanged() {
    const AM_Presets::SearchList* list = getSearchList();
    if (!list)
        return;
    const auto searches = kind_ == Kind::saved ? list->items() : withoutRepeated(list->items());
    std::vector<std::string> names;
    for (const auto& search : searches)
        names.push_back(std::to_string(search->ID));
    setSubFolders(names, [&](std::size_t position) {
        return std::make_unique<PresetSearchItemFolder>(*this, searches[position]);
    });
    for (std::size_t position = 0; position < names.size(); ++position)
        static_cast<PresetSearchItemFolder&>(*getSubFolders()[position])
            .setSearch(searches[position]);
}

bool PresetSearchFolder::addFolderMenuItems(AM_Menu::Menu* menu) {
    AM_Presets::SearchList* searches = getSearchList();
    return searches && searches->addMenuEntries(menu);
}

AM_DragDrop::DropDescription PresetSearchFolder::describeDrop(AM_DragDrop::Session& session) {
    const PresetFolder* search =
        kind_ == Kind::saved ? draggedHistorySearch(session, list_) : nullptr;
    if (!search)
        return {};
    return offerDrop(session, 1, AM_Clipboard::Operation::assign,
                     list_.prompts().text("Save Search '{searchType}'"), "searchType",
                     search->getLabel());
}

PresetFolder::Paths PresetSearchFolder::performDrop(AM_DragDrop::Session& session) {
    if (PresetSearchItemFolder* search = draggedHistorySearch(session, list_);
        search && kind_ == Kind::saved)
        search->saveToSavedSearches();
    return {};
}

PresetSearchItemFolder::PresetSearchItemFolder(PresetSearchFolder& parent, Search search)
    : PresetFolderWithCountInName(parent.getPresetList(), std::to_string(search->ID), {}),
      owner_(parent),
      search_(std::move(search)) {}

void PresetSearchItemFolder::setSearch(Search search) {
    search_ = std::move(search);
    label_ = !search_->name.empty()
                 ? search_->name
                 : search_->composeUserInput(*list_.library().getTagDescription(),
                                             AM_Presets::SearchItem::InputForm::withTags);
    if (label_.empty())
        label_ = "all presets";
    if (std::exchange(counted_, *search_) != *search_)
        makeCountStale();
}

PresetQuery PresetSearchItemFolder::getQuery() const {
    const AM_Tags::Description* tags = list_.library().getTagDescription();
    if (!tags)
        return {};
    const AM_Presets::DbPath& top = list_.tree().getDisplayRootPath();
    return {search_->buildListQuery(*tags, {}, top, list_.isShowJunk()),
            search_->buildCountQuery(*tags, {}, top, list_.isShowJunk())};
}

bool PresetSearchItemFolder::rename(std::string_view newName) {
    AM_Presets::Database* database = canRename() ? list_.library().awaitWritingOrTell() : nullptr;
    if (!database || !database->savedSearches().renameItem(
                         &list_.getViewMan().prompts().getLocale(), search_, newName))
        return false;
    database->notifySearchesChanged();
    list_.notices().catchUp();
    return true;
}

bool PresetSearchItemFolder::addFolderMenuItems(AM_Menu::Menu* menu) {
    if (menu && isSaved())
        menu->addAction(AM_Presets::deleteSearchLabel, [this] { deleteSearch(); });
    else if (menu)
        menu->addAction(AM_Presets::saveSearchLabel, [this] { saveToSavedSearches(); });
    return true;
}

// It leaves the history only when it has been saved.
void PresetSearchItemFolder::saveToSavedSearches() {
    AM_Presets::Database* database = isSaved() ? nullptr : list_.library().awaitWritingOrTell();
    if (!database)
        return;
    const Search saved = std::make_shared<AM_Presets::SearchItem>(*search_);
    saved->ID = database->savedSearches().lowestFreeID();
    if (!database->savedSearches().insertItem(saved))
        return;
    database->searchHistory().deleteItem(search_->ID);
    if (PresetFolder* folder = list_.tree().findSearchFolder(*saved))
        list_.shown().showFolder(*folder);
}

void PresetSearchItemFolder::deleteSearch() {
    AM_Presets::Database* database = list_.library().awaitWritingOrTell();
    if (!database || !owner_.getSearchList()->deleteItem(search_->ID))
        return;
    database->notifySearchesChanged();
    list_.notices().catchUp();
    if (owner_.firstSubFolder())
        list_.shown().showFolder(owner_);
}
