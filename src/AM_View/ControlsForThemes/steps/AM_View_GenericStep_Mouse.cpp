// The step editor under the mouse: a drag draws, Ctrl draws a line, Alt applies a tool, Shift
// selects.
#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/steps/AM_View_GenericStep.h"
#include "Platform/AM_Input.h"

StepRow::Spot AM_View_GenericStep::findSpot(vec2 point, bool nearestPoint) const {
    const AM_Rect area = getEditArea();
    // The point of a polyline's step lies at its left edge. With steps 10 wide, x = 17 belongs to
    // step 1, but the added half gives 2.2 and thus step 2, whose point is nearer. The result is
    // not limited to the row.
    const float lead = nearestPoint && stepMode_ == StepMode::polyline ? 0.5f : 0.0f;
    return {AM_PixelRect::truncate(safeDivide(point.x - area.x, getStepWidth()) + lead),
            safeDivide(area.centre().y - point.y, area.height / 2)};
}

bool AM_View_GenericStep::mouseDown(vec2 point, unsigned modifiers) {
    if (showsWave())
        return false;
    if (modifiers & AM_Modifier::secondary) {
        showContextMenu(point, modifiers);
        return false;
    }
    drag_ = {.spot = findSpot(point, true)};
    hoverStep_ = drag_.spot.step;
    // This begins the edit for the whole drag. A line drag returns to it with restore() at each
    // move.
    row_.beginEdit();
    invalidate();
    if (!(modifiers & (AM_Modifier::shift | AM_Modifier::control | AM_Modifier::alt))) {
        beginDrawing();
        return true;
    }

    // The modified drags need a step that exists. Shift goes before Ctrl, and Ctrl before Alt, if
    // several are held.
    const int step = drag_.spot.step = row_.limitStep(drag_.spot.step);
    if (modifiers & AM_Modifier::shift) {
        drag_.mode = row_.isSelected(step) ? DragMode::deselect : DragMode::select;
        row_.select(step, step, drag_.mode == DragMode::select);
    } else {
        drag_.mode = modifiers & AM_Modifier::control ? DragMode::line : DragMode::modifier;
    }
    return true;
}

void AM_View_GenericStep::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

// A press on the meter's bar holds on to it; a narrow one may be missed by a little.
void AM_View_GenericStep::beginDrawing() {
    constexpr float wideStep = 6.0f;
    constexpr int stepsOfReach = 5;
    constexpr float valueReach = 0.5f;
    StepRow::Spot& spot = drag_.spot;
    // The comparison holds just for a meter step inside the row; -1 fails it. That makes the index
    // into the values below valid.
    if (stepMode_ == StepMode::bars && meterStep_ == row_.limitStep(meterStep_)) {
        // With the meter at step 20, narrow bars are caught from step 16 to 24, if the press is
        // also less than 0.5 away in value.
        drag_.isHeld = getStepWidth() >= wideStep
                           ? spot.step == meterStep_
                           : std::abs(spot.step - meterStep_) < stepsOfReach &&
                                 std::abs(spot.value - row_.values[meterStep_]) < valueReach;
    }
    if (drag_.isHeld)
        spot.step = meterStep_;
    drag_.endsSelection = !row_.isEditable(row_.limitStep(spot.step));
    // The spot is passed by value and equals drag_.spot, so this line begins and ends on the
    // pressed step.
    drawTo(spot);
    row_.finishEdit();
    sendSteps();
}

// From the last spot on, so that a fast drag leaves no gaps.
void AM_View_GenericStep::drawTo(StepRow::Spot spot) {
    if (drag_.isHeld)
        spot.step = drag_.spot.step;
    row_.drawLine(std::exchange(drag_.spot, spot), spot);
}

void AM_View_GenericStep::mouseDrag(vec2 point) {
    const bool draws = drag_.mode == DragMode::draw;
    StepRow::Spot spot = findSpot(point, draws);
    // Drawing keeps steps beyond the row, so that a line leaving it keeps its slope. The other
    // modes work with existing steps.
    if (!draws)
        spot.step = row_.limitStep(spot.step);
    // Once the pointer is on another step the gesture is no mere click, and coming back does not
    // make it one again.
    if (spot.step != findSpot(getMouseDownPoint(), true).step)
        drag_.endsSelection = false;
    hoverStep_ = spot.step;

    if (drag_.mode == DragMode::select || drag_.mode == DragMode::deselect) {
        row_.select(drag_.spot.step, spot.step, drag_.mode == DragMode::select);
        invalidate();
        return;
    }
    if (draws) {
        drawTo(spot);
    } else if (drag_.mode == DragMode::line) {
        // Without this the lines of earlier moves would stay in the row beside the new one.
        row_.restore();
        row_.drawLine(drag_.spot, spot);
    } else {
        row_.applyTool(modifierDrawMode, drag_.spot, spot);
    }
    row_.finishEdit();
    sendSteps();
}

// A mere click on a step outside the selection ends that.
void AM_View_GenericStep::mouseUp(vec2 point) {
    // The release counts as a last move, so a Ctrl or Alt click without any drag also has its
    // effect. It has to come first, as it may clear endsSelection.
    mouseDrag(point);
    if (drag_.mode == DragMode::deselect)
        row_.deselectIfEmpty();
    if (drag_.endsSelection)
        row_.deselect();
}

// ---- Hovering ----

bool AM_View_GenericStep::handleMouseMove(vec2 previous, vec2 point) {
    mouseMove(previous, point);
    return true;
}

void AM_View_GenericStep::mouseMove(vec2, vec2 point) {
    if (!getParamInfo(stepsPort))
        return;
    const int step = row_.limitStep(findSpot(point, false).step);
    showStepValue(step);
    if (std::exchange(hoverStep_, step) != step)
        invalidate();
}

void AM_View_GenericStep::mouseLeave(vec2, vec2) {
    if (std::exchange(hoverStep_, -1) != -1)
        invalidate();
}
