/*
 * Covers the controls below with a veil on which a click starts MIDI learn for the control under
 * the mouse. The timer drives the upkeep: it notices when the pane is shown or hidden, gathers the
 * learnable controls again after changes, and polls for newly written assignments. Mouse methods
 * look through the pane with findControlBelow, and pass presses on racks and open selectors to
 * those controls. Painting relies on what collectControls gathered last: the holes in the veil and
 * the controls that draw their learn state on top.
 */
#include "AM_View/Controls/containers/AM_View_MidiLearnPane.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/buttons/AM_View_Button.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/containers/AM_View_ControlLink.h"
#include "AM_View/Controls/containers/AM_View_LayerSelector.h"
#include "AM_View/Controls/containers/AM_View_Rack.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/preferences/AM_MIDIAssign.h"

#include <charconv>

namespace {

constexpr int learnPaneLevel = 30;
constexpr int learnSettleTicks = 30;
constexpr int learnPollTicks = 25;
constexpr std::size_t mostLearnChoices = 20;
constexpr float defaultHoleAlpha = 0.5f;
constexpr float holeSoftness = 0.2f;

// Such a selector keeps working while the pane is up: its tabs take presses, and the veil gets a
// hole above it.
bool isOpenSelector(const AM_ViewControl& control) {
    const auto* selector = dynamic_cast<const AM_View_LayerSelector*>(&control);
    return selector && selector->isThroughMidiLearn();
}

// One controller moves all parameters of such a control.
bool learnsAsOne(const AM_ViewControl& control, std::size_t numParameters) {
    return numParameters == 1 || dynamic_cast<const AM_View_ControlLink*>(&control) ||
           dynamic_cast<const AM_View_Button*>(&control);
}

std::vector<const ParamInfo*> learnableParametersOf(const AM_ViewControl& control) {
    std::vector<const ParamInfo*> parameters;
    control.collectLearnableParameters(parameters);
    return parameters;
}

}  // namespace

const AM_ControlType AM_View_MidiLearnPane::type =
    AM_ControlType::of<AM_View_MidiLearnPane>("MidiLearnPane", {200, 200});

AM_View_MidiLearnPane::AM_View_MidiLearnPane(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_Pane(viewMan, bounds, type), holeAlpha_(defaultHoleAlpha) {
    levelMember() = learnPaneLevel;
    // The tick must run even while the pane is hidden, since followVisibility learns only from it
    // that the pane has been shown.
    setTimerEnabled(true);
}

AM_View_MidiLearnPane::~AM_View_MidiLearnPane() = default;

AM_Properties AM_View_MidiLearnPane::getPropertyDescriptions() {
    AM_Properties properties;
    for (AM_View_Property row : AM_View_Pane::getPropertyDescriptions()) {
        // The base class describes this row with its own default. It has to match the level set in
        // the constructor.
        if (row.name == "Z Layer")
            row.defaultValue = learnPaneLevel;
        properties.add(row);
    }
    properties.add({"clickThroughAlpha", holeAlpha_, 0, 1, defaultHoleAlpha, 0.1f});
    return properties;
}

void AM_View_MidiLearnPane::connectParameterPort(int port, const ParamInfo* parameter) {
    AM_View_Pane::connectParameterPort(port, parameter);
    // Switched on again after the base class has handled the port, because the upkeep stops
    // without the tick.
    setTimerEnabled(true);
}

// ---- What lies below ----

AM_ViewControl* AM_View_MidiLearnPane::findControlBelow(vec2 point) {
    // The pane lets clicks through just for the search, which would otherwise find the pane
    // itself. The former setting must be back before anything else reads it. The result is null
    // where nothing lies below.
    const bool clickThrough = std::exchange(options().clickThrough, true);
    AM_ViewControl* control = viewMan().tree().findControlAt(point);
    options().clickThrough = clickThrough;
    return control;
}

void AM_View_MidiLearnPane::collectControls() {
    std::vector<AM_ViewControl*> controls;
    const bool clickThrough = std::exchange(options().clickThrough, true);
    // Only levels below the pane's own are searched, so the pane and whatever lies above it stay
    // out of the list.
    viewMan().tree().getRootControl()->collectUnobscuredControls(controls, getLevel() - 1);
    options().clickThrough = clickThrough;

    learnable_.clear();
    std::vector<AM_Rect> holes;
    for (AM_ViewControl* control : controls) {
        if (control->isMidiLearnable())
            learnable_.emplace_back(control);
        else if (isOpenSelector(*control))
            holes.push_back(control->getBounds().translated(-getBounds().position()));
    }
    // Compares the former holes with the new ones while storing them. The picture is costly to
    // paint and is dropped only when they differ.
    if (std::exchange(veil_.holes, holes) != holes)
        veilPicture_.reset();
    invalidate();
}

// Each call starts the wait anew, so the last collecting comes only when changes have stopped for
// the full time.
void AM_View_MidiLearnPane::scheduleCollecting() {
    collectCountdown_ = learnSettleTicks;
}

// On a tick, since every pane is shown and hidden again while a skin is built.
void AM_View_MidiLearnPane::followVisibility() {
    if (std::exchange(wasVisible_, isVisible()) == isVisible())
        return;
    suspendOverlays(overlays_, isVisible(), viewMan());
    // Showing and hiding both end a learn under way, so none is left waiting behind a hidden pane.
    viewMan().midiLearn().midiLearnStop();
    learnable_.clear();
    veilPicture_.reset();
    // Makes the assignments be checked on this very tick if the pane is now visible, instead of up
    // to 25 ticks later.
    pollCountdown_ = 0;
    scheduleCollecting();
}

void AM_View_MidiLearnPane::timer() {
    AM_View_Pane::timer();
    followVisibility();
    // While hidden, both countdowns stand still.
    if (!isVisible())
        return;
    // Collects twice after a change: at once, with the count at 30, for a quick answer, and 29
    // ticks later, at 1, when the layout has settled. During a drag the count is set back to 30
    // again and again, so the holes follow along.
    if (collectCountdown_ == learnSettleTicks || collectCountdown_ == 1)
        collectControls();
    collectCountdown_ = std::max(collectCountdown_ - 1, 0);
    if (--pollCountdown_ <= 0) {
        pollCountdown_ = learnPollTicks;
        followAssignments(MidiAssignMap::getWriteCounter());
    }
}

// Any instance of the process may have written them.
void AM_View_MidiLearnPane::followAssignments(uint32_t writeCount) {
    // Both the poll and receiveCom end up here. Since the count is remembered, a write that both
    // report loads the file just once.
    if (std::exchange(seenWriteCount_, writeCount) == writeCount)
        return;
    viewMan().midiLearn().loadMidiAssignFile();
    invalidate();
}

void AM_View_MidiLearnPane::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_MidiAssignChanged>())
        invalidate();
    else if (message.is<AM_Message_LayerChanged>())
        scheduleCollecting();
    AM_View_Pane::receiveMessage(sender, message);
}

void AM_View_MidiLearnPane::receiveCom(std::string_view subject, std::string_view body) {
    if (subject != "MIDI_ASSIGN_MAP_CHANGED")
        return;
    uint32_t writeCount = 0;
    // The body must begin with a decimal number. If it doesn't, neither the assignments nor the
    // learn state are touched.
    if (std::from_chars(body.data(), body.data() + body.size(), writeCount).ec != std::errc()) {
        AM_STD::trace("format error.. will not do anything");
        return;
    }
    followAssignments(writeCount);
    // Done even when the count was already known and followAssignments loaded nothing.
    viewMan().midiLearn().clearLearnControllers();
    invalidate();
}

// ---- The mouse ----

bool AM_View_MidiLearnPane::mouseDown(vec2 point, unsigned modifiers) {
    invalidate();
    // Forgets the control of an earlier press, so that a drag can't reach it after this one.
    pressed_.reset();
    AM_ViewControl* control = findControlBelow(point);
    if (control && (isOpenSelector(*control) || dynamic_cast<AM_View_Rack*>(control))) {
        scheduleCollecting();
        const bool isTaken = control->mouseDown(point, modifiers);
        // Remembered only if the control took the press; mouseDrag then sends the movement there.
        pressed_ = isTaken ? control : nullptr;
        return isTaken;
    }
    // A press beside the learnable controls ends the learn. A press on one starts it, unless a
    // menu had to open, in which case the press ends here and doesn't reach the base class.
    if (!control || !control->isMidiLearnable())
        viewMan().midiLearn().midiLearnStop();
    else if (!learn(*control, point))
        return false;
    return AM_View_Pane::mouseDown(point, modifiers);
}

// False when the user had to choose among the control's parameters.
bool AM_View_MidiLearnPane::learn(AM_ViewControl& control, vec2 point) {
    std::vector<const ParamInfo*> parameters = learnableParametersOf(control);
    if (parameters.empty()) {
        AM_STD::trace("weird control has no learnable params connected?");
        return true;
    }
    if (learnsAsOne(control, parameters.size())) {
        // The first parameter starts the learn and the others join it, so that one controller is
        // assigned to them all. The order matters: there has to be a learn under way to add to.
        viewMan().midiLearn().midiLearnController(parameters.front()->ParamID);
        for (const ParamInfo* further : std::span(parameters).subspan(1))
            viewMan().midiLearn().midiLearnAddController(further->ParamID);
        return true;
    }
    // Keeps the menu to 20 entries; parameters beyond that can't be picked here. The minimum keeps
    // a shorter list from being padded with null pointers.
    parameters.resize(std::min(parameters.size(), mostLearnChoices));
    viewMan().menus().beginMenu(this, point);
    addLearnItems(parameters);
    viewMan().menus().popupMenu();
    invalidate();
    return false;
}

void AM_View_MidiLearnPane::mouseDrag(vec2 point) {
    if (pressed_) {
        pressed_->mouseDrag(point);
        // The movement may scroll a rack or change a layer, which shifts what the list and the
        // holes were taken from.
        scheduleCollecting();
    }
}

void AM_View_MidiLearnPane::mouseUp(vec2) {
    pressed_.reset();
}

void AM_View_MidiLearnPane::mouseDoubleClick(vec2 point, unsigned) {
    const AM_ViewControl* control = findControlBelow(point);
    if (!control || !control->isMidiLearnable())
        return;
    const std::vector<const ParamInfo*> parameters = learnableParametersOf(*control);
    // Removes the assignments only where a single click would assign without asking. A control
    // that offers a menu keeps its own, since the click doesn't say which parameter is meant.
    if (learnsAsOne(*control, parameters.size())) {
        for (const ParamInfo* parameter : parameters)
            viewMan().midiLearn().midiUnlearnController(parameter->ParamID);
    }
    // Ends the learn that the first click of the pair may have begun.
    viewMan().midiLearn().midiLearnStop();
    invalidate();
}

void AM_View_MidiLearnPane::mouseWheel(int step, unsigned modifiers) {
    // No point comes with the event, so the rack is looked for below the centre of the pane,
    // wherever the mouse is.
    const AM_ViewControl* control = findControlBelow(getBounds().centre());
    if (AM_ViewControl* rack = control ? control->findRackAncestor() : nullptr) {
        rack->mouseWheel(step, modifiers);
        // Set after the rack has handled the step, so that this pane holds the wheel capture in
        // the end and can collect again after further steps.
        viewMan().pointer().setWheelCapture(this);
        scheduleCollecting();
    }
}

// ---- Painting ----

void AM_View_MidiLearnPane::draw(AM_Context& context) {
    if (const AM_Colour* colour = getColour(backgroundColour))
        drawVeil(context, *colour);
    const AM_ClipScope inside(context, getBounds());
    for (AM_ViewControl* control : learnable_) {
        // The list dates from the last collecting; a control may have gone or been hidden since
        // then.
        if (!control || !control->isVisible())
            continue;
        const AM_ViewControl* rack = control->findRackAncestor();
        // A control scrolled partly out of its rack must not draw its state beyond the rack's
        // edge.
        const AM_ClipScope clip(context, rack ? rack->getBounds() : getBounds());
        control->drawMidiLearnState(context);
    }
}

void AM_View_MidiLearnPane::drawVeil(AM_Context& context, const AM_Colour& colour) {
    // Without holes, or with holes as dense as the veil, a plain fill looks the same and needs no
    // picture.
    if (veil_.holes.empty() || holeAlpha_ >= 1.0f) {
        fillWithColour(context, &colour, getBounds());
        return;
    }
    const std::tuple look{getBounds().size(), context.getScale(), holeAlpha_,
                          colour.getRGBA().toPacked()};
    // A tuple of references, so assigning look to it writes the four fields of veil_. That must
    // happen before paintVeil, which reads size, scale and hole alpha from there. The holes aren't
    // compared, because collectControls drops the picture itself when they change.
    auto painted = std::tie(veil_.size, veil_.scale, veil_.holeAlpha, veil_.colour);
    if (!veilPicture_ || painted != look) {
        painted = look;
        paintVeil(colour);
    }
    veilPicture_->drawInto(context, getBounds());
}

void AM_View_MidiLearnPane::paintVeil(const AM_Colour& colour) {
    const AM_Rect area{0.0f, 0.0f, veil_.size.x, veil_.size.y};
    // Mask and veil are made alike, with the same size and scale, so that they match when one is
    // laid on the other.
    const auto createPicture = [&] {
        std::unique_ptr<AM_Context> picture = viewMan().createContext(area.scaled(veil_.scale));
        picture->setScaleAndSize(veil_.scale, 0.0f, 0.0f);
        picture->beginDraw();
        return picture;
    };
    const std::unique_ptr<AM_Context> mask = createPicture();
    mask->setColour(1.0f, 1.0f, 1.0f, 1.0f);
    mask->fillRect(area);
    // White keeps the veil at full strength, and the grey of a hole sets how much of it remains
    // there: a hole alpha of 0.5 leaves half, 0 leaves nothing.
    mask->setColour(holeAlpha_, holeAlpha_, holeAlpha_, 1.0f);
    for (const AM_Rect& hole : veil_.holes)
        mask->fillRect(hole);
    mask->alphaFromBlue();
    // Softens the edges of the holes. It has to follow the filling and come before the mask is
    // applied.
    mask->directionalBlur({holeSoftness, holeSoftness, holeSoftness, holeSoftness});

    veilPicture_ = createPicture();
    fillWithColour(*veilPicture_, &colour, area);
    veilPicture_->maskWithAlpha(*mask, 1.0f, false);
}
