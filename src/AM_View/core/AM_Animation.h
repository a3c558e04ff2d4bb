// Moves and resizes controls over a short time.
#pragma once

#include "AM_View/core/AM_ControlRef.h"
#include "Platform/AM_Geometry.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace AM::Animation {

class Manager;

// Gets the eased progress, from 0 to 1.
using Step = std::function<void(AM_ViewControl&, float)>;
using Easing = std::function<float(float)>;
using Finish = std::function<void(AM_ViewControl&, Manager&)>;

float easeOutCubic(float progress);

// Ends without a word when its control goes.
struct Item {
    AM_ControlRef<> control;
    Step step;
    Easing easing;
    Finish finish;          // may be empty; runs on the tick after the last step
    int64_t startTime = 0;  // nanoseconds
    float duration = 200;   // milliseconds
};

Item makeAnimation(AM_ViewControl& control, Step step, Easing easing = easeOutCubic,
                   Finish finish = {});

// The first two tell the parent by AM_Message_SizeChanged.
Step widthStep(float from, float to);
Step heightStep(float from, float to);
Step relativePositionStep(vec2 from, vec2 to);
Step positionStep(vec2 from, vec2 to);

// One for each editor. Steps and finish actions may start further animations.
class Manager {
public:
    // Applies the step for 0 at once. Times are those of AM_ViewClock::getTime.
    void start(Item item);
    // Every tick.
    void update(int64_t now);
    // Puts every control at its end at once; their finish actions run with the next update.
    void finishAll();

    bool isRunning() const { return !running_.empty(); }

private:
    std::vector<std::shared_ptr<Item>> running_;
    std::vector<std::shared_ptr<Item>> finished_;
};

}  // namespace AM::Animation

// From one width to the right of its parent's corner to that corner, with the parent shown; and
// back, after which the parent is hidden and `closed` is called.
void startSlideInAnimation(AM_ViewControl& control);
void startSlideOutAnimation(AM_ViewControl& control,
                            std::function<void(AM_ViewControl&)> closed = {});
