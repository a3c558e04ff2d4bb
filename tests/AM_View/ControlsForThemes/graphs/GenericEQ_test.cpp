// The generic EQ: its layouts, curves, handles and menu.
#include "AM_View/ControlsForThemes/graphs/AM_View_GenericEQ_View.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "support/editor/ControlChecks.h"
#include "support/gallery/GalleryRig.h"

extern const GalleryFamily genericEqFamily;

namespace GenericEQ_test {

using namespace testing;
using Eq = AM_View_GenericEQ_View;

struct GenericEQ : Test {
    AM_GenericEQ::Plot plot(const char* name) { return {rig.control(name).getBounds()}; }

    vec2 handle(const char* name, int band) {
        const std::string number = std::to_string(band);
        return {std::round(plot(name).xOf(rig.get("GenEQ:Freq" + number))),
                std::round(plot(name).yOf(rig.get("GenEQ:Gain" + number)))};
    }

    // In dB.
    float level(const char* name, int band, float frequency, bool isLive = false) {
        AM_Path probe{{plot(name).xOf(frequency), 0}};
        addToSum(probe, rig.control<Eq>(name).getBandCurve(band - 1, isLive), plot(name).yOf(0));
        return probe[0].y / (plot(name).yOf(1) - plot(name).yOf(0));
    }

    void chooseFromMenu(const char* name, const std::string& entry) {
        rig.user().choose(entry);
        rig.rightClick(rig.control(name).getBounds().position() + vec2{4, 4});
    }

    GalleryRig rig{genericEqFamily};
};

TEST_F(GenericEQ, ItsLayoutFollowsTheNameOfTheMode) {
    const struct {
        float mode;
        int numBands;
        bool isPassStyle;
    } cases[] = {{1, 4, false}, {2, 6, false}, {3, 4, true}, {6, 6, false}};
    for (const auto& [mode, numBands, isPassStyle] : cases) {
        rig.set("GenEQ:Mode0", mode);
        EXPECT_EQ(rig.control<Eq>("EQ0").getConfiguration().numBands, numBands) << mode;
        EXPECT_EQ(rig.control<Eq>("EQ0").getConfiguration().isPassStyle, isPassStyle) << mode;
        EXPECT_TRUE(rig.isPictureCurrent());
    }
}

TEST_F(GenericEQ, DrawingsAndFormulasReachTheGainAtTheRightPlace) {
    for (const char* name : {"EQ2", "Formula2"}) {
        SCOPED_TRACE(name);
        EXPECT_EQ(rig.control<Eq>(name).getBandCurve(0, false).isDrawing, name[0] == 'E');
        EXPECT_NEAR(level(name, 1, 0), 9, 1.5);  // a low shelf
        EXPECT_NEAR(level(name, 1, 90), 0, 0.1);
        EXPECT_NEAR(level(name, 2, 35), -12, 0.1);
        EXPECT_NEAR(level(name, 3, 60), 14, 0.1);
        const float flank = level(name, 3, 54);
        rig.set("GenEQ:Q3", 10);
        EXPECT_GT(level(name, 3, 54), flank + 2);
        rig.set("GenEQ:Q3", 80);
    }
    EXPECT_NEAR(level("EQ3", 1, 0), 9, 1);  // a low pass, then a high pass
    EXPECT_LT(level("EQ3", 1, 70), -24);
    EXPECT_LT(level("EQ3", 4, 30), -24);
    rig.setMeter("GenEQ:Live3", -7);
    EXPECT_NEAR(level("EQ1", 3, 60, true), -7, 0.1);
    EXPECT_NEAR(level("EQ1", 3, 60), 14, 0.1);
}

TEST_F(GenericEQ, HandlesAreDraggedAndEachGestureIsOneUndoStep) {
    using namespace AM_Modifier;
    const vec2 unit = plot("EQ0").scale() * 2;
    const struct {
        unsigned modifiers;
        vec2 distance;
        const char* parameter;
        float value;
    } cases[] = {
        {0, {40, 0}, "GenEQ:Freq2", 35 + 40 / unit.x},
        {0, {0, -300}, "GenEQ:Gain2", 24},
        {shift, {100, 0}, "GenEQ:Freq2", 36},
        {secondary, {0, -15}, "GenEQ:Q2", 75},
        {control, {0, 18}, "GenEQ:Gain4", -6 - 18 / unit.y},
    };
    const std::string before = rig.getState();
    for (const auto& [modifiers, distance, parameter, value] : cases) {
        rig.dragBy(handle("EQ0", 2), distance, modifiers);
        EXPECT_NEAR(rig.get(parameter), value, 0.01) << parameter;
        EXPECT_TRUE(rig.isPictureCurrent());
        rig.undo();
        EXPECT_EQ(rig.getState(), before);
    }

    rig.dragBy(handle("EQ0", 3), {0, 36});
    EXPECT_EQ(rig.viewMan().infoLines().getInfoLine(0).getValueText(), "3.97 dB @ 1.76 kHz");
    rig.doubleClick(handle("EQ0", 3));
    EXPECT_EQ(rig.get("GenEQ:Gain3"), 14);
    rig.undo();
    EXPECT_NEAR(rig.get("GenEQ:Gain3"), 3.97, 0.001);

    const AM_Rect bounds = rig.control("EQ3").getBounds();
    rig.dragBy(vec2{bounds.right() - 5, std::round(bounds.centre().y)}, {0, -200});
    EXPECT_EQ(rig.get("GenEQ:Out"), 36);
}

TEST_F(GenericEQ, ItsMenuCopiesPastesAndSetsFormantsModesAndActions) {
    rig.set("GenEQ:Gain1", 3);
    chooseFromMenu("EQ0", "Copy");
    chooseFromMenu("EQ4", "Preset Formants/Male I");
    EXPECT_NEAR(55 * std::exp2(rig.get("GenEQ:Freq1") / 12), 250, 0.1);
    EXPECT_EQ(rig.get("GenEQ:Q4"), 47);
    chooseFromMenu("EQ2", "Paste");
    EXPECT_THAT(rig.user().menuLines(), Not(Contains(StartsWith("Preset Formants"))));
    EXPECT_EQ(rig.get("GenEQ:Gain1"), 3);
    EXPECT_EQ(rig.get("GenEQ:Freq1"), 15);
    chooseFromMenu("EQ2", "Clear");
    EXPECT_EQ(rig.get("GenEQ:Gain1"), 9);
    rig.undo();
    EXPECT_EQ(rig.get("GenEQ:Gain1"), 3);

    chooseFromMenu("EQ2", "LP-BP-BP-HP");
    EXPECT_EQ(rig.get("GenEQ:Mode2"), 3);
    rig.takeHostCalls();
    chooseFromMenu("EQ2", "reset");
    EXPECT_THAT(rig.takeHostCalls(), Contains("edit GenEQ:Action"));
    EXPECT_EQ(rig.get("GenEQ:Action"), 0);
}

TEST(GenericEQShapes, HostileDrawingsAndPropertiesDoNoHarm) {
    RigOptions options;
    int frame = 0;
    for (const std::string path : {"M0,0", "M5,0L5,9", "M0,5L9,5", "M0,0L1e30,1e30L2e30,0", ""})
        options.files["Data/Images/Animations/Odd/" + std::to_string(frame++) + ".svg"] =
            "<svg viewBox='0 0 10 10'><path stroke='red' d='" + path + "'/></svg>";
    {
        std::string skin = genericEqFamily.makePage();
        for (int slot = 1; slot <= 4; ++slot)
            skin += Skin::property("EQ2", "graphics", "Odd", slot) +
                    Skin::property("EQ3", "graphics", "Odd", slot);
        GalleryRig rig(skin, options);
        for (const float q : {0.0f, 50.0f, 100.0f})
            rig.set("GenEQ:Q2", q);
        EXPECT_TRUE(rig.isPictureCurrent());
    }
    maltreat("GenericEQ_View");
}

}  // namespace GenericEQ_test
