// The undo history, and the records of parameters and of whole sounds.
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"
#include "support/editor/Gauge.h"

namespace Undo_test {

// Tests the undo history first with a plain number and then through controls in a rig. A record
// takes the old value when it is made, before the change; the commit then has it capture the new
// one, and its answer tells whether anything changed at all. So the order is add, change, commit,
// and what was added before one commit forms one step. In the later tests drags, wheel turns and
// keys make the records, and the tests check where one step ends and the next begins.
class NumberUndo : public AM_UndoObject {
public:
    explicit NumberUndo(int& number) : AM_UndoObject("number"), number_(number), before_(number) {}
    // Stores the new value and compares it in one go. False means that nothing changed, and such a
    // record must not become a step.
    bool captureAfter() override { return (after_ = number_) != before_; }
    void undo() override { number_ = before_; }
    void redo() override { number_ = after_; }

private:
    int& number_;
    int before_;
    int after_ = 0;
};

struct UndoHistory : testing::Test {
    void change(int value) {
        history.add(std::make_unique<NumberUndo>(number));
        number = value;
        history.commit();
    }
    // Declared before the history, whose records refer to it, and so destroyed after it.
    int number = 0;
    AM_UndoHistory history;
};

TEST_F(UndoHistory, OnlyARealChangeDropsWhatCouldBeRedone) {
    for (const int value : {1, 2, 3})
        change(value);
    history.undo();
    history.undo();
    // After two undos the number is already 1, so this changes nothing and the redo to 2 remains
    // possible.
    change(1);
    history.redo();
    EXPECT_EQ(number, 2);

    // A real change drops the step to 3. The redo then does nothing, and the undo returns to 2.
    change(7);
    history.redo();
    EXPECT_EQ(number, 7);
    history.undo();
    EXPECT_EQ(number, 2);
}

TEST_F(UndoHistory, KeepsThe30NewestSteps) {
    for (int value = 1; value <= 31; ++value)
        change(value);
    // Of 31 steps the oldest, from 0 to 1, has been dropped. Thirty undos lead back to 1 and the
    // other ten find nothing.
    for (int i = 0; i < 40; ++i)
        history.undo();
    EXPECT_EQ(number, 1);
    EXPECT_EQ(history.getUndoStep(), nullptr);
}

TEST_F(UndoHistory, TheRecordsOfOneActionGoTogether) {
    int other = 0;
    history.add(std::make_unique<NumberUndo>(number));
    history.add(std::make_unique<NumberUndo>(other));
    // Number is noted twice but never changed. The step still counts, because one of its three
    // records has a change.
    history.add(std::make_unique<NumberUndo>(number));
    other = 5;
    history.commit();
    history.undo();
    EXPECT_EQ(other, 0);
    history.redo();
    EXPECT_EQ(other, 5);
}

std::string fader() {
    // In the tests below a drag of 20 pixels upwards raises the value by 20.
    return Skin::control("Probe", "Fader", {20, 150, 40, 100}) +
           Skin::parameter("Fader", "Value", "Filter:Reso");
}

TEST_F(UndoHistory, AnotherSkinLeavesTheSoundsSteps) {
    struct SoundUndo : NumberUndo {
        using NumberUndo::NumberUndo;
        bool outlivesSkin() const override { return true; }
    };
    // Does not commit, so the last change below can be left open.
    const auto changeSound = [&](int value) {
        history.add(std::make_unique<SoundUndo>(number));
        number = value;
    };
    changeSound(1);
    history.commit();
    change(2);
    changeSound(3);
    history.commit();
    changeSound(4);
    history.openKeyGroup();
    // Has to close the open change to 4 and to drop only the skin's step from 1 to 2. The undos
    // then give 3, 2 and 0: the last one restores what the first sound step noted.
    history.forgetSkin();
    EXPECT_FALSE(history.isGroupOpen());
    for (const int value : {3, 2, 0}) {
        history.undo();
        EXPECT_EQ(number, value);
    }
    EXPECT_EQ(history.getUndoStep(), nullptr);
    history.redo();
    // The redo has led to 1. Sound steps that wait to be redone must survive too, so the next redo
    // gives 3.
    history.forgetSkin();
    history.redo();
    EXPECT_EQ(number, 3);
}

TEST(Undo, AltZTakesBackADragARunOfWheelStepsAndARunOfKeysEachAsOne) {
    GaugeRig rig(fader());
    rig.viewMan().options().setKeyControlEnabled(true);
    rig.set("Filter:Reso", 10);
    rig.dragBy("Fader", {0, -20});
    rig.type("+++");
    rig.wheel("Fader", 5);
    // 10 from the start, 20 from the drag, 3 from the keys and 5 from the wheel.
    EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), 38);

    // One undo for each run: minus 5, minus 3, minus 20. The fourth finds nothing, since the value
    // set directly by the rig is no step.
    for (const float expected : {33.0f, 30.0f, 10.0f, 10.0f}) {
        rig.key('z', AM_Modifier::alt);
        EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), expected);
        EXPECT_FLOAT_EQ(rig.control("Fader").getValue(), expected);
    }
    // Clears the calls of the undos, so that only the redo is compared.
    rig.takeHostCalls();
    rig.key('z', AM_Modifier::alt | AM_Modifier::shift);
    EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), 30);
    EXPECT_THAT(rig.takeHostCalls(),
                testing::ElementsAre("begin Filter:Reso", "edit Filter:Reso", "end Filter:Reso"));
}

TEST(Undo, TheWheelOverANeighbourJoinsADragsStep) {
    GaugeRig rig(Skin::control("Probe", "Held", {10, 200, 20, 20}) +
                 Skin::parameter("Held", "Value", "Filter:Reso") +
                 Skin::control("Probe", "Passed", {10, 180, 20, 15}) +
                 Skin::parameter("Passed", "Value", "Filter:Cutoff"));
    const auto values = [&] { return std::pair(rig.get("Filter:Reso"), rig.get("Filter:Cutoff")); };
    const auto before = values();
    rig.press("Held");
    rig.moveTo("Passed");
    // The button is still held on the other control. Neither the different parameter nor the wait
    // between the turns may start a new step.
    for (int turn = 0; turn < 2; ++turn) {
        rig.wheel("Passed", -1);
        rig.wait(1000);
    }
    rig.moveTo({20, 150});
    rig.release();
    const auto after = values();
    EXPECT_EQ(after.second, before.second - 2);
    // A single undo has to bring back both parameters.
    rig.run([&] { rig.viewMan().history().undo(); });
    EXPECT_EQ(values(), before);
    rig.run([&] { rig.viewMan().history().redo(); });
    EXPECT_EQ(values(), after);
}

TEST(Undo, ShowsThePageOfItsControlAndOutlivesThatControl) {
    GaugeRig rig(Skin::property("Page", "layer", "Second", 1) + fader());
    rig.set("Filter:Reso", 10);
    rig.dragBy("Fader", {0, -20});
    // Turns to the other layer, away from the fader, so the undo has to turn back to show what it
    // changes.
    rig.control("Page").setCurrentLayer(1);
    rig.run([&] { rig.viewMan().history().undo(); });
    EXPECT_TRUE(rig.control("Fader").isVisible());

    // The redo must work on the parameter itself, since the control that made the step is gone.
    rig.control("Fader").detach();
    rig.run([&] { rig.viewMan().history().redo(); });
    EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), 30);
}

TEST(Undo, RestoresATextAndLeavesThePortsAloneThatThePressDidNotChange) {
    GaugeRig rig(GaugeRig::bound("A", "Filter:Reso") + Skin::parameter("A", "Text", "PCore:MetaA"));
    Gauge& a = rig.gauge("A");
    rig.setText("PCore:MetaA", "Ada Longname");
    a.onPress = [&] { a.sendParameterValue(1, AM_PortValue::text("Bo")); };
    rig.click("A");
    // Changed after the press and on a port the press left alone. An undo that restored every port
    // would overwrite the 77.
    rig.set("Filter:Reso", 77);

    rig.run([&] { rig.viewMan().history().undo(); });
    EXPECT_EQ(a.text, "Ada Longname");
    EXPECT_EQ(rig.get("Filter:Reso"), 77);
    rig.run([&] { rig.viewMan().history().redo(); });
    EXPECT_EQ(rig.getText("PCore:MetaA"), "Bo");
}

TEST(Undo, APressOnAnActionNotesTheWholeSound) {
    // Declared before the rig and so destroyed after the gauge bound to it.
    ParamInfo action;
    GaugeRig rig(GaugeRig::bound("A", "Filter:Reso") + GaugeRig::bound("B", "Filter:Cutoff", 100));
    // A copy, so that the flag does not change the engine's own parameter.
    action = rig.parameter("Filter:Reso");
    action.flags |= ParamFlag::undoesWholeState;
    rig.gauge("A").connectParameterPort(0, &action);
    rig.set("Filter:Cutoff", 50);
    // The press on A changes only B's parameter. The undo can bring back 50 only if the step noted
    // more than the pressed control.
    rig.gauge("A").onPress = [&] { rig.gauge("B").sendParameterValue(0, 90.0f); };
    rig.click("A");

    rig.run([&] { rig.viewMan().history().undo(); });
    EXPECT_EQ(rig.gauge("B").getValue(), 50);
    rig.run([&] { rig.viewMan().history().redo(); });
    EXPECT_EQ(rig.get("Filter:Cutoff"), 90);
}

TEST(Undo, TheButtonsLightUpWhileThereIsSomethingToDo) {
    GaugeRig rig(
        "GRAPHIC name='UndoHighlight' type='rounded rect'\n"
        "GRAPHIC name='RedoHighlight' type='rounded rect'\n" +
        fader() + Skin::control("Gauge", "UndoButton", {}) +
        Skin::control("Gauge", "RedoButton", {}));
    // First undo, then redo. A button without a graphic counts as dark.
    const auto lights = [&] {
        return std::pair(rig.control("UndoButton").getGraphic(0) != nullptr,
                         rig.control("RedoButton").getGraphic(0) != nullptr);
    };
    EXPECT_EQ(lights(), std::pair(false, false));
    rig.dragBy("Fader", {0, -20});
    EXPECT_EQ(lights(), std::pair(true, false));
    // The drag was the only step, so undoing it darkens one button and lights the other.
    rig.run([&] { rig.viewMan().history().undo(); });
    EXPECT_EQ(lights(), std::pair(false, true));
}

}  // namespace Undo_test
