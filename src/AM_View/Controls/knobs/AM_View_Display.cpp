// A display's ports, its texts, its picture and its settings.
#include "AM_View/Controls/knobs/AM_View_Display.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/ScopedFlag.h"
#include "AudioModulesFrame/basics/AM_Messages.h"

namespace {

constexpr AM_PortDescriptor displayPorts[] = {
    {"integer", PortKind::integer | PortKind::target},
    {"meter", PortKind::meter},
    {"target", PortKind::continuous | PortKind::structure}};
constexpr std::string_view displayColours[] = {"Background", "Border", "Text", "TextInactive"};
constexpr std::string_view displayGraphics[] = {"DisplayBackground", "DisplayValue"};
constexpr std::string_view dragModeNames[] = {"auto", "force drag", "force menu"};

constexpr AM_RGBA plainBeamColour = AM_RGBA::fromPacked(0x00CCFFDD);
constexpr AM_RGBA beamCoreColour = AM_RGBA::fromPacked(0xFFFFFFBB);

}  // namespace

const AM_ControlType AM_View_Display::type =
    AM_ControlType::of<AM_View_Display>("Display", {64, 12}, LabelPlacement::leftAlignedBelow);

AM_View_Display::AM_View_Display(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ChoiceControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.ports = displayPorts, .colours = displayColours, .graphics = displayGraphics});
    displayProperties().reset();
}

// ---- Ports ----

void AM_View_Display::connectParameterPort(int port, const ParamInfo* parameter) {
    AM_ChoiceControl::connectParameterPort(port, parameter);
    if (port == valuePort && wantsNameList()) {
        dragMode_ = DragMode::forceMenu;
    } else if (port == meterPort) {
        meterValue_ = 0.0f;
        setTimerEnabled(getParamInfo(meterPort) != nullptr);
    }
}

void AM_View_Display::choiceChanged() {
    text_ = makeText();
    showLayer(getWholeValue() - roundToInt(getRange().minimum));
}

void AM_View_Display::showLayer(int layer) {
    // A pane that keeps its layer in the same parameter sets it again.
    if (!clientPane_ || isShowingLayer_ || layer < 0 || layer >= clientPane_->getNumLayers() ||
        layer == clientPane_->getCurrentLayer())
        return;
    const ScopedFlag showing(isShowingLayer_, true);
    clientPane_->setCurrentLayer(layer);
    sendMessage(0, AM_Message_MidiAssignChanged{});  // other controls are in view
}

void AM_View_Display::timer() {
    if (!isVisible())
        return;
    const float value = getValue(meterPort);
    if (std::exchange(meterValue_, value) != value)
        invalidate();
}

std::string AM_View_Display::makeText() const {
    if (!hasKind(ParamKind::target))
        return std::string(findName(getWholeValue()).value_or(""));
    if (getWholeValue() == -1)
        return "none";
    const ParamInfo* target = viewInterface().getParamInfo(getWholeValue());
    return target ? describeTarget(*target) : "";
}

// ---- Painting ----

float AM_View_Display::getGraphicPosition() const {
    if (showsOnlyOnOff_)
        return isAtDefault() ? 0.0f : 1.0f;
    const ParamInfo* meter = getParamInfo(meterPort);
    return unitRange.clamp(meter ? AM_ValueRange::of(*meter).shareOf(meterValue_)
                                 : getRange().shareOf(static_cast<float>(getWholeValue())));
}

void AM_View_Display::draw(AM_Context& context) {
    if (isHiddenAtDefault())
        return;
    drawPlainFace(context, *this);
    drawGraphicSlot(context, getGraphic(valueGraphic), getBounds(), getGraphicPosition());
    if (getGraphic(valueGraphic) || showsOnlyOnOff_)
        return;
    context.setColourObject(getWholeValue() == inactiveValue_
                                ? firstColourOf(*this, {inactiveTextColour, textColour})
                                : getColour(textColour));
    const AM_ClipScope inside(context, getBounds());  // a text may be a little too wide
    drawText(context, text_, getBounds());
}

void AM_View_Display::drawOverlay(AM_Context& context, const AM_Rect&) {
    const AM_Colour* line = viewMan().resources().findColour("ModMatrixBeamOut");
    const AM_Colour* frame = viewMan().resources().findColour("ModMatrixBeamOver");
    if (!frame)
        frame = line ? line : getColour(textColour);
    beam_.draw(context, {.outer = line ? line->getRGBA() : plainBeamColour,
                         .inner = beamCoreColour,
                         .targetFrame = frame ? frame->getRGBA() : plainBeamColour,
                         .innerShare = 1.0f / 3.0f});
}

// ---- Scripts ----

AM_Properties AM_View_Display::displayProperties() {
    return {
        {"Value Menu upside down", isMenuUpsideDown_, false},
        {"Sort Menu alphabetically", sortsMenu_, false},
        {"normedMouseTravel", mouseTravel_, 0, 100, 0},
        {"inactiveValue", inactiveValue_, -100, 100, 0},
        {"only On-Off Feedback", showsOnlyOnOff_, false},
        {"Drag Mode", dragMode_, dragModeNames, DragMode::automatic},
        {"clientpane", clientPane_, {.id = 1}},
    };
}

AM_Properties AM_View_Display::getPropertyDescriptions() {
    return AM_ChoiceControl::getPropertyDescriptions() + displayProperties();
}

void AM_View_Display::setProperty(std::string_view name, int id, std::string_view value) {
    AM_ChoiceControl::setProperty(name, id, value);
    if (name == "forceDrag")
        dragMode_ = DragMode::forceDrag;
    else if (name == "clientpane" && getParamInfo())
        choiceChanged();
}

void AM_View_Display::copySettingsTo(AM_ViewControl& clone) {
    AM_ChoiceControl::copySettingsTo(clone);
    static_cast<AM_View_Display&>(clone).dragMode_ = dragMode_;  // binding may have changed it
}
