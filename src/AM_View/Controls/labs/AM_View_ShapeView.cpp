// The shape lab's layout, and what mouse and messages do to its shape.
#include "AM_View/Controls/labs/AM_View_ShapeView.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/graphics/AM_Shape.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewTree.h"

namespace {

constexpr AM_PortKinds labNumber = PortKind::integer | PortKind::continuous;
// The order must match the Listener enumeration, because listenerValueChanged() compares a port's
// index with those enumerators. A port added in the middle here needs its enumerator at the same
// place.
constexpr AM_PortDescriptor shapeLabListeners[] = {{"Value", labNumber},
                                                   {"Width", labNumber},
                                                   {"Height", labNumber},
                                                   {"Prev Graphic", labNumber},
                                                   {"Next Graphic", labNumber}};
constexpr std::string_view shapeLabSlots[] = {"Background"};

// Maps a share from 0 to 1 to between 20 and 100 percent of the side: for a side of 100, share 0
// gives 20, share 0.5 gives 60 and share 1 gives 100.
float scalePreview(float side, float share) {
    return std::round(side * (0.8f * share + 0.2f));
}

}  // namespace

const AM_ControlType AM_View_ShapeView::type =
    AM_ControlType::of<AM_View_ShapeView>("ShapeEditView", {600, 300}, LabelPlacement::below);

AM_View_ShapeView::AM_View_ShapeView(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_LabControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.listeners = shapeLabListeners, .colours = shapeLabSlots, .graphics = shapeLabSlots});
}

// The test of the kind is what makes the casts to AM_Shape valid in listenerValueChanged() and
// addShapeItems(), which both use this as their filter.
bool AM_View_ShapeView::isEditableShape(AM_Graphic& graphic) {
    return graphic.getKind() == AM_Graphic::Kind::shape && graphic.isShown();
}

// For bounds of 600 by 300 at the origin the side is min(196, 260) = 196 and the distance 202, so
// the previews start at x = 0, 202 and 404, and the last one ends at 600. Of the 104 pixels below
// them, the colours get floor(41.6) = 41 and the parameters the other 63.
AM_View_ShapeView::Layout AM_View_ShapeView::getLayout() const {
    const auto [x, y, width, height] = getBounds();
    // A control less than 40 high or 12 wide would give a negative side, hence the outer max.
    const float side = std::max(std::min(std::floor(width / 3.0f) - 4.0f, height - 40.0f), 0.0f);
    const float distance = std::floor((width - side) / 2.0f);
    const float colours = std::floor(0.4f * (height - side));
    return {{x, y, side, side},
            {x + distance, y, side, side},
            {x + 2.0f * distance, y, side, side},
            {x, y + side, width, height - side - colours},
            {x, y + height - colours, width, colours}};
}

// Without a shape there are 0 cells to search. editParameter() counts on getting no index then, as
// it uses shape_ unchecked.
std::optional<int> AM_View_ShapeView::findParameterAt(vec2 point) const {
    return findCell(getLayout().parameters, shape_ ? shape_->getNumParameters() : 0, point);
}

std::optional<int> AM_View_ShapeView::findColourAt(vec2 point) const {
    return findCell(getLayout().colours, shape_ ? shape_->getNumColours() : 0, point);
}

// ---- The shape ----

void AM_View_ShapeView::setShape(AM_Shape* shape) {
    shape_ = shape;
    // Both are indices into the former shape. A hovered slot beyond the new shape's colours would
    // make SoloColour hide all its parts.
    activeParameter_ = hoveredColour_ = std::nullopt;
    setLabelText(shape ? shape->getName() : "shape lab");
    updateColourViews();
    viewMan().editing().setCurrentGraphic(shape);
    invalidate();
}

// A graphic without a host has left the editor. The pointers are still followed here, so this has
// to run before such a graphic is destroyed.
void AM_View_ShapeView::dropFormerGraphics() {
    if (backdrop_ && !backdrop_->getHost())
        backdrop_ = nullptr;
    if (shape_)  // whose colours may have gone, too
        setShape(shape_->getHost() ? shape_ : nullptr);
}

void AM_View_ShapeView::editParameter(int index, float steps) {
    shape_->editParameter(index, steps);
    publishEdit(*shape_);
}

void AM_View_ShapeView::applyColour(AM_Colour* colour, int slot) {
    // A slot can come from a message as well as from the menus, so it is checked against the
    // present shape. The colour may be null, which is what the menu's "None" passes.
    if (!shape_ || slot < 0 || slot >= shape_->getNumColours())
        return;
    shape_->setColour(slot, colour);
    publishEdit(*shape_);
    updateColourViews();
    viewMan().editing().setCurrentColour(colour);
}

// Slot 0 goes to the control named "*i*Col_Co1", slot 15 to "*i*Col_Co16"; names that aren't found
// are skipped. All 16 slots are asked for, even beyond getNumColours(), so the shape's getColour()
// has to accept them.
void AM_View_ShapeView::updateColourViews() {
    constexpr int numViews = 16;
    for (int slot = 0; slot < numViews; ++slot) {
        if (AM_ViewControl* view =
                viewMan().tree().findControl(AM_STD::toText("*i*Col_Co%d", slot + 1)))
            view->receiveMessage(
                this, AM_Message_SelectColour{slot, shape_ ? shape_->getColour(slot) : nullptr});
    }
}

void AM_View_ShapeView::receiveMessage(AM_Object* sender, AM_Message message) {
    if (const auto* picked = message.as<AM_Message_ColourPicked>(); picked && !isEditMode())
        applyColour(picked->colour, picked->slot);
    else
        AM_LabControl::receiveMessage(sender, message);
}

void AM_View_ShapeView::listenerValueChanged(int listener, const AM_PortValue& value) {
    const float number = value.number();
    if (listener == position) {
        value_ = number;
    } else if (listener == widthShare) {
        sizeShares_.x = number;
        if (shape_)
            shape_->setWidth(scalePreview(getLayout().middle.width, number));
    } else if (listener == heightShare) {
        sizeShares_.y = number;
        if (shape_)
            shape_->setHeight(scalePreview(getLayout().middle.height, number));
    } else if (number != 0.0f) {
        // Only the two stepping ports get here, and a value of 0 does nothing, so a trigger that
        // falls back to 0 steps once.
        setShape(
            static_cast<AM_Shape*>(stepGraphic(shape_, listener == nextShape, isEditableShape)));
    }
    invalidate();
}

// ---- The mouse ----

bool AM_View_ShapeView::mouseDown(vec2 point, unsigned modifiers) {
    lastPoint_ = point;
    activeParameter_ = findParameterAt(point);
    if (activeParameter_) {
        editParameter(*activeParameter_, 0.0f);
    } else if (const std::optional<int> slot = findColourAt(point)) {
        AM_Menu::Menu menu;
        addColourItems(menu, *slot);
        viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
    } else {
        showLabMenu(point, modifiers);
    }
    // Only a press on a parameter is reported as taken; one that opened a menu is not.
    return activeParameter_.has_value();
}

void AM_View_ShapeView::mouseDrag(vec2 point) {
    // Dragging upwards counts as positive: from y = 120 to y = 117 gives 3 steps. The point is
    // replaced each time, so the steps of a drag add up without counting any distance twice.
    const float steps = std::exchange(lastPoint_, point).y - point.y;
    if (activeParameter_ && steps != 0.0f)
        editParameter(*activeParameter_, steps);
}

void AM_View_ShapeView::mouseWheel(int step, unsigned) {
    if (const std::optional<int> index = findParameterAt(viewMan().pointer().getLastMousePoint()))
        editParameter(*index, static_cast<float>(step));
}

bool AM_View_ShapeView::handleMouseMove(vec2 previous, vec2 point) {
    mouseMove(previous, point);
    return true;
}

void AM_View_ShapeView::mouseMove(vec2, vec2 point) {
    // The exchange stores the new slot and yields the former one, so a repaint is asked for only
    // when the slot changes.
    if (std::exchange(hoveredColour_, findColourAt(point)) != findColourAt(point))
        invalidate();
}

void AM_View_ShapeView::mouseLeave(vec2, vec2) {
    // Otherwise the previews would go on showing the one colour after the mouse has left.
    hoveredColour_.reset();
    invalidate();
}
