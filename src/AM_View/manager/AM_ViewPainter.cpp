#include "AM_View/manager/AM_ViewPainter.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/drawing/AM_GlyphCache.h"
#include "AM_View/interface/AM_EditorPreferences.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/ScopedFlag.h"

#include <utility>

namespace {

constexpr size_t maximumOverlays = 128;

// Whole pixels and one more all round, so that anti-aliased edges are painted anew.
AM_Rect snapOutwards(const AM_Rect& rect, const AM_Rect& limits, float scale) {
    const AM_Rect pixels = AM_PixelRect::enclosing(rect.scaled(scale)).toRect().inset(-1.0f);
    return pixels.intersected(AM_PixelRect::enclosing(limits.scaled(scale)).toRect())
        .scaled(1.0f / scale);
}

// In edit mode an overlay may lie anywhere.
bool concernsOverlay(const AM_ViewControl& overlay, const AM_Rect& rect) {
    return overlay.isEditMode() || overlay.copyBounds().meets(rect);
}

std::optional<AM_Rect> unlessEmpty(std::optional<AM_Rect> rect) {
    return rect && rect->width > 0.0f ? rect : std::nullopt;
}

}  // namespace

void AM_ViewPainter::invalidateRect(std::optional<AM_Rect> rect) {
    const AM_ViewControl* root = viewMan_.tree().getRootControl();
    if (!root)
        return;
    const AM_Rect& editor = root->getBounds();
    AM_Rect dirty = rect.value_or(editor).intersected(editor);
    if (!(dirty.width >= 1.0f && dirty.height >= 1.0f))
        return;
    if (invalidationClip_)
        dirty = dirty.intersected(*invalidationClip_);
    if (!dirty.isEmpty())
        dirty_.add(dirty);
}

void AM_ViewPainter::setInvalidationClip(std::optional<AM_Rect> clip) {
    invalidationClip_ = unlessEmpty(clip);
}

void AM_ViewPainter::setExcludedRect(std::optional<AM_Rect> rect) {
    excluded_ = unlessEmpty(rect);
}

void AM_ViewPainter::draw() {
    const int fontRevision = AM_GlyphCache::getFontRevision();
    if (std::exchange(fontRevision_, fontRevision) != fontRevision)
        invalidateRect();
    if (!dirty_.isEmpty())
        paint(dirty_.take());
}

void AM_ViewPainter::redrawAll() {
    const AM_ViewControl* root = viewMan_.tree().getRootControl();
    if (!root)
        return;
    dirty_.take();
    draw(root->getBounds());
}

void AM_ViewPainter::presentAll() {
    draw();
    if (const AM_ViewControl* root = viewMan_.tree().getRootControl())
        viewMan_.getContext()->flushToWindow(root->getBounds());
}

void AM_ViewPainter::paint(std::span<const AM_Rect> rects) {
    AM_Context& context = *viewMan_.getContext();
    // Half a skin, no pixels yet, or a control that asks from inside its draw(): later.
    if (isPainting_ || viewMan_.skins().isReplacingSkin() || context.getWidth() == 0) {
        for (const AM_Rect& rect : rects)
            invalidateRect(rect);
        return;
    }
    if (!viewMan_.tree().getRootControl())
        return;
    const ScopedFlag painting(isPainting_, true);
    const PreferenceDescriptor& smooth = AM_EditorPreferences::textAntialiasing;
    context.setTextAntialiasing(
        viewMan_.preferences().getDefaultString(smooth.section, smooth.key, smooth.id,
                                                smooth.defaultValue, smooth.type) == "YES");
    context.beginDraw();
    for (const AM_Rect& rect : rects)
        paintAround(context, rect);
    if (!std::exchange(hasPainted_, true)) {
        AM_STD::trace("first draw time since ViewMan started %f",
                      viewMan_.getMillisecondsSinceStart() / 1000.0);
    }
}

void AM_ViewPainter::paintAround(AM_Context& context, const AM_Rect& rect) {
    const AM_Rect whole =
        snapOutwards(rect, viewMan_.tree().getRootControl()->getBounds(), viewMan_.getScale());
    if (!excluded_ || !excluded_->overlaps(whole)) {
        paintArea(context, whole);
        return;
    }
    const AM_Rect hole = excluded_->intersected(whole);
    for (const AM_Rect& strip : {
             AM_Rect::fromEdges(whole.x, whole.y, whole.right(), hole.y),
             AM_Rect::fromEdges(whole.x, hole.bottom(), whole.right(), whole.bottom()),
             AM_Rect::fromEdges(whole.x, hole.y, hole.x, hole.bottom()),
             AM_Rect::fromEdges(hole.right(), hole.y, whole.right(), hole.bottom()),
         })
        paintArea(context, strip);
}

void AM_ViewPainter::paintArea(AM_Context& context, const AM_Rect& area) {
    if (area.isEmpty())
        return;
    if (!isRectCoveredByOverlay(area)) {
        const AM_ClipScope clip(context, area);
        for (AM_ViewControl& root : viewMan_.tree().getRootControl()->withSiblings())
            root.drawRecursive(context, area);
    }
    // By index: an overlay may leave the list while it paints.
    for (size_t index = 0; overlayHolds_ == 0 && index < overlays_.size(); ++index) {
        if (concernsOverlay(*overlays_[index], area)) {
            const AM_ClipScope clip(context, area);
            overlays_[index]->drawOverlay(context, area);
        }
    }
    context.flushToWindow(area);
}

void AM_ViewPainter::setOverlay(AM_ViewControl& control, bool on, bool passOn) {
    removeOverlay(control);
    if (on) {
        const auto place = std::ranges::find_if(overlays_, [&](const AM_ViewControl* listed) {
            return listed->getLevel() > control.getLevel();
        });
        if (place == overlays_.end() && overlays_.size() == maximumOverlays)
            return;
        overlays_.insert(place, &control);
        overlays_.resize(std::min(overlays_.size(), maximumOverlays));
    }
    control.wiresChanged(overlays_, raisedOverlays_, on, passOn);
}

bool AM_ViewPainter::removeOverlay(AM_ViewControl& control) {
    return std::erase(overlays_, &control) > 0;
}

int AM_ViewPainter::findOverlay(const AM_ViewControl& control) const {
    const auto found = std::ranges::find(overlays_, &control);
    return found == overlays_.end() ? -1 : static_cast<int>(found - overlays_.begin());
}

void AM_ViewPainter::suspendOverlays(bool hold) {
    const bool wereHeld = overlayHolds_ > 0;
    overlayHolds_ = std::max(overlayHolds_ + (hold ? 1 : -1), 0);
    // Not at once: the pane that asks is in the middle of being shown or hidden.
    if (wereHeld != (overlayHolds_ > 0))
        invalidateRect();
}

bool AM_ViewPainter::isRectCoveredByOverlay(const AM_Rect& rect) const {
    return overlayHolds_ == 0 && std::ranges::any_of(overlays_, [&](const AM_ViewControl* overlay) {
               return concernsOverlay(*overlay, rect) && overlay->coversRect(rect);
           });
}
