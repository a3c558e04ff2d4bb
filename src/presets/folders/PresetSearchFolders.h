// "Search History" and "Saved Searches": one folder for each search.
#pragma once

#include "presets/database/SearchList.h"
#include "presets/folders/PresetFolderWithCountInName.h"

class PresetSearchFolder : public PresetFolder {
public:
    enum class Kind { saved = 0, history = 1 };

    PresetSearchFolder(ModulePresetList& list, Kind kind);

    Kind getKind() const { return kind_; }
    // Null once the database has closed.
    AM_Presets::SearchList* getSearchList() const;

    std::string_view getTypeName() const override { return "Search"; }
    // The number of its searches.
    std::uint32_t countPresets() override { return countSubFolders(false); }
    void onSearchesChanged() override;
    bool addFolderMenuItems(AM_Menu::Menu* menu) override;
    // The saved searches take a search of the history.
    Paths performDrop(AM_DragDrop::Session& session) override;

private:
    AM_DragDrop::DropDescription describeDrop(AM_DragDrop::Session& session) override;

    const Kind kind_;
};

// Its name is the search's ID.
class PresetSearchItemFolder : public PresetFolderWithCountInName {
public:
    using Search = AM_Presets::SearchList::Item;

    PresetSearchItemFolder(PresetSearchFolder& parent, Search search);

    const Search& getSearch() const { return search_; }
    void setSearch(Search search);
    bool isSaved() const { return owner_.getKind() == PresetSearchFolder::Kind::saved; }

    // The search's name, else what a user would type for it.
    std::string getLabel() const override { return label_; }
    std::string_view getTypeName() const override { return "Search"; }
    AM_Graphic* getIcon(bool isWanted) const override { return owner_.getIcon(isWanted); }
    PresetQuery getQuery() const override;
    bool hasContent() const override { return true; }

    bool canRename() const override { return isSaved(); }
    bool rename(std::string_view newName) override;
    bool addFolderMenuItems(AM_Menu::Menu* menu) override;
    void saveToSavedSearches();
    void deleteSearch();

private:
    PresetSearchFolder& owner_;
    Search search_;
    std::string label_;
    std::optional<AM_Presets::SearchItem> counted_;  // what the count is of
};
