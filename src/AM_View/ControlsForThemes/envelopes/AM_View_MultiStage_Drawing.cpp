// The multistage editor's picture: ruler, grid, icons, curves and dots.
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_MultiStage.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/geometry/AM_SplineArray.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"

#include <charconv>

namespace {

constexpr float unitLineWidth = 0.5f;

// Every so many units bear a number.
int chooseLabelStep(int numUnits) {
    constexpr int mostLabels = 24;
    // The step doubles until the halved count fits: 100 units go to 50, 25 and 12, which gives a
    // step of 8. Up to 24 units, every one is labelled.
    int step = 1;
    for (; numUnits > mostLabels; numUnits /= 2)
        step *= 2;
    return step;
}

void drawUnitNumber(AM_Context& context, int number, const AM_Rect& box) {
    // Twelve characters hold any 32-bit number with its sign, so the conversion cannot run out of
    // room. No terminator is written; the text ends at the returned pointer.
    char digits[12];
    context.drawText({digits, std::to_chars(digits, std::end(digits), number).ptr}, box,
                     AM_TextAlignment::left);
}

}  // namespace

void AM_View_MultiStage::draw(AM_Context& context) {
    constexpr float borderWidth = 0.8f;
    const AM_ClipScope clip(context, getBounds());
    const int dragMode = static_cast<int>(settings_.dragMode);

    // Later parts cover earlier ones. The phase line therefore runs beneath the fill, the grid and
    // the curves, and the dots lie on top, where they can be seen and grasped.
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    drawBackground(context);
    drawPhaseLine(context);
    frameWithColour(context, getColour(borderColour), getBounds().inset(0.5f), borderWidth);
    for (int icon = 0; icon < numDragModes; ++icon)
        drawIcon(context, icon, icon == dragMode ? 1.0f : iconOffAlpha_ / 100.0f);
    drawFill(context);
    drawGrid(context);
    drawCurves(context);
    drawDots(context);
}

void AM_View_MultiStage::drawIcon(AM_Context& context, int dragMode, float opacity) const {
    if (AM_Graphic* icon = getGraphic(firstIconGraphic + dragMode))
        icon->paint(context, getIconRect(dragMode), {.opacity = opacity});
}

void AM_View_MultiStage::drawBackground(AM_Context& context) const {
    const AM_Rect& bounds = getBounds();
    const AM_Colour* background = getColour(backgroundColour);
    // Without a colour for the loop region there is no ruler, and the background fills the whole
    // control. Otherwise the ruler paints its own strip, and the background starts below it so as
    // not to cover it.
    if (!background || !getColour(loopRegionColour)) {
        fillWithColour(context, background, bounds);
        return;
    }
    const AM_Rect graph = getGraphRect();
    drawRuler(context);
    fillWithColour(context, background,
                   AM_Rect::fromEdges(bounds.x, graph.y, bounds.right(), bounds.bottom()));
    if (useColour(context, gridColour)) {
        for (const float y : {graph.y - 0.5f, graph.bottom() + 0.5f})
            context.drawLine({bounds.x + 1.5f, y}, {bounds.right() - 0.5f, y}, unitLineWidth);
    }
}

void AM_View_MultiStage::drawRuler(AM_Context& context) const {
    constexpr float markerHalfWidth = 8.0f;
    constexpr float narrowestLoop = 2.0f;
    const AM_Rect& bounds = getBounds();
    const auto fillStrip = [&](const AM_Colour* colour, float left, float right) {
        fillWithColour(context, colour, {left, bounds.y, right - left, rulerHeight});
    };
    const bool isDragged = drag_.gesture == Gesture::loopStart || drag_.gesture == Gesture::loopEnd;
    const AM_Colour* background = getColour(backgroundColour);
    const AM_Colour* loop =
        firstColourOf(*this, {isDragged ? selectLoopColour : loopRegionColour, loopRegionColour});
    const float start = dotPosition(envelope().loopStart).x;
    const float end = dotPosition(envelope().loopEnd).x;

    // A loop without length has no region to fill. A triangle marks it instead, with its tip
    // pointing down at the loop point.
    if (envelope().loopStart == envelope().loopEnd) {
        const vec2 marker[] = {{start - markerHalfWidth, bounds.y + 2.0f},
                               {start, bounds.y + rulerHeight - 1.0f},
                               {start + markerHalfWidth, bounds.y + 2.0f}};
        fillStrip(background, bounds.x, bounds.right());
        context.setColourObject(loop);
        context.fillPolygon(marker);
        return;
    }
    const float left = std::max(start, bounds.x);
    fillStrip(background, bounds.x, std::min(start, bounds.right()));
    fillStrip(background, std::max(end, bounds.x), bounds.right());
    // The ends may lie outside the control when the view is scrolled, hence the limits. A very
    // short loop is widened to stay visible: from 80 to 81 it is drawn from 80 to 82. It is
    // painted after the background strips, which would otherwise cut it back to its true length.
    fillStrip(loop, left, std::max(std::min(end, bounds.right()), left + narrowestLoop));
}

void AM_View_MultiStage::drawPhaseLine(AM_Context& context) const {
    // The colour is tried last because useColour() also sets it, which is wanted only if the line
    // is going to be drawn.
    if (pointerMode_ == PointerMode::off || phase_ < 0.0f || !useColour(context, phaseLineColour))
        return;
    const AM_Rect graph = getGraphRect();
    // The line is put on the middle of a pixel, so that its width of 1 fills one column: 41.7
    // becomes 41.5.
    const auto x = static_cast<float>(AM_PixelRect::truncate(toScreen({phase_, 0}).x)) + 0.5f;
    context.drawLine({x, graph.y + 1.5f}, {x, graph.bottom() - 3.0f}, 1.0f);
}

void AM_View_MultiStage::appendSegment(AM_Path& path, const MultiStageEnvelope& envelope,
                                       int segment) const {
    // The curve is mapped to the screen before it is flattened, so the flattening works on the
    // size at which it is seen.
    const auto place = [this](vec2 position) { return toScreen(position); };
    flattenSegment(path, envelope.segment(segment).mapped(place), viewMan().getScale());
}

void AM_View_MultiStage::drawFill(AM_Context& context) const {
    const float start = envelope().points[0].x;
    if (envelope().length() <= start || !useColour(context, fillColour))
        return;
    AM_Path& area = context.getPointBuffer();
    for (int segment = 0; segment < envelope().numSegments; ++segment)
        appendSegment(area, envelope(), segment);
    // The outline runs along the curves from left to right, then down to zero at the end and back
    // to the start. With these two points exchanged it would cross itself.
    area.push_back(toScreen({envelope().length(), 0.0f}));
    area.push_back(toScreen({start, 0.0f}));
    context.fillPolygon(area);
}

void AM_View_MultiStage::drawGrid(AM_Context& context) const {
    constexpr float labelSize = 9.0f;
    constexpr float labelIndent = 3.0f;
    constexpr float labelWidth = 32.0f;
    constexpr float leastLabelRoom = 16.0f;
    const AM_Rect graph = getGraphRect();
    const int first = AM_PixelRect::truncate(shown_.offset);
    const int last = AM_PixelRect::truncate(shown_.offset + shown_.range);
    const int labelStep = chooseLabelStep(last - first);
    context.setFont(nullptr);
    context.setFontSize(labelSize);

    for (int unit = first; unit <= last; ++unit) {
        const float x = toScreen({static_cast<float>(unit), 0.0f}).x + 0.5f;
        // Labels go by the unit's own number, not by its place in the view, so they stay with
        // their units when the view is scrolled. With a step of 4, units 0, 4 and 8 are labelled
        // 1, 5 and 9, and their lines reach up through the ruler.
        const bool isLabelled = unit % labelStep == 0;
        const float top = isLabelled ? graph.y - rulerHeight : graph.y;
        // The colour is set anew for each unit, because drawing a number leaves the text colour
        // behind.
        useColour(context, gridColour);
        context.drawLine({x, graph.bottom() + 0.5f}, {x, top + 0.5f}, unitLineWidth);
        if (isLabelled && x <= graph.right() - leastLabelRoom) {
            useColour(context, textColour);
            drawUnitNumber(context, unit + 1, {x + labelIndent, top, labelWidth, rulerHeight});
        }
    }
}

void AM_View_MultiStage::drawCurves(AM_Context& context) const {
    const auto stroke = [&](const MultiStageEnvelope& envelope, int segment) {
        AM_Path& line = context.getPointBuffer();
        appendSegment(line, envelope, segment);
        context.strokePath(line, style_.lineWidth, false);
    };

    // The other envelopes come first, so that the current one lies over them. Only those that are
    // connected and in use are shown.
    useColour(context, shadeColour);
    for (int other = 0; other < numEnvelopes; ++other) {
        if (other == current_ || !isAvailable(other) || !isInUse_[other])
            continue;
        for (int segment = 0; segment < envelopes_[other].numSegments; ++segment)
            stroke(envelopes_[other], segment);
    }

    const bool isOff = !isInUse_[current_] && getColour(offLineColour);
    for (int segment = 0; segment < envelope().numSegments; ++segment) {
        // For the segment being bent, the condition itself sets the highlight colour, and the line
        // below is skipped. If that colour is missing, the segment falls back to the usual one.
        // The colour for an unused envelope applies only if there is one.
        if (segment != drag_.segment || !useColour(context, selectDotColour))
            useColour(context, isOff ? offLineColour : lineColour);
        stroke(envelope(), segment);
    }
}

void AM_View_MultiStage::drawDots(AM_Context& context) const {
    // The last index is included, as the end of the last segment is a point too.
    for (int point = 0; point <= envelope().numSegments; ++point) {
        if (!style_.dotBox(dotPosition(point)).meets(getGraphRect()))
            continue;
        useColour(context, dotColour);
        // Each later colour replaces the one before, so a point being dragged is highlighted even
        // if it also bounds the loop.
        if (point == envelope().loopStart || point == envelope().loopEnd)
            useColour(context, loopPointColour);
        if (point == drag_.point)
            useColour(context, selectDotColour);
        style_.drawDot(context, dotPosition(point));
    }
}
