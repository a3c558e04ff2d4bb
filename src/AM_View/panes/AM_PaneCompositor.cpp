/*
 * Draws a pane's children in one pass, each into the pane's picture, into a surface's buffer or
 * straight onto the target. A Walk holds that destination and moves it on at surfaces and after
 * the last effect. With children A, filter B and C, and no surfaces, A and B go into the picture,
 * which is laid onto the target before C is drawn there; while the picture stays current, later
 * passes skip A and B. Children drawn straight onto the target are remembered, so that a change in
 * them leaves the picture current.
 */
#include "AM_View/panes/AM_PaneCompositor.h"

#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/panes/AM_View_Surface.h"

namespace {

// Visibility isn't asked, so a hidden effect still marks the place where the picture may end.
const AM_ViewControl* findLastEffect(const AM_View_Pane& pane) {
    const AM_ViewControl* last = nullptr;
    for (const AM_ViewControl& child : pane.subControls()) {
        if (child.hasTypeFlag(ControlFlag::filter | ControlFlag::primitive))
            last = &child;
    }
    return last;
}

// Also one in a pane that fills the picture.
bool hasEffect(const AM_ViewControl& parent, vec2 size) {
    for (const AM_ViewControl& child : parent.subControls()) {
        if (child.hasTypeFlag(ControlFlag::filter | ControlFlag::primitive) ||
            (child.getBounds().size() == size && hasEffect(child, size)))
            return true;
    }
    return false;
}

// Clears what an earlier pass left behind. Lights are passed on from the outer context, its
// primitives are not.
void handLightsOn(const AM_Context& from, AM_Context& to) {
    to.clearLights();
    to.clearPrimitives();
    for (iView_SceneObject* light : from.getLights())
        to.addLight(*light);
}

// Runs before the first child is drawn, so that lights and primitives are known from the start,
// wherever they stand among the children.
void addSceneObjects(AM_View_Pane& pane, AM_Context& picture) {
    for (AM_ViewControl& child : pane.subControls()) {
        auto* object = dynamic_cast<iView_SceneObject*>(&child);
        if (!object || !child.isVisible())
            continue;
        if (child.getTypeName() == "ViewLight")
            picture.addLight(*object);
        else
            picture.addPrimitive(*object);
    }
}

}  // namespace

// One pass over the children.
class AM_PaneCompositor::Walk {
public:
    Walk(AM_PaneCompositor& owner, AM_Context& target)
        : pane_(owner.pane_), picture_(owner.picture_), target_(target) {
        const AM_View_Pane::Options& options = pane_.options();
        // finishPicture() lays the picture down with the mode that the target has at this point.
        paneMode_ = target.getBlendMode();
        if (!options.filtersOnBackground)
            pane_.draw(target);
        isRenewed_ = !picture_.isCurrent() || !options.keepOffscreenCached;
        // own_ and destination_ stay null, so the children are skipped until finishPicture() lays
        // down the kept picture.
        if (!isRenewed_)
            return;
        destination_ = own_ = &picture_.begin(target, options.keepOffscreenCached);
        handLightsOn(target, *own_);
        addSceneObjects(pane_, *own_);
        if (options.filtersOnBackground)
            pane_.draw(*own_);
    }

    // Null while the children are part of a picture that is kept.
    AM_Context* getDestination() const { return destination_; }

    void enter(AM_View_Surface& surface) {
        // The previous surface's buffer goes down first, because it must lie beneath whatever
        // follows.
        finishSurface();
        using enum AM_View_Surface::Compositing;
        // Live drawing belongs on the target, so the picture has to end before this surface's
        // children come.
        if (surface.getCompositing() == liveDrawing)
            finishPicture();
        destination_ = own_;
        if (own_ && surface.getCompositing() == offscreenBuffer && surface.addOffScreenContext())
            openBuffer(surface);
        else if (own_)
            own_->setBlendMode(surface.getBlendMode());
    }

    void leaveLastEffect() {
        // With a buffer open, the effect lies in that buffer, which must still be laid into the
        // picture. The picture then ends later, at a surface of live drawing or in finish().
        if (!buffer_)
            finishPicture();
    }

    void finish() {
        finishSurface();
        finishPicture();
    }

private:
    void openBuffer(AM_View_Surface& surface) {
        AM_OffscreenPicture& buffer = surface.getPicture();
        // While the pane's picture is being renewed, a kept buffer is drawn anew as well.
        // Otherwise a current one gives a null destination, and the surface's children are
        // skipped.
        const bool isKept = buffer.isCurrent() && surface.keepsPicture() && !isRenewed_;
        destination_ = isKept ? nullptr : &buffer.begin(target_, surface.keepsPicture());
        buffer_ = &surface;
        if (destination_) {
            handLightsOn(target_, *destination_);
            addSceneObjects(pane_, *destination_);
        }
    }

    void finishSurface() {
        // own_ can't be null here, since enter() opens a buffer only when there is one.
        if (AM_View_Surface* surface = std::exchange(buffer_, nullptr))
            surface->getPicture().drawInto(*own_, surface->getBlendMode());
    }

    void finishPicture() {
        // Also true while own_ is null, which is how a picture that is still current reaches the
        // target. Once own_ is the target, further calls draw nothing.
        if (own_ != &target_)
            picture_.drawInto(target_, paneMode_);
        destination_ = own_ = &target_;
    }

    AM_View_Pane& pane_;
    AM_OffscreenPicture& picture_;
    AM_Context& target_;
    AM_BlendMode paneMode_;
    bool isRenewed_;
    AM_Context* own_ = nullptr;  // the picture while it is renewed; the target once it is finished
    AM_Context* destination_ = nullptr;
    AM_View_Surface* buffer_ = nullptr;  // whose picture is still to be laid over
};

void AM_PaneCompositor::draw(AM_Context& target, const AM_Rect& clip, AM_DrawPasses passes) {
    const AM_ViewControl* lastEffect = findLastEffect(pane_);
    hasEffects_ = hasEffect(pane_, pane_.getBounds().size());
    liveChildren_.clear();

    // Stands before the Walk, whose constructor may already draw the pane onto the target.
    const AM_ClipScope inside(target, pane_.getBounds());
    Walk walk(*this, target);
    for (AM_ViewControl& child : pane_.subControls()) {
        if (child.hasTypeFlag(ControlFlag::surface) && child.isVisible())
            walk.enter(static_cast<AM_View_Surface&>(child));
        AM_Context* destination = walk.getDestination();
        if (destination == &target)
            liveChildren_.push_back(&child);
        // A picture or buffer gets the pane's full bounds: a part left out because of the clip
        // would be missing when it is used again.
        if (destination)
            child.drawRecursive(*destination, destination == &target ? clip : pane_.getBounds(),
                                passes);
        if (&child == lastEffect)
            walk.leaveLastEffect();
    }
    walk.finish();
    if (passes.overlays)
        pane_.drawAfterChildren(target);
}

void AM_PaneCompositor::childChanged(const AM_ViewControl& child) {
    if (std::ranges::count(liveChildren_, &child) > 0)
        return;
    // A blur or a shadow reaches beyond the child. A picture that isn't kept is never current.
    if (hasEffects_ && (picture_.isCurrent() || !pane_.options().keepOffscreenCached))
        pane_.invalidate();
    // Comes last, because the test above asks whether the picture was still current.
    picture_.markStale();
}
