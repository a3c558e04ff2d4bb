// The tools that work on whole cells of the grid.
#pragma once

#include "AM_View/ControlsForThemes/curvetools/Abstract_UNO_Edit.h"

class Abstract_UNO_Grid;

class UNO_Grid_Based_Tool : public Abstract_UNO_Edit {
public:
    // Before the first press.
    void setGrid(const Abstract_UNO_Grid& grid) { grid_ = &grid; }

    void MouseDown(vec2 position) override;
    void MouseDrag(vec2 position) override;
    AM_Rect getRectangle() const override { return cells; }

protected:
    explicit UNO_Grid_Based_Tool(const UNO_Hint& hint)
        : Abstract_UNO_Edit({.hint = hint, .allowsAxisLock = true}) {}

    virtual void apply(vec2 position) = 0;
    // The cells that the rectangle between the two touches, as far as the curve reaches.
    AM_Rect snapRectToCells(vec2 first, vec2 second) const;

    vec2 pressPosition;
    AM_Rect cells;

private:
    const Abstract_UNO_Grid* grid_ = nullptr;
};

class UNO_Grid_Step_Tool : public UNO_Grid_Based_Tool {
public:
    UNO_Grid_Step_Tool();

private:
    void apply(vec2 position) override;
};

class UNO_Grid_Move_Y_Tool : public UNO_Grid_Based_Tool {
public:
    UNO_Grid_Move_Y_Tool();

private:
    void apply(vec2 position) override;
};

class UNO_Place_A_Shape_Tool : public UNO_Grid_Based_Tool {
public:
    UNO_Place_A_Shape_Tool();

    const UnoSpline::Array* shape = nullptr;
    bool flipsAutomatically = false;  // the shape starts where the drag has

private:
    void apply(vec2 position) override;
};
