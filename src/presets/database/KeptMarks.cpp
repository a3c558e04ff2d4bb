// The dump of marks around a scan, and the reader of the old text lists.
#include "presets/database/KeptMarks.h"

#include "AM_Files/AM_FileView.h"
#include "AM_STD/AM_TraceFormat.h"
#include "presets/basics/BrowserVocabulary.h"
#include "presets/basics/DbPath.h"
#include "presets/database/PresetRecord.h"

#include <algorithm>

namespace AM_Presets {

namespace {

constexpr std::string_view isDumpedPreset =
    R"(p.name = d.name AND p.format = d.format AND p.path = replace(d.path, '/', '\'))";

// A soundset's files are all written in the same second, so their texts count as well.
constexpr std::string_view placeAndSound =
    "name, path, format, printf('%d %Q %Q %Q %Q', last, author, desc, use, bank) AS sound";

std::vector<std::string_view> printableRuns(std::string_view text) {
    const auto isPrintable = [](char character) { return character >= ' ' && character <= '~'; };
    std::vector<std::string_view> runs;
    for (auto end = text.begin(); end != text.end();) {
        const auto start = std::find_if(end, text.end(), isPrintable);
        end = std::find_if_not(start, text.end(), isPrintable);
        if (start != end)
            runs.emplace_back(start, end);
    }
    return runs;
}

std::optional<PresetID> findOldFavourite(const AM_Sqlite::Connection& connection,
                                         std::string_view folder,
                                         const std::filesystem::path& file) {
    for (const std::string_view root : {localRootName, userRootName})
        if (const auto preset = findPresetRow(connection, file.stem().native(),
                                              presetFileKind(file), DbPath(root).join(folder)))
            return preset;
    return std::nullopt;
}

// These run for each of many thousand presets: with the ID as a value, the connection keeps the
// statements prepared.
template <typename... Values>
void noteMarks(const AM_Sqlite::Connection& connection, std::string_view condition,
               const Values&... values) {
    AM_Sqlite::Statement(
        connection,
        fmt::format("INSERT OR REPLACE INTO main.deletedMarks SELECT {}, tagID "
                    "FROM main.presets JOIN main.tagMap USING (presetID) WHERE tagID < {} AND {};",
                    placeAndSound, firstDescriptionTag, condition))
        .run(values...);
}

template <typename... Values>
void dropDeletedMarks(const AM_Sqlite::Connection& connection, std::string_view condition,
                      const Values&... values) {
    AM_Sqlite::Statement(connection,
                         fmt::format("DELETE FROM main.deletedMarks WHERE (name, path, format) IN "
                                     "(SELECT name, path, format FROM main.presets WHERE {});",
                                     condition))
        .run(values...);
}

template <typename... Values>
void restoreMarks(const AM_Sqlite::Connection& connection, std::string_view condition,
                  const Values&... values) {
    AM_Sqlite::Statement(
        connection,
        fmt::format(
            "INSERT INTO main.tagMap(presetID, tagID) SELECT p.presetID, d.tagID "
            "FROM (SELECT presetID, {0} FROM main.presets WHERE {1}) AS p "
            "JOIN main.deletedMarks AS d USING (name, path, format, sound) WHERE NOT EXISTS "
            "(SELECT 1 FROM main.tagMap m WHERE m.presetID = p.presetID AND m.tagID < {2});",
            placeAndSound, condition, firstDescriptionTag))
        .run(values...);
    dropDeletedMarks(connection, condition, values...);
}

}  // namespace

void writeMark(const AM_Sqlite::Connection& connection, PresetID preset, std::int32_t mark) {
    AM_Sqlite::Statement(connection, "DELETE FROM main.tagMap WHERE presetID=? AND tagID<?;")
        .run(preset, firstDescriptionTag);
    if (mark != noMark)
        insertTagRow(connection, preset, mark);
}

void dumpFavourites(const AM_Sqlite::Connection& connection) {
    const std::string markedPresets =
        fmt::format("main.tagMap m, main.presets p WHERE m.presetID = p.presetID AND m.tagID < {}",
                    firstDescriptionTag);
    // A preset's present mark counts, not one that has waited for it.
    connection.execute(
        fmt::format("DELETE FROM main.favDump AS d WHERE EXISTS (SELECT 1 FROM {0} AND {1});"
                    "INSERT INTO main.favDump SELECT p.path, p.name, p.format, m.tagID FROM {0};",
                    markedPresets, isDumpedPreset));
}

void notePlaces(const AM_Sqlite::Connection& connection) {
    connection.execute(fmt::format(
        "CREATE TEMP TABLE gone(name, path, format, sound, PRIMARY KEY(name, path, format)) "
        "WITHOUT ROWID;"
        "INSERT OR IGNORE INTO temp.gone SELECT {} FROM main.presets "
        "WHERE EXISTS (SELECT 1 FROM main.favDump);",
        placeAndSound));
}

void followMovedPresets(const AM_Sqlite::Connection& connection) {
    connection.execute(
        fmt::format("CREATE TEMP TABLE come AS SELECT {} FROM main.presets AS p "
                    "WHERE EXISTS (SELECT 1 FROM temp.gone) AND NOT EXISTS (SELECT 1 FROM "
                    "temp.gone AS g WHERE g.name = p.name AND g.path = p.path AND "
                    "g.format = p.format);"
                    "DELETE FROM temp.gone WHERE (name, path, format) IN "
                    "(SELECT name, path, format FROM main.presets);"
                    "CREATE TEMP TABLE moves(oldName, oldPath, format, name, path);",
                    placeAndSound));
    // From the surest sign to the weakest: name and folder's name, name, folder.
    for (const std::string_view key :
         {R"(name || substr(path, length(rtrim(path, replace(path, '\', '')))))", "name", "path"}) {
        const auto single = [&](std::string_view table) {
            return fmt::format(
                "(SELECT name, path, format, sound, {} AS key FROM temp.{} "
                "GROUP BY key, format, sound HAVING COUNT(*) = 1)",
                key, table);
        };
        connection.execute(
            fmt::format("INSERT INTO temp.moves SELECT g.name, g.path, format, c.name, c.path "
                        "FROM {} AS g JOIN {} AS c USING (key, format, sound);"
                        "DELETE FROM temp.gone WHERE (name, path, format) IN "
                        "(SELECT oldName, oldPath, format FROM temp.moves);"
                        "DELETE FROM temp.come WHERE (name, path, format) IN "
                        "(SELECT name, path, format FROM temp.moves);",
                        single("gone"), single("come")));
    }
    connection.execute(
        "UPDATE main.favDump AS d SET name = m.name, path = m.path FROM temp.moves AS m "
        "WHERE d.name = m.oldName AND d.path = m.oldPath AND d.format = m.format;"
        "INSERT OR REPLACE INTO main.deletedMarks SELECT name, path, format, sound, tagID "
        "FROM main.favDump JOIN temp.gone USING (name, path, format);"
        "DROP TABLE temp.gone; DROP TABLE temp.come; DROP TABLE temp.moves;");
}

void restoreFavourites(const AM_Sqlite::Connection& connection, std::int32_t markCount) {
    connection.execute(fmt::format(
        "INSERT INTO main.tagMap(presetID, tagID) SELECT DISTINCT p.presetID, d.tagID "
        "FROM main.favDump d CROSS JOIN main.presets p WHERE {0} AND d.tagID < {1} AND NOT EXISTS "
        "(SELECT 1 FROM main.tagMap m WHERE m.presetID = p.presetID AND m.tagID < {2});"
        "DELETE FROM main.favDump AS d WHERE d.tagID < {1} AND EXISTS "
        "(SELECT 1 FROM main.presets p WHERE {0});",
        isDumpedPreset, markCount, firstDescriptionTag));
}

void forgetMarksOfDeletedPresets(const AM_Sqlite::Connection& connection) {
    connection.execute(
        fmt::format("DELETE FROM main.favDump AS d WHERE "
                    "replace(d.path, '/', '\\') IN (SELECT dbPath FROM main.dirCache) "
                    "AND NOT EXISTS (SELECT 1 FROM main.presets p WHERE {});",
                    isDumpedPreset));
}

void noteDeletedMark(const AM_Sqlite::Connection& connection, PresetID preset) {
    noteMarks(connection, "presetID = ?", preset);
}

void noteDeletedMarks(const AM_Sqlite::Connection& connection, std::string_view condition) {
    noteMarks(connection, condition);
}

void restoreDeletedMark(const AM_Sqlite::Connection& connection, PresetID preset) {
    restoreMarks(connection, "presetID = ?", preset);
}

void restoreDeletedMarks(const AM_Sqlite::Connection& connection) {
    restoreMarks(connection, "TRUE");
}

void dropDumpedMark(const AM_Sqlite::Connection& connection, PresetID preset) {
    connection.execute(
        fmt::format("DELETE FROM main.favDump AS d WHERE EXISTS "
                    "(SELECT 1 FROM main.presets p WHERE p.presetID = {} AND {});",
                    preset, isDumpedPreset));
    dropDeletedMarks(connection, "presetID = ?", preset);
}

void restoreOldFavourites(const AM_Sqlite::Connection& connection,
                          const std::filesystem::path& file, std::int32_t mark, bool verbose) {
    if (std::error_code ignored; !is_regular_file(file, ignored))
        return;
    const AM_FileView::Buffer list = AM_FileView::FileMap::open(file);
    std::string_view folder;
    for (const std::string_view line : printableRuns(list.text())) {
        if (line.front() == DbPath::separator) {
            folder = line.substr(0, line.size() - 1);
            if (verbose)
                AM_STD::traceFormat("old favourite path: '{}'", folder);
            continue;
        }
        const std::optional<PresetID> preset = findOldFavourite(connection, folder, line);
        if (preset)
            writeMark(connection, *preset, mark);
        if (verbose)
            AM_STD::traceFormat("old favourite file: '{}' {}", line,
                                preset ? "found" : "not found");
    }
}

}  // namespace AM_Presets
