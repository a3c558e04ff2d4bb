// The picker for files and folders.
#pragma once

#include "AM_View/dialogs/AM_Prompter.h"
#include "AM_View/prompts/AM_PromptForm.h"

namespace AM_Prompt {

// The usual places at the left, the folder's entries at the right, and above them the path, which
// may also be typed.
class PickerForm : public Form {
public:
    using path = std::filesystem::path;

    PickerForm(const Services& services, const Surroundings& surroundings,
               AM_Dialog::PathRequest request);

    std::optional<path> getAnswer() const { return answer_; }

    bool key(char32_t code, unsigned modifiers) override;

private:
    void accept() override;
    void cancel() override { finish(); }

    void addWidgets();
    void addPlaces(const AM_Rect& frame);
    void enter(path folder);
    void goUp();
    void showPath(const path& item);
    path readPath() const;
    void open(const path& item);
    void choose(const path& item);
    bool passesFilter(const path& file) const;

    AM_Dialog::PathRequest request_;
    path folder_;
    path shownPath_;
    std::vector<path> places_;
    std::vector<path> items_;
    std::optional<path> answer_;

    TextBox* pathBox_ = nullptr;
    List* placeList_ = nullptr;
    List* itemList_ = nullptr;
    CheckBox* showsHidden_ = nullptr;
    Label* status_ = nullptr;
};

}  // namespace AM_Prompt
