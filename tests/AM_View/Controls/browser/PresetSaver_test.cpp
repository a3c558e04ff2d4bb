// The saver of the whole sound, and those of modules.
#include "AM_View/Controls/browser/AM_View_PresetSaver.h"
#include "AM_View/Controls/browser/BrowserTest.h"

namespace PresetSaver_test {

using testing::ElementsAre;
using Saver = BrowserTest;

TEST_F(Saver, SavesTheSoundWithItsTexts) {
    browse();
    setSound(66);
    rig.user().answerDialog(
        "Save", {{"NameText", " Ne\x07w "}, {"AuthorText", "Di"}, {"UsageText", "Hold"}});
    rig.click("Save");
    rig.tick();
    EXPECT_THAT(rows(), ElementsAre("Mine", "New"));
    EXPECT_THAT(in("Author/Di"), ElementsAre("New"));
    EXPECT_EQ(rig.viewMan().getPreferencesAuthor(), "Di");

    setSound(67);
    rig.click("Save", AM_Modifier::alt | AM_Modifier::control);
    EXPECT_EQ(sound(), 40);
    rig.click(row("New"));
    EXPECT_EQ(sound(), 67);
    EXPECT_EQ(rig.getText("PCore:MetaH"), "Hold");
}

TEST_F(Saver, AFailedSaveKeepsTheTextsOfBefore) {
    open();
    rig.dropFiles("Save", {path("Local/Bass/Deep.qpf")});
    EXPECT_EQ(sound(), 10);
    rig.user().answerDialog("Save", {{"NameText", "a/b"}, {"AuthorText", "Di"}});
    rig.click("Save");
    EXPECT_EQ(boxes().size(), 1u);
    EXPECT_EQ(rig.getText("PCore:MetaA"), "Ann");
    EXPECT_EQ(list().getCurrentName(), "Deep");
}

TEST_F(Saver, OffersTheFormatsThatTheHostCanUse) {
    open();
    choose("Save", "qpf extended");
    EXPECT_THAT(rig.user().menuLines(),
                ElementsAre("native [disabled]", "qpf [x]", "qpf extended", "-", "Tag this Patch"));
    EXPECT_EQ(rig.get("PCore:PForm"), 2);
}

TEST_F(Saver, AModuleIsSavedCopiedAndBrowsed) {
    open();
    const std::string first = "MPreset:Seq1", second = "MPreset:Seq2";
    rig.click({276, 32});  // the tab "Play"
    const std::string listName = rig.parameter(first).longName;
    rig.set("Seq1:NumStps", 5);
    rig.user().answerDialog("Save", {{"NameText", "Five"}});
    choose(first, "Save " + listName + " settings");
    EXPECT_EQ(rig.control<AM_View_PresetSaver>(first).getShownText(), "Five");

    choose(first, "Copy");
    const float before = rig.get("Seq2:NumStps");
    choose(second, "Paste");
    EXPECT_EQ(rig.get("Seq2:NumStps"), 5);
    EXPECT_EQ(rig.getText(second), "Five");
    rig.key('z', AM_Modifier::alt);
    EXPECT_EQ(rig.get("Seq2:NumStps"), before);

    rig.set("Seq1:NumStps", 9);
    rig.click(first);
    rig.click(second);
    ASSERT_TRUE(rig.control("Module presets").isVisible());
    EXPECT_EQ(tree("_PresetFolders").getListName(), rig.parameter(second).longName);
    rig.click(row("Five", "_ModulePresets"));
    EXPECT_EQ(rig.get("Seq2:NumStps"), 5);
    EXPECT_EQ(rig.get("Seq1:NumStps"), 9);
    EXPECT_TRUE(rig.isPictureCurrent());
    rig.click(second);
    EXPECT_FALSE(rig.control("Module presets").isVisible());
}

}  // namespace PresetSaver_test
