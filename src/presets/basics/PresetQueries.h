// The statements that list and count presets by folder, tag and name.
#pragma once

#include "presets/basics/DbPath.h"
#include "presets/basics/Marks.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// List statements give the columns presetID, name, path, format and tagID, which is the preset's
// mark or NULL. Database::queryPresetList and queryCount run them; the presets table is "p".
namespace AM_Presets {

using FolderLimit = std::optional<DbPath>;  // that folder and all below it

// Without any condition SQLite needn't look at the rows.
inline constexpr std::string_view countAllPresetsQuery = "SELECT COUNT(*) FROM main.presets";

// The column holds the folder, or one below it.
std::string buildPathCondition(const DbPath& folder, std::string_view column);

std::string buildTaggedPresetsQuery(TagID tag, bool showJunk, const FolderLimit& folder);
std::string buildTaggedPresetsCountQuery(TagID tag, bool showJunk, const FolderLimit& folder);

// The extra condition is SQL and may be empty. User texts in it are parameters, or escaped.
std::string buildFolderPresetsQuery(std::string_view extraCondition, bool showJunk,
                                    const FolderLimit& folder);
std::string buildFolderPresetsCountQuery(std::string_view extraCondition, bool showJunk,
                                         const FolderLimit& folder);

std::string buildDuplicateNamesQuery(const FolderLimit& folder);
std::string buildDuplicateNamesCountQuery(const FolderLimit& folder);

// For Database::queryStrings: the texts that the column holds within the folder, each once.
std::string buildValuesQuery(std::string_view column, const DbPath& folder);

// What the statements above and those of searches are made of: conditions that must all hold.
class PresetSelection {
public:
    PresetSelection(bool showJunk, const FolderLimit& folder);

    // An empty condition is left out.
    PresetSelection& where(std::string_view condition);
    PresetSelection& withAnyTag(const std::vector<TagID>& tags);
    PresetSelection& withAllTags(const std::vector<TagID>& tags);
    PresetSelection& withoutTags(const std::vector<TagID>& tags);
    // Another preset has the same name, anywhere in the library.
    PresetSelection& withDuplicateName();

    std::string list() const;
    std::string countPresets() const;
    // As many as the list has rows: a preset with two marks counts twice.
    std::string countRows() const;

private:
    std::string conditions() const;

    std::vector<std::string> conditions_;
};

}  // namespace AM_Presets
