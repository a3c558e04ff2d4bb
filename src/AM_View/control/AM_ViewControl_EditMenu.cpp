// The menu that a right click on any control opens in the GUI editor.
#include "AM_STD/AM_Text.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_ResourceMenus.h"
#include "AM_View/core/AM_SkinEdits.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewRegistry.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewUndo.h"

namespace {

// The mask is a 32 bit value with one bit per layer, so this must not grow without a wider mask.
constexpr int layerMaskBits = 32;

void addTypesOf(AM_ViewMan& viewMan, AM_ControlCategory category, int menu) {
    for (const AM_ControlTableRow& row : AM_ViewRegistry::getControlTypeList()) {
        // The item carries a pointer to the type itself, which executeEditCommand reads back to
        // create the control.
        if (row.category == category)
            viewMan.menus().addMenuItem(menu, ControlCommand::createControl, row.type->name, 0,
                                        row.type);
    }
}

void createModuleControls(AM_ViewControl& container, int module) {
    // The registry does not hand back what it made, so the new controls are found by position.
    // With 3 children before the call, the one at index 3 is the first new one and the loop runs
    // on to the last sibling. This relies on new children being appended.
    const uint32_t numBefore = container.countChildren();
    container.viewMan().registry().createDefaultControls(container, module);
    for (AM_ViewControl* made = container.subControls().at(static_cast<int>(numBefore)); made;
         made = made->getNextControl())
        pushCreationUndo(*made);
    // One commit after the loop makes the whole set a single undo step.
    container.viewMan().history().commitUndoStep();
}

void addCreateMenu(AM_ViewControl& container) {
    using enum AM_ControlCategory;
    AM_ViewMan& viewMan = container.viewMan();
    const int menu = viewMan.menus().addSubMenu(AM_Menu::rootMenu, "create control");
    // The common and further types stand directly in the menu, while the remaining categories get
    // a submenu each.
    addTypesOf(viewMan, common, menu);
    viewMan.menus().addMenuSeparator(menu);
    addTypesOf(viewMan, further, menu);
    for (const auto& [category, title] : {std::pair{curves, "Curves and Graphs"},
                                          {browsing, "Browsing"},
                                          {layout, "Layout"},
                                          {other, "Other"},
                                          {uiEditor, "UI Editor"}})
        addTypesOf(viewMan, category, viewMan.menus().addSubMenu(menu, title));

    viewMan.menus().addMenuSeparator(menu);
    const int modules = viewMan.menus().addSubMenu(menu, "module");
    viewMan.menus().addMenuSeparator(menu);
    const int reassign = viewMan.menus().addSubMenu(menu, "reassign children");
    for (int module = 0; module < container.viewInterface().getNumModules(); ++module) {
        const char* name = container.viewInterface().getModuleInfo(module)->longName;
        // The two module submenus work in different ways. This entry runs its own function, while
        // the reassign entry below packs the module number into its id, and executeEditCommand
        // unpacks it with index().
        addMenuAction(
            container, name, [&container, module] { createModuleControls(container, module); }, 0,
            modules);
        viewMan.menus().addMenuItem(
            reassign,
            AM_Menu::makeId(ControlCommand::reassignModule, static_cast<uint32_t>(module)), name);
    }
}

void createControlAt(AM_ViewControl& container, const AM_ControlType& type, vec2 point) {
    // The point and the container's bounds share one coordinate system, while the new control is
    // placed relative to its container. A click at (130, 80) in a container at (100, 50) gives
    // (30, 30).
    const vec2 place = point - container.getBounds().position();
    AM_ViewControl& control = container.addSubControl(type.create(
        container.viewMan(), {place.x, place.y, type.defaultSize.x, type.defaultSize.y}));
    // A control made while editing has to be brought into the editor's state by hand, since it did
    // not exist when edit mode was switched on.
    control.setEditMode(true);
    control.setVisibleForLayer(true);
    if (type.labelPlacement != 0)
        control.createLabel(type.labelPlacement);
    // Recorded only once the control sits in its container and has its label, if its type asks for
    // one.
    pushCreationUndo(control);
    container.viewMan().history().commitUndoStep();
    container.invalidate();
    container.sendMessage(0, AM_Message_ControlCreated{});
}

void addListenersMenu(AM_ViewControl& control) {
    const int menu = control.viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Listeners");
    for (int slot = 0; slot < control.getNumListeners(); ++slot) {
        const int slotMenu =
            control.viewMan().menus().addSubMenu(menu, control.getListenerDescriptor(slot)->name);
        // The submenu is filled by those who answer this message. It carries the submenu to add to
        // and the listener slot that a choice is meant for.
        control.sendMessage(AM_TYPE_ViewControl, AM_Message_CollectPortProviders{slotMenu, slot});
    }
}

void addSlotMenus(AM_ViewControl& control) {
    AM_ViewMan& viewMan = control.viewMan();
    // The title is added only if there are slots, so no empty submenu appears. The colours below
    // follow the same rule.
    if (control.getNumGraphics() > 0) {
        const int menu = viewMan.menus().addSubMenu(AM_Menu::rootMenu, "Graphics");
        for (int slot = 0; slot < control.getNumGraphics(); ++slot)
            addGraphicChoices(control, slot,
                              viewMan.menus().addSubMenu(menu, control.getGraphicName(slot)));
    }
    if (control.getNumColours() > 0) {
        const int menu = viewMan.menus().addSubMenu(AM_Menu::rootMenu, "Colours");
        for (int slot = 0; slot < control.getNumColours(); ++slot)
            addColourChoices(control, slot,
                             viewMan.menus().addSubMenu(menu, control.getColourName(slot)));
    }
}

void addLayerMaskMenu(AM_ViewControl& control) {
    const int menu = control.viewMan().menus().addSubMenu(AM_Menu::rootMenu, "LayerMask");
    const auto masking = [&control](uint32_t mask) {
        // The full mask is worked out while the menu is built and kept in the action. Choosing an
        // entry therefore sets that mask and does not toggle whatever the mask is by then.
        return [&control, mask] { control.setLayerMask(mask); };
    };
    const AM_ViewControl* parent = control.getParentControl();
    for (int layer = 0; layer < layerMaskBits; ++layer) {
        const uint32_t bit = 1u << layer;
        // A mask of 0 would leave the control on no layer, so the last bit cannot be switched off.
        // With mask 0b101, layer 0 gives 0b100. From 0b100, choosing layer 2 would give 0, so the
        // entry sets 0b100 again.
        const uint32_t toggled = control.getLayerMask() ^ bit;
        // The mask refers to the parent's layers, so the names come from there. Without a parent
        // or a name, the first layer reads "Layer 1".
        const std::string_view name = parent ? parent->getLayerName(layer) : "";
        addMenuAction(control, name.empty() ? AM_STD::toText("Layer %d", layer + 1) : name,
                      masking(toggled != 0 ? toggled : bit),
                      AM_Menu::checkMark(control.getLayerMask() & bit), menu);
    }
    control.viewMan().menus().addMenuSeparator(menu);
    addMenuAction(control, "all layers", masking(allLayers), 0, menu);
}

void addOwnLayersMenu(AM_ViewControl& control) {
    control.viewMan().menus().addMenuSeparator();
    const int menu = control.viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Layers");
    addMenuAction(
        control, "Create New", [&control] { control.addLayer(); }, 0, menu);
    control.viewMan().menus().addMenuSeparator(menu);
    // These are the layers that this control offers to its own children, unlike the mask above,
    // which chooses among its parent's. One is current at a time, so an entry switches to it and
    // does not toggle.
    for (int layer = 0; layer < control.getNumLayers(); ++layer)
        addMenuAction(
            control, control.getLayerName(layer),
            [&control, layer] { control.setCurrentLayer(layer); },
            AM_Menu::checkMark(layer == control.getCurrentLayer()), menu);
}

void resizeWithUndo(AM_ViewControl& control, vec2 size, std::string_view stepName) {
    // The undo entry must come before the change, while the control still has its old size.
    control.pushEditUndo(stepName, AM_ViewControl::EditKind::resize);
    // Growth goes to the right and bottom edges, so the top left corner stays put. Going from 100
    // by 40 to 80 by 50 means -20 at the right and +10 at the bottom.
    const vec2 growth = size - control.getBounds().size();
    control.growBy({.right = growth.x, .bottom = growth.y});
    control.viewMan().history().commitUndoStep();
}

void addSizeToFitMenu(AM_ViewControl& control) {
    // The submenu is created at the first filled slot, so a control without graphics does not get
    // an empty one.
    std::optional<int> menu;
    for (int slot = 0; slot < control.getNumGraphics(); ++slot) {
        AM_Graphic* graphic = control.getGraphic(slot);
        if (!graphic)
            continue;
        if (!menu)
            menu = control.viewMan().menus().addSubMenu(AM_Menu::rootMenu, "size to fit");
        const auto fit = [&control, graphic] {
            resizeWithUndo(control, {graphic->getWidth(), graphic->getHeight()}, "size to fit");
        };
        addMenuAction(control, graphic->getName(), fit, 0, *menu);
    }
}

void addTemplateItems(AM_ViewControl& control) {
    AM_ViewMan& viewMan = control.viewMan();
    viewMan.menus().addMenuSeparator();
    addMenuAction(control, "mark as template",
                  [&control] { control.viewMan().editing().setTemplateControl(&control); });
    // The reference is copied into both actions and tested again when they run, because the
    // template may be gone by the time an entry is chosen.
    if (const AM_ControlRef<> model = viewMan.editing().getTemplateControl()) {
        addMenuAction(control, AM_STD::toText("style from %s", model->getName()),
                      [&control, model] {
                          // Copying a control's appearance onto itself would do nothing useful, so
                          // that choice is ignored.
                          if (model && model != &control)
                              control.copyAppearance(*model);
                      });
        addMenuAction(control, AM_STD::toText("size from %s", model->getName()), [&control, model] {
            if (model)
                resizeWithUndo(control, model->getBounds().size(), "size from template");
        });
    }
    viewMan.menus().addMenuSeparator();
}

void addArrangingItems(AM_ViewControl& control) {
    addMenuAction(control, "bring to front", [&control] {
        // Siblings are painted in list order, so the last one is on top. Each pass puts the next
        // sibling before this control, until there is none left after it.
        while (AM_ViewControl* next = control.getNextControl())
            control.moveBefore(next, &control);
        control.invalidate();
    });
    addMenuAction(control, "send to back", [&control] {
        // The front of the list is painted first, which puts the control behind its siblings on
        // screen.
        control.moveToFront();
        control.invalidate();
    });
    // The state is read when the menu is built, and the action sets its opposite. The tick and the
    // action thus agree on what the user saw.
    const bool isLocked = control.hasState(ControlState::locked);
    if (!control.hasState(ControlState::noHandles))
        addMenuAction(
            control, "locked",
            [&control, isLocked] { control.setStateBits(ControlState::locked, !isLocked); },
            AM_Menu::checkMark(isLocked));
    addMenuAction(control, "Rename Control", [&control] { control.requestRename(); });
}

void selectChildren(AM_ViewControl& parent) {
    for (AM_ViewControl& child : parent.subControls()) {
        // Hidden children are left out, so that later edits do not touch controls the user cannot
        // see.
        if (child.isVisible())
            parent.viewMan().selection().selectControl(&child, true);
    }
}

void reassignChildren(AM_ViewControl& parent, int module) {
    // Goes one level deep: children of children are not visited here.
    for (AM_ViewControl& child : parent.subControls())
        child.reassignPort(module);
}

// ---- Properties ----

// An entry's action: it runs only while the owner lives.
auto changingTo(AM_ViewControl& owner, const AM_View_Property& row, double number) {
    // The row is copied into the action, since the list it comes from need not last until the user
    // chooses. The owner is held by plain reference, so whoever runs the action has to make sure
    // that it still exists.
    return [&owner, row, number] {
        owner.invalidate();  // with the paint bounds of both values
        row.setNumber(number);
        // Must follow the write and precede the second invalidate, so that the control has reacted
        // to the value before its new bounds are asked for.
        owner.propertyChanged(row.name);
        owner.invalidate();
    };
}

void addPropertyEntry(AM_ViewControl& owner, const AM_View_Property& row) {
    const double number = row.getNumber();
    // A yes/no property needs one ticked entry that sets the opposite value. Other kinds open a
    // submenu with one entry per value name.
    if (row.kind == AM_View_Property::Kind::yesNo) {
        const bool isOn = number != 0.0;
        addMenuAction(owner, row.use.menu, changingTo(owner, row, !isOn), AM_Menu::checkMark(isOn));
        return;
    }
    const int menu = owner.viewMan().menus().addSubMenu(AM_Menu::rootMenu, row.use.menu);
    // The stored number is the position in the list of names, starting at 0, so the third name
    // stores 2. A number that matches no position leaves all entries without a tick.
    for (int value = 0; const std::string_view name : row.valueNames) {
        addMenuAction(owner, name, changingTo(owner, row, value),
                      AM_Menu::checkMark(value == number), menu);
        ++value;
    }
}

}  // namespace

bool AM_ViewControl::showEditMenu(vec2 point) {
    // Has to come first, as the calls below add to the menu it begins. Nothing is shown until
    // popupMenu at the end.
    viewMan_.menus().beginMenu(this, point, editMenuContext);
    viewMan_.menus().addMenuItem(0, 0, getName());
    buildEditMenu();
    viewMan_.menus().addMenuSeparator();
    // Stands outside buildEditMenu, which returns early when not editing, so these properties are
    // offered in both cases. One with an empty menu title is not meant for the menu and is
    // skipped.
    for (const AM_View_Property& row : getPropertyDescriptions()) {
        if (!row.use.menu.empty())
            addPropertyEntry(*this, row);
    }
    return viewMan_.menus().popupMenu();
}

// Offers the yes/no properties in a menu that the caller owns, with the same titles and the same
// effect as in the edit menu. Properties with a list of values are left out.
void AM_ViewControl::addPropertySwitches(AM_Menu::Menu& menu) {
    for (const AM_View_Property& row : getPropertyDescriptions()) {
        if (row.use.menu.empty() || row.kind != AM_View_Property::Kind::yesNo)
            continue;
        const bool isOn = row.getNumber() != 0.0;
        // addAction is given no owner to watch, so the action carries its own reference and tests
        // it before it runs the change, which would otherwise use a control that may be gone.
        const auto flip = [owner = AM_ControlRef<>(this), change = changingTo(*this, row, !isOn)] {
            if (owner)
                change();
        };
        menu.addAction(row.use.menu, flip).setChecked(isOn);
    }
}

void AM_ViewControl::buildEditMenu() {
    if (!viewMan_.editing().isEditMode())
        return;
    const bool isCanvas = hasState(ControlState::canvas);
    // Only panes and the canvas take new controls from this menu.
    if (isPane_ || isCanvas)
        addCreateMenu(*this);
    if (getNumPorts() > 0)
        addParametersMenu(*this);
    if (getNumListeners() > 0)
        addListenersMenu(*this);
    // The canvas gets no entries for its look, layers, size, template or order. It still offers
    // ports, listeners and the selection of its children.
    if (!isCanvas) {
        addSlotMenus(*this);
        addLayerMaskMenu(*this);
        if (numLayers_ > 0)
            addOwnLayersMenu(*this);
        addSizeToFitMenu(*this);
        addTemplateItems(*this);
        addArrangingItems(*this);
    }
    if (getFirstControl())
        addMenuAction(*this, "Select Children", [this] { selectChildren(*this); });
}

// Carries out entries that hold a command id rather than a function of their own. True means that
// the command is known here, even if it had nothing to do; false leaves it to the caller.
bool AM_ViewControl::executeEditCommand(const AM_MenuChoice& choice) {
    const AM_Menu::Entry& entry = choice.entry;
    // The meaning depends on the command: a slot for graphics, colours and listeners, and a module
    // for reassigning.
    const auto index = static_cast<int>(entry.index());
    switch (entry.command()) {
        case ControlCommand::createControl:
            // Without a type nothing is created, but the command still counts as handled.
            if (const auto* type = entry.pointer<const AM_ControlType>())
                createControlAt(*this, *type, choice.position);
            return true;
        case ControlCommand::setGraphic:
            setGraphic(entry.pointer<AM_Graphic>(), index);
            // Remembers the choice as the editor's current graphic. The colour case needs no such
            // line, because applyColour does the same for colours.
            viewMan_.editing().setCurrentGraphic(entry.pointer<AM_Graphic>());
            return true;
        case ControlCommand::setColour:
            applyColour(entry.pointer<AM_Colour>(), index);
            return true;
        case ControlCommand::setListener:
            setListener(index, entry.pointer<AM_Port>());
            return true;
        case ControlCommand::reassignModule:
            reassignChildren(*this, index);
            return true;
        default:
            return false;
    }
}
