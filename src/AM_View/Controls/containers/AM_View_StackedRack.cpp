/*
 * Turns names into child controls and sets these one behind another along one axis. A new list, a
 * restack, a rack that appears and a changed scroll direction all end in arrangeItems(), which
 * compares items_ with the list before: newcomers glide from an entry point to their slots,
 * leavers are dismissed, and the rack's own length follows. items_ must hold the new list before
 * that pass starts, because isListed() reads it there and in the finish callbacks.
 */
#include "AM_View/Controls/containers/AM_View_StackedRack.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_PeerMessages.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/containers/AM_View_Rack.h"
#include "AM_View/Controls/containers/AM_View_ScrollView.h"
#include "AM_View/core/AM_Animation.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewMan.h"

namespace {

bool isAmongItems(const std::vector<AM_ControlRef<>>& items, const AM_ViewControl* control) {
    return std::ranges::count(items, control, &AM_ControlRef<>::get) > 0;
}

void glideItem(AM_ViewControl& item, vec2 target, AM::Animation::Finish finish = {}) {
    using namespace AM::Animation;
    item.viewMan().clock().getAnimations().start(
        makeAnimation(item, relativePositionStep(item.getRelativePosition(), target), easeOutCubic,
                      std::move(finish)));
}

}  // namespace

const AM_ControlType AM_View_StackedRack::type =
    AM_ControlType::of<AM_View_StackedRack>("StackedRack", {200, 400});

AM_View_StackedRack::AM_View_StackedRack(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setPane(true);
    setupPortsAndResources(
        {.colours = AM_View_Rack::colourNames, .graphics = AM_View_Rack::graphicNames});
    // direction_ and spacing_ have no initialisers in the class, so the properties are reset
    // before anything can read them.
    AM_View_StackedRack::getPropertyDescriptions().reset();
}

AM_Properties AM_View_StackedRack::getPropertyDescriptions() {
    static constexpr std::string_view directionNames[] = {"Vertical", "Horizontal"};
    return {
        {"Direction", direction_, directionNames, Direction::horizontal},
        {"Margin Left", startMargin_.x, 0, 99, 8, 1},
        {"Margin Right", endMargin_.x, 0, 99, 8, 1},
        {"Margin Top", startMargin_.y, 0, 99, 8, 1},
        {"Margin Bottom", endMargin_.y, 0, 99, 8, 1},
        {"Subview Spacing", spacing_, 0, 99, 8, 1},
    };
}

void AM_View_StackedRack::draw(AM_Context& context) {
    drawPlainFace(context, *this, AM_View_Rack::lineWidth);
}

// ---- The list ----

std::string_view AM_View_StackedRack::itemKey(std::string_view name) {
    // In "Left Pane 2" the last space is at 9 of 11 characters, so the last word has one character
    // and the key is "Pane 2". A name without a space is its own key, as npos + 1 wraps to 0.
    const std::size_t last = name.rfind(' ');
    if (last == name.npos || name.size() - last != 2)
        return name.substr(last + 1);
    const std::size_t before = name.substr(0, last).rfind(' ');
    return before == name.npos ? name.substr(0, last) : name.substr(before + 1);
}

std::vector<AM_ViewControl*> AM_View_StackedRack::findItem(
    std::span<const std::string> names) const {
    std::vector<AM_ViewControl*> found;
    for (const std::string& name : names) {
        AM_ViewControl* child = getFirstControl();
        // The key is compared with the whole requested name, so "Pane 2" finds a child that "Left
        // Pane 2" would miss. The order of the names becomes the order in the rack.
        while (child && itemKey(child->getName()) != name)
            child = child->getNextControl();
        if (child)
            found.push_back(child);
        else
            AM_STD::trace("ERROR: AM_View_StackedRack::findItem('%s') failed.", name);
    }
    return found;
}

bool AM_View_StackedRack::isListed(const AM_ViewControl& child) const {
    return isAmongItems(items_, &child);
}

void AM_View_StackedRack::showItems(std::span<const std::string> names, Transition transition) {
    const std::vector<AM_ViewControl*> items = findItem(names);
    // The same controls in the same order start nothing, whatever the transition. Otherwise items_
    // is exchanged before arrangeItems() begins, and the old list lives on as its argument.
    if (!std::ranges::equal(items, items_, {}, {}, &AM_ControlRef<>::get))
        arrangeItems(transition, std::exchange(items_, Items(items.begin(), items.end())));
}

AM_ViewControl& AM_View_StackedRack::addSubControl(std::unique_ptr<AM_ViewControl> child,
                                                   uint32_t layerMask, bool offsetByParent) {
    AM_ViewControl& added =
        AM_ViewControl::addSubControl(std::move(child), layerMask, offsetByParent);
    added.setVisibleForLayer(false);
    return added;
}

void AM_View_StackedRack::setVisibleForLayer(bool visible, uint32_t layers, Asked) {
    if ((getLayerMask() & layers) == 0)
        return;
    // Must be read before storeVisible(), or the change from hidden to shown would be lost.
    const bool appears = visible && !isVisible(false);
    storeVisible(visible);
    for (AM_ViewControl& child : subControls())
        child.setVisibleForLayer(visible && isListed(child));
    if (appears)
        arrangeItems(Transition::none, items_);
}

void AM_View_StackedRack::receiveMessage(AM_Object* sender, AM_Message message) {
    if (const auto* scrolling = message.as<AM_Message_ScrollDirection>()) {
        direction_ = scrolling->isVertical ? Direction::vertical : Direction::horizontal;
        if (const auto* scrollView = dynamic_cast<AM_View_ScrollView*>(getParentControl()))
            setSize(scrollView->getViewRect().size());
        arrangeItems(Transition::none, items_);
    }
    AM_ViewControl::receiveMessage(sender, message);
}

// ---- Arranging ----

void AM_View_StackedRack::arrangeItems(Transition transition, const Items& before) {
    AM::Animation::Manager& animations = viewMan().clock().getAnimations();
    // Ends earlier movements first, so that the positions and the length read below are final ones
    // and not those of a glide halfway.
    animations.finishAll();

    vec2 slot = startMargin_;
    // Refers into slot, so advancing it moves the slot along the axis while the other coordinate
    // stays at the margin. With a top margin of 4, a spacing of 2 and heights of 100 and 50, the
    // slots lie at 4 and 106, and the cursor ends at 158.
    float& cursor = isVertical() ? slot.y : slot.x;
    int numAdded = 0;
    std::pair<float, float> addedSpan;
    for (AM_ViewControl* item : items_) {
        if (!item)
            continue;
        const float length = along(item->getBounds().size());
        if (!isAmongItems(before, item)) {
            item->moveTo(getBounds().position() + findEntryPoint(*item, slot, transition));
            item->setVisibleForLayer(isVisible(false));
            ++numAdded;
            addedSpan = {cursor, length};
        }
        if (item->getRelativePosition() != slot)
            glideItem(*item, slot);
        cursor += length + spacing_;
    }
    for (AM_ViewControl* item : before) {
        if (item && !isListed(*item))
            dismiss(*item, transition);
    }
    // Takes back the spacing behind the last item: 158 - 2 and a bottom margin of 4 make 160.
    animateLength(cursor - (items_.empty() ? 0.0f : spacing_) + along(endMargin_));
    if (numAdded == 1)
        scrollTo(addedSpan.first, addedSpan.second);
    // Without a transition the same glides are started, then brought to their ends at once.
    if (transition == Transition::none)
        animations.finishAll();
    invalidate();
}

vec2 AM_View_StackedRack::findEntryPoint(const AM_ViewControl& item, vec2 slot,
                                         Transition transition) const {
    using enum Transition;
    const AM_Rect& bounds = getBounds();
    if (isVertical() && (transition == fromLeft || transition == fromRight))
        return slot + vec2{transition == fromLeft ? -bounds.width : bounds.width, 0.0f};
    if (!isVertical() && (transition == fromAbove || transition == fromBelow))
        return slot + vec2{0.0f, transition == fromAbove ? -bounds.height : bounds.height};
    // Transitions along the axis, such as fromAbove in a column, come here too. An item 100 high
    // starts at y = -100, just before the rack's start.
    return isVertical() ? vec2{slot.x, -item.getBounds().height}
                        : vec2{-item.getBounds().width, slot.y};
}

// It leaves on the side opposite to that from which others come.
void AM_View_StackedRack::dismiss(AM_ViewControl& item, Transition transition) {
    if (transition != Transition::fromLeft && transition != Transition::fromRight) {
        item.setVisibleForLayer(false);
        return;
    }
    const float distance =
        transition == Transition::fromLeft ? getBounds().width : -getBounds().width;
    glideItem(item, item.getRelativePosition() + vec2{distance, 0.0f},
              [rack = AM_ControlRef(this)](AM_ViewControl& gone, AM::Animation::Manager&) {
                  // The reference is empty if the rack has gone. For an item that returns, the new
                  // list is already in items_ when arrangeItems() finishes this glide, so it stays
                  // visible.
                  if (rack && !rack->isListed(gone))  // it may have come back meanwhile
                      gone.setVisibleForLayer(false);
              });
}

void AM_View_StackedRack::animateLength(float contentLength) {
    using namespace AM::Animation;
    const AM_ViewControl* parent = getParentControl();
    const float from = along(getBounds().size());
    // The rack is never made shorter than its parent: content of 160 in a parent of 400 gives 400.
    const float to = std::max(contentLength, parent ? along(parent->getBounds().size()) : 0.0f);
    if (from != to)
        viewMan().clock().getAnimations().start(
            makeAnimation(*this, isVertical() ? heightStep(from, to) : widthStep(from, to)));
}

void AM_View_StackedRack::scrollTo(float start, float length) {
    auto* scrollView = dynamic_cast<AM_View_ScrollView*>(getParentControl());
    if (!scrollView)
        return;
    const AM_ScrollBar& bar = scrollView->getScrollBar();
    // An item wholly in the window causes no scrolling. With a window from 0 to 300, one from 250
    // to 350 is cut off, so 250 becomes the new position.
    if (start < bar.getPosition() || start + length > bar.getPosition() + bar.getViewLength())
        scrollView->animateScrollTo(start);
}
