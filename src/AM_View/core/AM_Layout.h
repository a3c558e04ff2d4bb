// The base of the containers that arrange their children, and what a child may wish of them.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

namespace AM_Layout {

enum class ResizePolicy { fixed, flexible };

// A second base of the controls that a layout may stretch; any other child is fixed. A weight is
// the child's share of the free length.
class ResizeSetable {
public:
    virtual ~ResizeSetable() = default;

    ResizePolicy getResizePolicyH() const { return policyH_; }
    ResizePolicy getResizePolicyV() const { return policyV_; }
    float getWeightH() const { return weightH_; }
    float getWeightV() const { return weightV_; }
    void setResizePolicyH(ResizePolicy policy) { policyH_ = policy; }
    void setResizePolicyV(ResizePolicy policy) { policyV_ = policy; }
    void setWeightH(float weight) { weightH_ = weight; }
    void setWeightV(float weight) { weightV_ = weight; }

protected:
    // The policies with which the class starts.
    explicit ResizeSetable(ResizePolicy horizontal = ResizePolicy::fixed,
                           ResizePolicy vertical = ResizePolicy::fixed)
        : defaultH_(horizontal), defaultV_(vertical) {}

    // For the end of getPropertyDescriptions.
    AM_Properties addResizeProperties(AM_Properties properties);

private:
    static constexpr float defaultWeight = 100.0f;

    const ResizePolicy defaultH_;
    const ResizePolicy defaultV_;
    ResizePolicy policyH_ = defaultH_;
    ResizePolicy policyV_ = defaultV_;
    float weightH_ = defaultWeight;
    float weightV_ = defaultWeight;
};

class ILayouter {
public:
    // Sizes and places everything inside, the innermost layouts first.
    virtual void layoutTree(AM_Context& context, const AM_Rect& clip) = 0;
    // Only places.
    virtual void layout() = 0;

protected:
    ~ILayouter() = default;
};

// Lays its children out before it is drawn: when it was marked, and always while it is edited.
class Base : public AM_ViewControl, public ILayouter {
public:
    Base(AM_ViewMan& viewMan, const AM_Rect& bounds, const AM_ControlType& type);

    // Marks this layout and those nested in it.
    void invalidateLayout();
    bool needsLayout() const { return needsLayout_; }
    void layoutTree(AM_Context& context, const AM_Rect& clip) override;

    // A layout that is switched off is never visible.
    void setLayoutShown(bool shown) { isLayoutShown_ = shown; }
    // Whether it takes the length of its content.
    void setFitsContent(bool fits) { fitsContent_ = fits; }
    bool fitsContent() const { return fitsContent_; }

    int countVisibleChildren() const;
    std::vector<AM_ViewControl*> collectChildren() const;

    void add(AM_Tree* child) override;
    bool isVisible(bool checkForced = true) const override;
    void drawRecursive(AM_Context& context, const AM_Rect& clip,
                       AM_DrawPasses passes = {}) override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;
    void pushEditUndo(std::string_view name, EditKind kind) override;

protected:
    virtual void layoutChildren(AM_Context& context, const AM_Rect& clip) = 0;

private:
    bool isLayoutShown_ = true;
    bool needsLayout_ = true;
    bool fitsContent_ = false;
};

}  // namespace AM_Layout

// Marks the layout that is the control's first child, if it is one, and redraws the control.
void relayoutContent(AM_ViewControl& control);
