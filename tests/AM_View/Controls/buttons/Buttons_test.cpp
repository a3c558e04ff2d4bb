// Buttons of all kinds, worked with the mouse.
#include "AM_View/Controls/buttons/AM_StateButton.h"
#include "AM_View/Controls/buttons/AM_View_Button.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/manager/AM_ViewKeys.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "support/editor/ControlChecks.h"

namespace Buttons_test {

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

constexpr uint32_t lit = 0xFFA000FF;
constexpr uint32_t dark = 0x101010FF;

std::string button(const std::string& name, float x, const std::string& parameter = {}) {
    return Skin::control("Button On-Off", name, {x, 10, 40, 20}) + Skin::slotColour(name, 0, dark) +
           Skin::slotColour(name, 3, lit) +
           (parameter.empty() ? "" : Skin::parameter(name, "Button Value", parameter));
}

TEST(Button, TogglesAsOneGestureAndFollowsTheHost) {
    EditorRig rig(Skin::page() + button("Saw", 10, "LFO:Saw"));
    rig.takeHostCalls();
    rig.click("Saw");
    EXPECT_THAT(rig.takeHostCalls(), ElementsAre("begin LFO:Saw", "edit LFO:Saw", "end LFO:Saw"));
    EXPECT_EQ(rig.pixel("Saw"), lit);
    rig.set("LFO:Saw", 0);
    EXPECT_EQ(rig.pixel("Saw"), dark);

    rig.doubleClick("Saw");  // two clicks, and two steps to undo
    EXPECT_EQ(rig.get("LFO:Saw"), 0);
    rig.run([&] { rig.viewMan().history().undo(); });
    EXPECT_EQ(rig.get("LFO:Saw"), 1);

    rig.rightClick("Saw");
    EXPECT_EQ(rig.get("LFO:Saw"), 1);
    EXPECT_THAT(rig.user().menuLines(), AllOf(Contains("MIDI Learn"), Not(Contains("Push Only"))));
}

TEST(Button, PushLastsThreeTicksOrAsLongAsItIsHeld) {
    EditorRig rig(Skin::page() + button("Push", 10, "LFO:Saw") +
                  Skin::property("Push", "PushOnly", "Yes", 1));
    rig.press("Push");
    rig.viewMan().pointer().handleMouseUp({30, 20});  // before the next tick
    EXPECT_EQ(rig.get("LFO:Saw"), 1);
    rig.tick(3);
    EXPECT_EQ(rig.get("LFO:Saw"), 0);

    rig.press("Push");
    rig.tick(10);
    EXPECT_EQ(rig.get("LFO:Saw"), 1);
    rig.release();
    EXPECT_EQ(rig.get("LFO:Saw"), 0);

    rig.press("Push");
    rig.close();
    EXPECT_EQ(rig.get("LFO:Saw"), 0);
}

TEST(Button, AShortPushLeavesNoUndoStepAndEndsWithTheEditor) {
    EditorRig rig(Skin::page() + button("Push", 10, "LFO:Saw") +
                  Skin::property("Push", "PushOnly", "Yes", 1));
    rig.press("Push");
    rig.viewMan().pointer().handleMouseUp({30, 20});
    EXPECT_EQ(rig.viewMan().history().getUndoHistory().getUndoStep(), nullptr);
    ASSERT_EQ(rig.get("LFO:Saw"), 1);
    rig.close();
    EXPECT_EQ(rig.get("LFO:Saw"), 0);
}

TEST(Button, MirrorsSelectValuesOfTheirMaster) {
    EditorRig rig(Skin::page() + button("One", 10, "LFO:SyncT") + button("Five", 60) +
                  Skin::property("One", "isMaster", "YES") +
                  Skin::property("Five", "master", "One") + Skin::property("Five", "onValue", "5"));
    rig.click("Five");
    rig.click("Five");
    EXPECT_EQ(rig.get("LFO:SyncT"), 5);
    EXPECT_EQ(rig.pixel("Five"), lit);
    rig.set("LFO:SyncT", 1);
    EXPECT_EQ(rig.pixel("Five"), dark);
    EXPECT_EQ(rig.pixel("One"), lit);
}

TEST(Button, OpensAnOverlayAndFollowsIt) {
    EditorRig rig(
        Skin::page() + button("Open", 10) + Skin::control("Pane", "Overlay", {0, 100, 200, 100}) +
        Skin::slotColour("Overlay", 0, 0x0000FFFF) +
        Skin::property("Overlay", "hideOnInit", "YES") + Skin::property("Overlay", "Z Layer", "5") +
        Skin::property("Open", "clientpane", "Overlay", 1));
    EXPECT_EQ(rig.pixel({100, 150}), Skin::pageColour);
    rig.click("Open");
    EXPECT_EQ(rig.pixel({100, 150}), 0x0000FFFFu);
    EXPECT_EQ(rig.pixel("Open"), lit);

    rig.control("Overlay").setVisibleForLayer(false);
    EXPECT_EQ(rig.pixel("Open"), dark);
    rig.click("Open");
    EXPECT_TRUE(rig.control("Overlay").isVisible());
    rig.control("Overlay").deleteLater();
    rig.tick(2);
    rig.click("Open");
    EXPECT_TRUE(rig.isPictureCurrent());
}

class Book : public AM_ViewControl, public View_AbstractButtonActionProvider {
public:
    static const AM_ControlType type;
    Book(AM_ViewMan& viewMan, const AM_Rect& bounds)
        : AM_ViewControl(viewMan, bounds, type),
          View_AbstractButtonActionProvider(static_cast<AM_ViewControl&>(*this)) {
        offerButtonAction("next Page", View_ButtonAction::Scope::control, [this] { ++page; });
        offerButtonAction("close", View_ButtonAction::Scope::type, [this] { page = 0; });
    }
    View_AbstractButtonActionProvider* getButtonActionProvider() override { return this; }
    int page = 0;
};
const AM_ControlType Book::type = AM_ControlType::of<Book>("Book", {10, 10});

TEST(Button, RunsActionsWhileTheirProviderLives) {
    EditorRig rig(Skin::page() + Skin::control("Book", "Left", {0, 50, 9, 9}) +
                      Skin::control("Book", "Right", {20, 50, 9, 9}) + button("Next", 10) +
                      Skin::property("Next", "buttonAction", "Left->next Page") +
                      Skin::property("Next", "buttonAction", "Left next Page"),
                  {.types = {&Book::type}});
    rig.user().choose("Button Actions/Right:next Page");
    rig.run([&] { rig.control("Next").showEditMenu({}); });
    EXPECT_THAT(rig.user().menuLines(), Contains("Button Actions/Left:next Page [x]"));
    EXPECT_EQ(std::ranges::count(rig.user().menuLines(), "Button Actions/Book:close"), 1);
    rig.click("Next");
    EXPECT_EQ(rig.control<Book>("Left").page, 1);

    rig.control("Left").deleteLater();
    rig.tick(2);
    rig.click("Next");
    EXPECT_EQ(rig.control<Book>("Right").page, 2);
    EXPECT_THAT(recordsOfPage(rig), AllOf(HasSubstr("'Right->next Page'"), Not(HasSubstr("Left"))));
}

TEST(Button, HelpMenuFindsTheGuideAndCopiesTheBuild) {
    const std::string skin =
        Skin::page() + button("Help", 10) + Skin::property("Help", "ActionID", "5F776562", 1);
    EditorRig rig(skin, {.files = {{"Documentation/A user guide.pdf", ""},
                                   {"Documentation/B user guide.pdf", ""}}});
    rig.click("Help");
    EXPECT_THAT(rig.user().menuLines(), ElementsAre("Docs Folder", "-", "Install Soundset..."));

    std::filesystem::remove(rig.dataFolder() / "Documentation/B user guide.pdf");
    rig.user().choose("Copy Build Information");
    rig.click("Help", AM_Modifier::shift);
    EXPECT_THAT(rig.user().menuLines(), Contains("User Guide"));
    EXPECT_THAT(rig.clipboardText().value_or(""), HasSubstr("plugin: Vantor-1 version: 1.1.3"));
}

TEST(Radio, FlipsTheBitsThatTheMaximumHas) {
    // The maximum 23 has the bits 1, 2, 4 and 16.
    EditorRig rig(Skin::page() + Skin::control("Radio/Buttongroup", "Bits", {10, 0, 40, 100}) +
                  Skin::slotColour("Bits", 0, dark) + Skin::slotColour("Bits", 3, lit) +
                  Skin::parameter("Bits", "Radio 1", "LFO:SyncT") +
                  Skin::parameter("Bits", "Radio 3", "LFO:Saw"));
    rig.set("LFO:SyncT", 2);
    rig.click({30, 70});
    rig.click({30, 30});
    rig.click({30, 99});
    EXPECT_EQ(rig.get("LFO:SyncT"), 16);
    EXPECT_EQ(rig.get("LFO:Saw"), 1);
    EXPECT_EQ(rig.pixel({30, 70}), lit);
    EXPECT_EQ(rig.pixel({30, 30}), dark);
}

TEST(SizeMenu, SizeChosenOnSwitchOrPaneIsKeptWithTheInstance) {
    EditorRig rig(Skin::page() + Skin::control("GSwitch", "Size", {10, 10, 40, 20}));
    for (const auto& [spot, entry, scale] : {std::tuple{RigSpot("Size"), "120% - 480 x 360", 1.2f},
                                             {RigSpot(200, 200), "70% - 280 x 210", 0.7f}}) {
        rig.user().choose(entry);
        rig.rightClick(spot);
        rig.close();
        rig.open();
        EXPECT_FLOAT_EQ(rig.viewMan().getScale(), scale);
    }
    rig.user().choose("Smooth Text");
    rig.rightClick({200, 200});
    rig.rightClick({200, 200});
    EXPECT_THAT(rig.user().menuLines(),
                AllOf(Contains("70% - 280 x 210 [x]"), Contains("Smooth Text")));
}

struct Owner : AM_View_MenuDelegate, AM_View_MouseDelegate, AM_View_ProgressDelegate {
    bool mouseDown(AM_ViewControl&, vec2, unsigned) override { return ++presses; }
    void mouseUp(AM_ViewControl&, vec2) override { ++releases; }
    float getProgress(AM_ViewControl&) override { return 0.25f; }
    int presses = 0;
    int releases = 0;
};

TEST(StateButton, AsksItsDelegatesAndShowsProgress) {
    EditorRig rig(Skin::page() + Skin::control("StateButton", "Chip", {0, 0, 100, 20}));
    auto& chip = rig.control<AM_StateButton::Control>("Chip");
    const AM_Colour ground(AM_RGBA::fromPacked(dark));
    const AM_Colour done(AM_RGBA::fromPacked(lit));
    Owner owner;
    chip.menuDelegate = &owner;
    chip.mouseDelegate = &owner;
    chip.progressDelegate = &owner;
    chip.states.push_back({.background = &ground, .progress = &done});
    chip.setCurrentState(1);
    EXPECT_EQ(rig.pixel({24, 10}), lit);
    EXPECT_EQ(rig.pixel({25, 10}), dark);
    chip.setCurrentState(2);
    EXPECT_EQ(rig.pixel({25, 10}), Skin::pageColour);

    rig.rightClick("Chip");  // the menu delegate declines
    EXPECT_EQ(owner.presses, 1);
    EXPECT_EQ(owner.releases, 1);
}

TEST(KeyFocusVisualizer, BracketsGlideToTheControlThatHasTheKeys) {
    EditorRig rig(Skin::page() + button("Saw", 20, "LFO:Saw") + button("Square", 220, "LFO:Sqre") +
                  Skin::control("KeyFocusViz", "Keys", {10, 200, 30, 30}) +
                  Skin::slotColour("Keys", 4, lit));
    EXPECT_FALSE(rig.viewMan().keys().isShowKeyFocus());
    rig.click("Keys");
    rig.click("Saw");
    EXPECT_EQ(rig.pixel({16, 6}), lit);
    rig.key(AM_Key::right);
    rig.tick(4);
    EXPECT_EQ(rig.pixel({16, 6}), Skin::pageColour);
    EXPECT_EQ(rig.pixel({216, 6}), Skin::pageColour);
    rig.tick(10);
    EXPECT_EQ(rig.pixel({216, 6}), lit);
    rig.click("Keys");
    EXPECT_EQ(rig.pixel({216, 6}), Skin::pageColour);
    EXPECT_TRUE(rig.isPictureCurrent());
    rig.run([&] { rig.viewMan().tree().resetViewTree(); });
    EXPECT_TRUE(rig.viewMan().keys().isShowKeyFocus());
}

TEST(Buttons, SurviveSaving) {
    const std::string records = expectRecordsSurvive(
        Skin::control("Button On-Off", "Undo", {0, 0, 9, 9}) +
        Skin::control("Button On-Off", "Copy", {0, 9, 9, 9}) +
        Skin::property("Undo", "ActionID", "756E646F") + Skin::property("Undo", "PushOnly", "Yes") +
        Skin::property("Copy", "master", "Undo") + Skin::property("Undo", "clientpane", "Page"));
    for (const char* record : {"value='756E646F'", "'PushOnly'", "'master'", "'clientpane'"})
        EXPECT_THAT(records, HasSubstr(record));
}

TEST(Buttons, HostileSettingsDoNoHarm) {
    maltreat("Button On-Off", Skin::property("It", "master", "It") +
                                  Skin::property("It", "clientpane", "Nowhere") +
                                  Skin::property("It", "buttonAction", "->"));
    std::string rows;
    for (int port = 1; port <= 8; ++port)
        rows += Skin::parameter("It", "Radio " + std::to_string(port), "LFO:SyncT");
    maltreat("Radio/Buttongroup", rows);
    maltreat("StateButton");
    maltreat("KeyFocusViz");
}

}  // namespace Buttons_test
