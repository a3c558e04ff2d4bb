// What the tests of the tables and of the preferences page share.
#pragma once

#include "AM_View/Controls/tables/AM_View_AbstractTableControl.h"
#include "support/editor/EditorRig.h"
#include "support/editor/PlainPicture.h"

#include <cstdlib>
#include <gmock/gmock.h>
#include <sstream>

// Supplies the skin text, click points and helpers that the table tests share. Tests join the
// strings of tablePage() and skinTable() into one skin, then take points from cellOf() and
// buttonOf(), which follow the table's present layout. What propertyRecords() returns can be
// appended to another skin to test loading.
inline std::string tablePage() {
    return Skin::page(900, 400) + Skin::colour("defaultBackground", 0x101318FF) +
           Skin::colour("defaultBorder", 0x3A414DFF) + Skin::colour("defaultText", 0xE0E4EAFF) +
           Skin::colour("defaultHeaderTextColour", 0x9AA4B2FF) +
           Skin::colour("defaultHeaderColour", 0x2A303AFF) +
           Skin::colour("defaultcurrentRowBG", 0x34405AFF) +
           Skin::colour("defaultValueMeter", 0xFF8A66FF) +
           Skin::colour("defaultSliderHandle", 0xFFFFFFFF);
}

// numRows limits the rows shown at once, not the rows the table holds. A second table needs
// another y to keep clear of the first.
inline std::string skinTable(const std::string& type, const std::string& name, int numRows,
                             float y = 10) {
    return Skin::control(type, name, {10, y, 430, 12}) +
           Skin::property(name, "maxDisplayedRows", std::to_string(numRows)) +
           Skin::property(name, "FontSize", "12") + Skin::property(name, "FontVOffset", "2") +
           Skin::property(name, "rowHeightFactor", "1.7") +
           Skin::property(name, "headerOffsetY", "24") +
           Skin::property(name, "offsetXRowIndex", "56");
}

// visibleRow counts from the first row on display, so after paging the same number means another
// row.
inline vec2 cellOf(const AM_View_AbstractTableControl& table, int visibleRow, std::size_t column) {
    return table.getCellBounds(visibleRow, column).centre();
}

inline vec2 buttonOf(const AM_View_AbstractTableControl& table, std::size_t button) {
    return table.getButtonBounds(button).centre();
}

// A missing name fails the test and leaves only this helper; the calling test goes on.
inline void runButtonAction(EditorRig& rig, AM_ViewControl& control, std::string_view name) {
    const auto& actions = control.getButtonActionProvider()->getButtonActions();
    const auto action = std::ranges::find(actions, name, &View_ButtonAction::getActionName);
    ASSERT_NE(action, actions.end()) << name;
    rig.run([&] { (*action)->executeAction(); });
}

inline std::string propertyRecords(AM_ViewControl& control) {
    std::ostringstream script;
    control.outputProperties(script);
    // The added line break lets more skin text follow directly.
    return script.str() + "\n";
}
