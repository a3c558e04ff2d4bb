// The statements that make the preset database's tables and indexes.
#include "presets/database/Schema.h"

#include "AM_STD/AM_TraceFormat.h"
#include "presets/database/KeptMarks.h"

#include <ctime>

namespace AM_Presets {

namespace {

// Brings a database file to the table layout that the program needs. If setUpSchema finds a
// sufficient version and both preset tables, it only adds lasting tables and indexes that are
// missing and counts the start. Otherwise rebuildSchema saves the marks in favDump, drops what a
// scan can fill again and creates it anew, all in one transaction. The result tells the caller
// what was found. A change to rebuiltTables reaches existing databases only if this number is
// raised.
constexpr std::int64_t schemaVersion = 9;

// What a scan can fill again.
constexpr const char* rebuiltTables = R"(
    DROP TABLE IF EXISTS main.globals;
    DROP TABLE IF EXISTS main.tags;
    DROP TABLE IF EXISTS main.tagGroups;
    DROP TABLE IF EXISTS main.tagMap;
    DROP TABLE IF EXISTS main.search;
    DROP TABLE IF EXISTS main.presets;
    CREATE TABLE main.globals(version INT NOT NULL, product TEXT NOT NULL, creation INT NOT NULL,
        lastUp INT, count INT, dbcc INT NOT NULL, scan INT NOT NULL, tagCreate INT NO NULL);
    CREATE TABLE main.presets(presetID INTEGER PRIMARY KEY NOT NULL, name TEXT NOT NULL,
        format INT NOT NULL, path TEXT NOT NULL, last INT NOT NULL, author TEXT, desc TEXT,
        use TEXT, bank TEXT);
    CREATE TABLE main.tagMap(presetID INTEGER NOT NULL, tagID INTEGER NOT NULL);)";

// What outlives an upgrade.
constexpr const char* lastingTables = R"(
    CREATE TABLE IF NOT EXISTS main.favDump(path TEXT, name TEXT, format INT, tagID INT);
    CREATE TABLE IF NOT EXISTS main.deletedMarks(name TEXT, path TEXT, format INT, sound TEXT,
        tagID INT, PRIMARY KEY(name, path, format)) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS main.moves(ID INTEGER PRIMARY KEY, source TEXT, target TEXT);
    CREATE TABLE IF NOT EXISTS main.dirCache(level INTEGER NOT NULL, fsPath TEXT NOT NULL,
        dbPath TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS main.installedSearches(id TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS main.searchHistory{0};
    CREATE TABLE IF NOT EXISTS main.savedSearches{0};)";
// Replaces {0} in lastingTables, which gives both search tables the same columns. As that text
// passes through fmt::format, any other brace in it would have to be doubled.
constexpr std::string_view searchListColumns = R"((ID INTEGER PRIMARY KEY NOT NULL,
    created INT NOT NULL, name TEXT, searchString TEXT, searchPath TEXT, tagsIncluded TEXT,
    tagsExcluded TEXT, allInGroup TEXT, userInput TEXT))";

// The name must equal the one within the statement: repairIndex searches by it, and would
// otherwise try to create the index at every start.
struct SchemaIndex {
    std::string_view name;
    const char* statement;
};
// Those of tagMap, banks and authors hold a second column, which spares queries the table itself.
constexpr SchemaIndex schemaIndexes[] = {
    {"idi", "CREATE UNIQUE INDEX idi ON presets(presetID);"},
    {"idb", "CREATE INDEX idb ON presets(bank, path);"},
    {"ida", "CREATE INDEX ida ON presets(author, path);"},
    {"idf", "CREATE INDEX idf ON presets(path);"},
    {"idx", "CREATE INDEX idx ON presets(name, format, path);"},
    {"idp", "CREATE INDEX idp ON tagMap(presetID, tagID);"},
    {"idt", "CREATE INDEX idt ON tagMap(tagID, presetID);"},
};

bool hasPresetTables(const AM_Sqlite::Connection& connection) {
    return tableExists(connection, "main.presets") && tableExists(connection, "main.tagMap");
}

SchemaFound examineSchema(const AM_Sqlite::Connection& connection) {
    if (!tableExists(connection, "main.globals"))
        return SchemaFound::none;
    const auto version =
        AM_Sqlite::Statement(connection, "SELECT version FROM main.globals;").nextInt64();
    // If globals has no row, version is empty, which compares as less than any number and so
    // counts as outdated. A higher version passes as current, so the tables of a newer program
    // aren't dropped.
    return version >= schemaVersion && hasPresetTables(connection) ? SchemaFound::current
                                                                   : SchemaFound::outdated;
}

SchemaFound rebuildSchema(const AM_Sqlite::Connection& connection,
                          const std::filesystem::path& file) {
    AM_Sqlite::Transaction transaction(connection);
    // Looks again within the transaction, because another process may have rebuilt the tables
    // since setUpSchema looked. Going on would drop what its scan has written.
    const SchemaFound found = examineSchema(connection);
    if (found == SchemaFound::current)
        return found;  // another process was quicker
    // dumpFavourites writes to favDump, so that table has to exist first, and the dump must be
    // done before the old tables are dropped.
    createLastingTables(connection);
    if (hasPresetTables(connection))
        dumpFavourites(connection);
    connection.execute(rebuiltTables);
    // Dropping a table drops its indexes too, so these names are free again.
    for (const SchemaIndex& index : schemaIndexes)
        connection.execute(index.statement);
    // The time in ?3 serves as both creation and last start. The count begins at 1 because
    // countStartUp isn't reached on this path. scan=1 and tagCreate=0 stand until a full scan
    // commits.
    AM_Sqlite::Statement(connection,
                         "INSERT INTO main.globals(version, product, creation, lastUp, count, "
                         "dbcc, scan, tagCreate) VALUES(?1, ?2, ?3, ?3, 1, 0, 1, 0);")
        .run(schemaVersion, file.native(), std::time(nullptr));
    transaction.commit();
    // Tells what was there before, none or outdated, and not the state just made.
    return found;
}

// Queries give the same results without the index, only more slowly, so a failure is traced and
// the start goes on.
void repairIndex(const AM_Sqlite::Connection& connection, const SchemaIndex& index) {
    if (objectExists(connection, index.name, "index"))
        return;
    AM_STD::traceFormat("WARNING: index {} didn't exist. Trying to create.", index.name);
    try {
        connection.execute(index.statement);
    } catch (const AM_Sqlite::sqlite_exception& error) {
        AM_STD::traceFormat("ERROR: could not create index {}. {}", index.name, error.what());
    }
}

// A mere count, for which no host stands still while another program writes.
void countStartUp(const AM_Sqlite::Connection& connection) {
    if (isHeldByAnother(connection))
        return;
    // Another program can still take the lock between the check above and this update, so the
    // error is caught as well.
    try {
        AM_Sqlite::Statement(connection, "UPDATE main.globals SET lastUp=?, count=count+1;")
            .run(std::time(nullptr));
    } catch (const AM_Sqlite::sqlite_exception& error) {
        AM_STD::traceFormat("sqlite error:{}", error.what());
    }
}

}  // namespace

// Can be repeated at will, since existing tables are left alone. For the same reason a changed
// column list doesn't reach them.
void createLastingTables(const AM_Sqlite::Connection& connection) {
    connection.execute(fmt::format(lastingTables, searchListColumns));
}

SchemaFound setUpSchema(const AM_Sqlite::Connection& connection,
                        const std::filesystem::path& file) {
    try {
        if (examineSchema(connection) != SchemaFound::current)
            return rebuildSchema(connection, file);
        // Done for a current database too, so that a newly added lasting table arrives without a
        // rebuild.
        createLastingTables(connection);
        for (const SchemaIndex& index : schemaIndexes)
            repairIndex(connection, index);
        countStartUp(connection);
        return SchemaFound::current;
    } catch (const AM_Sqlite::sqlite_exception& error) {
        AM_STD::traceFormat("could not create tables, error: {}", error.what());
        // Passed on after the trace, as the caller can't work with a database whose tables are in
        // doubt.
        throw;
    }
}

}  // namespace AM_Presets
