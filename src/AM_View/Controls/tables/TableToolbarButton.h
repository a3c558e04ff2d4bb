// A button below the rows of a table.
#pragma once

#include "AM_View/Controls/tables/AM_ViewControl_Element.h"

class TableToolbarButton : public AM_ViewControl_Element {
public:
    // Without a condition the button always looks enabled.
    TableToolbarButton(AM_View_AbstractTableControl& table, Names names, bool isFirst,
                       std::function<void()> action, std::function<bool()> isEnabled);

    std::string_view getCaption() const { return caption_; }
    bool isEnabled() const { return !isEnabled_ || isEnabled_(); }
    // From the button before it.
    float getOffsetX() const { return offsetX_; }
    AM_Properties getPropertyDescriptions() override;

private:
    const std::string offsetProperty_;
    const float defaultOffsetX_;
    float offsetX_ = defaultOffsetX_;
    std::function<bool()> isEnabled_;
};
