// The tools that scale, rotate, clone, pinch and warp a run of points.
#pragma once

#include "AM_View/ControlsForThemes/curvetools/Abstract_UNO_Edit.h"

// The run is the selected one that was pressed; around a single point it reaches to the next
// selected points or the curve's ends. A press on one of these ends does nothing.
class UNO_SelectionProcessorTool : public Abstract_UNO_Edit {
public:
    void MouseDown(vec2 position) override;
    void MouseDrag(vec2 position) override;

protected:
    UNO_SelectionProcessorTool(const UNO_Hint& hint, bool allowsAxisLock)
        : Abstract_UNO_Edit({UNO_Part::point, hint, allowsAxisLock, Snap::onDrag}) {}

    virtual void apply(vec2 /*position*/) {}
    bool isValid() const { return run.first < run.last; }
    bool areEndsSelected() const;

    vec2 anchor;
    UnoSpline::PointRun run;
    // Wider than the run where that ends at the pressed point.
    UnoSpline::PointRun boundaries;

private:
    int findBoundary(int from, int direction) const;
};

class UNO_ScaleTool : public UNO_SelectionProcessorTool {
public:
    UNO_ScaleTool();

private:
    void apply(vec2 position) override;
    void scaleLevels(float level);
};

class UNO_RotateTool : public UNO_SelectionProcessorTool {
public:
    UNO_RotateTool();

private:
    void apply(vec2 position) override;
};

class UNO_MultiplyTool : public UNO_SelectionProcessorTool {
public:
    UNO_MultiplyTool();

private:
    void apply(vec2 position) override;
};

class UNO_PinchTool : public UNO_SelectionProcessorTool {
public:
    UNO_PinchTool() : UNO_SelectionProcessorTool({}, false) {}

    void MouseDragDelta(vec2 delta) override;
};

// Both bend each axis by a function of 0..1 that takes the anchor to the mouse.
class UNO_CurvedWarpTool : public UNO_SelectionProcessorTool {
protected:
    explicit UNO_CurvedWarpTool(const UNO_Hint& hint) : UNO_SelectionProcessorTool(hint, true) {}

    // The two places lie strictly between 0 and 1.
    virtual double warp(double value, double from, double to) const = 0;

private:
    void apply(vec2 position) override;
    void warpAxis(float vec2::*axis, float low, float high, float target);
};

class UNO_WarpTool : public UNO_CurvedWarpTool {
public:
    UNO_WarpTool();

private:
    double warp(double value, double from, double to) const override;
};

class UNO_ExpLogWarpTool : public UNO_CurvedWarpTool {
public:
    UNO_ExpLogWarpTool();

private:
    double warp(double value, double from, double to) const override;
};

class UNO_LinWarpTool : public UNO_SelectionProcessorTool {
public:
    UNO_LinWarpTool();

private:
    void apply(vec2 position) override;
    bool followsVertically(int index) const;
};
