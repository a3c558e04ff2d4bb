// The step editor, on its page of the gallery.
#include "AM_View/ControlsForThemes/steps/AM_View_GenericStep.h"

#include "AM_View/manager/AM_ViewInfoLines.h"
#include "support/TraceText.h"
#include "support/editor/ControlChecks.h"
#include "support/editor/Picture.h"
#include "support/gallery/RecordChecks.h"

namespace AM_View_GenericStep_test {

using namespace testing;
using Steps = std::vector<float>;

// Five steps of 64 pixels.
struct GenericStep : Test {
    // The parameter is an index into a list of counts and not the count itself: 3 means five steps
    // here, and 12 means 24 further down.
    GenericStep() { rig.set("Steps:Count", 3); }

    StepRow::Values all() { return rig.getRecord<StepRow::Values>("Steps:Steps"); }
    void setSteps(const Steps& steps) {
        // Starts from zeros, so steps beyond those given are 0 and nothing is left from an earlier
        // case.
        StepRow::Values values{};
        std::ranges::copy(steps, values.begin());
        rig.setRecord("Steps:Steps", values);
    }
    void expectSteps(const Steps& steps) {
        // Compares as many steps as are given. A list longer than five therefore also checks the
        // steps beyond the visible ones.
        EXPECT_THAT(std::span<const float>(all()).first(steps.size()),
                    Pointwise(FloatNear(0.002f), steps));
    }
    vec2 at(int step, float value) { return editor.toScreen(step, value) + vec2{1, 0}; }
    void edit(const std::function<void()>& action) { expectOneEdit(rig, "Steps:Steps", action); }
    void choose(const std::string& entry) {
        rig.user().choose(entry);
        rig.rightClick("Bars");
    }
    // In one move.
    void stroke(vec2 from, vec2 to, unsigned modifiers = 0) {
        rig.press(from, modifiers);
        rig.moveTo(to);
        rig.release();
    }

    // Declared before editor, which refers to a control inside it.
    GalleryRig rig{stepFamily};
    AM_View_GenericStep& editor = rig.control<AM_View_GenericStep>("Bars");
};

TEST_F(GenericStep, ADragDrawsWithoutGapsAndWithCtrlALine) {
    setSteps({});
    // One move across eight steps falls by 0.25 a step: 1, 0.75, 0.5, 0.25. Step 5 and those after
    // it lie beyond the count and stay 0, though the line would give step 6 a value of -0.25.
    edit([&] { stroke(at(1, 1), at(9, -1)); });
    expectSteps({0, 1, 0.75f, 0.5f, 0.25f, 0, 0, 0});
    edit([&] {
        rig.press(at(2, 0), AM_Modifier::control);
        rig.moveTo(at(4, -1));
        // The line runs from the press to the latest pointer place. Turning back to step 0 must
        // therefore restore steps 3 and 4, which the move before had overwritten.
        rig.moveTo(at(0, -1));
        rig.release();
    });
    expectSteps({-1, -0.5f, 0, 0.5f, 0.25f});
    rig.moveTo(at(3, 0));
    // The text counts steps from 1 and shows percent: step 3 at 0.5 is #4 at 50.00.
    EXPECT_EQ(rig.viewMan().infoLines().getInfoLine(0).getValueText(), "#4=50.00");

    // While the meter reports 1.7, the stroke changes step 1 alone, the whole part of that number,
    // although it runs on to step 4.
    rig.setMeter("Steps:Step", 1.7f);
    edit([&] { stroke(at(1, 0), at(4, 0.8f)); });
    expectSteps({-1, 0.8f, 0, 0.5f, 0.25f});
    expectStateKeeps(rig, "Steps:Steps");
}

TEST_F(GenericStep, ADragWithAltAppliesTheChosenTool) {
    const Steps before{0.8f, 0.4f, -0.2f, -0.5f, 0.5f};
    // From step 1 at 0 to step 2 at 0.5.
    const std::pair<const char*, Steps> cases[] = {
        {"Erase", {0.8f, 0, 0, -0.5f, 0.5f}},
        {"Scale", {1, 0.6f, -0.3f, -0.75f, 0.75f}},
        {"Shift", {1, -0.7f, 0.9f, 0.3f, 0}},
        {"Warp", {0.914f, 0.851f, 0.667f, 0.275f, 0.775f}},
        {"Fine", {0.8f, 0.4f, -0.19f, -0.49f, 0.5f}},
    };
    for (const auto& [tool, after] : cases) {
        SCOPED_TRACE(tool);
        setSteps(before);
        // The tool is chosen outside edit, which is to see the stroke and nothing else.
        choose(std::string("Modifier-Draw/") + tool);
        edit([&] { stroke(at(1, 0), at(2, 0.5f), AM_Modifier::alt); });
        expectSteps(after);
    }
    setSteps(before);
    rig.run([&] { editor.runCommand(65); });
    stroke(at(0, 0), at(2, 0), AM_Modifier::alt);
    expectSteps({0.2f, -0.4f, -0.8f, -0.5f, 0.5f});
}

TEST_F(GenericStep, ItsMenuShapesTheSteps) {
    const Steps before{0.1f, 0.3f, 0.13f, -0.1f, 0.2f};
    const std::pair<const char*, Steps> cases[] = {
        {"Shapes/Ramp", {-1, -0.5f, 0, 0.5f, 1, -1, -0.5f}},
        {"Shapes/Triangle", {-1, -0.2f, 0.6f, 0.6f, -0.2f}},
        {"Shapes/Sine", {0, 0.951f, 0.588f, -0.588f, -0.951f}},
        {"Shapes/Cosine", {-1, -0.309f, 0.809f, 0.809f, -0.309f}},
        {"Shapes/Root", {-1, 0, 0.414f, 0.732f, 1}},
        {"Shapes/Quadric", {-1, -0.875f, -0.5f, 0.125f, 1}},
        {"Reverse", {0.2f, -0.1f, 0.13f, 0.3f, 0.1f}},
        {"Invert", {-0.1f, -0.3f, -0.13f, 0.1f, -0.2f}},
        {"Soften", {0.1f, 0.226f, 0.118f, 0.006f, 0.1f}},
        {"Normalize", {0, 1, 0.15f, -1, 0.5f, 0}},
        {"Make Unipolar", {0.5f, 1, 0.575f, 0, 0.75f}},
        {"Straighten", {0.1f, 0.125f, 0.15f, 0.175f, 0.2f}},
        {"Reset", {0, 0, 0, 0, 0}},
        {"Quantise 4", {0, 0.25f, 0.25f, 0, 0.25f}},
    };
    for (const auto& [entry, after] : cases) {
        SCOPED_TRACE(entry);
        setSteps(before);
        edit([&] { choose(entry); });
        expectSteps(after);
    }
    // Copies the steps left by the last case, so Paste must bring back the quantised row after
    // Randomize has overwritten it.
    choose("Copy");
    edit([&] { choose("Randomize"); });
    edit([&] { choose("Paste"); });
    expectSteps({0, 0.25f, 0.25f, 0, 0.25f, 0, 0, 0});
}

TEST_F(GenericStep, SpectralizeMakesTheWaveOfTheHarmonicsInOneUndoStep) {
    setSteps({0, 0.5f});
    edit([&] { choose("Shapes/Spectralize"); });
    EXPECT_EQ(editor.getStepCount(), 128);
    const StepRow::Values wave = all();
    // Two periods in 128 steps make 64 steps each, so 16 steps are a quarter period. A sine and
    // its value a quarter later are the legs of a right triangle whose long side is the amplitude,
    // 1. The loop ends at 112 to keep step + 16 inside the row.
    for (int step = 0; step < 112; ++step)
        EXPECT_NEAR(std::hypot(wave[step], wave[step + 16]), 1, 0.01f) << "two periods";
    rig.undo();
    // The undo takes back the count together with the steps.
    EXPECT_EQ(editor.getStepCount(), 5);
    choose("24");
    EXPECT_EQ(rig.get("Steps:Count"), 12);
    EXPECT_EQ(editor.getStepCount(), 24);
}

TEST_F(GenericStep, ASelectionConfinesEditsUntilAClickBesideIt) {
    setSteps({});
    stroke(at(0, 0), at(2, 0), AM_Modifier::shift);
    // A second shift-click takes step 1 out again, so the stroke across the row writes steps 0 and
    // 2.
    rig.click(at(1, 0), AM_Modifier::shift);
    stroke(at(4, 1), at(0, 1));
    expectSteps({1, 0, 1, 0, 0});
    // The selection of 0 and 2 moves to 4 and 1, since the first step wraps round to the last.
    choose("Selection/Shift Left");
    stroke(at(4, -1), at(0, -1));
    expectSteps({1, -1, 1, 0, -1});
    // This click beside the selection just clears it and writes nothing; the same click again then
    // sets the step.
    rig.click(at(3, 0.5f));
    expectSteps({1, -1, 1, 0, -1});
    rig.click(at(3, 0.5f));
    expectSteps({1, -1, 1, 0.5f, -1});

    choose("Selection/Select every 2nd");
    // The menu opened before the choice took effect, when nothing was selected, so there was
    // nothing to deselect.
    EXPECT_THAT(rig.user().menuLines(), Not(Contains("Selection/Deselect")));
    choose("Straighten");
    // The line runs through the selected steps 0, 2 and 4, from 1 to -1; steps 1 and 3 keep their
    // values.
    expectSteps({1, -1, 0, 0.5f, -1});
}

TEST_F(GenericStep, PlainBytesAreFollowedAndWrittenToTheirSize) {
    auto& stairs = rig.control<AM_View_GenericStep>("Stairs");
    EXPECT_EQ(stairs.getStepCount(), 16);
    EXPECT_EQ(rig.control<AM_View_GenericStep>("Line").getStepCount(), 128);
    expectOneEdit(rig, "Steps:Short", [&] { rig.click(stairs.toScreen(15, 0.5f) + vec2{5, 0}); });
    EXPECT_EQ((rig.getRecord<std::array<float, 16>>("Steps:Short")[15]), 0.5f);
    expectStateKeeps(rig, "Steps:Short");
}

TEST_F(GenericStep, TheWaveDisplayTracesAValueAndComesToRest) {
    for (int tick = 1; tick <= 8; ++tick) {
        rig.setMeter("Steps:Value", 0.1f * static_cast<float>(tick));
        rig.setMeter("Steps:Phase", 0.0625f * static_cast<float>(tick));
    }
    rig.set("Steps:Count", 11);
    stroke(at(9, 0), at(11, 0), AM_Modifier::shift);
    showPicture(*rig.viewMan().getContext(), "steps");
    EXPECT_FALSE(rig.press("Wave"));
    rig.tick(60);
    EXPECT_EQ(rig.pixel({884, 50}), 0xE8ECEFFFu);
    EXPECT_EQ(rig.pixel({864, 100}), rig.pixel({1000, 100}));
    const uint32_t redraws = rig.control("Wave").getRedrawCount();
    rig.tick(5);
    // Once the trace has run out, further ticks must not cause redraws.
    EXPECT_EQ(rig.control("Wave").getRedrawCount(), redraws);
}

TEST_F(GenericStep, AWaveModeOfZeroHidesAndProtectsTheSteps) {
    rig.addToSkin(Skin::parameter("Bars", "WaveMode", "Steps:Line"));
    const std::vector<AM_Pixel> steps = rig.snapshot(editor.getBounds());
    rig.set("Steps:Line", 0);
    EXPECT_TRUE(rig.snapshot(editor.getBounds()) != steps);
    // The press is refused while the steps are hidden, and the release that follows ends it before
    // the mode goes back to 1.
    EXPECT_FALSE(rig.press(at(1, 0.5f)));
    rig.release();
    rig.set("Steps:Line", 1);
    edit([&] { rig.click(at(1, -0.5f)); });
}

TEST_F(GenericStep, HostileValuesCountsAndSizesDoNoHarm) {
    // A NaN fails both bounds, so this also shows that no step has become one.
    const auto check = [&] { EXPECT_THAT(all(), Each(AllOf(Ge(-1), Le(1)))); };
    feedRubbish(rig, "Steps:Steps", "Bars", check);

    // With the parameter taken off the port, the counts below are handed straight to the editor.
    editor.connectParameterPort(AM_View_GenericStep::numStepsPort, nullptr);
    for (const float count : {-5.0f, 1.0f, 1e9f}) {
        editor.setParameterValue(AM_View_GenericStep::numStepsPort, count);
        editor.setSize({count > 1 ? 40.0f : 200.0f, count < 1 ? 10.0f : 100.0f});
        for (int command = 0; command < 77; ++command) {
            // Runs command 0 in the place of 56, so 56 itself is left out of the sweep.
            rig.run([&] { editor.runCommand(command == 56 ? 0 : command); });
            // From 60 on, a stroke with alt follows, so that the command just run also meets a
            // drag.
            if (command >= 60)
                stroke({25, 25}, {900, 700}, AM_Modifier::alt);
            check();
        }
        rig.run([&] { editor.runCommand(71); });
        stroke({25, 25}, {900, 700}, AM_Modifier::alt);
    }

    TraceText trace;
    rig.set("Steps:Bars", 3);
    EXPECT_THAT(trace.take(), HasSubstr("unknown step mode"));
    editor.invalidate();
    rig.tick();
    // The warning comes when the value changes; drawing again with the same bad value must not
    // repeat it.
    EXPECT_THAT(trace.take(), Not(HasSubstr("unknown step mode")));
}

TEST(GenericStepSkin, HostileProperties) {
    maltreat("GenericStep");
}

}  // namespace AM_View_GenericStep_test
