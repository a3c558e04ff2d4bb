// The tools that select, move, add and split points, and those for handles and morph vectors.
#pragma once

#include "AM_View/ControlsForThemes/curvetools/Abstract_UNO_Edit.h"

// Edits the working curve in answer to the mouse. A press sets up a tool's state or acts at once,
// a drag does the main work, and a release or click finishes it where needed. The selecting tools
// share a mode and a shaded rectangle and change points through treat(). Tools for a single
// handle, vector or segment depend on target() for its index.
class UNO_SelectionTool : public Abstract_UNO_Edit {
public:
    enum class Mode { select, toggle, deselect };

    AM_Rect getRectangle() const override { return shaded; }

    Mode mode = Mode::select;

protected:
    using Abstract_UNO_Edit::Abstract_UNO_Edit;
    void treat(int index);

    AM_Rect shaded;
};

// With Option it adds a point instead.
class UNO_SelectionRectangle : public UNO_SelectionTool {
public:
    UNO_SelectionRectangle() : UNO_SelectionTool(Traits{}) {}

    UNO_Hint getCursor(UNO_Part part) const override;
    void MouseDown(vec2 position) override;
    void MouseDrag(vec2 position) override;

    // Selects by x alone, as the rectangle then spans heights 0 to 1.
    bool isFullHeight = true;

private:
    void addPointAtPress();

    // Stays fixed during a drag, as one corner of the rectangle and as the place for an added
    // point.
    vec2 press_;
};

class UNO_P2PSelector : public UNO_SelectionTool {
public:
    UNO_P2PSelector();

    void MouseDown(vec2 /*position*/) override { shaded = {}; }
    void MouseDrag(vec2 position) override;
};

class UNO_Point_Tool : public Abstract_UNO_Edit {
public:
    UNO_Point_Tool();

    void MouseDown(vec2 position) override;
    void MouseDrag(vec2 position) override;

    UnoSpline::MoveMode mode = UnoSpline::MoveMode::keepShape;

private:
    // The pressed point's place, or that of the mouse if there is no target.
    vec2 anchor_;
};

class UNO_PointHandle_Tool : public Abstract_UNO_Edit {
public:
    UNO_PointHandle_Tool();

    // Shows the same hint for every part.
    UNO_Hint getCursor(UNO_Part /*part*/) const override { return traits().hint; }
    void MouseDrag(vec2 position) override;
};

// With Option it smooths the points instead. A click brings their handles into line.
class UNO_HandleRotate_Tool : public Abstract_UNO_Edit {
public:
    UNO_HandleRotate_Tool();

    void MouseDragDelta(vec2 delta) override;
    bool Click() override;
};

// A click removes the vector.
class UNO_MorphVector_Tool : public Abstract_UNO_Edit {
public:
    UNO_MorphVector_Tool();

    UNO_Hint getCursor(UNO_Part part) const override;
    void MouseDown(vec2 position) override { MouseDrag(position); }
    void MouseDrag(vec2 position) override;
    void MouseUp() override;
    bool Click() override;

private:
    // Refers into the curve's points, so the target's index must be valid at each call.
    UnoSpline::Point& point() const { return workSpline().Points[target().index]; }
};

class UNO_PointAdd_Tool : public Abstract_UNO_Edit {
public:
    UNO_PointAdd_Tool();

    // A press adds a point right away, without waiting for a drag.
    void MouseDown(vec2 position) override { MouseDrag(position); }
    void MouseDrag(vec2 position) override;
};

class UNO_pointSplitTool : public Abstract_UNO_Edit {
public:
    UNO_pointSplitTool();

    void MouseDragDelta(vec2 delta) override;
};

class UNO_Segment_Cut_Tool : public Abstract_UNO_Edit {
public:
    UNO_Segment_Cut_Tool();

    void MouseDown(vec2 position) override;
};
