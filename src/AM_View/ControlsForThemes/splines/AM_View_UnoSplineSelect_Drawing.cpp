// Where the strip's previews stand, and its picture.
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/ControlsForThemes/splines/AM_View_UnoSplineSelect.h"
#include "AM_View/drawing/AM_Context.h"

#include <fmt/format.h>
#include <numeric>

namespace {

// Places the strip's dots and preview boxes and paints them. A dot's place follows directly from
// its position, while a box has a target that layoutPreviews sets and movePreviews approaches a
// step per tick. Drawing reads the boxes where they are now, so a picture taken during a glide
// shows them on their way. In edit mode draw moves the boxes itself before painting. Both halves
// work on previews_ in the order given by axis_.
constexpr uint32_t stripGrey = 0x888888FF;
constexpr uint32_t stripWhite = 0xFFFFFFFF;
constexpr int wholePositions = static_cast<int>(CurveAxis::length);
constexpr int mostDivisions = 10;

// Half the way; the last half pixel at once.
bool glide(float& value, float target) {
    // From 0 to 10 the steps are 5, 7.5, 8.75, 9.375, 9.6875 and then 10. Without the final jump
    // the halving would go on for many ticks; at rest the answer is false, and repainting stops.
    const float before = value;
    value = std::abs(target - value) < 0.5f ? target : std::midpoint(value, target);
    return value != before;
}

}  // namespace

// ---- Layout ----

vec2 AM_View_UnoSplineSelect::getLinePoint(float position) const {
    // In a strip 600 wide with a margin of 50, positions 0, 50 and 100 lie 50, 300 and 550 pixels
    // from the left edge.
    const AM_Rect& bounds = getBounds();
    return {
        bounds.x + lineMargin_ + (bounds.width - 2 * lineMargin_) * position / CurveAxis::length,
        bounds.y + legendHeight_ + lineRowHeight_ / 2};
}

// Multiplies before dividing, so that the last division falls on the line's very end: with 3
// divisions the values are 0, 33.33, 66.67 and 100. Higher indexes pass the end, which is what
// stops drawLegend.
float AM_View_UnoSplineSelect::getDivision(int index) const {
    return static_cast<float>(index) * CurveAxis::length /
           static_cast<float>(std::clamp(legendDivisions_, 1, mostDivisions));
}

AM_Rect AM_View_UnoSplineSelect::getPreviewRow() const {
    // The rows are stacked from the top: with the default heights of 10, 20 and 20 the previews
    // begin 50 pixels down.
    const AM_Rect& bounds = getBounds();
    return {bounds.x, bounds.y + legendHeight_ + lineRowHeight_ + connectorsHeight_, bounds.width,
            previewsHeight_};
}

AM_Rect AM_View_UnoSplineSelect::getPreviewBox(int curve) const {
    const AM_Rect row = getPreviewRow();
    return {row.x + previews_[curve].x, row.y, previews_[curve].width, row.height};
}

// Relaxes the targets by pushing overlapping neighbours apart, in passes from left to right and
// back, until a forward pass finds no overlap or the rounds run out. Needs at least one curve, as
// size() - 1 would wrap round on an empty order.
void AM_View_UnoSplineSelect::separatePreviews(float width) {
    constexpr int rounds = 50;
    constexpr float longestPush = 50.0f;
    const auto order = axis_.getOrder();
    const auto pushApart = [&](std::size_t index) {
        float& left = previews_[order[index - 1]].targetX;
        float& right = previews_[order[index]].targetX;
        // Either box takes half of the overlap. Boxes 100 wide at 100 and 140 overlap by 60, so
        // they move by 30 to 70 and 170.
        const float push = std::clamp((left + width - right) / 2, 0.0f, longestPush);
        // A box stopped at the left edge leaves some overlap, which later rounds pass on to the
        // right.
        left = std::max(left - push, 0.0f);
        right += push;
        return push > 0.0f;
    };
    const auto keepInside = [&] {
        for (const int curve : order) {
            float& x = previews_[curve].targetX;
            // The max comes last, so a box wider than the strip keeps its left edge in view;
            // std::clamp would not allow such crossed limits.
            x = std::max(std::min(x, getBounds().width - width), 0.0f);
        }
    };

    keepInside();
    bool overlaps = true;
    for (int round = 0; round < rounds && overlaps; ++round) {
        overlaps = false;
        for (std::size_t i = 1; i < order.size(); ++i)
            overlaps |= pushApart(i);
        // Carries pushes back towards the left, which the forward pass alone would spread by one
        // box a round.
        for (std::size_t i = order.size() - 1; i > 0; --i)
            pushApart(i);
        keepInside();
    }
}

float AM_View_UnoSplineSelect::layoutPreviews() {
    const auto order = axis_.getOrder();
    const auto count = static_cast<float>(order.size());
    const float rowWidth = getBounds().width;
    // An equal share of the row within the two limits, where the narrowest wins if they cross. In
    // a row of 600 with both limits at 100, four curves fit, but eight have a share of 75 and must
    // overlap.
    const float width = std::max(std::min(rowWidth / count, widestPreview_), narrowestPreview_);
    const bool areStacked = width > rowWidth / count;
    float place = 0.0f;
    for (const int curve : order) {
        // Stacked boxes are spread evenly from edge to edge, eight of them about 71 pixels apart,
        // and no longer stand under their dots. The max spares a lone curve a division by zero.
        previews_[curve].targetX = areStacked
                                       ? (rowWidth - width) * place++ / std::max(count - 1, 1.0f)
                                       : getDot(curve).x - getBounds().x - width / 2;
    }
    if (!areStacked)
        separatePreviews(width);
    return width;
}

bool AM_View_UnoSplineSelect::movePreviews() {
    // The layout divides by the number of curves and needs one at least.
    if (axis_.getOrder().empty())
        return false;
    const float width = layoutPreviews();
    bool hasMoved = false;
    for (const int curve : axis_.getOrder()) {
        Preview& preview = previews_[curve];
        // A width of 0 marks a box that has not been shown yet; it starts at its target instead of
        // sliding in from the left edge.
        if (preview.width == 0.0f || isEditMode()) {
            hasMoved |= std::exchange(preview.width, width) != width;
            preview.x = preview.targetX;
        }
        // Added with |= rather than ||, so that the width still glides when the place has moved.
        hasMoved |= glide(preview.x, preview.targetX);
        hasMoved |= glide(preview.width, width);
    }
    return hasMoved;
}

// ---- Picture ----

void AM_View_UnoSplineSelect::useColourOr(AM_Context& context, ColourSlot slot,
                                          uint32_t fallback) const {
    if (!useColour(context, slot))
        context.setColourRGBA(fallback);
}

void AM_View_UnoSplineSelect::draw(AM_Context& context) {
    const AM_ClipScope clip(context, getBounds());
    if (isEditMode())
        movePreviews();  // there are no ticks then
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    drawLegend(context);
    useColourOr(context, connectorColour, stripGrey);
    // Drawn to the centres of the boxes, which later cover the lower ends; the select line and
    // dots cover the upper ones.
    for (const int curve : axis_.getOrder())
        context.drawLine(getDot(curve), getPreviewBox(curve).centre(), connectorsWidth_);
    drawSelectLine(context);
    for (const int curve : axis_.getOrder()) {
        const bool isChosen = curve == axis_.getSelected();
        useColourOr(context, isChosen ? selectedDotColour : dotColour,
                    isChosen ? stripWhite : stripGrey);
        context.fillCircle(getDot(curve), dotRadius_);
    }
    drawPreviews(context);
    if (isEditMode())
        drawEditAids(context);
}

void AM_View_UnoSplineSelect::drawLegend(AM_Context& context) {
    constexpr float labelWidth = 100.0f;
    useColourOr(context, legendColour, stripGrey);
    context.setFont(nullptr);
    context.setFontSize(legendFontSize_);
    for (int i = 0; getDivision(i) <= CurveAxis::length; ++i) {
        const AM_Rect box{getLinePoint(getDivision(i)).x - labelWidth / 2, getBounds().y,
                          labelWidth, legendHeight_};
        context.drawText(fmt::format("{:.4g}", getDivision(i)), box, AM_TextAlignment::centre);
    }
}

void AM_View_UnoSplineSelect::drawSelectLine(AM_Context& context) {
    constexpr float ringScale = 1.5f;
    constexpr float tickStart = 3.0f, tickEnd = 6.0f, longTickEnd = 8.0f;  // in dot radii
    useColourOr(context, selectLineColour, stripGrey);
    if (lineStyle_ == LineStyle::solid)
        return context.drawLine(getLinePoint(0.0f), getLinePoint(CurveAxis::length), lineWidth_);

    // Walks the whole positions and the divisions side by side. Division values are cut to whole
    // numbers, so 33.33 is met at 33. At most 10 divisions keep them at least 10 apart, and no two
    // share a position.
    for (int position = 0, division = 0; position <= wholePositions; ++position) {
        const vec2 point = getLinePoint(static_cast<float>(position));
        const bool isDivision = position == static_cast<int>(getDivision(division));
        division += isDivision;
        if (isDivision && lineStyle_ == LineStyle::ringed)
            context.strokeCircle(point, ringScale * lineRadius_, lineWidth_);
        else
            context.fillCircle(point, lineRadius_);
        if (isDivision && lineStyle_ == LineStyle::ticked) {
            // Divisions at 0, 50 and 100 get longer ticks. With a radius of 2 a tick runs from 6
            // to 12 pixels off the line, a long one to 16.
            const float end = position % (wholePositions / 2) == 0 ? longTickEnd : tickEnd;
            for (const vec2 way : {vec2{0.0f, -lineRadius_}, vec2{0.0f, lineRadius_}})
                context.drawLine(point + way * tickStart, point + way * end, 1.0f);
        }
    }
}

// From both ends towards the one in front, as cards in a hand.
void AM_View_UnoSplineSelect::drawPreviews(AM_Context& context) {
    const auto order = axis_.getOrder();
    // The hovered curve comes to the front, or else the selected one. If neither is found, front
    // is the end and the first pass paints the whole order.
    const auto front =
        std::ranges::find(order, axis_.isUsed(hovered_) ? hovered_ : axis_.getSelected());
    const auto paint = [&](int curve) { drawPreview(context, curve); };
    std::for_each(order.begin(), front, paint);
    // The reversed range still includes the front curve, as its last. With the order 4, 1, 7, 2
    // and 7 in front, the painting goes 4, 1, 2, 7.
    std::for_each(order.rbegin(), std::make_reverse_iterator(front), paint);
}

void AM_View_UnoSplineSelect::drawPreview(AM_Context& context, int curve) {
    constexpr float numberSize = 12.0f;
    AM_Rect box = getPreviewBox(curve);
    if (curve == hovered_) {
        const float growth = frontScale_ / 100.0f - 1.0f;
        box = box.inset(-growth * box.width, -growth * box.height);
        // An enlarged box at the edge is shifted back into the strip, not cut off.
        box.x = std::max(std::min(box.x, getBounds().right() - box.width), getBounds().x);
    }

    const bool isChosen = curve == axis_.getSelected();
    if (AM_Graphic* back = getGraphic(curveBackGraphic)) {
        // Without a highlight graphic the chosen curve falls back to the ordinary one.
        AM_Graphic* highlight = isChosen ? getGraphic(selectedCurveGraphic) : nullptr;
        drawGraphicSlot(context, highlight ? highlight : back, box, isChosen ? 0.0f : 1.0f);
    } else {
        fillWithColour(context, getColour(previewBackColour), box);
        useColourOr(context, previewLineColour, stripGrey);
        context.frameRect(box.inset(1.0f), 1.0f);
    }

    useColourOr(context, isChosen ? selectedPreviewColour : previewLineColour,
                isChosen ? stripWhite : stripGrey);
    // Nothing has arrived for this curve yet, or it has no width.
    if (previews_[curve].polyline.empty()) {
        context.setFontSize(numberSize);
        return context.drawText(std::to_string(curve), box, AM_TextAlignment::centre, true);
    }
    const AM_Rect plot = box.inset(previewMargin_.x, previewMargin_.y);
    AM_Path& line = context.getPointBuffer();
    // The points are shares of the box, so the line grows with an enlarged preview; y is turned
    // round because screen heights count downwards.
    for (const vec2 point : previews_[curve].polyline)
        line.push_back({plot.x + point.x * plot.width, plot.bottom() - point.y * plot.height});
    context.drawPolyline(line, 1.0f, false);
}

// For whoever draws the background graphic: where everything lies.
void AM_View_UnoSplineSelect::drawEditAids(AM_Context& context) {
    constexpr uint32_t faintGreen = 0x00FF0044, green = 0x00FF0088, yellow = 0xFFFF0088;
    constexpr vec2 halfMark{0.0f, 8.0f};
    constexpr float captionSize = 8.0f;
    const AM_Rect& bounds = getBounds();
    context.setColourRGBA(faintGreen);
    context.frameRect({bounds.x, bounds.y, bounds.width, legendHeight_}, 1.0f);
    for (const int curve : axis_.getOrder())
        context.frameRect(getPreviewBox(curve), 1.0f);
    context.setColourRGBA(green);
    for (int position = 0; position <= wholePositions; ++position)
        context.fillCircle(getLinePoint(static_cast<float>(position)), 1.0f);

    const vec2 start = getLinePoint(0.0f);
    const vec2 end = getLinePoint(CurveAxis::length);
    context.setColourRGBA(yellow);
    for (const vec2 point : {start, end})
        context.drawLine(point - halfMark, point + halfMark, 1.0f);
    context.setFontSize(captionSize);
    // Coordinates count from the strip's corner. At the default size and settings it reads 500
    // pixels wide from (50/20) to (550/20); both ends share one height, so argument 2 is used
    // twice.
    context.drawText(
        fmt::format("< {0:.0f} pixels wide from ({1:g}/{2:g}) to ({3:g}/{2:g}) >", end.x - start.x,
                    start.x - bounds.x, start.y - bounds.y, end.x - bounds.x),
        {bounds.x, start.y, bounds.width, lineRowHeight_}, AM_TextAlignment::centre);
}
