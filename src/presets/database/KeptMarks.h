// How marks outlive the rows of their presets, and how those of older versions are taken over.
#pragma once

#include "presets/basics/AM_Sqlite.h"
#include "presets/basics/Marks.h"

// All of these belong within a transaction, and throw what the connection throws.
namespace AM_Presets {

// Makes the mark the preset's only one; noMark clears it.
void writeMark(const AM_Sqlite::Connection& connection, PresetID preset, std::int32_t mark);

// Adds all marks to the table favDump, by folder, name and format of their presets.
void dumpFavourites(const AM_Sqlite::Connection& connection);

// Notes where the presets are, before a scan renews their rows.
void notePlaces(const AM_Sqlite::Connection& connection);

// Leads the dumped marks to presets that other programs have moved or renamed since notePlaces.
// That is so where just one has gone and just one has come with the same name or in the same
// folder, both with the same texts and written in the same second. The marks of others that have
// gone are noted like those of deleted presets.
void followMovedPresets(const AM_Sqlite::Connection& connection);

// Hands the dumped marks back. Those whose preset is missing stay in the dump, as do those beyond
// the count of marks: the disk may come back, or the tag definition be mended.
void restoreFavourites(const AM_Sqlite::Connection& connection, std::int32_t markCount);

// Forgets the dumped marks whose preset is missing although its folder is there: it was deleted,
// and the next one of that name is another. The folder cache must be true.
void forgetMarksOfDeletedPresets(const AM_Sqlite::Connection& connection);

// Notes the marks of presets that are about to be deleted: they may come back from the trash. The
// condition is one on the table presets.
void noteDeletedMark(const AM_Sqlite::Connection& connection, PresetID preset);
void noteDeletedMarks(const AM_Sqlite::Connection& connection, std::string_view condition);

// Hands them back to this preset, or to all, that lie where they were, with the same texts and
// written in the same second. Where another preset lies by now, the mark is forgotten.
void restoreDeletedMark(const AM_Sqlite::Connection& connection, PresetID preset);
void restoreDeletedMarks(const AM_Sqlite::Connection& connection);

// Takes from the dump the mark that would go to this preset.
void dropDumpedMark(const AM_Sqlite::Connection& connection, PresetID preset);

// Marks what an old list names: lines such as "\Bass\", each followed by the names of files.
void restoreOldFavourites(const AM_Sqlite::Connection& connection,
                          const std::filesystem::path& file, std::int32_t mark, bool verbose);

}  // namespace AM_Presets
