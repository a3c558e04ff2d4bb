/*
 * Pulls a line from the owner's centre to the mouse and finds the control to connect. begin()
 * joins the clock and the overlays, moveTo() chooses the target and notes when the mouse comes to
 * rest, and end() leaves both again and hands over the target. Meanwhile timerCallback() opens a
 * tab's page under a resting mouse. aim() keeps the end point, the target and the painted bounds
 * in step, so that each move can erase the old line and paint the new one.
 */
#include "AM_View/Controls/modulation/AM_Beam.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/geometry/AM_RectHelpers.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewTree.h"

#include <limits>

namespace {

constexpr float beamWidth = 3.0f;
constexpr float beamCoreWidth = 1.0f;
constexpr AM_Crosshair beamCrosshair{5.0f, 10.0f, beamWidth};
constexpr float restlessDistance = 4.0f;
constexpr int64_t restBeforeTab = 400'000'000;  // nanoseconds

}  // namespace

void AM_Crosshair::draw(AM_Context& context, vec2 centre, const AM_BeamStyle& style) const {
    // Called twice, so that a thinner inner stroke lies on the outer one: 3 and 1.5 pixels wide at
    // a share of 0.5.
    const auto stroke = [&](const AM_RGBA& colour, float lineWidth) {
        context.setColour(colour);
        for (const float degrees : {0.0f, 90.0f, 180.0f, 270.0f})
            context.drawLine(pointOnCircle(centre, innerRadius, degrees),
                             pointOnCircle(centre, innerRadius + tickLength, degrees), lineWidth);
        context.strokeCircle(centre, innerRadius + tickLength * 0.5f, lineWidth);
    };
    stroke(style.outer, width);
    stroke(style.inner, width * style.innerShare);
}

// An owner can be destroyed in the middle of a drag; the clock must not keep a client that is
// gone.
AM_Beam::~AM_Beam() {
    if (isActive_)
        owner_.viewMan().clock().removeTimerClient(*this);
}

void AM_Beam::begin(vec2 point) {
    isActive_ = true;
    // The timer waits for this flag, so restStart_ and hasOpenedTab_ may keep old values until
    // moveTo() renews them.
    hasMoved_ = false;
    restingPoint_ = point;
    owner_.viewMan().clock().addTimerClient(*this);
    // Overlays are sorted by level as they join, and no raised pane may hide the beam.
    const int level = owner_.getLevel();
    owner_.setLevel(std::numeric_limits<int>::max());
    owner_.viewMan().painter().setOverlay(owner_, true);
    owner_.setLevel(level);
    aim(point, nullptr);
}

void AM_Beam::moveTo(vec2 point, const std::function<bool(AM_ViewControl&)>& accepts) {
    if (!isActive_)
        return;
    AM_ViewMan& viewMan = owner_.viewMan();
    // Measured from the resting point and not from the last one, so slow movement adds up: in
    // steps of 1 pixel, the fourth restarts the rest.
    if ((point - restingPoint_).length() >= restlessDistance) {
        hasMoved_ = true;
        hasOpenedTab_ = false;
        restingPoint_ = point;
        restStart_ = viewMan.clock().getTime();
    }
    suspendOverlays(suspended_, true, viewMan);
    viewMan.painter().invalidateRect(bounds_);
    AM_ViewControl* control = viewMan.tree().findControlAt(point);
    aim(point, control && control != &owner_ && accepts(*control) ? control : nullptr);
}

AM_ViewControl* AM_Beam::end() {
    // A second call changes nothing and gives null.
    if (!std::exchange(isActive_, false))
        return nullptr;
    AM_ViewMan& viewMan = owner_.viewMan();
    viewMan.clock().removeTimerClient(*this);
    suspendOverlays(suspended_, false, viewMan);
    viewMan.painter().setOverlay(owner_, false);
    viewMan.painter().invalidateRect(bounds_);
    return std::exchange(target_, {});
}

bool AM_Beam::timerCallback() {
    AM_ViewMan& viewMan = owner_.viewMan();
    if (!hasMoved_ || hasOpenedTab_ || viewMan.clock().getTime() - restStart_ < restBeforeTab)
        return true;
    // Set even if no tab bar is found, so each rest makes one attempt.
    hasOpenedTab_ = true;
    if (auto* tabs = dynamic_cast<iTabBar*>(viewMan.tree().findControlAt(restingPoint_)))
        tabs->openTabAt(restingPoint_);
    return true;
}

void AM_Beam::aim(vec2 point, AM_ViewControl* target) {
    end_ = point;
    target_ = target;
    // Covers all that draw() paints: the line with a margin of 3 pixels, the cross hair's reach of
    // 5 + 10 + 1 = 16 around the end, and the target's frame. Anything outside would stay on the
    // screen when the beam moves on.
    bounds_ = makeRectFromPoints(owner_.getBounds().centre(), end_)
                  .inset(-beamWidth)
                  .united(squareAround(end_, beamCrosshair.reach()));
    if (target)
        bounds_ = bounds_.united(target->getBounds().inset(-beamWidth));
    owner_.viewMan().painter().invalidateRect(bounds_);
}

void AM_Beam::draw(AM_Context& context, const AM_BeamStyle& style) const {
    if (target_) {
        context.setColour(style.targetFrame);
        target_->drawStateFrame(context);
    }
    const vec2 origin = owner_.getBounds().centre();
    context.setColour(style.outer);
    context.drawLine(end_, origin, beamWidth);
    context.setColour(style.inner);
    context.drawLine(end_, origin, beamCoreWidth);
    beamCrosshair.draw(context, end_, style);
}
