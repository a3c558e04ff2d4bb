/*
 * Turns wheel steps into a position on an endless circle and clicks into a button that goes to 1
 * and back to 0, and paints a light in the colour of three channels. The timer does two jobs: it
 * ends the short pulse of a click and fetches the channels. A latched press is held against every
 * release until the next click clears the latch.
 */
#include "AM_View/ControlsForThemes/pads/AM_View_EncoderRGB.h"

#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/drawing/AM_Context.h"
#include "Platform/AM_Input.h"

namespace {

// In the order of the Port enum, whose numbers index these ports.
constexpr AM_PortDescriptor encoderPorts[] = {{"EncoderRGB Position", editedPortKinds},
                                              {"EncoderRGB R", polledPortKinds},
                                              {"EncoderRGB G", polledPortKinds},
                                              {"EncoderRGB B", polledPortKinds},
                                              {"EncoderRGB Button", editedPortKinds}};
constexpr std::string_view encoderGraphics[] = {"EncoderRGBBackground"};
constexpr int encoderPulseTicks = 3;

}  // namespace

const AM_ControlType AM_View_EncoderRGB::type =
    AM_ControlType::of<AM_View_EncoderRGB>("EncoderRGB", {48, 48}, LabelPlacement::below);

AM_View_EncoderRGB::AM_View_EncoderRGB(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.ports = encoderPorts, .graphics = encoderGraphics, .flags = ControlFlag::timer});
    AM_View_EncoderRGB::getPropertyDescriptions().reset();
    setWantsWheelGestures(true);
}

AM_View_EncoderRGB::~AM_View_EncoderRGB() {
    // Without this a control that is removed during a press would leave its button at 1.
    if (isPressed_)
        releaseAfterEnd(*this, buttonPort, 0.0f);
}

AM_Properties AM_View_EncoderRGB::getPropertyDescriptions() {
    return {{"Pad Mode", isPad_, false}};
}

// ---- Ports ----

float& AM_View_EncoderRGB::channelOf(int port) {
    // Every port other than red and green counts as blue, so callers must pass a colour port.
    return port == redPort ? light_.red : port == greenPort ? light_.green : light_.blue;
}

void AM_View_EncoderRGB::setParameterValue(int port, const AM_PortValue& value) {
    if (port == positionPort)
        position_ = roundToInt(value.number());
    else if (port >= redPort && port <= bluePort)
        channelOf(port) = unitRange.clamp(value.number());
    AM_ViewControl::setParameterValue(port, value);
}

void AM_View_EncoderRGB::timer() {
    // A count of 0 means that no pulse is running. A click sets 3, so the third tick releases the
    // button even if the mouse is still down.
    if (ticksToRelease_ > 0 && --ticksToRelease_ == 0)
        release();
    for (const int port : {redPort, greenPort, bluePort}) {
        const AM_PortValue value = getParameterValuePointer(port);
        // The new value is clamped before it is compared, because the stored one is. Otherwise a
        // channel at 1.2 would differ from its stored 1 at each tick and be set again.
        if (value && unitRange.clamp(value.number()) != channelOf(port))
            setParameterValue(port, value);
    }
}

// ---- The mouse ----

bool AM_View_EncoderRGB::mouseDown(vec2, unsigned modifiers) {
    // A click on a latched button only clears the latch; the mouse-up that follows then gets
    // through release() and sends the 0.
    if (std::exchange(isLatched_, false))
        return true;
    isPressed_ = true;
    isLatched_ = (modifiers & AM_Modifier::secondary) != 0;
    // A latched press has no pulse to count down.
    ticksToRelease_ = isLatched_ ? 0 : encoderPulseTicks;
    sendParameterValue(buttonPort, 1.0f);
    return isLatched_;
}

void AM_View_EncoderRGB::release() {
    // The mouse-up of the right click that set the latch arrives here as well and must not end it.
    if (isLatched_)
        return;
    isPressed_ = false;
    sendParameterValue(buttonPort, 0.0f);
}

void AM_View_EncoderRGB::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

void AM_View_EncoderRGB::mouseWheel(int step, unsigned) {
    // The second remainder is for steps below 0: from 0, a step of -1 gives -1, then 23. The
    // member position_ isn't touched here; setParameterValue() sets it.
    const int position = ((position_ + step) % numPositions + numPositions) % numPositions;
    sendParameterValue(positionPort, static_cast<float>(position));
}

// ---- Painting ----

void AM_View_EncoderRGB::draw(AM_Context& context) {
    const AM_ClipScope inside(context, getBounds());
    drawGraphicSlot(context, getGraphic(0), getBounds());
    context.setColour(light_);
    if (isPad_)
        drawPad(context);
    else
        drawRing(context);
}

void AM_View_EncoderRGB::drawPad(AM_Context& context) const {
    constexpr float rimWidth = 4.0f;
    constexpr float glowOpacity = 0.3f;
    if (isPressed_) {
        context.fillRect(getBounds());
        return;
    }
    context.frameRect(getBounds().inset(rimWidth / 2), rimWidth);
    // The second fill lies inside the first, so the middle gets the faint colour twice and the
    // strip next to it once.
    context.setColour(light_.faded(glowOpacity));
    context.fillRect(getBounds().inset(rimWidth / 2));
    context.fillRect(getBounds().inset(rimWidth));
}

void AM_View_EncoderRGB::drawRing(AM_Context& context) const {
    constexpr float ringWidth = 6.0f;
    // A width of 48 gives a radius of 21.6. The ring is stroked at 18.6 with a width of 6, so its
    // outer edge is that of the pressed disc.
    const float radius = 0.45f * getBounds().width;
    if (isPressed_)
        context.fillCircle(getBounds().centre(), radius);
    else
        context.strokeCircle(getBounds().centre(), radius - ringWidth / 2, ringWidth);
}
