/*
 * Hands presses, drags, wheel steps and keys on to up to two linked controls. Forwarding runs
 * through forEachLink, which skips empty links and ignores calls that arrive while it is already
 * running. mouseDown notes in each link whether its control took the press; drags and the release
 * reach only those links, and mouseUp or cancelTracking clears the notes. Presses, drags and wheel
 * steps also restart a short countdown, run down by timer, that keeps the active graphic lit.
 */
#include "AM_View/Controls/containers/AM_View_ControlLink.h"

#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_Linkable.h"
#include "AM_View/Controls/common/AM_PeerMessages.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "AM_View/manager/ScopedFlag.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortDescriptor controlLinkPorts[] = {{"dummyParam", PortKind::numbers}};
constexpr std::string_view controlLinkGraphics[] = {"ControlLinkBackground",
                                                    "ControlLinkActiveState"};
constexpr std::string_view learnableWords[] = {"no", "yes"};
constexpr int linkAfterglow = 3;  // ticks

// True only for a visible control that owns matrix spots and has an active one under the point.
// Callers then leave that control out of the gesture, while the other link still gets it.
bool isOnSpotOf(const AM_ViewControl& control, vec2 point) {
    const auto* owner = dynamic_cast<const iMatrixSpotOwner*>(&control);
    return owner && control.isVisible() && control.getBounds().contains(point) &&
           owner->isOnActiveSpot(point);
}

// Null for an empty link or a control without ports. The parameter itself can be null too, so
// callers test the result.
const ParamInfo* mainParameterOf(const AM_ViewControl* control) {
    return control && control->getNumPorts() > 0 ? control->getParamInfo() : nullptr;
}

}  // namespace

const AM_ControlType AM_View_ControlLink::type =
    AM_ControlType::of<AM_View_ControlLink>("ControlLink", {28, 28});

AM_View_ControlLink::AM_View_ControlLink(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = controlLinkPorts, .graphics = controlLinkGraphics});
    setWantsWheelGestures(true);
}

// Another ControlLink, this one included, is refused, and the link ends up empty instead of
// keeping its former control. Tracking ends as well, since the new control never saw the press
// that the old one took.
void AM_View_ControlLink::setLink(Link& link, AM_ViewControl* control) {
    if (dynamic_cast<AM_View_ControlLink*>(control)) {
        AM_STD::trace("ERROR: %s can't move the link %s", getName(), control->getName());
        control = nullptr;
    }
    link.control = control;
    link.isTracking = false;
}

// The flag is held for the whole loop, so a forEachLink called from inside visit does nothing.
// Steps that each need a loop must therefore follow one another, as in mouseUp, and not be nested.
template <typename Visit>
void AM_View_ControlLink::forEachLink(Visit visit) {
    if (isForwarding_)
        return;
    const ScopedFlag forwarding(isForwarding_, true);
    for (Link& link : links_) {
        if (link.control)
            visit(link);
    }
}

// ---- The mouse ----

bool AM_View_ControlLink::mouseDown(vec2 point, unsigned modifiers) {
    // An event that a linked control sends back must not overwrite the press point or the drag
    // direction of the press under way.
    if (isForwarding_)
        return false;
    showActivity();
    if (modifiers & AM_Modifier::secondary) {
        pressSecondary(point, modifiers);
        return false;
    }
    pressPoint_ = point;
    // Setting and Alt key cancel each other: either one alone inverts the first control, both
    // together move it normally. The choice is made at the press and holds until the next one,
    // whatever happens to the key during the drag.
    isDragInverse_ = invertsFirst_ != ((modifiers & AM_Modifier::alt) != 0);
    // A control on its active spot isn't pressed at all and counts as not tracking, so drags and
    // the release pass it by too.
    forEachLink([&](Link& link) {
        link.isTracking =
            !isOnSpotOf(*link.control, point) && link.control->trackMouseDown(point, modifiers);
    });
    return isPressed();
}

// The link's own menu opens when right clicks aren't forwarded and at least one control is linked.
// Otherwise the press goes to the first linked control under the point, and to that one alone,
// even where the two overlap.
void AM_View_ControlLink::pressSecondary(vec2 point, unsigned modifiers) {
    if (!forwardsRightClick_ && (links_[0].control || links_[1].control)) {
        viewMan().menus().beginMenu(this, point);
        buildMidiLearnMenu();
        viewMan().menus().popupMenu(modifiers);
        return;
    }
    bool isTaken = false;
    forEachLink([&](Link& link) {
        if (!isTaken && link.control->getBounds().contains(point)) {
            isTaken = true;
            link.control->mouseDown(point, modifiers);
        }
    });
}

// Mirrors the point about the press point for an inverted first link. Pressed at (100, 50) and
// dragged to (110, 45), it gives (90, 55). At the press point both are equal, so the drag starts
// without a jump.
vec2 AM_View_ControlLink::pointFor(const Link& link, vec2 point) const {
    return isDragInverse_ && isFirst(link) ? pressPoint_ * 2.0f - point : point;
}

void AM_View_ControlLink::mouseDrag(vec2 point) {
    showActivity();
    forEachLink([&](Link& link) {
        if (link.isTracking)
            link.control->trackMouseDrag(pointFor(link, point));
    });
}

// The closing drag brings the tracked controls to the release point before they are let go, and
// restarts the afterglow.
void AM_View_ControlLink::mouseUp(vec2 point) {
    mouseDrag(point);
    forEachLink([&](Link& link) {
        if (link.isTracking)
            link.control->trackMouseUp(pointFor(link, point));
    });
    // Cleared outside the loop, because forEachLink skips a link whose control has gone in the
    // meantime, and isPressed would stay true.
    links_[0].isTracking = links_[1].isTracking = false;
}

// The flag is cleared before abandonPress is called, so each press is abandoned once, and controls
// that never took it are left alone.
void AM_View_ControlLink::cancelTracking() {
    forEachLink([](Link& link) {
        if (std::exchange(link.isTracking, false))
            link.control->abandonPress();
    });
    invalidate();
}

void AM_View_ControlLink::mouseDoubleClick(vec2 point, unsigned modifiers) {
    forEachLink([&](Link& link) {
        if (!isOnSpotOf(*link.control, point))
            link.control->trackDoubleClick(point, modifiers);
    });
}

// One undo step holds both parameters.
void AM_View_ControlLink::beginWheelGesture() {
    AM_ViewControl::beginWheelGesture();
    forEachLink([](Link& link) { link.control->pushParameterUndo(0); });
}

// The event brings no point, so the spot test takes the last known one. Only the setting inverts
// the first control here; unlike in a drag, Alt is merely passed on with the modifiers.
void AM_View_ControlLink::mouseWheel(int step, unsigned modifiers) {
    showActivity();
    forEachLink([&](Link& link) {
        if (!isOnSpotOf(*link.control, viewMan().pointer().getLastMousePoint()))
            link.control->mouseWheel(invertsFirst_ && isFirst(link) ? -step : step, modifiers);
    });
}

bool AM_View_ControlLink::handleMouseMove(vec2 previous, vec2 point) {
    forEachLink([&](Link& link) { link.control->handleMouseMove(previous, point); });
    return true;
}

void AM_View_ControlLink::mouseLeave(vec2 previous, vec2 point) {
    forEachLink([&](Link& link) { link.control->mouseLeave(previous, point); });
}

// A number is typed into the first control; Enter gives its value to the second as well.
bool AM_View_ControlLink::handleKeyEvent(char32_t key, unsigned modifiers) {
    const bool isDigit = AM_STD::isDigit(key) || key == '.' || key == ',';
    // A minus belongs to a number only once one has been begun; before that it is an ordinary key
    // that both controls get. After a 5, for example, a minus goes to the first control alone.
    const bool continuesNumber = isDigit || (key == '-' && isTypingNumber_);
    const AM_UndoHistory& history = viewMan().history().getUndoHistory();
    bool isHandled = false;
    forEachLink([&](Link& link) {
        // False for the first link visited, since nothing has handled the key yet. If that control
        // declines the key, the next one is offered it as if it stood alone.
        const bool followsEdit = isHandled && history.isKeyGroupOpen();
        if (followsEdit)  // a run of keys notes only the control that opens it
            link.control->pushParameterUndo(0);
        const ParamInfo* parameter = mainParameterOf(link.control);
        // Both controls need a parameter for the value to be copied; else Enter is dispatched to
        // the second control like other keys.
        if (followsEdit && key == AM_Key::enter && parameter &&
            mainParameterOf(links_[0].control)) {
            const float value = links_[0].control->getParameterValuePointer(0).number();
            AM_STD::trace("setting %s to %f", parameter->longName, value);
            link.control->writeParameterValue(0, value);
        } else if (!(isHandled && continuesNumber)) {
            isHandled |= link.control->dispatchKeyEvent(key, modifiers);
        }
    });
    // Enter, another key or an unhandled digit ends the number, so that a later minus counts as an
    // ordinary key again.
    isTypingNumber_ = isHandled && continuesNumber;
    return isHandled;
}

// ---- Painting ----

void AM_View_ControlLink::showActivity() {
    // A repaint is needed only when the graphic was dark. While it is lit, a new event just sets
    // the countdown back to 3.
    if (std::exchange(activeTicks_, linkAfterglow) == 0)
        invalidate();
    setTimerEnabled(true);
}

// From 3, the first two ticks only count down and the third turns the graphic off. The count is
// set to exactly 0, because showActivity repaints only when it finds that value.
void AM_View_ControlLink::timer() {
    if (--activeTicks_ > 0)
        return;
    activeTicks_ = 0;
    setTimerEnabled(false);
    invalidate();
}

void AM_View_ControlLink::draw(AM_Context& context) {
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    // A held press keeps the graphic lit even after the countdown has run out.
    if (isPressed() || activeTicks_ > 0)
        drawGraphicSlot(context, getGraphic(activeGraphic), getBounds());
}

// ---- Lock and MIDI learn ----

void AM_View_ControlLink::collectLearnableParameters(std::vector<const ParamInfo*>& list) const {
    for (const Link& link : links_) {
        if (link.control)
            link.control->collectLearnableParameters(list);
    }
}

// Only one of the two draws the state: the first control, or the second when the first link is
// empty.
void AM_View_ControlLink::drawMidiLearnState(AM_Context& context) {
    AM_ViewControl* shown = links_[links_[0].control ? 0 : 1].control;
    if (shown && isMidiLearnable_)
        shown->drawMidiLearnState(context);
}

void AM_View_ControlLink::buildMidiLearnMenu(int menu) {
    std::vector<const ParamInfo*> parameters;
    for (const Link& link : links_) {
        if (const ParamInfo* parameter = mainParameterOf(link.control))
            parameters.push_back(parameter);
    }
    // Being stable, the sort keeps the first link's parameter ahead when both have the same
    // display name.
    std::ranges::stable_sort(parameters, AM_Menu::comesBefore, &ParamInfo::getDisplayName);
    addLockAndLearnItems(menu, parameters);
}

void AM_View_ControlLink::lockParameter(bool lock) {
    forEachLink([&](Link& link) { link.control->lockParameter(lock); });
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_View_ControlLink::getPropertyDescriptions() {
    constexpr AM_SettingUse use{.id = 1};
    return {
        {links_[0].record, links_[0].control, use},
        {links_[1].record, links_[1].control, use},
        {"isMidiLearnable", isMidiLearnable_, learnableWords, true, use},
        {"isMidiLearnable", isMidiLearnable_, true},
        {"switchProportionalCtrl", invertsFirst_, false},
        {"forwardRightClick", forwardsRightClick_, false},
    };
}

// The control is already stored in the link at this point. Passing it through setLink refuses
// another ControlLink and ends tracking, as for a control picked in the menu.
void AM_View_ControlLink::propertyChanged(std::string_view name) {
    if (const auto link = std::ranges::find(links_, name, &Link::record); link != links_.end())
        setLink(*link, link->control);
}

void AM_View_ControlLink::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    for (Link& link : links_) {
        // The sub-menu's number is kept because executeMenuCommand finds the link by the menu that
        // an entry was chosen from.
        link.menu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, link.title);
        sendMessage(AM_TYPE_ViewControl, AM_Message_CollectLinkable{link.menu, link.control.get()});
    }
}

// Anything but an attach command from one of the two sub-menus of the edit menu goes to the base
// class.
bool AM_View_ControlLink::executeMenuCommand(const AM_MenuChoice& choice) {
    const auto link = std::ranges::find(links_, choice.entry.menu, &Link::menu);
    if (choice.context != editMenuContext || link == links_.end() ||
        choice.entry.command() != ControlCommand::attachPane)
        return AM_ViewControl::executeMenuCommand(choice);
    setLink(*link, choice.entry.pointer<AM_ViewControl>());
    return true;
}
