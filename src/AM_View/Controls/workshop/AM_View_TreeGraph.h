// The outline of the skin: the children of one control, to be hidden, selected and reordered.
#pragma once

#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_ViewControl.h"

// The square at a row's end leads down to its children, and the band at the top back up.
class AM_View_TreeGraph : public AM_ViewControl, public iControlOutline {
public:
    static const AM_ControlType type;
    enum ColourSlot { backgroundColour, borderColour, textColour, rowColour, selectedRowColour };

    AM_View_TreeGraph(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void showChildrenOf(AM_ViewControl& parent) override;
    // Of the row at that height in the editor; null where there is none.
    AM_ViewControl* getItemAt(float y) const;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void timer() override;
    void draw(AM_Context& context) override;

private:
    // What a drag does to the rows that it passes.
    enum class Sweep { none, hide, show, select, deselect, move };

    AM_ViewControl* getListedParent() const;
    AM_ViewControl* getItem(int row) const;
    int countRows() const;
    // In rows from the top of the list.
    float rowAt(float y) const;
    void scrollBy(int rows);
    void sweepOver(AM_ViewControl& item);
    void dropAt(float y);
    std::size_t hashRows() const;

    void drawRow(AM_Context& context, AM_ViewControl& item, const AM_Rect& row) const;
    void drawIcon(AM_Context& context, AM_Graphic* icon, AM_Rect& rest) const;
    void drawMiniature(AM_Context& context, const AM_ViewControl& item, AM_Rect& rest) const;
    void drawNames(AM_Context& context, const AM_ViewControl& item, const AM_Rect& rect) const;
    void drawMoveMarks(AM_Context& context) const;

    AM_ControlRef<> parent_;
    int firstRow_ = 0;
    Sweep sweep_ = Sweep::none;
    AM_ControlRef<> moved_;
    std::optional<float> moveY_;
    std::size_t shownHash_ = 0;
};
