// The curve editor's style and picture.
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/curves/AM_UnorderedSplineEditor.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewResources.h"

namespace {

namespace CurveSlot {
enum Colour { border = 1, knots = 11, morphVectors = 12, firstGuide = 16 };
enum Graphic { background = 0, loopStart = 3, loopEnd = 4 };
}  // namespace CurveSlot

struct CurveColourRole {
    AM_Colour* UNO_CurveStyle::*member;
    int slot;
    std::string_view fallback;  // one of the built-in colours
};

constexpr CurveColourRole curveColourRoles[] = {
    {&UNO_CurveStyle::background, 0, "grey60"},
    {&UNO_CurveStyle::grid, 2, "grey"},
    {&UNO_CurveStyle::point, 4, "green"},
    {&UNO_CurveStyle::selectedPoint, 5, "orange"},
    {&UNO_CurveStyle::line, 7, "green"},
    {&UNO_CurveStyle::selectedLine, 8, "orange"},
    {&UNO_CurveStyle::highlightedLine, 9, "white"},
    {&UNO_CurveStyle::handle, CurveSlot::knots, "trans white"},
    {&UNO_CurveStyle::morphLine, CurveSlot::morphVectors, "trans white"},
    {&UNO_CurveStyle::majorGrid, 19, "grey20"},
    {&UNO_CurveStyle::gridLabel, 20, {}},
    {&UNO_CurveStyle::gridBand, 21, "black"},
    {&UNO_CurveStyle::regionBand, 22, "grey"},
    {&UNO_CurveStyle::activeRegion, 23, "grey20"},
    {&UNO_CurveStyle::regionLine, 24, "black"},
};
constexpr std::string_view guideFallbackColours[] = {"blue", "yellow", "red"};

}  // namespace

AM_Properties AM_UnorderedSplineEditor::getPropertyDescriptions() {
    UNO_CurveStyle& style = workspace_.style;
    return {
        {"Left Inset", topLeftInset_.x, 0, 50, 10, 1},
        {"Top Inset", topLeftInset_.y, 0, 50, 10, 1},
        {"Right Inset", bottomRightInset_.x, 0, 50, 10, 1},
        {"Bottom Inset", bottomRightInset_.y, 0, 50, 10, 1},
        {"Curve Separation", style.curveSeparation, 0, 50, 10, 1},
        {"Line Width", style.lineWidth, 1, 5, 2, 0.1f},
        {"Dot Radius", style.dotRadius, 2, 6, 3, 0.1f},
        {"Grid X Label Size", style.gridLabelSize, 6, 12, 8, 1},
        {"Grid X Label X", style.gridLabelOffset.x, -50, 50, 4, 1},
        {"Grid X Label Y", style.gridLabelOffset.y, -25, 1000, 90, 1},
        {"Grid X Label Alignment", style.gridLabelAlignment, 0, 1, 0},
        {"Grid X Line Overflow", style.gridLineOverflow, -25, 25, 0, 1},
        {"Grid Band Top", style.gridBandTop, 0, 25, 0, 0.1f},
        {"Grid Band Bottom", style.gridBandBottom, 0, 25, 0, 0.1f},
        {"Region Size", style.strip.size, 0, 25, 12, 0.1f},
        {"Region Offset", style.strip.offset, 0, 5, 0, 0.1f},
        {"Region Handle Width", style.strip.handleWidth, 0, 24, 12, 0.1f},
        {"Region Handle Spread", style.strip.handleSpread, 0, 12, 6, 0.1f},
        {"Mouse Travel", mouseTravel_, 50, 500, 200, 10},
    };
}

void AM_UnorderedSplineEditor::updateStyle() {
    const auto colourOf = [&](int slot, std::string_view fallback) {
        return getColour(slot) || fallback.empty() ? getColour(slot)
                                                   : viewMan().resources().findColour(fallback);
    };
    UNO_CurveStyle& style = workspace_.style;
    for (const CurveColourRole& role : curveColourRoles)
        style.*role.member = colourOf(role.slot, role.fallback);
    for (int i = 0; i < ModuleDescriptor::numGuides; ++i)
        style.guideLines[i] = colourOf(CurveSlot::firstGuide + i, guideFallbackColours[i]);
    style.startMarker = getGraphic(CurveSlot::loopStart);
    style.endMarker = getGraphic(CurveSlot::loopEnd);
}

UNO_ViewMapping AM_UnorderedSplineEditor::getView() {
    const AM_Rect& bounds = getBounds();
    const vec2 corner = bounds.position() + topLeftInset_;
    const vec2 size = bounds.size() - topLeftInset_ - bottomRightInset_;
    return {&workspace_.editCurve,
            {corner.x, corner.y, std::max(size.x, 0.0f), std::max(size.y, 0.0f)},
            zoomStart_,
            zoomEnd_,
            workspace_.style.strip};
}

UNO_Curve_BaseController& AM_UnorderedSplineEditor::controller() {
    constexpr float closestGridLines = 8.0f;
    const UNO_ViewMapping view = getView();
    workspace_.grid->prepare(
        safeDivide(closestGridLines * (zoomEnd_ - zoomStart_), view.area.width));
    currentController_->setView(view);
    return *currentController_;
}

void AM_UnorderedSplineEditor::setVisibleRange(float start, float end) {
    zoomStart_ = start;
    zoomEnd_ = end;
    invalidate();
}

void AM_UnorderedSplineEditor::draw(AM_Context& context) {
    constexpr float frameWidth = 2.0f;
    drawGraphicSlot(context, getGraphic(CurveSlot::background), getBounds());
    fillWithColour(context, getColour(CurveSlot::border), getBounds());
    updateStyle();
    {
        const AM_ClipScope clip(context, getBounds().inset(frameWidth));
        controller().draw(context);
    }
    if (showsHints_ && !currentController_->getHover().hint.text.empty())
        drawHint(context);
}

// At the edge that is further from the mouse.
void AM_UnorderedSplineEditor::drawHint(AM_Context& context) const {
    constexpr float height = 20.0f;
    constexpr float fontSize = 12.0f;
    const AM_Rect& bounds = getBounds();
    const AM_ClipScope clip(context, bounds);
    const float top = hoverPoint_.y <= bounds.centre().y ? bounds.bottom() - height : bounds.y;
    const AM_Rect box{bounds.x, top, bounds.width, height};
    if (!useColour(context, CurveSlot::morphVectors))
        context.setColourRGBA(0x00000040);
    context.fillRect(box);
    if (!useColour(context, CurveSlot::knots))
        context.setColourRGBA(0xFFFFFFFF);
    context.setFont(nullptr);
    context.setFontSize(fontSize);
    context.drawText(currentController_->getHover().hint.text, box, AM_TextAlignment::centre, true);
}
