// A user who answers menus, boxes, pickers, dialogs and text fields at once, from a script.
#pragma once

#include "AM_View/dialogs/AM_DialogDescription.h"
#include "AM_View/dialogs/AM_MenuTable.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/dialogs/AM_Prompter.h"

#include <deque>
#include <functional>

//     ScriptedPrompter user(viewMan.prompts().getModal());
//     user.choose("Shape/Saw");   // before the click that opens the menu
//     rightClick(control);
//     EXPECT_THAT(user.menuLines(), Contains("Shape/Square"));
//
// Each answer is used once, in order. A question without one is dismissed; a field without one
// stays open. An answer that its question doesn't offer fails the test.
class ScriptedPrompter : public AM_Prompter {
public:
    // For code outside an editor; and in place of an editor's own windows, which must outlive it.
    ScriptedPrompter() = default;
    explicit ScriptedPrompter(AM_Modal& modal);
    ~ScriptedPrompter() override;

    // The texts from the top level down to the entry, joined by "/".
    void choose(std::string entryPath) { menuAnswers_.push_back(std::move(entryPath)); }
    // A button of a message box.
    void press(std::string button) { messageAnswers_.push_back(std::move(button)); }
    void pick(std::filesystem::path item) { pathAnswers_.push_back(std::move(item)); }
    // Inputs that aren't named keep their texts: answerDialog("Save", {{"NameText", "Bass"}}).
    void answerDialog(std::string action, AM_Dialog::Values values = {});
    // What goes on while a dialog or a message box is open.
    std::function<void()> duringDialog;
    // Into a field in place, or into the input "Name" of a dialog, followed by Enter. The manager
    // takes a field's text on its next tick.
    void type(std::string text) { typedTexts_.push_back(std::move(text)); }

    // The last menu as it was shown, one path for each item and "-" for a separator. Behind an item
    // stand " [x]" when it is checked and " [disabled]".
    const std::vector<std::string>& menuLines() const { return menuLines_; }

    // Everything that was asked so far.
    int numMenus = 0;
    std::vector<AM_Dialog::Message> messages;
    std::vector<AM_Dialog::PathRequest> pathRequests;
    std::vector<AM_Dialog::Description> dialogs;
    std::vector<AM_Dialog::FieldRequest> fields;

    int chooseFromMenu(const AM_Menu::Table& table, vec2 position, bool alternateMenu) override;
    std::optional<int> showMessage(const AM_Dialog::Message& message) override;
    std::optional<std::filesystem::path> choosePath(const AM_Dialog::PathRequest& request) override;
    std::optional<AM_Dialog::Result> runDialog(AM_Dialog::Description description) override;
    std::unique_ptr<AM_Dialog::Field> openField(const AM_Dialog::FieldRequest& request) override;

private:
    void listMenu(const AM_Menu::Table& table, int menu, bool alternateMenu,
                  const std::string& prefix, std::map<std::string, int>& choosable);

    AM_Modal* modal_ = nullptr;
    AM_Prompter* replaced_ = nullptr;
    const Scope scope_{this};

    std::deque<std::string> menuAnswers_;
    std::deque<std::string> messageAnswers_;
    std::deque<std::filesystem::path> pathAnswers_;
    std::deque<AM_Dialog::Result> dialogAnswers_;
    std::deque<std::string> typedTexts_;
    std::vector<std::string> menuLines_;
};
