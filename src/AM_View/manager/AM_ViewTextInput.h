// Texts that controls have typed, in place or in a dialog.
#pragma once

#include "AM_View/dialogs/AM_DialogValues.h"
#include "AM_View/dialogs/AM_TextRequest.h"

#include <memory>

class AM_ViewControl;
class AM_ViewMan;

class AM_ViewTextInput {
public:
    explicit AM_ViewTextInput(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // In a small dialog, or in a field over the control.
    void requestTextInput(AM_ViewControl& control, AM_TextRequest request);
    void startTextInput(AM_ViewControl& control, AM_TextRequest request);
    bool isTextInputOpen() const { return input_ != nullptr; }
    // Whether the user has to end it before working on.
    bool isTextInputModal() const;
    void abortTextInput(bool cancelled);
    // Nothing happens while no input is open.
    void commitTextInput();
    void cancelTextInput() { abortTextInput(true); }
    bool handleTextInputKey(char32_t key, unsigned modifiers);
    // Passes on the keys of a field that stays open, and ends an input whose field the user has
    // left.
    void tick();

private:
    struct Input;

    std::shared_ptr<Input> begin(AM_ViewControl& control, AM_TextRequest request);
    void endDialog(Input& input, const AM_Dialog::Result& result);

    AM_ViewMan& viewMan_;
    std::shared_ptr<Input> input_;  // its dialog watches whether it still stands
};
