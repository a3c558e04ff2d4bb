// The rules of selection among nodes.
#include "AM_View/graphics/AM_ViewNode.h"

bool AM_ViewNode::isInside(const AM_ViewNode& ancestor) const {
    return this == &ancestor || (getParent() && getParentNode()->isInside(ancestor));
}

void AM_ViewNode::setSelected(bool selected) {
    if (selected) {
        for (AM_ViewNode* above = getParentNode(); above; above = above->getParentNode())
            above->isSelected_ = false;
        // Has to run before the flag is set below, as it clears this node's own flag too.
        deselectTree();
    }
    isSelected_ = selected;
    nodeChanged();
}

void AM_ViewNode::deselectTree() {
    // Passing false skips the branch that calls deselectTree(), so the two methods don't call each
    // other endlessly.
    if (isSelected_)
        setSelected(false);
    for (AM_ViewNode& child : subNodes())
        child.deselectTree();
}

void AM_ViewNode::setHidden(bool hidden) {
    isHidden_ = hidden;
    nodeChanged();
}
