// The shape lab's menus: new shapes, colours, the skin's shapes, and how the previews are drawn.
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/labs/AM_View_ShapeView.h"
#include "AM_View/core/AM_ResourceMenus.h"
#include "AM_View/core/AM_SkinEdits.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_ScriptOutput.h"
#include "AM_View/graphics/AM_FrameShapes.h"
#include "AM_View/graphics/AM_GraphicFactory.h"
#include "AM_View/graphics/AM_LabShapes.h"
#include "AM_View/graphics/AM_ValueShapes.h"
#include "AM_View/graphics/AM_View_SVG.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "AM_View/manager/AM_ViewThemes.h"

namespace {

// The first text is the menu's label, the second the type name that createShape() hands to the
// factory. createShape() casts the result to AM_Shape, so only types derived from it may be
// listed.
constexpr std::pair<std::string_view, std::string_view> newShapes[] = {
    {"Circ Shape", AM_ShapeCirc::typeName},        {"Ticks", AM_ShapeTickRing::typeName},
    {"Rot Triangle", AM_ShapeRotateTri::typeName}, {"Star Shape", AM_ShapeStar::typeName},
    {"Rounded Rect", AM_RoundRect::typeName},      {"Cell Shape", AM_CellShape::typeName},
    {"Captioned Rect", AM_CaptionRect::typeName},  {"Hexrect", AM_ShapeHexaRect::typeName},
    {"AM_MiterTest", AM_MiterTest::typeName},      {"AM_RingTest", AM_RingTest::typeName}};

// These values are exact in binary, so addSettingItems() can find the current choice with a plain
// comparison. The lab's initial 0.125 is one of them and gets the check mark.
constexpr std::pair<std::string_view, float> tolerances[] = {{"Off", 0.0f},
                                                             {"1/16th pixel", 0.0625f},
                                                             {"1/8th pixel", 0.125f},
                                                             {"1/4th pixel", 0.25f},
                                                             {"1/2th pixel", 0.5f}};

bool isSquareGraphic(AM_Graphic& graphic) {
    return graphic.getWidth() == graphic.getHeight();
}

}  // namespace

void AM_View_ShapeView::showLabMenu(vec2 point, unsigned modifiers) {
    AM_Menu::Menu menu;
    AM_Menu::Menu& created = menu.addSubMenu("Create new");
    for (const auto& shape : newShapes)
        created.addAction(shape.first, [=, this] { createShape(shape.second); });
    menu.addSeparator();
    if (shape_) {
        // Shapes from SVG files can be neither duplicated nor renamed here; their two items stay
        // visible but disabled.
        const bool isFile = dynamic_cast<AM_View_SVG*>(shape_) != nullptr;
        menu.addAction("Duplicate", [this] { duplicateShape(); }).setEnabled(!isFile);
        menu.addAction("Rename", [this] { renameShape(); }).setEnabled(!isFile);
        menu.addSeparator();
        // Each colour gets a submenu with the same items that a click on its cell in the strip
        // offers.
        for (int slot = 0; slot < shape_->getNumColours(); ++slot)
            addColourItems(menu.addSubMenu(shape_->colourName(slot)), slot);
        menu.addSeparator();
    }
    addShapeItems(menu);
    addSettingItems(menu);
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
    invalidate();
}

// Needs a shape, since the items compare their colours with the one in the slot.
void AM_View_ShapeView::addColourItems(AM_Menu::Menu& menu, int slot) {
    // Gives back the action so that the caller can check it. The colour and the slot are captured
    // by value, because the action runs after this function has returned.
    const auto offer = [=, this](AM_Menu::Menu& place, AM_Colour* colour) -> AM_Menu::Action& {
        return place.addAction(colour ? colour->getName() : "None", AM_Menu::verbatim,
                               [=, this] { applyColour(colour, slot); });
    };
    offer(menu, nullptr);
    menu.addSeparator();
    // The current colour is usually the one applied last, as applyColour() records it. It is
    // repeated at the top only if its flag 20 is set.
    if (AM_Colour* last = viewMan().editing().getCurrentColour(); last && last->isFlag20Set())
        offer(menu, last);
    menu.addSeparator();
    AM_Menu::Menu& standard = menu.addSubMenu("Standard");
    AM_Menu::Menu& defaults = menu.addSubMenu("Default");

    for (AM_Colour* colour : listColours(viewMan())) {
        // The default test comes first, so a hidden default colour goes under "Default". Of the
        // others, shown colours go straight into the menu and hidden ones under "Standard".
        offer(isDefaultColour(*colour) ? defaults
              : colour->isShown()      ? menu
                                       : standard,
              colour)
            .setChecked(colour == shape_->getColour(slot));
    }
}

void AM_View_ShapeView::addShapeItems(AM_Menu::Menu& menu) {
    const auto offer = [this](AM_Menu::Menu& place, AM_Graphic* shape) {
        place.addAction(shape->getName(), AM_Menu::verbatim,
                        [=, this] { setShape(static_cast<AM_Shape*>(shape)); });
    };
    // The current graphic need not be a shape, so it has to pass the same filter as the list
    // before offer() may cast it.
    if (AM_Graphic* last = viewMan().editing().getCurrentGraphic();
        last && last->isFlag20Set() && isEditableShape(*last))
        offer(menu, last);
    menu.addSeparator();
    // Entry 0 is the menu itself and the submenus start at 1, so that a graphic's path is also its
    // index here. The pointers are kept while more submenus are added, which must not move the
    // earlier ones.
    std::vector groups{&menu};
    for (int group = 1; group < AM_ViewResources::getNumGraphicPaths(); ++group)
        groups.push_back(&menu.addSubMenu(AM_ViewResources::getGraphicPathName(group)));
    for (AM_Graphic* shape : listGraphics(isEditableShape)) {
        // A negative path turns into a huge number here, so one test covers both ends: with four
        // groups, path 3 goes to the last submenu, and paths 7 and -1 go into the menu itself.
        const auto group = static_cast<std::size_t>(shape->getPath());
        offer(*groups[group < groups.size() ? group : 0], shape);
    }
    menu.addSeparator();
}

void AM_View_ShapeView::addSettingItems(AM_Menu::Menu& menu) {
    if (const std::vector<AM_Graphic*> squares = listGraphics(isSquareGraphic); !squares.empty()) {
        AM_Menu::Menu& backdrops = menu.addSubMenu("Background Squares");
        backdrops.addAction("None", [this] { backdrop_ = nullptr; });
        backdrops.addSeparator();
        for (AM_Graphic* square : squares)
            backdrops.addAction(square->getName(), AM_Menu::verbatim,
                                [=, this] { backdrop_ = square; });
    }
    // The factors 2 and 0.5 cancel out, so switching twice restores the parent's size. The parent
    // is scaled, and not the lab alone.
    const auto toggleSize = [this] {
        isSupersized_ = !isSupersized_;
        if (AM_ViewControl* parent = getParentControl())
            parent->scaleBy(vec2{1, 1} * (isSupersized_ ? 2.0f : 0.5f));
    };
    menu.addAction("Prefer native drawing", [this] { drawsDirectly_ = !drawsDirectly_; })
        .setChecked(drawsDirectly_);
    menu.addAction("Supersize", toggleSize).setChecked(isSupersized_);
    menu.addAction("Benchmark", [this] { isMeasuring_ = !isMeasuring_; }).setChecked(isMeasuring_);
    AM_Menu::Menu& choices = menu.addSubMenu("Optimize Tolerance");
    for (const auto& choice : tolerances)
        choices.addAction(choice.first, [=, this] { tolerance_ = choice.second; })
            .setChecked(choice.second == tolerance_);
}

// If the new shape's own name is taken, "Shape 1", "Shape 2" and so on are tried until one is
// free. This has to happen before the shape is registered, or the search could find the shape
// itself.
void AM_View_ShapeView::createShape(std::string_view typeName) {
    std::unique_ptr<AM_Graphic> shape = createGraphicByType(
        typeName, &viewMan().resources(), static_cast<int>(viewMan().themes().getSkinState()));
    // The skin may hold a shape that got this name in an earlier session.
    for (int number = 1; viewMan().resources().findGraphic(shape->getName()); ++number)
        shape->setName(AM_STD::toText("Shape %d", number));
    shape->setPath(AM_GraphicPath::shapes);
    // The resources take over ownership, and the lab keeps only a pointer to the registered shape.
    setShape(&static_cast<AM_Shape&>(viewMan().resources().registerGraphic(std::move(shape))));
}

void AM_View_ShapeView::duplicateShape() {
    // Has to be bound before createShape(), which makes the new shape the current one. From then
    // on shape_ is the copy and source the original.
    AM_Shape& source = *shape_;
    createShape(source.getTypeName());
    shape_->copySettingsFrom(source);
    // createShape() has already sent the colours to the views, but those were the new shape's
    // before the settings were copied.
    updateColourViews();
}

void AM_View_ShapeView::renameShape() {
    // Captures the shape of this moment, since the lab may show another one by the time the name
    // is entered.
    const auto accept = [this, shape = shape_](const std::string& name) {
        const bool isTaken = name == emptySlotName || viewMan().resources().findGraphic(name);
        // An unchanged name counts as taken, because the search finds the shape itself. Comparing
        // the names first lets it pass without a check.
        if (name != shape->getName() && checkNewName(viewMan(), name, isTaken))
            shape->setName(name);
        // Runs for a refused name as well; it sets the label and brings the renamed shape back
        // into the lab.
        setShape(shape);
    };
    viewMan().textInput().requestTextInput(*this, {.text = shape_->getName(), .accept = accept});
}
