// What the index keeps of one preset file, and how that becomes rows.
#pragma once

#include "presets/basics/AM_Sqlite.h"
#include "presets/basics/DbPath.h"
#include "presets/basics/Marks.h"
#include "presets/basics/PresetFileKind.h"

namespace AM_Presets {

struct PresetRecord {
    PresetFileKind format = PresetFileKind::none;
    std::filesystem::path file;
    DbPath dbPath;  // of its folder
    // When the file was written, in seconds since 1970. Older versions store whole ones.
    double last = 0.0;
    // Empty until a PresetReader has read the file
    std::string author;
    std::string desc;
    std::string use;
    std::string bank;
    std::vector<TagID> tags;
};

// Nothing for a file that the index leaves out: a missing or empty one, the default preset, a
// companion file, or one of another kind.
std::optional<PresetRecord> scanPresetFile(const std::filesystem::path& file, const DbPath& folder);

// The rest throws what the connection throws.

// Keeps its statements prepared from one preset to the next.
class PresetWriter {
public:
    explicit PresetWriter(const AM_Sqlite::Connection& connection);

    void insertPreset(PresetID id, const PresetRecord& record);

private:
    AM_Sqlite::Statement insertRow_;
    AM_Sqlite::Statement insertTag_;
};

// Beyond all presets, and beyond the marks that a deleted one has left.
PresetID nextPresetID(const AM_Sqlite::Connection& connection);
// The name counts as written.
std::optional<PresetID> findPresetRow(const AM_Sqlite::Connection& connection,
                                      std::string_view name, PresetFileKind format,
                                      const DbPath& folder);
// Throws also for an unknown preset, whose tags the next new one would inherit.
void insertTagRow(const AM_Sqlite::Connection& connection, PresetID preset, TagID tag);
void deletePresetRows(const AM_Sqlite::Connection& connection, PresetID preset, bool keepMarks);

// Tells other processes that something has changed. Belongs within the change's transaction.
void incrementChangeCounter(const AM_Sqlite::Connection& connection);
std::int64_t getChangeCounter(const AM_Sqlite::Connection& connection);

}  // namespace AM_Presets
