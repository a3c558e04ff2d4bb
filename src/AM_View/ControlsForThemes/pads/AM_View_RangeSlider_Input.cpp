// How a range slider answers the mouse and the keys.
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/ControlsForThemes/pads/AM_View_RangeSlider.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"

// ---- Presses and drags ----

AM_View_RangeSlider::Grip AM_View_RangeSlider::findGrip(vec2 point) const {
    // The bar wins over the handles wherever its rectangle holds the point, but only when the
    // middle can be dragged. Otherwise distances along the track alone decide, so it does not
    // matter how far the point lies beside the track.
    if (dragsMiddle_ && getBarRect().contains(point))
        return Grip::bar;
    const float toMin = std::abs(alongTrack(point - getMinHandleRect().centre()));
    const float toMax = std::abs(alongTrack(point - getMaxHandleRect().centre()));
    if (std::min(toMin, toMax) >= glueDistance_)
        return Grip::none;
    // At equal distances the min handle is taken, so when both handles lie on one spot a press
    // there grips min.
    return toMin <= toMax ? Grip::min : Grip::max;
}

void AM_View_RangeSlider::select(Port part) {
    setFocusedPort(part);
    invalidate();
}

bool AM_View_RangeSlider::mouseDown(vec2 point, unsigned modifiers) {
    // Indexed by the number of the grip, so the entries must stay in the order of Grip's
    // enumerators.
    constexpr Port partOfGrip[] = {scrollPort, minPort, maxPort, zoomPort};
    // With the width and the max both fixed nothing is left to move, so the press is refused
    // before any state changes.
    if (fixedBar_ > 0.0f && fixedMax_ > 0.0f)
        return false;
    // A new press stops a slide that is still running; otherwise its next tick would move the
    // window away under the drag.
    slide_.reset();
    grip_ = findGrip(point);
    select(partOfGrip[static_cast<std::size_t>(grip_)]);

    // A press beyond a handle pages by one window width. With the handles at 20 and 50, a press
    // past max heads for 50 to 80 and one before min for -10 to 20, which moveWindowTo brings back
    // into the range. Between the handles nothing slides.
    if (isSlidable_ && grip_ == Grip::none) {
        if (alongTrack(point - getMaxHandleRect().centre()) > 0.0f)
            startAutoSlide(getWidth());
        else if (alongTrack(point - getMinHandleRect().centre()) < 0.0f)
            startAutoSlide(-getWidth());
    }
    // Kept for mouseDoubleClick, which centres the window only if the press before it paged.
    hasPressPaged_ = slide_.has_value();
    // The port was selected from the grip that was really hit; only now is the grip changed to
    // what may move. A fixed width turns either handle into the whole bar, and a fixed max leaves
    // only min to drag.
    if (fixedBar_ > 0.0f && grip_ != Grip::none)
        grip_ = Grip::bar;
    if (fixedMax_ > 0.0f && grip_ != Grip::min)
        grip_ = Grip::none;
    if (!getBarRect().contains(point))
        remembered_.reset();

    atPress_ = {min_, max_};
    pressPoint_ = point;
    isFine_ = (modifiers & AM_Modifier::shift) != 0;
    return true;
}

void AM_View_RangeSlider::mouseDrag(vec2 point) {
    // The drag as a part of the track: 50 units on a track of 200 are 0.25, which over a span of
    // 100 moves the handles by 25, or by 25 times fineDragStep if shift was down at the press.
    const float share = safeDivide(alongTrack(point - pressPoint_), getTrackLength());
    moveHandles(share * getRange().span() * (isFine_ ? fineDragStep : 1.0f), grip_);
}

// What must stay between the handles.
float AM_View_RangeSlider::getGap() const {
    if (fixedBar_ >= 0.0f)
        return fixedBar_;
    if (minimumSpan_ > 0.0f)
        return minimumSpan_;
    // Without a fixed bar or a minimum span, two ranges that are shifted by one amount give that
    // amount as the gap: 0 to 100 and 10 to 110 give 10. If the offsets at the two ends differ,
    // the gap is 0.
    const float offset = maxRange_.minimum - minRange_.minimum;
    return offset == maxRange_.maximum - minRange_.maximum ? offset : 0.0f;
}

// From where they were at the press.
void AM_View_RangeSlider::moveHandles(float delta, Grip grip) {
    if (grip == Grip::none)
        return;
    // Each call starts again from the window at the press, so delta is the whole distance since
    // then. Steps don't add up, and a handle that hit a limit comes back as soon as the pointer
    // does.
    Window window = atPress_;
    if (grip == Grip::bar) {
        window = shiftIntoRange({window.min + delta, window.max + delta});
        window = {minRange_.clamp(window.min), maxRange_.clamp(window.max)};
    } else if (grip == Grip::min) {
        // The other handle stops this one before its own range does: with max at 60 and a gap of
        // 10, a min dragged to 55 lands on 50. The clamp comes last, so the range wins over the
        // gap.
        window.min = minRange_.clamp(std::min(window.min + delta, window.max - getGap()));
    } else {
        window.max = maxRange_.clamp(std::max(window.max + delta, window.min + getGap()));
    }
    setWindow(window);
    sendZoomAndScroll();
}

void AM_View_RangeSlider::mouseWheel(int step, unsigned modifiers) {
    remembered_.reset();
    if (isMouseGestureActive())
        return;
    // One step is a hundredth of the span of the max range: 2 on a span of 200.
    const float distance = maxRange_.span() * static_cast<float>(step) / 100.0f *
                           (modifiers & AM_Modifier::shift ? fineDragStep : 1.0f);
    moveWindowTo({min_ + distance, max_ + distance});
}

void AM_View_RangeSlider::moveWindowTo(Window wanted) {
    const Window window = shiftIntoRange(wanted);
    SetMinMax(window.min, window.max);
    sendZoomAndScroll();
}

void AM_View_RangeSlider::mouseDoubleClick(vec2 point, unsigned) {
    // Taken before the window moves, so that undo returns to the state before the double click.
    pushUndoOfAllPorts(*this);
    if (std::exchange(hasPressPaged_, false)) {
        slide_.reset();
        const float fromCentre = alongTrack(point - getBounds().centre());
        // The distance counts from the centre, hence the 0.5. A quarter of the track past it gives
        // 0.75, which is 75 on a range from 0 to 100; a window 20 wide then goes to 65 to 85.
        const float value = getRange().at(0.5f + safeDivide(fromCentre, getTrackLength()));
        moveWindowTo({value - getWidth() / 2, value + getWidth() / 2});
    } else if (getBarRect().contains(point) && remembered_) {
        moveWindowTo(*std::exchange(remembered_, std::nullopt));
    } else if (getBarRect().contains(point)) {
        // The first double click on the bar opens the full range and keeps the old window; the
        // next one restores and forgets it.
        remembered_ = {min_, max_};
        moveWindowTo({getRange().minimum, getRange().maximum});
    }
}

// ---- Pages ----

void AM_View_RangeSlider::startAutoSlide(float amount) {
    slide_ = Slide{{min_, max_}, amount};
    setTimerEnabled(true);
}

void AM_View_RangeSlider::continueSlide() {
    constexpr float progressPerTick = 0.16f;
    // While the button is down the slide leaves undo alone. After the release it opens its own key
    // group and commits it with the last tick.
    const bool outlastsPress = !isMouseGestureActive();
    if (outlastsPress)
        noteForUndo();
    // The cap makes the last value exactly 1, which the comparison below relies on. Six ticks
    // reach about 0.96 and the seventh ends the slide.
    slide_->progress = std::min(slide_->progress + progressPerTick, 1.0f);
    const float distance = slide_->amount * slide_->progress;
    const Window window{slide_->start.min + distance, slide_->start.max + distance};
    // Only after the window was computed, as that reads slide_.
    if (slide_->progress == 1.0f)
        slide_.reset();
    moveWindowTo(window);
    if (outlastsPress && !slide_)
        viewMan().history().commitUndoStep();
}

// ---- Keys ----

// Once for a run of keys or of ticks.
void AM_View_RangeSlider::noteForUndo() {
    AM_ViewUndo& history = viewMan().history();
    // Only the first key or tick of a run stores the ports; the later ones find the group open and
    // join its undo step.
    if (!history.getUndoHistory().isKeyGroupOpen())
        pushUndoOfAllPorts(*this);
    history.openKeyGroup();
}

bool AM_View_RangeSlider::handleKeyEvent(char32_t key, unsigned modifiers) {
    const bool withControl = (modifiers & AM_Modifier::control) != 0;
    const float step = modifiers & AM_Modifier::shift ? fineDragStep : 1.0f;
    if (withControl && key >= 'a' && key <= 'z')  // the host's shortcuts
        return false;
    if (key == AM_Key::backspace) {
        noteForUndo();
        moveWindowTo({getRange().minimum, getRange().maximum});
    } else if (key == 'u' || (key == AM_Key::up && withControl)) {
        select(maxPort);
    } else if (key == 'l' || (key == AM_Key::down && withControl)) {
        select(minPort);
    } else if (key == 's' || key == 'z') {
        select(key == 's' ? scrollPort : zoomPort);
    } else if (key == '+' || key == '-') {
        stepSelectedPart(key == '+' ? step : -step);
    } else {
        return typeValue(key, modifiers);
    }
    return true;
}

void AM_View_RangeSlider::stepSelectedPart(float step) {
    noteForUndo();
    // moveHandles counts from atPress_, so each key makes the present window its start.
    atPress_ = {min_, max_};
    const int part = getFocusedPort();
    if (part == zoomPort)
        changeZoomLevel(step);
    else
        moveHandles(step, part == scrollPort ? Grip::bar : part == minPort ? Grip::min : Grip::max);
}

// A handle that was typed past the other one joins it.
bool AM_View_RangeSlider::typeValue(char32_t key, unsigned modifiers) {
    if (!AM_ViewControl::handleKeyEvent(key, modifiers))
        return false;
    if (max_ < min_ && getFocusedPort() <= maxPort) {
        // Typing 80 for min while max is 50 sets both to 50: the handle that was not typed stays
        // where it is.
        const float other = getFocusedPort() == minPort ? max_ : min_;
        setWindow({other, other});
    }
    return true;
}
