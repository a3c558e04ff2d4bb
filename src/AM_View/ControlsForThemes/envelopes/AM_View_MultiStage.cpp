// The multistage editor's ports, its choice of the envelope and its view of the time axis.
#include "AM_View/ControlsForThemes/envelopes/AM_View_MultiStage.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_EditedRecord.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/graphics/AM_Graphic.h"

#include <bit>

namespace {

// An envelope's port bears the name of its modulation source.
constexpr AM_PortDescriptor multiStagePorts[] = {
    {"MSEG1", PortKind::structure}, {"MSEG2", PortKind::structure}, {"MSEG3", PortKind::structure},
    {"MSEG4", PortKind::structure}, {"Phase1", PortKind::meter},    {"Phase2", PortKind::meter},
    {"Phase3", PortKind::meter},    {"Phase4", PortKind::meter},    {"MSEG5", PortKind::structure},
    {"MSEG6", PortKind::structure}, {"MSEG7", PortKind::structure}, {"MSEG8", PortKind::structure},
    {"Phase5", PortKind::meter},    {"Phase6", PortKind::meter},    {"Phase7", PortKind::meter},
    {"Phase8", PortKind::meter},
};
// Ports come in groups of four, so an envelope's index is not its port: envelope 4 is MSEG5 on
// port 8, and its phase is on port 12. Both tables are indexed by envelope and must stay in step
// with multiStagePorts.
constexpr int portOfEnvelope[] = {0, 1, 2, 3, 8, 9, 10, 11};
constexpr int portOfPhase[] = {4, 5, 6, 7, 12, 13, 14, 15};

constexpr std::string_view multiStageColours[] = {
    "Background", "Border",     "Dot",      "Line",      "Text",      "SelectDot", "Grid",
    "SelectLoop", "LoopRegion", "ShadeEnv", "LoopPoint", "PhaseLine", "OffLine",   "Fill"};
constexpr std::string_view multiStageGraphics[] = {"Background", "EnvDrag0", "EnvDrag1", "EnvDrag2",
                                                   "MultiEnv"};

std::optional<int> findEnvelopeOfPort(int port) {
    const int* found = std::ranges::find(portOfEnvelope, port);
    if (found == std::end(portOfEnvelope))
        return std::nullopt;
    return static_cast<int>(found - portOfEnvelope);
}

}  // namespace

const AM_ControlType AM_View_MultiStage::type =
    AM_ControlType::of<AM_View_MultiStage>("MultiStage", {200, 100}, LabelPlacement::below);

AM_View_MultiStage::AM_View_MultiStage(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = multiStagePorts,
                            .colours = multiStageColours,
                            .graphics = multiStageGraphics,
                            .flags = ControlFlag::timer});
}

AM_Properties AM_View_MultiStage::getPropertyDescriptions() {
    return AM_Properties{{"layerOffset", layerOffset_, 0, 28, 0},
                         {"alpha icon off", iconOffAlpha_, 0, 100, 100, 1}} +
           style_.properties();
}

// ---- The envelopes ----

bool AM_View_MultiStage::isAvailable(int envelope) const {
    return getParamInfo(portOfEnvelope[envelope]) != nullptr;
}

void AM_View_MultiStage::selectEnvelope(int envelope) {
    // Only a real change drops the phase and the gesture, which belong to the envelope shown
    // before. The negative phase hides the line until timer() takes over a new one. The settings
    // are read again in either case.
    if (std::exchange(current_, envelope) != envelope) {
        phase_ = -1.0f;
        cancelTracking();
    }
    settings_ = envelopes_[envelope].getSettings();
}

void AM_View_MultiStage::connectParameterPort(int port, const ParamInfo* parameter) {
    const std::optional<int> envelope = findEnvelopeOfPort(port);
    // Returning before the base class is called leaves the port as it was.
    if (envelope && !AM_EditedRecord::fits(*this, parameter, sizeof(MultiStageEnvelope)))
        return;
    // An envelope is shown on connection if neither it nor one before it is connected yet. With
    // only MSEG3 connected, MSEG1 takes over the view, but MSEG4 does not. The test includes the
    // envelope's own port, so it has to run before the base class connects it.
    if (envelope && parameter &&
        std::none_of(portOfEnvelope, portOfEnvelope + *envelope + 1,
                     [this](int earlier) { return getParamInfo(earlier); }))
        selectEnvelope(*envelope);
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_MultiStage::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    AM_ViewControl::setVisibleForLayer(visible, layers, asked);
    // The lowest layer in the mask decides, less the offset: layer 5 with an offset of 4 shows
    // envelope 1. Hiding counts as layer 0. A result out of range or without a parameter leaves
    // the choice as it is.
    const int64_t envelope = int64_t{visible ? std::countr_zero(layers) : 0} - layerOffset_;
    if (envelope >= 0 && envelope < numEnvelopes && isAvailable(static_cast<int>(envelope)))
        selectEnvelope(static_cast<int>(envelope));
}

void AM_View_MultiStage::setParameterValue(int port, const AM_PortValue& value) {
    // Values for the phase ports end here; timer() asks for the current one with getValue()
    // instead.
    const std::optional<int> index = findEnvelopeOfPort(port);
    if (!index)
        return;
    AM_ViewControl::setParameterValue(port, value);
    if (AM_EditedRecord::isEcho(value, &envelopes_[*index]))
        return;
    if (!isAvailable(*index) || !value) {
        AM_STD::trace(
            "AM_View_MultiStage::setParameterValue ( int inNumPort, void* inValue ) value NULL\n");
        return;
    }
    envelopes_[*index].read(value);
    settings_ = envelope().getSettings();
    // The new record may have fewer segments than the one the gesture began on. The limits differ
    // because there is one more point than there are segments: with 4 segments, point 4 exists but
    // segment 4 does not.
    if (drag_.point > envelope().numSegments || drag_.segment >= envelope().numSegments)
        cancelTracking();
}

void AM_View_MultiStage::sendEnvelope() {
    AM_EditedRecord::send(*this, portOfEnvelope[current_], AM_PortValue::record(envelope()));
}

void AM_View_MultiStage::sendSettings() {
    envelope().setSettings(settings_);
    sendEnvelope();
}

void AM_View_MultiStage::receiveMessage(AM_Object* sender, AM_Message message) {
    const auto* source = message.as<AM_Message_SourceInUse>();
    // A message of another type gives a null source and skips the loop. The exchange stores the
    // new state and asks for a redraw only if it differs from the old one.
    for (int index = 0; source && index < numEnvelopes; ++index) {
        const std::string_view name = multiStagePorts[portOfEnvelope[index]].name;
        if (isAvailable(index) && name == source->modulator &&
            std::exchange(isInUse_[index], source->isInUse) != source->isInUse)
            invalidate();
    }
    AM_ViewControl::receiveMessage(sender, message);
}

void AM_View_MultiStage::timer() {
    constexpr float coarseStep = 0.1f;  // units
    constexpr float fineStep = 0.02f;
    if (!isVisible() || pointerMode_ == PointerMode::off || !getParamInfo(portOfPhase[current_]))
        return;
    const float phase = getValue(portOfPhase[current_]);
    // The comparison is with the phase last taken over, not with that of the last tick, so slow
    // movement adds up. At 0.06 units a tick, the coarse pointer stays put on the first tick and
    // moves on the second, at 0.12.
    if (std::abs(phase - phase_) > (pointerMode_ == PointerMode::fine ? fineStep : coarseStep)) {
        phase_ = phase;
        invalidate();
    }
}

// ---- The view ----

AM_Rect AM_View_MultiStage::getGraphRect() const {
    constexpr float sideMargin = 5.0f;
    const AM_Rect& bounds = getBounds();
    return AM_Rect::fromEdges(bounds.x + sideMargin, bounds.y + rulerHeight,
                              bounds.right() - sideMargin, bounds.bottom() - iconStripHeight);
}

// Empty without a graphic.
AM_Rect AM_View_MultiStage::getIconRect(int dragMode) const {
    constexpr vec2 margin{10.0f, 3.0f};
    AM_Graphic* icon = getGraphic(firstIconGraphic + dragMode);
    if (!icon)
        return {};
    const float width = icon->getWidth();
    const float height = icon->getHeight();
    return {getBounds().x + margin.x + static_cast<float>(dragMode) * width,
            getBounds().bottom() - height - margin.y, width, height};
}

vec2 AM_View_MultiStage::toScreen(vec2 position) const {
    // Time runs across the shown view and values run upwards, with 0 at the bottom and 1 at the
    // top. With an offset of 4, a range of 16 and a graph 320 wide, unit 6 lies 40 from the left
    // edge. The range must not be 0.
    const AM_Rect graph = getGraphRect();
    return {graph.x + (position.x - shown_.offset) / shown_.range * graph.width,
            graph.bottom() - graph.height * position.y};
}

vec2 AM_View_MultiStage::fromScreen(vec2 point) const {
    const AM_Rect graph = getGraphRect();
    // This must stay the inverse of toScreen(), or the pointer would miss what is drawn. Positions
    // outside the graph are not clamped.
    return {safeDivide(point.x - graph.x, graph.width) * shown_.range + shown_.offset,
            safeDivide(graph.bottom() - point.y, graph.height)};
}

// Where a unit gets less than half a pixel there is nothing to align.
void AM_View_MultiStage::alignView() {
    const AM_Rect graph = getGraphRect();
    // The width of a unit is rounded to whole pixels and the range adjusted to fit. A graph 390
    // wide over 16 units gives 24.4, rounded to 24, and so a range of 16.25. The requested view is
    // left alone, so that rounding does not build up over repeated calls.
    const float wholePixels = std::trunc(graph.width / requested_.range + 0.5f);
    shown_ = requested_;
    if (wholePixels >= 1.0f) {
        shown_.range = graph.width / wholePixels;
        shown_.offset += (std::trunc(graph.x) - graph.x) / wholePixels;
    }
    invalidate();
}
