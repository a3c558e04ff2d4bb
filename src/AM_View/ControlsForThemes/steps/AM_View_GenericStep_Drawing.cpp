// The step editor's picture: stairs, a polyline or bars, and the wave display.
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/steps/AM_View_GenericStep.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"

namespace {

// The zero line and the area of the wave display share this margin, so that their ends meet.
constexpr float waveDisplayMargin = 2.5f;

}  // namespace

void AM_View_GenericStep::draw(AM_Context& context) {
    constexpr float borderWidth = 0.8f;
    constexpr float zeroLineWidth = 0.5f;
    const AM_Rect& bounds = getBounds();
    const AM_ClipScope clip(context, bounds);
    fillWithColour(context, getColour(backgroundColour), bounds);
    frameWithColour(context, getColour(borderColour), bounds.inset(0.5f), borderWidth);
    drawGraphicSlot(context, getGraphic(backgroundGraphic), bounds);
    // The zero line borrows the colour of the dots, and a skin without that colour gets no line.
    if (useColour(context, dotColour)) {
        context.drawLine({bounds.x + waveDisplayMargin, bounds.centre().y},
                         {bounds.right() - waveDisplayMargin, bounds.centre().y}, zeroLineWidth);
    }

    if (showsWave()) {
        drawWave(context);
    } else if (stepMode_ == StepMode::bars) {
        drawBars(context);
    } else if (stepMode_ == StepMode::stairs || stepMode_ == StepMode::polyline) {
        drawOutline(context);
        drawDots(context);
    }
}

// Half of the whole-pixel height. In an area 90.5 high this is 45 below the top, whereas
// toScreen() puts the value 0 at 45.25.
float AM_View_GenericStep::getBaseline() const {
    return getEditArea().y + std::trunc(getEditArea().height) / 2;
}

// Each later colour that the skin has set wins.
void AM_View_GenericStep::useStepColour(AM_Context& context, int step, int plainSlot) const {
    useColour(context, plainSlot);
    if (row_.isSelected(step))
        useColour(context, selectDotColour);
    // While a selection is active the meter colour marks the selected steps, and the meter's own
    // step is not marked here. Without a selection it marks the step of the meter.
    if (row_.isSelectionActive() ? row_.isSelected(step) : step == meterStep_)
        useColour(context, meterColour);
}

// From the baseline over all steps back to the baseline. A polyline closes on its first value.
void AM_View_GenericStep::appendOutline(AM_Path& path) const {
    // The half pixel moves the points from the corners of pixels to their centres.
    constexpr vec2 shift{0.5f, 0.5f};
    const int count = row_.getCount();
    const auto onBaseline = [&](int step) { return vec2{toScreen(step, 0).x, getBaseline()}; };
    path.push_back(onBaseline(0) + shift);
    // Stairs add two points a step, its left and right end at the same height, and a polyline adds
    // one. Two steps thus give six points as stairs and five as a polyline, counting both baseline
    // points and the polyline's closing one.
    for (int step = 0; step < count; ++step) {
        path.push_back(toScreen(step, row_.values[step]) + shift);
        if (stepMode_ == StepMode::stairs)
            path.push_back(toScreen(step + 1, row_.values[step]) + shift);
    }
    if (stepMode_ == StepMode::polyline)
        path.push_back(toScreen(count, row_.values[0]) + shift);
    path.push_back(onBaseline(count) + shift);
}

void AM_View_GenericStep::drawOutline(AM_Context& context) const {
    AM_Path& outline = context.getPointBuffer();
    appendOutline(outline);
    if (useColour(context, fillColour))
        context.fillPolygon(outline);
    if (!useColour(context, lineColour))
        return;
    // Line by line: the joins of steep steps would stick out as spikes.
    const std::size_t risers = stepMode_ == StepMode::polyline ? 1 : 0;
    for (std::size_t end = 1 + risers; end + risers < outline.size(); ++end)
        context.drawLine(outline[end - 1], outline[end], style_.lineWidth);
}

void AM_View_GenericStep::drawDots(AM_Context& context) const {
    for (int step = 0; getColour(dotColour) && step < row_.getCount(); ++step) {
        useStepColour(context, step, dotColour);
        style_.drawDot(context, toScreen(step, row_.values[step]));
    }
}

void AM_View_GenericStep::drawBars(AM_Context& context) const {
    constexpr float narrowStep = 3.0f;
    constexpr float markSize = 3.0f;
    const bool isNarrow = getStepWidth() < narrowStep;
    // Bars leave a gap of one pixel to the next, so a step of 11 pixels gets a bar of 10. Below 3
    // pixels a gap would take too much of the step, and the bar becomes a thin line.
    const float width = isNarrow ? 1.0f : getStepWidth() - 1.0f;

    for (int step = 0; getColour(lineColour) && step < row_.getCount(); ++step) {
        const vec2 tip = toScreen(step, row_.values[step]);
        // Half a pixel is added at both ends, so that a step at the baseline still shows as a bar
        // one pixel high.
        const float top = std::min(tip.y, getBaseline()) - 0.5f;
        const float bottom = std::max(tip.y, getBaseline()) + 0.5f;
        // Without a meter colour a hovered bar keeps the line colour; asking for the missing
        // colour would leave whichever one was set before.
        const bool isHovered = step == hoverStep_ && getColour(meterColour);
        useStepColour(context, step, isHovered ? meterColour : lineColour);
        context.fillRect({isNarrow ? tip.x : std::floor(tip.x + 0.5f), top, width, bottom - top});
    }
    // The marks come in a pass of their own, to lie on top of all the bars.
    for (int step = 0; getColour(dotColour) && step < row_.getCount(); ++step) {
        const vec2 tip = toScreen(step, row_.values[step]);
        // The second test also sets the colour. If the skin has no meter colour, it fails and the
        // meter's step gets an ordinary mark.
        if (step != meterStep_ || !useColour(context, meterColour))
            useColour(context, dotColour);
        // The mark is centred on the pixel of the tip: at x = 20.6 it covers the pixels 19 to 21.
        context.fillRect({std::trunc(tip.x) - 1.0f, std::trunc(tip.y) - 1.0f, markSize, markSize});
    }
}

void AM_View_GenericStep::drawWave(AM_Context& context) const {
    constexpr float fadePerBar = 0.7f;
    constexpr float barWidth = 2.0f;
    const AM_Colour* colour = getColour(dotColour);
    if (!colour)
        return;
    const ParamInfo* traced = getParamInfo(waveValuePort);
    const AM_ValueRange range = traced ? AM_ValueRange::of(*traced) : AM_ValueRange{-1.0f, 1.0f};
    const AM_Rect area = getBounds().inset(waveDisplayMargin);
    const auto place = [&](float position, float value) {
        return vec2{area.x + area.width * position,
                    area.bottom() - area.height * range.shareOf(value)};
    };
    // The oldest bar comes first, so that newer ones are drawn over it. The factor is 1 for the
    // newest, 0.7 for the one before and about 0.08 for the eighth.
    for (int age = static_cast<int>(trail_.size()) - 1; age >= 0; --age) {
        const Trace& bar = trail_[age];
        context.setColour(colour->getRGBA().faded(std::pow(fadePerBar, static_cast<float>(age))));
        // A bar starts at the place of the value 0, which need not be the bottom of the area when
        // the range goes below zero.
        context.drawLine(place(bar.position, 0.0f), place(bar.position, bar.value), barWidth);
    }
}
