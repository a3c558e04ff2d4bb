/*
 * Places the visible children one after another, downwards or to the right, and gives free length
 * to those whose resize policy is not fixed. The calculations use vectors turned by alongStack,
 * where y runs along the stack and x across it, so the same code serves both orientations. A
 * layout goes through three steps in a fixed order: widths across, then lengths along, then
 * positions.
 */
#include "AM_View/Controls/containers/AM_Layout_Stack.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"

namespace AM_Layout {

const AM_ControlType Stack::type = AM_ControlType::of<Stack>("Layout-Stack", {100, 100});

Stack::Stack(AM_ViewMan& viewMan, const AM_Rect& bounds) : Box(viewMan, bounds, type) {
    Stack::getPropertyDescriptions().reset();
}

AM_Properties Stack::getPropertyDescriptions() {
    static constexpr std::string_view orientationNames[] = {"vertical", "horizontal"};
    return addResizeProperties({
        {"orientation", orientation, orientationNames, Orientation::vertical},
        {"align (non orientation)", crossAlign, alignNames, Align::centre},
        {"spacing", spacing, 0, 99, 0, 1},
        {"margin H", margin.x, 0, 99, 0, 1},
        {"margin V", margin.y, 0, 99, 0, 1},
    });
}

// Swapping is its own inverse, so the same call turns a vector into the stack's axes and back
// again.
vec2 Stack::alongStack(vec2 vector) const {
    return orientation == Orientation::vertical ? vector : vec2{vector.y, vector.x};
}

// No value means that the child keeps its size on that axis: it is hidden, its policy is fixed, or
// it is not ResizeSetable. In a horizontal stack, across (isAlong false) means the height.
std::optional<float> Stack::findWeight(const AM_ViewControl& child, bool isAlong) const {
    const auto* wishes = dynamic_cast<const ResizeSetable*>(&child);
    const bool isHeight = isAlong == (orientation == Orientation::vertical);
    if (!wishes || !child.isVisible() ||
        (isHeight ? wishes->getResizePolicyV() : wishes->getResizePolicyH()) == ResizePolicy::fixed)
        return std::nullopt;
    return isHeight ? wishes->getWeightV() : wishes->getWeightH();
}

// The axis is named in the stack's terms: y is the length along it, which is the width when the
// stack is horizontal.
void Stack::resize(AM_ViewControl& control, float vec2::*axis, float length) {
    const AM_Rect& bounds = control.getBounds();
    vec2 size = alongStack(bounds.size());
    size.*axis = length;
    size = alongStack(size);
    place(control, {bounds.x, bounds.y, size.x, size.y});
}

void Stack::layoutChildren(AM_Context& context, const AM_Rect& clip) {
    if (countVisibleChildren() == 0)
        return;
    stretchAcross(context, clip);
    shareFreeLength();
    const float length = placeChildren();
    // Comes last, as the length is known once the children are placed. It already includes both
    // margins.
    if (fitsContent())
        resize(*this, &vec2::y, length);
}

// First, since the length of a line flow or a header depends on its width.
void Stack::stretchAcross(AM_Context& context, const AM_Rect& clip) {
    const float room = alongStack(getBounds().size() - margin * 2.0f).x;
    for (AM_ViewControl& child : subControls()) {
        // A child that already has the right width is skipped, which also spares its subtree
        // another layout.
        if (!findWeight(child, false) || alongStack(child.getBounds().size()).x == room)
            continue;
        resize(child, &vec2::x, room);
        // The nested layout runs at once, because shareFreeLength reads the length that results
        // from the new width.
        if (auto* nested = dynamic_cast<ILayouter*>(&child))
            nested->layoutTree(context, clip);
    }
}

void Stack::shareFreeLength() {
    // Each visible child takes off one spacing, but there is one gap fewer than children, so one
    // spacing is added beforehand. For a length of 100 with spacing 10 and three children, one of
    // them fixed at 30, this leaves 110 - 30 - 30 = 50.
    float free = alongStack(getBounds().size() - margin * 2.0f).y + spacing;
    float totalWeight = 0.0f;
    AM_ViewControl* heaviest = nullptr;
    for (AM_ViewControl& child : subControls()) {
        const std::optional<float> weight = findWeight(child, true);
        if (child.isVisible())
            free -= spacing + (weight ? 0.0f : alongStack(child.getBounds().size()).y);
        totalWeight += weight.value_or(0.0f);
        // Among equal weights the last child wins.
        if (weight && (!heaviest || weight >= findWeight(*heaviest, true)))
            heaviest = &child;
    }
    if (!heaviest)
        return;
    float rest = free;
    for (AM_ViewControl& child : subControls()) {
        const std::optional<float> weight = findWeight(child, true);
        if (!weight || &child == heaviest)
            continue;
        // Rounded down to whole units; the heaviest child takes what remains. Weights 1 and 2
        // share 50 as 16 and 34. If the weights add up to 0, safeDivide gives 0 and the heaviest
        // gets everything.
        const float share = std::floor(safeDivide(*weight * free, totalWeight));
        resize(child, &vec2::y, share);
        rest -= share;
    }
    resize(*heaviest, &vec2::y, std::round(rest));
}

float Stack::placeChildren() {
    const vec2 inset = alongStack(margin);
    const float room = alongStack(getBounds().size()).x - 2.0f * inset.x;
    float cursor = inset.y;
    for (AM_ViewControl& child : subControls()) {
        if (!child.isVisible())
            continue;
        vec2 size = alongStack(child.getBounds().size());
        // A stretched child fills the room exactly, so its alignment offset is 0.
        if (findWeight(child, false))
            size.x = room;
        const vec2 position =
            getBounds().position() +
            alongStack({inset.x + alignedOffset(crossAlign, room, size.x), cursor});
        cursor += size.y + spacing;
        size = alongStack(size);
        place(child, {position.x, position.y, size.x, size.y});
    }
    // Takes back the spacing after the last child and adds the far margin. With margin 5, spacing
    // 10 and children of 20 and 30, the cursor ends at 75 and the result is 70. This relies on at
    // least one visible child, which layoutChildren has checked.
    return cursor - spacing + inset.y;
}

}  // namespace AM_Layout
