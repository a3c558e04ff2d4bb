// Draws a pane through its off-screen picture, and through the surfaces among its children.
#pragma once

#include "AM_View/core/AM_View_Pane.h"
#include "AM_View/panes/AM_OffscreenPicture.h"

// The picture holds the children up to the last filter or lit primitive, or up to a surface of live
// drawing; without these, all of them. The rest is drawn onto the target every time.
class AM_PaneCompositor {
public:
    explicit AM_PaneCompositor(AM_View_Pane& pane) : pane_(pane) {}

    AM_OffscreenPicture& getPicture() { return picture_; }
    // The picture must cover the pane.
    void draw(AM_Context& target, const AM_Rect& clip, AM_DrawPasses passes);
    // Makes the picture stale where the child is part of it.
    void childChanged(const AM_ViewControl& child);

private:
    class Walk;

    AM_View_Pane& pane_;
    AM_OffscreenPicture picture_;
    std::vector<const AM_ViewControl*> liveChildren_;  // of the last walk; only ever compared
    bool hasEffects_ = false;
};
