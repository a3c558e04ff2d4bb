// Start-up and scans: what becomes a row, when a scan runs, and how it stops.
#include "LibraryTest.h"
#include "presets/basics/Unfinished.h"
#include "presets/database/FolderWalk.h"

namespace Scan_test {

using namespace AM_Presets;
using testing::HasSubstr;

class Scans : public LibraryTest {};

TEST_F(Scans, TakePresetFilesOnlyAndFollowLinksButNoLoops) {
    for (const char* file : {"User/Pads 10/A.qpf", "User/Pads 9/B.fxp", "User/C.vstpreset",
                             "User/default.qpf", "User/._A.qpf", "User/D.nksf", "User/E.txt",
                             "User/F.QPF", "User/a\\b/G.qpf", "UserOld/H.qpf", "Outside/I.qpf"})
        library.add(file);
    writeText(library.folder / "User/Empty.qpf", "");
    create_directory_symlink(library.folder / "User", library.folder / "User/Pads 9/Loop");
    create_directory_symlink(library.folder / "Outside", library.folder / "Local/Linked");
    create_symlink(library.folder / "gone", library.folder / "User/Dangling.qpf");

    reopen();
    EXPECT_EQ(rows(), (Texts{"/Local/Linked/I.qpf", "/User/C.vstpreset", "/User/Pads 10/A.qpf",
                             "/User/Pads 9/B.fxp"}));
    EXPECT_EQ(database->getPresetListItem(idOf("User/Pads 9/B.fxp"))->getPath(),
              library.folder / "User/Pads 9/B.fxp");
    EXPECT_EQ(database->scanProgress(), 1.0f);

    database.reset();
    database = library.start();
    EXPECT_EQ(database->getScanState(), ScanState::none);
    const auto tree = database->folderTree();
    EXPECT_EQ(outline(*tree), "Local(Linked) User(Pads 9 Pads 10)");
    EXPECT_EQ(findFolderNodeByPath(*tree, "User")->path, library.folder / "User");
    EXPECT_TRUE(folderTreeContainsPath(*tree, library.folder / "User/Pads 9"));
}

TEST_F(Scans, ClearAwayWhatKilledProcessesHaveLeftButNothingOfTheUsers) {
    const auto longAgo = std::chrono::file_clock::now() - std::chrono::weeks(1);
    const auto user = library.folder / "User";
    const std::string abandoned = AM_Presets::unfinishedPathIn(user).filename();
    const std::string growing = ".copy-00000000000000000013";
    const std::string replaced = abandoned + ".delete";
    const Texts usersFolders = {".copy-12", ".copy-2024-01-05", ".copy-20240105120000",
                                ".writing-2024-01", replaced};
    Texts kept = {".copy-of mine", ".copy-", ".writing-7-1", growing};
    for (const std::string& file : Texts{".writing-7-0", abandoned + "/A.qpf", ".writing-7-1",
                                         growing + "/B.qpf", ".copy-of mine", ".copy-"})
        library.add("User/" + file);
    for (const std::string& item : Texts{".writing-7-0", abandoned, ".copy-of mine", ".copy-"})
        last_write_time(user / item, longAgo);
    Texts listed;
    for (const std::string& folder : usersFolders) {
        library.add("User/" + folder + "/C.qpf");
        last_write_time(user / folder, longAgo);
        kept.push_back(folder);
        listed.push_back("/User/" + folder + "/C.qpf");
    }

    reopen();
    Texts left;
    for (const auto& entry : std::filesystem::directory_iterator(user))
        left.push_back(entry.path().filename());
    EXPECT_THAT(left, testing::UnorderedElementsAreArray(kept));
    EXPECT_THAT(rows(), testing::UnorderedElementsAreArray(listed));
}

TEST_F(Scans, HostileDepthsAreLeftOut) {
    std::string nested = "User";
    for (int level = 0; level < 900; ++level)
        nested += "/a";
    library.add(nested + "/Deep.qpf");
    library.add("User/Near.qpf");
    reopen();
    EXPECT_EQ(rows(), Texts{"/User/Near.qpf"});
    int numLevels = 0;
    const auto tree = database->folderTree();
    for (const AM_Presets::FolderNode* node = tree.get(); !node->children.empty();
         node = &node->children.back())
        ++numLevels;
    EXPECT_EQ(numLevels, 1 + AM_Presets::FolderWalk::deepestLevel);
}

TEST_F(Scans, ARequestedOneWaitsForAnotherProgramsLock) {
    reopen();
    library.add("User/New.qpf");
    std::optional<AM_Sqlite::Transaction> other(AM_Sqlite::openDatabase(library.databaseFile()));
    database->requestRescan();
    database->timerCallback();
    EXPECT_FALSE(database->takeUpdateFailed());
    other.reset();
    database->timerCallback();
    library.tickUntilReady(*database);
    EXPECT_EQ(rows(), Texts{"/User/New.qpf"});
}

TEST_F(Scans, DamagedAndOddHeadersKeepWhatCanBeRead) {
    const std::string longText(9000, 'x');
    library.add("User/Odd.qpf", {"[no Bank]", "[no Author]", longText, "", "Bass:Analog, Bass:No",
                                 "Mono, Mono, Unheard"});
    writeText(library.folder / "User/Old.qpf", "/*@meta\nAuthor:\n'Ren\xe9'\n*/");
    writeText(library.folder / "User/Sly.qpf", "/*@Meta\nAuthor:\n'Sly'\nFavourites: 3\n*/");
    writeText(library.folder / "User/Cut.qpf", "/*@Meta\nBank:\n'Whole'\nAuthor:\n'Cu");
    database = library.start(false, {.verbose = true});
    library.tickUntilReady(*database);

    const PresetMeta odd = database->getPresetMeta(idOf("User/Odd.qpf"));
    EXPECT_EQ(odd.author + odd.bank + odd.desc, longText);
    EXPECT_EQ(countTags(idOf("User/Odd.qpf")), 2u);
    EXPECT_EQ(found("#Analogue #Mono"), Texts{"Odd"});
    EXPECT_EQ(found("René OR author:Sly OR bank:Whole"), (Texts{"Cut", "Old", "Sly"}));
    EXPECT_THAT(trace.take(), AllOf(HasSubstr("Dropping tag 'Categories:Bass:No' 1 times."),
                                    HasSubstr("Tag 'Features:Mono' found twice"),
                                    HasSubstr("  parse  time min")));
}

TEST_F(Scans, RunAtStartOnlyWhenDue) {
    reopen();
    const std::tuple<const char*, const char*> causes[] = {
        {"UPDATE globals SET scan=2", "Recovering database from crash"},
        {"UPDATE globals SET scan=3", "Recovering database from quitting"},
        {"UPDATE globals SET tagCreate=1", "TagsDB and PresetDB out of sync"},
        {"UPDATE globals SET version=8", "preset scan completed"},
        {"DROP TABLE tagMap", "preset scan completed"}};
    for (const auto& [cause, line] : causes) {
        const std::size_t before = rows().size();
        library.add("User/" + std::to_string(before) + ".qpf");
        reopen();
        EXPECT_EQ(rows().size(), before);
        database.reset();
        trace.take();
        tamper(cause);
        reopen();
        EXPECT_EQ(rows().size(), before + 1) << cause;
        EXPECT_THAT(trace.take(), HasSubstr(line));
    }
    tamper("DROP INDEX idt");
    reopen();
    EXPECT_EQ(database->queryCount("SELECT COUNT(*) FROM sqlite_master WHERE name='idt'"), 1u);
}

TEST_F(Scans, OfNewFilesOnlyKeepTheOtherIDs) {
    library.add("User/M.qpf");
    reopen();
    const PresetID before = idOf("User/M.qpf");
    library.add("Local/A.qpf");
    rescan({.onlyNewFiles = true});
    EXPECT_EQ(rows(), (Texts{"/Local/A.qpf", "/User/M.qpf"}));
    EXPECT_EQ(idOf("User/M.qpf"), before);
}

TEST_F(Scans, StopWithTheLastDelegateAndResumeWithTheTimer) {
    library.add("User/Old.qpf");
    reopen();
    library.add("User/New.qpf");
    NoticeLog log;
    database->addDelegate(log);
    ASSERT_TRUE(database->startRescan({.throttle = true}));
    library.tickUntil(*database, DatabaseState::parsing);
    EXPECT_EQ(log.take(), "state2 state3 ");
    EXPECT_TRUE(database->canRead() && !database->canWrite());
    EXPECT_FALSE(database->startRescan() || database->beginInstall());

    database->removeDelegate(log);
    EXPECT_EQ(database->getScanState(), ScanState::interrupted);
    EXPECT_EQ(rows(), Texts{"/User/Old.qpf"});
    EXPECT_FALSE(database->takeUpdateFailed());
    library.tickUntilReady(*database);
    EXPECT_EQ(rows().size(), 2u);
}

TEST_F(Scans, ThatFailChangeNothingAndSaySo) {
    library.add("User/A.qpf");
    reopen();
    database->setTagInGroup(idOf("User/A.qpf"), 2);
    library.add("User/B.qpf");
    tamper(
        "CREATE TRIGGER t BEFORE INSERT ON presets WHEN new.name='B' "
        "BEGIN SELECT RAISE(ABORT, 'no'); END;");
    rescan();
    EXPECT_EQ(rows(), Texts{"/User/A.qpf=2"});
    EXPECT_EQ(database->getScanState(), ScanState::interrupted);
    EXPECT_TRUE(database->takeUpdateFailed());

    // The user comes back from the message.
    database->checkSharedDatabase();
    library.tickUntilReady(*database);
    EXPECT_FALSE(database->takeUpdateFailed());
}

// The editor asks at each press, also while a scan ends.
TEST_F(Scans, AreNeverTakenForAnotherProgramsChange) {
    reopen();
    for (int scan = 0; scan < 20; ++scan) {
        ASSERT_TRUE(database->startRescan());
        do {
            ASSERT_FALSE(database->checkSharedDatabase()) << scan;
            database->timerCallback();
        } while (!database->canWrite());
        ASSERT_FALSE(database->checkSharedDatabase()) << scan;
    }
}

TEST_F(Scans, DamagedFileIsRefusedUntouchedAndMemoryServesInstead) {
    for (int i = 0; i < 100; ++i)
        library.add("User/" + std::to_string(i) + ".qpf", {.description = std::string(200, 'x')});
    reopen();
    database.reset();
    const std::string sound = readText(library.databaseFile());
    for (const std::size_t start : {std::size_t(0), sound.size() - 8192}) {
        const std::string damaged = std::string(sound).replace(start, 4096, 4096, '\x55');
        writeText(library.databaseFile(), damaged);
        EXPECT_THROW(library.open(), AM_Sqlite::sqlite_exception);
        EXPECT_THAT(trace.take(), HasSubstr("can't be used"));
        EXPECT_TRUE(readText(library.databaseFile()) == damaged);
    }
    database = library.open(false, AM_Sqlite::inMemory);
    EXPECT_TRUE(database->setTagInGroup(idOf("User/0.qpf"), 1));
    rescan();
    EXPECT_EQ(rows().size(), 100u);
    EXPECT_EQ(rows().front(), "/User/0.qpf=1");
}

}  // namespace Scan_test
