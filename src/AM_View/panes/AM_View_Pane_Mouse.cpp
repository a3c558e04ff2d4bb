// What a press on a bare pane does, and the pane's entries in the GUI editor's menu.
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/AM_View_Pane.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/panes/AM_AppearanceMenu.h"
#include "Platform/AM_Input.h"
#include "Platform/AM_Platform.h"

#include <charconv>

namespace {

// Height of the strips at the top and bottom of a rack member where a press reorders it.
constexpr float rackMemberEdge = 7.0f;

// 3 for a layer called "#page3"; 0 for one that is no link.
int findLinkedPage(std::string_view layerName) {
    constexpr std::string_view prefix = "#page";
    int page = 0;
    // Without digits after the prefix, from_chars leaves the page at 0, so "#page" alone is no
    // link either. Parsing stops at the first other character: "#page3b" gives 3.
    if (layerName.starts_with(prefix))
        std::from_chars(layerName.data() + prefix.size(), layerName.data() + layerName.size(),
                        page);
    return page;
}

AM_ViewControl* findVisibleSibling(const AM_ViewControl& control,
                                   AM_ViewControl* (AM_ViewControl::*step)() const) {
    // The step is a pointer to a member function, so one loop serves both directions. The result
    // is null when no visible sibling lies that way.
    AM_ViewControl* sibling = (control.*step)();
    while (sibling && !sibling->isVisible())
        sibling = (sibling->*step)();
    return sibling;
}

void moveBehind(AM_ViewControl& control, const AM_ViewControl* laterSibling) {
    // Each round puts the next sibling in front of the control, which so moves one place later,
    // until it stands right after laterSibling or is the last. In A B C D, moving A behind C gives
    // B A C D, then B C A D.
    while (control.getNextControl() && control.getPreviousControl() != laterSibling)
        control.moveBefore(control.getNextControl(), &control);
}

// All siblings first, then their subtrees from the last to the first.
void enumerateChildren(AM_ViewControl& parent, const std::string& prefix, int& counter) {
    std::vector<AM_ViewControl*> children;
    for (AM_ViewControl& child : parent.subControls()) {
        // The counter is shared by reference through the whole recursion, so no number is given
        // twice. A type name "Surface" at counter 4 gives the tag "Su4".
        const std::string tag = AM_STD::toText("%s%d", child.getTypeName().substr(0, 2), counter++);
        const bool fits = prefix.size() + tag.size() <= AM_GuiObject::maximumNameLength;
        // When the name would be too long, the tag goes first, so the part that tells the children
        // apart stands at the start.
        child.setName(fits ? prefix + tag : tag + prefix);
        children.push_back(&child);
    }
    // With children A and B numbered 0 and 1, the children of B continue at 2 and those of A come
    // after them.
    for (auto child = children.rbegin(); child != children.rend(); ++child)
        enumerateChildren(**child, prefix, counter);
}

// Whole positions and sizes; what is nearly square becomes so.
void integerizeChildren(AM_ViewControl& parent) {
    forEachViewControl(parent.getFirstControl(), [](AM_ViewControl& control) {
        // A copy, so that moving the control below doesn't change the numbers still needed for its
        // size.
        const AM_Rect bounds = control.getBounds();
        const float width = std::trunc(bounds.width);
        const float height = std::trunc(bounds.height);
        control.moveTo({std::trunc(bounds.x), std::trunc(bounds.y)});
        // The height wins when the sides differ by at most 1: 33 by 32 becomes 32 by 32, while 34
        // by 32 stays.
        control.setSize({std::abs(width - height) <= 1.0f ? height : width, height});
    });
    parent.invalidate();
}

}  // namespace

// ---- The mouse ----

bool AM_View_Pane::mouseDown(vec2 point, unsigned modifiers) {
    // Each press decides anew whether the parent gets the drag, whatever an earlier press left
    // behind.
    isForwarding_ = false;
    // A secondary press returns false with or without a menu, so it starts no drag and never
    // reaches the parent.
    if (modifiers & AM_Modifier::secondary) {
        if (!options_.disableStandardMenu)
            showAppearanceMenu(
                viewMan(), point,
                {.disablesOversizes = !(modifiers & AM_Modifier::shift),
                 .offersPreferences = !viewMan().tree().findControl("MidiLearnPane")});
        return false;
    }
    // Page 0 means no link. Selecting a page doesn't end the press; the cases below still apply.
    if (const int page = findLinkedPage(getLayerName(getCurrentLayer())))
        viewInterface().selectPage(page);
    if (options_.movable) {
        // Dragging is measured from this pointer and position rather than from the last step, so
        // rounding errors can't add up.
        grip_ = {point, getRelativePosition()};
        // The pane can't be its own predecessor, so passing itself as the later sibling moves it
        // to the end of the list.
        moveBehind(*this, this);
        // A raised pane isn't painted in the order of its siblings, so the painter has to be told
        // separately.
        if (getLevel() > 0)
            viewMan().painter().setOverlay(*this, true);
        invalidate();
        return true;
    }
    if (options_.rackMember && reorderByEdge(point))
        return false;
    // The parent's answer is kept, so that mouseDrag(), mouseUp() and cancelTracking() go on to it
    // only if it took the press.
    isForwarding_ = getParentControl() && getParentControl()->mouseDown(point, modifiers);
    return isForwarding_;
}

bool AM_View_Pane::reorderByEdge(vec2 point) {
    // For a pane from 100 to 150, a press above 107 moves it up and one below 143 moves it down.
    // True means that an edge was hit, even when there is no visible sibling to pass. Hidden
    // siblings are jumped over in the same move.
    if (point.y - getBounds().y < rackMemberEdge) {
        if (AM_ViewControl* above = findVisibleSibling(*this, &AM_ViewControl::getPreviousControl))
            moveBefore(this, above);
        return true;
    }
    if (getBounds().bottom() - point.y >= rackMemberEdge)
        return false;
    if (const AM_ViewControl* below = findVisibleSibling(*this, &AM_ViewControl::getNextControl))
        moveBehind(*this, below);
    return true;
}

void AM_View_Pane::mouseDrag(vec2 point) {
    AM_ViewControl* parent = getParentControl();
    if (parent && isForwarding_) {
        parent->mouseDrag(point);
    } else if (parent && options_.movable) {
        const vec2 room = parent->getBounds().size() - getBounds().size();
        const auto place = [&](float vec2::*axis) {
            // Adding 0.5 before floor rounds to the nearest whole step: from 10 to 14.6 the pane
            // moves by 5.
            const float moved = std::floor(point.*axis - grip_.pointer.*axis + 0.5f);
            // The upper limit is applied last, so it wins when the pane is larger than its parent
            // and the room is negative. std::clamp wouldn't do here, as it needs its limits in
            // order.
            return std::min(std::max(grip_.position.*axis + moved, 0.0f), room.*axis);
        };
        // The place is relative to the parent, so the parent's position is added back for
        // moveTo().
        moveTo(parent->getBounds().position() + vec2{place(&vec2::x), place(&vec2::y)});
    }
}

void AM_View_Pane::mouseUp(vec2 point) {
    // The flag is cleared before the parent is called, so a release is passed on once at most.
    if (std::exchange(isForwarding_, false) && getParentControl())
        getParentControl()->mouseUp(point);
}

void AM_View_Pane::cancelTracking() {
    if (std::exchange(isForwarding_, false) && getParentControl())
        getParentControl()->cancelTracking();
}

// ---- The GUI editor ----

void AM_View_Pane::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    addEmbedSelectionMenu(*this);
    addRenameLayerItem(*this,
                       [this](int layer, const std::string& name) { setLayerName(layer, name); });
    addMenuSwitch(*this, "collapsible", options_.collapsible);
    viewMan().menus().addMenuSeparator();
    addToolItems();
}

void AM_View_Pane::addToolItems() {
    addMenuAction(*this, "save to file",
                  [this] { viewMan().skins().saveControlAsTemplate(*this); });
    addMenuAction(*this, "edit script",
                  [this] { viewMan().paths().revealPath(viewMan().skins().getSetupPath()); });
    addMenuAction(*this, "enumerate children", [this] {
        // Starts at 0 for every choice of the entry, so repeating it on an unchanged tree gives
        // the same names.
        int counter = 0;
        enumerateChildren(*this, getName(), counter);
        invalidate();
    });
    addMenuAction(*this, "integerize children", [this] { integerizeChildren(*this); });
    addMenuAction(*this, "resize", [this] {
        // This makes no picture for a pane that has no compositor yet; such a pane ends in the
        // trace below.
        boundsChanged();
        if (!getOffScreenContext())
            AM_STD::trace("getOffScreenContext() == NULL");
    });
    addMenuAction(*this, "un-cache", [this] { invalidate(); });
    // Looked up while the menu is built, so the entry is offered only if the file has content at
    // that moment.
    const auto file = viewMan().paths().getPath(AM_PathKind::inject);
    if (file && AM_Platform::stampOf(*file).size > 0)
        addMenuAction(*this, "inject file",
                      [this] { viewMan().skins().injectSetup(true, getName()); });
}

// A rack member that shows another module takes that module's unit.
void AM_View_Pane::reassignRackMember(int moduleId) {
    // An unknown module or a pane without a parent changes nothing, not even the layer's name.
    const ModuleInfo* module = viewInterface().getModuleInfo(moduleId);
    if (!module || !getParent())
        return;
    AM_STD::trace("setting first layer name to %s", module->shortName);
    // The name is set before the message goes out, so the parent finds the new one when it handles
    // it.
    setLayerName(0, module->shortName);
    getParent()->receiveMessage(this, AM_Message_RackMemberModule{*module});
}

bool AM_View_Pane::executeMenuCommand(const AM_MenuChoice& choice) {
    if (choice.context == editMenuContext && options_.rackMember &&
        choice.entry.command() == ControlCommand::reassignModule)
        reassignRackMember(static_cast<int>(choice.entry.index()));
    // The base class gets the choice in every case, also after a module has been reassigned.
    return AM_ViewControl::executeMenuCommand(choice);
}
