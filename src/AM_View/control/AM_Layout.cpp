/*
 * Marks layouts as stale and recomputes them at draw time. Edits, added children and undo pushes
 * end in invalidateLayout(), which sets needsLayout_ without moving anything; the next
 * drawRecursive() of a visible layout then runs layoutTree() before it paints. Many changes
 * between two frames therefore cost one layout pass. collectChildren() and countVisibleChildren()
 * give access to the direct children, hidden ones included in the list but not in the count.
 */
#include "AM_View/core/AM_Layout.h"

#include "AM_View/dialogs/AM_MenuTable.h"

namespace AM_Layout {

AM_Properties ResizeSetable::addResizeProperties(AM_Properties properties) {
    static constexpr std::string_view policyNames[] = {"Fixed", "Flexible"};
    return std::move(properties) + AM_Properties{
                                       {"Resize Type H", policyH_, policyNames, defaultH_},
                                       {"Resize Type V", policyV_, policyNames, defaultV_},
                                       {"Weight H", weightH_, 1, 1000, defaultWeight, 1},
                                       {"Weight V", weightV_, 1, 1000, defaultWeight, 1},
                                   };
}

Base::Base(AM_ViewMan& viewMan, const AM_Rect& bounds, const AM_ControlType& type)
    : AM_ViewControl(viewMan, bounds, type) {
    setPane(true);
}

void Base::invalidateLayout() {
    // Nested layouts are marked too, but the walk goes through direct children that are layouts
    // themselves, so one that sits below a plain control is not reached from here.
    needsLayout_ = true;
    for (AM_ViewControl& child : subControls()) {
        if (auto* nested = dynamic_cast<Base*>(&child))
            nested->invalidateLayout();
    }
}

void Base::layoutTree(AM_Context& context, const AM_Rect& clip) {
    // Inner layouts go first, so that this one places children whose own contents are already
    // arranged. The flag is cleared last, which also drops any mark set during the pass.
    for (AM_ViewControl& child : subControls()) {
        if (auto* nested = dynamic_cast<ILayouter*>(&child))
            nested->layoutTree(context, clip);
    }
    layoutChildren(context, clip);
    needsLayout_ = false;
}

int Base::countVisibleChildren() const {
    return static_cast<int>(std::ranges::count_if(
        collectChildren(), [](const AM_ViewControl* child) { return child->isVisible(); }));
}

std::vector<AM_ViewControl*> Base::collectChildren() const {
    std::vector<AM_ViewControl*> list;
    for (AM_ViewControl& child : subControls())
        list.push_back(&child);
    return list;
}

void Base::add(AM_Tree* child) {
    AM_ViewControl::add(child);
    invalidateLayout();
}

bool Base::isVisible(bool checkForced) const {
    return isLayoutShown_ && AM_ViewControl::isVisible(checkForced);
}

void Base::drawRecursive(AM_Context& context, const AM_Rect& clip, AM_DrawPasses passes) {
    // A control with a state other than 0 is laid out at each draw, even if nothing has marked it
    // stale.
    if (isVisible() && (needsLayout_ || getState() != 0))
        layoutTree(context, clip);
    AM_ViewControl::drawRecursive(context, clip, passes);
}

bool Base::executeMenuCommand(const AM_MenuChoice& choice) {
    // Marking before the base class creates the control is enough, because the flag is not read
    // until the next draw.
    if (choice.context == editMenuContext && choice.entry.id == ControlCommand::createControl)
        invalidateLayout();
    return AM_ViewControl::executeMenuCommand(choice);
}

void Base::pushEditUndo(std::string_view name, EditKind kind) {
    invalidateLayout();
    AM_ViewControl::pushEditUndo(name, kind);
}

}  // namespace AM_Layout

void relayoutContent(AM_ViewControl& control) {
    if (auto* content = dynamic_cast<AM_Layout::Base*>(control.getFirstControl()))
        content->invalidateLayout();
    control.invalidate();
}
