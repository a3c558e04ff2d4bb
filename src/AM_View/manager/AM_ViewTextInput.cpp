/*
 * Lets one control at a time ask for a text, through a dialog or through a field laid over the
 * control. Both ways start in begin(), which stores the shared input, and end in abortTextInput(),
 * which takes that input out before the control hears of the result. Handlers that wait on a
 * dialog hold their own share of the input, so that one which wakes late can tell whether its
 * request is still open. Fields are driven by tick() and the key handler, dialogs answer through
 * endDialog().
 */
#include "AM_View/manager/AM_ViewTextInput.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_FontControl.h"
#include "AM_View/core/AM_SkinEdits.h"
#include "AM_View/dialogs/AM_DialogDescription.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/dialogs/AM_Prompter.h"
#include "AM_View/dialogs/AM_TextRequest.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

#include <utility>

namespace {

constexpr const char* textInputTag = "Name";
constexpr const char* textInputAccepted = "OK";

// Built here, so that a text can be entered although the locale is missing.
AM_Dialog::Description describeTextDialog(const AM_TextRequest& request, AM_Locale& locale) {
    using AM_Dialog::Element;
    using enum AM_Dialog::ElementType;
    constexpr int width = 368;
    constexpr int multiLineHeight = 200;

    // The action serves as the key of the caption too. endDialog() compares the action, not the
    // translated caption, so the locale can't change what a button does.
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
    return {AM_Dialog::Type::Dialog, locale.getString("Enter Text"), width,
            request.multiLine ? std::optional(multiLineHeight) : std::nullopt,
            Element{.type = VStack, .children = {input, buttons}}};
}

// Empty where the control has no colour in that slot, which leaves the field's own colour unset.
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
    // One byte less than the capacity, as in the cut on acceptance: a capacity of 32 leaves 31
    // bytes. The subtraction can't wrap, because begin() has raised the capacity to at least 1.
    field.maxBytes = request.capacity - 1;
    field.staysOpen = request.keyPressed != nullptr;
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

}  // namespace

// Held by input_ and by the handlers at work on it, so it outlives its removal from input_ until
// the last of them lets go.
struct AM_ViewTextInput::Input {
    Input(AM_ControlRef<> asker, AM_TextRequest wish)
        : control(std::move(asker)), request(std::move(wish)) {}

    // Has to be tested before use, since the control may be deleted while the text is being
    // entered.
    AM_ControlRef<> control;
    AM_TextRequest request;
    std::unique_ptr<AM_Dialog::Field> field;  // null while a dialog asks for the text
    bool isAnswered = false;                  // by that dialog
};

// Only a field whose request takes the single keys leaves the user free. A dialog, or a field
// without such a function, has to be ended first.
bool AM_ViewTextInput::isTextInputModal() const {
    return input_ && !(input_->field && input_->request.keyPressed);
}

std::shared_ptr<AM_ViewTextInput::Input> AM_ViewTextInput::begin(AM_ViewControl& control,
                                                                 AM_TextRequest request) {
    // A second request is dropped, not queued: its control gets neither a text nor a message.
    if (input_) {
        AM_STD::trace(
            "not starting new text input, because there seems to be one other open input window");
        return nullptr;
    }
    // A capacity of 0 would make the later capacity - 1 wrap to the largest size. Raised to 1, it
    // allows 0 bytes, an empty text.
    request.capacity = std::clamp<std::size_t>(request.capacity, 1, AM_TextRequest::maxCapacity);
    input_ = std::make_shared<Input>(&control, std::move(request));
    return input_;
}

// A dialog's answer counts only while its request is still the open one.
void AM_ViewTextInput::endDialog(Input& input, const AM_Dialog::Result& result) {
    // The input may have ended, or another may have begun, while the dialog was up. Comparing
    // addresses is enough, because the handler's share keeps this input alive and no new one can
    // get its address.
    if (input_.get() != &input)
        return;
    // Has to be set before abortTextInput(), which would otherwise take the dialog for one still
    // open and cancel all modal handlers.
    input.isAnswered = true;
    input.request.text = result.text(textInputTag);
    abortTextInput(result.action != textInputAccepted);
}

void AM_ViewTextInput::requestTextInput(AM_ViewControl& control, AM_TextRequest request) {
    const auto input = begin(control, std::move(request));
    if (!input)
        return;
    // A handler of its own: the caller goes on at once.
    viewMan_.prompts().getModal().run([this, input] {
        std::optional<AM_Dialog::Result> result;
        if (AM_Prompter* prompter = viewMan_.prompts().getModal().getPrompter())
            result = prompter->runDialog(
                describeTextDialog(input->request, viewMan_.prompts().getLocale()));
        // A default result stands in where there is no prompter or no answer, so that the input is
        // closed in either case and doesn't block the next request.
        endDialog(*input, result.value_or(AM_Dialog::Result{}));
    });
}

void AM_ViewTextInput::startTextInput(AM_ViewControl& control, AM_TextRequest request) {
    const auto input = begin(control, std::move(request));
    if (!input)
        return;
    if (AM_Prompter* prompter = viewMan_.prompts().getModal().getPrompter())
        input->field = prompter->openField(describeField(control, input->request));
    // With a field there is nothing to wait for here, as tick() notices its end. Without a
    // prompter, or when it gives no field, the dialog below asks instead.
    if (input->field)
        return;
    viewMan_.prompts().getModal().run([this, input] {
        AM_Dialog::Result result;
        viewMan_.prompts().showDialog(
            "AM_View.TextInput",
            {AM_Dialog::makeTextProperty(textInputTag, input->request.text),
             AM_Dialog::makeSizeProperty(textInputTag, input->request.capacity)},
            [&](const AM_Dialog::Result& answer) { result = answer; });
        endDialog(*input, result);
    });
}

void AM_ViewTextInput::abortTextInput(bool cancelled) {
    // Emptied before anything else is called, so that a nested call finds no open input and
    // returns, and the control may start a new one from its message.
    const auto input = std::exchange(input_, nullptr);
    if (!input)
        return;
    AM_TextRequest& request = input->request;
    // The field lives only until the end of this if statement, so it is gone before the text is
    // accepted. Its text is fetched for a cancelled input too, but then isn't used.
    if (const auto field = std::move(input->field))
        request.text = field->getText();
    else if (!input->isAnswered)
        viewMan_.prompts().getModal().cancelAll();  // closes its dialog
    const auto accept = [&request] {
        request.accept(std::string(AM_STD::cutAtCharacter(request.text, request.capacity - 1)));
    };
    if (input->control && !cancelled && request.accept) {
        if (input->control->isEditMode())
            editSettings(*input->control, accept);
        else
            accept();
    }
    // Sent after the text was accepted, and for a cancelled input as well. The reference is tested
    // again because accepting may have deleted the control.
    if (input->control)
        input->control->receiveMessage(&viewMan_,
                                       AM_Message_TextEdited{cancelled, request.userValue});
}

void AM_ViewTextInput::commitTextInput() {
    // An input without a field is left alone, since its dialog brings the answer. A field that was
    // already cancelled stays cancelled, even if Enter led here.
    if (const auto& input = input_; input && input->field)
        abortTextInput(input->field->getState() == AM_Dialog::Field::State::cancelled);
}

bool AM_ViewTextInput::handleTextInputKey(char32_t key, unsigned modifiers) {
    // The prompter is offered the key first, and only one that it leaves can end the input. While
    // a dialog asks for the text, Enter changes nothing here but still counts as handled, whereas
    // Escape cancels.
    if (AM_Prompter* prompter = viewMan_.prompts().getModal().getPrompter();
        prompter && prompter->key(key, modifiers))
        return true;
    if (!isTextInputOpen() || (key != AM_Key::enter && key != AM_Key::escape))
        return false;
    if (key == AM_Key::enter)
        commitTextInput();
    else
        cancelTextInput();
    return true;
}

void AM_ViewTextInput::tick() {
    AM_Dialog::Field* field = input_ ? input_->field.get() : nullptr;
    // Takes one key per tick. The return below puts off the check for the end of the input until a
    // tick finds no key waiting.
    if (const auto key = field ? field->takeKey() : std::nullopt) {
        // The captured share keeps the request, and with it the function that is running, alive
        // even if that function ends the input.
        viewMan_.prompts().getModal().run([input = input_, key = *key] {
            if (input->control)
                input->request.keyPressed(key.text, key.code);
        });
        return;
    }
    if (!field || field->getState() == AM_Dialog::Field::State::typing)
        return;
    const bool cancelled = field->getState() == AM_Dialog::Field::State::cancelled;
    viewMan_.prompts().getModal().run([this, cancelled] { abortTextInput(cancelled); });
}
