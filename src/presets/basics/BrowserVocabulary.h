// The texts and small tables that the database, the preset lists and the browser's views share.
#pragma once

#include "AudioModulesFrame/preferences/PreferenceDescriptor.h"

#include <cstdint>
#include <string_view>

namespace AM_Presets {

// What a preset is described by.
enum class MetaField : std::uint32_t {
    author = 1,
    description = 2,
    usage = 3,
    name = 4,
    path = 5,
    tag = 6,
    bank = 7,
};

// The folders of presets that lack a value. A file that holds such a text counts as lacking it.
inline constexpr std::string_view noAuthorName = "[no Author]";
inline constexpr std::string_view noBankName = "[no Bank]";
inline constexpr std::string_view noTagsName = "[no Tags]";

inline constexpr std::string_view localRootName = "Local";
inline constexpr std::string_view userRootName = "User";

inline constexpr std::string_view favouritesExtension = ".tolvane-fav";
inline constexpr std::string_view exportFolderName = "Presets";
inline constexpr std::string_view exportExtension = ".zip";

inline constexpr std::string_view fileFolderIcon = "BrowserIcon-FileFolder";
inline constexpr std::string_view tagsFolderIcon = "BrowserIcon-TagsFolder";
inline constexpr std::string_view saveSearchLabel = "Save Search";
inline constexpr std::string_view deleteSearchLabel = "Delete";

// The browser's yes-or-no preferences.
namespace Preferences {

constexpr PreferenceDescriptor browserSwitch(std::string_view key, bool isOnAtFirst) {
    return {"PresetBrowser", key, isOnAtFirst ? "YES" : "NO", noYesNames};
}
inline constexpr auto showJunk = browserSwitch("ShowJunk", false);
inline constexpr auto showEmptyFolders = browserSwitch("ShowEmptyFolders", false);
inline constexpr auto showTagInspector = browserSwitch("ShowTagInspector", true);
inline constexpr auto showPresetInspector = browserSwitch("ShowPresetInspector", true);
inline constexpr auto alwaysSaveIntoUserFolder =
    browserSwitch("Always Save Into User Folder", true);
inline constexpr auto generationalSave = browserSwitch("Generational Save", true);
inline constexpr auto scanOnStartup = browserSwitch("Scan On Startup", true);
inline constexpr auto profilePresetScan = browserSwitch("Profile Preset Scan", false);
inline constexpr auto slowPresetScan = browserSwitch("Slow Preset Scan", false);
inline constexpr auto consolidateLibrary = browserSwitch("Consolidate Library", false);
inline constexpr auto hideSearchHistoryFolder = browserSwitch("Hide Search History Folder", false);
inline constexpr auto hideSavedSearchesFolder = browserSwitch("Hide Saved Searches Folder", false);
inline constexpr auto hideBankFolder = browserSwitch("Hide Bank Folder", false);
inline constexpr auto hideFavouritesFolder = browserSwitch("Hide Favourites Folder", false);
inline constexpr auto hideJunkFolder = browserSwitch("Hide Junk Folder", false);
inline constexpr auto hideTagsFolder = browserSwitch("Hide Tags Folder", false);
inline constexpr auto hideAuthorFolder = browserSwitch("Hide Author Folder", false);
inline constexpr auto hideDuplicateNamesFolder = browserSwitch("Hide Duplicate Names Folder", true);

// How far the folder tree is open at first.
inline constexpr ValueName expansionLevelNames[] = {"none",     "top level only", "one down",
                                                    "two down", "three down",     "all levels"};
inline constexpr PreferenceDescriptor folderExpansionLevel{
    "PresetManager", "Folder Expansion Level", "top level only", expansionLevelNames};

}  // namespace Preferences

}  // namespace AM_Presets
