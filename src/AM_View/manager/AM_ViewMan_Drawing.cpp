// Collects what is dirty and paints it: the tree of controls, then the overlays.
#include "AM_STD/AM_Trace.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/interface/AM_EditorPreferences.h"
#include "AM_View/manager/AM_ViewMan_State.h"
#include "AM_View/manager/ScopedFlag.h"

#include <utility>

namespace {

// The limit that setOverlay() keeps the list to.
constexpr size_t maximumOverlays = 128;

// Whole pixels and one more all round, so that anti-aliased edges are painted anew.
AM_Rect snapOutwards(const AM_Rect& rect, const AM_Rect& limits, float scale) {
    // The negative inset grows the rectangle. At scale 1.5, an extent of 10 to 20 units is 15 to
    // 30 pixels, grows to 14 to 31 and returns as about 9.33 to 20.67 units, unless the limits cut
    // it.
    const AM_Rect pixels = AM_PixelRect::enclosing(rect.scaled(scale)).toRect().inset(-1.0f);
    return pixels.intersected(AM_PixelRect::enclosing(limits.scaled(scale)).toRect())
        .scaled(1.0f / scale);
}

// In edit mode an overlay may lie anywhere.
bool concernsOverlay(const AM_ViewControl& overlay, const AM_Rect& rect) {
    return overlay.isEditMode() || overlay.copyBounds().meets(rect);
}

// Lets callers lift a clip or an exclusion with a rectangle of no width as well as with none at
// all.
std::optional<AM_Rect> unlessEmpty(std::optional<AM_Rect> rect) {
    return rect && rect->width > 0.0f ? rect : std::nullopt;
}

}  // namespace

// Only collects; draw() paints later. No rectangle means the whole editor. In an editor 800 wide,
// a rectangle at 790 with a width of 50 is cut to 10.
void AM_ViewMan::invalidateRect(std::optional<AM_Rect> rect) {
    if (!rootControl_)
        return;
    const AM_Rect& editor = rootControl_->getBounds();
    AM_Rect dirty = rect.value_or(editor).intersected(editor);
    // Written as a negated test, so that a NaN size is refused as well.
    if (!(dirty.width >= 1.0f && dirty.height >= 1.0f))
        return;
    if (painter_->invalidationClip)
        dirty = dirty.intersected(*painter_->invalidationClip);
    if (!dirty.isEmpty())
        painter_->dirty.add(dirty);
}

// Limits what is invalidated from now on; rectangles collected earlier stay as they are.
void AM_ViewMan::setInvalidationClip(std::optional<AM_Rect> clip) {
    painter_->invalidationClip = unlessEmpty(clip);
}

void AM_ViewMan::setExcludedRect(std::optional<AM_Rect> rect) {
    painter_->excluded = unlessEmpty(rect);
}

// The collection is emptied before painting, so whatever the controls invalidate meanwhile waits
// for the next draw().
void AM_ViewMan::draw() {
    if (!painter_->dirty.isEmpty())
        painter_->paint(*this, painter_->dirty.take());
}

void AM_ViewMan::draw(const AM_Rect& rect) {
    painter_->paint(*this, {&rect, 1});
}

void AM_ViewMan::redrawAll() {
    if (!rootControl_)
        return;
    // The whole editor is painted next, which makes the collected pieces redundant.
    painter_->dirty.take();
    draw(rootControl_->getBounds());
}

// Paints only what is dirty, but brings the whole editor to the window even if nothing was.
void AM_ViewMan::presentAll() {
    draw();
    if (rootControl_)
        getContext()->flushToWindow(rootControl_->getBounds());
}

void AM_ViewMan::Painter::paint(AM_ViewMan& viewMan, std::span<const AM_Rect> rects) {
    AM_Context& context = *viewMan.getContext();
    // Half a skin, no pixels yet, or a control that asks from inside its draw(): later.
    if (isPainting || viewMan.skins_->absolutelyNoDrawing || context.getWidth() == 0) {
        // Postponed, not lost: the rectangles return to the dirty collection for a later draw().
        for (const AM_Rect& rect : rects)
            viewMan.invalidateRect(rect);
        return;
    }
    if (!viewMan.getRootControl())
        return;
    const ScopedFlag painting(isPainting, true);
    const PreferenceDescriptor& smooth = AM_EditorPreferences::textAntialiasing;
    // Read at each paint, so a changed preference shows from the next one on.
    context.setTextAntialiasing(viewMan.getDefaultString(smooth.section, smooth.key, smooth.id,
                                                         smooth.defaultValue,
                                                         smooth.type) == "YES");
    context.beginDraw();
    for (const AM_Rect& rect : rects)
        paintAround(viewMan, context, rect);
    if (!std::exchange(hasPainted, true)) {
        AM_STD::trace("first draw time since ViewMan started %f",
                      viewMan.life_->millisecondsSinceStart() / 1000.0);
    }
}

void AM_ViewMan::Painter::paintAround(AM_ViewMan& viewMan, AM_Context& context,
                                      const AM_Rect& rect) {
    // Snapped before the exclusion is cut out, so the outer edges of the strips lie where a full
    // paint would put them.
    const AM_Rect whole =
        snapOutwards(rect, viewMan.getRootControl()->getBounds(), viewMan.getScale());
    if (!excluded || !excluded->overlaps(whole)) {
        paintArea(viewMan, context, whole);
        return;
    }
    const AM_Rect hole = excluded->intersected(whole);
    // Above and below in full width, then left and right of the hole. For a 100 by 100 area with a
    // 20 by 20 hole in its middle: two strips of 100 by 40 and two of 40 by 20. Strips without
    // area are skipped by paintArea().
    for (const AM_Rect& strip : {
             AM_Rect::fromEdges(whole.x, whole.y, whole.right(), hole.y),
             AM_Rect::fromEdges(whole.x, hole.bottom(), whole.right(), whole.bottom()),
             AM_Rect::fromEdges(whole.x, hole.y, hole.x, hole.bottom()),
             AM_Rect::fromEdges(hole.right(), hole.y, whole.right(), hole.bottom()),
         })
        paintArea(viewMan, context, strip);
}

void AM_ViewMan::Painter::paintArea(AM_ViewMan& viewMan, AM_Context& context, const AM_Rect& area) {
    if (area.isEmpty())
        return;
    // The controls need no painting where one overlay hides them all.
    if (!viewMan.isRectCoveredByOverlay(area)) {
        const AM_ClipScope clip(context, area);
        for (AM_ViewControl& root : viewMan.getRootControl()->withSiblings())
            root.drawRecursive(context, area);
    }
    // By index: an overlay may leave the list while it paints.
    for (size_t index = 0; overlayHolds == 0 && index < overlays.size(); ++index) {
        if (concernsOverlay(*overlays[index], area)) {
            const AM_ClipScope clip(context, area);
            overlays[index]->drawOverlay(context, area);
        }
    }
    context.flushToWindow(area);
}

// Keeps the list sorted by rising level, which is the order of painting, so higher levels end on
// top. Removing the control first prevents duplicates and lets a changed level take effect.
void AM_ViewMan::setOverlay(AM_ViewControl& control, bool on, bool passOn) {
    std::vector<AM_ViewControl*>& overlays = painter_->overlays;
    removeOverlay(control);
    if (on) {
        // The first higher level marks the place, so equals keep their order of arrival: among
        // levels 0, 1, 1, 2 a new 1 goes to index 3.
        const auto place = std::ranges::find_if(overlays, [&](const AM_ViewControl* listed) {
            return listed->getLevel() > control.getLevel();
        });
        // A full list takes no control that would come last.
        if (place == overlays.end() && overlays.size() == maximumOverlays)
            return;
        overlays.insert(place, &control);
        // An insertion into a full list makes 129 entries; the last, of the highest level, drops
        // out.
        overlays.resize(std::min(overlays.size(), maximumOverlays));
    }
    control.wiresChanged(overlays, painter_->raisedOverlays, on, passOn);
}

bool AM_ViewMan::removeOverlay(AM_ViewControl& control) {
    return std::erase(painter_->overlays, &control) > 0;
}

// The index is the place in the painting order, or -1 for a control that isn't listed.
int AM_ViewMan::findOverlay(const AM_ViewControl& control) const {
    const std::span<AM_ViewControl* const> overlays = getOverlays();
    const auto found = std::ranges::find(overlays, &control);
    return found == overlays.end() ? -1 : static_cast<int>(found - overlays.begin());
}

std::span<AM_ViewControl* const> AM_ViewMan::getOverlays() const {
    return painter_->overlays;
}

// Holds are counted: two of them need two releases, and a surplus release leaves the count at 0.
// Only a change between held and not held repaints the editor.
void AM_ViewMan::suspendOverlays(bool hold) {
    int& holds = painter_->overlayHolds;
    const bool wereHeld = holds > 0;
    holds = std::max(holds + (hold ? 1 : -1), 0);
    // Not at once: the pane that asks is in the middle of being shown or hidden.
    if (wereHeld != (holds > 0))
        invalidateRect();
}

// One overlay must cover the rectangle alone; two that do so together don't count. While overlays
// are held they aren't painted and so hide nothing.
bool AM_ViewMan::isRectCoveredByOverlay(const AM_Rect& rect) const {
    return painter_->overlayHolds == 0 &&
           std::ranges::any_of(getOverlays(), [&](const AM_ViewControl* overlay) {
               return concernsOverlay(*overlay, rect) && overlay->coversRect(rect);
           });
}
