// The branches "Author" and "Bank": one folder for each value that presets hold.
#pragma once

#include "presets/basics/BrowserVocabulary.h"
#include "presets/folders/PresetFolderWithCountInName.h"

// What sets authors and banks apart.
struct PresetMetaBranch {
    AM_Presets::MetaField field;
    const char* typeName;  // also the name of the parent folder
    std::string_view column;
    std::string_view noValueName;
    const char* iconName;
    const PreferenceDescriptor* hiddenBy;
    const char* removeText;
    const char* dialogName;

    // Null for the other fields.
    static const PresetMetaBranch* find(AM_Presets::MetaField field);
    // With the value as its parameter.
    std::string condition() const { return "p." + std::string(column) + "=?"; }
};

// Presets that are dropped on it get a new value, for which it asks.
class PresetMetaParentFolder : public PresetFolder {
public:
    PresetMetaParentFolder(ModulePresetList& list, AM_Presets::MetaField field);

    std::string_view getTypeName() const override { return branch_.typeName; }
    bool hasContent() const override { return true; }
    void onDatabaseUpdated() override;
    Paths performDrop(AM_DragDrop::Session& session) override;

private:
    PresetMetaParentFolder(ModulePresetList& list, const PresetMetaBranch& branch);
    AM_DragDrop::DropDescription describeDrop(AM_DragDrop::Session& session) override;

    const PresetMetaBranch& branch_;
};

// The presets with one value, or with none.
class PresetMetaDataFolder : public PresetFolderWithCountInName {
public:
    PresetMetaDataFolder(ModulePresetList& list, const PresetMetaBranch& branch, std::string value);

    std::string_view getTypeName() const override { return branch_.typeName; }
    PresetQuery getQuery() const override;

    bool canRename() const override { return !value_.empty(); }
    bool rename(std::string_view newName) override;
    bool canRemove() const override { return !value_.empty(); }
    std::string getRemoveText() const override;
    void remove() override;
    Paths performDrop(AM_DragDrop::Session& session) override;

private:
    AM_DragDrop::DropDescription describeDrop(AM_DragDrop::Session& session) override;
    bool isOfSameBranch(const PresetFolder* other) const;

    const PresetMetaBranch& branch_;
    const std::string value_;
};
