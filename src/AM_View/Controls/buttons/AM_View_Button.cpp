// A button's value, its presses, its picture and its records.
#include "AM_View/Controls/buttons/AM_View_Button.h"

#include "AM_View/Controls/buttons/AM_HelpMenu.h"
#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_PeerMessages.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/core/AM_Learnable.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/AM_View_Pane.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewCommands.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortKinds buttonValueKinds = PortKind::integer | PortKind::continuous;
// This table and the two below follow the order of Port, ColourSlot and GraphicSlot in the header;
// a change to one side needs the same change on the other.
constexpr AM_PortDescriptor buttonPorts[] = {{"Button Value", buttonValueKinds},
                                             {"Mirror Value", buttonValueKinds},
                                             {"Context Menu", PortKind::numbers}};
constexpr std::string_view buttonColours[] = {"Background", "Border", "Text", "BackgroundHilite",
                                              "TextHilite"};
constexpr std::string_view buttonGraphics[] = {"ButtonBackground", "ButtonForeGround",
                                               "ButtonONGraphic", "ButtonOFFGraphic"};
constexpr std::string_view pushWords[] = {"No", "Yes"};
constexpr int shortestPush = 3;  // ticks

}  // namespace

const AM_ControlType AM_View_Button::type =
    AM_ControlType::of<AM_View_Button>("Button On-Off", {26, 12}, LabelPlacement::below);

AM_View_Button::AM_View_Button(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type),
      View_ButtonActionClient(static_cast<AM_ViewControl&>(*this)),
      fontSize_(plainCaptionSize) {
    setupPortsAndResources(
        {.ports = buttonPorts, .colours = buttonColours, .graphics = buttonGraphics});
}

AM_View_Button::~AM_View_Button() {
    // After a quick click the release still waits for timer(), which can no longer run for this
    // button. The off value is handed over here, or the parameter would stay on.
    if (!isReleasePending_)
        return;
    releaseAfterEnd(*this, mirrorPort, getMinValue());
    releaseAfterEnd(*this, valuePort, getMinValue());
}

void AM_View_Button::makeLink(std::string_view address, float fontSize) {
    // Both texts hold the address: the caption then reads the same in either state, and
    // mouseDown() passes onText to the command as the link to open.
    onText = offText = address;
    command = AM_Command::openLink;
    fontSize_ = fontSize;
    invalidate();
}

// ---- The value ----

float AM_View_Button::getShownValue() const {
    // A mirror reads the master's stored value, and isOn() compares it with the mirror's own
    // onValue_. With the master at 2, of mirrors with on-values 1, 2 and 3 just the second is lit.
    if (master_)
        return master_->value_;
    // The pane's visibility counts here, not the parameter, so the button goes dark when something
    // else closes the pane.
    if (clientPane_)
        return clientPane_->isVisible() ? onValue_ : getMinValue();
    return value_;
}

void AM_View_Button::connectParameterPort(int port, const ParamInfo* parameter) {
    AM_ViewControl::connectParameterPort(port, parameter);
    const AM_ValueToString::Converter* converter = getPort(valuePort)->converter;
    if (port == mirrorPort)
        getPort(mirrorPort)->converter = converter;
    if (port != valuePort)
        return;
    // Cleared first so that names of an earlier parameter cannot survive. With a special converter
    // the list stays empty, and sendStateMessage() then does nothing.
    stateTexts_.clear();
    if (getParamInfo() && (!converter || converter->key() == "generic"))
        stateTexts_ = viewInterface().buildValueNameList(*getParamInfo());
}

void AM_View_Button::setParameterValue(int port, const AM_PortValue& value) {
    if (port != valuePort)
        return;
    // Stored before the message and the pane update, because mirrors and updateClientPane() both
    // read value_.
    value_ = value.number();
    AM_ViewControl::setParameterValue(port, value);
    if (isMaster_)
        sendMessage(AM_TYPE_ViewControl, AM_Message_MasterButton{});
    updateClientPane();
}

void AM_View_Button::receiveMessage(AM_Object* sender, AM_Message message) {
    AM_ViewControl::receiveMessage(sender, message);
    // The test for a null sender matters: a button without a master would otherwise match a
    // message that has no sender.
    if (message.is<AM_Message_MasterButton>() && sender && sender == master_.get())
        invalidate();
    else if (message.is<AM_Message_ViewInitialized>() && getParamInfo())
        updateClientPane();
}

// ---- The client pane ----

void AM_View_Button::setClientPane(AM_ViewControl* pane) {
    clientPane_ = pane;
    // The timer watches the pane's visibility from now on and redraws the button when it changes.
    setTimerEnabled(true);
    invalidate();
}

void AM_View_Button::updateClientPane() {
    if (!clientPane_)
        return;
    // Any value other than zero opens the pane, whatever onValue_ is.
    const bool opens = value_ != 0.0f;
    // The rival leaves first, since both panes occupy the same place.
    if (opens && rivalPane_)
        rivalPane_->setVisibleForLayer(false);
    if (auto* pane = dynamic_cast<AM_View_Pane*>(clientPane_.get()))
        pane->setOpenedByButton(opens);
    clientPane_->setVisibleForLayer(opens);
    clientPane_->sendMessage(AM_TYPE_ViewControl,
                             AM_Message_LayerChanged{clientPane_->getCurrentLayer()});
    if (opens && clientPane_->getLevel() > 0) {
        viewMan().painter().setOverlay(*clientPane_, true);  // to the front of its level
        clientPane_->invalidate();
    }
}

// ---- The mouse ----

bool AM_View_Button::mouseDown(vec2 point, unsigned modifiers) {
    if (menuDelegate) {
        if (const std::optional<bool> answer = menuDelegate->contextMenu(*this, point, modifiers))
            return *answer;
    }
    if (modifiers & AM_Modifier::secondary && getParamInfo()) {
        showContextMenu(point, modifiers);
        return false;
    }
    // A press on a mirror ends here: it runs no command or button action of its own and is not
    // tracked.
    if (master_) {
        selectOnMaster();
        return false;
    }
    toggle();
    if (command == AM_Command::goWebsite || command == AM_Command::openLink) {
        // This branch returns false, so the press is not tracked and mouseUp() cannot be counted
        // on to end the push.
        if (pushOnly)
            release();
        if (command == AM_Command::goWebsite)
            showHelpMenu(*this, point, modifiers);
        else
            viewMan().commands().executeCommand(command, onText);
        return false;
    }
    const bool tracks = pushOnly;
    if (tracks) {
        pushTicks_ = shortestPush;
        // Drops a release left over from the previous click, so that timer() cannot end this push
        // while the button is held.
        isReleasePending_ = false;
        setTimerEnabled(true);
    }
    // A command may destroy this button. What is needed afterwards therefore lives on the stack:
    // tracks, and a reference that turns empty with the button.
    const AM_ControlRef<> self(this);
    if (command == AM_Command::lockPane)
        lockPane();
    else if (command != AM_Command::none)
        viewMan().commands().executeCommand(command);
    if (self)
        executeButtonActions();
    return tracks;
}

// Locks all that stands on the button's pane, or unlocks it if all of it is locked.
void AM_View_Button::lockPane() {
    std::vector<const ParamInfo*> parameters;
    getParentControl()->forEachControl([&](const AM_ViewControl& control) {
        for (const AM_Port& port : control.getPorts()) {
            if (isLockable(port.parameter))
                parameters.push_back(port.parameter);
        }
    });
    // Decided once for the whole pane, so a parameter that sits on two controls gets the same
    // order twice. With two of three locked, a press locks all three and the next one unlocks
    // them. An empty list counts as all locked, and the loop below has nothing to do.
    const bool locks = !std::ranges::all_of(parameters, [](const ParamInfo* parameter) {
        return parameter->hasFlag(ParamFlag::locked);
    });
    for (const ParamInfo* const parameter : parameters)
        viewInterface().lockParameter(*parameter, locks);
}

void AM_View_Button::toggle() {
    // Any value but onValue_ counts as off: with a minimum of 0 and an on-value of 2, a parameter
    // at 1 goes to 2 first and then to 0.
    const float value = isOn() ? getMinValue() : onValue_;
    if (getParamInfo(mirrorPort))
        sendParameterValue(mirrorPort, value);
    sendParameterValue(valuePort, value);
    sendStateMessage();
}

void AM_View_Button::selectOnMaster() {
    // The undo step comes before the new value so that it holds the old one. Pressing a lit mirror
    // sends the same value again, so it stays lit, as in a group of radio buttons.
    master_->pushParameterUndo(valuePort);
    master_->sendParameterValue(valuePort, onValue_);
    master_->sendStateMessage();
    invalidate();
}

void AM_View_Button::release() {
    isReleasePending_ = false;
    if (getParamInfo(mirrorPort))
        sendParameterValue(mirrorPort, getMinValue());
    sendParameterValue(valuePort, getMinValue());
    sendStateMessage();
}

void AM_View_Button::mouseUp(vec2) {
    // Let go after one tick, the button has two left and timer() releases it when they are over.
    // Let go after five, it is released at once.
    if (pushOnly && pushTicks_ > 0)
        isReleasePending_ = true;
    else if (pushOnly)
        release();
}

void AM_View_Button::cancelTracking() {
    // Does not wait for the shortest push. release() also clears the pending flag, so ticks still
    // running cannot release a second time.
    if (pushOnly)
        release();
}

void AM_View_Button::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

void AM_View_Button::timer() {
    // While the button is held, the count stops at 0 without a release, and mouseUp() does the
    // rest.
    if (pushTicks_ > 0 && --pushTicks_ == 0 && isReleasePending_)
        release();
    const bool isShown = clientPane_ && clientPane_->isVisible();
    if (std::exchange(isPaneShown_, isShown) != isShown)  // also by other means than this button
        invalidate();
    // Without a pane to watch, the timer stops as soon as the push has had its ticks.
    setTimerEnabled(clientPane_ || pushTicks_ > 0);
}

bool AM_View_Button::handleMouseMove(vec2, vec2) {
    // The button's own help text goes before the parameter's info line, and a hidden parameter
    // gets no line at all.
    if (help_.show())
        return true;
    if (getPort(valuePort)->hasFlag(ParamFlag::hidden))
        return false;
    sendStateMessage();
    return true;
}

void AM_View_Button::sendStateMessage() {
    const ParamInfo* parameter = getParamInfo();
    if (!parameter || stateTexts_.empty())
        return;
    const ModuleInfo* module = viewInterface().getModuleInfo(parameter->moduleID);
    // Names are counted from the parameter's minimum: with a minimum of 1, a value of 3 takes the
    // name at index 2. Outside the list the line shows an empty value text.
    const int state = AM_PixelRect::truncate(value_ - parameter->minValue);
    const bool isNamed = state >= 0 && state < std::ssize(stateTexts_);
    AM_ViewInfoLine& line = viewMan().infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setParameter(*parameter, module);
    line.setValueText(isNamed ? stateTexts_[static_cast<std::size_t>(state)].text : "");
    viewMan().infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
}

// ---- Painting ----

void AM_View_Button::draw(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    const bool on = isOn();
    drawGraphicSlot(context, getGraphic(backgroundGraphic), bounds);
    drawGraphicSlot(context, getGraphic(foregroundGraphic), bounds, on ? 1.0f : 0.0f);
    drawGraphicSlot(context, getGraphic(on ? onGraphic : offGraphic), bounds);
    fillWithColour(context,
                   firstColourOf(*this, {on ? onColour : backgroundColour, backgroundColour}),
                   bounds);
    frameWithColour(context, getColour(borderColour), bounds.inset(0.5f));
    // The plain text colour decides whether there is a caption at all; a colour for the on state
    // alone does not bring one up.
    if (getColour(textColour))
        drawPlainCaption(context,
                         firstColourOf(*this, {on ? onTextColour : textColour, textColour}),
                         on ? onText : offText, bounds, fontSize_);
}

// ---- Records ----

AM_Properties AM_View_Button::getPropertyDescriptions() {
    // A mirror sends its on-value to the master's parameter, so the limits have to come from
    // there.
    const AM_View_Button& ranged = master_ ? *master_ : *this;
    return {
        {"isMaster", isMaster_, false},
        {"onValue", onValue_, ranged.getMinValue(), ranged.getMaxValue(), 1, 1},
        {"clientpane", clientPane_, {.id = 1}},
        {"rivalpane", rivalPane_, {.id = 1}},
        {"master", master_, {.id = 1}},
        {"ActionID", command, AM_HexCode(), {.id = 1, .cloned = false}},
        {"PushOnly", pushOnly, pushWords, false, {.id = 1, .cloned = false}},
        {"help", help_.text, AM_HoverHelp::longestText},
    };
}

void AM_View_Button::setProperty(std::string_view name, int id, std::string_view value) {
    // Button actions are not among the descriptions above: they are read here and written by
    // outputButtonActions(), which has to stay in step.
    if (name == "buttonAction")
        setButtonActionProperty(value);
    else
        AM_ViewControl::setProperty(name, id, value);
}

void AM_View_Button::propertyChanged(std::string_view name) {
    // The reference already holds the new pane; the call is made for the timer and the redraw.
    if (name == "clientpane")
        setClientPane(clientPane_);
    else if (master_ == this)
        master_.reset();
}

void AM_View_Button::outputProperties(std::ostream& script) {
    AM_ViewControl::outputProperties(script);
    outputButtonActions(script);
}

void AM_View_Button::copySettingsTo(AM_ViewControl& clone) {
    auto& copy = static_cast<AM_View_Button&>(clone);
    // A clone of a mirror shares that mirror's master. This avoids chains, which would not work
    // because getShownValue() looks just one step up.
    copy.master_ = isMaster_ ? this : master_.get();
    copy.isMaster_ = false;
}
