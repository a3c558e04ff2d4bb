// Changes between scans: by the browser, by an install, and by events of the file system.
#include "LibraryTest.h"

namespace Edits_test {

using namespace AM_Presets;
using enum AM_FilesystemObserver::ItemKind;

class Edits : public LibraryTest {
protected:
    void SetUp() override {
        library.add("User/Pads/A.qpf", {.bank = "One", .features = "Mono"});
        library.add("User/Pads/Soft/B.qpf", {.bank = "One"});
        library.add("User/Pads2/A.qpf");
        reopen();
        database->setTagInGroup(idOf("User/Pads/A.qpf"), 3);
        database->addDelegate(log);
    }
    std::filesystem::path path(std::string_view item) const { return library.folder / item; }

    NoticeLog log;
};

TEST_F(Edits, FoldersTakeWhatLiesBelowThemAndNoMore) {
    const DbPath odd("/User/P*d's [?]");
    library.add("User/Pod's x/C.qpf");
    rescan();
    ASSERT_TRUE(database->moveFolder(DbPath("/User/Pads"), odd, false));
    EXPECT_EQ(namesOf(database->queryPresetList(buildFolderPresetsQuery("", true, odd))),
              (Texts{"A", "B"}));
    EXPECT_EQ(database->queryCount(buildTaggedPresetsCountQuery(tag("Mono"), false, odd)), 1u);
    EXPECT_EQ(database->queryCountBound(buildFolderPresetsCountQuery("bank=?", false, {}), {"One"}),
              2u);
    EXPECT_EQ(namesOf(database->queryPresetList(buildDuplicateNamesQuery({}))), (Texts{"A", "A"}));
    EXPECT_EQ(database->queryFolderPaths(odd), (std::vector{odd, odd.join("Soft")}));
    ASSERT_TRUE(database->moveFolder(odd, DbPath("/User/Pads"), false));

    EXPECT_FALSE(database->removeFolder(DbPath::root()));
    EXPECT_TRUE(database->removeFolder(DbPath("/User/P*")));
    EXPECT_TRUE(database->removeFolder(DbPath("/User/Pads")));
    EXPECT_EQ(rows(), (Texts{"/User/Pads2/A.qpf", "/User/Pod's x/C.qpf"}));
    EXPECT_EQ(database->queryCount("SELECT COUNT(*) FROM tagMap"), 0u);
    EXPECT_EQ(outline(*database->folderTree()), "Local User(Pads2 Pod's x)");
}

TEST_F(Edits, AFileIsFoundWhereverItsMovesHaveLed) {
    using testing::Contains;
    const auto places = [&](std::string_view file) {
        Texts found;
        for (const DbPath& place : database->findPlaces(DbPath(file)))
            found.push_back(place.withForwardSlashes());
        return found;
    };
    const auto moveFolder = [&](std::string_view from, std::string_view to) {
        ASSERT_TRUE(database->moveFolder(DbPath(from), DbPath(to), false));
    };
    // Two swap their names, while their folder goes back and forth.
    const PresetID first = idOf("User/Pads/A.qpf");
    const PresetID second = database->addPresetFile(library.add("User/Pads/B.qpf")).value();
    database->renamePreset(first, "%_*");
    moveFolder("User/Pads", "User/P_ds's");
    database->renamePreset(second, "A");
    moveFolder("User/P_ds's", "User/Pads");
    database->renamePreset(first, "B");
    EXPECT_THAT(places("User/Pads/A.qpf"), Contains("/User/Pads/B.qpf"));
    EXPECT_THAT(places("User/Pads/B.qpf"), Contains("/User/Pads/A.qpf"));

    // Into a folder that takes its old name
    moveFolder("User/Pads", "User/Box/Pads");
    moveFolder("User/Box", "User/Pads");
    EXPECT_THAT(places("User/Pads/A.qpf"), Contains("/User/Pads/Pads/B.qpf"));

    // What was undone has moved nothing.
    EXPECT_FALSE(database->changeTogether([&] {
        moveFolder("User/Pads2", "User/Else");
        return false;
    }));
    EXPECT_EQ(places("User/Pads2/A.qpf"), Texts{"/User/Pads2/A.qpf"});

    // Years later
    database->changeTogether([&] {
        for (int count = 0; count < 5'000; ++count) {
            moveFolder("User/X", "User/Y");
            moveFolder("User/Y", "User/X");
        }
        return true;
    });
    EXPECT_EQ(database->queryCount("SELECT COUNT(*) FROM moves"), 10'000u);
    EXPECT_EQ(places("User/Pads/A.qpf"), Texts{"/User/Pads/A.qpf"});
}

TEST_F(Edits, RereadingKeepsIDAndMarkEvenWhenItFails) {
    const PresetID id = idOf("User/Pads/A.qpf");
    const auto preset = library.add("User/Pads/A.qpf", {.features = "Glide"});
    EXPECT_TRUE(database->updatePresetFromFile(id, preset));
    EXPECT_EQ(log.take(), "presets folders ");
    EXPECT_EQ(database->addPresetFile(preset), id);
    remove(preset);
    EXPECT_FALSE(database->updatePresetFromFile(id, preset));
    EXPECT_EQ(found("#Glide #Favourite 3"), Texts{"A"});
    EXPECT_EQ(found("#Mono"), Texts());
    EXPECT_EQ(rows().size(), 3u);
}

// Another program scans meanwhile, so the database hasn't heard of the second one.
TEST_F(Edits, ATagBringsBackNoTextsOfAFileThatWasSavedTwiceWithinASecond) {
    const auto start = std::chrono::floor<std::chrono::seconds>(
        std::filesystem::file_time_type::clock::now() - std::chrono::minutes(1));
    const auto save = [&](const char* notes, int milliseconds) {
        const auto file = library.add("User/Pads/A.qpf", {.description = notes});
        last_write_time(file, start + std::chrono::milliseconds(milliseconds));
        return file;
    };
    const PresetID id = database->addPresetFile(save("older", 100)).value();
    save("newer", 900);
    EXPECT_TRUE(database->removeTag(id, tag("Glide")) && database->addTag(id, tag("Mono")));
    EXPECT_EQ(database->getPresetMeta(id).desc, "newer");
    EXPECT_TRUE(database->addTag(id, tag("Glide")) && database->hasTag(id, tag("Mono")))
        << "it was read anew in spite of its newest tag";
}

TEST_F(Edits, NewPresetsInheritNothingAndLetterCasePartsFiles) {
    const PresetID gone = database->addPresetFile(library.add("User/Gone.qpf")).value();
    database->setTagInGroup(gone, 1);
    database->deletePreset(gone, true);
    EXPECT_FALSE(database->addTag(gone + 1, tag("Mono")));

    EXPECT_FALSE(database->getPresetIDForPath(library.add("User/Pads/a.qpf")));
    const PresetID added = database->addPresetInFolder(path("User/Pads"), "a", ".qpf").value();
    EXPECT_FALSE(database->getTagsInRange(added) || database->hasTag(added, tag("Mono")));
    EXPECT_NE(idOf("User/Pads/A.qpf"), idOf("User/Pads/a.qpf"));
    EXPECT_TRUE(database->getPresetID("b", ".qpf", DbPath("/User/Pads/Soft")));
    EXPECT_EQ(database->findPresets("A", ".qpf").size(), 2u);
    EXPECT_FALSE(database->addPresetFile(library.add("UserOld/C.qpf")));
}

TEST_F(Edits, TextsAndTagsChangeOneByOneOrTogether) {
    const PresetID id = idOf("User/Pads/Soft/B.qpf");
    database->renamePreset(id, "Bee's");
    database->setPresetPath(id, DbPath("/Local"));
    database->setMetaValue(id, MetaField::usage, "gently");
    database->renameMetaValue(MetaField::bank, "One", "Two");
    EXPECT_FALSE(database->setMetaValue(id, MetaField::path, "x"));
    EXPECT_EQ(found("bank=Two use=gently"), Texts{"Bee's"});
    EXPECT_EQ(database->getPresetPath(id), DbPath("/Local"));

    int accepted = 0;
    for (const char* category : {"Bass", "Lead"})
        for (const AM_Tags::Tag& each : database->tagDescription().findGroupByName(category)->tags)
            accepted += database->addTag(id, each.tagID);
    EXPECT_EQ(accepted, 10);
    EXPECT_TRUE(database->addTag(id, tag("Bass")) && database->addTag(id, tag("Mono")));
    EXPECT_FALSE(database->changeTogether([&] { return !database->removeTag(id, tag("Mono")); }));
    EXPECT_EQ(countTags(id), 11u);
    database->removeTagRange(id, firstDescriptionTag, tag("Mono") - 1);
    EXPECT_EQ(countTags(id), 1u);
    EXPECT_FALSE(database->checkSharedDatabase()) << "its own changes";
}

TEST_F(Edits, InstallCountsAsAScanAndKeepsMarks) {
    ASSERT_TRUE(database->beginInstall());
    EXPECT_FALSE(database->canWrite() || database->startRescan());
    std::string progress;
    std::thread([&] {
        database->addPresetsFromInstall(
            {library.add("User/Pads/A.qpf", {.bank = "New"})},
            {library.add("Local/Set/C.qpf", {.bank = "New"}), library.add("Local/Set/._C.qpf")},
            [&](std::size_t last, std::size_t index) {
                progress += std::to_string(index) + '/' + std::to_string(last) + ' ';
            });
        database->endInstall();
    }).join();
    library.tickUntilReady(*database);
    EXPECT_EQ(progress + log.take(), "0/2 1/2 2/2 state2 state6 ");
    EXPECT_EQ(found("bank=New"), (Texts{"A", "C"}));
    EXPECT_EQ(found("#Favourite 3"), Texts{"A"});

    library.add("Local/Copy/Deep/D.qpf");
    EXPECT_TRUE(database->addPresetsInFolder(path("Local")));
    EXPECT_EQ(rows().size(), 5u);
}

TEST_F(Edits, ADelegateHearsItsOwnEchoAloneAndMayLeaveWhileItIsTold) {
    NoticeLog other, leaving;
    database->addDelegate(other);
    database->addDelegate(leaving);
    log.onState = [&](Database& told) {
        told.notifyPresetsChanged(&log);
        told.removeDelegate(leaving);
    };
    database->beginInstall();
    database->notifyPresetsChanged(&log);
    EXPECT_EQ(log.take(), "state2 presets presets ");
    EXPECT_EQ(other.take(), "state2 presets ");
    EXPECT_EQ(leaving.take(), "");
}

TEST_F(Edits, FileEventsAreAppliedAndToldOnce) {
    database->onChangesBegin();
    database->onFileCreated(library.add("User/New.qpf"), file);
    database->onFileModified(library.add("User/New.qpf", {.author = "Ann"}), file);
    rename(path("User/Pads/A.qpf"), path("Local/Z.qpf"));
    database->onFileMoved(path("User/Pads/A.qpf"), path("Local/Z.qpf"), file);
    rename(path("User/Pads2/A.qpf"), path("User/Pads2/A.bkp"));
    database->onFileRenamed(path("User/Pads2/A.qpf"), path("User/Pads2/A.bkp"), file);
    rename(path("User/Pads"), path("User/Beds"));
    database->onFileRenamed(path("User/Pads"), path("User/Beds"), folder);
    EXPECT_EQ(log.take(), "");
    database->onFilesChanged(false);
    EXPECT_EQ(log.take(), "tree presets folders ");
    EXPECT_EQ(rows(), (Texts{"/Local/Z.qpf=3", "/User/Beds/Soft/B.qpf", "/User/New.qpf"}));
    EXPECT_EQ(found("Ann"), Texts{"New"});

    database->onChangesBegin();
    remove_all(path("User/Beds"));
    database->onFileRemoved(path("User/Beds"), folder);
    database->onFileCreated(library.add("User/More/M.qpf").parent_path(), folder);
    database->onFilesChanged(false);
    library.tickUntilReady(*database);
    EXPECT_EQ(rows(), (Texts{"/Local/Z.qpf=3", "/User/More/M.qpf", "/User/New.qpf"}));
    EXPECT_EQ(outline(*database->folderTree()), "Local User(More Pads2)");
}

TEST_F(Edits, FileEventsDuringAScanBringAnotherScan) {
    database->beginInstall();
    database->onChangesBegin();
    database->onFileCreated(library.add("User/Late.qpf"), file);
    database->onFilesChanged(false);
    EXPECT_EQ(found("Late"), Texts());
    database->endInstall();
    library.tickUntilReady(*database);
    EXPECT_EQ(found("Late"), Texts{"Late"});
}

}  // namespace Edits_test
