// Tree paths, root folders, list items and the SQLite layer.
#include "AM_Files/AM_FilesystemSupport.h"
#include "presets/basics/AM_Sqlite.h"
#include "presets/basics/PresetListItem.h"
#include "presets/basics/RootFolders.h"

#include <fmt/format.h>
#include <gtest/gtest.h>
#include <thread>

namespace Basics_test {

using AM_Presets::DbPath;

TEST(TreePaths, JoinAndPartAtEitherSlash) {
    const DbPath bass("/User//Bass\\");
    EXPECT_EQ(bass.text(), "\\User\\Bass");
    EXPECT_EQ(DbPath::root().join("User").join("Bass"), bass);
    EXPECT_EQ(bass.last(), "Bass");
    EXPECT_EQ(bass.parent().text(), "\\User");
    EXPECT_TRUE(bass.parent().parent().isRoot());
    EXPECT_TRUE(DbPath::root().parent().empty());
    EXPECT_TRUE(bass.isWithin(bass) && bass.isWithin(DbPath::root()));
    EXPECT_FALSE(bass.isWithin(DbPath("\\User\\Ba")) || bass.isWithin(DbPath()));
}

TEST(TreePaths, RootsTakeOnlyWhatLiesInThem) {
    AM_Presets::RootFolders roots;
    roots.add(DbPath("User"), "/data/User/");
    roots.add(DbPath("User"), "/elsewhere");
    EXPECT_EQ(roots.toDatabasePath("/data/User"), DbPath("\\User"));
    EXPECT_EQ(roots.toDatabasePath("/data/User/Bass/Sub/"), DbPath("\\User\\Bass\\Sub"));
    for (const char* outside : {"/data/UserOld", "/elsewhere", "/data/User/..", "/data/User/a\\b"})
        EXPECT_FALSE(roots.toDatabasePath(outside)) << outside;
    EXPECT_EQ(roots.toFileSystemPath(DbPath("\\User\\Bass\\Sub")), "/data/User/Bass/Sub");
    EXPECT_EQ(roots.toFileSystemPath(DbPath("\\User")).native(), "/data/User");
    EXPECT_TRUE(roots.toFileSystemPath(DbPath("\\UserOld")).empty());
}

TEST(ListItems, ShowForeignFormatsAndSortByWhatTheyShow) {
    std::vector<PresetListItem::Data> records;
    for (const auto& [name, extension] : {std::pair{"Pad 10", ".qpf"},
                                          {"Pad 9", ".vstpreset"},
                                          {"pad 2", ".tun"},
                                          {"Zither", ".NKSF"}})
        records.push_back({std::ssize(records), name, extension, "/presets", {}});
    std::string keys;
    for (const PresetListItem& item : makePresetListItems(records))
        keys += item.key() + '|';
    EXPECT_EQ(keys, "pad 2|Pad 9 (VST3)|Pad 10|Zither.NKSF|");
}

TEST(Sqlite, ThrowsTheClassOfTheResultCode) {
    const AM_Sqlite::Connection connection = AM_Sqlite::openDatabase(AM_Sqlite::inMemory);
    connection.execute("CREATE TABLE t(n INT UNIQUE); INSERT INTO t VALUES(1);");
    AM_Sqlite::Statement insert(connection, "INSERT INTO t VALUES(?);");
    EXPECT_THROW(insert.run(1), AM_Sqlite::exceptions::constraint);
    EXPECT_NO_THROW(insert.run(2));
    EXPECT_THROW(connection.execute("nonsense"), AM_Sqlite::exceptions::error);
    EXPECT_THROW(queryInt64(connection, "SELECT n FROM t WHERE n=3"), AM_Sqlite::sqlite_exception);
    EXPECT_THROW(AM_Sqlite::openDatabase("/no/such/folder/file"), AM_Sqlite::exceptions::cantopen);
}

TEST(Sqlite, KnowsTheLettersOfEveryAlphabet) {
    const AM_Sqlite::Connection connection = AM_Sqlite::openDatabase(AM_Sqlite::inMemory);
    connection.execute(
        "CREATE TABLE t(name TEXT); INSERT INTO t VALUES"
        "('Zoo'), ('übung'), ('Uhr'), ('Pad 10'), ('Pad 9'), ('éa'), ('Ear'), ('яма'), ('Юла');");
    AM_Sqlite::Statement rows(connection, "SELECT name FROM t ORDER BY name COLLATE NOCASE;");
    std::string names;
    while (rows.step())
        names += rows.columnText(0) + '|';
    EXPECT_EQ(names, "éa|Ear|Pad 9|Pad 10|übung|Uhr|Zoo|Юла|яма|");
    const auto count = [&](std::string_view name) {
        return AM_Sqlite::Statement(connection,
                                    "SELECT COUNT(*) FROM t WHERE name=? COLLATE NOCASE;")
            .with(name)
            .nextInt64();
    };
    for (const char* same : {"ÜBUNG", "ЯМА", "pad 9"})
        EXPECT_EQ(count(same), 1) << same;
    for (const char* other : {"ubung", "Pad 09", "Zoo "})
        EXPECT_EQ(count(other), 0) << other;
    // Old disks have names in other encodings.
    EXPECT_EQ(queryInt64(connection, "SELECT 'Zoo' LIKE CAST(x'FC' AS TEXT);"), 0);
    EXPECT_EQ(queryInt64(connection, "SELECT CAST(x'5AFC' AS TEXT) LIKE '%z';"), 0);
}

TEST(Sqlite, StatementsOfTheSameTextShareNeitherRowsNorValues) {
    const AM_Sqlite::Connection connection = AM_Sqlite::openDatabase(AM_Sqlite::inMemory);
    const auto make = [&] { return AM_Sqlite::Statement(connection, "SELECT ?;"); };
    for (const int value : {1, 2}) {
        AM_Sqlite::Statement outer = make(), inner = make();
        EXPECT_TRUE(inner.step() && inner.isNull(0));
        EXPECT_TRUE(outer.with(value).step());
        EXPECT_EQ(inner.with(value + 1).nextInt64(), value + 1);
        EXPECT_EQ(outer.columnInt64(0), value);
    }
}

TEST(Sqlite, StatementsOfManyTextsRunBesideAWorkLimit) {
    const AM_Sqlite::Connection connection = AM_Sqlite::openDatabase(AM_Sqlite::inMemory);
    const std::jthread other([&] {
        for (int number = 0; number < 50'000; ++number)
            queryInt64(connection, fmt::format("SELECT {};", number));
    });
    for (int turn = 0; turn < 50'000; ++turn) {
        const AM_Sqlite::WorkLimit limit(connection, 1000);
        EXPECT_EQ(queryInt64(connection, "SELECT 1;"), 1);
    }
}

TEST(Sqlite, TransactionsRollBackUnlessCommitted) {
    const AM_Sqlite::Connection connection = AM_Sqlite::openDatabase(AM_Sqlite::inMemory);
    connection.execute("CREATE TABLE t(n INT);");
    const auto insert = [&](int number, bool commits) {
        AM_Sqlite::Transaction transaction(connection);
        AM_Sqlite::Statement(connection, "INSERT INTO t VALUES(?);").run(number);
        if (commits)
            transaction.commit();
    };
    for (const bool commits : {true, false}) {
        AM_Sqlite::Transaction outer(connection);
        insert(1, true);
        insert(10, false);
        if (commits)
            outer.commit();
    }
    EXPECT_EQ(queryInt64(connection, "SELECT SUM(n) FROM t;"), 1);
}

}  // namespace Basics_test
