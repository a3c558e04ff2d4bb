// Where a control lies, whether it is shown, and whether it is hit.
#include "AM_STD/AM_Text.h"
#include "AM_View/control/ControlClipping.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/geometry/AM_RectHelpers.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewTree.h"

namespace {

constexpr float smallestControlSide = 6.0f;

// Of two overlapping siblings, the one with the greater height lies on top. A control of level 0
// is drawn with its parent.
std::pair<int, int> stackingHeight(const AM_ViewControl& child) {
    // The parent is used without a check, so this may be called only for a control that has one.
    const AM_ViewControl& drawn = child.getLevel() != 0 ? child : *child.getParentControl();
    if (drawn.getLevel() == 0)
        return {0, 0};
    // Pairs compare by level first and use the overlay index only to break a tie: {2, 0} lies
    // above {1, 5}.
    return {drawn.getLevel(), child.viewMan().painter().findOverlay(drawn)};
}

}  // namespace

std::string formatBoundsText(const AM_Rect& bounds) {
    // Fractions are rounded for display: a control at 10/20.4 of size 100 by 50 reads "x/y 10/20
    // w/h 100x50".
    return AM_STD::toText("x/y %.0f/%.0f w/h %.0fx%.0f", bounds.x, bounds.y, bounds.width,
                          bounds.height);
}

// Bounds are kept in the coordinates of the view, not of the parent, so the parent's position is
// subtracted. Without a parent both are the same.
vec2 AM_ViewControl::getRelativePosition() const {
    const AM_ViewControl* parent = getParentControl();
    return bounds_.position() - (parent ? parent->bounds_.position() : vec2{});
}

// In edit mode children that stick out of the bounds count too, at any depth.
AM_Rect AM_ViewControl::getExtent() const {
    AM_Rect extent = bounds_;
    if (isEditMode()) {
        for (const AM_ViewControl& child : subControls())
            extent = extent.united(child.getExtent());
    }
    return extent;
}

AM_Rect AM_ViewControl::getVisibleBounds() const {
    if (isEditMode())
        return getExtent();
    const AM_ViewControl* parent = getParentControl();
    // What is raised is painted after the tree, where nothing clips it.
    const bool isClipped = parent && clipsChildren(*parent) && level_ <= 0;
    return isClipped ? getPaintBounds().intersected(parent->bounds_) : getPaintBounds();
}

// ---- Moving and resizing ----

void AM_ViewControl::moveBy(vec2 distance) {
    // Kept from before the shift, because the old place has to be redrawn as well as the new one.
    const AM_Rect before = getPaintBounds();
    bounds_ = bounds_.translated(distance);
    // Children hold absolute bounds and would stay behind if they weren't shifted too.
    for (AM_ViewControl& child : subControls())
        child.moveBy(distance);
    boundsChanged();
    // Skips just the redraw. A hidden control has still been moved and told of it.
    if (!isVisible() || distance == vec2{})
        return;
    if (!before.isEmpty())
        viewMan_.painter().invalidateRect(before);
    invalidate();
}

// Shifts the subtree like moveBy() but asks for no redraw, which is left to the caller.
void AM_ViewControl::offsetBy(vec2 distance) {
    bounds_ = bounds_.translated(distance);
    for (AM_ViewControl& child : subControls())
        child.offsetBy(distance);
    boundsChanged();
}

// Positive growth pushes an edge outwards: a left growth of 8 turns x 100 and width 50 into x 92
// and width 58. Neither side gets shorter than 6. Children keep their bounds.
void AM_ViewControl::growBy(const AM_Growth& growth) {
    invalidate();
    bounds_ = {bounds_.x - growth.left, bounds_.y - growth.top,
               std::max(bounds_.width + growth.left + growth.right, smallestControlSide),
               std::max(bounds_.height + growth.top + growth.bottom, smallestControlSide)};
    invalidate();
    // Clones are told the growth and not the new size, so those of a different size can change by
    // the same amount.
    if (viewMan_.editing().isGeometryBroadcast())
        tellClones(AM_Message_MasterResized{growth});
    boundsChanged();
}

void AM_ViewControl::scaleBy(vec2 factors) {
    invalidate();
    setSize({bounds_.width * factors.x, bounds_.height * factors.y});
    for (AM_ViewControl& child : subControls()) {
        child.scaleBy(factors);
        // After the child's own scaling its distance from this control is scaled as well: with
        // factor 2 and a place of 15 it moves by 15 and ends at 30. moveBy() takes the
        // grandchildren along.
        const vec2 place = child.getRelativePosition();
        child.moveBy({(factors.x - 1.0f) * place.x, (factors.y - 1.0f) * place.y});
    }
    boundsChanged();
    invalidate();
}

// Works on a copy of the bounds and takes over just its position, so the control keeps its size.
void AM_ViewControl::alignTo(const AM_Rect& reference, int code) {
    AM_Rect aligned = bounds_;
    alignRectTo(aligned, reference, code);
    moveTo(aligned.position());
}

// ---- Visibility ----

bool AM_ViewControl::isVisible(bool checkForced) const {
    return isVisible_ && !(checkForced && hasState(ControlState::forcedHidden));
}

void AM_ViewControl::storeVisible(bool visible) {
    // A selected control goes through this even if its visibility stays the same, because it has
    // to lose its selection.
    if (visible != isVisible_ || isSelected()) {
        invalidate();  // of the two calls only that counts which finds the control visible
        isVisible_ = visible;
        setStateBits(ControlState::selected, false);
        invalidate();
    }
}

void AM_ViewControl::setVisibleForLayer(bool visible, uint32_t layers, Asked) {
    // Without a common layer bit the call ends here, and the children aren't touched either.
    if ((layerMask_ & layers) == 0)
        return;
    storeVisible(visible);
    // One call on the first child is enough, since it goes on to the siblings.
    if (AM_ViewControl* child = getFirstControl())
        child->setVisibleWithSiblings(visible);
}

void AM_ViewControl::setVisibleWithSiblings(bool visible, uint32_t layers) {
    for (AM_ViewControl& control : withSiblings())
        control.setVisibleForLayer(visible, layers, Asked::withSiblings);
}

// Asks the parent to reveal this control and then reports what came of it, so the result may still
// be false.
bool AM_ViewControl::ensureVisible() {
    if (!isVisible() && getParent())
        getParent()->receiveMessage(this, AM_Message_RevealControl{});
    return isVisible();
}

void AM_ViewControl::requestReveal() {
    if (AM_ViewControl* parent = getParentControl())
        parent->revealChild(*this);
}

// Which child asked doesn't matter here: the request climbs from parent to parent and ends at a
// control that has none.
void AM_ViewControl::revealChild(AM_ViewControl&) {
    requestReveal();
}

void AM_ViewControl::setEnabled(bool enabled) {
    isEnabled_ = enabled;
    invalidate();
}

// ---- Hit tests ----

AM_ViewControl* AM_ViewControl::getControlInPoint(vec2 point) {
    const bool isHit = bounds_.contains(point);
    // In edit mode the search goes on below a control that the point misses, because its children
    // may stick out.
    if (!isVisible() || !(isHit || isEditMode()))
        return nullptr;

    AM_ViewControl* best = isHit ? this : nullptr;
    std::optional<std::pair<int, int>> bestHeight;
    for (AM_ViewControl& child : subControls()) {
        AM_ViewControl* hit = child.getControlInPoint(point);
        // An empty optional compares lower than any value, so the first child hit is accepted.
        // With >= the later of two equally high siblings wins. The height is that of the direct
        // child, even if the hit lies deeper.
        if (hit && stackingHeight(child) >= bestHeight) {
            best = hit;
            bestHeight = stackingHeight(child);
        }
    }
    return best;
}

// Returns the first match in tree order, children before their parent, and ignores how siblings
// are stacked.
AM_ViewControl* AM_ViewControl::getControlInRect(const AM_Rect& rect) {
    if (!isVisible() || !getExtent().meets(rect))
        return nullptr;
    for (AM_ViewControl& child : subControls()) {
        if (AM_ViewControl* hit = child.getControlInRect(rect))
            return hit;
    }
    return this;
}

// Walks backwards through the siblings and doesn't look into their children.
AM_ViewControl* AM_ViewControl::findPreviousSiblingAt(vec2 point) const {
    AM_ViewControl* sibling = getPreviousControl();
    while (sibling && !(sibling->isVisible() && sibling->bounds_.contains(point)))
        sibling = sibling->getPreviousControl();
    return sibling;
}

void AM_ViewControl::collectUnobscuredControls(std::vector<AM_ViewControl*>& list,
                                               int maximumLevel) {
    AM_ViewControl* root = viewMan_.tree().getRootControl();
    // A hidden control, or one above the level limit, ends the walk for its whole subtree.
    if (!root || !isVisible() || level_ > maximumLevel)
        return;
    // The centre alone decides. A control whose child covers its centre isn't listed, but that
    // child can be.
    if (root->getControlInPoint(bounds_.centre()) == this)
        list.push_back(this);
    for (AM_ViewControl& child : subControls())
        child.collectUnobscuredControls(list, maximumLevel);
}
