// A node of a tree that a layer list shows: it can be selected, hidden, folded and renamed.
#pragma once

#include "AM_View/drawing/AM_GuiObject.h"

class AM_Graphic;

// The parent owns a node, and all its children are nodes. GUI thread only.
class AM_ViewNode : public AM_Tree {
public:
    AM_ViewNode* getParentNode() const { return static_cast<AM_ViewNode*>(getParent()); }
    AM_Siblings<AM_ViewNode> subNodes() const { return AM_Siblings<AM_ViewNode>(getFirstChild()); }
    // Also true of the node itself.
    bool isInside(const AM_ViewNode& ancestor) const;

    virtual bool isListed() const { return true; }
    virtual AM_Graphic* getIcon() const { return nullptr; }

    bool isSelected() const { return isSelected_; }
    // Selecting a node deselects its ancestors and its descendants.
    void setSelected(bool selected);
    void deselectTree();
    bool isHidden() const { return isHidden_; }
    void setHidden(bool hidden);

    virtual bool isFolder() const { return false; }
    bool isCollapsed() const { return isCollapsed_; }
    void setCollapsed(bool collapsed) { isCollapsed_ = collapsed; }
    virtual bool canRename() const { return false; }
    virtual void rename(std::string_view /*name*/) {}

    // Whoever shows the tree has to paint it again.
    virtual void nodeChanged() {}
    void moved() { nodeChanged(); }

private:
    bool isSelected_ = false;
    bool isHidden_ = false;
    bool isCollapsed_ = false;
};
