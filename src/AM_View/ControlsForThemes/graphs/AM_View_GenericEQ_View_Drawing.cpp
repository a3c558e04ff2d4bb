// The generic EQ's picture: bands, their sum, the live values and the handles.
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/graphs/AM_View_GenericEQ_View.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/geometry/AM_PathThinning.h"
#include "AM_View/manager/AM_ViewMan.h"

namespace {

// Paints the equaliser from back to front: the face, the bands by their settings, their sum where
// the layout has one, the live values and then the handles. Bands and sums take their curves from
// getBandCurve, which rebuilds a curve when its key has changed and otherwise hands out the cached
// one. Polygons and sums are built in the context's point buffer. Colour slots steer the layers: a
// curve layer without its colour is left out, while handles fall back to white.
constexpr AM_RGBA eqHandleWhite{1.0f, 1.0f, 1.0f, 1.0f};
constexpr AM_RGBA eqMissingTextColour{1.0f, 0.0f, 0.0f, 1.0f};
constexpr float eqSumResolution = 301.0f;  // points at the reference size
constexpr int mostEqSumPoints = 8192;
constexpr float eqSumTolerance = 0.1f;  // pixels

// The line, closed along its baseline.
AM_Path& makeBandPolygon(AM_Context& context, const AM_GenericEQ::Curve& curve) {
    // Points are appended without clearing, so the buffer must arrive empty. The curve needs at
    // least one point for front and back.
    AM_Path& polygon = context.getPointBuffer();
    polygon.push_back({curve.line.front().x, curve.baseline});
    polygon.insert(polygon.end(), curve.line.begin(), curve.line.end());
    polygon.push_back({curve.line.back().x, curve.baseline});
    return polygon;
}

// From where the line leaves its baseline to where it is back.
AM_PathView findRaisedPart(const AM_GenericEQ::Curve& curve) {
    constexpr float visibleOffset = 0.3f;
    const auto isRaised = [&](vec2 point) {
        return std::abs(point.y - curve.baseline) > visibleOffset;
    };
    // Takes the first raised run and one point after it, so that the outline comes back down.
    // Offsets of 0, 0.2, 1, 2, 0.1 and 0 yield the points at 1, 2 and 0.1; a flat curve yields an
    // empty view.
    const auto first = std::ranges::find_if(curve.line, isRaised);
    const auto back = std::find_if_not(first, curve.line.end(), isRaised);
    return {first, back == curve.line.end() ? back : back + 1};
}

// Dark colours are faded less, so that all outlines recede alike.
AM_RGBA fadeBandOutline(AM_RGBA colour, float opacity) {
    constexpr float darkest = 0.001f;
    const float brightness = 0.299f * colour.red + 0.587f * colour.green + 0.114f * colour.blue;
    // With full alpha and an opacity of 0.5, white ends at 0.5 and a grey of brightness 0.5 at 1.
    // The lower limit avoids a division by zero for black, and the clamp then holds its alpha at
    // 1.
    colour.alpha = unitRange.clamp(colour.alpha * opacity / std::max(brightness, darkest));
    return colour;
}

}  // namespace

// ---- Curves ----

void AM_View_GenericEQ_View::followShapeGraphics() {
    for (int family = 0; family < AM_GenericEQ::Shapes::numFamilies; ++family) {
        AM_Graphic* graphic = getGraphic(1 + family);
        // A changed graphic drops all cached curves, because their keys do not mention graphics
        // and the old shapes would otherwise stay.
        if (std::exchange(shapeGraphics_[family], graphic) != graphic) {
            shapes_.loadShapeFrames(static_cast<AM_GenericEQ::Shapes::Family>(family), graphic);
            curves_ = {};
        }
    }
}

const AM_GenericEQ::Curve& AM_View_GenericEQ_View::getBandCurve(int band, bool isLive) {
    followShapeGraphics();
    // The live band is part of the key even for a settings curve, because the computed response
    // below uses it when no spline can be made.
    const CurveKey key{configuration_->filterTypes[band], getBand(band, isLive),
                       getBand(band, true), getPlot(), viewMan().getScale()};
    CachedCurve& cached = curves_[isLive][band];
    // The new key is stored first, so an unchanged one skips both makers, and a failed spline is
    // not tried again until something in the key changes.
    if (std::exchange(cached.key, key) != key &&
        !shapes_.makeSpline(key.type, key.band, key.plot, key.pixelScale, cached.curve))
        makeFilterResponse(key.type, key.liveBand, key.plot, cached.curve);
    return cached.curve;
}

void AM_View_GenericEQ_View::drawBand(AM_Context& context, int band) {
    const AM_Path& polygon = makeBandPolygon(context, getBandCurve(band, false));
    if (useColour(context, fillColours + band))
        context.fillPolygon(polygon);
    if (useColour(context, outlineColours + band))
        drawBandOutline(context, band, polygon);
}

void AM_View_GenericEQ_View::drawBandOutline(AM_Context& context, int band,
                                             const AM_Path& polygon) {
    const bool isSelected = selectedHandle_ == band;
    if (!isSelected)
        context.setColour(fadeBandOutline(context.getColour(), style_.bandOutlineAlpha));
    const AM_GenericEQ::Curve& curve = getBandCurve(band, false);
    // A curve marked isDrawing is outlined with its baseline points. Otherwise the selected band
    // shows its whole line if the style asks for it, and the rest show just the raised part.
    const AM_PathView outline = curve.isDrawing                          ? AM_PathView(polygon)
                                : isSelected && style_.outlinesWholeBand ? AM_PathView(curve.line)
                                                                         : findRaisedPart(curve);
    context.strokePath(outline, style_.bandOutlineWidth, false);
}

void AM_View_GenericEQ_View::drawSumCurve(AM_Context& context, bool isLive) {
    const AM_GenericEQ::Plot plot = getPlot();
    const float neutral = plot.yOf(0.0f);
    // At double scale the 301 points become 602. The minimum of two keeps the divisor of the step
    // above zero.
    const int count =
        std::clamp(AM_PixelRect::truncate(eqSumResolution * plot.scale().x), 2, mostEqSumPoints);
    const float step = (plot.right() - plot.left()) / static_cast<float>(count - 1);

    AM_Path& sum = context.getPointBuffer();
    for (int point = 0; point < count; ++point)
        sum.push_back({plot.left() + static_cast<float>(point) * step, neutral});
    for (int band = 0; band < configuration_->numBands; ++band)
        addToSum(sum, getBandCurve(band, isLive), neutral);
    // Thinning waits for the last band, since points on a straight stretch may be needed once
    // another band bends it.
    reducePoints(sum, eqSumTolerance);
    context.strokePath(sum, style_.meterLineWidth, false);
}

void AM_View_GenericEQ_View::drawValueLayer(AM_Context& context) {
    for (int band = 0; band < configuration_->numBands; ++band) {
        if (selectedHandle_ != band)
            drawBand(context, band);
    }
    // Comes after the others to lie on top of them. The comparison leaves out the output handle,
    // which is number 8, and a band that the current layout lacks.
    if (selectedHandle_ && *selectedHandle_ < configuration_->numBands)
        drawBand(context, *selectedHandle_);

    const AM_GenericEQ::Plot plot = getPlot();
    const float level = configuration_->isPassStyle ? plot.floor() : plot.yOf(0.0f);
    if (useColour(context, neutralLineColour))
        context.drawLine({plot.left(), level}, {plot.bounds.right(), level},
                         style_.neutralLineWidth);
    if (!configuration_->isPassStyle && useColour(context, valueColour))
        drawSumCurve(context, false);
}

void AM_View_GenericEQ_View::drawMeterLayer(AM_Context& context) {
    // Both branches stroke in the meter colour, which draw must have made current beforehand.
    if (!configuration_->isPassStyle)
        return drawSumCurve(context, true);
    for (int band = 0; band < configuration_->numBands; ++band)
        context.strokePath(makeBandPolygon(context, getBandCurve(band, true)),
                           style_.bandOutlineWidth, false);
}

// ---- Handles ----

vec2 AM_View_GenericEQ_View::getHandleCentre(int band) const {
    return {getPlot().xOf(values_[frequencyPorts + band]),
            getPlot().yOf(values_[gainPorts + band])};
}

AM_Rect AM_View_GenericEQ_View::getHandleBox(int handle) const {
    const AM_GenericEQ::Plot plot = getPlot();
    if (handle == outputHandle) {
        // The handle stops at the gain limit, so an output gain of 30 is placed at 24.
        const float y = plot.yOf(std::clamp(values_[outputPort], -gainLimit, gainLimit));
        return squareAround({plot.bounds.right() - outputHandleSize * 0.5f, y},
                            outputHandleSize * 0.5f);
    }
    constexpr float generosity = 1.15f;
    // A HandleSize of 10 at scale 1 reaches 5.75 each way, against a drawn radius of 5, which
    // leaves a margin round the circle.
    const vec2 reach = plot.scale() * (style_.handleSize * generosity * 0.5f);
    return squareAround(getHandleCentre(handle) + vec2{0.0f, 0.5f}, 0.0f).inset(-reach.x, -reach.y);
}

void AM_View_GenericEQ_View::drawBandHandle(AM_Context& context, int band) const {
    const vec2 centre = getHandleCentre(band);
    const float scale = getPlot().scale().y;
    const float size = style_.handleSize * scale;
    context.setColour(eqHandleWhite);
    // White stays current if the band's colour is missing, and the handle is then a plain disc
    // without ring, highlight or number.
    const bool isDecorated = useColour(context, handleColours + band);
    context.fillCircle(centre, 0.5f * size);
    if (!isDecorated)
        return;

    if (const AM_Colour* ring = getColour(handleOutlineColour)) {
        context.setColourObject(ring, selectedHandle_ == band ? 1.0f : style_.handleInactiveAlpha);
        context.strokeCircle(centre, 0.45f * size + 0.025f * scale, 1.0f);
    }
    const float highlight = 0.2f * size;
    context.setColour(eqHandleWhite.faded(style_.handleHighlightAlpha));
    context.fillCircle(centre - vec2{highlight, highlight}, highlight);

    // A single character is enough because there are at most eight bands: index 0 shows 1 and
    // index 7 shows 8.
    const char number = static_cast<char>('1' + band);
    context.setColour(eqMissingTextColour);
    useColour(context, handleTextColour);
    drawText(context, {&number, 1}, getHandleBox(band));
}

// A triangle that points to the left; its right half lies beyond the control's edge.
void AM_View_GenericEQ_View::drawOutputGainHandle(AM_Context& context) const {
    const vec2 half = getPlot().scale() * (outputHandleSize * 0.5f);
    const vec2 middle{getBounds().right(), getHandleBox(outputHandle).centre().y};
    const vec2 corners[] = {middle - vec2{half.x, 0.0f}, middle + vec2{half.x, -half.y},
                            middle + half};
    context.setColour(eqHandleWhite);
    useColour(context, outputHandleColour);
    context.fillPolygon(corners);
}

void AM_View_GenericEQ_View::draw(AM_Context& context) {
    // The clip also cuts off the half of the output handle that reaches past the right edge.
    const AM_ClipScope clip(context, getBounds());
    drawPlainFace(context, *this);
    if (getColour(valueColour))
        drawValueLayer(context);
    if (useColour(context, meterColour))
        drawMeterLayer(context);
    for (int band = 0; band < configuration_->numBands; ++band)
        drawBandHandle(context, band);
    drawOutputGainHandle(context);
}
