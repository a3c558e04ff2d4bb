// A child of an off-screen pane that changes how the children behind it are put together.
#pragma once

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/panes/AM_OffscreenPicture.h"

// Its graphic covers the whole of its parent.
class AM_View_Surface : public AM_ViewControl {
public:
    static const AM_ControlType type;

    enum class Compositing {
        switchBlendMode,  // they are drawn where the pane draws, with the surface's mode
        offscreenBuffer,  // into the surface's own picture, which is laid over with its mode
        liveDrawing,      // onto the window, over the pane's finished picture
    };

    AM_View_Surface(AM_ViewMan& viewMan, const AM_Rect& bounds);

    Compositing getCompositing() const { return compositing_; }
    AM_BlendMode getBlendMode() const { return blendMode_; }
    bool keepsPicture() const { return keepOffscreenCached_; }
    AM_OffscreenPicture& getPicture() { return picture_; }
    // False when the parent gives it no area.
    virtual bool addOffScreenContext();

    AM_Context* getOffScreenContext() const override { return picture_.getContext(); }
    AM_Rect getPaintBounds() const override;
    void boundsChanged() override;
    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;

private:
    AM_BlendMode blendMode_;
    Compositing compositing_;
    bool keepOffscreenCached_;
    AM_OffscreenPicture picture_;
};
