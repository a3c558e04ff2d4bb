// What the parts of a preset list share: their list, and the ways to the user, views and engine.
#pragma once

#include "presets/database/Database.h"
#include "presets/lists/ModulePresetList.h"

class AM_View_Interface;
class PresetFileFolder;
class PresetFolder;

class PresetListPart {
public:
    using Path = std::filesystem::path;
    using Paths = ModulePresetList::Paths;
    using Database = AM_Presets::Database;
    using DbPath = AM_Presets::DbPath;
    using MetaField = AM_Presets::MetaField;
    using PresetID = AM_Presets::PresetID;
    using TagID = AM_Presets::TagID;
    using Records = ModulePresetList::Records;
    enum class Access { read = 0, write = 1, any };  // to the database

    PresetListPart(const PresetListPart&) = delete;
    PresetListPart& operator=(const PresetListPart&) = delete;

protected:
    explicit PresetListPart(ModulePresetList& list)
        : list_(list), viewMan_(list.getViewMan()), prompts_(list.prompts()) {}
    ~PresetListPart() = default;

    // Null without one; it may be in any state.
    Database* database() const;
    AM_View_Interface& viewInterface() const;
    // The views hear of changes by messages from the root control; `data` is a `const char*`:
    //
    //   AM_Message_PresetChanged        module name; value 1 after a load
    //   AM_Message_PresetListRebound    module name; the shown folder's content has changed
    //   AM_Message_PresetListReady      module name; the tree or the display root has changed
    //   AM_Message_DatabaseReady, AM_Message_DatabaseRefresh     module name
    //   AM_Message_DatabaseBusy         module name; value: the database's state less 2
    //   AM_Message_TagInspectorToggled  module name
    //   AM_Message_FolderShown, AM_Message_EndSearch             type name
    //   AM_Message_SearchesChanged      short type name
    //   AM_Message_PresetName           the current preset's name; main list only
    //   AM_Message_SelectionChanged, AM_Message_ShowInBrowser    `data` is the list itself
    //   AM_Message_ContentInstalled     no data
    void post(uint32_t message, void* data, uint32_t value = 0) const;
    void post(uint32_t message, std::string text, uint32_t value = 0) const;
    // What the instance's state says of itself.
    std::string getCoreText(std::string_view parameter) const;
    void setCoreText(std::string_view parameter, std::string_view text) const;

    ModulePresetList& list_;
    AM_ViewMan& viewMan_;
    const PresetPrompts& prompts_;
};
