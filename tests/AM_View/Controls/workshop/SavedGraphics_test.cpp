// What a designer makes in the shape lab and the graphics lab is there when the skin opens again.
#include "AM_View/Controls/labs/AM_CompositeView.h"
#include "AM_View/Controls/labs/AM_ViewGraphicControl.h"
#include "AM_View/Controls/labs/AM_View_ShapeView.h"
#include "AM_View/graphics/AM_Shape.h"
#include "AM_View/graphics/AM_View_StackGraphic.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "WorkshopRig.h"

namespace SavedGraphics_test {

TEST(SavedGraphics, NewShapesGetNamesThatTheSkinHasNotUsed) {
    WorkshopRig rig;
    rig.key('s');
    const auto create = [&] {
        rig.chooseAt("*i*ShapeView", "Create new/Hexrect");
        return rig.control<AM_View_ShapeView>("*i*ShapeView").getShape();
    };
    AM_Shape* const first = create();
    first->setName("Shape " + std::to_string(std::atoi(first->getName() + 6) + 1));
    const std::string name = create()->getName();
    EXPECT_NE(name, first->getName());
    EXPECT_THAT(rig.user().menuLines(), testing::Not(testing::Contains(testing::HasSubstr("*i*"))));
    rig.save();
    rig.reopen();
    EXPECT_NE(rig.viewMan().resources().findGraphic(name), nullptr);
}

TEST(SavedGraphics, AStackKeepsItsTreeAndItsHiddenLayers) {
    WorkshopRig rig;
    rig.key('p');
    for (const char* entry : {"New Stack", "Add New.../blur", "New Folder"})
        rig.chooseAt("*i*StackBench", entry);
    AM_ViewNode* root =
        rig.control<AM_ViewGraphicControl>("*i*StackBench").getStack()->getRootElement();
    const vec2 firstRow = rig.control("*i*StackNodes").getBounds().position() + vec2{130, 44};
    rig.user().type(root->getName());
    rig.doubleClick(firstRow);
    rig.click(firstRow + vec2{-120, 40});  // the blur's eye

    const std::string saved = rig.save();
    rig.reopen();
    root = dynamic_cast<AM_View_StackGraphic&>(*rig.viewMan().resources().findGraphic("Stack 1"))
               .getRootElement();
    ASSERT_EQ(root->countChildren(), 2u);
    EXPECT_TRUE(root->subNodes().at(1)->isHidden());
    EXPECT_EQ(rig.save(), saved);
}

TEST(SavedGraphics, AllSixAdjustmentsShowAtOnceAndAreKept) {
    const std::string picture =
        "<svg width='40' height='40'><rect width='40' height='40' fill='#806040'/></svg>";
    const std::string skin = Skin::page() + Skin::property("Page", "graphics", "Plate");
    WorkshopRig rig(RigOptions{
        .files = {{"Data/Images/Panes/Plate.svg", picture}, {"Data/Scripts/Vantor-1.txt", skin}},
        .guiEditor = true});
    rig.key('p');
    AM_Graphic* const plate = rig.viewMan().resources().findGraphic("Plate");
    ASSERT_NE(plate, nullptr);
    rig.run([&] { rig.control<AM_CompositeView>("*i*GraphicView").setEditGraphic(plate); });
    const uint32_t plain = rig.pixel("Page");
    for (const char* name : {"Exposure", "Offset", "Gamma", "Hue", "Saturation", "Brightness"})
        rig.dragBy(std::string("*i*GraphicsLab") + name, {6, 0});
    const uint32_t adjusted = rig.pixel("Page");
    EXPECT_NE(adjusted, plain);
    const float brightness = plate->getAdjustments().brightness;
    EXPECT_NE(brightness, 0.0f);

    rig.save();
    rig.reopen();
    EXPECT_NEAR(rig.viewMan().resources().findGraphic("Plate")->getAdjustments().brightness,
                brightness, 1e-3);
    EXPECT_EQ(rig.pixel("Page"), adjusted);
}

}  // namespace SavedGraphics_test
