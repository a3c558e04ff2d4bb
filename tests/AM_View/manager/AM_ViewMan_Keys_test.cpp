// Keys go to controls, move the focus, edit the skin, or stay the host's.
#include "AM_View/core/AM_RootView.h"
#include "AM_View/manager/AM_ViewCommands.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewKeys.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "ProbeSkin.h"

namespace AM_ViewMan_Keys_test {

TEST(ViewManKeys, WithoutKeyControlTheHostKeepsItsKeys) {
    ProbeRig rig;
    EXPECT_FALSE(rig.key(' '));
    rig.click("Left");
    // Without key control even a clicked control must leave these keys to the host.
    for (const char32_t key : {U' ', U'5', U'p', AM_Key::enter, AM_Key::right})
        EXPECT_FALSE(rig.key(key)) << static_cast<int>(key);

    rig.viewMan().options().setKeyControlEnabled(true);
    // Switching key control on doesn't make the editor take the space key.
    EXPECT_FALSE(rig.key(' '));
    rig.type("42\n");
    for (const char32_t key : {AM_Key::insert, AM_Key::forwardDelete, AM_Key::f1})
        EXPECT_FALSE(rig.key(key)) << static_cast<int>(key);
    // In ASCII, Control with M and H gives the codes of return and backspace. They must not be
    // taken for those keys.
    for (const char32_t shortcut : {U'm', U'h'})
        EXPECT_FALSE(rig.key(shortcut, AM_Modifier::control)) << static_cast<char>(shortcut);
    EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), 42);
    rig.press("Left");
    // While the mouse holds the control, its value can't be changed by a key as well.
    EXPECT_FALSE(rig.key('+'));
}

TEST(ViewManKeys, ArrowsKeepTheRowInWhichTheirRunBegan) {
    // "Tall" reaches into both rows.
    EditorRig rig(Skin::page() + probeLines("A", {10, 10, 20, 20}, "Filter:Reso") +
                      probeLines("B", {10, 60, 20, 20}, "Filter:Reso") +
                      probeLines("Tall", {50, 10, 20, 70}, "Filter:Reso") +
                      Skin::control("Probe", "Unbound", {75, 10, 10, 70}) +
                      probeLines("C", {90, 10, 20, 20}, "Filter:Reso") +
                      probeLines("D", {90, 60, 20, 20}, "Filter:Reso"),
                  withProbes());
    rig.viewMan().options().setKeyControlEnabled(true);
    rig.click("B");
    // The run to the right starts at B in the lower row, so it passes Tall and ends at D, not C,
    // and another press stays there. Going up starts a new run, and from C the way back through
    // Tall leads to A. "Unbound" lies between but has no parameter, so it is skipped.
    const std::pair<char32_t, const char*> steps[] = {
        {AM_Key::right, "Tall"}, {AM_Key::right, "D"}, {AM_Key::right, "D"}, {AM_Key::up, "C"},
        {AM_Key::left, "Tall"},  {AM_Key::left, "A"},  {AM_Key::down, "B"},
    };
    for (const auto& [key, reached] : steps) {
        rig.key(key);
        EXPECT_STREQ(rig.viewMan().focus().getActiveControl()->getName(), reached);
    }
    // Each change of direction starts a new run. The last one, downwards, began at A.
    EXPECT_EQ(rig.viewMan().keys().getArrowKeyOrigin(), &rig.control("A"));
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(ViewManKeys, ControlZIsTheEditorsOnceSomethingHasChanged) {
    using namespace AM_Modifier;
    ProbeRig rig;
    // Nothing has been changed yet, so the key is left to the host.
    EXPECT_FALSE(rig.key('z', control));
    rig.dragBy("Left", {0, -20});
    EXPECT_TRUE(rig.key('z', control));
    // There is nothing more to undo, but the key is still taken and the value stays 0.
    EXPECT_TRUE(rig.key('z', control)) << "the host would undo its own";
    EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), 0);
    EXPECT_TRUE(rig.key('Z', control | shift));
    EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), 20);
}

TEST(ViewManKeys, ControlZTakesBackTheFirstTypedValue) {
    ProbeRig rig;
    rig.viewMan().options().setKeyControlEnabled(true);
    rig.click("Left");
    rig.type("42\n");
    EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), 42);
    // One undo takes back the whole entry and not just its last digit.
    EXPECT_TRUE(rig.key('z', AM_Modifier::control));
    EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), 0);
}

TEST(ViewManKeys, AKeyCommandCarriesItsModifiers) {
    ProbeRig rig;
    rig.dragBy("Left", {0, -20});
    // The first command undoes the drag, from 20 to 0. The second differs by its "^" and brings
    // the 20 back, so the modifier must survive the way from the control to the manager.
    for (const auto& [command, value] : {std::pair{"@z", 0.0f}, {"@^z", 20.0f}}) {
        rig.left().sendMessage(AM_TYPE_ViewMan, AM_Message_KeyCommand{command});
        EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), value);
    }
}

// Tests with the skin editor switched on, where the mouse and the keys work on the controls
// themselves and not on their values.
class ViewManEditing : public testing::Test {
protected:
    // Follows the chain from the focused control to each next selected one. The names come in the
    // chain's order, which the tests rely on.
    std::vector<std::string> selection() {
        std::vector<std::string> names;
        for (auto* each = rig.viewMan().selection().getFocusedControl(); each;
             each = each->getNextSelected())
            names.push_back(each->getName());
        return names;
    }
    void execute(AM_Command command) {
        rig.run([=, this] { rig.viewMan().commands().executeCommand(command); });
    }

    // The setup script gives the skin editor a pane of its own, which one of the tests shows and
    // hides.
    ProbeRig rig{
        {.files = {{"Data/Scripts/EditorSetup.txt",
                    Skin::control("Pane", "*i*Inspector", {500, 0, 100, 100}, "editRootControl")}},
         .guiEditor = true}};
};

using testing::ElementsAre;

TEST_F(ViewManEditing, ClicksAndSweepsSelect) {
    rig.click("Left");
    EXPECT_THAT(selection(), ElementsAre("Left"));
    // While editing, a click selects the control, and the control itself hears nothing of it.
    EXPECT_THAT(rig.left().take(), ElementsAre());
    rig.moveTo("Right");
    EXPECT_THAT(selection(), ElementsAre("Left"));
    rig.click("Right", AM_Modifier::shift);
    EXPECT_THAT(selection(), ElementsAre("Left", "Right"));
    // A sweep with Shift reverses what it touches: both were selected, so none is left. Without
    // Shift, as below, it selects them.
    rig.drag("Left", "Right", AM_Modifier::shift);
    EXPECT_THAT(selection(), ElementsAre());
    rig.drag("Left", "Right");
    EXPECT_THAT(selection(), ElementsAre("Left", "Right"));
}

TEST_F(ViewManEditing, KeysMoveStepThroughAndDeleteTheSelection) {
    rig.click("Left");
    for (int step = 0; step < 4; ++step)
        rig.key(AM_Key::left);
    // One pixel for each key, from 20 to 16. The undo below takes back the whole run of keys at
    // once.
    EXPECT_EQ(rig.left().getBounds().x, 16);
    rig.key('z', AM_Modifier::alt);
    EXPECT_EQ(rig.left().getBounds().x, 20);

    rig.key(AM_Key::tab);
    EXPECT_THAT(selection(), ElementsAre("Right"));
    rig.key(AM_Key::backspace);
    EXPECT_FALSE(rig.viewMan().tree().findControl("Right"));
    rig.key('z', AM_Modifier::alt);
    // The deleted control must be back in the picture and not just in the tree.
    EXPECT_EQ(rig.pixel({320, 150}), probeBlue);
}

TEST_F(ViewManEditing, KeysShowToolsAndSwitchToPlaying) {
    AM_ViewControl& inspector = rig.control("*i*Inspector");
    EXPECT_FALSE(inspector.isVisible());
    rig.key('i');
    EXPECT_TRUE(inspector.isVisible());
    rig.key('i');
    EXPECT_FALSE(inspector.isVisible());

    // Leaves editing, so the drag now turns the value again instead of moving the control.
    rig.key(AM_Key::escape);
    rig.dragBy("Left", {0, -10});
    EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), 10);
}

TEST_F(ViewManEditing, CommandsTransformAlignAndRepeat) {
    AM_RootView::Tools& tools = rig.viewMan().tree().getRootView()->tools();
    rig.click("Left");
    tools.transformY = -30;
    tools.transformWidth = 50;
    execute(AM_Command::transform);
    // The top moves from 100 by -30 to 70, and the width is a percentage: 50 of 40 gives 20. The
    // other values stay as they were.
    EXPECT_EQ(rig.left().getBounds(), (AM_Rect{20, 70, 20, 100}));
    rig.click("Right", AM_Modifier::shift);
    execute(AM_Command::alignTop);
    EXPECT_EQ(rig.right().getBounds().y, 70);
    // Two undos for two commands: first the alignment, then the transformation.
    execute(AM_Command::undo);
    execute(AM_Command::undo);
    EXPECT_EQ(rig.left().getBounds(), (AM_Rect{20, 100, 40, 100}));

    // With nothing selected, the drag below takes "Left" alone. "Right" stays single, as its one
    // place at 300 shows.
    rig.viewMan().selection().selectControl(nullptr, false);
    // Dragging with Control leaves the original at 20 and puts a copy at 70. The array repeats
    // that distance of 50, and its count of 4 includes the original: 20, 70, 120, 170.
    rig.dragBy("Left", {50, 0}, AM_Modifier::control);
    tools.cloneArrayCount = 4;
    execute(AM_Command::array);
    std::vector<float> places;
    for (const AM_ViewControl& control : rig.control("Page").subControls())
        places.push_back(control.getBounds().x);
    EXPECT_THAT(places, testing::UnorderedElementsAre(20, 70, 120, 170, 300));
}

}  // namespace AM_ViewMan_Keys_test
