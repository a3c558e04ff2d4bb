// Makes the record of a preset file, and writes, finds and deletes its rows.
#include "presets/database/PresetRecord.h"

#include "AM_STD/AM_TraceFormat.h"

#include <chrono>

namespace AM_Presets {

// Makes a record from what the file system tells of a file, and carries records into the tables
// presets and tagMap. The texts and tags must be added by a PresetReader before insertPreset
// writes the record under an id that the caller chooses. Later calls address the preset by this
// id, which findPresetRow gets from name, format and folder. No foreign key ties the two tables
// together, so the functions here have to keep them in step.
std::optional<PresetRecord> scanPresetFile(const std::filesystem::path& file,
                                           const DbPath& folder) {
    if (!isListedFileName(file))
        return std::nullopt;
    std::error_code error;
    // A failed file_size returns the largest number, not 0, so the error has to be tested as well.
    // A missing file ends here too, with the same trace.
    if (file_size(file, error) == 0 || error) {
        AM_STD::traceFormat("scanPresetFile: skipping preset file {} with byte size 0.", file);
        return std::nullopt;
    }
    PresetRecord record;
    record.format = presetFileKind(file);
    if (record.format == PresetFileKind::none) {
        AM_STD::traceFormat("skipping scanning file {}", file);
        return std::nullopt;
    }
    record.file = file;
    record.dbPath = folder;
    // file_clock may count from another epoch; to_sys shifts it to that of 1970. If the time can't
    // be had, the record is kept with last at 0.
    if (const auto written = last_write_time(file, error); !error)
        record.last = std::chrono::duration<double>(
                          std::chrono::file_clock::to_sys(written).time_since_epoch())
                          .count();
    return record;
}

PresetWriter::PresetWriter(const AM_Sqlite::Connection& connection)
    : insertRow_(connection,
                 "INSERT INTO main.presets (presetID, name, format, path, last, author, desc, use, "
                 "bank) VALUES(?, ?, ?, ?, ?, ?, ?, ?, ?);"),
      insertTag_(connection, "INSERT INTO main.tagMap(presetID, tagID) VALUES(?, ?);") {}

// The id must be free, as it is the primary key. The name is stored without its extension, so
// findPresetRow has to be given the stem too.
void PresetWriter::insertPreset(PresetID id, const PresetRecord& record) {
    insertRow_.run(id, record.file.stem().native(), record.format, record.dbPath.text(),
                   record.last, record.author, record.desc, record.use, record.bank);
    for (const TagID tag : record.tags)
        insertTag_.run(id, tag);
}

// If presets ends at 40 but a kept mark belongs to 45, the next id is 46. Counting on from 41
// would hand that mark to the fifth new preset.
PresetID nextPresetID(const AM_Sqlite::Connection& connection) {
    return 1 + std::max(queryInt64(connection, "SELECT MAX(presetID) FROM main.presets;"),
                        queryInt64(connection, "SELECT MAX(presetID) FROM main.tagMap;"));
}

std::optional<PresetID> findPresetRow(const AM_Sqlite::Connection& connection,
                                      std::string_view name, PresetFileKind format,
                                      const DbPath& folder) {
    return AM_Sqlite::Statement(
               connection,
               "SELECT presetID FROM main.presets WHERE name=? AND format=? AND path=?;")
        .with(name, format, folder.text())
        .nextInt64();
}

void insertTagRow(const AM_Sqlite::Connection& connection, PresetID preset, TagID tag) {
    // The SELECT yields no row for an unknown preset, so nothing is inserted and changedRows tells
    // of it.
    AM_Sqlite::Statement(connection,
                         "INSERT INTO main.tagMap(presetID, tagID) "
                         "SELECT presetID, ? FROM main.presets WHERE presetID=?;")
        .run(tag, preset);
    if (connection.changedRows() == 0)
        throw std::runtime_error(fmt::format("there is no preset with id={}", preset));
}

void deletePresetRows(const AM_Sqlite::Connection& connection, PresetID preset, bool keepMarks) {
    // With keepMarks the rows below firstDescriptionTag stay, under an id that has no preset any
    // more. Otherwise the bound 0 takes them as well, including junk, whose id is 0.
    AM_Sqlite::Statement(connection, "DELETE FROM main.tagMap WHERE presetID=? AND tagID>=?;")
        .run(preset, keepMarks ? firstDescriptionTag : 0);
    AM_Sqlite::Statement(connection, "DELETE FROM main.presets WHERE presetID=?;").run(preset);
}

void incrementChangeCounter(const AM_Sqlite::Connection& connection) {
    connection.execute("UPDATE main.globals SET dbcc = dbcc + 1;");
}

std::int64_t getChangeCounter(const AM_Sqlite::Connection& connection) {
    return queryInt64(connection, "SELECT dbcc FROM main.globals;");
}

}  // namespace AM_Presets
