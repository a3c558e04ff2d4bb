// The tools that bend a segment into a family of shapes.
#pragma once

#include "AM_View/ControlsForThemes/curvetools/Abstract_UNO_Edit.h"

// A press reads the shape's parameter from the handles, a drag changes it, a click straightens. A
// selected segment takes all the selected ones along.
class UNO_Segment_Standard_Tool : public Abstract_UNO_Edit {
public:
    enum class Shape { L, S, Lpointy, Lsharp, Ssharp, Q };
    static constexpr int numShapes = 6;

    explicit UNO_Segment_Standard_Tool(Shape shape);

    void MouseDown(vec2 position) override;
    void MouseDragDelta(vec2 delta) override;
    bool Click() override;

private:
    void setSegmentHandles(const UnoSpline::Handles& handles);

    Shape shape_;
    vec2 pressParameter_;  // all shapes but Q have only the y
};
