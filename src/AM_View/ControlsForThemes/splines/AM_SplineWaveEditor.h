// Edits a curve of its own, which no parameter holds: points and handles are dragged and deleted.
#pragma once

#include "AM_View/ControlsForThemes/splines/SplineContainer.h"
#include "AM_View/core/AM_ViewControl.h"

class AM_SplineWaveEditor : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum ColourSlot {
        backgroundColour,
        borderColour,
        gridColour,
        loopColour,
        lineColour,
        dotColour,
        selectedLineColour,
        selectedDotColour,
    };

    AM_SplineWaveEditor(AM_ViewMan& viewMan, const AM_Rect& bounds);

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void draw(AM_Context& context) override;

    std::span<const SplineWaveSegment> getSegments() { return curves_.getCurve(shownCurve); }
    vec2 curveToScreen(vec2 point);

private:
    static constexpr int shownCurve = 0;

    // Which of a segment's four points the pointer holds.
    struct Grip {
        int segment = 0;
        vec2 UnoSpline::Segment::*point = nullptr;
    };

    AM_Rect getPlot() const;
    vec2 screenToCurve(vec2 point);
    Grip findGrip(vec2 point);
    void selectGripped(bool extends);
    void openContextMenu(vec2 point, unsigned modifiers);
    void deleteSelected();
    void drawCurve(AM_Context& context);
    void drawPoints(AM_Context& context);

    SplineContainer curves_;
    SplineContainer dragStartCurves_;
    Grip grip_;
    vec2 dragStart_;  // in the curve's units
};
