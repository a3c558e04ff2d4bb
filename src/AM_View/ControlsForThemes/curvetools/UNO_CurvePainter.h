// Draws a curve in its view: grid, loop, line, points, handles and morph vectors.
#pragma once

#include "AM_View/ControlsForThemes/curvetools/UNO_ViewMapping.h"

// Paints a single curve in layers, one method for each, so the caller decides by the order of its
// calls what is shown and what lies on top. The style supplies colours and sizes, and the view
// supplies both the curve and the mapping from its coordinates to the screen. The painter keeps
// references to all of these, so they must outlive it, and the view's curve must not be null.
// Colours travel through the context: a method sets one and the drawing calls after it use it.
class Abstract_UNO_Grid;
class AM_Colour;
class AM_Context;
class AM_Graphic;

// What has no colour isn't drawn.
struct UNO_CurveStyle {
    AM_Colour* background = nullptr;
    AM_Colour* line = nullptr;
    AM_Colour* selectedLine = nullptr;
    AM_Colour* highlightedLine = nullptr;
    AM_Colour* point = nullptr;
    AM_Colour* selectedPoint = nullptr;
    AM_Colour* morphLine = nullptr;
    AM_Colour* handle = nullptr;
    // Also the switch for the whole grid, including its bands and labels.
    AM_Colour* grid = nullptr;
    // Without it, major lines take the colour of the grid.
    AM_Colour* majorGrid = nullptr;
    AM_Colour* gridBand = nullptr;
    AM_Colour* gridLabel = nullptr;
    AM_Colour* regionBand = nullptr;
    AM_Colour* activeRegion = nullptr;
    AM_Colour* regionLine = nullptr;
    std::array<AM_Colour*, 3> guideLines{};
    AM_Graphic* startMarker = nullptr;
    AM_Graphic* endMarker = nullptr;

    float curveSeparation = 0.0f;
    float lineWidth = 0.0f;
    float dotRadius = 0.0f;
    float gridLabelSize = 0.0f;
    vec2 gridLabelOffset;
    int gridLabelAlignment = 0;
    float gridLineOverflow = 0.0f;  // below 0 upwards, else downwards
    float gridBandTop = 0.0f;
    float gridBandBottom = 0.0f;
    UNO_RegionStrip strip;

    // When off, hovered segments keep the plain line too.
    bool showsSelection = true;
    // Even when on, handles appear at selected points only.
    bool showsHandles = false;
};

// Lives for one painting. `hovered` is emphasised.
class UNO_CurvePainter {
public:
    UNO_CurvePainter(AM_Context& context, const UNO_CurveStyle& style, const UNO_ViewMapping& view)
        : context_(context), style_(style), view_(view), curve_(*view.curve) {}

    void drawBackground() const;
    void drawGrid(const Abstract_UNO_Grid& grid) const;
    void drawLoopRegion() const;
    void drawCurve(const UNO_Target& hovered = {}) const;
    void drawPoints(const UNO_Target& hovered = {}) const;
    void drawMorphVectors(const UNO_Target& hovered) const;
    // A tool's rectangle, given in the curve's coordinates.
    void shade(const AM_Rect& rect) const;

private:
    bool use(const AM_Colour* colour) const;
    void drawVerticalLines(const Abstract_UNO_Grid& grid) const;
    void drawRegionMarker(float x, float spread, bool isHeld, AM_Graphic* graphic) const;
    const AM_Colour* getSegmentColour(int index, const UNO_Target& hovered) const;
    void drawHandle(vec2 point, vec2 handle, bool isHovered) const;
    void drawDot(const UnoSpline::Point& point) const;
    void drawHoverRing(vec2 centre) const;

    AM_Context& context_;
    const UNO_CurveStyle& style_;
    const UNO_ViewMapping& view_;
    const UnoSpline::Array& curve_;
};
