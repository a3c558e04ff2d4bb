// One row of a preset list.
#pragma once

#include "presets/basics/DbPath.h"
#include "presets/basics/Marks.h"

#include <filesystem>
#include <string>
#include <vector>

class PresetListItem {
public:
    // From the database, or from a listing of the file system.
    struct Data {
        AM_Presets::PresetID id = 0;  // the position in the listing, where there is no database
        std::string name;
        std::string extension;  // with its dot
        std::string directory;  // as text: thousands of paths take long to copy
        AM_Presets::DbPath folderDBPath;
        std::int32_t tagID = AM_Presets::noMark;

        std::filesystem::path getPath() const { return directory + '/' + name + extension; }
    };

    explicit PresetListItem(Data data);

    const Data& data() const { return data_; }
    std::filesystem::path getPath() const { return data_.getPath(); }
    // Empty where the plain name is shown: "Pad (VST3)", but nothing for a native preset.
    const std::string& displayName() const { return displayName_; }
    // What views show.
    const std::string& key() const { return displayName_.empty() ? data_.name : displayName_; }

private:
    Data data_;
    std::string displayName_;
};

// Sorted by name as people expect it. Records of one ID, which differ in their marks, make one row.
std::vector<PresetListItem> makePresetListItems(std::vector<PresetListItem::Data> records);
