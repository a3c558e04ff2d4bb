// A data folder on a disk that is pulled and connected again while the editor is open.
#include "AM_Files/AM_DataFolder_Search.h"
#include "AM_View/Controls/browser/AM_View_PresetTagger.h"
#include "AM_View/Controls/browser/BrowserTest.h"

namespace AbsentDisk_test {

class AbsentDisk : public BrowserTest {
protected:
    void browseMine() {
        browse();
        ASSERT_TRUE(writeDataPathToRegistry("Vantor-1", rig.dataFolder()));
        rig.click(folderRow("User"));
        rig.click(row("Mine"));
        rig.click("Edit tags");
        database = list().library().shareDatabase()->file();
    }
    void pull() { rename(rig.dataFolder(), away); }
    // What was open stays with the old disk, which refuses all that is written to it.
    void connect() {
        copy(away, rig.dataFolder(), std::filesystem::copy_options::recursive);
        for (const Path& folder : {database.parent_path(), path("Local"), path("User")})
            last_write_time(folder,
                            std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
        AM_Sqlite::openDatabase(away / database.lexically_relative(rig.dataFolder()))
            .execute("DROP TABLE globals;");
    }
    bool isMono() { return readText(path("User/Mine.qpf")).find("'Mono'") != std::string::npos; }
    void tagAsMono() {
        rig.click(
            rig.control<AM_View_PresetTagger>("Features tagger").findCell("Mono").value().centre());
        finish();
    }
    void finish() {
        ASSERT_TRUE(rig.waitUntil([&] { return !rig.viewMan().prompts().getModal().isWaiting(); }));
    }

    const Path away = rig.dataFolder().parent_path() / "away";
    Path database;
};

TEST_F(AbsentDisk, TheFirstClickAfterItsReturnSaves) {
    browseMine();
    EditorRig other(EditorRig::shippedSkin);
    setSound(66);
    pull();
    for (const unsigned keys : {0u, unsigned{AM_Modifier::alt}}) {
        rig.click("Save", keys);
        EXPECT_EQ(boxes(), Texts{"Data folder missing"});
    }
    connect();
    rig.click("Save", AM_Modifier::alt);
    finish();
    EXPECT_EQ(boxes(), Texts());
    other.user().answerDialog("Save", {{"NameText", "New"}});
    other.click("Save");
    EXPECT_TRUE(other.waitUntil([&] { return exists(path("User/New.qpf")); }));
    setSound(5);
    ASSERT_TRUE(load("User/Mine.qpf"));
    EXPECT_EQ(sound(), 66);
}

TEST_F(AbsentDisk, TagsAndMarksAreRefusedUntilItsReturn) {
    browseMine();
    const auto picture = rig.snapshot(rig.control("TagPane").getBounds());
    pull();
    tagAsMono();
    EXPECT_EQ(boxes(), Texts{"Data folder missing"});
    EXPECT_EQ(rig.getText("PCore:MetaF"), "");
    EXPECT_EQ(rig.snapshot(rig.control("TagPane").getBounds()), picture);
    choose(row("Mine"), "Mark as Favourite 1");
    EXPECT_EQ(boxes(), Texts{"Data folder missing"});

    connect();
    tagAsMono();
    EXPECT_EQ(boxes(), Texts());
    EXPECT_TRUE(isMono());
}

TEST_F(AbsentDisk, ItsReturnRaisesNoAlarm) {
    browseMine();
    pull();
    list().library().checkFileExists(path("User/Mine.qpf"), false);
    rig.tick(2);
    connect();
    EXPECT_EQ(boxes(), Texts());
    rig.click(folderRow("User"));
    waitUntilReady();
    EXPECT_EQ(boxes(), Texts());
    EXPECT_TRUE(rig.waitUntil([&] { return rows() == Texts{"Mine"}; }));
}

}  // namespace AbsentDisk_test
