// The controls that work other controls: tabs, links, the pane for MIDI learn, and bare panes.
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "AudioModulesFrame/engine/AM_ControllerInput.h"
#include "support/EditionPlayer.h"
#include "support/editor/ControlChecks.h"

#include <numeric>

namespace Steering_test {

using Skin::property;
using testing::HasSubstr;

// Books lie on top of each other at the same place. Tests tell the layers apart by index: 0 is
// Sound, 1 is Effects and 2 is Setup.
std::string book(const std::string& name) {
    return Skin::control("Pane", name, {0, 200, 200, 100}) + property(name, "layer", "Sound", 0) +
           property(name, "layer", "Effects", 1) + property(name, "layer", "Setup", 2);
}

// With three layers each tab is 100 wide, so clicks at x 50, 150 and 250 mean layers 0, 1 and 2.
// The orange marks the selected tab.
std::string tabs() {
    return Skin::control("LayerSelector", "Tabs", {0, 0, 300, 20}) +
           Skin::slotColour("Tabs", 1, 0x808080FF) + Skin::slotColour("Tabs", 3, 0xFFA000FF);
}

// Both panes are clients of the same tabs, so checking one after working the tabs or the other
// shows whether they stay in step.
std::string tabbedBooks() {
    return Skin::page() + book("Main") + book("Side") + tabs() +
           property("Tabs", "clientpane", "Main", 0) + property("Tabs", "clientpane", "Side", 1);
}

TEST(LayerSelector, ClicksAndWheelTurnAllItsPanes) {
    EditorRig rig(tabbedBooks() + property("Tabs", "scrolling", "yes"));
    rig.click({250, 10});
    EXPECT_EQ(rig.control("Side").getCurrentLayer(), 2);
    rig.wheel("Tabs", 1);
    // The wheel wraps round: one step on from the last layer, 2, leads to 0.
    EXPECT_EQ(rig.control("Side").getCurrentLayer(), 0);
    rig.control("Main").setCurrentLayer(1);
    // The layer was set on the pane and not through the tabs, which must still mark their second
    // tab.
    EXPECT_EQ(rig.pixel({110, 10}), 0xFFA000FFu);

    rig.addToSkin(property("Tabs", "skipselected", "yes"));
    // Layer 1 is current and loses its tab, so the two left are 150 wide each. At x 160 the click
    // now hits Setup, where three tabs would have given Effects.
    rig.click({160, 10});
    EXPECT_EQ(rig.control("Main").getCurrentLayer(), 2);
}

TEST(LayerSelector, SharesAParameterWithItsPaneOrSwitchesOneAlone) {
    EditorRig rig(tabbedBooks() + Skin::parameter("Tabs", "integer", "LFO:SyncT") +
                  Skin::parameter("Main", "LayerMem", "LFO:SyncT") +
                  Skin::control("LayerSelector", "Mode", {0, 50, 100, 20}) +
                  Skin::parameter("Mode", "integer", "LFO:Mode"));
    rig.click({150, 10});
    EXPECT_EQ(rig.get("LFO:SyncT"), 1);
    // Side has no parameter of its own. A change from outside must reach it through the tabs or
    // the pane that shares them.
    rig.set("LFO:SyncT", 0);
    rig.tick();
    EXPECT_EQ(rig.control("Side").getCurrentLayer(), 0);
    // This selector has no client pane and draws its choices from the parameter alone; the last
    // pixel of its width still belongs to the last choice.
    rig.click({99, 60});
    EXPECT_EQ(rig.get("LFO:Mode"), 1);
}

TEST(LayerSelector, OpensThePagesThatItsParameterHasNoValueFor) {
    EditorRig rig(tabbedBooks() + Skin::parameter("Tabs", "integer", "LFO:Mode") +
                  property("Tabs", "scrolling", "yes"));
    // The test depends on this range: values 0 and 1 cover the first two pages, and the third has
    // none.
    ASSERT_EQ(rig.parameter("LFO:Mode").maxValue, 1);
    rig.click({150, 10});
    for (int round = 0; round < 2; ++round) {
        rig.click({250, 10});
        // Refreshing all controls from their parameters must not throw the pane off the page that
        // no value stands for.
        rig.run([&] { rig.viewInterface().updateAllControls(); });
        rig.tick();
        EXPECT_EQ(rig.control("Side").getCurrentLayer(), 2);
        // Once by click and once by wheel. The parameter was set to 1 before the third page
        // opened, so the way back cannot count on its value changing.
        if (round == 0)
            rig.click({150, 10});
        else
            rig.wheel("Tabs", -1);
        EXPECT_EQ(rig.control("Side").getCurrentLayer(), 1);
    }
    rig.click({250, 10});
    // A new value from outside does win over the page without a value.
    rig.set("LFO:Mode", 0);
    rig.tick();
    EXPECT_EQ(rig.control("Main").getCurrentLayer(), 0);
}

TEST(LayerSelector, DefaultViewOpensInANewInstance) {
    EditorRig rig(tabbedBooks());
    rig.click({150, 10});
    rig.user().choose("Set as Default View");
    rig.rightClick("Tabs");
    // The skin is the same and names no layer to start with, so layer 1 can come only from the
    // default that the first editor stored.
    EditorRig second(tabbedBooks());
    EXPECT_EQ(second.control("Side").getCurrentLayer(), 1);
}

// The link sits between the knobs and touches neither, so gestures on it reach them only by way of
// the linked names.
std::string linkedKnobs() {
    return Skin::page() + Skin::control("Knob", "Left", {0, 100, 48, 48}) +
           Skin::control("Knob", "Right", {150, 100, 48, 48}) +
           Skin::parameter("Left", "Knob Value", "LFO:Freq") +
           Skin::parameter("Right", "Knob Value", "Filter:Reso") +
           Skin::control("ControlLink", "Link", {80, 110, 28, 28}) +
           property("Link", "linkedControl1", "Left") + property("Link", "linkedControl2", "Right");
}

TEST(ControlLink, MovesBothAsOneStepOfUndo) {
    EditorRig rig(linkedKnobs());
    const auto values = [&] { return vec2{rig.get("LFO:Freq"), rig.get("Filter:Reso")}; };
    // Both values start in the middle, with room to move either way, and one undo must bring back
    // exactly this pair.
    rig.set("Filter:Reso", 50);
    for (const auto& [gesture, firstRises] :
         std::initializer_list<std::pair<std::function<void()>, bool>>{
             {[&] {
                  rig.dragBy("Link", {0, -20});
              },
              true},
             {[&] {
                  // Alt turns the first control against the second: Freq falls while Reso rises.
                  rig.dragBy("Link", {0, -20}, AM_Modifier::alt);
              },
              false},
             {[&] { rig.wheel("Link", 3); }, true}}) {
        gesture();
        rig.tick(25);
        EXPECT_TRUE(firstRises ? values().x > 50 : values().x < 50) << values().x;
        EXPECT_GT(values().y, 50);
        // A single undo has to take back both parameters; a step for each would leave one of them
        // moved.
        rig.run([&] { rig.viewMan().history().undo(); });
        EXPECT_EQ(values(), (vec2{50, 50}));
    }
}

TEST(ControlLink, ClicksThatAreNotTrackedAreOneStepToo) {
    EditorRig rig(linkedKnobs() + Skin::control("Button On-Off", "Saw", {250, 100, 40, 20}) +
                  Skin::parameter("Saw", "Button Value", "LFO:Saw"));
    const auto values = [&] {
        return std::array{rig.get("LFO:Freq"), rig.get("Filter:Reso"), rig.get("LFO:Saw")};
    };
    const auto expectOneStep = [&](int numChanged, const std::function<void()>& gesture) {
        const auto before = values();
        gesture();
        // Counts the entries that differ by summing the results of not_equal_to: two changed
        // values out of three give 2. This makes sure that the gesture did something before the
        // undo is checked.
        EXPECT_EQ(std::inner_product(before.begin(), before.end(), values().begin(), 0, std::plus(),
                                     std::not_equal_to()),
                  numChanged);
        rig.run([&] { rig.viewMan().history().undo(); });
        EXPECT_EQ(values(), before);
    };
    // Both values must be away from what the clicks set, since one that was there already would
    // not count as changed.
    rig.set("LFO:Freq", 20);
    rig.set("Filter:Reso", 30);
    rig.tick();
    expectOneStep(2, [&] { rig.click("Link", AM_Modifier::control); });
    expectOneStep(2, [&] { rig.doubleClick("Link"); });
    // The second link now leads to a button, so the drag moves Freq and switches Saw while Reso
    // stays: again two changes and one step.
    rig.addToSkin(property("Link", "linkedControl2", "Saw"));
    expectOneStep(2, [&] { rig.dragBy("Link", {0, -20}); });
}

TEST(ControlLink, ARunOfKeysIsUndoneForBoth) {
    // Steps, two typed values in a row, and a typed offset. Each run gets a fresh editor, so it
    // can't join the undo step of the one before.
    for (const char* keys : {"++", "10\n20\n", "+30\n"}) {
        SCOPED_TRACE(keys);
        EditorRig rig(linkedKnobs());
        const auto values = [&] { return vec2{rig.get("LFO:Freq"), rig.get("Filter:Reso")}; };
        const vec2 before = values();
        // Keys reach a control only with this option on, and the click then chooses the link as
        // the control that gets them.
        rig.run([&] { rig.viewMan().options().setKeyControlEnabled(true); });
        rig.click("Link");
        rig.type(keys);
        EXPECT_NE(values().y, before.y);
        rig.run([&] { rig.viewMan().history().undo(); });
        EXPECT_EQ(values(), before);
    }
}

TEST(ControlLink, TypesIntoBothAndLocksBoth) {
    EditorRig rig(linkedKnobs());
    rig.run([&] { rig.viewMan().options().setKeyControlEnabled(true); });
    rig.click("Link");
    // The line break completes the entry. 12.5 has an exact binary form, so the values can be
    // compared for equality.
    rig.type("12.5\n");
    EXPECT_EQ(rig.get("LFO:Freq"), 12.5f);
    EXPECT_EQ(rig.get("Filter:Reso"), 12.5f);
    rig.user().choose("Lock");
    rig.rightClick("Link");
    EXPECT_TRUE(rig.parameter("LFO:Freq").hasFlag(ParamFlag::locked));
    EXPECT_TRUE(rig.parameter("Filter:Reso").hasFlag(ParamFlag::locked));
}

TEST(ControlLink, ForwardsARightClickAndEndsBothGesturesWithTheEditor) {
    EditorRig rig(linkedKnobs() + property("Link", "forwardRightClick", "YES"));
    // The link now reaches from 80 to 200 and covers the right knob at 150 to 198. The right click
    // on that knob therefore lands on the link, which must pass it on to the knob below alone.
    rig.run([&] { rig.control("Link").setSize({120, 28}); });  // over the right knob
    rig.user().choose("Lock");
    rig.rightClick("Right");
    EXPECT_FALSE(rig.parameter("LFO:Freq").hasFlag(ParamFlag::locked));
    EXPECT_TRUE(rig.parameter("Filter:Reso").hasFlag(ParamFlag::locked));

    rig.press("Link");
    // Throws away the calls made so far, so that the list below holds just what closing causes.
    rig.takeHostCalls();
    // The button is still down. Closing must end the gesture of both parameters, or the host would
    // go on waiting for the end of an edit.
    rig.close();
    EXPECT_THAT(rig.takeHostCalls(), testing::ElementsAre("end LFO:Freq", "end Filter:Reso"));
}

TEST(MidiLearnPane, AClickLearnsADoubleClickForgetsAndTabsWorkThroughIt) {
    EditorRig rig(linkedKnobs() + book("Main") + tabs() + property("Tabs", "clientpane", "Main") +
                  property("Tabs", "throughMidiLearn", "yes") +
                  Skin::control("Pane", "TagPane", {300, 200, 50, 50}) +
                  Skin::control("MidiLearnPane", "MidiLearnPane", {0, 0, 400, 300}) +
                  Skin::slotColour("MidiLearnPane", 0, 0x000000C0) +
                  property("MidiLearnPane", "hideOnInit", "YES"));
    // Controller values run from 0 to 127 and land on 0 to 100 of these parameters. The engine is
    // rendered afterwards so that the change can arrive before a test reads it.
    const auto turnController = [&](uint8_t value) {
        rig.render();
        rig.player().engine.controllers().handleMidiLearn(0, 74, value, 0);
        rig.render(0.5);
    };
    // Taken while the pane is still hidden, as hideOnInit asks, to compare with the veiled
    // picture.
    const uint32_t unveiled = rig.pixel({50, 10});
    rig.control("MidiLearnPane").setVisibleForLayer(true);
    rig.tick(2);
    // The pane hides the control named TagPane while it is open and shows it again when it closes.
    EXPECT_FALSE(rig.control("TagPane").isVisible());
    EXPECT_LT(rig.pixel({50, 10}), unveiled);
    // The red part is the highest byte. Black at 0xC0 over the selected tab's 0xFF would leave
    // about 0x40, so a value above 0x80 shows that the tabs are spared the full veil.
    EXPECT_GT(rig.pixel({50, 10}), 0x80000000u);

    // One click on the link arms both of its parameters, so the same controller then moves them
    // together.
    rig.click("Link");
    turnController(64);
    turnController(127);
    EXPECT_NEAR(rig.get("LFO:Freq"), 100, 0.5);
    EXPECT_NEAR(rig.get("Filter:Reso"), 100, 0.5);
    // Only Freq forgets the controller. It stays at 100 when the controller goes to 0, while Reso
    // still follows.
    rig.doubleClick("Left");
    turnController(0);
    EXPECT_NEAR(rig.get("LFO:Freq"), 100, 0.5);
    EXPECT_NEAR(rig.get("Filter:Reso"), 0, 0.5);

    // The pane covers the tabs too, and this click gets through to them because of
    // throughMidiLearn.
    rig.click({150, 10});
    EXPECT_EQ(rig.control("Main").getCurrentLayer(), 1);
    EXPECT_TRUE(rig.isPictureCurrent());
    rig.control("MidiLearnPane").setVisibleForLayer(false);
    rig.tick();
    EXPECT_TRUE(rig.control("TagPane").isVisible());
}

TEST(BarePane, IsDraggedWithinItsParentAndLinksToItsPage) {
    EditorRig rig(Skin::page() + Skin::control("Pane", "Float", {10, 10, 50, 50}) +
                  property("Float", "movable", "YES") + property("Float", "layer", "#page3") +
                  Skin::slotColour("Float", 0, 0xFF0000FF) + book("Main"));
    rig.drag("Float", {395, 100});
    // The pane is held by its centre, so the pointer at 395 asks for a left edge of 370. The
    // parent is 400 wide and the pane 50, which limits it to 350; down the page, 100 - 25 fits as
    // it is.
    EXPECT_EQ(rig.control("Float").getBounds().position(), (vec2{350, 75}));
    // Main was made later and lay above. With no control after it, the dragged pane is now the
    // topmost of its siblings.
    EXPECT_EQ(rig.control("Float").getNextControl(), nullptr);
    // The number in the layer name "#page3" is the page that pressing the pane opens.
    EXPECT_EQ(rig.get("PCore:PAGE"), 3);
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(BarePane, EditMenuRenamesAndTidiesItsChildren) {
    EditorRig rig(Skin::page() + book("Main") +
                  Skin::control("Pane", "Inner", {1.5f, 2.5f, 21.4f, 20.6f}, "Main") +
                  Skin::control("Label", "Deep", {0, 0, 9, 9}, "Inner") +
                  Skin::control("Label", "Next", {0, 0, 30.9f, 20.2f}, "Main"));
    // Waits as the answer to the prompt that the rename entry opens later.
    rig.user().type("Voice");
    // Each entry needs its own opening of the menu. The new names come from the first one, and the
    // checks below find the children by them.
    for (const char* entry : {"enumerate children", "integerize children", "rename Sound"}) {
        rig.user().choose(entry);
        rig.run([&] { rig.control("Main").showEditMenu({}); });
    }
    // A name is made of the parent's, two letters of the type and a running number. Positions lose
    // their fraction: 1.5 becomes 1, and 200 + 2.5 becomes 202. Sizes go down to an even number,
    // so 21.4 becomes 20.
    EXPECT_EQ(rig.control("MainPa0").getBounds(), (AM_Rect{1, 202, 20, 20}));
    EXPECT_EQ(rig.control("MainLa1").getBounds().size(), (vec2{30, 20}));
    // Direct children are numbered before deeper ones: Inner gets 0, Next 1 and Deep, inside
    // Inner, 2.
    EXPECT_EQ(rig.control("MainLa2").getParentControl(), &rig.control("MainPa0"));
    EXPECT_EQ(rig.control("Main").getLayerName(0), "Voice");
}

TEST(Steering, SurvivesSaving) {
    const std::string records = expectRecordsSurvive(
        book("Main") + Skin::control("LayerSelector", "Tabs", {0, 0, 9, 9}) +
        property("Tabs", "clientpane", "Main") + property("Tabs", "throughMidiLearn", "YES") +
        Skin::control("ControlLink", "Link", {0, 0, 9, 9}) +
        property("Link", "linkedControl2", "Tabs") + property("Link", "isMidiLearnable", "no") +
        Skin::control("MidiLearnPane", "Learn", {0, 0, 9, 9}) + property("Learn", "Z Layer", "0") +
        Skin::control("Rack", "Rack", {0, 0, 9, 9}) + property("Rack", "allowSwapping", "NO"));
    // A property that was never written could be missing from both sides of a comparison
    // unnoticed, so each name is also looked for in the records.
    for (const char* name : {"clientpane", "throughMidiLearn", "linkedControl2", "isMidiLearnable",
                             "Z Layer", "allowSw"})
        EXPECT_THAT(records, HasSubstr(name));
}

TEST(Steering, HostileSettingsDoNoHarm) {
    // The link leads to itself and to its own child, so a gesture passed on without a check would
    // come back to the link for ever.
    maltreat("ControlLink", Skin::control("Label", "Child", {0, 0, 1, 1}, "It") +
                                property("It", "linkedControl1", "It") +
                                property("It", "linkedControl2", "Child"));
    // The selector is its own client and its parent is another. Index 8 leaves a gap in the list
    // of clients, so empty places have to be skipped.
    maltreat("LayerSelector", property("It", "clientpane", "It") +
                                  property("It", "scrolling", "yes") +
                                  property("It", "clientpane", "Page", 8) +
                                  Skin::parameter("It", "integer", "PCore:HashSh"));
    maltreat("MidiLearnPane");
}

}  // namespace Steering_test
