// Gives every element of a described dialog its rectangle.
#pragma once

#include "AM_View/dialogs/AM_DialogDescription.h"

namespace AM_Dialog {

struct LayoutMetrics {
    Padding controlMargins{2.0f, 2.0f, 2.0f, 2.0f};
    Alignment verticalAlignment = Alignment::Center;
    Alignment horizontalAlignment = Alignment::Center;
    Padding rootPadding{8.0f, 8.0f, 0.0f, 8.0f};
    float scale = 1.0f;  // of the description's width and height
};

// What the layout asks of the side that shows the dialog.
class Delegate {
public:
    virtual ~Delegate() = default;

    virtual vec2 sizeOfLabel(std::string_view text) const = 0;
    virtual vec2 sizeOfButton(std::string_view text) const = 0;
    virtual vec2 sizeOfCheckBox(std::string_view text) const = 0;
    virtual vec2 sizeOfTextInput(std::string_view text) const = 0;
    virtual AM_Rect getAvailableArea() const = 0;
    virtual LayoutMetrics getLayoutMetrics() const { return {}; }
};

// Never fails: every problem is a trace line, and the dialog keeps the rectangles that result.
void layoutDialog(Description& description, const Delegate& delegate);

}  // namespace AM_Dialog
