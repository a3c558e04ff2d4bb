// The presets that a list shows, and those that are selected among them.
#pragma once

#include "presets/lists/PresetListPart.h"
#include "presets/lists/PresetRows.h"

// A short list is there at once; a long one is made on a thread and comes on a later tick, with its
// messages again. Until then a refreshed folder has its old rows, and another folder none. So
// whoever does more with the rows than to draw them goes through whenListed or awaitRows.
class ShownPresets : public PresetListPart {
public:
    explicit ShownPresets(ModulePresetList& list) : PresetListPart(list) {}

    // Null also when its directory has gone.
    PresetFolder* getDisplayedFolder() const;
    const DbPath& getDisplayedFolderPath() const { return displayedFolderPath_; }
    void showFolder(PresetFolder& folder, bool notify = true);
    void refreshDisplayedFolder(bool notify);
    // The next refresh shows the folder of that path.
    void setDisplayedFolderPath(const DbPath& path) { displayedFolderPath_ = path; }
    void followMovedFolder(const DbPath& from, const DbPath& to);
    void followSearches();

    bool isListing() const { return rows_.isListing(); }
    // At once, or when the rows have come.
    void whenListed(std::function<void()> action);
    void awaitRows();
    void takeFinishedRows();
    void stopListing();

    const std::vector<PresetListItem>& getDisplayedItems() const { return rows_.items(); }
    // Pointers to the present items stay good for as long as this is kept.
    std::shared_ptr<const void> holdRows() const { return rows_.hold(); }
    struct Row {
        const PresetListItem* item = nullptr;
        std::int64_t index = -1;
    };
    const PresetListItem* findDisplayedItem(const Path& file) const;
    // That file, else the first of its name.
    Row findItemForPath(const Path& file) const;
    Row findCurrentPresetInList() const;
    // From where next and previous count; a namesake where only the current preset's name is known.
    Row findStartOfSteps() const;

    // The items are displayed ones. Those that notify send AM_Message_SelectionChanged; after many
    // changes send it once.
    std::vector<const PresetListItem*> getSelectedItems() const { return rows_.selection(); }
    Paths getSelection() const;
    std::size_t countSelected() const { return rows_.countSelected(); }
    bool isSelected(const PresetListItem& item) const { return rows_.isSelected(item); }
    void selectItem(const PresetListItem& item, bool notify);
    void deselectItem(const PresetListItem& item, bool notify);
    void selectAll();
    void selectFiles(const Paths& files);
    void selectCurrentPreset();
    void clearSelection(bool notify);
    void notifySelectionChanged();

private:
    void listFolder(PresetFolder& folder, bool notify);
    void fetchRows(PresetFolder& folder);
    void takeListedRows();
    void runListedActions();
    void notifyRowsChanged();
    void keepSelected(const DbPath& from, const DbPath& to);

    DbPath displayedFolderPath_ = DbPath::root();
    bool isInListFolder_ = false;
    PresetRows rows_;
    std::vector<std::function<void()>> listedActions_;
};
