// The GUI editor's floating tools.
#include "AM_View/Controls/palette/AM_View_Palette.h"
#include "AM_View/Controls/workshop/AM_Edit_Cursors.h"
#include "AM_View/Controls/workshop/AM_View_EditMenus.h"
#include "AM_View/Controls/workshop/AM_View_Hotspot.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/graphics/AM_ViewCursor.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "WorkshopRig.h"

namespace Tools_test {

using testing::Contains;
using testing::HasSubstr;

const std::string twoControls = Skin::colour("Paint", 0xC02020FF) +
                                Skin::control("Slider", "Level", {40, 40, 48, 48}) +
                                Skin::control("Slider", "Fader", {200, 120, 80, 20}) +
                                Skin::property("Fader", "colours", "Paint");

TEST(Tools, KeysAndTabsShowAndHideEachTool) {
    WorkshopRig rig(twoControls);
    const std::pair<char, const char*> tools[] = {
        {'c', "*i*GradientLab"},     {'s', "editShapeLabPane"}, {'i', "*i*Inspector"},
        {'d', "editInfoPane"},       {'x', "*i*XFormTools"},    {'t', "*i*TreeViewPane"},
        {'k', "editCursorViewPane"}, {'p', "*i*GraphicsLab"}};
    const AM_Rect editor = rig.viewMan().tree().getRootControl()->getBounds();
    float tab = 2.5f;
    for (const auto& [key, name] : tools) {
        SCOPED_TRACE(name);
        EXPECT_FALSE(rig.control(name).isVisible());
        rig.key(static_cast<char32_t>(key));
        EXPECT_TRUE(rig.control(name).isVisible());
        EXPECT_TRUE(rig.isPictureCurrent());
        rig.click({editor.width * tab++ / 10, editor.bottom() - 10});
        EXPECT_FALSE(rig.control(name).isVisible());
    }
}

TEST(Tools, TheInspectorEditsTheSelectedControl) {
    WorkshopRig rig(twoControls);
    rig.key('i');
    rig.click("Level");
    rig.wait(1000);
    AM_ViewControl& level = rig.control("Level");

    rig.user().choose("Paint");
    rig.click(rig.row("*i*CtrlColours", level.getColourName(1)));
    EXPECT_EQ(level.getColour(1), rig.viewMan().resources().findColour("Paint"));
    rig.undo();
    EXPECT_NE(level.getColour(1), rig.viewMan().resources().findColour("Paint"));

    rig.user().type("Main level");
    rig.doubleClick("*i*CtrlName");
    rig.tick();
    EXPECT_STREQ(level.getName(), "Main level");

    // The rows follow the selection, and outlive it.
    rig.click("Fader");
    rig.wait(1000);
    const AM_ViewControl& port = rig.row("*i*CtrlParams", "Slider Value");
    rig.key(AM_Key::backspace);
    rig.save();
    const int numMenus = rig.user().numMenus;
    rig.click(port);
    EXPECT_EQ(rig.user().numMenus, numMenus);
}

TEST(Tools, TheInspectorShowsTheControlThatHasTheFrame) {
    WorkshopRig rig(twoControls);
    rig.key('i');
    const auto inspected = [&] { return rig.control<AM_View_EditMenus>("*i*CtrlName").getText(); };
    rig.click("Level");
    rig.chooseAt("Fader", "Colours/Background/Paint");
    EXPECT_EQ(inspected(), "Level");
    rig.dragBy("Level", {0, 60}, AM_Modifier::control);
    const AM_ViewControl* clone = rig.viewMan().selection().getFocusedControl();
    ASSERT_NE(clone, &rig.control("Level"));
    EXPECT_EQ(inspected(), clone->getName());

    rig.key('x');
    rig.click("*i*Make array");
    const AM_ViewControl* last = rig.viewMan().selection().getFocusedControl();
    EXPECT_NE(last, clone);
    EXPECT_FALSE(clone->isSelected());
    EXPECT_EQ(inspected(), last->getName());
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(Tools, TheInspectorBindsAPortToAParameterOfTheChosenModule) {
    WorkshopRig rig(twoControls);
    rig.key('i');
    rig.click("Level");
    rig.wait(1000);
    const AM_ViewControl& port = rig.row("*i*CtrlParams", "Slider Value");
    rig.click(port);
    const std::string chooser = rig.user().menuLines().at(0);
    for (const std::string& entry :
         {chooser.substr(0, chooser.find('/')) + "/Filter", std::string("Cutoff")}) {
        rig.user().choose(entry);
        rig.click(port);
    }
    EXPECT_EQ(rig.control("Level").getParamInfo(0), &rig.parameter("Filter:Cutoff"));
}

TEST(Tools, AFieldThatIsBoundToALayerTurnsToIt) {
    EditorRig rig(Skin::page() + Skin::control("Pane", "Book", {100, 100, 80, 80}) +
                  Skin::property("Book", "layer", "Second", 1) +
                  Skin::control("EditMenus", "Field", {10, 10, 80, 20}));
    rig.run([&] { rig.control<AM_View_EditMenus>("Field").bindLayer(rig.control("Book"), 1); });
    rig.click("Field");
    EXPECT_EQ(rig.control("Book").getCurrentLayer(), 1);
}

TEST(Tools, TheInspectorsListsFold) {
    WorkshopRig rig(twoControls);
    rig.key('i');
    rig.click("Level");
    rig.wait(1000);
    const AM_Rect rider = rig.control("*i*ParamsRider").getBounds();
    const auto topOfNext = [&] { return rig.control("*i*ColoursRider").getBounds().y; };
    EXPECT_EQ(topOfNext(), rider.bottom());
    for (const float expected : {rider.y + 20, rider.bottom()}) {
        rig.click(rider.position() + vec2{200, 10});
        rig.wait(1000);
        EXPECT_EQ(topOfNext(), expected);
    }
}

TEST(Tools, TheTransformToolsAlignAndMakeArrays) {
    WorkshopRig rig(twoControls);
    rig.key('x');
    rig.click("Level");
    rig.click("Fader", AM_Modifier::shift);
    rig.click("*i*Align left");
    EXPECT_EQ(rig.control("Fader").getBounds().x, rig.control("Level").getBounds().x);
    rig.undo();
    EXPECT_NE(rig.control("Fader").getBounds().x, rig.control("Level").getBounds().x);

    rig.click(WorkshopRig::emptySpot);
    rig.click("Level");
    rig.dragBy("Level", {0, 24}, AM_Modifier::control);
    rig.click("*i*Make array");
    EXPECT_EQ(rig.control("Page").countChildren(), 1u + 8u);
    rig.undo();
    EXPECT_EQ(rig.control("Page").countChildren(), 1u + 2u);
}

vec2 findSwatch(WorkshopRig& rig, std::string_view name) {
    auto& palette = rig.control<AM_View_Palette>("*i*ColPalette");
    const auto cell = std::ranges::find(palette.getCells(), name, &PaletteItem::name);
    return palette.getBounds().position() + cell->place.centre();
}

TEST(Tools, ASwatchHasTheSizeThatItsAuthorGaveItInASecondPaletteToo) {
    WorkshopRig rig(twoControls + Skin::control("Palette", "Second", {40, 150, 300, 140}));
    rig.key('c');
    rig.wait(1000);
    auto& palette = rig.control<AM_View_Palette>("*i*ColPalette");
    auto& second = rig.control<AM_View_Palette>("Second");
    const int id = std::ranges::find(palette.getCells(), "Paint", &PaletteItem::name)->id;
    rig.run([&] {
        palette.setProperty("column", id, "Five");
        palette.createSatellite(1, second);
    });
    rig.wait(1000);
    for (const AM_View_Palette* each : {&palette, &second})
        EXPECT_EQ(std::ranges::find(each->getCells(), id, &PaletteItem::id)->columnSpan, 5);
}

TEST(Tools, TheColourLabChangesAColourWhereverItIsUsed) {
    WorkshopRig rig(twoControls + Skin::property("Page", "colours", "Paint"));
    const vec2 onPage{350, 250};
    rig.key('c');
    rig.wait(1000);
    rig.click(findSwatch(rig, "Paint"));
    const uint32_t before = rig.pixel(onPage);
    rig.dragBy("*i*ColSlider_1_2", {40, 0});
    EXPECT_NE(rig.pixel(onPage), before);
    EXPECT_TRUE(rig.isPictureCurrent());
    rig.undo();
    EXPECT_EQ(rig.pixel(onPage), before);

    for (const auto& [text, rgba] :
         {std::pair{"#102030", 0x102030FFu}, {"no colour", 0x102030FFu}}) {
        rig.setClipboardText(text);
        rig.chooseAt("*i*ColourLabView", "Paste Hex");
        EXPECT_EQ(rig.viewMan().resources().findColour("Paint")->getRGBA().toPacked(), rgba)
            << text;
    }

    rig.chooseAt("*i*ColourLabView", "Copy Hex");
    EXPECT_EQ(rig.clipboardText(), "102030FF");

    rig.chooseAt("*i*ColourLabView", "Duplicate Paint");
    rig.chooseAt("*i*ColourLabView", "New Gradient");
    rig.chooseAt("*i*ColourLabView", "Add Gradient Element");
    EXPECT_TRUE(rig.control("*i*ColSlider_3_1").isVisible());
    rig.chooseAt(findSwatch(rig, "Paint"), "Delete");
    rig.save();
    rig.reopen();
    EXPECT_FALSE(rig.viewMan().resources().findColour("Paint"));
    EXPECT_TRUE(rig.viewMan().resources().findColour("Copy of Paint"));
}

TEST(Tools, AGradientsStopsAreDraggedAndSortedAndItIsRenamed) {
    WorkshopRig rig;
    rig.key('c');
    rig.wait(1000);
    rig.chooseAt("*i*ColourLabView", "New Gradient");
    AM_Colour& gradient = *rig.viewMan().editing().getCurrentColour();
    const AM_Rect view = rig.control("*i*ColourLabView").getBounds().inset(8.0f);
    const auto dragStop = [&](vec2 handle, float location) {
        rig.moveTo(handle);
        rig.drag(handle, vec2{handle.x, view.y + location * view.height});
    };
    dragStop(view.position(), 0.75f);
    dragStop(view.position() + view.size(), 0.25f);
    rig.chooseAt("*i*ColourLabView", "Sort Gradient Elements");
    EXPECT_NEAR(gradient.getLocation(), 0.25f, 0.01f);
    EXPECT_EQ(gradient.getElement(1)->getRGBA().toPacked(), 0xFFFFFFFFu);
    rig.undo();
    EXPECT_NEAR(gradient.getLocation(), 0.75f, 0.01f);

    for (const char* name : {"Dusk", "white"}) {
        rig.user().type(name);
        rig.chooseAt("*i*ColourLabView", std::string("Rename ") + gradient.getName());
        EXPECT_STREQ(gradient.getName(), "Dusk") << "a name is given once";
    }
}

TEST(Tools, AColourViewListensToSliders) {
    EditorRig rig(Skin::page() + Skin::colour("Paint", 0x000000FF) +
                  Skin::control("Slider", "Red", {10, 10, 100, 20}) +
                  Skin::control("ColourView", "View", {10, 50, 40, 40}) +
                  Skin::property("View", "editColour", "Paint") +
                  Skin::listener("View", "Red", "Red", "Slider Value"));
    rig.dragBy("Red", {200, 0});
    EXPECT_EQ(rig.pixel("View"), 0xFF0000FFu);
}

TEST(Tools, ASwatchIsDroppedOnARowOfTheInspector) {
    WorkshopRig rig(twoControls);
    rig.key('i');
    rig.key('c');
    rig.dragBy(rig.control("*i*GradientLab").getBounds().position() + vec2{600, 10}, {-1200, 400});
    rig.click("Level");
    rig.wait(1000);
    rig.drag(findSwatch(rig, "Paint"), "*i*CtrlColour0");
    EXPECT_EQ(rig.control("Level").getColour(0), rig.viewMan().resources().findColour("Paint"));
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(Tools, TheTreeSelectsHidesAndRestacks) {
    WorkshopRig rig(twoControls);
    rig.key('t');
    const AM_Rect tree = rig.control("*i*TreeView").getBounds();
    const auto inRow = [&](float row, float x) { return vec2{tree.x + x, tree.y + 44 + 40 * row}; };
    rig.click(inRow(0, tree.width - 10));
    rig.click(inRow(1, 150));
    EXPECT_TRUE(rig.control("Fader").isSelected());
    for (const bool isVisible : {false, true}) {
        rig.click(inRow(0, 10));
        EXPECT_EQ(rig.control("Level").isVisible(), isVisible);
    }
    rig.drag(inRow(1, 150), inRow(-0.3f, 150));
    EXPECT_EQ(rig.control("Page").getFirstControl(), &rig.control("Fader"));
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(Tools, ACursorGetsItsHotspotFromAClick) {
    WorkshopRig rig("CURSOR name='A pointer' graphic='eye' hotspot='1, 1'\n");
    rig.key('k');
    rig.chooseAt("editCursorListView", "Show Defined");
    rig.click(rig.control("editCursorListView").getBounds().position() + vec2{100, 10});
    rig.click(rig.control("editCursorDetailView").getBounds().position() + vec2{52, 52});
    EXPECT_EQ(AM_Edit_Cursors::findCursor(rig.viewMan(), "A pointer")->getHotspot(),
              (vec2{10, 10}));
}

TEST(Tools, ACursorIsResizedAndGivenAnotherPicture) {
    WorkshopRig rig(
        "GRAPHIC name='Arc' path='1' type='rounded rect'\n"
        "CURSOR name='A pointer' graphic='eye' hotspot='10, 10'\n");
    const auto cursor = [&] { return AM_Edit_Cursors::findCursor(rig.viewMan(), "A pointer"); };
    rig.key('k');
    rig.chooseAt("editCursorListView", "Show Defined");
    rig.click(rig.control("editCursorListView").getBounds().position() + vec2{100, 10});
    rig.wheel("editCursorCustomWidth", 20);
    EXPECT_EQ(cursor()->getSize().value().x, 40);
    EXPECT_EQ(cursor()->getHotspot().x, 20);

    const vec2 box = rig.control("editCursorDetailView").getBounds().position() + vec2{52, 52};
    rig.chooseAt(box, "Reset Size");
    EXPECT_FALSE(cursor()->getSize());
    rig.chooseAt(box, "Shapes/Arc");
    EXPECT_EQ(cursor()->getGraphic(), rig.viewMan().resources().findGraphic("Arc"));
}

TEST(Tools, TheLabsFollowTheirButtonsAndSliders) {
    WorkshopRig rig(
        "GRAPHIC name='Arc' path='0' type='rounded rect'\n"
        "GR_PROPERTY graphic='Arc' name='colour' id='0' value='red'\n");
    for (const auto& [key, view, stepper, slider] :
         {std::tuple{U's', "*i*ShapeView", "editShapeLabPaneNext", "editShapeLabPaneWidth"},
          {U'p', "*i*GraphicView", "*i*GraphicsLabNext", "*i*GraphicsLabBackground"}}) {
        rig.key(key);
        for (const char* control : {stepper, slider}) {
            const std::vector<AM_Pixel> before = rig.snapshot(rig.control(view).getBounds());
            rig.dragBy(control, {control == slider ? -20.0f : 0.0f, 0.0f});
            EXPECT_FALSE(rig.snapshot(rig.control(view).getBounds()) == before) << control;
        }
        rig.key(key);
    }
}

TEST(Tools, AHotspotDescribesAllOfItsKind) {
    EditorRig rig(Skin::page() + Skin::control("Hotspot", "Cutoff", {10, 20, 24, 24}) +
                  Skin::control("Hotspot", "Drive", {50, 60, 24, 24}));
    const std::vector<std::string> page = rig.control<AM_View_Hotspot>("Cutoff").composePage();
    EXPECT_THAT(page, Contains(HasSubstr("#hotspot_Drive { display:block; left: 50px; top: 60px")));
    EXPECT_THAT(page, Contains(HasSubstr("width:400px; height:300px")));
}

TEST(Tools, HostileSkinsMayUseTheToolsControls) {
    for (const char* type : {"EditMenus", "ColourView", "TreeGraph", "Hotspot", "CursorsListView",
                             "CursorsDetailView"})
        maltreat(type, Skin::property("It", "MainEditor", "YES"));
}

}  // namespace Tools_test
