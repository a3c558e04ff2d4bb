/*
 * Joins a toolbar button to the click handling of table columns, and offers its width and its gap
 * as properties. The row that a click brings along is dropped, since the action has no use for
 * one.
 */
#include "AM_View/Controls/tables/TableToolbarButton.h"

namespace {

constexpr float toolbarButtonDistance = 50.0f;

}  // namespace

// The stem makes the name of the offset property differ from button to button. The first button
// starts without a gap, the others with 50.
TableToolbarButton::TableToolbarButton(AM_View_AbstractTableControl& table, Names names,
                                       bool isFirst, std::function<void()> action,
                                       std::function<bool()> isEnabled)
    : AM_ViewControl_Element(table, names,
                             std::make_unique<TriggerColumnInteraction>(
                                 [action = std::move(action)](int) { action(); })),
      offsetProperty_("offsetX" + std::string(names.stem)),
      defaultOffsetX_(isFirst ? 0.0f : toolbarButtonDistance),
      isEnabled_(std::move(isEnabled)) {}

AM_Properties TableToolbarButton::getPropertyDescriptions() {
    return {{widthProperty_, width_, 1, 200, defaultWidth, 1},
            {offsetProperty_, offsetX_, 0, 200, defaultOffsetX_, 1}};
}
