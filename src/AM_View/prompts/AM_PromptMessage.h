// A message box: a title, a text, perhaps a sign, and a row of buttons.
#pragma once

#include "AM_View/dialogs/AM_Prompter.h"
#include "AM_View/prompts/AM_PromptForm.h"

namespace AM_Prompt {

class MessageForm : public Form {
public:
    MessageForm(const Services& services, const Surroundings& surroundings,
                const AM_Dialog::Message& message);

    std::optional<int> getAnswer() const { return answer_; }

private:
    void accept() override { answer(0); }
    void cancel() override { answer(escapeButton_); }
    void answer(int button);

    float widthFor(const AM_Dialog::Message& message, float textLeft);

    int escapeButton_;
    std::optional<int> answer_;
};

}  // namespace AM_Prompt
