// The strip's ports, its previews, and the curves that it adds.
#include "AM_View/ControlsForThemes/splines/AM_View_UnoSplineSelect.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/ControlsForThemes/curves/AM_CurveText.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/geometry/AM_PathThinning.h"
#include "AM_View/geometry/AM_SplineMorph.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"

namespace {

// Keeps a strip of curves in step with the module that owns them. The descriptor tells which
// parameter holds a curve, and the positions table tells which curves are in use and where. A
// single preview port serves them in turn: the timer takes stale previews, binds the port to the
// curve's parameter, and the value that comes in through setParameterValue becomes a polyline. New
// curves are made from neighbours, a copy, the clipboard or a default shape, then stored in a free
// slot. The ports below follow the order of Port.
constexpr AM_PortDescriptor stripPorts[] = {{"Module Descriptor", PortKind::complex},
                                            {"Curve Position", PortKind::positions},
                                            {"RenderCurve", PortKind::curve},
                                            {"CurveMorph", PortKind::continuous}};
constexpr std::string_view stripColours[] = {
    "Background",      "Border",    "Legend",      "SelectLine",  "SelectDot",
    "SelectHighlight", "Connector", "PreviewBack", "PreviewLine", "PreviewHighlight"};
// Looked up by index: GraphicSlot counts on CurveBack being number 3 and CurveHighlight 4.
constexpr std::string_view stripGraphics[] = {
    "Background",     "Indicator",    "IndicatorHighlight", "CurveBack",
    "CurveHighlight", "CurveBackSml", "CurveHighlightSml"};

// Samples the segments, scales x to 0..1 and then drops points that hardly matter, so that the
// result fits a preview box of any size.
AM_Path makePreviewPolyline(const UnoSpline::Array& curve) {
    constexpr float stepsPerUnit = 32.0f;
    constexpr float fewestSteps = 6.0f;
    constexpr float mostSteps = 16.0f;
    constexpr float tolerance = 0.002f;
    const float width = curve.getWidth();
    // Written as a negation so that NaN is refused too. The width is a divisor below.
    if (!(width > 0.0f))
        return {};

    AM_Path line{curve.Points[0].position};
    for (int i = 1; i < curve.numPoints; ++i) {
        const UnoSpline::Segment segment = segmentFromPoints(curve.Points[i - 1], curve.Points[i]);
        // Longer segments get more steps, within limits: a length of 0.25 gives 8, 0.1 is raised
        // to 6, and 1 is held at 16.
        const float steps = std::floor(
            std::clamp((segment.end.x - segment.start.x) * stepsPerUnit, fewestSteps, mostSteps));
        // Begins at 1 since the start is already in the line, and stops short of the end, which is
        // added exactly.
        for (float step = 1.0f; step < steps; ++step)
            line.push_back(cubicPointAt(segment, step / steps));
        line.push_back(segment.end);
    }
    // Comes before the thinning, whose tolerance is thus a share of the preview and does not
    // depend on the curve's length.
    for (vec2& point : line)
        point.x /= width;
    reducePoints(line, tolerance);
    return line;
}

// Serves as a new curve's first shape and as the answer of getCurve when nothing usable is stored.
UnoSpline::Array makeEmptyCurve(bool isEnvelope) {
    // Each with its in-handle and its out-handle.
    static constexpr UnoSpline::Point saw[] = {{{0, 1}, {0.1f, 0.7f}, {0.5f, 0.5f}},
                                               {{1, 0}, {0.5f, 0.5f}, {0.5f, 0.5f}}};
    static constexpr UnoSpline::Point envelope[] = {{{0, 0}, {0.5f, 0.5f}, {0.15f, 0.47f}},
                                                    {{1, 1}, {0.53f, 0.85f}, {0.02f, 0.79f}},
                                                    {{3, 0.5f}, {0.21f, 0.98f}, {0.1f, 0.57f}},
                                                    {{4, 0}, {0.43f, 0.9f}, {0.33f, 0.33f}}};
    using Points = std::span<const UnoSpline::Point>;
    UnoSpline::Array curve;
    for (const UnoSpline::Point& point : isEnvelope ? Points(envelope) : Points(saw))
        curve.insertPoint(point);
    // A loop of no length on the third point, at x = 3.
    if (isEnvelope)
        curve.loopStart = curve.loopEnd = envelope[2].position.x;
    return curve;
}

}  // namespace

const AM_ControlType AM_View_UnoSplineSelect::type =
    AM_ControlType::of<AM_View_UnoSplineSelect>("UnoSplineSelect", {600, 100});

AM_View_UnoSplineSelect::AM_View_UnoSplineSelect(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = stripPorts,
                            .colours = stripColours,
                            .graphics = stripGraphics,
                            .flags = ControlFlag::timer});
    // The layout fields have no initialisers in the class; this gives them their defaults before
    // anything is laid out.
    stripProperties().reset();
}

// Ties the names to the fields, so that the constructor's reset and the property list work from
// the same ranges and defaults.
AM_Properties AM_View_UnoSplineSelect::stripProperties() {
    return {
        {"Legend Height", legendHeight_, 0, 32, 10, 1},
        {"Legend FontSize", legendFontSize_, 6, 14, 8, 1},
        {"Legend Divisions", legendDivisions_, 1, 10, 10},
        {"SelectLine Y", lineRowHeight_, 0, 50, 20, 1},
        {"SelectLine Margin X", lineMargin_, 10, 100, 50, 1},
        {"SelectLine Radius", lineRadius_, 1, 8, 2, 0.02f},
        {"SelectLine Width", lineWidth_, 1, 8, 2, 0.1f},
        {"SelectLine Style", lineStyle_, 0, 3, 0},
        {"Curve Point Radius", dotRadius_, 1, 8, 4, 0.1f},
        {"Connectors Height", connectorsHeight_, 0, 50, 20, 1},
        {"Connectors Line Width", connectorsWidth_, 0, 4, 2, 0.1f},
        {"Previews Height", previewsHeight_, 0, 100, 50, 1},
        {"Max Previews Width", widestPreview_, 50, 200, 100, 1},
        {"Min Previews Width", narrowestPreview_, 10, 200, 100, 1},
        {"Front Preview Scale", frontScale_, 100, 200, 110, 1},
        {"Preview Margin X", previewMargin_.x, 0, 10, 8, 1},
        {"Preview Margin Y", previewMargin_.y, 0, 10, 8, 1},
    };
}

AM_Properties AM_View_UnoSplineSelect::getPropertyDescriptions() {
    return AM_ViewControl::getPropertyDescriptions() + stripProperties();
}

// ---- Ports ----

void AM_View_UnoSplineSelect::connectParameterPort(int port, const ParamInfo* parameter) {
    // Done before the base class connects the port, so that the count is known when a table
    // arrives to be read.
    if (port == positionsPort && parameter && stripPorts[port].accepts(*parameter))
        axis_.setCountFrom(*parameter);
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_UnoSplineSelect::setParameterValue(int port, const AM_PortValue& value) {
    // A preview's value is for this strip's own use and does not go on to the base class.
    if (port == previewPort)
        return takePreview(value);
    if (port == positionsPort) {
        axis_.read(value.bytes());
        markPreviewsStale();
    } else if (port == descriptorPort) {
        // An unreadable descriptor leaves the previous one in force.
        if (const auto descriptor = ModuleDescriptor::fromBytes(value.bytes())) {
            descriptor_ = *descriptor;
            markPreviewsStale();
        } else {
            AM_STD::trace(
                "AM_View_UnoSplineSelect::setParameterValue Port %d is not an ModuleDescriptor",
                port);
        }
    }
    AM_ViewControl::setParameterValue(port, value);
}

void AM_View_UnoSplineSelect::sendPositions() {
    const CurveAxis sent = axis_;  // the table comes back to this control while it is being sent
    sendParameterValue(positionsPort, sent.toValue());
}

void AM_View_UnoSplineSelect::receiveMessage(AM_Object* sender, AM_Message message) {
    // The preview port watches one curve at a time, so changes to the others would go unnoticed
    // here.
    if (message.is<AM_Message_PresetChanged>())
        markPreviewsStale();
    AM_ViewControl::receiveMessage(sender, message);
}

// ---- Previews ----

void AM_View_UnoSplineSelect::markPreviewsStale() {
    // Just sets flags; the next tick does the work, because a countdown of 0 drops below zero
    // there. Several calls between two ticks cost one refresh.
    for (Preview& preview : previews_)
        preview.isStale = true;
    previewCountdown_ = 0;
}

void AM_View_UnoSplineSelect::requestPreview(int curve) {
    if (const ParamInfo* parameter = findCurveParameter(curve)) {
        // Set before the port is bound, because takePreview credits an arriving value to this
        // curve.
        pendingPreview_ = curve;
        connectParameterPort(previewPort, parameter);
    }
}

void AM_View_UnoSplineSelect::takePreview(const AM_PortValue& value) {
    // No curve has been asked for yet, so the value cannot be credited to one.
    if (pendingPreview_ == CurveAxis::none)
        return;
    const auto curve = UnoSpline::Array::fromBytes(value.bytes());
    if (!curve) {
        AM_STD::trace(
            "AM_UnorderedSplineEditor::setParameterValue Port %d is not an Unordered Spline",
            int{previewPort});
    }
    // An unreadable value becomes an empty curve, whose empty polyline makes drawPreview show the
    // curve's number instead.
    showPreview(pendingPreview_, curve.value_or(UnoSpline::Array()));
}

void AM_View_UnoSplineSelect::showPreview(int curve, const UnoSpline::Array& content) {
    AM_Path polyline = makePreviewPolyline(content);
    // The morph target comes through here at each refresh; comparing first avoids repainting an
    // unchanged picture.
    if (AM_Path& shown = previews_[curve].polyline; shown != polyline) {
        shown = std::move(polyline);
        invalidate();
    }
}

// The previews follow the curve editor: the port is left on the selected curve, and the one behind
// it is the morph's target.
void AM_View_UnoSplineSelect::refreshPreviews() {
    for (const int curve : axis_.getOrder()) {
        // The flag is cleared even if the curve has no parameter, so such a curve is not asked for
        // again until the next marking.
        if (std::exchange(previews_[curve].isStale, false))
            requestPreview(curve);
    }
    // The loop leaves the port on the last stale curve. Bound to the selected one, it goes on
    // receiving that curve's edits.
    if (pendingPreview_ != axis_.getSelected())
        requestPreview(axis_.getSelected());
    const std::span<const int> order = axis_.getOrder();
    const auto selected = std::ranges::find(order, axis_.getSelected());
    // True when the selected curve was found and another follows it. In the order 2, 0, 5 a
    // selected 0 has 5 as its target, while 5 has none; a curve that is not found gives a distance
    // of 0.
    if (order.end() - selected > 1) {
        if (const auto target = descriptor_.readCurve(viewInterface(), selected[1]))
            showPreview(selected[1], *target);
    }
}

void AM_View_UnoSplineSelect::timer() {
    constexpr int ticksBetweenRefreshes = 5;
    if (movePreviews())
        invalidate();
    // Starting from 5, the count falls below zero on the sixth tick. Gliding, above, runs on every
    // tick.
    if (--previewCountdown_ < 0) {
        previewCountdown_ = ticksBetweenRefreshes;
        refreshPreviews();
    }
}

// ---- Curves ----

const ParamInfo* AM_View_UnoSplineSelect::findCurveParameter(int curve) const {
    return curve == CurveAxis::none ? nullptr
                                    : descriptor_.findCurveParameter(viewInterface(), curve);
}

UnoSpline::Array AM_View_UnoSplineSelect::getCurve(int curve) const {
    const auto stored =
        curve == CurveAxis::none ? std::nullopt : descriptor_.readCurve(viewInterface(), curve);
    // A single point makes no segment, so the default shape stands in and callers can rely on
    // having at least two points.
    return stored && stored->numPoints > 1 ? *stored : makeEmptyCurve(descriptor_.isEnvelope());
}

UnoSpline::Array AM_View_UnoSplineSelect::makeCurve(float position, NewCurve kind) {
    if (kind == NewCurve::duplicate)
        return getCurve(axis_.getSelected());
    if (kind != NewCurve::morphed) {
        UnoSpline::Array curve = makeEmptyCurve(descriptor_.isEnvelope());
        if (kind == NewCurve::pasted) {
            const auto folder = findWavetableExportFolder(viewMan().getProcessDescription());
            pasteCurveFromClipboard(viewMan().transfers().startPasteSession()->content(), curve,
                                    folder);
        }
        return curve;
    }
    const auto [below, above] = axis_.findNeighbours(position);
    // Beyond the outermost curve there is one neighbour, which max picks as long as none is lower
    // than any curve number. With no neighbour at all, getCurve answers the default shape.
    if (below == CurveAxis::none || above == CurveAxis::none)
        return getCurve(std::max(below, above));
    const float start = axis_.getPosition(below);
    AM_STD::trace("between %d and %d", below, above);
    // The share of the way from the lower curve to the upper: with curves at 20 and 60, position
    // 30 gives 0.25.
    const UnoSpline::Array morphed = morphCurves(
        getCurve(below), getCurve(above), (position - start) / (axis_.getPosition(above) - start));
    dumpAsCode(morphed, "Morphed");
    return morphed;
}

void AM_View_UnoSplineSelect::addCurve(float position, NewCurve kind) {
    const AM_ControlRef<> self(this);  // a paste may wait for the clipboard's owner
    UnoSpline::Array curve = makeCurve(position, kind);
    // Checked before any member is touched, since the strip may have been destroyed in the
    // meantime.
    if (!self)
        return;
    // Looked for after the curve is made, as the axis may have changed during the wait.
    const int slot = axis_.findFreeSlot();
    const ParamInfo* parameter = findCurveParameter(slot);
    if (!parameter)
        return;
    // A pasted or copied curve brings its own flag, so it is cleared first and then set by the
    // kind of module.
    curve.flags &= ~uint32_t{UnoSpline::Array::endAtZero};
    if (descriptor_.isEnvelope())
        curve.flags |= UnoSpline::Array::endAtZero;
    curve.sanitize();

    AM_STD::trace("Storing curve %s with so many points: %d", parameter->longName, curve.numPoints);
    // Recorded before the parameter is written, so that the step can return to the slot's former
    // content.
    viewMan().history().addUndoObject(
        std::make_unique<AM_ViewControl_ParameterUndo>(viewMan(), "Add Curve", *parameter, this));
    // The content goes in before the slot joins the axis. The changed table is passed on by
    // sendPositions, not here.
    viewInterface().view_setParameter(parameter->ParamID, AM_PortValue::record(curve));
    axis_.add(slot, position);
}
