/*
 * Gives a control a font and a text style, for drawing and for editing. The fonts come from a list
 * shared with other controls, the default style from the preferences. The style is published
 * through the property descriptions, while the font is read and written by name on its own. The
 * edit menu offers both fonts and sizes, and executeMenuCommand() applies the choice. The current
 * font is a pointer into the shared list, so a control must hold the list for as long as it uses
 * the font.
 */
#include "AM_View/core/AM_FontControl.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/control/AM_FontList.h"
#include "AM_View/core/AM_TextLine.h"
#include "AM_View/dialogs/AM_MenuTable.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "AM_View/manager/AM_ViewPreferences.h"

namespace {

// Both arrays follow the numeric order of their enums, 0 to 2.
constexpr std::string_view textAlignmentNames[] = {"left", "center", "right"};
constexpr std::string_view textVAlignmentNames[] = {"top", "center", "bottom"};
// The menu entries point to these elements, so the array has to outlive the menu.
constexpr float offeredFontSizes[] = {6, 7, 8, 9, 10, 11, 12, 13, 14, 18, 22, 28, 36, 48, 72};
constexpr uint32_t fontEntryId = AM_Menu::makeId(ControlCommand::font, 0);
constexpr uint32_t fontSizeEntryId = AM_Menu::makeId(ControlCommand::font, 1);

std::shared_ptr<const AM_FontList> fontsOfEditor(const AM_ViewMan& viewMan) {
    // Without a font path the list is made for an empty path and holds no fonts.
    return AM_FontList::of(viewMan.paths().getPath(AM_PathKind::fonts).value_or(""));
}

}  // namespace

AM_FontControl::AM_FontControl(AM_ViewMan& viewMan, const AM_Rect& bounds,
                               const AM_ControlType& type)
    : AM_ViewControl(viewMan, bounds, type),
      fonts_(fontsOfEditor(viewMan)),
      defaultStyle_(readDefaultStyle(viewMan)) {}

AM_FontControl::AM_FontControl(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds, AM_ControlType::none) {}

AM_FontControl::Style AM_FontControl::readDefaultStyle(AM_ViewMan& viewMan) {
    constexpr AM_PreferenceType ofSkin = AM_PreferenceType::transient;
    const auto readAlignment = [&](std::string_view key) {
        // The number is cast to an enum afterwards, so one out of range must be brought back
        // first: 5 becomes 2. A missing preference gives 1, the centre.
        return std::clamp(viewMan.preferences().getDefaultInt("Font", key, 0, 1, ofSkin), 0, 2);
    };
    return {
        .size = viewMan.preferences().getDefaultFloat("Font", "FontSize", 0, 9.0f, ofSkin),
        .vOffset = viewMan.preferences().getDefaultFloat("Font", "FontVOffset", 0, -2.0f, ofSkin),
        .alignment = static_cast<AM_TextAlignment>(readAlignment("FontAlignment")),
        .vAlignment = static_cast<AM_TextVAlignment>(readAlignment("FontVAlignment"))};
}

const AM_Font* AM_FontControl::findFont(std::string_view name) const {
    return fonts_->find(name);
}

void AM_FontControl::useFont(AM_Context& context) const {
    context.setFont(font_);
    context.setFontSize(style_.size);
}

void AM_FontControl::drawText(AM_Context& context, std::string_view text,
                              const AM_Rect& rect) const {
    useFont(context);
    // The line is placed within the rectangle first and then shifted by the offset, so the offset
    // works the same for each vertical alignment.
    const AM_Rect line = placeTextLine(rect, style_.vAlignment, style_.size);
    context.drawText(text, line.translated({0.0f, style_.vOffset}), style_.alignment,
                     style_.vAlignment != AM_TextVAlignment::top);
}

// The font isn't among these, as it is a name from the list and not a value with a range or fixed
// choices; setProperty() and outputProperties() deal with it.
AM_Properties AM_FontControl::getPropertyDescriptions() {
    return {
        {"FontSize", style_.size, 7, 100, defaultStyle_.size, 1},
        {"FontVOffset", style_.vOffset, -20, 20, defaultStyle_.vOffset, 1},
        {"FontAlignment", style_.alignment, textAlignmentNames, defaultStyle_.alignment},
        {"FontVAlignment", style_.vAlignment, textVAlignmentNames, defaultStyle_.vAlignment},
    };
}

void AM_FontControl::setProperty(std::string_view name, int id, std::string_view value) {
    if (name == "font") {
        // An unknown name gives null, which is traced below, while an empty name gives the first
        // font of the list.
        setFont(findFont(value));
        if (!font_)
            AM_STD::trace("%s - Font unavailable: %s", getName(), value);
    }
    // Reached for "font" as well, so the base class sees each property.
    AM_ViewControl::setProperty(name, id, value);
}

void AM_FontControl::outputProperties(std::ostream& script) {
    if (font_)
        writeProperty(script, "font", 0, font_->getName());
    AM_ViewControl::outputProperties(script);
}

void AM_FontControl::copySettingsTo(AM_ViewControl& clone) {
    // The cast isn't checked: the clone must be an AM_FontControl.
    auto& copy = static_cast<AM_FontControl&>(clone);
    copy.style_ = style_;
    // The clone must share the list before it takes the font, since the font belongs to that list
    // and would be gone with it.
    copy.fonts_ = fonts_;
    copy.setFont(font_);
}

void AM_FontControl::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    const auto flags = [](bool isCurrent) {
        return AM_Menu::Flag::allSelected | AM_Menu::checkMark(isCurrent);
    };
    const int fontMenu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Font");
    for (const std::unique_ptr<AM_Font>& each : fonts_->getFonts()) {
        // The entry carries the font's address, which stays valid while fonts_ is held, because
        // the list keeps each font in its own allocation.
        const AM_Font* font = each.get();
        viewMan().menus().addMenuItem(fontMenu, fontEntryId, font->getName(), flags(font == font_),
                                      font);
    }
    const int sizeMenu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Font Size");
    // Has to be a reference: the entry stores the address of the size, and that of a loop copy
    // would dangle. The check mark needs an exact match, so a size of 9.5 marks none.
    for (const float& size : offeredFontSizes)
        viewMan().menus().addMenuItem(sizeMenu, fontSizeEntryId, AM_STD::toText("%.0fpx", size),
                                      flags(size == style_.size), &size);
}

bool AM_FontControl::executeMenuCommand(const AM_MenuChoice& choice) {
    if (choice.context != editMenuContext || choice.entry.command() != ControlCommand::font)
        return AM_ViewControl::executeMenuCommand(choice);
    // Fonts and sizes share one command, and the type of the entry's pointer tells them apart:
    // when it isn't a float, it is read as a font.
    if (const float* size = choice.entry.pointer<const float>())
        setFontSize(*size);
    else
        setFont(choice.entry.pointer<const AM_Font>());
    invalidate();
    return true;
}
