/*
 * Keeps the layout in step with whatever may change it: properties, bounds and menu commands. Each
 * of these goes to the base class first and then calls layout(), which therefore sees the new
 * state. The derived class works out its size there and hands it to takeSize().
 */
#include "AM_View/Controls/tables/TableFontControl.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/drawing/AM_Context.h"

namespace {

// Serves both alignment types, whose values are numbered from 0 to 2. Other numbers are limited
// before the cast: "7" gives 2 and "-1" gives 0.
template <typename Alignment>
Alignment readTextAlignment(std::string_view text) {
    int32_t number = 0;
    AM_STD::SScanf(text, "%d", &number);
    return static_cast<Alignment>(std::clamp(number, 0, 2));
}

}  // namespace

AM_Menu::Action& TableFontControl::addChoice(AM_Menu::Menu& menu, std::string_view text,
                                             AM_Menu::Callback action) {
    return menu.addAction(text, AM_Menu::verbatim, whileAlive(*this, std::move(action)));
}

void TableFontControl::setProperty(std::string_view name, int id, std::string_view value) {
    AM_FontControl::setProperty(name, id, value);
    if (name == "displayTextAlignment") {
        setFontAlignment(readTextAlignment<AM_TextAlignment>(value));
    } else if (name == "displayTextVAlignment") {
        setFontVAlignment(readTextAlignment<AM_TextVAlignment>(value));
    } else if (name == "displayTextVOffset") {
        // The base class takes the offset under its own property name.
        AM_FontControl::setProperty("FontVOffset", id, value);
    }
    layout();
}

bool TableFontControl::executeMenuCommand(const AM_MenuChoice& choice) {
    const bool isHandled = AM_FontControl::executeMenuCommand(choice);
    layout();
    return isHandled;
}

void TableFontControl::takeSize(vec2 size) {
    // The comparison is false for a length that isn't a number, so that becomes 1 as well.
    const auto limit = [](float length) {
        return length > 1.0f ? std::min(length, float{AM_Context::maximumSide}) : 1.0f;
    };
    // Once for the area that is left and once for the new one; without the first, a shrinking
    // control would leave its old edge on the screen.
    invalidate();
    setSize({limit(size.x), limit(size.y)});
    invalidate();
}
