// What the mouse does to the cells of a column, or to a button of a table's toolbar.
#pragma once

#include "AM_View/dialogs/AM_Menu.h"

class AM_ViewMan;

// Rows are data rows; the one behind the last is the table's extra row.
class AbstractTableColumnInteraction {
public:
    virtual ~AbstractTableColumnInteraction() = default;

    // True: the drags and the release follow. It may wait for a menu, and be deleted meanwhile.
    virtual bool mouseDown(vec2 point, unsigned modifiers, int row) = 0;
    virtual void mouseDrag(vec2 /*point*/) {}
    virtual void mouseUp() {}
    // After a press and its release.
    virtual void doubleClick(int /*row*/) {}
};

// A click is all.
class TriggerColumnInteraction : public AbstractTableColumnInteraction {
public:
    using Action = std::function<void(int row)>;

    explicit TriggerColumnInteraction(Action action) : action_(std::move(action)) {}
    bool mouseDown(vec2 point, unsigned modifiers, int row) override;

private:
    Action action_;
};

// A click opens a menu, unless that stays empty.
class ValueChooserMenuInteraction : public AbstractTableColumnInteraction {
public:
    using Builder = std::function<void(AM_Menu::Menu& menu, int row)>;

    ValueChooserMenuInteraction(AM_ViewMan& viewMan, Builder build)
        : viewMan_(viewMan), build_(std::move(build)) {}
    bool mouseDown(vec2 point, unsigned modifiers, int row) override;

private:
    AM_ViewMan& viewMan_;
    Builder build_;
};

// Dragging upwards raises a whole number.
class DragIntValueInteraction : public AbstractTableColumnInteraction {
public:
    DragIntValueInteraction(float distancePerStep, int minimum, int maximum)
        : distancePerStep_(distancePerStep), minimum_(minimum), maximum_(maximum) {}

    bool mouseDown(vec2 point, unsigned modifiers, int row) override;
    void mouseDrag(vec2 point) override;

protected:
    virtual int getValue(int row) const = 0;
    virtual void setValue(int row, int value) = 0;
    int getPressedRow() const { return row_; }

private:
    const float distancePerStep_;
    const int minimum_;
    const int maximum_;
    int row_ = 0;
    int pressedValue_ = 0;
    float pressedY_ = 0.0f;
};

// Dragging upwards, or to the right, raises a number; with Shift finely.
class DragFloatValueInteraction : public AbstractTableColumnInteraction {
public:
    enum class Direction { vertical, horizontal };

    struct Value {
        float value = 0.0f;
        float minimum = 0.0f;
        float maximum = 1.0f;
        float defaultValue = 0.0f;
        bool isEmpty = false;  // the row has nothing to show
    };

    explicit DragFloatValueInteraction(Direction direction) : direction_(direction) {}

    virtual Value getValue(int row) const = 0;
    bool mouseDown(vec2 point, unsigned modifiers, int row) override;
    void mouseDrag(vec2 point) override;

protected:
    // Of the row that was pressed.
    virtual void setDraggedValue(float value) = 0;

private:
    const Direction direction_;
    Value dragged_;
    vec2 lastPoint_;
    bool isFine_ = false;
};
