// What the parts of a preset list share: their list, and the ways to the user, views and engine.
#pragma once

#include "presets/database/Database.h"
#include "presets/lists/ModulePresetList.h"

class AM_Message;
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

    // Null if there is no database. Whoever uses it looks at its state first.
    Database* database() const;
    AM_View_Interface& viewInterface() const;
    // The views hear of changes by messages from the root control (PresetMessages.h).
    void post(AM_Message message) const;
    // What the instance's state says of itself.
    std::string getCoreText(std::string_view parameter) const;
    void setCoreText(std::string_view parameter, std::string_view text) const;

    ModulePresetList& list_;
    AM_ViewMan& viewMan_;
    const PresetPrompts& prompts_;
};
