// The outlined keyboard of 61 keys, on which a note sounds until it is clicked again.
#pragma once

#include "AM_View/Controls/instrument/AM_View_KeyboardBase.h"

class AM_View_Keyboard : public AM_View_KeyboardBase {
public:
    static const AM_ControlType type;

    AM_View_Keyboard(AM_ViewMan& viewMan, const AM_Rect& bounds);

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void draw(AM_Context& context) override;

private:
    AM_KeyLayout getLayout() const;
    void drawOutline(AM_Context& context, int note, const AM_KeyLayout& layout) const;
    void drawPressedKey(AM_Context& context, int note, const AM_KeyLayout& layout) const;
};
