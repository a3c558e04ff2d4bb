// Opens a window for each question, waits for it, and keeps the open ones in order.
#include "AM_View/prompts/AM_WindowPrompter.h"

#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/prompts/AM_PromptDialog.h"
#include "AM_View/prompts/AM_PromptField.h"
#include "AM_View/prompts/AM_PromptMenu.h"
#include "AM_View/prompts/AM_PromptMessage.h"
#include "AM_View/prompts/AM_PromptPicker.h"

// A question, which covers the ones before it for as long as it lives.
template <typename Kind>
class AM_WindowPrompter::Open {
public:
    template <typename... Arguments>
    explicit Open(AM_WindowPrompter& prompter, Arguments&&... arguments)
        : questions_(prompter.questions_) {
        if (!questions_.empty())
            questions_.back()->setCovered(true);
        question_.emplace(prompter.services_, prompter.lookAround_(),
                          std::forward<Arguments>(arguments)...);
        questions_.push_back(&*question_);
    }

    ~Open() {
        const bool wasOnTop = questions_.back() == &*question_;
        std::erase(questions_, &*question_);
        question_.reset();
        if (wasOnTop && !questions_.empty())
            questions_.back()->setCovered(false);
    }

    const Kind* operator->() const { return &*question_; }
    Kind* operator->() { return &*question_; }

private:
    std::vector<AM_Prompt::Question*>& questions_;
    std::optional<Kind> question_;
};

class AM_WindowPrompter::OpenField : public AM_Dialog::Field {
public:
    OpenField(AM_WindowPrompter& prompter, const AM_Dialog::FieldRequest& request)
        : form_(prompter, request) {}

    bool isShown() const { return form_->window() != nullptr; }
    State getState() const override { return form_->getState(); }
    std::string getText() const override { return form_->getText(); }
    std::optional<Key> takeKey() override { return form_->takeKey(); }

private:
    Open<AM_Prompt::FieldForm> form_;
};

template <typename Kind, typename... Arguments>
auto AM_WindowPrompter::ask(Arguments&&... arguments) {
    decltype(std::declval<Kind>().getAnswer()) answer;
    if (services_.modal.canWait()) {
        const Open<Kind> question(*this, std::forward<Arguments>(arguments)...);
        if (question->isFinished() ||
            services_.modal.waitUntil([&] { return question->isFinished(); }))
            answer = question->getAnswer();
    }
    return answer;
}

int AM_WindowPrompter::chooseFromMenu(const AM_Menu::Table& table, vec2 position,
                                      bool alternateMenu) {
    const AM_Prompt::Surroundings around = lookAround_();
    if (!around.editor)
        return 0;
    // At the pointer, unless that is somewhere else altogether.
    const AM_Rect editor = around.editor->screenBounds().toRect();
    vec2 point = editor.position() + around.editor->pointer();
    if (!editor.contains(point))
        point = editor.position() + around.origin + position * around.scale;
    return ask<AM_Prompt::PopupMenu>(table, point, alternateMenu).value_or(0);
}

std::optional<int> AM_WindowPrompter::showMessage(const AM_Dialog::Message& message) {
    return ask<AM_Prompt::MessageForm>(message);
}

std::optional<std::filesystem::path> AM_WindowPrompter::choosePath(
    const AM_Dialog::PathRequest& request) {
    return ask<AM_Prompt::PickerForm>(request);
}

std::optional<AM_Dialog::Result> AM_WindowPrompter::runDialog(AM_Dialog::Description description) {
    return ask<AM_Prompt::DialogForm>(std::move(description));
}

std::unique_ptr<AM_Dialog::Field> AM_WindowPrompter::openField(
    const AM_Dialog::FieldRequest& request) {
    if (!lookAround_().editor)
        return nullptr;
    auto field = std::make_unique<OpenField>(*this, request);
    return field->isShown() ? std::move(field) : nullptr;
}

void AM_WindowPrompter::tick() {
    if (!questions_.empty())
        questions_.back()->tick();
}

bool AM_WindowPrompter::key(char32_t code, unsigned modifiers) {
    return !questions_.empty() && questions_.back()->key(code, modifiers);
}

void AM_WindowPrompter::refocus() {
    if (!questions_.empty())
        questions_.back()->setCovered(false);
}
