// Stacks, shapes and adjustments, made and changed with the mouse.
#include "AM_View/Controls/labs/AM_CompositeView.h"
#include "AM_View/Controls/labs/AM_ViewGraphicControl.h"
#include "AM_View/Controls/labs/AM_View_ShapeView.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/graphics/AM_Shape.h"
#include "AM_View/graphics/AM_View_StackGraphic.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "support/TraceText.h"
#include "support/editor/EditorRig.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sstream>

namespace Labs_test {

constexpr uint32_t redTile = 0xFF0000FF, blueTile = 0x0000FFFF;

std::string graphicProperty(const std::string& graphic, const std::string& name,
                            const std::string& value, int id = 0) {
    return "GR_PROPERTY graphic='" + graphic + "' name='" + name + "' id='" + std::to_string(id) +
           "' value='" + value + "'\n";
}

std::string tile(const std::string& name, uint32_t colour) {
    return Skin::colour(name, colour) + "GRAPHIC name='" + name + "' path='1' type='hexarect'\n" +
           graphicProperty(name, "width", "60") + graphicProperty(name, "height", "60") +
           graphicProperty(name, "colour", name);
}

const std::string tiles = tile("Red", redTile) + tile("Blue", blueTile) + Skin::page(700, 400);

// Its controls are played, while the tiles count as parts of the skin that is being edited.
struct LabRig : EditorRig {
    explicit LabRig(const std::string& controls) : EditorRig(tiles + controls) {
        for (const char* name : {"Red", "Blue"}) {
            viewMan().resources().findGraphic(name)->setStateFlags(true, false);
            viewMan().resources().findColour(name)->setStateFlags(true, false);
        }
    }
};

class StackLab : public testing::Test {
protected:
    void choose(const std::string& entry) {
        rig.user().choose(entry);
        rig.rightClick("Bench");
    }
    // A point in a row of the list: its eye, or its name.
    static vec2 row(float index, float x = 130) { return {320 + x, 24 + 40 * (index + 0.5f)}; }
    AM_View_StackGraphic& stack() {
        return *rig.control<AM_ViewGraphicControl>("Bench").getStack();
    }
    static std::string records(AM_Graphic& graphic) {
        std::ostringstream script;
        graphic.writeRecordPass2(script);
        return script.str() + "\n";
    }

    LabRig rig{Skin::control("NodeView", "List", {320, 0, 240, 300}) +
               Skin::control("GraphicControl", "Bench", {10, 10, 300, 300}) +
               Skin::property("Bench", "clientNodeView", "List", 1)};
};

TEST_F(StackLab, LayersAreAddedMovedHiddenAndReordered) {
    choose("New Stack");
    choose("Add Graphic/Shapes/Red");
    choose("Add Graphic/Shapes/Blue");
    EXPECT_EQ(rig.pixel("Bench"), blueTile);

    rig.dragBy("Bench", {40, 0});
    EXPECT_EQ(rig.pixel({160, 160}), redTile);
    EXPECT_EQ(rig.pixel({180, 160}), blueTile);
    rig.drag(row(0), row(1.2f));
    EXPECT_EQ(rig.pixel({180, 160}), redTile);
    rig.click(row(0, 10));
    EXPECT_EQ(rig.pixel({180, 160}), blueTile);

    rig.dragBy("Bench", {-100, 100}, AM_Modifier::control);
    EXPECT_EQ(stack().getSelectedElement()->getNodeBounds(), (AM_Rect{185, 145, 10, 10}));
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST_F(StackLab, TheLowerStripFadesTheSelectedLayer) {
    choose("New Stack");
    choose("Add Graphic/Shapes/Red");
    const vec2 opacityCell{20, 300};
    rig.dragBy(opacityCell, {0, 50});
    rig.wheel(opacityCell, 3);
    EXPECT_EQ(stack().getSelectedElement()->getPropertyDescriptions()[0].getNumber(), 53);
    EXPECT_NE(rig.pixel("Bench"), redTile);
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST_F(StackLab, AStackIsReadBackAndShownByOtherControls) {
    choose("New Stack");
    choose("Add Graphic/Shapes/Red");
    choose("New Folder");
    rig.drag(row(1), row(0.2f));
    rig.drag(row(0), row(1.2f));  // into itself
    rig.user().type("Inner");
    rig.doubleClick(row(0));
    choose("Add New.../hsv");
    choose("Add Graphic/Stacks/Stack 1");  // itself
    stack().getSelectedElement()->getPropertyDescriptions().read("Hue", "120");
    ASSERT_EQ(stack().getRootElement()->countChildren(), 2u);

    const std::string written = records(stack());
    EXPECT_NE(written.find("name='Parent' id='4' value='Inner'"), written.npos) << written;
    std::ostringstream script;
    for (AM_Graphic& graphic :
         AM_Siblings<AM_Graphic>(rig.viewMan().resources().getGraphicsRoot())) {
        if (graphic.getKind() != AM_Graphic::Kind::shape)
            graphic.writeRecord(script);
    }
    EditorRig second(tiles + script.str() + written +
                     Skin::control("Pane", "Shown", {300, 50, 300, 300}) +
                     Skin::property("Shown", "graphics", "Stack 1"));
    EXPECT_EQ(records(*second.viewMan().resources().findGraphic("Stack 1")), written);
    EXPECT_EQ(second.pixel("Shown"), 0x00FF00FFu);
}

TEST_F(StackLab, ControlsThatShowAStackFollowTheColoursOfItsLayers) {
    choose("New Stack");
    choose("Add Graphic/Shapes/Red");
    rig.addToSkin(Skin::control("Pane", "Shown", {400, 100, 300, 300}) +
                  Skin::property("Shown", "graphics", "Stack 1"));
    ASSERT_EQ(rig.pixel({570, 250}), redTile);
    rig.run([&] {
        AM_Colour& colour = *rig.viewMan().resources().findColour("Red");
        colour.setRGBA(AM_RGBA{0, 0, 1, 1});
        rig.viewMan().sendMessage(0, AM_Message_ColourChanged{colour});
    });
    EXPECT_EQ(rig.pixel({570, 250}), blueTile);
}

TEST_F(StackLab, HostileRecordsLeaveAStackThatPaints) {
    std::string script =
        "GRAPHIC name='S' path='8' type='stack'\n" + graphicProperty("S", "Bounds", "1 2 3 4", 7) +
        graphicProperty("S", "Folder", "F", 1) + graphicProperty("S", "Parent", "F", 1) +
        graphicProperty("S", "Image", "S", 2) + graphicProperty("S", "Parent", "F", 2) +
        graphicProperty("S", "Image", "Red", 3) + graphicProperty("S", "Parent", "F", 3) +
        graphicProperty("S", "Bounds", "nan 0 1e30 -4", 3);
    for (int id = 4; id < 500; ++id)
        script += graphicProperty("S", "Folder", "F", id) + graphicProperty("S", "Parent", "F", id);
    rig.addToSkin(script);
    choose("S");
    rig.wheel("List", -50);
    rig.drag(row(1), row(30));
    EXPECT_EQ(stack().getRootElement()->countChildren(), 3u);
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST_F(StackLab, StacksThatShowEachOtherTwiceTakeNoLongerThanAnyOther) {
    constexpr int numStacks = 40;
    for (const bool innerFirst : {true, false}) {
        const auto nameOf = [&](int i) {
            return (innerFirst ? "Up " : "Down ") + std::to_string(i);
        };
        std::string stacks, layers;
        for (int step = 0; step < numStacks; ++step) {
            const int i = innerFirst ? step : numStacks - 1 - step;
            const std::string inner = i == 0 ? "Red" : nameOf(i - 1);
            stacks += "GRAPHIC name='" + nameOf(i) + "' path='8' type='stack'\n";
            layers += graphicProperty(nameOf(i), "Folder", "F", 1);
            for (int id = 2; id < 4; ++id)
                layers += graphicProperty(nameOf(i), "Image", inner, id) +
                          graphicProperty(nameOf(i), "Parent", "F", id);
        }
        TraceText trace;
        rig.addToSkin(stacks + layers + Skin::control("Pane", "Deepest", {400, 100, 100, 100}) +
                      Skin::property("Deepest", "graphics", nameOf(numStacks - 1)) +
                      Skin::control("Pane", "Shallow", {500, 100, 100, 100}) +
                      Skin::property("Shallow", "graphics", nameOf(3)));
        EXPECT_EQ(rig.pixel("Shallow"), redTile);
        EXPECT_THAT(trace.take(),
                    testing::HasSubstr(innerFirst ? "can't hold" : "too many layers"));
    }
}

TEST(ShapeLab, MakesEditsAndColoursShapes) {
    LabRig rig(Skin::control("ShapeEditView", "Lab", {0, 0, 600, 300}));
    auto& lab = rig.control<AM_View_ShapeView>("Lab");
    const auto choose = [&](const char* entry, vec2 point = {300, 100}) {
        rig.user().choose(entry);
        rig.click(point);
    };
    choose("Create new/Rounded Rect");
    AM_Shape* const first = lab.getShape();
    ASSERT_EQ(rig.viewMan().resources().findGraphic(first->getName()), first);
    choose("Blue", {5, 280});
    EXPECT_EQ(first->getColour(0), rig.viewMan().resources().findColour("Blue"));

    const AM_View_Property parameter = first->getParameters()[0];
    const double before = parameter.getNumber();
    rig.dragBy({5, 230}, {0, -10});
    rig.wheel({5, 230}, -3);
    EXPECT_NEAR(parameter.getNumber(), before + 7 * parameter.step, 1e-4);

    choose("Duplicate");
    EXPECT_NE(lab.getShape(), first);
    EXPECT_NEAR(lab.getShape()->getParameters()[0].getNumber(), parameter.getNumber(), 0.01);
    rig.user().type("Second");
    choose("Rename");
    EXPECT_EQ(rig.viewMan().resources().findGraphic("Second"), lab.getShape());

    choose("Shapes/Red");
    EXPECT_EQ(rig.pixel({98, 98}), redTile);
    choose("Benchmark");
    rig.moveTo({595, 280});
    EXPECT_EQ(lab.getShape()->getColour(0), rig.viewMan().resources().findColour("Red"));
}

TEST(CompositeView, StepsZoomsSamplesAndAdjusts) {
    LabRig rig(Skin::control("Slider", "Hue", {10, 320, 360, 20}) +
               Skin::control("CompositeView", "View", {0, 0, 300, 300}) +
               Skin::listener("View", "Hue", "Hue", "Slider Value"));
    auto& view = rig.control<AM_CompositeView>("View");
    rig.user().choose("Shapes/Red");
    rig.rightClick("View");
    EXPECT_NE(rig.pixel({195, 150}), redTile);
    rig.wheel("View", 4);
    EXPECT_EQ(rig.pixel({195, 150}), redTile);

    rig.doubleClick("View");
    EXPECT_NE(rig.pixel({195, 150}), redTile);

    rig.moveTo({151, 150});
    rig.user().choose("Sample Hex");
    rig.rightClick("View");
    EXPECT_EQ(rig.clipboardText(), "0000FFFF");

    rig.dragBy("Hue", {20, 0});
    AM_Graphic& red = *view.getEditGraphic();
    EXPECT_GT(red.getAdjustments().hue, 10.0f);
    rig.user().choose("Copy Adjustments");
    rig.rightClick("View");
    rig.click("View");
    rig.key(AM_Key::left);
    ASSERT_STREQ(view.getEditGraphic()->getName(), "Blue");
    rig.user().choose("Paste Adjustments");
    rig.rightClick("View");
    EXPECT_EQ(view.getEditGraphic()->getAdjustments(), red.getAdjustments());
}

}  // namespace Labs_test
