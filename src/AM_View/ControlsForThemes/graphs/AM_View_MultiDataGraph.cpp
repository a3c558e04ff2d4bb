/*
 * Draws curves from an engine's record on linear or logarithmic axes, over a background graphic
 * that can be blurred. The timer decides when a new frame is due, from the update port or by
 * counting ticks. For a frame, followRecords reads the records into data_, prepareFrame marks the
 * curve layer stale if something is new, and paintFrame redraws that layer only when it is stale.
 * What draw puts on the screen is the finished picture between background and border. The blurred
 * graphic has layers of its own, which are kept until the graphic or the blur changes.
 */
#include "AM_View/ControlsForThemes/graphs/AM_View_MultiDataGraph.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

namespace {

// The order must match the Port enum, whose values serve as indices.
constexpr AM_PortDescriptor multiGraphPorts[] = {{"RenderData", PortKind::complex},
                                                 {"RenderConfig", PortKind::complex},
                                                 {"DoUpdate", PortKind::meter},
                                                 {"Blur", PortKind::continuous}};
// Ten curve colours come first, so that a curve's colour number is its slot; the rest follow the
// ColourSlot enum, which starts at 10 with the background.
constexpr std::string_view multiGraphColours[] = {
    "Graph Colour 0", "Graph Colour 1", "Graph Colour 2", "Graph Colour 3", "Graph Colour 4",
    "Graph Colour 5", "Graph Colour 6", "Graph Colour 7", "Graph Colour 8", "Graph Colour 9",
    "Background",     "Border",         "Marks",          "Grid",           "Blur"};
constexpr float multiGraphMargin = 2.0f;

// Maps a value to its place along an axis. On a logarithmic axis from 20 to 20000, the value 200
// gives (2.3 - 1.3) / 3, a third of the way.
class GraphAxis {
public:
    GraphAxis(float minimum, float maximum, bool isLogarithmic) : isLogarithmic_(isLogarithmic) {
        // A logarithmic axis whose maximum is 0 starts at 0 too, whatever its minimum; its span is
        // then zero and is replaced below.
        start_ = !isLogarithmic ? minimum : logarithm(maximum == 0.0f ? 0.0f : minimum);
        const double span = (isLogarithmic ? logarithm(maximum) : maximum) - start_;
        // Keeps shareOf from dividing by zero when both ends are equal: the minimum still maps to
        // 0, and values away from it run into the clamp.
        span_ = span != 0.0 ? span : tiny;
    }

    // 0 at the minimum and 1 at the maximum.
    float shareOf(float value) const {
        // Points far off the plot are held within 100 axis lengths, so the coordinates stay
        // moderate while lines still leave the plot.
        constexpr double farthest = 100.0;
        const double share = ((isLogarithmic_ ? logarithm(value) : value) - start_) / span_;
        return static_cast<float>(std::clamp(share, -farthest, farthest));
    }

private:
    static constexpr double tiny = 1e-13;
    // Negative values count as 0, and the tiny addition makes log10 of 0 come out as -13 instead
    // of minus infinity.
    static double logarithm(float value) { return std::log10(std::max(value, 0.0f) + tiny); }

    bool isLogarithmic_;
    double start_;
    double span_;
};

}  // namespace

const AM_ControlType AM_View_MultiDataGraph::type =
    AM_ControlType::of<AM_View_MultiDataGraph>("MultiDataGraph", {200, 100});

AM_View_MultiDataGraph::AM_View_MultiDataGraph(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_GraphControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = multiGraphPorts,
                            .colours = multiGraphColours,
                            .graphics = graphGraphics,
                            .flags = ControlFlag::timer});
    // Gives the line widths their starting values, as their initialisers in the class only set
    // them to zero.
    lineProperties().reset();
}

AM_Properties AM_View_MultiDataGraph::lineProperties() {
    return {{"Line Width Normal", lineWidth_, 0.5f, 5, 1, 0.1f},
            {"Line Width Thick", thickLineWidth_, 0.5f, 5, 1, 0.1f}};
}

AM_Properties AM_View_MultiDataGraph::getPropertyDescriptions() {
    return AM_GraphControl::getPropertyDescriptions() + lineProperties();
}

const PreferenceDescriptor& AM_View_MultiDataGraph::getModePreference() const {
    static constexpr ModePreferences preferences = makeModePreferences("MultiDataGraph", "glow");
    // The bool picks the entry: 0 without a bound data port, 1 with one. The table is static, so
    // the returned reference stays valid.
    return preferences[getParamInfo(dataPort) != nullptr];
}

bool AM_View_MultiDataGraph::mouseDown(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary) {
        AM_Menu::Menu menu(&viewMan().prompts().getLocale());
        addModeItems(menu);
        viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
    }
    return false;
}

// ---- Frames ----

void AM_View_MultiDataGraph::timer() {
    // While hidden, the control neither renders nor counts ticks.
    if (!isVisible())
        return;
    // A bound update port decides alone, and the tick count is then unused.
    if (getParamInfo(updatePort)) {
        if (getValue(updatePort) != 0.0f)
            renderIfChanged();
    } else if (--ticksToFrame_ < 0) {
        // The count has to fall below zero, so 1 gives a frame on every second tick and 2, in eco
        // mode, on every third.
        ticksToFrame_ = getMode() == AM_GraphMode::eco ? 2 : 1;
        renderIfChanged();
    }
}

// With a change count, the engine says itself when its curves are new.
bool AM_View_MultiDataGraph::followRecords() {
    // The axes are followed first and their result kept, so new axes make a new frame even if the
    // curves haven't changed.
    const bool hasNewAxes = configRecord_.follow(*this, configPort);
    if (!dataRecord_.follow(*this, dataPort))
        return hasNewAxes;
    // Has to be copied before read() replaces data_. With counts 7 and 7 the curves are taken as
    // unchanged; without an earlier count they always pass as new.
    const std::optional<int32_t> lastCount = data_.changeCount;
    data_.read(dataRecord_.bytes());
    return hasNewAxes || !lastCount || data_.changeCount != lastCount;
}

bool AM_View_MultiDataGraph::prepareFrame(bool isNew) {
    // Set even when there are no curves, or draw would render again on each call.
    hasRendered_ = true;
    if (isNew)
        curveLayer_.markStale();
    return !data_.curves.empty();
}

void AM_View_MultiDataGraph::fadeTrail(AM_Context& picture) {
    // With a trail colour earlier frames fade out gradually; without one the picture is emptied
    // and shows only the current frame.
    if (const AM_Colour* tint = getColour(trailColour))
        AM_GraphTrails::fadeTinted(picture, getMode(), tint->getRGBA());
    else
        picture.clearPixels();
}

void AM_View_MultiDataGraph::paintFrame(AM_Context& picture) {
    if (!coverWith(curveLayer_))
        return;
    // An unchanged frame skips the curves and only copies the layer, which still matters after a
    // fade has dimmed the picture.
    if (!curveLayer_.isCurrent()) {
        AM_Context& layer = curveLayer_.begin(picture, true);
        for (const AM_MultiGraphCurves::Curve& curve : data_.curves)
            drawCurve(layer, curve);
    }
    curveLayer_.drawInto(picture);
}

void AM_View_MultiDataGraph::mapCurvePoints(const AM_MultiGraphCurves::Curve& curve,
                                            AM_Path& points) const {
    // The axes come from the config port if its record can be read, else from the data record,
    // else from the defaults.
    const RenderConfigRecord config = readRenderConfigRecord(configRecord_.bytes())
                                          .value_or(data_.config.value_or(RenderConfigRecord{}));
    const GraphAxis across(config.xMinimum, config.xMaximum, config.isXLogarithmic != 0);
    const GraphAxis upwards(config.yMinimum, config.yMaximum, config.isYLogarithmic != 0);
    const vec2 size = getBounds().inset(multiGraphMargin).size();
    // y runs downwards, so shares are subtracted from the lower edge. With a size of 196 by 96 and
    // a margin of 2 the baseline is 98, and a point half way along both axes lands at (100, 50).
    const float baseline = std::trunc(size.y + multiGraphMargin);
    for (const vec2 point : std::span(data_.points).subspan(curve.firstPoint, curve.numPoints))
        points.push_back({multiGraphMargin + across.shareOf(point.x) * size.x,
                          baseline - upwards.shareOf(point.y) * size.y});
}

void AM_View_MultiDataGraph::drawCurve(AM_Context& context,
                                       const AM_MultiGraphCurves::Curve& curve) const {
    using enum MultiGraphCurve::Style;
    // Slot 10, the background, is still allowed, so a curve can be drawn in that colour; the
    // border and later slots are not for curves.
    if (curve.colour > backgroundColour || !useColour(context, static_cast<int>(curve.colour)))
        return;
    AM_Path& points = context.getPointBuffer();
    mapCurvePoints(curve, points);
    if (curve.style == filled)
        context.fillPolygon(points);
    // Relies on the order of the styles: those up to filled are lines, those behind it draw one
    // stroke for each point. A filled curve gets here too and has its outline drawn over the
    // polygon.
    if (curve.style <= filled)
        return context.drawPolyline(points, lineWidth_, curve.style == closedLine);
    for (const vec2 point : points) {
        if (curve.style == fromBottom)
            context.drawLine({point.x, getBounds().height + multiGraphMargin}, point, lineWidth_);
        else if (curve.style == fromLeft)
            context.drawLine({0.0f, point.y}, point, lineWidth_);
    }
}

// ---- Drawing ----

void AM_View_MultiDataGraph::drawBackgroundGraphic(AM_Context& context) {
    constexpr float blurPerUnit = 0.1f;
    AM_Graphic* graphic = getGraphic(backgroundGraphic);
    const float blur = getParamInfo(blurPort) ? getValue(blurPort) * blurPerUnit : 0.0f;
    // Written as a negated comparison, so that a blur that is not a number also takes the plain
    // path.
    if (!graphic || !(blur > 0.0f))
        return drawGraphicSlot(context, graphic, getBounds());

    // The blur is applied at the graphic's own size and the result is then scaled to the control,
    // so its strength is measured in the graphic's pixels. A port value of 20 gives a blur of 2.
    const AM_Rect own{0.0f, 0.0f, graphic->getWidth(), graphic->getHeight()};
    if (!graphicLayer_.cover(viewMan(), own) || !blurredLayer_.cover(viewMan(), getBounds()))
        return;
    const decltype(blurred_) wanted{graphic, blur};
    // The exchange must come first in the condition, so that the new pair is noted in any case. A
    // lost or resized layer is redrawn even if the pair is the same.
    if (std::exchange(blurred_, wanted) != wanted || !blurredLayer_.isCurrent()) {
        AM_Context& layer = graphicLayer_.begin(context, false);
        graphic->drawScaled(layer, own);
        layer.applyGaussianBlur(blur);
        layer.drawInto(blurredLayer_.begin(context, true), getBounds());
    }
    blurredLayer_.drawInto(context);
}

void AM_View_MultiDataGraph::draw(AM_Context& context) {
    // A first draw may come before the timer has made any frame.
    if (!hasRendered_)
        renderGraph();
    const AM_ClipScope clip(context, getBounds());
    fillWithColour(context, getColour(backgroundColour), getBounds());
    drawBackgroundGraphic(context);
    drawPicture(context);
    frameWithColour(context, getColour(borderColour), getBounds().inset(0.5f));
}
