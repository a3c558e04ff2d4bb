// A described dialog on the screen.
#pragma once

#include "AM_View/dialogs/AM_DialogLayout.h"
#include "AM_View/prompts/AM_PromptForm.h"

namespace AM_Prompt {

// A label with the tag "Title", directly in the root, takes the place of the dialog's title.
class DialogForm : public Form {
public:
    DialogForm(const Services& services, const Surroundings& surroundings,
               AM_Dialog::Description description);

    std::optional<AM_Dialog::Result> getAnswer() const { return result_; }

private:
    using Element = AM_Dialog::Element;

    void accept() override;
    void cancel() override { endDialog(cancelAction_); }
    void endDialog(const std::string& action);

    void findActions(const std::vector<const Element*>& elements);
    Widget* addElement(const Element& element, const AM_Rect& frame);
    Widget& addInput(const Element& element, const AM_Rect& frame);
    Widget& addCheckBox(const Element& element, const AM_Rect& frame);
    void applyTabOrder(const std::vector<std::pair<Widget*, std::optional<int>>>& controls);

    std::map<std::string, std::function<std::string()>> valueReaders_;
    std::optional<std::string> defaultAction_;
    std::string cancelAction_ = AM_Dialog::cancelAction;
    std::optional<AM_Dialog::Result> result_;
};

}  // namespace AM_Prompt
