/*
 * Converts between two parameter values and the place of a ball around the centre of the control.
 * Values arrive through setParameterValue, which also stores those that the timer polls for the
 * meters, and draw works from what is stored. A press on the ball drags it freely and sends both
 * values, while a press beside it turns the angle alone; mouseDown decides which, so it has to
 * precede mouseDrag. The arithmetic of place and dragBall is inverse and has to change in both
 * together.
 */
#include "AM_View/Controls/knobs/AM_View_RadiusDial.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortDescriptor radiusDialPorts[] = {{"RadiusDial Angle", editedPortKinds},
                                                 {"RadiusDial Radius", editedPortKinds},
                                                 {"RadiusDial AngleMeter", polledPortKinds},
                                                 {"RadiusDial RadiusMeter", polledPortKinds}};
constexpr std::string_view radiusDialGraphics[] = {"RadiusDialBackground", "RadiusDialBall",
                                                   "RadiusDialMeter"};

constexpr float degreesOfAngleZero = -45.0f;
constexpr float angleMeterThreshold = 0.01f;
constexpr float radiusMeterThreshold = 1.0f;
constexpr AM_RangeStep dialTurnSteps[] = {{320, 4}, {190, 3}, {130, 2}};

// Where a double click sends the ball; all in shares of the size and of the ranges.
struct DialSpot {
    vec2 place;
    float reach;
    float angle;
    float radius;
};
// The first match counts, so the order matters where circles overlap. At 96 pixels, (33, 33) lies
// in both the top left and the centre circle and goes to the corner; (63, 33) goes to the centre,
// which is listed before the top right.
constexpr DialSpot dialSpots[] = {
    {{0.0f, 0.0f}, 0.5f, 0.0f, 1.0f},  {{0.5f, 0.5f}, 0.25f, 0.0f, 0.0f},
    {{1.0f, 0.0f}, 0.5f, 0.25f, 1.0f}, {{1.0f, 1.0f}, 0.5f, 0.5f, 1.0f},
    {{0.0f, 1.0f}, 0.5f, 0.75f, 1.0f},
};

}  // namespace

const AM_ControlType AM_View_RadiusDial::type =
    AM_ControlType::of<AM_View_RadiusDial>("RadiusDial", {96, 96}, LabelPlacement::below);

AM_View_RadiusDial::AM_View_RadiusDial(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.ports = radiusDialPorts, .graphics = radiusDialGraphics, .flags = ControlFlag::timer});
}

void AM_View_RadiusDial::setParameterValue(int port, const AM_PortValue& value) {
    angle_.follow(port, value);
    radius_.follow(port, value);
    if (port == angleMeterPort)
        angleMeter_ = value.number();
    else if (port == radiusMeterPort)
        radiusMeter_ = value.number();
    AM_ViewControl::setParameterValue(port, value);
}

void AM_View_RadiusDial::timer() {
    pollMeter(angleMeterPort, angleMeter_, angleMeterThreshold);
    pollMeter(radiusMeterPort, radiusMeter_, radiusMeterThreshold);
}

// The value goes through setParameterValue, which also renews the stored reading. Slow drift thus
// adds up against the last accepted reading: with a threshold of 1 and 40 shown, 40.6 is ignored
// and 41.1 taken.
void AM_View_RadiusDial::pollMeter(int port, float shown, float threshold) {
    const AM_PortValue value = getParameterValuePointer(port);
    if (value && std::abs(value.number() - shown) > threshold)
        setParameterValue(port, value);
}

// ---- The picture ----

// From the centre to that of the graphic at the edge of the field.
float AM_View_RadiusDial::getReach(AM_Graphic& graphic) const {
    return (getBounds().width - graphic.getWidth()) / 2;
}

// Meters are scaled by the ranges of the two edited values too. With maxima of 100, angle 25 gives
// 90 - 45 = 45 degrees, the top right. A negative radius lands on the opposite side.
AM_Rect AM_View_RadiusDial::place(AM_Graphic& graphic, float angle, float radius) const {
    const float degrees = safeDivide(angle, angle_.range().maximum) * 360.0f + degreesOfAngleZero;
    const float share = std::clamp(safeDivide(radius, radius_.range().maximum), -1.0f, 1.0f);
    const vec2 size{graphic.getWidth(), graphic.getHeight()};
    const vec2 corner =
        pointOnCircle(getBounds().centre(), getReach(graphic) * share, degrees) - size / 2;
    return {corner.x, corner.y, size.x, size.y};
}

void AM_View_RadiusDial::draw(AM_Context& context) {
    const AM_ClipScope inside(context, getBounds());
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    if (AM_Graphic* meter = getGraphic(meterGraphic))
        meter->drawScaled(context, place(*meter, angleMeter_, radiusMeter_));
    if (AM_Graphic* ball = getGraphic(ballGraphic))
        ball->drawScaled(context, place(*ball, angle_.value(), radius_.value()));
}

// ---- The mouse ----

bool AM_View_RadiusDial::mouseDown(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary) {
        AM_Menu::Menu menu(&viewMan().prompts().getLocale());
        buildMidiLearnActions(menu);
        addAssignToMenu(menu);
        showContextMenuAt(point, modifiers, std::move(menu));
        return false;
    }
    press_ = {.startValue = angle_.value(), .start = point};
    // Without this, a press beside the ball would still drag it from the centre kept by an earlier
    // press.
    ballAtPress_.reset();
    if (AM_Graphic* ball = getGraphic(ballGraphic)) {
        if (const AM_Rect rect = place(*ball, angle_.value(), radius_.value());
            rect.contains(point))
            ballAtPress_ = rect.centre();
    }
    (ballAtPress_ ? radius_ : angle_).touch();
    return true;
}

// The maximum itself is kept, so a full turn doesn't fall back to 0. With a maximum of 100, -25
// becomes 75 and 130 becomes 30.
float AM_View_RadiusDial::wrapAngle(float angle) const {
    const float turn = angle_.range().maximum;
    if (angle >= 0.0f && angle <= turn)
        return angle;
    return angle - std::floor(safeDivide(angle, turn)) * turn;
}

void AM_View_RadiusDial::mouseDrag(vec2 point) {
    if (AM_Graphic* ball = getGraphic(ballGraphic); ball && ballAtPress_) {
        // Adding the pointer's way to the old centre keeps the ball from jumping to the pointer
        // when it was gripped off centre.
        dragBall(*ball, *ballAtPress_ + point - press_.start);
        return;
    }
    press_.pointer = point;
    const float step = stepOfRange(angle_.range().span(), dialTurnSteps);
    angle_.sendIfChanged(wrapAngle(press_.turnedValue(step)));
}

void AM_View_RadiusDial::dragBall(AM_Graphic& ball, vec2 centre) {
    const vec2 direction = centre - getBounds().centre();
    const float turns = (degreesOfDirection(direction) - degreesOfAngleZero) / 360.0f;
    angle_.send(wrapAngle(turns * angle_.range().maximum));
    // With a reach of 40 pixels and a maximum of 100, a distance of 20 sends 50.
    radius_.send(safeDivide(direction.length(), getReach(ball)) * radius_.range().maximum);
}

void AM_View_RadiusDial::mouseDoubleClick(vec2 point, unsigned) {
    const AM_Rect& bounds = getBounds();
    const auto spot = std::ranges::find_if(dialSpots, [&](const DialSpot& each) {
        const vec2 centre{each.place.x * bounds.width, each.place.y * bounds.height};
        return (point - bounds.position() - centre).length() < each.reach * bounds.width;
    });
    // Where the radius range starts below zero, the centre spot, at share 0, would give a negative
    // radius, so that double click does nothing.
    if (spot == std::end(dialSpots) || radius_.range().at(spot->radius) < 0.0f)
        return;
    // Both ports get their undo before either value is sent, while the old ones still stand.
    pushParameterUndo(anglePort);
    pushParameterUndo(radiusPort);
    angle_.send(angle_.range().at(spot->angle));
    radius_.send(radius_.range().at(spot->radius));
}
