// Builds and edits a stack by mouse and menu.
#include "AM_View/Controls/labs/AM_ViewGraphicControl.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/dialogs/AM_MenuTable.h"
#include "AM_View/graphics/AM_GraphicFactory.h"
#include "AM_View/graphics/AM_View_StackGraphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewThemes.h"
#include "Platform/AM_Input.h"

namespace {

constexpr std::string_view workbenchColours[] = {"Background"};
// draw asks for colour 0 and graphic 0, so the first names in these lists have to keep their
// places.
constexpr std::string_view workbenchGraphics[] = {"GraphicControlBackground", "EditImage"};
constexpr float stripHeight = 40.0f;
constexpr AM_SettingUse blendModeUse{.early = true, .written = true, .cloned = false};

// This is a command of its own, whereas the WorkbenchItem values share ControlCommand::own and are
// told apart by their index. executeMenuCommand therefore tests this command before any index.
constexpr uint32_t addGraphicCommand = 4;
enum WorkbenchItem : uint32_t { newStack = 500, newFolder, chooseStack, newAdjustment };
// The order must match the rows of getTopRows: the index that findCell yields is compared with
// these values, and valueCell picks a row directly.
enum TopCell { xCell, yCell, widthCell, heightCell, valueCell };

}  // namespace

const AM_ControlType AM_ViewGraphicControl::type =
    AM_ControlType::of<AM_ViewGraphicControl>("GraphicControl", {256, 256});

AM_ViewGraphicControl::AM_ViewGraphicControl(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_LabControl(viewMan, bounds, type) {
    setupPortsAndResources({.colours = workbenchColours, .graphics = workbenchGraphics});
}

// Keeps a plain pointer and doesn't own the stack. boundsChanged then hands the stack the
// control's rectangle and repaints.
void AM_ViewGraphicControl::setStack(AM_View_StackGraphic& stack) {
    stack_ = &stack;
    showNodes();
    boundsChanged();
}

void AM_ViewGraphicControl::showNodes() {
    // Either part may come first: setStack and the attaching of a node view both end here, and
    // nothing happens until both are present.
    if (nodeView_ && stack_)
        nodeView_->setRoot(stack_->getRootElement());
}

void AM_ViewGraphicControl::dropFormerGraphics() {
    // A stack that still has a host stays on show; only one without a host is let go.
    if (!stack_ || stack_->getHost())
        return;
    stack_ = nullptr;
    // The node view holds a pointer into the stack's tree, so its root has to be cleared along
    // with stack_.
    if (nodeView_)
        nodeView_->setRoot(nullptr);
    invalidate();
}

void AM_ViewGraphicControl::boundsChanged() {
    if (stack_)
        stack_->setWorkbenchRect(getBounds());
    invalidate();
}

std::vector<AM_View_StackElement*> AM_ViewGraphicControl::getSelection() const {
    return stack_ ? stack_->getSelectedElements() : std::vector<AM_View_StackElement*>();
}

// ---- The strips ----

AM_Rect AM_ViewGraphicControl::getTopStrip() const {
    return {getBounds().x, getBounds().y, getBounds().width, stripHeight};
}

AM_Rect AM_ViewGraphicControl::getLayerStrip() const {
    // The top strip moved down by the height less one strip: in a control 256 high it starts 216
    // below the top.
    return getTopStrip().translated({0, getBounds().height - stripHeight});
}

AM_Properties AM_ViewGraphicControl::getTopRows() {
    std::optional<AM_Rect> around;
    for (const AM_View_StackElement* layer : getSelection()) {
        // Folders don't count towards the bounds. The first layer is united with itself, so no
        // empty rectangle at the origin can stretch the result: layers spanning x 10 to 30 and 50
        // to 90 give x 10 and width 80.
        if (!layer->isFolder())
            around = layer->getNodeBounds().united(around.value_or(layer->getNodeBounds()));
    }
    // Refreshed whenever the rows are asked for, which includes painting, so the strip follows a
    // move or resize without further bookkeeping.
    selectionBounds_ = around.value_or(AM_Rect{});
    return {
        {"x", selectionBounds_.x, -1000, 2000, 0, 1},
        {"y", selectionBounds_.y, -1000, 2000, 0, 1},
        {"w", selectionBounds_.width, 8, 2000, 100, 1},
        {"h", selectionBounds_.height, 8, 2000, 100, 1},
        {"value", value_, 0, 100, 0, 1},
    };
}

AM_Properties AM_ViewGraphicControl::getLayerRows() const {
    AM_View_StackElement* layer = stack_ ? stack_->getSelectedElement() : nullptr;
    // Without a stack or a selected layer there are no rows. findCell then finds nothing in the
    // bottom strip, and drawStrip leaves it out.
    return layer ? layer->getPropertyDescriptions() : AM_Properties{};
}

// Positive steps are upward movements of the mouse.
void AM_ViewGraphicControl::stepTopCell(int cell, float steps) {
    // Upward steps have to lower y, hence the minus sign: 3 steps on the y cell move the selection
    // by -3. On the height cell they add 3 instead, and there the top edge stays, as aboutCentre
    // is false.
    if (cell == xCell || cell == yCell)
        moveSelection(cell == xCell ? vec2{steps, 0} : vec2{0, -steps});
    else if (cell == widthCell || cell == heightCell)
        resizeSelection(cell == widthCell ? vec2{steps, 0} : vec2{0, steps}, false);
    else
        getTopRows()[valueCell].changeBy(steps);
    invalidate();
}

void AM_ViewGraphicControl::stepLayerCell(int cell, float steps) {
    const AM_Properties rows = getLayerRows();
    // The first test also covers a missing stack or layer, since there are then no rows and any
    // cell is out of range. The lines below rely on it when they use stack_ and the layer without
    // a check. It also catches a dragged cell that the present layer no longer has.
    if (cell >= rows.size() || steps == 0.0f)
        return;
    // A yes/no row follows the direction, not the distance: any upward step switches it on, any
    // downward one off.
    if (rows[cell].kind == AM_View_Property::Kind::yesNo)
        rows[cell].setNumber(steps > 0.0f);
    else
        rows[cell].changeBy(steps);
    AM_View_StackElement* layer = stack_->getSelectedElement();
    layer->nodeChanged();
    // Only an image layer with a graphic needs this: other controls may show the same graphic and
    // have to repaint too.
    if (auto* image = dynamic_cast<AM_View_StackImage*>(layer); image && image->getGraphic())
        publishEdit(*image->getGraphic());  // some of the rows are the graphic's
}

// ---- The mouse ----

void AM_ViewGraphicControl::moveSelection(vec2 distance) {
    for (AM_View_StackElement* layer : getSelection())
        layer->moveBy(distance);
}

void AM_ViewGraphicControl::resizeSelection(vec2 growth, bool aboutCentre) {
    constexpr float smallest = 10.0f;
    for (const AM_View_StackElement* layer : getSelection()) {
        // The growth is cut to what the smallest selected layer can bear, and all layers then get
        // the same amount. A width of 14 with a growth of -20 allows only -4 and ends at 10. A
        // layer already narrower than 10 makes the limit 0: it can't shrink further, but it isn't
        // forced to grow.
        growth.x = std::max(growth.x, std::min(smallest - layer->getNodeBounds().width, 0.0f));
        growth.y = std::max(growth.y, std::min(smallest - layer->getNodeBounds().height, 0.0f));
    }
    for (AM_View_StackElement* layer : getSelection())
        layer->resizeBy(growth);
    // Moving back by half the growth keeps the centre in place: growing by 6 shifts the layer by
    // -3, so both sides gain 3. This uses the growth after the limits above, not the one asked
    // for.
    if (aboutCentre)
        moveSelection(growth * -0.5f);
}

bool AM_ViewGraphicControl::mouseDown(vec2 point, unsigned modifiers) {
    lastPoint_ = point;
    drag_ = Drag::none;
    // The order decides what a press means: the menu first, then the strips, and only then the
    // picture below them. The top strip has its five rows even without a stack, so a press there
    // never moves layers.
    if (modifiers & AM_Modifier::secondary) {
        showMenu(point, modifiers);
    } else if (const auto cell = findCell(getTopStrip(), getTopRows().size(), point)) {
        drag_ = Drag::topCell;
        draggedCell_ = *cell;
    } else if (const auto row = findCell(getLayerStrip(), getLayerRows().size(), point)) {
        drag_ = Drag::layerCell;
        draggedCell_ = *row;
    } else if (modifiers & AM_Modifier::control) {
        // Control alone lets width and height follow the two directions of the mouse; with shift
        // both follow the vertical one.
        drag_ = modifiers & AM_Modifier::shift ? Drag::resizeEvenly : Drag::resize;
    } else {
        drag_ = Drag::move;
    }
    // False after the menu, as no drag has begun.
    return drag_ != Drag::none;
}

void AM_ViewGraphicControl::mouseDrag(vec2 point) {
    // exchange stores the new point and yields the former one, so the distance is that since the
    // last event, not since the press.
    const vec2 distance = point - std::exchange(lastPoint_, point);
    // y grows downwards, so it is negated wherever an upward movement should raise a value. Moving
    // 5 up gives 5 steps on a cell, or a growth of 5 in both directions for resizeEvenly.
    if (drag_ == Drag::topCell)
        stepTopCell(draggedCell_, -distance.y);
    else if (drag_ == Drag::layerCell)
        stepLayerCell(draggedCell_, -distance.y);
    else if (drag_ == Drag::move)
        moveSelection(distance);
    else if (drag_ != Drag::none)
        resizeSelection({drag_ == Drag::resize ? distance.x : -distance.y, -distance.y}, true);
}

void AM_ViewGraphicControl::mouseWheel(int step, unsigned) {
    // The wheel event brings no position, so the cell is looked up under the last known mouse
    // point. Away from both strips the wheel does nothing.
    const vec2 point = viewMan().pointer().getLastMousePoint();
    if (const auto cell = findCell(getTopStrip(), getTopRows().size(), point))
        stepTopCell(*cell, static_cast<float>(step));
    else if (const auto row = findCell(getLayerStrip(), getLayerRows().size(), point))
        stepLayerCell(*row, static_cast<float>(step));
}

// ---- Menus ----

void AM_ViewGraphicControl::showMenu(vec2 point, unsigned modifiers) {
    AM_ViewMan& manager = viewMan();
    const auto idOf = [](WorkbenchItem item) { return AM_Menu::makeId(ControlCommand::own, item); };
    manager.menus().beginMenu(this, point);
    // These items are offered only with a stack, because their branches in executeMenuCommand use
    // stack_ without testing it.
    if (stack_) {
        const int adjustments = manager.menus().addSubMenu(AM_Menu::rootMenu, "Add New...");
        // The type name is more than a label: executeMenuCommand passes the entry's text to
        // createGraphicByType.
        for (const std::string_view name :
             {AM_View_StackBlur::typeName, AM_View_StackHSV::typeName})
            manager.menus().addMenuItem(adjustments, idOf(newAdjustment), name);
        manager.menus().addMenuItem(AM_Menu::rootMenu, idOf(newFolder), "New Folder");
        manager.menus().addGraphicsMenu(
            manager.menus().addSubMenu(AM_Menu::rootMenu, "Add Graphic"),
            AM_Menu::makeId(addGraphicCommand, 1));
    }
    manager.menus().addMenuItem(AM_Menu::rootMenu, idOf(newStack), "New Stack");
    for (AM_Graphic& graphic : AM_Siblings<AM_Graphic>(manager.resources().getGraphicsRoot())) {
        if (auto* stack = dynamic_cast<AM_View_StackGraphic*>(&graphic))
            manager.menus().addMenuItem(AM_Menu::rootMenu, idOf(chooseStack), stack->getName(),
                                        AM_Menu::checkMark(stack == stack_), stack);
    }
    manager.menus().popupMenu(modifiers);
}

void AM_ViewGraphicControl::buildEditMenu() {
    AM_LabControl::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    const int menu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Attach NodeView");
    // The message carries the submenu for node views to be listed in, with the attached one and
    // the command that comes back when one is chosen.
    sendMessage(AM_TYPE_ViewControl,
                AM_Message_CollectControlsOfType{menu, AM_View_NodeView::type.name, nodeView_,
                                                 ControlCommand::attachPane});
}

bool AM_ViewGraphicControl::executeMenuCommand(const AM_MenuChoice& choice) {
    const AM_Menu::Entry& entry = choice.entry;
    if (choice.context == editMenuContext && entry.command() == ControlCommand::attachPane) {
        // If the entry holds no node view the cast gives null, which detaches the present one;
        // showNodes then has nothing to do.
        nodeView_ = dynamic_cast<AM_View_NodeView*>(entry.pointer<AM_ViewControl>());
        showNodes();
        return true;
    }
    // The control's own popup arrives with context 0; other contexts belong to the base class,
    // apart from the attach command handled above.
    if (choice.context != 0)
        return AM_LabControl::executeMenuCommand(choice);
    // Adding a graphic is known by its command, the rest by index. A new adjustment is registered
    // with the resources first, and the registered graphic is then added like any other image.
    if (entry.command() == addGraphicCommand)
        addImage(*entry.pointer<AM_Graphic>());
    else if (entry.index() == newStack)
        createStack();
    else if (entry.index() == chooseStack)
        setStack(*entry.pointer<AM_View_StackGraphic>());
    else if (entry.index() == newFolder)
        addElement(std::make_unique<AM_View_StackFolder>());
    else if (entry.index() == newAdjustment)
        addImage(viewMan().resources().registerGraphic(
            createGraphicByType(entry.text, &viewMan().resources(), stack_->getId())));
    return true;
}

void AM_ViewGraphicControl::createStack() {
    auto stack = std::make_unique<AM_View_StackGraphic>(
        &viewMan().resources(), static_cast<int>(viewMan().themes().getSkinState()));
    // The root must be there before setStack, which hands it to the node view.
    stack->setRootElement(std::make_unique<AM_View_StackFolder>());
    // This has to come before registerGraphic, since the move empties the pointer. The object
    // itself stays where it is, so stack_ remains its address.
    setStack(*stack);
    viewMan().resources().registerGraphic(std::move(stack));
}

void AM_ViewGraphicControl::addElement(std::unique_ptr<AM_View_StackElement> layer) {
    stack_->addElement(std::move(layer));
    // The stack is given the rectangle again because the new layer wasn't there the last time.
    stack_->setWorkbenchRect(getBounds());
}

void AM_ViewGraphicControl::addImage(AM_Graphic& graphic) {
    // A graphic that the stack refuses is passed over without a message.
    if (!stack_->mayHold(graphic))
        return;
    auto image = std::make_unique<AM_View_StackImage>();
    image->setGraphic(&graphic, getBounds().size());
    addElement(std::move(image));
}

// ---- Records ----

AM_Properties AM_ViewGraphicControl::getPropertyDescriptions() {
    // When clientNodeView changes, propertyChanged calls showNodes, so the newly named view gets
    // the stack's root.
    return {
        {"blendMode", blendMode_, blendModeNames, AM_BlendMode::normal, blendModeUse},
        {"clientNodeView", nodeView_, {.id = 1}},
    };
}

// ---- Painting ----

void AM_ViewGraphicControl::draw(AM_Context& context) {
    const AM_ClipScope inside(context, getBounds());
    fillWithColour(context, getColour(0), getBounds());
    drawGraphicSlot(context, getGraphic(0), getBounds());
    // value_ is a percentage, while the stack is drawn with a fraction: 25 becomes 0.25.
    if (stack_)
        stack_->drawScaled(context, getBounds(), value_ * 0.01f);
    // The strips come last so that they lie over the stack.
    drawStrip(context, getTopStrip(), getTopRows());
    drawStrip(context, getLayerStrip(), getLayerRows());
}

// On a dark band, so that it can be read over any picture.
void AM_ViewGraphicControl::drawStrip(AM_Context& context, const AM_Rect& strip,
                                      const AM_Properties& rows) {
    // Without rows there would be nothing but an empty dark band.
    if (rows.size() == 0)
        return;
    context.setColourRGBA(0x00000080);
    context.fillRect(strip);
    context.setColourRGBA(0xFFFFFFFF);
    context.setFont(nullptr);
    context.setFontSize(10.0f);
    for (int index = 0; index < rows.size(); ++index) {
        AM_Rect line = getCell(strip, index, rows.size());
        // The upper half of the cell holds the name and the lower half the value: 20 each in a
        // strip 40 high.
        line.height /= 2.0f;
        context.drawText(rows[index].name, line, AM_TextAlignment::centre, true);
        context.drawText(describeValue(rows[index], "On", "Off"), line.translated({0, line.height}),
                         AM_TextAlignment::centre, true);
    }
}
