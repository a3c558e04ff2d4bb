// The tree, its counts, searches, and what several editors see of each other.
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "ListTest.h"
#include "Platform/AM_Platform.h"
#include "presets/folders/PresetSearchFolders.h"
#include "presets/lists/AM_PresetManager.h"
#include "presets/lists/CurrentPreset.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/PresetSaving.h"
#include "presets/lists/PresetTagging.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"
#include "support/Child.h"
#include "support/WaitFor.h"

#include <sys/file.h>
#include <sys/syscall.h>

namespace {
// Read by the flock() below. It is global to the process, so a test that clears it does so inside
// a Child and leaves the other tests their locks.
bool diskHasLocks = true;
}

// In place of the system's.
extern "C" int flock(int descriptor, int operation) noexcept {
    // Set beforehand for the refusal. When the system call is made and fails, it puts its own
    // error here.
    errno = ENOLCK;
    return diskHasLocks ? static_cast<int>(::syscall(SYS_flock, descriptor, operation)) : -1;
}

namespace Browsing_test {

class Browsing : public ListTest {
protected:
    // The indent starts at 1 for the top level, so a folder directly below Local gets one dash.
    // Labels are used because names may carry a count that is still changing.
    Texts rowsOfTree() {
        Texts rows;
        for (const auto& [indent, each] : list().tree().getVisibleFolders())
            rows.push_back(std::string(indent - 1, '-') + each->getLabel());
        return rows;
    }
    // Marks every row as drawn, lets the tree update until no count is stale, then compares each
    // count in a name with the length of that folder's list. A timeout leaves this helper but not
    // the calling test, as ASSERT_TRUE returns from its own function only.
    void countAll() {
        std::vector<PresetFolderWithCountInName*> counted;
        for (const auto& row : list().tree().getVisibleFolders(true)) {
            row.folder->setDrawn(true);
            if (auto* each = dynamic_cast<PresetFolderWithCountInName*>(row.folder))
                counted.push_back(each);
        }
        // The counts come in steps, so the update has to be repeated until the last folder has its
        // number.
        ASSERT_TRUE(rig.waitUntil([&] {
            list().tree().updateItemsIncrementally(true);
            return std::ranges::none_of(counted, &PresetFolderWithCountInName::isCountStale);
        }));
        for (PresetFolder* each : counted)
            EXPECT_EQ(each->getName(),
                      each->getLabel() + " (" + std::to_string(each->getPresets().size()) + ')');
    }
    // Asks the library each time, because a test may make it change to another database. Don't
    // keep the reference across such a step.
    AM_Presets::Database& database() {
        return *list().library().getDatabase(LibraryDatabase::Access::any);
    }
};

TEST_F(Browsing, TreeHoldsTheLibraryFromEverySide) {
    add("Local/Bass/Deep 10.qpf", 1);
    add("Local/Bass/deep 9.qpf", 1);
    open();
    EXPECT_EQ(subFolders("/"), (Texts{"Local", "User", "Search History", "Saved Searches", "Bank",
                                      "Favourites", "Junk", "Tags", "Author", "Duplicate Names"}));
    EXPECT_EQ(shown(), "/Local");
    // Sorting ignores case and compares digits as numbers: deep 9 comes before Deep 10, where
    // plain text order would put 10 first.
    EXPECT_EQ(in("Local/Bass"), (Texts{"Deep", "deep 9", "Deep 10", "Wire"}));
    EXPECT_EQ(subFolders("Author"), (Texts{"Ann", "Bo", "Cy", "[no Author]"}));
    EXPECT_EQ(in("Author/Ann"), (Texts{"Deep", "Mine"}));
    EXPECT_EQ(in("Tags/Categories/Bass/Sub"), Texts{"Deep"});
    EXPECT_EQ(in("Tags/[no Tags]"), (Texts{"deep 9", "Deep 10", "Mine", "Run"}));
    EXPECT_EQ(in("Saved Searches/0"), Texts{"Deep"});
    // Duplicate Names is a child of the root but hidden, so it has no row. Mono has none because
    // Tags/Features is not expanded.
    EXPECT_THAT(rowsOfTree(), testing::AllOf(testing::Contains("-Bassline"),
                                             testing::Not(testing::Contains("--Mono")),
                                             testing::Not(testing::Contains("Duplicate Names"))));
    // Going back from User leads to the last folder inside Local, not to Local itself. Going
    // forward, the argument decides whether the children of the folder are entered or passed over.
    EXPECT_EQ(folder("User").previous(false), &folder("Local/MIDI Programs"));
    EXPECT_EQ(folder("Tags/Features").next(false), &folder("Tags/Character"));
    EXPECT_EQ(folder("Tags/Features").next(true), &folder("Tags/Features/Mono"));
}

TEST_F(Browsing, CountsEqualTheListsAndFollowJunkAndTheDisplayRoot) {
    add("User/Deep.qpf", 1);
    open();
    folder("Duplicate Names").setHidden(false);
    // The asterisk stands in for a count that has not been worked out yet.
    EXPECT_EQ(folder("Author/Ann").getName(), "Ann (*)");
    countAll();
    // Both presets called Deep are counted, the one in Local/Bass and the one just added to User.
    EXPECT_EQ(folder("Duplicate Names").getName(), "Duplicate Names (2)");
    EXPECT_TRUE(folder("Tags/Categories/Bass").hasContent());
    EXPECT_FALSE(folder("Tags/Categories/Pad").hasContent());
    PresetFolder& mono = folder("Tags/Features/Mono");
    // A virtual folder without content stays out of the visible children, although it has been
    // added.
    mono.addSubFolder<PresetVirtualFolder>("Empty", PresetFolder::Look());
    EXPECT_THAT(mono.getVisibleChildren(), testing::IsEmpty());

    // A folder path marks the presets below it, here Deep and Mine in User. This makes the counts
    // stale again: Ann loses Mine and falls from 2 to 1, while Junk holds 2.
    list().tags().addPathsToFavourite({path("User")}, AM_Presets::junkMark);
    EXPECT_EQ(folder("Author/Ann").getName(), "Ann (*)");
    countAll();
    EXPECT_EQ(folder("Author/Ann").getName() + folder("Junk").getName(), "Ann (1)Junk (2)");
    list().setShowJunk(true);
    EXPECT_EQ(in("User"), (Texts{"Deep=0", "Mine=0"}));

    // The display root narrows the other branches to the presets below it, so Cy disappears from
    // the authors. The Deep in Local/Bass still counts as a duplicate though its namesake lies
    // outside, which gives 1 instead of 2.
    list().tree().setDisplayRootFolder(folder("Local/Bass"));
    EXPECT_EQ(subFolders("Author"), (Texts{"Ann", "Bo", "[no Author]"}));
    EXPECT_EQ(rowsOfTree().front(), "Search History");
    countAll();
    EXPECT_EQ(folder("Duplicate Names").getName(), "Duplicate Names (1)");
}

TEST_F(Browsing, CountsEqualThoseOfPlainStatementsOnTheFile) {
    open();
    // The words differ in case only, begin alike or contain a quote, so a comparison that is too
    // loose or a statement with unescaped text would give wrong counts.
    PresetDice dice(*list().library().getTagDescription(), {"Bass", "bass", "Bassline", "Bob's"});
    std::vector<AM_Tags::TagID> ignored;
    for (int number = 0; number < 60; ++number, ignored.clear())
        add("User/" + dice.word() + '/' + std::to_string(number) + ".qpf", 1, dice.texts(ignored));
    rescan();
    countAll();

    // A connection of its own reads the file directly, so the expected numbers do not come from
    // the code that fills the tree.
    const AM_Sqlite::Connection file = AM_Sqlite::openDatabase(database().file());
    // Column 0 of each row identifies the folder and column 1 holds its count. The names must be
    // settled by countAll() before this runs.
    const auto expectCounts = [&](const char* statement, const auto& findFolder) {
        for (AM_Sqlite::Statement groups(file, statement); groups.step();)
            EXPECT_THAT(findFolder(groups)->getName(),
                        testing::EndsWith(" (" + groups.columnText(1) + ')'));
    };
    // The branch is captured by value, since the parameter has gone by the time the returned
    // lambda is called.
    const auto valueBelow = [&](std::string branch) {
        return [&, branch](const auto& row) { return &folder(branch + row.columnText(0)); };
    };
    expectCounts("SELECT author, COUNT(*) FROM presets WHERE author <> '' GROUP BY author",
                 valueBelow("Author/"));
    expectCounts("SELECT bank, COUNT(*) FROM presets WHERE bank <> '' GROUP BY bank",
                 valueBelow("Bank/"));
    // Tag folders are found by their ID, at whatever depth they lie below Tags.
    expectCounts("SELECT tagID, COUNT(*) FROM tagMap GROUP BY tagID", [&](const auto& row) {
        return folder("Tags").findSubFolder(
            [&](PresetFolder& each) { return each.getTagID() == row.columnInt64(0); });
    });
    for (AM_Sqlite::Statement paths(file, "SELECT path, COUNT(*) FROM presets GROUP BY path");
         paths.step();)
        EXPECT_EQ(std::ssize(in(paths.columnText(0))), paths.columnInt64(1));
}

TEST_F(Browsing, RescanKeepsFoldersOpenBranchesSelectionAndTheCurrentPreset) {
    open();
    load("Local/Bass/Wire.qpf");
    // Loading has selected Wire. This adds the first item, Deep, and the selection must later come
    // back in the same order, Wire before Deep.
    list().shown().selectItem(list().shown().getDisplayedItems().at(0), true);
    folder("Tags/Features").setExpanded(true);
    const PresetFolder* bass = &folder("Local/Bass");
    add("Local/Arps/First.qpf", 1);
    rescan();
    // The same address shows that the rescan kept the folder object, so pointers held elsewhere
    // remain valid.
    EXPECT_EQ(&folder("Local/Bass"), bass);
    EXPECT_TRUE(folder("Tags/Features").isExpanded());
    EXPECT_EQ(list().shown().getSelection(),
              (std::vector{path("Local/Bass/Wire.qpf"), path("Local/Bass/Deep.qpf")}));
    EXPECT_EQ(database().getPresetListItem(list().current().getCurrentID().value())->name, "Wire");

    remove_all(path("Local/Bass"));
    // Refreshing the shown folder notices that it has gone from the disk, but only marks the tree
    // as out of date. The rescan then takes the folder away and empties the selection.
    list().shown().refreshDisplayedFolder(true);
    EXPECT_TRUE(list().library().isTreeOutOfDate());
    rescan();
    EXPECT_EQ(subFolders("Local"), (Texts{"Arps", "Bassline", "MIDI Programs"}));
    EXPECT_EQ(list().shown().countSelected(), 0u);
}

TEST_F(Browsing, SearchesAreShownSavedRenamedAndDeleted) {
    open();
    // The plain word has to match a text of the preset, here the author Ann, and the part after #
    // is a tag. Both must hold, which leaves Deep.
    const auto search = database().searchHistory().addItem("ann #Mono", {}, {});
    PresetSearchItemFolder& typed = *list().tree().findSearchFolder(*search);
    list().shown().showFolder(typed);
    EXPECT_EQ(typed.getLabel(), "ann #Mono");
    EXPECT_EQ(keysOf(list().shown().getDisplayedItems()), Texts{"Deep"});

    // Dropping a typed search on Saved Searches moves it, so the history is empty afterwards. The
    // folder is then fetched anew from the list instead of using the old reference.
    EXPECT_EQ(drop(dragOf(typed), "Saved Searches"), "Save Search 'ann #Mono'");
    EXPECT_TRUE(subFolders("Search History").empty());
    auto& saved = dynamic_cast<PresetSearchItemFolder&>(*list().shown().getDisplayedFolder());
    EXPECT_TRUE(saved.rename("Zed"));
    EXPECT_EQ(subFolders("Saved Searches").back(), "Zed");
    EXPECT_EQ(keysOf(list().shown().getDisplayedItems()), Texts{"Deep"});
    // The deleted search was the folder on display, so its parent takes its place.
    saved.deleteSearch();
    EXPECT_EQ(shown(), "/Saved Searches");

    list().shown().showFolder(
        *list().tree().findSearchFolder(*database().searchHistory().addItem("bo", {}, {})));
    // The answer must be given before the menu opens, as showMenuAt() runs against this prepared
    // choice.
    rig.user().choose("Clear");
    rig.run([&] {
        AM_Menu::Menu menu(&rig.viewMan().prompts().getLocale());
        folder("Search History").addFolderMenuItems(&menu);
        rig.viewMan().menus().showMenuAt({}, 0, std::move(menu));
    });
    // The shown folder is checked after a tick, when the list has left the cleared history and
    // gone back to Local.
    rig.tick();
    EXPECT_EQ(shown(), "/Local");
}

TEST_F(Browsing, OtherEditorsFollowAtTheirTickAndOtherProcessesAtTheFocus) {
    open();
    EditorRig second(Skin::page());
    ModulePresetList& other = *ModulePresetList::find(second.viewMan());
    // The second editor shows User before the first one saves there, so it has to refresh a list
    // that it already displays.
    other.shown().showFolder(*other.tree().findFolder(DbPath("User")));
    ASSERT_TRUE(list().saving().saveWithName("Fresh"));
    second.tick();
    EXPECT_EQ(keysOf(other.shown().getDisplayedItems()), (Texts{"Fresh", "Mine"}));

    // Stands for another process: a database object of its own on the same file, which the editors
    // here do not share. The root folder is added before initialize(), and the new preset is
    // written without any notice to them.
    AM_Presets::Database elsewhere(database().file());
    elsewhere.addRootFolder(DbPath("User"), path("User"));
    elsewhere.initialize(rig.dataFolder() / "Data/Scripts/Vantor-1_Presets.tags",
                         rig.dataFolder() / "Data/Scripts/Vantor-1.nksmap", false);
    elsewhere.addPresetFile(add("User/Afar.qpf", 1));
    // No tick comes in between; this check alone has to find the foreign change.
    other.library().checkSharedDatabase();
    EXPECT_EQ(keysOf(other.shown().getDisplayedItems()), (Texts{"Afar", "Fresh", "Mine"}));
}

TEST_F(Browsing, MarksGivenAfterTheDiskCameBackAreKept) {
    open();
    const Path folder = database().file().parent_path();
    const Path away = rig.dataFolder().parent_path() / "away";
    rename(rig.dataFolder(), away);
    const auto untilMissing = [&](bool isMissing) {
        // The tick belongs in the condition, because the library notices a missing or returning
        // disk while ticking.
        return waitFor([&] {
            rig.tick();
            return list().library().isMissing() == isMissing;
        });
    };
    ASSERT_TRUE(untilMissing(true));
    // It may come bit by bit.
    create_directories(folder);
    // The folder exists but its database has not come yet. Connecting now must not create an empty
    // file in the place of the one still to be copied.
    database().connect();
    EXPECT_TRUE(is_empty(folder));
    // Copied rather than renamed, so the former database file lives on in the other folder, and a
    // write that went there could be told from one to the new file.
    std::filesystem::copy(away, rig.dataFolder(), std::filesystem::copy_options::recursive);
    list().library().checkSharedDatabase();
    // Until the library has taken up the returned database, a mark is refused with an error box
    // and a count of 0, not accepted and lost.
    EXPECT_EQ(list().tags().addPathsToFavourite({path("User/Mine.qpf")}, 1), 0u);
    EXPECT_EQ(boxes(), Texts{"Error"});
    // Its scan ended with the disk. The former database may touch nothing of what has come.
    AM_Sqlite::openDatabase(away / folder.filename() / database().file().filename())
        .execute("UPDATE main.globals SET scan=2;");
    // Copying has given these folders the present time. An hour back, they look as if nothing had
    // been written there lately.
    for (const Path& each : {folder, path("Local"), path("User")})
        last_write_time(each,
                        std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    std::this_thread::sleep_for(std::chrono::milliseconds(300));  // beyond its next look at scans
    rig.tick();
    list().library().checkSharedDatabase();
    ASSERT_TRUE(untilMissing(false));

    const auto preset = database().getPresetIDForPath(path("User/Mine.qpf"));
    ASSERT_TRUE(preset && database().setTagInGroup(*preset, 1));
    // Reads the mark through a second connection to the file, which proves that it is stored there
    // and not just held by the library.
    const AM_Presets::Database elsewhere(database().file());
    EXPECT_EQ(elsewhere.getTagsInRange(*preset), 1);
    waitUntilReady();
    EXPECT_EQ(in("User"), Texts{"Mine=1"});
}

// The first editor still has its database open when the folder is deleted. The next one must not
// join it but make a new file at the same path, and the second connection at the end finds the
// mark there.
TEST_F(Browsing, NextEditorLeavesADatabaseThatWentWithItsFolder) {
    open();
    const Path file = database().file();
    remove_all(file.parent_path());
    EditorRig next(Skin::page());
    ModulePresetList& list = *ModulePresetList::find(next.viewMan());
    ASSERT_TRUE(next.waitUntil([&] { return list.library().isDatabaseReady(); }));
    EXPECT_EQ(list.tags().addPathsToFavourite({path("User/Mine.qpf")}, 1), 1u);
    const auto preset = list.library().shareDatabase()->getPresetIDForPath(path("User/Mine.qpf"));
    const AM_Presets::Database elsewhere(file);
    EXPECT_EQ(elsewhere.getTagsInRange(preset.value()), 1);
}

TEST_F(Browsing, ADamagedDatabaseIsSetAsideAndItsMarksComeAlong) {
    open();
    const Path file = database().file();
    list().tags().addPathsToFavourite({path("Local/Bass/Wire.qpf")}, 2);
    database().savedSearches().addItem("mine", {}, {});
    const AM_Sqlite::Connection sound = AM_Sqlite::openDatabase(file);
    // Overwrites the root page of one table or index in a copy of the sound database. SQLite
    // numbers pages from 1, so root page 5 would start at byte 4 * 4096 = 16384.
    const auto damageRoot = [&](const char* index) {
        constexpr std::size_t pageSize = 4096;
        std::string bytes = sound.serialize();
        const auto page = static_cast<std::size_t>(queryInt64(
            sound, fmt::format("SELECT rootpage FROM sqlite_master WHERE name='{}'", index)));
        return bytes.replace((page - 1) * pageSize, pageSize, pageSize, 'x');
    };
    // All three contents are made before the loop replaces the file, so each damage starts from
    // the sound state. With idb broken the mark of Wire can still be read; with tagMap or the
    // whole file broken it is lost, but the presets are found again by a scan.
    const struct {
        std::string bytes;
        Texts found;
    } cases[] = {{damageRoot("idb"), {"Deep", "Wire=2"}},
                 {damageRoot("tagMap"), {"Deep", "Wire"}},
                 {std::string(5000, 'x'), {"Deep", "Wire"}}};
    for (const auto& [bytes, found] : cases) {
        // SQLite would apply a log left from the former file to the new content, so both side
        // files have to go first.
        for (const char* log : {"-wal", "-shm"})
            remove(Path(file.native() + log));
        AM_Platform::writeFileSafely(file, bytes);
        // Without the earlier time the file would pass for one still being copied and would be
        // left alone, as the next test shows.
        last_write_time(file,
                        std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
        // The first editor replaces the damaged file and says so. The second finds the new one in
        // order and must stay silent.
        for (const std::size_t told : {1, 0}) {
            EditorRig next(Skin::page());
            ModulePresetList& presets = *ModulePresetList::find(next.viewMan());
            const auto bass = [&] { return presets.tree().findFolder(DbPath("Local/Bass")); };
            ASSERT_TRUE(
                next.waitUntil([&] { return presets.library().isDatabaseReady() && bass(); }));
            ASSERT_EQ(next.user().messages.size(), told);
            if (told > 0) {
                EXPECT_EQ(next.user().messages[0].title, "Preset Database damaged");
            }
            EXPECT_EQ(presets.library().shareDatabase()->file(), file);
            EXPECT_EQ(keysOf(bass()->getPresets()), found);
        }
        // The damaged content must survive byte for byte under another name in the same folder.
        const Texts files = filesBelow(file.parent_path());
        EXPECT_TRUE(std::ranges::any_of(files, [&, &kept = bytes](const std::string& name) {
            return name != file.filename() && readText(file.parent_path() / name) == kept;
        }));
    }
}

TEST_F(Browsing, ADatabaseThatMayStillBeCopiedIsLeftAndMemoryServes) {
    const Path file = rig.dataFolder() / "PresetDatabase/Vantor-1_Presets.presetsdb";
    // Written just before the start, so its time is recent. Unlike the file in the test above, it
    // may be half of a running copy and must not be replaced.
    writeText(file, std::string(5000, 'x'));
    open();
    EXPECT_EQ(boxes(), Texts{"Preset Database not accessible"});
    EXPECT_EQ(in("Local/Bass"), (Texts{"Deep", "Wire"}));
    countAll();

    // Returns the shared pointer, which keeps the database alive after its editor has gone. While
    // the file is in the way, the next editor gets the very database of the first from memory;
    // once it is removed, the database is a file again.
    const auto databaseOfNextEditor = [] {
        EditorRig next(Skin::page());
        return ModulePresetList::find(next.viewMan())->library().shareDatabase();
    };
    EXPECT_EQ(databaseOfNextEditor().get(), &database());
    remove(file);
    EXPECT_EQ(databaseOfNextEditor()->file(), file);
}

TEST_F(Browsing, DiskWithoutFileLocksIsToldOfAtTheFirstStartOnly) {
    // Reports the number of boxes as one digit, or a question mark if the presets are not listed.
    // The second Child starts on the same data and must send 0, so the notice given in the first
    // is remembered beyond it.
    const auto countBoxes = [this](Child& self) {
        diskHasLocks = false;
        open();
        self.send(in("Local/Bass").size() == 2 ? static_cast<char>('0' + boxes().size()) : '?');
    };
    for (const char boxes : {'1', '0'})
        EXPECT_EQ(Child(countBoxes).receive(), boxes);
}

TEST_F(Browsing, AFolderIsRenamedWithItsMarksAfterAnotherProgramsScan) {
    open();
    list().tags().addPathsToFavourite({path("Local/Bass/Wire.qpf")}, 2);
    const auto other = openLibraryAgain();
    // While the other library is installing, the rename has to wait and the folder keeps its old
    // name. It goes through after endInstall(), and the later scan finds Wire under Low with its
    // mark.
    ASSERT_TRUE(other->beginInstall());
    rig.run([&] { folder("Local/Bass").rename("Low"); });
    EXPECT_TRUE(exists(path("Local/Bass"))) << "the scan would find it without its marks";
    other->endInstall();
    ASSERT_TRUE(rig.waitUntil([&] { return exists(path("Local/Low")); }));
    other->startRescan();
    PresetLibrary::tickUntilReady(*other);
    EXPECT_EQ(in("Local/Low"), (Texts{"Deep", "Wire=2"}));
}

TEST_F(Browsing, DataFolderThatComesBackFindsItsPlaceFreeAndItsMarksKept) {
    open();
    list().tags().addPathsToFavourite({path("Local/Bass/Wire.qpf")}, 2);
    const Path away = rig.dataFolder().parent_path() / "away";
    rename(rig.dataFolder(), away);
    // The scan without a data folder must not create it again, or the folder could not be moved
    // back to its place below.
    rescan();
    EXPECT_FALSE(exists(rig.dataFolder()));
    rename(away, rig.dataFolder());
    rescan();
    EXPECT_EQ(in("Local/Bass"), (Texts{"Deep", "Wire=2"}));
}

TEST_F(Browsing, ExpansionLevelAndModuleFoldersAreReadFromTheirNames) {
    open();
    // Words and digits are both accepted: two down gives level 3, and 4 stays 4. The large number
    // 999 also results from 7, and text that cannot be read gives -1.
    for (const auto& [text, level] :
         {std::pair{"two down", 3}, {"all levels", 999}, {"4", 4}, {"7", 999}, {"x", -1}}) {
        rig.viewMan().preferences().setPreference("PresetManager", "Folder Expansion Level", text,
                                                  0, AM_PreferenceType::view);
        EXPECT_EQ(list().tree().getFolderExpansionLevel(), level) << text;
    }
    // A trailing number, a leading Mod and whatever follows a slash are dropped, so numbered
    // modules of one kind share a folder.
    for (const auto& [module, name] :
         {std::pair{"Osc 2", "Osc"}, {"Mod Envelope 1", "Envelope"}, {"Filter/LP", "Filter"}})
        EXPECT_EQ(modulePresetFolderName(module), name);
}

}  // namespace Browsing_test
