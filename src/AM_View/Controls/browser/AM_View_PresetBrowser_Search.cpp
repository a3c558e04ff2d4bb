// Turns the search field and the tag filter into an entry of the search history, and shows that.
//
// A search stores no scope: like tags, authors and banks it lists what lies below the display root.
#include "AM_View/Controls/browser/AM_View_PresetBrowser.h"
#include "AM_View/Controls/browser/AM_View_PresetManager.h"
#include "AM_View/Controls/browser/AM_View_PresetSelector.h"
#include "AM_View/Controls/browser/BrowserSupport.h"
#include "AM_View/Controls/captions/AM_View_TextInput.h"
#include "AM_View/Controls/common/AM_PeerMessages.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "Platform/AM_Input.h"
#include "presets/basics/PresetMessages.h"
#include "presets/folders/PresetSearchFolders.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetNotices.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

namespace {

AM_Presets::Database* findSearchableDatabase(const ModulePresetList* list) {
    return list ? list->library().getDatabase(LibraryDatabase::Access::read) : nullptr;
}

// The history stores each search, and another program may be writing.
AM_Presets::Database* awaitSearchableDatabase(const ModulePresetList* list) {
    if (list)
        list->library().awaitSearching();
    return findSearchableDatabase(list);
}

// Without the branch of a saved search, which can't be typed.
std::string spellSearch(AM_Presets::SearchItem search, const AM_Tags::Description& tags,
                        bool withTags) {
    using Form = AM_Presets::SearchItem::InputForm;
    search.searchPath.clear();
    return search.composeUserInput(tags, withTags ? Form::withTags : Form::wordsOnly);
}

}  // namespace

void AM_View_PresetBrowser::followSearch(AM_Message message) {
    const auto isAboutMainList = [this](const auto& notice) {
        return getList() && notice.listName == getList()->getTypeName();
    };
    if (message.is<AM_Message_DirectoryView>()) {
        setSearchMode(false);
    } else if (message.is<AM_Message_SearchView, AM_Message_ContinueSearch>()) {
        if (!currentSearch_)
            startSearch({}, {});
        startsNewSearch_ &= message.is<AM_Message_SearchView>();
        setSearchMode(true);
    } else if (const auto* searches = message.as<AM_Message_SearchesChanged>()) {
        if (currentSearch_ && isAboutMainList(*searches) && !findSearchFolder())
            endSearch();
    } else if (const auto* end = message.as<AM_Message_EndSearch>()) {
        if (isAboutMainList(*end))
            endSearch();
    } else if (const auto* folder = message.as<AM_Message_FolderShown>()) {
        if (isAboutMainList(*folder) && !isStartingSearch_) {
            endSearch();
            adoptShownSearch();
        }
    }
}

PresetSearchItemFolder* AM_View_PresetBrowser::findSearchFolder() const {
    // Catching up, the list may end the search.
    const auto search = currentSearch_;
    return search && getList() ? getList()->tree().findSearchFolder(*search) : nullptr;
}

void AM_View_PresetBrowser::startSearch(const std::string& text, const TagSelection& selection) {
    AM_Presets::Database* database = awaitSearchableDatabase(getList());
    if (!database)
        return;
    if (!currentSearch_)
        folderBeforeSearch_ = getList()->shown().getDisplayedFolderPath();
    isStartingSearch_ = true;
    startsNewSearch_ = false;
    currentSearch_ = database->searchHistory().addItem(text, selection.tags, selection.categories);
    if (PresetSearchItemFolder* folder = findSearchFolder())
        getList()->shown().showFolder(*folder);
    isStartingSearch_ = false;
}

// The search that is being composed changes in place; any other edit starts one.
void AM_View_PresetBrowser::editSearch(const std::string& text, const TagSelection& selection) {
    AM_Presets::Database* database = awaitSearchableDatabase(getList());
    const PresetSearchItemFolder* folder = startsNewSearch_ ? nullptr : findSearchFolder();
    if (!folder || folder->isSaved() || !database)
        return startSearch(text, selection);
    currentSearch_ = folder->getSearch();
    database->searchHistory().changeItem(currentSearch_, text, selection.tags,
                                         selection.categories);
    ModulePresetList& list = *getList();
    list.notices().catchUp();
    list.shown().refreshDisplayedFolder(true);
    // An earlier form of the search may have left it out.
    list.shown().whenListed([&list] {
        if (const PresetListItem* current = list.shown().findCurrentPresetInList().item;
            current && list.shown().countSelected() == 0)
            list.shown().selectItem(*current, true);
    });
}

void AM_View_PresetBrowser::tagSelectionChanged(const TagSelection& selection) {
    const AM_Presets::Database* database = findSearchableDatabase(getList());
    editSearch(currentSearch_ && database
                   ? spellSearch(*currentSearch_, database->tagDescription(), false)
                   : "",
               TagSelection(selection));
}

// Beside the tree the field spells the tags out, so there its text says everything.
void AM_View_PresetBrowser::searchFor(const std::string& text) {
    const AM_View_TagFilter* filter = isSearchMode_ ? children_.tagFilter.get() : nullptr;
    editSearch(std::string(text), filter ? filter->getSelection() : TagSelection());
    syncSearchText();
    syncTagFilter();
    searchedText_ = text;
}

// The field has been left, mostly by a press. That was meant for the rows as they were.
void AM_View_PresetBrowser::textInputChanged(AM_ViewControl& sender, const std::string& text,
                                             bool cancelled) {
    if (cancelled || &sender != children_.searchField.get())
        return;
    if (text == searchedText_)
        return syncSearchText();
    searchFor(text);
    if (children_.selector)
        children_.selector->ignorePress();
    if (children_.tree)
        children_.tree->ignorePress();
}

void AM_View_PresetBrowser::textInputKey(AM_ViewControl&, const std::string& text, char32_t key) {
    if (key == AM_Key::escape) {
        viewMan().textInput().cancelTextInput();
        return leaveSearch();
    }
    if (key == AM_Key::enter || text != searchedText_)
        searchFor(text);
    if (key == AM_Key::down && children_.selector) {
        viewMan().textInput().cancelTextInput();
        children_.selector->enterList();
    }
}

void AM_View_PresetBrowser::leaveSearch() {
    ModulePresetList* list = currentSearch_ ? getList() : nullptr;
    if (PresetFolder* folder = list ? list->tree().findFolder(folderBeforeSearch_) : nullptr)
        list->shown().showFolder(*folder);
}

void AM_View_PresetBrowser::endSearch() {
    if (isStartingSearch_)
        return;
    // A picked search may be a saved one, whose ID means nothing to the history.
    const auto ended = std::exchange(currentSearch_, nullptr);
    AM_Presets::Database* database = findSearchableDatabase(getList());
    // The tree shows repeated ones once, so they may stay while another program writes.
    if (database && std::ranges::count(database->searchHistory().items(), ended) > 0 &&
        !database->isHeldByAnother())
        database->searchHistory().removeDuplicates(ended->ID);
    if (children_.tagFilter)
        children_.tagFilter->setSelection({});
    searchedText_.clear();
    if (children_.searchField)
        children_.searchField->setText({});
}

void AM_View_PresetBrowser::adoptShownSearch() {
    const auto* folder =
        dynamic_cast<PresetSearchItemFolder*>(getList()->shown().getDisplayedFolder());
    if (!folder)
        return;
    currentSearch_ = folder->getSearch();
    startsNewSearch_ = true;
    syncSearchText();
    syncTagFilter();

    const AM_Tags::Description* tags = getList()->library().getTagDescription();
    const AM_Tags::TagGroup* group = nullptr;
    if (tags && !currentSearch_->allInGroup.empty())
        group = tags->findGroupByID(currentSearch_->allInGroup.front());
    else if (tags && !currentSearch_->tagsIncluded.empty())
        group = tags->findGroupOfTag(currentSearch_->tagsIncluded.front());
    if (group && group->parentID)
        openTagCategory(*this, group->tagGroupID);
}

void AM_View_PresetBrowser::syncSearchText() {
    const AM_Tags::Description* tags =
        getList() ? getList()->library().getTagDescription() : nullptr;
    if (!children_.searchField || !currentSearch_ || !tags)
        return;
    searchedText_ = spellSearch(*currentSearch_, *tags, !isSearchMode_);
    children_.searchField->setText(searchedText_);
}

void AM_View_PresetBrowser::syncTagFilter() {
    if (children_.tagFilter && currentSearch_)
        children_.tagFilter->setSelection({currentSearch_->tagsIncluded, currentSearch_->allInGroup,
                                           children_.tagFilter->getSelection().openCategory});
}
