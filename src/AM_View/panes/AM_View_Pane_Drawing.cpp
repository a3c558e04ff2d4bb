// How a pane is painted: in place, as an overlay, or through a picture that it keeps.
#include "AM_STD/AM_Text.h"
#include "AM_View/control/ControlClipping.h"
#include "AM_View/core/AM_View_Pane.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/geometry/AM_RectHelpers.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/panes/AM_PaneCompositor.h"

namespace {

constexpr float paneBorderWidth = 0.8f;
constexpr float paneHighlightWidth = 2.0f;
constexpr float paneCaptionSize = 12.0f;
constexpr AM_RGBA paneCaptionColour{0.0f, 0.0f, 0.4f, 0.2f};

// What a control and its visible subtree may touch. Those that are raised are painted apart.
AM_Rect paintExtentOf(const AM_ViewControl& control) {
    // Starts from the control's own paint bounds and takes in each child's extent by recursion, so
    // a grandchild that paints outside both its ancestors still counts. A raised child is skipped
    // together with its whole subtree.
    AM_Rect extent = control.getPaintBounds();
    if (clipsChildren(control))
        return extent;
    for (const AM_ViewControl& child : control.subControls()) {
        if (child.isVisible() && child.getLevel() <= 0)
            extent = extent.united(paintExtentOf(child));
    }
    return extent;
}

}  // namespace

void AM_View_Pane::draw(AM_Context& context) {
    if (isCollapsed_)
        return;
    // The limit at zero keeps a negative inset from growing the fill beyond the pane's bounds.
    const AM_Rect rect = getBounds().inset(std::max(options_.inset, 0.0f));
    AM_Graphic* background = getBackground();
    const bool hasFrame = options_.radius > 0.0f;
    // The highlight is tried first, so it wins over the background colour; if it has no colour to
    // use, the test falls through to the background. A square highlighted pane with a background
    // graphic is filled here and the graphic is painted on top.
    if ((isHighlighted_ && !hasFrame && useColour(context, highlightColour)) ||
        (!background && useColour(context, backgroundColour)))
        context.fillRect(rect);

    // The graphic is handed both colours, so a separate border is framed only when there is no
    // graphic.
    if (background)
        background->paint(
            context, rect,
            {.colour = getColour(backgroundColour), .colour2 = getColour(borderColour)});
    else if (useColour(context, borderColour))
        context.frameRect(rect.inset(0.5f), paneBorderWidth);

    // A pane with a radius shows its highlight as an outline, drawn last so that the background
    // can't cover it. The inset of 1 is half the stroke width of 2, which keeps a centred stroke
    // inside the rectangle.
    if (isHighlighted_ && hasFrame && useColour(context, highlightColour))
        drawHighlightFrame(context, rect.inset(1.0f));
}

void AM_View_Pane::drawHighlightFrame(AM_Context& context, const AM_Rect& rect) const {
    AM_Path& outline = context.getPointBuffer();
    // The radius can't exceed half the shorter side: in a rectangle of 40 by 12, a radius of 10
    // becomes 6.
    makeRoundRectPolygon(outline, rect,
                         std::min(options_.radius, std::min(rect.width, rect.height) * 0.5f));
    context.strokePath(outline, paneHighlightWidth, true);
}

void AM_View_Pane::drawForeground(AM_Context& context) {
    AM_ViewControl::drawForeground(context);
    if (!isEditMode())
        return;
    context.setColour(paneCaptionColour);
    context.setFontSize(paneCaptionSize);
    // Layers count from 0 in the code and from 1 in the caption, so layer 0 reads "Layer 1".
    context.drawText(AM_STD::toText("%s - Layer %d", getName(), getCurrentLayer() + 1), getBounds(),
                     AM_TextAlignment::centre, true);
}

void AM_View_Pane::drawRecursive(AM_Context& context, const AM_Rect& clip, AM_DrawPasses passes) {
    // A raised pane is left out of the walk through its parent's children; drawOverlay() calls
    // drawPane() directly to get past this test.
    if (getLevel() <= 0)
        drawPane(context, clip, passes);
}

void AM_View_Pane::drawPane(AM_Context& context, const AM_Rect& clip, AM_DrawPasses passes) {
    if (!isVisible())
        return;
    const AM_BlendMode outerMode = context.getBlendMode();
    context.setBlendMode(options_.blendMode);
    // The order of the tests matters, because preparePicture() may create the compositor: a pane
    // outside the clip or in edit mode never gets that far. When it returns false, the pane and
    // its children are drawn straight into the context.
    if (!isEditMode() && getBounds().meets(clip) && preparePicture())
        compositor_->draw(context, clip, passes);
    else
        AM_ViewControl::drawRecursive(context, clip, passes);
    // Put back so that whatever is drawn next gets the caller's mode.
    context.setBlendMode(outerMode);
}

// ---- As an overlay ----

AM_Rect AM_View_Pane::copyBounds() const {
    return isVisible() ? paintExtentOf(*this) : getBounds();
}

void AM_View_Pane::drawOverlay(AM_Context& context, const AM_Rect& clip) {
    drawPane(context, clip, {});
}

bool AM_View_Pane::coversRect(const AM_Rect& rect) const {
    // The same inset as in draw(), so the answer is about the area that is really filled.
    const AM_Rect painted = getBounds().inset(std::max(options_.inset, 0.0f));
    const bool isBlended = options_.useOffscreen && options_.blendMode > AM_BlendMode::normal;
    if (getLevel() <= 0 || !isVisible() || isCollapsed_ || isBlended || !painted.contains(rect))
        return false;
    // A graphic decides alone, since draw() doesn't fill the background colour beneath it. With
    // neither graphic nor colour the pane covers nothing.
    if (const AM_Graphic* background = getBackground())
        return !background->hasAlpha();
    const AM_Colour* colour = getColour(backgroundColour);
    return colour && !colour->hasTransparency();
}

void AM_View_Pane::setLevel(int level) {
    // The base class has to store the level first, because updateOverlays() compares getLevel()
    // with the level it last registered.
    AM_ViewControl::setLevel(level);
    updateOverlays();
}

void AM_View_Pane::updateOverlays() {
    const bool isRaised = getLevel() > 0 && !isDisposed();
    // Registers on a change of level, and also when a raised pane is missing from the painter's
    // list. With neither, a repeated call leaves the list alone.
    if (overlayLevel_ != getLevel() || (isRaised && viewMan().painter().findOverlay(*this) < 0)) {
        overlayLevel_ = getLevel();
        viewMan().painter().setOverlay(*this, isRaised);
        invalidate();
    }
    const bool suspends = options_.isAboveOverlays && isVisible(false);
    // The exchange stores the new state and yields the old one, so the painter hears only of
    // changes, not of every call.
    if (std::exchange(suspendsOverlays_, suspends) != suspends)
        viewMan().painter().suspendOverlays(suspends);
}

// ---- Off screen ----

bool AM_View_Pane::preparePicture() {
    if (!options_.useOffscreen)
        return false;
    if (!compositor_)
        addOffscreenContext();
    // Asked on each call, also right after creation, so the picture is checked against the current
    // bounds before it is used.
    return compositor_->getPicture().cover(viewMan(), getBounds());
}

void AM_View_Pane::addOffscreenContext() {
    compositor_ = std::make_unique<AM_PaneCompositor>(*this);
    // The context is used without a null test, which relies on cover() having succeeded.
    if (compositor_->getPicture().cover(viewMan(), getBounds()))
        getOffScreenContext()->setName(getName());
}

AM_Context* AM_View_Pane::getOffScreenContext() const {
    return compositor_ ? compositor_->getPicture().getContext() : nullptr;
}

void AM_View_Pane::boundsChanged() {
    if (compositor_)  // a page that is never shown needs no pixels
        preparePicture();
}

void AM_View_Pane::markCacheStale() {
    if (compositor_)
        compositor_->getPicture().markStale();
}

void AM_View_Pane::invalidate() {
    // Marked before the base class asks for a repaint, so that the repaint can't reuse the old
    // pixels.
    markCacheStale();
    AM_ViewControl::invalidate();
}

void AM_View_Pane::childInvalidated(AM_ViewControl& child) {
    if (compositor_)
        compositor_->childChanged(child);
}
