#include "AM_View/Controls/captions/AM_View_TextInput.h"

#include "AM_Files/AM_String.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortDescriptor textInputPorts[] = {{"Text", PortKind::text}};
constexpr std::string_view textInputColours[] = {
    "Background",   "Background disabled",     "Text",        "Text disabled",
    "Text not set", "Text not set & disabled", "Cursor Color"};
constexpr std::string_view textInputGraphics[] = {"Background", "Background disabled"};

constexpr std::size_t unboundInputCapacity = 256;
constexpr std::size_t longestReplacementText = 63;

}  // namespace

const AM_ControlType AM_View_TextInput::type =
    AM_ControlType::of<AM_View_TextInput>("TextInput", {64, 12});

AM_View_TextInput::AM_View_TextInput(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_CaptionControl(viewMan, bounds, type, Truncation::left) {
    setupPortsAndResources(
        {.ports = textInputPorts, .colours = textInputColours, .graphics = textInputGraphics});
    fallBackToBlack(textColour);
}

// ---- Typing ----

void AM_View_TextInput::openInput() {
    if (viewMan().textInput().isTextInputOpen())
        return;
    isEditing_ = true;
    invalidate();
    const ParamInfo* parameter = getParamInfo();
    AM_TextRequest request{.text = getText(),
                           .capacity = parameter ? static_cast<std::size_t>(parameter->maxValue)
                                                 : unboundInputCapacity,
                           .accept = [this](const std::string& typed) { setText(typed); }};
    if (staysOpen)
        request.keyPressed = [this](const std::string& text, char32_t key) {
            if (delegate)
                delegate->textInputKey(*this, text, key);
        };
    viewMan().textInput().startTextInput(*this, std::move(request));
}

void AM_View_TextInput::endInput(bool cancelled) {
    const bool wasEditing = std::exchange(isEditing_, false);
    invalidate();
    if (!wasEditing)  // the GUI editor has asked for a name
        return;
    const std::string text = getText();
    if (getParamInfo() && !cancelled) {
        pushParameterUndo(0);
        sendParameterValue(0, AM_PortValue::text(text));
        viewMan().history().commitUndoStep();
    }
    if (getParamInfo() && viewMan().options().isKeyControlEnabled())
        viewMan().focus().setActiveControl(this);
    if (delegate)
        delegate->textInputChanged(*this, text, cancelled);
}

bool AM_View_TextInput::mouseDown(vec2, unsigned) {
    openInput();
    return false;
}

bool AM_View_TextInput::handleKeyEvent(char32_t key, unsigned modifiers) {
    if (isEditMode() || key != AM_Key::enter)
        return AM_CaptionControl::handleKeyEvent(key, modifiers);
    openInput();
    return true;
}

void AM_View_TextInput::setParameterValue(int port, const AM_PortValue& value) {
    AM_CaptionControl::setParameterValue(port, value);
    if (port == 0 && value && !value.isNumber())
        setText(value.text());
}

void AM_View_TextInput::receiveMessage(AM_Object* sender, AM_Message message) {
    if (const auto* input = message.as<AM_Message_TextEdited>())
        endInput(input->isCancelled);
    else if (message.is<AM_Message_PresetChanged>() && getParamInfo())
        setText(getParameterValuePointer(0).text());
    else
        AM_CaptionControl::receiveMessage(sender, message);
}

// ---- Painting ----

const AM_Colour* AM_View_TextInput::chooseTextColour(bool showsReplacement) const {
    constexpr int noSlot = -1;
    const auto when = [](bool condition, int slot) { return condition ? slot : noSlot; };
    return firstColourOf(*this, {when(!isEnabled() && showsReplacement, disabledUnsetTextColour),
                                 when(!isEnabled(), disabledTextColour),
                                 when(showsReplacement, unsetTextColour), textColour});
}

void AM_View_TextInput::draw(AM_Context& context) {
    drawGround(context);
    if (isEditing_)
        return;
    const bool showsReplacement = getText().empty();
    context.setColourObject(chooseTextColour(showsReplacement));
    const std::string_view whole = showsReplacement ? replacement_ : getText();
    if (fitsTextToRect_)
        drawWrapped(context, whole);
    else
        drawLine(context, showsReplacement ? whole : fitText(context, getBounds().width),
                 getBounds());
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_View_TextInput::getPropertyDescriptions() {
    return describeCaption({
        {"empty string replace", replacement_, longestReplacementText},
        {"fitTextToRect", fitsTextToRect_, switchWords, false, {.early = true}},
    });
}
