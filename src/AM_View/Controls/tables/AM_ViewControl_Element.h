// The base of a table's columns and toolbar buttons: a name, a place and an interaction.
#pragma once

#include "AM_View/Controls/tables/AbstractTableColumnInteraction.h"
#include "AM_View/drawing/AM_View_Property.h"

class AM_View_AbstractTableControl;

// The table owns it, and publishes its properties behind its own.
class AM_ViewControl_Element : public iView_PropertyInterface {
public:
    using Interaction = std::unique_ptr<AbstractTableColumnInteraction>;

    // The stem ends the names of the element's properties, as in "widthChannel".
    struct Names {
        std::string_view caption;
        std::string_view stem = caption;
    };

    virtual ~AM_ViewControl_Element() = default;

    AbstractTableColumnInteraction& getInteraction() const { return *interaction_; }
    // Relative to the table.
    float getX() const { return x_; }
    void setX(float x) { x_ = x; }
    virtual float getWidth() const { return width_; }
    float getRight() const { return x_ + getWidth(); }

protected:
    static constexpr float defaultWidth = 100.0f;

    AM_ViewControl_Element(AM_View_AbstractTableControl& table, Names names,
                           Interaction interaction)
        : table_(table),
          caption_(names.caption),
          widthProperty_("width" + std::string(names.stem)),
          interaction_(std::move(interaction)) {}

    AM_View_AbstractTableControl& table_;
    const std::string caption_;
    const std::string widthProperty_;
    float width_ = defaultWidth;

private:
    Interaction interaction_;
    float x_ = 0.0f;
};
