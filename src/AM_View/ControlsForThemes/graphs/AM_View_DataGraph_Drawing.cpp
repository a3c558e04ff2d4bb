// What a data graph draws below and above its picture: grids, scales, names and the meter.
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/graphs/AM_View_DataGraph.h"
#include "AM_View/geometry/AM_PlaneGeometry.h"
#include "AM_View/graphics/AM_ValueShapes.h"

namespace {

// Lines for each unit of a curve, from the finest grid on.
constexpr float plainGridDivisors[] = {100, 50, 40,   20,    10,   8,      5,   4,
                                       2,   1,  0.5f, 0.25f, 0.2f, 0.125f, 0.1f};
// Both tables have to run from many lines to few, because the first spacing that is wide enough is
// taken. Values below 1 stand for lines several units apart: 1/18 means one line every 18.
constexpr float decibelGridDivisors[] = {48, 42, 36,   24,       18,       12,        6,        3,
                                         2,  1,  0.5f, 1.0f / 3, 1.0f / 6, 1.0f / 12, 1.0f / 18};
constexpr float narrowestCurveGrid = 20.0f;  // pixels
constexpr float narrowestTimeGrid = 2.0f;
constexpr float strongGridLine = 0.5f;
constexpr float weakGridLine = 0.25f;
constexpr float graphLabelHeight = 12.0f;
constexpr uint32_t graphNoticeColour = 0xcc00ccaa;

// The order matters: levels are compared by size, and the "Grid Y Level" parameter delivers them
// as numbers.
enum GridLevel { noGrid, zeroLine, unitLines, fullGrid };

float snapToPixelMiddle(const AM_Context& context, float coordinate) {
    // A thin line centred between two pixels would blur over both. At scale 1 a coordinate of 10.3
    // becomes 10.5; at scale 2 it becomes 10.75, the middle of device pixel 21.
    return (std::floor(coordinate * context.getScale() + 0.5f) + 0.5f) / context.getScale();
}

void drawUpright(AM_Context& context, const AM_Rect& bounds, float x) {
    context.drawLine({x, bounds.y}, {x, bounds.bottom()}, 1.0f);
}

// The part of a level line across the bounds that lies inside the outline.
AM_ValueRange cutToOutline(const AM_Rect& bounds, float y, AM_PathView outline) {
    AM_ValueRange part{bounds.x, bounds.right()};
    // The modulo joins the last point to the first, which closes the outline. A crossing in the
    // left half moves the start of the line and one in the right half its end; without crossings
    // the full width remains.
    for (std::size_t edge = 0; edge < outline.size(); ++edge) {
        const AM_Intersection cut =
            intersectSegments({bounds.x, y}, {bounds.right(), y}, outline[edge],
                              outline[(edge + 1) % outline.size()]);
        if (cut.crossing == AM_Crossing::segments)
            (cut.point.x < bounds.centre().x ? part.minimum : part.maximum) = cut.point.x;
    }
    return part;
}

// 10, 20 ... 100, 200 ... 1,000, 2,000 ... 10,000, 20,000, 30,000 ...
int nextGridFrequency(int hertz) {
    int step = 10;
    // Finds the largest power of ten that isn't above the frequency, from 10 up to 10,000: 90 is
    // followed by 100, but 100 by 200.
    while (step < 10000 && step * 10 <= hertz)
        step *= 10;
    return hertz + step;
}

}  // namespace

// ---- Level lines ----

// Curves share the height by their zero levels; of equal ones the first has the grid.
std::optional<AM_View_DataGraph::GridBand> AM_View_DataGraph::findGridBand(int curve) const {
    const DataGraphValueRecord& record = curves_.record();
    // Curves without a name or with a negative zero level get no grid.
    if (!hasCurve(curve) || record.names[curve][0] == '\0' || record.zeroLevels[curve] < 0.0f)
        return std::nullopt;
    const float own = record.zeroLevels[curve];
    GridBand band;
    for (int other = 0; other < numCurves; ++other) {
        const float level = record.zeroLevels[other];
        if (!hasCurve(other))
            continue;
        // The border to a neighbour lies halfway between the two zero levels: with levels of 0.2,
        // 0.5 and 0.9, the middle curve has the band from 0.35 to 0.7.
        if (level < own)
            band.lower = std::max(band.lower, (level + own) * 0.5f);
        else if (level > own)
            band.upper = std::min(band.upper, (level + own) * 0.5f);
        else if (other < curve)
            return std::nullopt;
    }
    // Frequency curves use the full height, but only after the loop has ruled out a second grid
    // for an equal zero level.
    return paths_.hasFrequencyCurves ? GridBand{} : band;
}

void AM_View_DataGraph::drawCurveGrid(AM_Context& context, int curve, GridBand band) const {
    // Frequency curves always get the full grid; others follow the parameter, or show just the
    // zero line if it isn't connected.
    const int level = paths_.hasFrequencyCurves ? fullGrid
                      : getParamInfo(gridLevelPort)
                          ? AM_PixelRect::truncate(getValue(gridLevelPort))
                          : zeroLine;
    const float height = getBounds().height;
    // Pixels from the top, and pixels for one unit of the curve. At a height of 200, a zero level
    // of 0.5 gives 100 and a scale of 2 gives 400.
    const float zero = (1.0f - curves_.record().zeroLevels[curve]) * height;
    const float unit = curves_.record().scales[curve] * height;
    if (level >= zeroLine)
        drawGridLine(context, band, zero, strongGridLine, 0.0f);
    if (level == unitLines) {
        for (const float value : {1.0f, -1.0f, 0.5f, -0.5f})
            drawGridLine(context, band, zero - unit * value,
                         std::abs(value) == 1.0f ? strongGridLine : weakGridLine, value);
    }
    if (level < fullGrid)
        return;

    const auto& divisors = paths_.hasFrequencyCurves ? decibelGridDivisors : plainGridDivisors;
    // Takes the finest grid with lines at least 20 pixels apart. A plain unit of 400 pixels is
    // divided by 20, as 100, 50 and 40 would be too dense. A scale of 0 finds no divisor, so no
    // lines are drawn.
    const auto divisor = std::ranges::find_if(
        divisors, [&](float lines) { return unit / lines >= narrowestCurveGrid; });
    if (divisor == std::end(divisors))
        return;
    const float spacing = unit / *divisor;
    const int highest = AM_PixelRect::truncate(zero / spacing);
    for (int line = AM_PixelRect::truncate((zero - height) / spacing); line <= highest; ++line) {
        const auto count = static_cast<float>(line);
        if (line != 0)
            drawGridLine(context, band, zero - count * spacing, weakGridLine, count / *divisor);
    }
}

// A label of 0 is left out.
void AM_View_DataGraph::drawGridLine(AM_Context& context, GridBand band, float y, float width,
                                     float label) const {
    constexpr float bandMargin = 4.0f, labelGap = 40.0f, labelIndent = 8.0f;
    const AM_Rect& bounds = getBounds();
    // The band counts from the bottom and y from the top, hence the subtraction. The margin keeps
    // the grids of two neighbouring curves apart: at a height of 200 and an upper edge of 0.5,
    // lines above 104 are dropped.
    if (y < (1.0f - band.upper) * bounds.height + bandMargin ||
        y > (1.0f - band.lower) * bounds.height - bandMargin)
        return;
    const AM_ValueRange part = cutToOutline(bounds, bounds.y + y, gridOutline_);
    const float lineY = snapToPixelMiddle(context, bounds.y + y);
    if (label == 0.0f)
        return context.drawLine({part.minimum, lineY}, {part.maximum, lineY}, width);

    // Places the gap for the label at the start, middle or end of the line. A centred label on a
    // line of 240 pixels leaves a gap from 100 to 140.
    const float gapShare = static_cast<float>(style_.labelPosition) * 0.5f;
    const float gapStart = part.minimum + (part.span() - labelGap) * gapShare;
    context.drawLine({part.minimum, lineY}, {gapStart, lineY}, width);
    context.drawLine({gapStart + labelGap, lineY}, {part.maximum, lineY}, width);
    const float top = y - graphLabelHeight * 0.5f;
    // The label is centred on its line, so close to the top it would stick out of the control;
    // there the line stays without one.
    if (top < 0.0f)
        return;
    char text[32];
    AM_STD::sprintf(text, "%f", label);
    context.drawText(text,
                     {part.minimum + labelIndent, bounds.y + top, part.span() - 2.0f * labelIndent,
                      graphLabelHeight},
                     style_.labelPosition);
}

// ---- Upright lines ----

void AM_View_DataGraph::drawTimeGrid(AM_Context& context) const {
    const AM_Rect& bounds = getBounds();
    const float step = curves_.record().axisFirst * bounds.width;
    // Also keeps a step of 0 away from the loop below, which would never end.
    if (step < narrowestTimeGrid)
        return;
    const float offset = curves_.record().axisSecond - 2.0f;  // in steps
    // A negative offset is wrapped to its fraction, so the first line still falls within the first
    // step: -0.75 becomes 0.25.
    const float first = offset > 0.0f ? offset : offset - std::floor(offset);
    for (float x = first * step; x <= bounds.width; x += step)
        drawUpright(context, bounds, snapToPixelMiddle(context, bounds.x + x));
}

void AM_View_DataGraph::drawFrequencyGrid(AM_Context& context) const {
    constexpr int mostLines = 50;
    constexpr float roomOfLevelLabels = 50.0f, labelIndent = 5.0f;
    constexpr vec2 labelSize{100.0f, 20.0f};
    const AM_Rect& bounds = getBounds();
    for (int line = 0, hertz = 10; line < mostLines; ++line, hertz = nextGridFrequency(hertz)) {
        const auto place = analysis_.curveToScreen({static_cast<float>(hertz), 0.0f}, 0);
        // Skips the frequency without ending the loop, since a later one may have a place on the
        // screen.
        if (!place)
            continue;
        const float x = bounds.x + place->x;
        // The left edge is kept free of lines for the labels of the level lines; a frequency label
        // may still start there.
        if (place->x >= roomOfLevelLabels && place->x < bounds.width)
            drawUpright(context, bounds, x);
        if (place->x >= bounds.width - labelSize.x)
            continue;
        char text[16];
        AM_STD::sprintf(text, hertz < 1000 ? "%d" : "%dk", hertz < 1000 ? hertz : hertz / 1000);
        // The next line decides whether the text fits: a label wider than the distance to it is
        // left out, while its line stays.
        const auto next =
            analysis_.curveToScreen({static_cast<float>(nextGridFrequency(hertz)), 0.0f}, 0);
        if (next && context.measureString(text) > next->x - place->x)
            continue;
        context.drawText(text,
                         {x + labelIndent, bounds.bottom() - labelSize.y, labelSize.x, labelSize.y},
                         AM_TextAlignment::left, true);
    }
}

void AM_View_DataGraph::drawBackgroundGrid(AM_Context& context) {
    constexpr float recordTextSize = 12.0f;
    const AM_Rect& bounds = getBounds();
    // The marks colour is known to be set here, so the search for a grid colour finds at least
    // that one and can be dereferenced.
    if (getColour(marksColour) && shownPort_ == spectrumPort)
        spectrum_.drawScales(context, bounds, style_.levelRange, *getColour(marksColour),
                             *firstColourOf(*this, {gridColour, marksColour}));
    if (shownPort_ != curvesPort)
        return;

    // Backwards, like the curves themselves, so that the first curve's grid ends up on top.
    for (int curve = numCurves - 1; curve >= 0; --curve) {
        if (const std::optional<GridBand> band = findGridBand(curve)) {
            useColour(context, curveColours[curve]);
            drawCurveGrid(context, curve, *band);
        }
    }
    // Used for the upright lines and the record's text alike; without a marks colour both are a
    // faint cyan.
    if (!useColour(context, marksColour))
        context.setColour(0.0f, 1.0f, 1.0f, 0.25f);
    if (paths_.hasFrequencyCurves)
        drawFrequencyGrid(context);
    else
        drawTimeGrid(context);

    context.setFontSize(recordTextSize);
    context.drawText(curves_.record().text,
                     AM_Rect::fromEdges(bounds.x, bounds.bottom() - recordTextSize * 1.25f,
                                        bounds.right(), bounds.bottom()),
                     AM_TextAlignment::left);
}

// ---- Above the picture ----

void AM_View_DataGraph::drawCurveNames(AM_Context& context) const {
    constexpr float indent = 20.0f, lift = 16.0f, dodge = 20.0f;
    const AM_Rect& bounds = getBounds();
    const DataGraphValueRecord& record = curves_.record();
    std::array<std::optional<AM_Rect>, numCurves> boxes;
    for (int curve = 0; curve < numCurves; ++curve) {
        if (!hasCurve(curve) || record.names[curve][0] == '\0')
            continue;
        AM_Rect box{bounds.x + indent,
                    bounds.y + (1.0f - record.zeroLevels[curve]) * bounds.height - lift,
                    bounds.width - 2.0f * indent, graphLabelHeight};
        // A name starts just above its curve's zero level and moves down past the earlier names it
        // meets. One pass is enough for equal levels: the second name moves by 20 pixels, and the
        // third by 20 for each of the first two.
        for (const std::optional<AM_Rect>& earlier : boxes) {
            if (earlier && earlier->meets(box))
                box.y += dodge;
        }
        boxes[curve] = box;
        useColour(context, curveColours[curve]);
        context.drawText(record.names[curve], box, style_.labelPosition);
    }
}

void AM_View_DataGraph::drawOverlays(AM_Context& context) const {
    constexpr float spectrumLabelSize = 20.0f;
    const AM_Rect& bounds = getBounds();
    // Set again because drawing the background may have left another font size.
    useFont(context);
    drawCurveNames(context);
    if (getParamInfo(meterOnPort)) {
        if (!useColour(context, marksColour))
            context.setColour(1.0f, 1.0f, 1.0f, 0.3f);
        // Only the "on" meter has a line; the "off" meter shows just in the colouring of the
        // curve.
        drawUpright(context, bounds, bounds.x + meterOn_ * bounds.width);
    }
    analysis_.drawPins(context);
    analysis_.drawHoverInfo(context);

    // Shared by the outline in edit mode and the spectrum's label, so it has to follow the pins
    // and hover info, which are drawn in between.
    context.setColourRGBA(graphNoticeColour);
    if (isEditMode())
        context.strokePath(gridOutline_, 2.0f, true);
    if (shownPort_ == spectrumPort) {
        context.setFontSize(spectrumLabelSize);
        context.drawText(spectrum_.getLabel(), bounds, AM_TextAlignment::centre, true);
    }
}

void AM_View_DataGraph::draw(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    // Done before anything is drawn, as both the level lines and the edit mode outline need it.
    // Comparing the stored values avoids building it for every draw.
    if (gridOutlineBounds_ != bounds || gridOutlineClip_ != style_.hexagonClip) {
        gridOutlineBounds_ = bounds;
        gridOutlineClip_ = style_.hexagonClip;
        gridOutline_.clear();
        AM_ShapeHexaRect::buildOutline(gridOutline_, style_.hexagonClip, bounds);
    }
    // Holds until the end of the function, so the overlays are clipped too.
    const AM_ClipScope clip(context, bounds);
    fillWithColour(context, getColour(backgroundColour), bounds);
    drawGraphicSlot(context, getGraphic(backgroundGraphic), bounds);
    useFont(context);
    context.setColour(AM_RGBA{});
    // The order gives the layers: grids lie below the curves, while the border, names, meter line
    // and pins stay readable above them.
    drawBackgroundGrid(context);
    drawPicture(context);
    // Half a pixel inwards, so that the frame isn't cut in half by the clip.
    frameWithColour(context, getColour(borderColour), bounds.inset(0.5f));
    drawOverlays(context);
}
