// A column of switches, one for each bit of up to eight integer parameters.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

// Every bit that is set in a parameter's maximum has a row. The control keeps no value of its own.
class AM_View_Radio : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum ColourSlot { backgroundColour, borderColour, textColour, onColour, onTextColour };
    enum GraphicSlot { backgroundGraphic, foregroundGraphic };

    AM_View_Radio(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void draw(AM_Context& context) override;

private:
    struct Row {
        int port;
        int bit;  // its value
    };

    bool isOn(const Row& row) const;
    AM_Rect getRowRect(std::size_t row) const;
    // All rows as the bits of one number, from 0 to 1.
    float getPattern() const;

    std::vector<Row> rows_;
};
