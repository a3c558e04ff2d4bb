// Makes the preset lists of all editors, and keeps the databases that they share.
#pragma once

#include "AM_View/core/iPresetList.h"

#include <filesystem>
#include <map>
#include <memory>

class AM_ViewMan;
class ModulePresetList;
namespace AM_Presets {
class Database;
}

// One for the process, used within an AM_EditorScope.
class AM_PresetManager {
public:
    ~AM_PresetManager();

    // With its first tree.
    std::unique_ptr<ModulePresetList> createPresetList(AM_ViewMan& viewMan,
                                                       const PresetListRequest& request);
    // For a list whose database file has been replaced.
    void reopenDatabase(ModulePresetList& list);

private:
    void scanPresetFolders(ModulePresetList& list, const std::filesystem::path& scripts);
    std::shared_ptr<AM_Presets::Database> getOrCreateDatabase(ModulePresetList& list,
                                                              const std::filesystem::path& file,
                                                              const std::filesystem::path& scripts);

    std::map<std::filesystem::path, std::shared_ptr<AM_Presets::Database>> databases_;
};

AM_PresetManager& getPresetManager();

// "Osc" for "Osc 2", "Filter" for "Filter/LP", "Envelope" for "Amp Envelope".
std::string modulePresetFolderName(std::string_view moduleName);
