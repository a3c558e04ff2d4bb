// The line that the user draws from one control to another in order to connect the two.
#pragma once

#include "AM_View/Controls/common/AM_SuspendedOverlays.h"
#include "AM_View/core/AM_ControlRef.h"
#include "AM_View/core/AM_TimerClient.h"
#include "AM_View/drawing/AM_RGBA.h"

#include <functional>

class AM_Context;

// Lines are drawn twice: wide in the outer colour, then thin in the inner one.
struct AM_BeamStyle {
    AM_RGBA outer;
    AM_RGBA inner;
    AM_RGBA targetFrame;
    float innerShare = 0.5f;  // of the cross hair's width
};

struct AM_Crosshair {
    float innerRadius;
    float tickLength;
    float width;

    // How far from its centre it paints.
    constexpr float reach() const { return innerRadius + tickLength + 1.0f; }
    void draw(AM_Context& context, vec2 centre, const AM_BeamStyle& style) const;
};

// A member of the control at which it starts. That is an overlay from begin() to end(): it answers
// copyBounds() with getBounds(), and calls draw() from drawOverlay(). Where it rests on a tab it
// opens the page, so that it reaches every control.
class AM_Beam : private AM_TimerClient {
public:
    explicit AM_Beam(AM_ViewControl& owner) : owner_(owner) {}
    ~AM_Beam();
    AM_Beam(const AM_Beam&) = delete;

    bool isActive() const { return isActive_; }
    // The press hasn't become a drag.
    bool isClick() const { return isActive_ && !hasMoved_; }
    void begin(vec2 point);
    // The control at the point becomes the target if it is accepted; the owner never is.
    void moveTo(vec2 point, const std::function<bool(AM_ViewControl&)>& accepts);
    // Gives the target, or null.
    AM_ViewControl* end();

    const AM_Rect& getBounds() const { return bounds_; }
    void draw(AM_Context& context, const AM_BeamStyle& style) const;

private:
    void aim(vec2 point, AM_ViewControl* target);
    bool timerCallback() override;

    AM_ViewControl& owner_;
    AM_ControlRef<> target_;
    AM_SuspendedOverlays suspended_;
    vec2 end_;
    vec2 restingPoint_;
    int64_t restStart_ = 0;
    bool hasMoved_ = false;
    bool hasOpenedTab_ = false;
    AM_Rect bounds_;
    bool isActive_ = false;
};
