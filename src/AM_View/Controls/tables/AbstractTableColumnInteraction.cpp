/*
 * Turns presses and drags on a table cell into actions, menus and new values. Only the two drag
 * kinds return true from mouseDown(), where they record the start that mouseDrag() relies on.
 */
#include "AM_View/Controls/tables/AbstractTableColumnInteraction.h"

#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "Platform/AM_Input.h"

#include <utility>

bool TriggerColumnInteraction::mouseDown(vec2, unsigned, int row) {
    action_(row);
    return false;
}

bool ValueChooserMenuInteraction::mouseDown(vec2 point, unsigned modifiers, int row) {
    AM_Menu::Menu menu;
    build_(menu, row);
    if (!menu.isEmpty())
        viewMan_.menus().showMenuAt(point, modifiers, std::move(menu));
    return false;
}

bool DragIntValueInteraction::mouseDown(vec2 point, unsigned, int row) {
    row_ = row;
    pressedValue_ = getValue(row);
    pressedY_ = point.y;
    return true;
}

// Without a step the value stays as it was, even outside the range.
void DragIntValueInteraction::mouseDrag(vec2 point) {
    // Counted from the press, so rounding never adds up. With 10 pixels per step, moving up by 25
    // gives 2 steps.
    const int steps = AM_PixelRect::truncate((pressedY_ - point.y) / distancePerStep_);
    const int value =
        steps == 0 ? pressedValue_ : std::clamp(pressedValue_ + steps, minimum_, maximum_);
    if (value != getValue(row_))
        setValue(row_, value);
}

bool DragFloatValueInteraction::mouseDown(vec2 point, unsigned modifiers, int row) {
    dragged_ = getValue(row);
    lastPoint_ = point;
    // Read at the press only, so shift has no effect later in the drag.
    isFine_ = (modifiers & AM_Modifier::shift) != 0;
    return true;
}

// What changes nothing adds to the next move.
void DragFloatValueInteraction::mouseDrag(vec2 point) {
    constexpr float distanceForRange = 400.0f;
    constexpr float fineFactor = 0.01f;
    const vec2 way = point - lastPoint_;
    const float distance = direction_ == Direction::horizontal ? way.x : -way.y;
    // A range of 2 changes by 0.5 over 100 pixels, or by 0.005 with shift.
    const float change = distance * (dragged_.maximum - dragged_.minimum) / distanceForRange *
                         (isFine_ ? fineFactor : 1.0f);
    const float value = std::clamp(dragged_.value + change, dragged_.minimum, dragged_.maximum);
    // Beyond a limit the last point stays put, so the value moves back only once the pointer has
    // returned past it.
    if (std::exchange(dragged_.value, value) == value)
        return;
    lastPoint_ = point;
    setDraggedValue(value);
}
