// Texts that controls have typed, in place or in a dialog; and the editors' MIDI assignments.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_FontControl.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_DialogDescription.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"
#include "Platform/AM_Input.h"

#include <utility>

namespace {

// Ties the input element to its answer: endTextDialog() reads the text under this tag, and
// startTextInput() fills the "AM_View.TextInput" dialog by it.
constexpr const char* textInputTag = "Name";
// Serves as the button's action and as its locale key. endTextDialog() takes every other action
// for a cancel.
constexpr const char* textInputAccepted = "OK";

// Built here, so that a text can be entered although the locale is missing.
AM_Dialog::Description describeTextDialog(const AM_TextRequest& request, AM_Locale& locale) {
    using AM_Dialog::Element;
    using enum AM_Dialog::ElementType;
    constexpr int width = 368;
    constexpr int multiLineHeight = 200;

    // The action stays untranslated while the label goes through the locale, so comparing the
    // answer with textInputAccepted works in every language.
    const auto button = [&](const char* action) {
        return Element{.type = Button, .text = locale.getString(action), .action = action};
    };
    const Element input{.type = request.multiLine ? MultilineTextInput : TextInput,
                        .tag = textInputTag,
                        .text = request.text,
                        .maxTextSize = static_cast<int>(request.capacity)};
    const Element buttons{.type = HStack,
                          .padding = AM_Dialog::Padding{.top = 16.0f},
                          .hAlign = AM_Dialog::Alignment::Trailing,
                          .children = {button(AM_Dialog::cancelAction), button(textInputAccepted)}};
    // The height is fixed only for several lines; a single-line dialog passes none.
    return {AM_Dialog::Type::Dialog, locale.getString("Enter Text"), width,
            request.multiLine ? std::optional(multiLineHeight) : std::nullopt,
            Element{.type = VStack, .children = {input, buttons}}};
}

// Empty when the control has no colour in that slot.
std::optional<uint32_t> packedColour(const AM_ViewControl& control, int slot) {
    const AM_Colour* colour = control.getColour(slot);
    return colour ? std::optional(colour->getRGBA().toPacked()) : std::nullopt;
}

AM_Dialog::FieldRequest describeField(const AM_ViewControl& control,
                                      const AM_TextRequest& request) {
    using Alignment = AM_Dialog::FieldRequest::Alignment;
    constexpr int backgroundSlot = 0;
    constexpr int textSlot = 2;

    AM_Dialog::FieldRequest field;
    field.bounds = control.getBounds();
    field.text = request.text;
    // One less than the capacity, the same limit that abortTextInput() applies: 32 allows 31
    // bytes. beginTextInput() has made the capacity at least 1, so this cannot wrap below zero.
    field.maxBytes = request.capacity - 1;
    // A control without a font leaves the field's default size and alignment, and so does any
    // alignment other than centre or right.
    if (const auto* lettered = dynamic_cast<const AM_FontControl*>(&control)) {
        field.fontSize = lettered->getFontSize();
        if (lettered->getFontAlignment() == AM_TextAlignment::centre)
            field.alignment = Alignment::centre;
        else if (lettered->getFontAlignment() == AM_TextAlignment::right)
            field.alignment = Alignment::right;
    }
    // Only of this type is it known which colours are those of the ground and of the letters.
    if (control.getTypeName() == "TextInput") {
        field.background = packedColour(control, backgroundSlot);
        field.textColour = packedColour(control, textSlot);
    }
    return field;
}

// Opens the one request that may exist at a time. Null means that another is open and the caller
// has to give up; otherwise the caller shares ownership, so the input outlives its removal from
// the prompts.
std::shared_ptr<AM_ViewPrompts::TextInput> beginTextInput(AM_ViewPrompts& prompts,
                                                          AM_ViewControl& control,
                                                          AM_TextRequest request) {
    if (prompts.textInput) {
        AM_STD::trace(
            "not starting new text input, because there seems to be one other open input window");
        return nullptr;
    }
    // A capacity of 0 becomes 1, which leaves room for an empty text and keeps "capacity - 1"
    // valid wherever it is used.
    request.capacity = std::clamp<std::size_t>(request.capacity, 1, AM_TextRequest::maxCapacity);
    prompts.textInput = std::make_shared<AM_ViewPrompts::TextInput>(&control, std::move(request));
    return prompts.textInput;
}

// A dialog's answer counts only while its request is still the open one.
void endTextDialog(AM_ViewMan& viewMan, AM_ViewPrompts& prompts, AM_ViewPrompts::TextInput& input,
                   const AM_Dialog::Result& result) {
    // Comparing addresses is enough: the caller's handler still holds the input, so a newer
    // request cannot have been given the same address.
    if (prompts.textInput.get() != &input)
        return;
    // Set before abortTextInput(), which would otherwise take the dialog for still open and cancel
    // the modal handlers.
    input.isAnswered = true;
    input.request.text = result.text(textInputTag);
    viewMan.abortTextInput(result.action != textInputAccepted);
}

}  // namespace

// Goes straight to a dialog built in code, whereas startTextInput() first tries a field in place.
void AM_ViewMan::requestTextInput(AM_ViewControl& control, AM_TextRequest request) {
    const auto input = beginTextInput(*prompts_, control, std::move(request));
    if (!input)
        return;
    // A handler of its own: the caller goes on at once.
    getModal().run([this, input] {
        // Stays empty without a prompter. The default result then still ends the request, which
        // would otherwise block every later one in beginTextInput().
        std::optional<AM_Dialog::Result> result;
        if (AM_Prompter* prompter = getModal().getPrompter())
            result = prompter->runDialog(describeTextDialog(input->request, getLocale()));
        endTextDialog(*this, *prompts_, *input, result.value_or(AM_Dialog::Result{}));
    });
}

void AM_ViewMan::startTextInput(AM_ViewControl& control, AM_TextRequest request) {
    const auto input = beginTextInput(*prompts_, control, std::move(request));
    if (!input)
        return;
    // The field is tried first, with the control's bounds, font and text; the dialog below is the
    // fallback when there is no prompter or it opens no field.
    if (AM_Prompter* prompter = getModal().getPrompter())
        input->field = prompter->openField(describeField(control, input->request));
    // An open field has no handler waiting for it; it ends through commitTextInput(),
    // cancelTextInput() or abortTextInput().
    if (input->field)
        return;
    // The handler holds the input by shared pointer, so it remains valid even if the request is
    // aborted while the dialog is up.
    getModal().run([this, input] {
        // Keeps its default if the dialog never calls back, and endTextDialog() is reached all the
        // same.
        AM_Dialog::Result result;
        showDialog("AM_View.TextInput",
                   {AM_Dialog::makeTextProperty(textInputTag, input->request.text),
                    AM_Dialog::makeSizeProperty(textInputTag, input->request.capacity)},
                   [&](const AM_Dialog::Result& answer) { result = answer; });
        endTextDialog(*this, *prompts_, *input, result);
    });
}

bool AM_ViewMan::isTextInputOpen() const {
    return prompts_->textInput != nullptr;
}

// The common end of field and dialog, for accepted texts as well: "cancelled" decides whether the
// accept handler gets the text.
void AM_ViewMan::abortTextInput(bool cancelled) {
    // Emptied first, so that a handler called below can start a new input, and a dialog closing
    // late is turned away by endTextDialog().
    const auto input = std::exchange(prompts_->textInput, nullptr);
    if (!input)
        return;
    AM_TextRequest& request = input->request;
    // The field is taken out of the input, and this variable is gone again before the control's
    // handlers run.
    if (const auto field = std::move(input->field))
        request.text = field->getText();
    else if (!input->isAnswered)
        getModal().cancelAll();  // closes its dialog
    // With a capacity of 32 at most 31 are handed on, even if the field or dialog returned more.
    if (input->control && !cancelled && request.accept)
        request.accept(std::string(AM_STD::cutAtCharacter(request.text, request.capacity - 1)));
    // Tested again because the accept handler may have removed the control. The message goes out
    // in both cases, with 1 for cancelled and 0 for accepted.
    if (input->control)
        input->control->receiveMessage(this, AM_Message_TextEdited, cancelled ? 1 : 0,
                                       reinterpret_cast<void*>(request.userValue));
}

void AM_ViewMan::commitTextInput() {
    // Only a field can be committed from here; a dialog gives its own answer. The state is read
    // before abortTextInput() empties the pointer that "input" refers to.
    if (const auto& input = prompts_->textInput; input && input->field)
        abortTextInput(input->field->getState() == AM_Dialog::Field::State::cancelled);
}

void AM_ViewMan::cancelTextInput() {
    abortTextInput(true);
}

bool AM_ViewMan::handleTextInputKey(char32_t key, unsigned modifiers) {
    // The prompter comes first, so its own windows can use Enter and Escape before the open input
    // does.
    if (AM_Prompter* prompter = getModal().getPrompter(); prompter && prompter->key(key, modifiers))
        return true;
    if (!isTextInputOpen() || (key != AM_Key::enter && key != AM_Key::escape))
        return false;
    // With a dialog instead of a field, commitTextInput() does nothing, yet Enter still counts as
    // handled.
    if (key == AM_Key::enter)
        commitTextInput();
    else
        cancelTextInput();
    return true;
}

void AM_ViewMan::loadMidiAssignFile() {
    const auto file = getMidiAssignPath(productNames(getProcessDescription()));
    AM_PreferencesView* preferences = getPreferencesView();
    // Both are needed, the path found from the product names and the preferences view that holds
    // the map; if either is missing, only the trace tells.
    if (file && preferences)
        preferences->getMidiAssignMap().readMidiAssignFile(*file, getViewInterface());
    else
        AM_STD::trace("ERROR: Can't load MIDI assign file.");
}
