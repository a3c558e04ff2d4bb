// A line of text that a click lets the user edit in place.
#pragma once

#include "AM_View/Controls/captions/AM_CaptionControl.h"
#include "AM_View/Controls/common/AM_View_Delegates.h"

// The text follows the parameter, if there is one. setText() tells neither that nor the delegate.
class AM_View_TextInput : public AM_CaptionControl {
public:
    static const AM_ControlType type;
    enum ColourSlot {
        backgroundColour,
        disabledBackgroundColour,
        textColour,
        disabledTextColour,
        unsetTextColour,
        disabledUnsetTextColour,
        cursorColour,
    };

    AM_View_TextInput(AM_ViewMan& viewMan, const AM_Rect& bounds);

    AM_DelegateRef<AM_TextInputDelegate> delegate;
    // Enter, Escape and Down leave the field open and go to the delegate.
    bool staysOpen = false;

    void openInput();
    bool isEditing() const { return isEditing_; }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;
    bool isValueEditableByText() const override { return true; }
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void propertyChanged(std::string_view name) override { invalidate(); }

private:
    void endInput(bool cancelled);
    const AM_Colour* chooseTextColour(bool showsReplacement) const;

    std::string replacement_;
    bool fitsTextToRect_ = false;
    bool isEditing_ = false;
};
