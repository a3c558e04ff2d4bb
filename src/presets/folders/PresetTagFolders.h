// The folders of the tags, of the presets without any, and of those that share a name.
#pragma once

#include "presets/folders/PresetFolderWithCountInName.h"

// Dropped presets get its tag; with Ctrl, in place of the others of its group.
class PresetTagFolder : public PresetFolderWithCountInName {
public:
    PresetTagFolder(ModulePresetList& list, std::string name, AM_Presets::TagID tag);

    std::string_view getTypeName() const override { return "Tag"; }
    std::optional<AM_Presets::TagID> getTagID() const override { return tag_; }
    PresetQuery getQuery() const override;
    // Those that have content.
    std::vector<PresetFolder*> getVisibleChildren() const override;

    std::string getRemoveMarkText() const override;
    void removeMarkFromPresets(const Paths& presets) override;
    Paths performDrop(AM_DragDrop::Session& session) override;

private:
    AM_DragDrop::DropDescription describeDrop(AM_DragDrop::Session& session) override;
    AM_DragDrop::DropDescription describeTagging(const AM_DragDrop::Session& session,
                                                 std::size_t presets, std::size_t tagged) const;

    const AM_Presets::TagID tag_;
};

// Dropped presets lose all their tags.
class PresetUntaggedFolder : public PresetFolderWithCountInName {
public:
    explicit PresetUntaggedFolder(ModulePresetList& list);

    std::string_view getTypeName() const override { return "Untagged"; }
    PresetQuery getQuery() const override;
    Paths performDrop(AM_DragDrop::Session& session) override;

private:
    AM_DragDrop::DropDescription describeDrop(AM_DragDrop::Session& session) override;
};

class PresetDoubleNameFolder : public PresetFolderWithCountInName {
public:
    explicit PresetDoubleNameFolder(ModulePresetList& list);

    std::string_view getTypeName() const override { return "Double Names"; }
    PresetQuery getQuery() const override;
};
