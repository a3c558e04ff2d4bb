// A line of text that is typed in a small window over a control.
#pragma once

#include "AM_View/dialogs/AM_Prompter.h"
#include "AM_View/prompts/AM_PromptForm.h"

#include <cstdint>
#include <deque>
#include <optional>

namespace AM_Prompt {

// Enter and the loss of the focus accept the text, Escape drops it; a field that stays open only
// notes these keys, and selects its text for the next word. Needs the editor's window.
class FieldForm : public Form {
public:
    using State = AM_Dialog::Field::State;

    FieldForm(const Services& services, const Surroundings& surroundings,
              const AM_Dialog::FieldRequest& request);

    State getState() const { return state_; }
    const std::string& getText() const { return box_->getText(); }
    std::optional<AM_Dialog::Field::Key> takeKey();

    bool key(char32_t code, unsigned modifiers) override;
    void tick() override;
    void focusChanged(bool hasFocus) override;
    void setCovered(bool covered) override;

private:
    void accept() override { end(State::accepted); }
    void cancel() override { end(State::cancelled); }
    void end(State state);
    void paint() override;

    const bool staysOpen_;
    std::deque<AM_Dialog::Field::Key> keys_;
    TextBox* box_ = nullptr;
    State state_ = State::typing;
    std::optional<std::int64_t> focusLossTime_;
};

}  // namespace AM_Prompt
