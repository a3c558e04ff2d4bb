// A colour view's menu: making, renaming, deleting and choosing colours.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/workshop/AM_ColourEdits.h"
#include "AM_View/Controls/workshop/AM_View_ColourView.h"
#include "AM_View/core/AM_ResourceMenus.h"
#include "AM_View/core/AM_SkinEdits.h"
#include "AM_View/drawing/AM_ScriptOutput.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "AM_View/manager/AM_ViewUndo.h"

namespace {

// Black, unless the clipboard holds a colour.
std::unique_ptr<AM_Colour> makeColourOfClipboard(AM_ViewMan& viewMan) {
    auto colour = std::make_unique<AM_Colour>(&viewMan.resources(), "");
    colour->setRGBA(readColourText(viewMan).value_or(AM_RGBA{}));
    return colour;
}

// Scripts know a colour by its name alone.
void makeNamesUnique(AM_ViewMan& viewMan, AM_Colour& colour) {
    constexpr std::size_t roomForNumber = 4;
    const std::string stem(
        AM_STD::cutAtCharacter(colour.getName(), AM_GuiObject::maximumNameLength - roomForNumber));
    for (int number = 2; viewMan.resources().findColour(colour.getName()); ++number)
        colour.setName(AM_STD::toText("%s %d", stem, number));
}

}  // namespace

void AM_View_ColourView::showContextMenu(vec2 point, unsigned modifiers) {
    AM_Menu::Menu menu;
    menu.addAction("New Colour", whileAlive(*this, [this] { newColour(); }));
    menu.addAction("New Gradient", whileAlive(*this, [this] { newGradient(); }));
    menu.addSeparator();
    if (colour_)
        addColourActions(menu, point);
    addColourList(menu);
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

void AM_View_ColourView::addColourActions(AM_Menu::Menu& menu, vec2 point) {
    const auto add = [&](const std::string& text, const std::function<void()>& action) -> auto& {
        return menu.addAction(text, AM_Menu::verbatim, whileAlive(*this, [this, action] {
                                  if (colour_)
                                      action();
                              }));
    };
    const std::string name = colour_->getName();
    const bool isEditable = colour_->isShown();
    add("Duplicate " + name, [this] { duplicateColour(); });
    add("Rename " + name, [this] { renameColour(); }).setEnabled(isEditable);
    add("Delete " + name, [this] { deleteColour(*colour_); }).setEnabled(isEditable);
    menu.addSeparator();

    const float location = locationAt(point);
    AM_Colour* element = colour_;
    if (colour_->isGradient()) {
        add("Add Gradient Element", [this, location] { addGradientElement(location); });
        add("Sort Gradient Elements", [this] { sortGradientElements(); });
        menu.addSeparator();
        element = hotElement_ ? colour_->getElement(*hotElement_) : nullptr;
    }
    const AM_RGBA copied = element ? element->getRGBA() : colour_->getColourAtLocation(location);
    add("Copy Hex", [this, copied] { copyColourText(viewMan(), copied); });
    if (element)
        add("Paste Hex", [element] { pasteColourText(*element); });
    menu.addSeparator();
}

void AM_View_ColourView::addColourList(AM_Menu::Menu& menu) {
    const auto offer = [this](AM_Menu::Menu& place, AM_Colour* colour) {
        place.addAction(colour->getName(), AM_Menu::verbatim,
                        whileAlive(*this, [this, colour] { selectColour(colour); }));
    };
    if (AM_Colour* last = viewMan().editing().getCurrentColour();
        last && last != colour_ && last->isFlag20Set()) {
        offer(menu, last);
        menu.addSeparator();
    }
    AM_Menu::Menu& defaultColours = menu.addSubMenu("Default");
    for (AM_Colour* colour : listColours(viewMan())) {
        if (colour->isShown())
            offer(isDefaultColour(*colour) ? defaultColours : menu, colour);
    }
}

void AM_View_ColourView::newColour() {
    selectColour(&viewMan().resources().registerColour(makeColourOfClipboard(viewMan())));
}

void AM_View_ColourView::newGradient() {
    AM_Colour& made = viewMan().resources().registerColour(
        std::make_unique<AM_Colour>(&viewMan().resources(), "GRADIENT"));
    made.setRGBA({1.0f, 1.0f, 1.0f, 1.0f});
    made.addStop(std::make_unique<AM_Colour>(&viewMan().resources(), "")).setLocation(1.0f);
    selectColour(&made);
}

void AM_View_ColourView::duplicateColour() {
    auto copy = std::make_unique<AM_Colour>(*colour_, &viewMan().resources());
    makeNamesUnique(viewMan(), *copy);
    AM_Colour& made = viewMan().resources().registerColour(std::move(copy));
    for (AM_Colour& stop : made.children<AM_Colour>())
        stop.setName(AM_Colour(&viewMan().resources(), "").getName());
    selectColour(&made);
}

void AM_View_ColourView::renameColour() {
    const auto rename = [this, colour = colour_](const std::string& name) {
        const bool isTaken = name == emptySlotName || viewMan().resources().findColour(name);
        if (name == colour->getName() || !checkNewName(viewMan(), name, isTaken))
            return;
        pushColourUndo(*colour, "Rename Colour");
        colour->setName(name);
        viewMan().history().commitUndoStep();
        announceColourChange(*colour);
    };
    viewMan().textInput().requestTextInput(
        *this, {.text = colour_->getName(), .capacity = maximumNameLength + 1, .accept = rename});
}

// Controls may still point at it, so it stays as an invisible colour that nobody lists or saves.
void AM_View_ColourView::deleteColour(AM_Colour& colour) {
    if (!colour.isShown())
        return;
    for (int index = 0; index < colour.getNumElements(); ++index) {
        pushColourUndo(*colour.getElement(index), "Delete Colour");
        colour.getElement(index)->setRGBA({0.0f, 0.0f, 0.0f, 0.0f});
    }
    colour.setStateFlags(false, true);
    colour.setName("- deleted -");
    announceColourChange(colour);
    viewMan().painter().invalidateRect();
}

void AM_View_ColourView::addGradientElement(float location) {
    colour_->addStop(makeColourOfClipboard(viewMan())).setLocation(location);
    announceColourChange(*colour_);
    showColour(colour_);
}

// The stops keep their names; their colours and locations move.
void AM_View_ColourView::sortGradientElements() {
    std::vector<AM_GradientStop> stops;
    colour_->getStops(stops);
    std::ranges::stable_sort(stops, {}, &AM_GradientStop::location);
    int index = 0;
    for (const AM_GradientStop& stop : stops) {
        AM_Colour& element = *colour_->getElement(index++);
        pushColourUndo(element, "Sort Gradient Elements");
        element.setRGBA(stop.colour);
        element.setLocation(stop.location);
    }
    announceColourChange(*colour_);
    showColour(colour_);
}
