// Asks the user in windows of our own.
#pragma once

#include "AM_View/dialogs/AM_Prompter.h"
#include "AM_View/prompts/AM_PromptServices.h"

namespace AM_Prompt {
class Question;
}

// One per editor that has a display. It goes after its waits have ended and its fields have closed.
// Outside a handler of the AM_Modal nothing can wait, and a question gets no answer.
class AM_WindowPrompter : public AM_Prompter {
public:
    AM_WindowPrompter(AM_Prompt::Services services,
                      std::function<AM_Prompt::Surroundings()> lookAround)
        : services_(std::move(services)), lookAround_(std::move(lookAround)) {}

    int chooseFromMenu(const AM_Menu::Table& table, vec2 position, bool alternateMenu) override;
    std::optional<int> showMessage(const AM_Dialog::Message& message) override;
    std::optional<std::filesystem::path> choosePath(const AM_Dialog::PathRequest& request) override;
    std::optional<AM_Dialog::Result> runDialog(AM_Dialog::Description description) override;
    std::unique_ptr<AM_Dialog::Field> openField(const AM_Dialog::FieldRequest& request) override;

    void tick() override;
    bool key(char32_t code, unsigned modifiers) override;
    // Gives the open question the keyboard, which it loses when the user turns to another window.
    void refocus();

private:
    template <typename Kind>
    class Open;
    class OpenField;

    template <typename Kind, typename... Arguments>
    auto ask(Arguments&&... arguments);

    AM_Prompt::Services services_;
    std::function<AM_Prompt::Surroundings()> lookAround_;
    std::vector<AM_Prompt::Question*> questions_;  // the last one has the input
};
