#include "presets/database/DamagedDatabase.h"

#include "AM_Files/AM_String.h"
#include "Platform/AM_FileLock.h"
#include "Platform/AM_Platform.h"
#include "presets/basics/AM_Sqlite.h"
#include "presets/basics/Marks.h"
#include "presets/database/Attempt.h"
#include "presets/database/Schema.h"

#include <algorithm>
#include <fmt/format.h>

namespace AM_Presets {

namespace {

constexpr std::string_view insertMark = "INSERT INTO main.favDump VALUES(?, ?, ?, ?);";

struct RescuedTable {
    std::string_view rows;
    std::string_view key;  // in whose order the rows lie
    std::string_view insert;
};
constexpr RescuedTable rescuedTables[] = {
    {"SELECT path, name, format, tagID FROM main.favDump", "rowid", insertMark},
    {"SELECT name, path, format, sound, tagID FROM main.deletedMarks", "name",
     "INSERT OR IGNORE INTO main.deletedMarks VALUES(?, ?, ?, ?, ?);"},
    {"SELECT * FROM main.moves", "ID", "INSERT OR IGNORE INTO main.moves VALUES(?, ?, ?);"},
    {"SELECT id FROM main.installedSearches", "rowid",
     "INSERT INTO main.installedSearches VALUES(?);"},
    {"SELECT * FROM main.searchHistory", "ID",
     "INSERT OR IGNORE INTO main.searchHistory VALUES(?, ?, ?, ?, ?, ?, ?, ?, ?);"},
    {"SELECT * FROM main.savedSearches", "ID",
     "INSERT OR IGNORE INTO main.savedSearches VALUES(?, ?, ?, ?, ?, ?, ?, ?, ?);"},
};

bool isSound(const std::filesystem::path& file) {
    try {
        checkIntegrity(AM_Sqlite::openDatabase(file));
        return true;
    } catch (const AM_Sqlite::sqlite_exception& error) {
        if (!AM_Sqlite::isDamage(error))
            throw;
        return false;
    }
}

std::vector<std::string> readRow(const AM_Sqlite::Statement& row, std::ptrdiff_t numColumns) {
    std::vector<std::string> values;
    for (int column = 0; column < numColumns; ++column)
        values.push_back(row.columnText(column));
    return values;
}

// All up to the first that can't be read. Columns of numbers turn the texts into numbers again.
void rescueRows(AM_Sqlite::Statement& rows, const AM_Sqlite::Connection& target,
                std::string_view insert) {
    attempt([&] {
        while (rows.step()) {
            AM_Sqlite::Statement copy(target, insert);
            copy.bindAll(readRow(rows, std::ranges::count(insert, '?')));
            copy.step();
        }
    });
}

// A damaged page may lie anywhere, so tables are read from both ends.
void rescueMarksAndSearches(const AM_Sqlite::Connection& damaged,
                            const AM_Sqlite::Connection& target) {
    for (const std::string_view order : {"ASC", "DESC"}) {
        attempt([&] {
            AM_Sqlite::Statement marks(
                damaged, fmt::format("SELECT presetID, tagID FROM main.tagMap NOT INDEXED WHERE "
                                     "tagID < {} ORDER BY rowid {};",
                                     firstDescriptionTag, order));
            AM_Sqlite::Statement preset(
                damaged,
                "SELECT path, name, format, ?2 FROM main.presets NOT INDEXED WHERE presetID=?1;");
            while (marks.step())
                rescueRows(preset.with(marks.columnInt64(0), marks.columnInt64(1)), target,
                           insertMark);
        });
        for (const RescuedTable& table : rescuedTables)
            attempt([&] {
                AM_Sqlite::Statement rows(
                    damaged, fmt::format("{} ORDER BY {} {};", table.rows, table.key, order));
                rescueRows(rows, target, table.insert);
            });
    }
}

// Together with its log.
std::filesystem::path copyAside(const std::filesystem::path& file) {
    const std::string name = file.stem().native() + " damaged", extension = file.extension();
    std::filesystem::path copy = file.parent_path() / (name + extension);
    if (exists(copy))
        copy =
            AM_STD::incrementNameCount(file.parent_path(), name, AM_STD::anyNameLength, extension);
    const std::filesystem::path log = file.native() + "-wal", logCopy = copy.native() + "-wal";
    std::error_code error, ignored;
    if (copy_file(file, copy, error) && (!exists(log) || copy_file(log, logCopy, error)))
        return copy;
    for (const std::filesystem::path& part : {copy, logCopy})  // each start would leave another one
        remove(part, ignored);
    throw std::filesystem::filesystem_error("the damaged file can't be copied", file, error);
}

}  // namespace

std::optional<std::filesystem::path> replaceDamagedDatabase(const std::filesystem::path& file) {
    constexpr std::chrono::seconds patience{2};
    AM_FileLock lock(file.native() + ".repair.lock");
    if (!lock.lockFile(patience) || isSound(file))
        return std::nullopt;
    const std::filesystem::path copy = copyAside(file);
    const AM_Sqlite::Connection fresh = AM_Sqlite::openDatabase(AM_Sqlite::inMemory);
    createLastingTables(fresh);
    attempt([&] { rescueMarksAndSearches(AM_Sqlite::openDatabase(copy), fresh); });
    // SQLite would take the old log for that of the new file.
    for (const char* ending : {"-wal", "-shm"})
        std::filesystem::remove(file.native() + ending);
    if (!AM_Platform::writeFileSafely(file, fresh.serialize()))
        throw AM_Sqlite::exceptions::cantopen("the damaged file can't be replaced");
    return copy;
}

}  // namespace AM_Presets
