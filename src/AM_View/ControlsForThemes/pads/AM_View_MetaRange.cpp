/*
 * Shows how far two offsets reach around the current value of a target parameter, and lets the
 * user drag either offset or the target itself. The target port carries the number of a parameter;
 * the value of that parameter is read from and written to the interface, so the timer has to watch
 * it. Ranges, marker places, hit testing and drags all go through getRange() and getShownValue(),
 * which depend on the target. Painting puts the graphic of the target under the centre line so
 * that its current value lies on that line.
 */
#include "AM_View/ControlsForThemes/pads/AM_View_MetaRange.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "Platform/AM_Input.h"

#include <atomic>

namespace {

constexpr AM_PortDescriptor metaRangePorts[] = {
    {"Upper", PortKind::continuous}, {"Lower", PortKind::continuous}, {"Param", PortKind::target}};
constexpr std::string_view metaRangeColours[] = {"Background", "Border", "Value", "MetaLine"};
constexpr std::string_view metaRangeGraphics[] = {"MetaRangeBackground", "MetaRangeUpper",
                                                  "MetaRangeLower", "MetaUniPolar", "MetaBiPolar"};

constexpr std::string_view padAxisNames[] = {"X_1", "Y_1", "X_2", "Y_2",
                                             "X_3", "Y_3", "X_4", "Y_4"};
constexpr AM_ValueRange offsetsWithoutTarget{-100.0f, 100.0f};
constexpr AM_ValueRange metaSlotNumbers{11, 88};  // the tens are the axis, the units the place
constexpr float markerHalfWidth = 3.5f;
constexpr float markerReach = 10.0f;
constexpr float metaLineWidth = 0.8f;

// A double click on one control goes on where that on another has stopped.
enum OffsetPreset { noOffsets, fallingOffsets, risingOffsets, numOffsetPresets };
std::atomic<int> nextOffsetPreset{noOffsets};

}  // namespace

const AM_ControlType AM_View_MetaRange::type =
    AM_ControlType::of<AM_View_MetaRange>("MetaRange", {167, 167});

AM_View_MetaRange::AM_View_MetaRange(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = metaRangePorts,
                            .colours = metaRangeColours,
                            .graphics = metaRangeGraphics,
                            .flags = ControlFlag::timer});
}

AM_ViewControl& AM_View_MetaRange::addSubControl(std::unique_ptr<AM_ViewControl> child,
                                                 uint32_t layerMask, bool) {
    // Children are added with true, whatever the caller passes.
    return AM_ViewControl::addSubControl(std::move(child), layerMask, true);
}

// ---- Values ----

void AM_View_MetaRange::connectParameterPort(int port, const ParamInfo* parameter) {
    AM_ViewControl::connectParameterPort(port, parameter);
    const std::string_view name = parameter ? parameter->shortName : "";
    // Only the name on the upper port tells the axis; other ports and names leave the axis as it
    // was.
    if (port != upperPort || !name.starts_with("ML"))
        return;
    // "ML34" gives 34, then 3, then index 2, which is "X_2". Numbers below 10 or from 90 up fall
    // outside the names and are ignored.
    const int axis = AM_PixelRect::truncate(AM_STD::readFiniteNumber(name.substr(2))) / 10 - 1;
    if (axis >= 0 && axis < std::ssize(padAxisNames))
        axis_ = viewInterface().findParameterByName("PCore", padAxisNames[axis]);
}

void AM_View_MetaRange::setParameterValue(int port, const AM_PortValue& value) {
    AM_ViewControl::setParameterValue(port, value);
    if (port == targetPort) {
        target_ = viewInterface().getParamInfo(AM_PixelRect::truncate(value.number()));
        // Read at once, so that the value of the former target is never placed in the range of the
        // new one.
        targetValue_ = read(target_);
    } else if (port == upperPort || port == lowerPort) {
        // Stored as it comes. The limits depend on the target, so getShownValue() clamps it at
        // each use.
        offsets_[static_cast<std::size_t>(port)] = value.number();
    }
}

float AM_View_MetaRange::read(const ParamInfo* parameter) const {
    // A missing parameter reads as 0, so the timer sees no change on an axis that isn't there.
    return parameter ? viewInterface().getParameterValue(parameter->ParamID) : 0.0f;
}

void AM_View_MetaRange::timer() {
    // Compares with the values of the last repaint, and paints again only when the target or the
    // axis has moved.
    if (!isVisible() || !target_ || (read(target_) == targetValue_ && read(axis_) == axisValue_))
        return;
    targetValue_ = read(target_);
    axisValue_ = read(axis_);
    invalidate();
}

// An offset reaches from any value of the target to any other.
AM_ValueRange AM_View_MetaRange::getRange(Port port) const {
    // A target from 0 to 127 gives offsets from -127 to 127.
    if (target_) {
        const AM_ValueRange range = AM_ValueRange::of(*target_);
        return port == targetPort ? range : AM_ValueRange{-range.span(), range.span()};
    }
    // Without a target, the range of the port's own parameter counts only if the target port is
    // unbound. If that port is bound but names no parameter, the offsets get the fixed range.
    const ParamInfo* own = getParamInfo(targetPort) ? nullptr : getParamInfo(port);
    return own ? AM_ValueRange::of(*own) : offsetsWithoutTarget;
}

float AM_View_MetaRange::getShownValue(Port port) const {
    if (port == targetPort)
        return targetValue_;
    // A bound target port that names no parameter puts both markers at 0, whatever the stored
    // offsets are.
    return getParamInfo(targetPort) && !target_ ? 0.0f : getRange(port).clamp(offsets_[port]);
}

void AM_View_MetaRange::send(Port port, float value) {
    // Each change by mouse passes through here, so callers may ask for values beyond the range.
    const float limited = getRange(port).clamp(value);
    if (port != targetPort)
        sendParameterValue(port, limited);
    else if (target_ && limited != targetValue_)
        viewInterface().view_setParameter(target_->ParamID, limited);
}

// ---- The mouse ----

std::optional<AM_View_MetaRange::Port> AM_View_MetaRange::hitTest(vec2 point) const {
    const float toUpper = (point - getMarker(upperPort)).length();
    const float toLower = (point - getMarker(lowerPort)).length();
    // The markers come before the graphic, which can lie beneath them. The distance counts from
    // the middle of a marker's base and not from its tip, and a tie goes to the lower one.
    if (std::min(toUpper, toLower) < markerReach)
        return toUpper < toLower ? upperPort : lowerPort;
    AM_Graphic* graphic = getTargetGraphic();
    if (graphic && placeTargetGraphic(*graphic).contains(point))
        return targetPort;
    return std::nullopt;
}

bool AM_View_MetaRange::mouseDown(vec2 point, unsigned modifiers) {
    const std::optional<Port> hit = hitTest(point);
    if (!hit)
        return false;
    dragged_ = *hit;
    pressX_ = point.x;
    // Fine drags and drags of the target add the whole distance since the press to this value, so
    // rounding doesn't build up from one move to the next.
    valueAtPress_ = getShownValue(dragged_);
    isFine_ = (modifiers & AM_Modifier::shift) != 0;
    // The target is set here, since hitTest() gives the target port only if the target has a
    // graphic.
    if (dragged_ == targetPort)
        heldTarget_.hold(*target_);
    return true;
}

void AM_View_MetaRange::mouseDrag(vec2 point) {
    const AM_ValueRange range = getRange(dragged_);
    const AM_Rect track = getTrack();
    // The graphic is the scale, so the value goes against the pointer.
    const float distance = dragged_ == targetPort ? pressX_ - point.x : point.x - pressX_;
    // A fine drag moves by whole steps from the value at the press. Otherwise the full track is
    // the whole range: on a track 160 wide, pulling a target from 0 to 127 by 40 to the left adds
    // 40 / 160 * 127 = 31.75. An offset isn't relative, and its marker jumps to the pointer.
    if (isFine_)
        send(dragged_, valueAtPress_ + static_cast<float>(roundToInt(distance)) * fineDragStep);
    else if (dragged_ == targetPort)
        send(dragged_, valueAtPress_ + safeDivide(distance, track.width) * range.span());
    else  // the pointer counts as the middle of its pixel
        send(dragged_, range.at(safeDivide(point.x + 0.5f - track.x, track.width)));
}

void AM_View_MetaRange::mouseDoubleClick(vec2, unsigned) {
    if (isEditMode()) {
        askForSlot();
        return;
    }
    // Without a target there are no ends to reach, so the offsets go back to their defaults and
    // the next preset is the falling one.
    const int preset = target_ ? nextOffsetPreset.load() : noOffsets;
    nextOffsetPreset = (preset + 1) % numOffsetPresets;
    // Stands before the sends, so that one undo brings back both offsets.
    pushUndoOfAllPorts(*this);
    if (preset == noOffsets) {
        send(upperPort, getRange(upperPort).defaultValue);
        send(lowerPort, getRange(lowerPort).defaultValue);
        return;
    }
    // The target is set here, as a missing one has led to the return above. For a target from 0 to
    // 127 at 40, the falling preset sends -40 to the upper port and 87 to the lower one, so that
    // the two offsets reach just to the ends; the rising preset swaps them.
    send(preset == fallingOffsets ? upperPort : lowerPort, target_->minValue - targetValue_);
    send(preset == fallingOffsets ? lowerPort : upperPort, target_->maxValue - targetValue_);
}

bool AM_View_MetaRange::handleMouseMove(vec2 previous, vec2 point) {
    mouseMove(previous, point);
    return true;
}

void AM_View_MetaRange::mouseMove(vec2, vec2 point) {
    // The exchange returns the former hit, and the comparison takes hovered_ by reference and so
    // sees the new one. The value is therefore shown on reaching a marker and not again while the
    // pointer rests there.
    if (std::exchange(hovered_, hitTest(point)) != hovered_ && hovered_ && hovered_ != targetPort)
        showParameterValue(*hovered_, getShownValue(*hovered_));
}

// ---- Painting ----

AM_Rect AM_View_MetaRange::getTrack() const {
    // Half a marker is left free at each side, so that a marker at either end of its range isn't
    // cut off.
    return getBounds().inset(markerHalfWidth, 0.0f);
}

// The middle of its base, on the edge of the control.
vec2 AM_View_MetaRange::getMarker(Port port) const {
    const AM_Rect track = getTrack();
    // In a control 167 wide the track runs from 3.5 to 163.5. An offset of 0 in a range with equal
    // sides has a share of 0.5 and stands at 83.5, on the centre line.
    return {track.x + track.width * getRange(port).shareOf(getShownValue(port)),
            port == upperPort ? track.y : track.bottom()};
}

AM_Graphic* AM_View_MetaRange::getTargetGraphic() const {
    if (!target_)
        return nullptr;
    // Only a range with equal sides is bipolar: -64 to 64 is, but -64 to 63 and 0 to 127 are not.
    return getGraphic(target_->maxValue == -target_->minValue ? bipolarGraphic : unipolarGraphic);
}

AM_Rect AM_View_MetaRange::placeTargetGraphic(AM_Graphic& graphic) const {
    const vec2 centre = getBounds().centre();
    const vec2 size{graphic.getWidth(), graphic.getHeight()};
    // Shifts the graphic so that the current value lies at the centre: at a quarter of the range,
    // a graphic 160 wide starts 40 to the left of it. A higher value thus moves the graphic to the
    // left.
    return {centre.x - size.x * getRange(targetPort).shareOf(targetValue_), centre.y - size.y / 2,
            size.x, size.y};
}

void AM_View_MetaRange::draw(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    const vec2 centre = bounds.centre();
    const AM_ClipScope inside(context, bounds);
    fillWithColour(context, getColour(backgroundColour), bounds);
    drawGraphicSlot(context, getGraphic(backgroundGraphic), bounds);
    // Drawn before the frame and the markers, which have to stay visible over it.
    if (target_)
        drawTarget(context);
    if (useColour(context, borderColour)) {
        const AM_Rect frame = bounds.inset(0.5f);
        context.frameRect(frame, metaLineWidth);
        // The line that stands for an offset of 0.
        context.drawLine({centre.x, frame.y}, {centre.x, frame.bottom()}, metaLineWidth);
    }
    if (!useColour(context, valueColour))
        return;
    for (const vec2 base : {getMarker(upperPort), getMarker(lowerPort)}) {
        const vec2 half{markerHalfWidth, 0.0f};
        // The base lies on the upper or lower edge, and the tip points at the middle of the
        // height, straight above or below it.
        const vec2 triangle[] = {base - half, {base.x, centre.y}, base + half};
        context.fillPath(triangle);
    }
}

void AM_View_MetaRange::drawTarget(AM_Context& context) const {
    if (AM_Graphic* graphic = getTargetGraphic()) {
        const AM_Rect rect = placeTargetGraphic(*graphic);
        // Rounds each edge down to a whole device pixel: at a scale of 2, 10.3 becomes 20.6, then
        // 20, then 10.
        const auto snap = [scale = context.getScale()](float edge) {
            return std::floor(edge * scale) / scale;
        };
        graphic->drawScaled(context, AM_Rect::fromEdges(snap(rect.x), snap(rect.y),
                                                        snap(rect.right()), snap(rect.bottom())));
    }
    if (!axis_ || !useColour(context, lineColour))
        return;
    // At the end of the axis the line reaches the marker of that end.
    const vec2 centre = getBounds().centre();
    // The sign of the axis picks the marker, so only its size scales the line. With the lower
    // marker 60 to the right of the centre, an axis at -50 draws 30 to the right.
    const float reach = getMarker(axisValue_ >= 0.0f ? upperPort : lowerPort).x - centre.x;
    context.drawLine(centre, centre + vec2{reach * std::abs(axisValue_) / 100.0f, 0.0f},
                     metaLineWidth);
}

// ---- The GUI editor ----

// There a double click renames a control.
void AM_View_MetaRange::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    addMenuAction(*this, "Slot Number", [this] { askForSlot(); });
}

void AM_View_MetaRange::askForSlot() {
    const auto accept = [this](const std::string& text) {
        // Numbers outside 11 to 88 are dropped and leave the connections as they are; a fraction
        // is cut off, so 34.7 binds slot 34.
        if (const float number = AM_STD::readFiniteNumber(text); metaSlotNumbers.contains(number))
            bindSlot(static_cast<int>(number));
    };
    viewMan().textInput().requestTextInput(*this, {.text = {}, .accept = accept});
}

void AM_View_MetaRange::bindSlot(int number) {
    // In the order of metaRangePorts, whose names are taken by the same index. Slot 34 connects
    // Upper to "ML34", Lower to "MR34" and Param to "MT34"; the first of these is the name from
    // which connectParameterPort() reads the axis.
    constexpr const char* patterns[] = {"ML%d", "MR%d", "MT%d"};
    for (std::size_t port = 0; port < std::size(patterns); ++port)
        connectParameter(metaRangePorts[port].name, "PCore", AM_STD::toText(patterns[port], number),
                         "generic");
}
