/*
 * Combines a main value and two auxiliary ones in one knob, each in a zone with a menu port that
 * offers named choices. mouseDown picks the zone under the pointer and keeps it in dragged_;
 * during the gesture, drag and wheel change that zone through press_, while otherwise wheel and
 * double click go to the main value. Values from outside reach the zones in setParameterValue,
 * after which followMenus brings the names up to date. Painting reads the zones: the main value as
 * a graphic, the others as arcs with their choices as text.
 */
#include "AM_View/ControlsForThemes/pads/AM_View_MultiKnob.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/core/AM_TextLine.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

namespace {

// Value and menu ports have to alternate, because a Zone takes the port after its value port as
// its menu port.
constexpr AM_PortDescriptor multiKnobPorts[] = {
    {"Value", editedPortKinds},   {"Menu", PortKind::integer}, {"Aux1", editedPortKinds},
    {"Menu1", PortKind::integer}, {"Aux2", editedPortKinds},   {"Menu2", PortKind::integer}};
constexpr std::string_view multiKnobColours[] = {"positive", "negative", "label"};
constexpr std::string_view multiKnobGraphics[] = {"MultiKnobBackground", "MultiKnobForeGround",
                                                  "MultiKnobForeGround1", "MultiKnobForeGround2"};

constexpr AM_RangeStep multiKnobSteps[] = {{190, 4}, {130, 2}};
// Height of the strip at the bottom where a press opens a menu. The choice texts have the same
// height but sit higher by choiceTextLift.
constexpr float choiceStripHeight = 12.0f;
constexpr float choiceTextLift = 3.0f;
// Length of a full auxiliary arc. drawArc centres it on the angle it is given, so the left one
// runs from -135 to -45 degrees.
constexpr float auxArcDegrees = 90.0f;
constexpr int lastAlignment = 2;

}  // namespace

const AM_ControlType AM_View_MultiKnob::type =
    AM_ControlType::of<AM_View_MultiKnob>("MultiKnob", {80, 80}, LabelPlacement::below);

AM_View_MultiKnob::Zone::Zone(AM_ViewControl& knob, int port)
    : value(knob, port, {-100.0f, 100.0f}), menuPort(port + 1) {}

AM_View_MultiKnob::AM_View_MultiKnob(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.ports = multiKnobPorts, .colours = multiKnobColours, .graphics = multiKnobGraphics});
    AM_View_MultiKnob::getPropertyDescriptions().reset();
    setWantsWheelGestures(true);
}

// ---- Ports ----

void AM_View_MultiKnob::connectParameterPort(int port, const ParamInfo* parameter) {
    // The base class has to take the parameter before followMenus looks at the ports.
    // setParameterValue and addSubControl keep the same order.
    AM_ViewControl::connectParameterPort(port, parameter);
    followMenus();
}

void AM_View_MultiKnob::setParameterValue(int port, const AM_PortValue& value) {
    for (Zone* zone : {&main_, &left_, &right_})
        zone->value.follow(port, value);
    AM_ViewControl::setParameterValue(port, value);
    followMenus();
}

AM_ViewControl& AM_View_MultiKnob::addSubControl(std::unique_ptr<AM_ViewControl> child,
                                                 uint32_t layerMask, bool offsetByParent) {
    // The child is moved away here, so it can be reached only through the returned reference
    // afterwards.
    AM_ViewControl& added =
        AM_ViewControl::addSubControl(std::move(child), layerMask, offsetByParent);
    followMenus();
    return added;
}

// Renews the choice names of the three zones. If the main zone has names, its present choice also
// goes to the label; without names the label isn't touched here.
void AM_View_MultiKnob::followMenus() {
    for (Zone* zone : {&main_, &left_, &right_})
        zone->names.follow(*this, zone->menuPort);
    if (!main_.names.isEmpty())
        showNameInLabel(*this, getChoice(main_));
}

// The port's value is rounded to a whole number for the lookup. An empty result makes drawChoice
// leave out the text.
std::optional<std::string_view> AM_View_MultiKnob::getChoice(const Zone& zone) const {
    return zone.names.nameOf(roundToInt(getValue(zone.menuPort)));
}

// ---- The mouse ----

bool AM_View_MultiKnob::mouseDown(vec2 point, unsigned modifiers) {
    const AM_Rect& bounds = getBounds();
    const bool isInStrip = point.y > bounds.bottom() - choiceStripHeight;
    // In the strip the middle shrinks to a line, so its halves belong to left_ and right_; above
    // it, the outer quarters do. In a knob 80 wide that starts at 0, these are the parts below 20
    // and above 60.
    const AM_Rect middle = bounds.inset(bounds.width * (isInStrip ? 0.5f : 0.25f), 0.0f);
    dragged_ = point.x < middle.x ? &left_ : point.x > middle.right() ? &right_ : &main_;
    // The menu takes the place of a drag, so the press isn't kept.
    if (isInStrip || (modifiers & AM_Modifier::secondary)) {
        showMenu(*dragged_, point, modifiers);
        return false;
    }
    if (!press_.begin(dragged_->value, point, modifiers))
        return false;
    dragged_->value.touch();
    return true;
}

// The main value's range decides for all three.
float AM_View_MultiKnob::getStep() const {
    // Without a main parameter the step is 1, even if the dragged zone has a parameter of its own.
    return main_.value.parameter() ? stepOfRange(main_.value.range().span(), multiKnobSteps) : 1.0f;
}

void AM_View_MultiKnob::mouseDrag(vec2 point) {
    // Kept because mouseWheel repeats the drag from this point.
    press_.pointer = point;
    dragged_->value.sendIfChanged(press_.turnedValue(getStep()));
}

void AM_View_MultiKnob::mouseWheel(int step, unsigned) {
    // During a gesture the wheel feeds press_ and the drag is repeated at the last pointer, so
    // that both add up in the dragged zone. Otherwise the main value moves on from where it is,
    // wherever the pointer stands.
    if (isMouseGestureActive()) {
        press_.turnWheel(step);
        mouseDrag(press_.pointer);
    } else {
        main_.value.sendIfChanged(main_.value.value() + static_cast<float>(step) * getStep());
    }
}

// Port 0 is the main value. The point is ignored, so the auxiliary values stay as they are even if
// the click lands on them.
void AM_View_MultiKnob::mouseDoubleClick(vec2, unsigned) {
    pushParameterUndo(0);
    main_.value.sendDefault();
}

void AM_View_MultiKnob::showMenu(Zone& zone, vec2 point, unsigned modifiers) {
    AM_ViewMan& manager = viewMan();
    AM_Menu::Menu menu(&manager.prompts().getLocale());
    addChoiceItems(menu, *this, zone.menuPort, zone.names);
    if (const ParamInfo* parameter = zone.value.parameter()) {
        const uint32_t id = parameter->ParamID;
        // The menu is handed over below and an action may run later, when the knob could be gone.
        // It therefore holds a reference that it tests first, and the id instead of the
        // parameter's address.
        menu.addAction("MidiLearn",
                       [knob = AM_ControlRef<>(this), id] {
                           if (knob)
                               knob->viewMan().midiLearn().toggleLearning(*knob, id);
                       })
            .setChecked(manager.midiLearn().isLearnController(id));
        // Offered only if the zone's menu port has no parameter.
        if (!getParamInfo(zone.menuPort))
            menu.addAction("MidiUnLearn",
                           [&manager, id] { manager.midiLearn().midiUnlearnController(id); });
    }
    manager.menus().showMenuAt(point, modifiers, std::move(menu));
}

// ---- Painting ----

void AM_View_MultiKnob::draw(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    const AM_ClipScope inside(context, bounds);
    drawGraphicSlot(context, getGraphic(backgroundGraphic), bounds);
    drawGraphicSlot(context, getGraphic(foregroundGraphic), bounds.inset(bounds.width / 4),
                    main_.value.share());
    // Both colours are needed, as either arc changes its colour with the sign of its value.
    if (getColour(positiveColour) && getColour(negativeColour)) {
        drawArc(context, left_, -90.0f);
        drawArc(context, right_, 90.0f);
    }
    context.setFont(nullptr);
    context.setFontSize(textSize_);
    context.setColourObject(getColour(labelColour));
    drawChoice(context, left_, bounds.x);
    drawChoice(context, right_, bounds.centre().x);
}

// A positive value grows clockwise from one end of the arc, a negative one back from the other.
void AM_View_MultiKnob::drawArc(AM_Context& context, const Zone& zone, float middleDegrees) const {
    constexpr float overshootDegrees = 1.0f;
    const AM_ValueRange range = zone.value.range();
    const bool isPositive = zone.value.value() > 0.0f;
    // The value is measured against the end of the range on its own side. In a range of -50 to
    // 100, 25 gives 0.25 and -25 gives -0.5.
    const float amount =
        safeDivide(zone.value.value(), isPositive ? range.maximum : std::abs(range.minimum));
    if (amount == 0.0f)
        return;
    const float direction = isPositive ? 1.0f : -1.0f;
    // Around a middle of 90 degrees, a positive value starts at 45 and a negative one at 135. Half
    // of the maximum thus covers 44 to 90 and half of the minimum 90 to 136, with one degree of
    // overshoot behind the start.
    const float start = middleDegrees - direction * auxArcDegrees / 2;
    // The braces matter: with a list, minmax returns values, while with two arguments it would
    // return references to temporaries that are gone after this line. Sorting is needed because a
    // negative value runs backwards.
    const auto [from, to] =
        std::minmax({start - direction * overshootDegrees, start + amount * auxArcDegrees});
    const float width = getBounds().width;
    useColour(context, isPositive ? positiveColour : negativeColour);
    // In a knob 80 wide the ring lies between 30 and 35 from the centre.
    context.fillRingSector(getBounds().centre(), width * 3 / 8, width * 7 / 16, from, to);
}

void AM_View_MultiKnob::drawChoice(AM_Context& context, const Zone& zone, float x) const {
    // In a knob 80 high that starts at 0, the text takes 65 to 77, while the strip for presses
    // runs from 68 to 80.
    const AM_Rect rect{x, getBounds().bottom() - choiceStripHeight - choiceTextLift,
                       getBounds().width / 2, choiceStripHeight};
    if (const auto name = getChoice(zone))
        context.drawText(
            *name, placeTextLine(rect, static_cast<AM_TextVAlignment>(vAlignment_), textSize_),
            static_cast<AM_TextAlignment>(alignment_), vAlignment_ != 0);
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_View_MultiKnob::getPropertyDescriptions() {
    return {
        {"touchSelect", touchSelects_, noYesWords, true, switchInMenu("touchSelect")},
        {"TextAlignment", alignment_, 0, lastAlignment, 1, 1, fixedUse},
        {"TextVAlignment", vAlignment_, 0, lastAlignment, 1, 1, fixedUse},
        {"TextSize", textSize_, 1, 99, 9, 1, fixedUse},
        {"TextVOffset", textVOffset_, -20, 20, -2, 1, fixedUse},
    };
}

void AM_View_MultiKnob::setProperty(std::string_view name, int id, std::string_view value) {
    const int alignment = AM_PixelRect::truncate(AM_STD::readFiniteNumber(value));
    // A number outside the range goes to the nearer end, so 7 becomes 2, because drawChoice casts
    // both alignments to enums. These two names don't reach the base class.
    if (name == "TextAlignment")
        alignment_ = std::clamp(alignment, 0, lastAlignment);
    else if (name == "TextVAlignment")
        vAlignment_ = std::clamp(alignment, 0, lastAlignment);
    else
        AM_ViewControl::setProperty(name, id, value);
}
