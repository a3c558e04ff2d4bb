/*
 * Shows one of two packed curves, for keys or for velocities, as four points that the mouse can
 * drag. Incoming parameter bytes are copied into record_, from which getPoint unpacks coordinates
 * for painting, hit tests and the info line. A drag goes the other way: viewToPoint turns the
 * place into coordinates, setPoint packs them and write sends the record. touched_ ties these
 * steps together, as a press or a hover must set it before a drag or the info line uses it.
 * showsVelocity_ decides which curve all of them work on.
 */
#include "AM_View/ControlsForThemes/pads/AM_View_Scale4.h"

#include "AM_STD/AM_NoteNames.h"
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"

#include <ranges>

namespace {

constexpr AM_PortDescriptor scalePorts[] = {{"Scale", recordPortKinds}, {"Meter", polledPortKinds}};
// The ColourSlot enumerators index this list, with fillColour at 7, so entries can't be moved or
// removed without changing the enum.
constexpr std::string_view scaleColours[] = {"Background", "Border",    "Dot",   "Line",
                                             "Text",       "SelectDot", "Meter", "Fill"};
constexpr std::string_view scaleGraphics[] = {"Background"};

constexpr uint32_t coordinateMask = 0x7F;
constexpr AM_ValueRange midiValues{0.0f, 127.0f};
constexpr AM_ValueRange shownNotes{20.0f, 110.0f};
// One note narrower at each end than what is shown, so a dragged key point never lands on the left
// or right edge of the plot.
constexpr AM_ValueRange draggedNotes{21.0f, 109.0f};
constexpr float plotMargin = 5.0f;
constexpr float scalePointReach = 7.0f;

// Point 0 is in the highest byte: index 0 shifts by 24 and index 3 by 0.
int shiftOfPoint(int index) {
    return (AM_View_Scale4::numPoints - 1 - index) * 8;
}

}  // namespace

const AM_ControlType AM_View_Scale4::type = AM_ControlType::of<AM_View_Scale4>("Scale4", {190, 80});

AM_View_Scale4::AM_View_Scale4(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.ports = scalePorts, .colours = scaleColours, .graphics = scaleGraphics});
    // showsVelocity_ has no initialiser, so its first value has to come from this reset. The class
    // is named because virtual calls in a constructor go no further down than this class.
    AM_View_Scale4::getPropertyDescriptions().reset();
}

// ---- The record ----

AM_View_Scale4::Point AM_View_Scale4::getPoint(int index) const {
    const PackedCurve& curve = showsVelocity_ ? record_.velocity : record_.key;
    // The shift binds tighter than the mask. From 0x30405060, index 1 shifts by 16 and leaves
    // 0x40, an input of 64.
    return {static_cast<int>(curve.inputs >> shiftOfPoint(index) & coordinateMask),
            static_cast<int>(curve.outputs >> shiftOfPoint(index) & coordinateMask)};
}

void AM_View_Scale4::setPoint(int index, Point point) {
    const auto put = [shift = shiftOfPoint(index)](uint32_t& word, int coordinate) {
        // Clears the whole byte, its top bit included, before the new coordinate goes in. The
        // coordinate must lie within 0 to 127, as viewToPoint ensures; a larger one could spill
        // into the byte of the neighbouring point.
        word = (word & ~(0xFFu << shift)) | static_cast<uint32_t>(coordinate) << shift;
    };
    PackedCurve& curve = showsVelocity_ ? record_.velocity : record_.key;
    put(curve.inputs, point.input);
    put(curve.outputs, point.output);
}

// A parameter of fewer bytes has the start of the record.
void AM_View_Scale4::setParameterValue(int port, const AM_PortValue& value) {
    // An empty value leaves the record as it was, and a short one replaces only its start: 8 bytes
    // set the key curve and keep the velocity curve. Bytes past the 16 of the record are ignored.
    if (port == 0 && !value.bytes().empty())
        std::memmove(&record_, value.bytes().data(),
                     std::min(value.bytes().size(), sizeof(Record)));
    AM_ViewControl::setParameterValue(port, value);
}

void AM_View_Scale4::write() {
    // The maximum of the parameter serves as its size in bytes. One of 8 is sent the key curve
    // alone, and one above 16 gets no more than the record.
    const auto size = static_cast<std::size_t>(getMaxValue());
    const Record record = record_;
    writeParameterValue(0, AM_PortValue::block(AM_PortValue::record(record).bytes().first(
                               std::min(size, sizeof(Record)))));
    invalidate();
}

void AM_View_Scale4::showParameterValue(int, const AM_PortValue&) {
    const ParamInfo* parameter = getParamInfo();
    if (!parameter)
        return;
    const auto [input, output] = getPoint(touched_);
    AM_ViewInfoLine& line = viewMan().infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setSource(viewInterface().getModuleInfo(parameter->moduleID)->getDisplayName());
    line.setLabel(showsVelocity_ ? "Velocity Scale" : "Key Scale");
    // Note 60 takes name 0 and octave 60 / 12 - 3 = 2. Velocities are shown as plain numbers.
    line.setValueText(showsVelocity_ ? AM_STD::toText("Vel%d -> %d", input, output)
                                     : AM_STD::toText("%s%d -> %d", AM_STD::noteNames[input % 12],
                                                      input / 12 - 3, output));
    viewMan().infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
}

// ---- Places ----

AM_Rect AM_View_Scale4::getPlot() const {
    return getBounds().inset(plotMargin);
}

vec2 AM_View_Scale4::pointToView(int index) const {
    const auto [input, output] = getPoint(index);
    const AM_Rect plot = getPlot();
    const float across =
        (showsVelocity_ ? midiValues : shownNotes).shareOf(static_cast<float>(input));
    // A key curve can hold inputs outside the shown notes; the clamp puts those on the edge of the
    // plot, so input 120 sits at the right border. Outputs grow upwards, hence the subtraction
    // from the bottom.
    return {plot.x + plot.width * unitRange.clamp(across),
            plot.bottom() - plot.height * midiValues.shareOf(static_cast<float>(output))};
}

// The reverse, so that a point that is moved up or down keeps its input.
AM_View_Scale4::Point AM_View_Scale4::viewToPoint(vec2 place) const {
    const AM_Rect plot = getPlot();
    const float across = safeDivide(place.x - plot.x, plot.width);
    const float up = safeDivide(plot.bottom() - place.y, plot.height);
    // Halfway across, a key point gets 20 + 0.5 * 90 = 65. The far right gives 110, which the
    // clamp lowers to 109. Places outside the plot, which a drag can reach, end at the limits too.
    return {roundToInt(showsVelocity_ ? midiValues.clamp(midiValues.at(across))
                                      : draggedNotes.clamp(shownNotes.at(across))),
            roundToInt(midiValues.clamp(midiValues.at(up)))};
}

std::optional<int> AM_View_Scale4::findPoint(vec2 place) const {
    const auto distanceOf = [&](int index) { return (pointToView(index) - place).length(); };
    // Where points lie on top of each other the first one wins, since min returns the earliest of
    // equals.
    const int nearest = std::ranges::min(std::views::iota(0, numPoints), {}, distanceOf);
    return distanceOf(nearest) <= scalePointReach ? std::optional(nearest) : std::nullopt;
}

// ---- The mouse ----

bool AM_View_Scale4::mouseDown(vec2 point, unsigned) {
    const std::optional<int> hit = findPoint(point);
    if (!hit)
        return false;
    touched_ = *hit;
    // Keeps the point at the same offset from the pointer, so one that was hit off its centre does
    // not jump when the drag starts.
    grip_ = pointToView(touched_) - point;
    lastDragPoint_ = point;
    write();
    return true;
}

// The points stay in the order of their inputs.
void AM_View_Scale4::mouseDrag(vec2 point) {
    // A repeated place writes nothing. mouseUp comes through here as well, so a release where the
    // last drag ended sends no second value.
    if (std::exchange(lastDragPoint_, point) == point)
        return;
    const Point dragged = viewToPoint(point + grip_);
    // Points that are passed move one slot over and the dragged one takes the free slot. With
    // inputs 48, 64, 80 and 96, dragging the first to 70 copies 64 into slot 0 and stops at slot
    // 1, giving 48's place to 64: 64, 70, 80, 96. Equal inputs don't swap.
    for (; touched_ + 1 < numPoints && getPoint(touched_ + 1).input < dragged.input; ++touched_)
        setPoint(touched_, getPoint(touched_ + 1));
    for (; touched_ > 0 && getPoint(touched_ - 1).input > dragged.input; --touched_)
        setPoint(touched_, getPoint(touched_ - 1));
    setPoint(touched_, dragged);
    // The dragged point may have changed its index, so the highlight has to follow it.
    hovered_ = touched_;
    write();
}

bool AM_View_Scale4::handleMouseMove(vec2, vec2 point) {
    hover(findPoint(point));
    return true;
}

void AM_View_Scale4::mouseMove(vec2, vec2 point) {
    hover(findPoint(point));
}

void AM_View_Scale4::mouseLeave(vec2, vec2) {
    hover(std::nullopt);
}

void AM_View_Scale4::hover(std::optional<int> point) {
    if (std::exchange(hovered_, point) == point)
        return;
    invalidate();
    if (point) {
        // Set first, because showParameterValue reads touched_ and ignores its arguments. When the
        // pointer leaves all points, touched_ keeps the last one.
        touched_ = *point;
        showParameterValue(0, {});
    }
}

// ---- Painting ----

void AM_View_Scale4::draw(AM_Context& context) {
    constexpr float borderWidth = 0.8f;
    const AM_Rect& bounds = getBounds();
    const AM_ClipScope inside(context, bounds);
    fillWithColour(context, getColour(backgroundColour), bounds);
    frameWithColour(context, getColour(borderColour), bounds.inset(0.5f), borderWidth);
    drawGraphicSlot(context, getGraphic(0), bounds);

    const AM_Rect plot = getPlot();
    // The curve runs level from the left edge to the first point and from the last point to the
    // right edge; the two bottom corners close the area for the fill.
    const vec2 outline[] = {{plot.x, pointToView(0).y},
                            pointToView(0),
                            pointToView(1),
                            pointToView(2),
                            pointToView(3),
                            {plot.right(), pointToView(3).y},
                            {plot.right(), plot.bottom()},
                            {plot.x, plot.bottom()}};
    if (useColour(context, fillColour))
        context.fillPath(outline);
    // Five segments, from the left edge through the four points to the right edge. The sides and
    // the bottom of the outline get no line.
    for (int line = 0; line <= numPoints && useColour(context, lineColour); ++line)
        context.drawLine(outline[line], outline[line + 1], style_.lineWidth);
    for (int point = 0; point < numPoints && useColour(context, dotColour); ++point)
        drawDot(context, point);
}

void AM_View_Scale4::drawDot(AM_Context& context, int point) const {
    constexpr float hoveredSquareScale = 1.5f;
    constexpr float hoveredCircleGrowth = 1.25f;
    const bool isHovered = point == hovered_;
    const float radius = style_.dotSize / 2;
    // A hovered circle grows by a fixed amount and a hovered square by a factor: a dot size of 6
    // gives a radius of 4.25 or a half side of 4.5 instead of 3.
    if (style_.dotShape == AM_CurveStyle::DotShape::circle)
        context.fillCircle(pointToView(point), isHovered ? radius + hoveredCircleGrowth : radius);
    else
        context.fillRect(
            squareAround(pointToView(point), isHovered ? radius * hoveredSquareScale : radius));
}

AM_Properties AM_View_Scale4::getPropertyDescriptions() {
    const AM_SettingUse velocityUse = switchInMenu("secondary");
    // Switches between the curves without touching the record, so the hidden curve keeps its
    // points.
    return style_.properties() +
           AM_Properties{{"scaleVal", showsVelocity_, noYesWords, false, velocityUse}};
}
