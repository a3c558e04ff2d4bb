// Collects what is dirty and paints it: the tree of controls, then the overlays.
#pragma once

#include "AM_View/core/AM_ControlRef.h"
#include "AM_View/manager/AM_DirtyRects.h"

#include <optional>
#include <span>

class AM_Context;
class AM_ViewMan;

class AM_ViewPainter {
public:
    explicit AM_ViewPainter(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // Painted on the next tick; without a rectangle, the whole editor.
    void invalidateRect(std::optional<AM_Rect> rect = {});
    // While one is set, nothing outside it becomes dirty.
    void setInvalidationClip(std::optional<AM_Rect> clip);
    // An area that somebody else paints: neither painted nor clicked while it is set.
    void setExcludedRect(std::optional<AM_Rect> rect);
    const std::optional<AM_Rect>& getExcludedRect() const { return excluded_; }
    // Paints at once: what is dirty, one rectangle, everything.
    void draw();
    void draw(const AM_Rect& rect) { paint({&rect, 1}); }
    void redrawAll();
    // For a window that has lost its picture.
    void presentAll();

    // Overlays are painted after the tree, in the order of their levels; at most 128. The control
    // hears wiresChanged() with `passOn`.
    void setOverlay(AM_ViewControl& control, bool on, bool passOn = true);
    bool removeOverlay(AM_ViewControl& control);
    // Its position among the overlays, or -1.
    int findOverlay(const AM_ViewControl& control) const;
    std::span<AM_ViewControl* const> getOverlays() const { return overlays_; }
    // Overlays aren't painted while more calls held than let go.
    void suspendOverlays(bool hold);
    // Forgets the holds of a skin that goes.
    void resumeOverlays() { overlayHolds_ = 0; }
    bool isRectCoveredByOverlay(const AM_Rect& rect) const;

private:
    void paint(std::span<const AM_Rect> rects);
    void paintAround(AM_Context& context, const AM_Rect& rect);
    void paintArea(AM_Context& context, const AM_Rect& area);

    AM_ViewMan& viewMan_;
    AM_DirtyRects dirty_;
    std::optional<AM_Rect> invalidationClip_;
    std::optional<AM_Rect> excluded_;
    std::vector<AM_ViewControl*> overlays_;
    std::vector<AM_ControlRef<>> raisedOverlays_;  // kept for the overlays' own use
    int overlayHolds_ = 0;
    int fontRevision_ = 0;
    bool isPainting_ = false;
    bool hasPainted_ = false;
};
