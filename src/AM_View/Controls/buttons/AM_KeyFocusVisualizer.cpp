/*
 * Switches the keyboard-control option and marks the control that has the keys with four corner
 * brackets. A click changes nothing but the option; timer() compares it with isOn_, picks the
 * control to follow and moves frame_ towards it. drawOverlay() then paints the brackets from what
 * the last tick left in frame_, while draw() paints the switch itself.
 */
#include "AM_View/Controls/buttons/AM_KeyFocusVisualizer.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewKeys.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPainter.h"

namespace {

// Both name tables run in the order of ColourSlot and GraphicSlot in the header, so a name and its
// enumerator have to move together.
constexpr std::string_view keyFocusColours[] = {"Background off", "Background on", "Border off",
                                                "Border on", "Focus Frame"};
constexpr std::string_view keyFocusGraphics[] = {"KeyFocusBackground", "KeyFocusForeground",
                                                 "KeyFocusOff", "KeyFocusOn"};
constexpr float longestBracketArm = 0.4f;  // of the frame's side

}  // namespace

const AM_ControlType AM_KeyFocusVisualizer::type =
    AM_ControlType::of<AM_KeyFocusVisualizer>("KeyFocusViz", {64, 64}, LabelPlacement::below);

AM_KeyFocusVisualizer::AM_KeyFocusVisualizer(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type), isOn_(viewMan.options().isKeyControlEnabled()) {
    setName(AM_STD::toText("KeyFocusVisualizer %d", getObjectId()));
    setupPortsAndResources(
        {.colours = keyFocusColours, .graphics = keyFocusGraphics, .flags = ControlFlag::timer});
    // The size and speed fields have no initialisers, so this reset has to give them their
    // defaults before the first tick or paint. The class name in front shows that no override in a
    // derived class is reached from a constructor.
    AM_KeyFocusVisualizer::getPropertyDescriptions().reset();
    // The brackets take the place of the controls' own frames.
    viewMan.keys().setShowKeyFocus(false);
}

AM_Properties AM_KeyFocusVisualizer::getPropertyDescriptions() {
    return {
        {"Speed", speed_, 1, 100, 8, 1},          {"Excess", excess_, 0, 20, 5, 1},
        {"Frame", bracketWidth_, 1, 10, 3, 0.1f}, {"Corner", armLength_, 1, 100, 12, 1},
        {"Border", borderWidth_, 0, 4, 1, 0.1f},
    };
}

bool AM_KeyFocusVisualizer::mouseDown(vec2, unsigned) {
    viewMan().options().setKeyControlEnabled(!viewMan().options().isKeyControlEnabled());
    return false;
}

void AM_KeyFocusVisualizer::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

// ---- The brackets ----

void AM_KeyFocusVisualizer::timer() {
    const bool isOn = viewMan().options().isKeyControlEnabled();
    // The option is polled because it can change elsewhere too, not just through mouseDown().
    if (std::exchange(isOn_, isOn) != isOn)
        invalidate();
    AM_ViewControl* active = viewMan().focus().getActiveControl();
    follow(isOn && active && active->isVisible() ? active : nullptr);
    if (!followed_)
        return;
    const bool jumps = viewMan().focus().isActiveControlPressed();
    // At speed 8 a glide advances 0.08 a tick and arrives on the 13th, where the cap at 1 takes
    // effect. The floor of 1 keeps a speed of zero from stalling it. After arrival progress_ stays
    // at 1, so the frame sticks to a control that moves.
    progress_ = jumps ? 1.0f : std::min(1.0f, progress_ + std::max(speed_, 1.0f) * 0.01f);
    const AM_Rect target = followed_->getBounds().inset(-excess_);
    const vec2 position = glideStart_.position().towards(target.position(), progress_);
    const vec2 size = glideStart_.size().towards(target.size(), progress_);
    moveFrame({position.x, position.y, size.x, size.y});
}

void AM_KeyFocusVisualizer::follow(AM_ViewControl* control) {
    // The reference empties itself when its control dies. A null control then equals followed_,
    // but isFollowing_ is still true, so the overlay and the old frame are cleared all the same.
    if (control == followed_ && isFollowing_ == (control != nullptr))
        return;
    viewMan().painter().invalidateRect(frame_);
    viewMan().painter().setOverlay(*this, control != nullptr);
    glideStart_ = frame_;
    // Reads isFollowing_ before it is updated below: brackets already on screen glide from where
    // they are, new ones appear directly at the control.
    progress_ = isFollowing_ ? 0.0f : 1.0f;
    followed_ = control;
    isFollowing_ = control != nullptr;
    isTypeable_ = control && control->isValueEditableByText();
    if (!control)
        frame_ = {};
}

void AM_KeyFocusVisualizer::moveFrame(const AM_Rect& frame) {
    if (frame == frame_)
        return;
    viewMan().painter().invalidateRect(std::exchange(frame_, frame));
    viewMan().painter().invalidateRect(frame_);
}

void AM_KeyFocusVisualizer::drawOverlay(AM_Context& context, const AM_Rect&) {
    if (!isTypeable_ || !useColour(context, bracketColour))
        return;
    // Half the line width inwards keeps the stroke within frame_, the area that moveFrame()
    // invalidates. A width of 3 puts the line at 1.5, and it covers 0 to 3.
    const AM_Rect line = frame_.inset(bracketWidth_ * 0.5f);
    // Two arms on one side leave at least a fifth of it open: on a side of 20, an arm length of 12
    // is cut to 8, with a gap of 4.
    const float across = std::min(armLength_, line.width * longestBracketArm);
    const float down = std::min(armLength_, line.height * longestBracketArm);
    for (const auto& [y, armY] : {std::pair{line.y, down}, {line.bottom(), -down}}) {
        for (const auto& [x, armX] : {std::pair{line.x, across}, {line.right(), -across}}) {
            const vec2 bracket[] = {{x + armX, y}, {x, y}, {x, y + armY}};
            context.drawPolyline(bracket, bracketWidth_, false);
        }
    }
}

// ---- The switch ----

void AM_KeyFocusVisualizer::draw(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    const auto choose = [&](int off, int on) {
        return firstColourOf(*this, {isOn_ ? on : off, off});
    };
    fillWithColour(context, choose(offBackgroundColour, onBackgroundColour),
                   bounds.inset(borderWidth_));
    frameWithColour(context, choose(offBorderColour, onBorderColour),
                    bounds.inset(borderWidth_ * 0.5f), borderWidth_);
    drawGraphicSlot(context, getGraphic(backgroundGraphic), bounds);
    drawGraphicSlot(context, getGraphic(foregroundGraphic), bounds, isOn_ ? 1.0f : 0.0f);
    drawGraphicSlot(context, getGraphic(isOn_ ? onGraphic : offGraphic), bounds);
}
