/*
 * Holds the first control of the view tree and finds controls by point or by name.
 * registerControl() and forgetControl() keep the rest of the manager in step, for instance by
 * marking chains of controls as outdated. resetViewTree() makes room for another skin: it ends or
 * clears what refers to the old one, then puts a fresh root view in front. The active layer's name
 * is kept here as well, and changes to it are announced to the controls.
 */
#include "AM_View/manager/AM_ViewTree.h"

#include "AM_Files/AM_String.h"
#include "AM_View/core/AM_RootView.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewCursors.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewKeys.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewRegistry.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "AM_View/manager/AM_ViewUndo.h"

#include <utility>

AM_ViewControl* AM_ViewTree::findControlAt(vec2 point) const {
    AM_ViewControl* topmost = nullptr;
    // The search goes on after a hit, because a later sibling lies above an earlier one and the
    // last hit has to win.
    for (AM_ViewControl& root : AM_Siblings<AM_ViewControl>(rootControl_)) {
        if (AM_ViewControl* hit = root.getControlInPoint(point))
            topmost = hit;
    }
    return topmost;
}

AM_ViewControl* AM_ViewTree::findControl(std::string_view name) const {
    return rootControl_ ? static_cast<AM_ViewControl*>(rootControl_->findByName(name)) : nullptr;
}

void AM_ViewTree::registerControl(AM_ViewControl& control, AM_ViewControl* parent) {
    if (control.getHost() != viewMan_.getHost())
        control.setHost(viewMan_.getHost());
    // Without a parent, the first control becomes the root and later ones become its siblings. One
    // that has a parent is not linked here.
    if (!parent && rootControl_)
        rootControl_->appendSibling(&control);
    else if (!parent)
        rootControl_ = &control;
    if (control.queryExtraFlag())
        viewMan_.keys().setKeyGrabber(control);
    // Also for a plain control, whose parts may want ticks or info lines.
    viewMan_.clock().invalidateTimerChain();
    viewMan_.infoLines().invalidateDisplayChain();
}

// Most of the manager's references empty themselves.
void AM_ViewTree::forgetControl(AM_ViewControl& control) {
    // No sibling moves up into its place, so searches find nothing until another control is
    // registered without a parent.
    if (rootControl_ == &control)
        rootControl_ = nullptr;
    viewMan_.pointer().forgetControl(control);
    viewMan_.painter().removeOverlay(control);
    if (control.hasTypeFlag(ControlFlag::display))
        viewMan_.infoLines().invalidateDisplayChain();
}

void AM_ViewTree::resetViewTree() {
    if (!rootControl_)
        return;
    // Comes before the old root view is detached, because ending the input sends a message to the
    // control that asked for it.
    viewMan_.textInput().cancelTextInput();
    viewMan_.pointer().forgetSkin();
    viewMan_.cursors().setCursor(nullptr);
    viewMan_.history().forgetSkin();
    // Has to happen before rootView_ is set to the new view, after which the old one can't be
    // reached from here.
    if (AM_RootView* old = getRootView())
        old->detach();
    viewMan_.painter().resumeOverlays();
    viewMan_.keys().setShowKeyFocus(true);
    viewMan_.infoLines().forgetSources();

    // Only the size is taken over, as the new view starts at the origin: a root control of 300 by
    // 200 at (10, 20) gives a view from (0, 0) with 300 by 200.
    const vec2 size = rootControl_->getBounds().size();
    auto root = std::make_unique<AM_RootView>(viewMan_, AM_Rect{0.0f, 0.0f, size.x, size.y});
    // Noted before the move below, which passes ownership to the root control and leaves the local
    // pointer empty.
    rootView_ = root.get();
    rootControl_->addSubControl(std::move(root)).moveToFront();
}

void AM_ViewTree::deleteControls() {
    // The member is emptied before the deletion starts, so that calls made from the destructors
    // find no tree to search.
    delete std::exchange(rootControl_, nullptr);
}

void AM_ViewTree::setActiveLayerName(std::string_view name) {
    if (!rootControl_)
        return;
    const auto announce = [this](std::string layer, bool isEntered) {
        rootControl_->sendMessage(AM_TYPE_ViewControl,
                                  AM_Message_ShowLayerByName{layer, isEntered});
    };
    // Cut before the comparison, since the stored name was cut too; a long name would otherwise
    // never equal itself.
    const std::string entered(AM_STD::cutAtCharacter(name, AM_GuiObject::maximumNameLength));
    // The old layer is told first, while activeLayerName_ still holds its name. Naming the active
    // layer again skips this and only repeats the message of entry.
    if (const std::string left = activeLayerName_; !left.empty() && left != entered)
        announce(left, false);
    activeLayerName_ = entered;
    announce(entered, true);
}

AM_ViewControl* AM_ViewTree::getModalBlockerPane() {
    constexpr std::string_view name = "ModalMessageBlockerPane";
    constexpr int level = 40;
    // The pane is created at first need and found by its name afterwards. If the skin has a
    // control of that name, that one is used.
    if (AM_ViewControl* pane = findControl(name))
        return pane;
    // The pane takes its bounds from the first control below the root, so it can't be made without
    // one.
    if (!rootControl_ || !rootControl_->getFirstControl())
        return nullptr;
    auto pane = viewMan_.registry().createControlOfType(
        "Pane", rootControl_->getFirstControl()->getBounds());
    if (!pane)
        return nullptr;
    pane->setStateFlags(false, true);
    pane->setEditMode(false);
    pane->setProperty("hideOnInit", 0, "YES");
    pane->setColour(viewMan_.resources().findColour("trans black"), 0);
    pane->setLevel(level);
    pane->setName(name);
    AM_ViewControl& added = rootControl_->addSubControl(std::move(pane));
    // Starts hidden, so the caller has to show it.
    added.setVisibleForLayer(false);
    return &added;
}
