// Lists that are made on a thread. No tick falls between the start of a listing and what a case
// does meanwhile, so it doesn't matter how quick that thread is.
#include "AM_View/Controls/browser/BrowserTest.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "presets/lists/CurrentPreset.h"
#include "presets/lists/LibraryFiles.h"
#include "presets/lists/PresetLoading.h"
#include "presets/lists/PresetSaving.h"
#include "presets/lists/PresetTagging.h"
#include "presets/lists/ShownPresets.h"

namespace LongLists_test {

class LongLists : public BrowserTest {
protected:
    static constexpr std::size_t count = 2500;

    void SetUp() override {
        for (std::size_t number = 1; number <= count; ++number)
            writeText(many(number), "#AM=Vantor-1\n#Vers=10000\n#cm=main\nCcOp=100\n");
        browse();
    }
    Path many(std::size_t number) {
        return path("User/Many/Sound " + std::to_string(number) + ".qpf");
    }
    void tickUntilListed() {
        ASSERT_TRUE(list().shown().isListing());
        ASSERT_TRUE(rig.waitUntil([&] { return !list().shown().isListing(); }));
    }
    PresetListItem::Data selectedRecord() {
        return list().shown().getSelectedItems().at(0)->data();
    }
    bool showsRow(std::string_view name) { return selector().getBounds().contains(row(name)); }
};

TEST_F(LongLists, ComeWholeOnALaterTickUnlessAnotherFolderIsShownMeanwhile) {
    load("User/Many/Sound 500.qpf");
    EXPECT_EQ(std::tuple(shown(), rows().size()), std::tuple("/User/Many", 0));
    tickUntilListed();
    EXPECT_EQ(rows(), in("User/Many"));
    EXPECT_EQ(selected(), Texts{"Sound 500"});
    EXPECT_TRUE(showsRow("Sound 500"));
    EXPECT_TRUE(rig.isPictureCurrent());

    for (const char* place : {"Author/[no Author]", "User/Many", "Tags/[no Tags]", "Local/Bass"})
        show(place);
    EXPECT_FALSE(list().shown().isListing());
    EXPECT_EQ(rows(), (Texts{"Deep", "Wire"}));

    rig.click("_SearchButton");
    list().shown().awaitRows();
    EXPECT_EQ(rows().size(), count + 4);
    searchFor("wire");
    list().shown().awaitRows();
    EXPECT_EQ(rows(), Texts{"Wire"});

    show("User/Many");
    rig.close();
}

TEST_F(LongLists, ARefreshKeepsRowsAndSelectionUntilTheNewOnesAreThere) {
    show("User/Many");
    list().shown().selectAll();
    tickUntilListed();
    rig.wheel(selector(), -7);
    list().tags().addPathsToFavourite({many(1)}, AM_Presets::junkMark);
    list().tags().addPathsToFavourite({many(3)}, 2);
    EXPECT_EQ(std::tuple(rows().size(), list().shown().countSelected()), std::tuple(count, count));
    list().shown().deselectItem(*list().shown().findDisplayedItem(many(2)), true);
    tickUntilListed();
    EXPECT_EQ(rows().at(1), "Sound 3=2");
    EXPECT_EQ(std::tuple(selected().front(), list().shown().countSelected()),
              std::tuple("Sound 3", count - 2));
    EXPECT_EQ(selector().getFirstVisible(), 7);
}

TEST_F(LongLists, WhoeverNeedsTheRowsGetsTheNewOnes) {
    load("User/Many/Sound 1.qpf");
    list().loading().selectNextPreset();
    EXPECT_EQ(list().current().getCurrentName(), "Sound 2");
    list().tags().addPathsToFavourite({many(3)}, AM_Presets::junkMark);
    list().loading().selectNextPreset();
    EXPECT_EQ(list().current().getCurrentName(), "Sound 4");
    load("User/Mine.qpf");
    list().loading().selectNextPreset();
    EXPECT_EQ(list().current().getCurrentName(), "Sound 1");

    const vec2 seen = row("Sound 6");
    list().tags().addPathsToFavourite({many(5)}, AM_Presets::junkMark);
    rig.press(seen);  // a click would tick first
    rig.release();
    EXPECT_EQ(list().current().getCurrentName(), "Sound 6");

    ASSERT_TRUE(list().files().renamePreset(selectedRecord(), "Zenith"));
    tickUntilListed();
    EXPECT_EQ(selected(), Texts{"Zenith"});
    EXPECT_TRUE(showsRow("Zenith"));

    // At once, so that it can't replace a later sound.
    list().files().duplicatePreset({selectedRecord()});
    EXPECT_EQ(std::tuple(list().current().getCurrentName(), selected()),
              std::tuple("Zenith 2", Texts{"Zenith 2"}));

    ASSERT_TRUE(list().saving().savePatch("Apex", {}));
    tickUntilListed();
    EXPECT_EQ(selected(), Texts{"Apex"});
    EXPECT_TRUE(showsRow("Apex"));
}

TEST_F(LongLists, WhatWaitedForOneFolderLeavesTheNextAlone) {
    show("User/Many");
    list().shown().selectAll();
    show("Local/Bass");
    EXPECT_EQ(selected(), Texts{});

    show("User/Many");
    ASSERT_TRUE(list().saving().savePatch("Apex", {}));
    show("Local/Bass");
    EXPECT_EQ(shown(), "/Local/Bass");
}

TEST_F(LongLists, ComeAlsoWhenTheDatabaseFileHasBeenDeleted) {
    // At a stroke: a thread that counts may still be making files in it.
    rename(rig.dataFolder() / "PresetDatabase", rig.dataFolder() / "Deleted");
    show("User/Many");
    list().shown().awaitRows();
    EXPECT_EQ(rows().size(), count);
}

TEST_F(LongLists, AProjectFindsItsPresetAmongThem) {
    show("Author/[no Author]");
    load("User/Many/Sound 9.qpf");
    const std::string project = rig.player().engine.states().getStateInfo();
    load("Local/Bass/Deep.qpf");
    rig.close();
    rig.player().engine.states().setStateInfo(project, LoadMode::fullState);
    open();
    list().shown().awaitRows();
    EXPECT_EQ(std::tuple(shown(), selected()), std::tuple("/Author/[no Author]", Texts{"Sound 9"}));
}

}  // namespace LongLists_test
