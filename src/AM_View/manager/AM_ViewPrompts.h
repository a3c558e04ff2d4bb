// Questions to the user: the editor's texts, its described dialogs, and the life of them all.
#pragma once

#include "AM_View/dialogs/AM_DialogValues.h"

#include <functional>
#include <memory>
#include <string>

class AM_Display;
class AM_Locale;
class AM_Modal;
class AM_ViewMan;
class AM_WindowPrompter;

class AM_ViewPrompts {
public:
    explicit AM_ViewPrompts(AM_ViewMan& viewMan);
    ~AM_ViewPrompts();

    // Whatever may open a menu or a dialog runs through it.
    AM_Modal& getModal() { return *modal_; }
    AM_Locale& getLocale() { return *locale_; }
    void initializeLocale();
    // From now on they are asked in windows of that display; null for none.
    void attachPrompts(AM_Display* display);
    // First in every tick: carries on the handlers whose answers have come.
    void tickPrompts();
    // Ends every menu, dialog and text input as cancelled.
    void cancelPrompts();
    // While a dialog or a text field has the input, the editor takes no mouse events.
    bool isModalWindowActive() const;
    // Brings that window to the front.
    void refocus();
    // One of the locale's dialogs; the callback gets the button and the values.
    void showDialog(const std::string& name, const AM_Dialog::Values& inputs,
                    AM_Dialog::ResultCallback callback = {});
    // For a box with the title missingDataFolder; empty while the folder is there.
    std::string describeMissingDataFolder() const;
    static constexpr const char* missingDataFolder = "Data folder missing";
    // Inside a handler the question is asked there and then; elsewhere it becomes a handler, and
    // counts as false while it waits.
    bool askInHandler(std::function<bool()> question);

private:
    AM_ViewMan& viewMan_;
    std::unique_ptr<AM_Locale> locale_;
    std::unique_ptr<AM_WindowPrompter> windows_;  // while the editor has a display
    std::unique_ptr<AM_Modal> modal_;             // last: waiting handlers end before the rest goes
};
