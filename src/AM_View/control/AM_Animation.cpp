/*
 * Moves and resizes controls over time. A step is a function that puts a control into its state at
 * a progress from 0 to 1, and the manager calls it for each running item. start() applies the
 * first state at once, update() applies the eased ones as time goes by, and an item that is over
 * waits in a second list until the next update() calls its finish function. The slide functions at
 * the end use this to bring a control in from the right of its parent, or to take it out again.
 */
#include "AM_View/core/AM_Animation.h"

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewMan.h"

namespace AM::Animation {

namespace {

// The member pointer picks the side to change, so width and height share this code. The other side
// keeps the size it has at that moment.
Step sizeStep(float vec2::*axis, float from, float to) {
    return [=](AM_ViewControl& control, float progress) {
        AM_ViewControl* parent = control.getParentControl();
        if (!parent)
            return;
        vec2 size = control.getBounds().size();
        size.*axis = std::lerp(from, to, progress);
        // Invalidated before and after the change, so that both the old and the new area are drawn
        // again.
        control.invalidate();
        control.setSize(size);
        control.invalidate();
        parent->receiveMessage(&control, AM_Message_SizeChanged{});
    };
}

}  // namespace

// Fast at first, then slowing down: half the time gives 1 - 0.5 * 0.5 * 0.5 = 0.875 of the way.
float easeOutCubic(float progress) {
    const float rest = 1.0f - progress;
    return 1.0f - rest * rest * rest;
}

Item makeAnimation(AM_ViewControl& control, Step step, Easing easing, Finish finish) {
    return {&control, std::move(step), std::move(easing), std::move(finish)};
}

Step widthStep(float from, float to) {
    return sizeStep(&vec2::x, from, to);
}

Step heightStep(float from, float to) {
    return sizeStep(&vec2::y, from, to);
}

Step relativePositionStep(vec2 from, vec2 to) {
    return [=](AM_ViewControl& control, float progress) {
        // The parent's position is read at every step, so the control keeps its place relative to
        // a parent that moves meanwhile. positionStep() has fixed ends instead.
        if (const AM_ViewControl* parent = control.getParentControl())
            control.moveTo(parent->getBounds().position() + from.towards(to, progress));
    };
}

Step positionStep(vec2 from, vec2 to) {
    return [=](AM_ViewControl& control, float progress) {
        control.moveTo(from.towards(to, progress));
    };
}

void Manager::start(Item item) {
    if (!item.control)
        return;
    item.startTime = item.control->viewMan().clock().getTime();
    // Puts the control at its starting point now, before the first update() comes.
    item.step(*item.control, 0.0f);
    running_.push_back(std::make_shared<Item>(std::move(item)));
}

void Manager::update(int64_t now) {
    constexpr int64_t nanosecondsPerMillisecond = 1'000'000;
    // The list is emptied before the callbacks run, so they may start or finish other animations
    // without disturbing this loop.
    for (const std::shared_ptr<Item>& item : std::exchange(finished_, {})) {
        if (item->control && item->finish)
            item->finish(*item->control, *this);
    }
    // Loops over a copy, because a step may start animations and the loop itself erases from
    // running_.
    for (const std::shared_ptr<Item>& item : std::vector(running_)) {
        const auto elapsed =
            static_cast<float>((now - item->startTime) / nanosecondsPerMillisecond);
        const bool isOver = elapsed >= item->duration;
        // Both are in milliseconds. After 50 of 200 the progress is 0.25, which easeOutCubic()
        // turns into about 0.58. A start time later than now counts as 0.
        const float progress = isOver ? 1.0f : std::max(elapsed / item->duration, 0.0f);
        if (item->control)
            item->step(*item->control, item->easing(progress));
        // An item whose control has gone is taken out as well; its finish function is then
        // skipped.
        if (isOver || !item->control) {
            std::erase(running_, item);
            finished_.push_back(item);
        }
    }
}

// Jumps to the end state without easing. The finish functions still wait for the next update().
void Manager::finishAll() {
    for (const std::shared_ptr<Item>& item : std::exchange(running_, {})) {
        finished_.push_back(item);
        if (item->control)
            item->step(*item->control, 1.0f);
    }
}

}  // namespace AM::Animation

namespace {

// Between the parent's corner and one width to the right of it.
void startSlide(AM_ViewControl& control, bool slidesIn, AM::Animation::Finish finish) {
    using namespace AM::Animation;
    // Needs a parent, which both callers check first.
    const vec2 inside = control.getParentControl()->getBounds().position();
    const vec2 outside = inside + vec2{control.getBounds().width, 0.0f};
    Step step = slidesIn ? positionStep(outside, inside) : positionStep(inside, outside);
    control.viewMan().clock().getAnimations().start(
        makeAnimation(control, std::move(step), easeOutCubic, std::move(finish)));
}

}  // namespace

void startSlideInAnimation(AM_ViewControl& control) {
    if (AM_ViewControl* parent = control.getParentControl()) {
        // Started before the layer is shown, as start() has then already moved the control outside
        // and it doesn't flash up at its final place.
        startSlide(control, true, {});
        parent->setVisibleForLayer(true);
    }
}

void startSlideOutAnimation(AM_ViewControl& control, std::function<void(AM_ViewControl&)> closed) {
    // Without a parent nothing slides, and closed isn't called either.
    if (!control.getParentControl())
        return;
    // The layer stays visible during the slide and is hidden in the finish function, before closed
    // is told.
    startSlide(control, false, [closed](AM_ViewControl& slid, AM::Animation::Manager&) {
        if (AM_ViewControl* parent = slid.getParentControl())
            parent->setVisibleForLayer(false);
        if (closed)
            closed(slid);
    });
}
