// The editor's tree of controls: its two roots, what lies at a point, and the search by name.
#pragma once

#include "AM_View/core/AM_ControlRef.h"
#include "Platform/AM_Geometry.h"

#include <string>
#include <string_view>

class AM_RootView;
class AM_ViewControl;
class AM_ViewMan;

class AM_ViewTree {
public:
    explicit AM_ViewTree(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // The top of every hit test and of every painting; its bounds are the editor's.
    AM_ViewControl* getRootControl() const { return rootControl_; }
    // The control "root", below which the skin stands.
    AM_RootView* getRootView() const { return rootView_; }
    // The topmost visible control at a point in editor units.
    AM_ViewControl* findControlAt(vec2 point) const;
    // The first control of that name, depth first.
    AM_ViewControl* findControl(std::string_view name) const;
    template <typename Control>
    Control* findControl(std::string_view name) const {
        return dynamic_cast<Control*>(findControl(name));
    }

    // Called by the parent that has taken the control. Without a parent the tree owns it, as the
    // root control or behind it.
    void registerControl(AM_ViewControl& control, AM_ViewControl* parent);
    // Called by a control's destructor: nothing in the manager points at it afterwards.
    void forgetControl(AM_ViewControl& control);
    // Deletes the skin's controls and leaves an empty root view.
    void resetViewTree();
    void deleteControls();

    // Tells the panes to leave the layer of the old name and to show that of the new one.
    void setActiveLayerName(std::string_view name);
    // A hidden pane over the whole skin, for whoever shows a message inside the editor.
    AM_ViewControl* getModalBlockerPane();

private:
    AM_ViewMan& viewMan_;
    AM_ViewControl* rootControl_ = nullptr;  // owned, as a node of the object tree
    AM_ControlRef<AM_RootView> rootView_;
    std::string activeLayerName_;
};
