// What the GUI manager keeps for its menu, its text input and its texts.
#pragma once

#include "AM_View/core/AM_ControlRef.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/dialogs/AM_TextRequest.h"
#include "AM_View/prompts/AM_WindowPrompter.h"

#include <optional>

struct AM_ViewPrompts {
    struct OpenMenu {
        AM_ControlRef<> owner;
        vec2 position;
        AM_Menu::Table table;
        std::optional<AM_Menu::Menu> model;
        bool isOpen = false;
    };
    struct TextInput {
        TextInput(AM_ControlRef<> asker, AM_TextRequest wish)
            : control(std::move(asker)), request(std::move(wish)) {}

        AM_ControlRef<> control;
        AM_TextRequest request;
        std::unique_ptr<AM_Dialog::Field> field;  // null while a dialog asks for the text
        bool isAnswered = false;                  // by that dialog
    };

    // Inside a handler the question is asked there and then; elsewhere it becomes a handler, and
    // counts as false while it waits.
    bool askInHandler(std::function<bool()> question);

    AM_Locale locale;
    std::unique_ptr<AM_WindowPrompter> windows;  // while the editor has a display
    OpenMenu menu;
    std::shared_ptr<TextInput> textInput;  // its dialog watches whether it still stands
    AM_Modal modal;                        // last: waiting handlers end before the rest goes
};
