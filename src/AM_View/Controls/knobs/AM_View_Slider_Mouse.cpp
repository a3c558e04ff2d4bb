// How a slider answers presses, drags, the wheel and right clicks.
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/Controls/knobs/AM_View_Slider.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

// ---- Presses ----

bool AM_View_Slider::isIterativeClick() const {
    // A span that rounds to 1, such as 0 to 1, makes a button of two values. A range of 0 to 3
    // steps on a click only in the mode all, and without value names no click steps.
    const bool isButton = roundToInt(value_.range().span()) == 1;
    return hasValueNames() && (iterativeMode_ == IterativeMode::all ||
                               (iterativeMode_ == IterativeMode::onlyButtons && isButton));
}

// Matrix drag, menu and step are tried in this order before a drag of the value starts; false
// means that no drag follows. A secondary press on a slider without a parameter passes the menu by
// and is treated like a plain one.
bool AM_View_Slider::mouseDown(vec2 point, unsigned modifiers) {
    const bool isSecondary = (modifiers & AM_Modifier::secondary) != 0;
    if (!isSecondary && MC_beginMatrixDrag(point, modifiers))
        return true;
    snapList_.read(getParameterValuePointer(snappingPort));
    isSnapping_ = !isVertical_ && (modifiers & AM_Modifier::alt);
    if (isSecondary && value_.parameter()) {
        showContextMenu(point, modifiers);
        return false;
    }
    if (isIterativeClick()) {
        iterate();
        return false;
    }
    if (!press_.begin(value_, point, modifiers))
        return false;

    // Has to come before the start value is read, or fine and relative drags would set out from
    // another value than the one shown.
    takeFeedback();
    press_.startValue = value_.value();
    drag_ = chooseDrag(point, modifiers);
    // A direct drag that counts as relative leaves the value alone until the pointer moves. The
    // other kinds apply the press at once, which for fine and relative ones is a movement of zero.
    const bool holdsHandle = drag_ == Drag::direct && dragsRelatively(point, modifiers);
    if (!holdsHandle)
        mouseDrag(point);
    value_.touch();
    return true;
}

void AM_View_Slider::takeFeedback() {
    if (feedbackIsValue_ && getParamInfo(feedbackPort))
        value_.sendExactly(feedback_);
}

// Steps from the rounded value: 1.4 goes to 2. In a range of 0 to 3, the value 3 would give 4 and
// so wraps to 0.
void AM_View_Slider::iterate() {
    takeFeedback();
    const auto next = static_cast<float>(roundToInt(value_.value()) + 1);
    value_.send(next > value_.range().maximum ? value_.range().minimum : next);
}

bool AM_View_Slider::dragsRelatively(vec2 point, unsigned modifiers) const {
    return isVertical_ || (modifiers & AM_Modifier::shift) ||
           (hitsHandle(point) && !isSnapping_ && enablesRelative_);
}

// The order decides: value names win over shift, and shift over the length of the slider. A press
// beside the handle of a horizontal slider with a range of 0 to 127 takes whole numbers, while one
// with a range of 0 to 1 goes on to the test of its length.
AM_View_Slider::Drag AM_View_Slider::chooseDrag(vec2 point, unsigned modifiers) const {
    constexpr float largestUnroundedSpan = 3.0f;
    const float span = value_.range().span();
    const bool isRelative = dragsRelatively(point, modifiers);
    if (hasValueNames())
        return Drag::straight;
    if (modifiers & AM_Modifier::shift)
        return Drag::fine;
    if (!isRelative && span > largestUnroundedSpan) {
        AM_STD::trace("click ain't in handle, we set a straight value");
        return Drag::straight;
    }
    if (alongAxis(getBounds().size()) > span / fineDragStep)
        return Drag::direct;
    return isRelative ? Drag::relative : Drag::absolute;
}

void AM_View_Slider::mouseDoubleClick(vec2 point, unsigned modifiers) {
    if (MC_resetMatrixParameter(point))
        return;
    if (isIterativeClick()) {
        clickAgain(*this, point, modifiers);
        return;
    }
    // On a row of choices the first click has chosen, and the second only confirms it.
    if (hasValueNames() && value_.value() != press_.startValue)
        return;
    pushParameterUndo(valuePort);
    value_.sendDefault();
}

// Also when the press is broken off: a pitch wheel must not stay bent.
void AM_View_Slider::cancelTracking() {
    // The drag is cleared before the default is sent, so a second call sends nothing, and neither
    // does a release without a drag.
    if (std::exchange(drag_, Drag::none) != Drag::none && returnsToDefault_)
        value_.sendDefault();
    AM_View_ModClient::cancelTracking();
}

bool AM_View_Slider::handleMouseMove(vec2, vec2) {
    return value_.show();
}

// ---- Drags ----

void AM_View_Slider::mouseDrag(vec2 point) {
    if (!MC_continueMatrixDrag(point) && drag_ != Drag::none)
        value_.sendIfChanged(getDraggedValue(point));
}

float AM_View_Slider::getDraggedValue(vec2 point) const {
    const float distance = alongAxis(point - press_.start);
    // Upwards and rightwards count as more, since y grows downwards; upside down turns both round.
    const float movement = isVertical_ != isUpsideDown_ ? -distance : distance;
    switch (drag_) {
        case Drag::straight: {
            const auto whole = static_cast<float>(roundToInt(valueFromPoint(point)));
            return hasValueNames() ? whole : snapValue(whole);
        }
        case Drag::fine:
            return press_.startValue + movement * fineDragStep;
        case Drag::direct:
            return static_cast<float>(roundToInt(valueFromPoint(point) * 100.0f)) / 100.0f;
        case Drag::relative:
            return press_.startValue + movement * getValuePerPixel();
        default:
            return snapValue(getAbsoluteValue(point));
    }
}

// Within the border, whatever the insets.
float AM_View_Slider::getAbsoluteValue(vec2 point) const {
    // The middle of the handle follows the pointer. With 100 pixels inside the border and a handle
    // of 20 the way is 80, so a pointer at 50 gives (50 - 10) / 80, half the range.
    const AM_Rect inside = getBounds().inset(1.0f);
    const float handle = getHandleLength();
    const float distance = alongAxis(point - inside.position()) - std::floor(handle / 2);
    return value_.range().at(orient(safeDivide(distance, alongAxis(inside.size()) - handle)));
}

// Snapping works on shares of the range, so the points of the list hold for whatever range the
// parameter has.
float AM_View_Slider::snapValue(float value) const {
    const AM_ValueRange range = value_.range();
    if (!isSnapping_ || !getParamInfo(snappingPort))
        return value;
    return range.at(snapList_.snap(range.shareOf(value)));
}

void AM_View_Slider::mouseWheel(int step, unsigned modifiers) {
    // A slider that springs back ignores the wheel, which has no release to send the default.
    if (MC_wheelMatrixParameter(step, modifiers) || returnsToDefault_ || isMouseGestureActive())
        return;
    const bool isShort = value_.range().span() <= 1.0f && !hasValueNames();
    const bool isFine = isShort || (modifiers & AM_Modifier::shift);
    const float size = isFine ? fineDragStep : 1.0f;
    const int direction = (step < 0) != isUpsideDown_ ? -1 : 1;
    // Shift moves freely even when the wheel is rastered. The rastered way goes to a neighbouring
    // multiple of the size, and at the end of the range the clamped target equals the present
    // value, so nothing is sent.
    if ((modifiers & AM_Modifier::shift) || !viewMan().options().isWheelRastered()) {
        value_.sendIfChanged(getShownValue() + static_cast<float>(direction) * size);
        return;
    }
    const float present = feedbackIsValue_ ? feedback_ : getValue(valuePort);
    const float target = value_.range().clamp(nextMultiple(present, size, direction));
    if (target != present)
        value_.sendExactly(target);
}

// ---- The menu ----

void AM_View_Slider::showContextMenu(vec2 point, unsigned modifiers) {
    AM_Locale& locale = viewMan().prompts().getLocale();
    AM_Menu::Menu menu(&locale);
    buildMidiLearnActions(menu);
    addAssignToMenu(menu);
    menu.addSeparator();
    for (const AM_SnapList::Point& snap : snapList_.getPoints()) {
        // The share is copied because the loop's reference is gone when the entry is chosen; the
        // range is asked only then.
        const auto choose = [this, share = snap.position] {
            value_.send(value_.range().at(share));
        };
        menu.addAction(locale.getString("set to {label}", {{"label", snap.label}}),
                       AM_Menu::verbatim, whileAlive(*this, choose));
    }
    MC_buildRemoveModulationMenu(menu);
    showContextMenuAt(point, modifiers, std::move(menu));
}
