// "Favourites" with its sets, and "Junk".
#pragma once

#include "presets/folders/PresetFolderWithCountInName.h"

// Empty for a number that is no mark.
std::string favouriteSetIconName(std::int32_t mark);
// Null when the skin has none.
AM_Graphic* loadFavouriteSetIcon(std::int32_t mark, AM_ViewMan& viewMan);

// Takes presets, which get its mark, and favourites files of one set.
class PresetFavouriteFolder : public PresetFolderWithCountInName {
public:
    PresetFavouriteFolder(ModulePresetList& list, std::int32_t mark);

    std::string_view getTypeName() const override { return "Favourite"; }
    AM_Graphic* getIcon(bool) const override { return PresetFolder::getIcon(true); }
    std::optional<AM_Presets::TagID> getTagID() const override { return mark_; }
    PresetQuery getQuery() const override;

    bool canRemove() const override { return true; }
    std::string getRemoveText() const override;
    void remove() override;

    Paths performDrop(AM_DragDrop::Session& session) override;
    std::uint32_t getDragOperations(FolderDragMode mode) const override;
    void addToClipboard(AM_Clipboard::Clipboard& clipboard, FolderDragMode mode) override;
    bool providePromisedFile(AM_Clipboard::Type type, const Path& target) override;

private:
    AM_DragDrop::DropDescription describeDrop(AM_DragDrop::Session& session) override;

    const std::int32_t mark_;
};

// Takes and gives favourites files of all sets.
class PresetFavouriteParentFolder : public PresetFolder {
public:
    explicit PresetFavouriteParentFolder(ModulePresetList& list);

    std::string_view getTypeName() const override { return "Favourites"; }

    Paths performDrop(AM_DragDrop::Session& session) override;
    bool isDraggable(FolderDragMode mode) const override { return mode != FolderDragMode::plain; }
    std::uint32_t getDragOperations(FolderDragMode mode) const override;
    void addToClipboard(AM_Clipboard::Clipboard& clipboard, FolderDragMode mode) override;
    bool providePromisedFile(AM_Clipboard::Type type, const Path& target) override;

private:
    AM_DragDrop::DropDescription describeDrop(AM_DragDrop::Session& session) override;
};
