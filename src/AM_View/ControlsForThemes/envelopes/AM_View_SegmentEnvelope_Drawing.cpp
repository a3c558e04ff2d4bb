// The segment envelope's picture: the curves, and the handles and tools of the hovered segment.
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_SegmentEnvelope.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_ValueShapes.h"

namespace {

constexpr float segmentLineWidth = 2.0f;

// The corners are cut at 30 degrees; where two cuts meet, the side ends in a point.
std::array<vec2, 8> buildHexagonPolygon(const AM_Rect& rect, float cornerPercent) {
    constexpr float slope = std::numbers::inv_sqrt3_v<float>;
    const float corner = cornerPercent / 100.0f * rect.width;
    const float depth = std::min(corner * slope, rect.height / 2);
    const AM_Rect level = rect.inset(corner, 0.0f);
    const AM_Rect upright = rect.inset(corner - depth / slope, depth);
    return {{level.position(),
             {level.right(), level.y},
             {upright.right(), upright.y},
             {upright.right(), upright.bottom()},
             {level.right(), level.bottom()},
             {level.x, level.bottom()},
             {upright.x, upright.bottom()},
             upright.position()}};
}

}  // namespace

void AM_View_SegmentEnvelope::updateOutlines() {
    const Look look{shownRecord(), getBounds(), getColumns(), hexagonClip_};
    if (std::exchange(look_, look) == look)
        return;
    clipOutline_.clear();
    AM_ShapeHexaRect::buildOutline(clipOutline_, hexagonClip_, getBounds());

    for (int position = 0; position < Record::numPositions; ++position) {
        if (!shownRecord().segmentActive(position))
            continue;
        const AM_Rect rect = getSegmentRect(position).inset(0.0f, segmentLineWidth / 2);
        AM_SplineArray& outline = outlines_[position];
        buildSegmentCurve(outline, shownRecord(), position);
        for (UnoSpline::Segment& part : outline) {
            part = part.mapped([&](vec2 point) {
                return vec2{rect.x + rect.width * point.x, rect.bottom() - rect.height * point.y};
            });
        }
        closeHolesInSplineArray(outline);
        splitSplineArrayAtCrossings(outline, clipOutline_);
    }
}

void AM_View_SegmentEnvelope::draw(AM_Context& context) {
    constexpr uint32_t clipOutlineColour = 0xCC00CCAA;
    updateOutlines();
    const AM_ClipScope clip(context, getBounds());
    fillBackground(context);
    frameWithColour(context, getColour(borderColour), getBounds().inset(0.5f));
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());

    for (int position = 0; position < Record::numPositions; ++position) {
        const int distance = std::abs(position - getMagnifyStep());
        const bool isShown = !source_ || distance == 0 || distance == Record::groupSize;
        if (isShown && shownRecord().segmentActive(position))
            drawSegment(context, position);
    }
    if (isEditMode() && !clipOutline_.empty()) {
        context.setColourRGBA(clipOutlineColour);
        context.strokePath(clipOutline_, segmentLineWidth, true);
    }
}

void AM_View_SegmentEnvelope::fillBackground(AM_Context& context) const {
    if (!useColour(context, backgroundColour))
        return;
    if (hexagonClip_ > 0.0f)
        context.fillPolygon(buildHexagonPolygon(getBounds(), hexagonClip_));
    else
        context.fillRect(getBounds());
}

void AM_View_SegmentEnvelope::drawSegment(AM_Context& context, int position) const {
    const AM_Rect rect = getSegmentRect(position);
    if (!rect.overlaps(getBounds()))
        return;
    fillWithColour(context, getColour(leftLineColour), {rect.x, rect.y, 1.0f, rect.height});
    fillWithColour(context, getColour(rightLineColour),
                   {rect.right() - 1.0f, rect.y, 1.0f, rect.height});

    const bool isHovered = position == hoverSegment_;
    const bool looksSelected = position == selectedSegment_ ||
                               (isHovered && usage().hoverHighlight && hoverTool_ == Tool::none);
    if (!looksSelected || !useColour(context, selectedLineColour))
        useColour(context, lineColour);
    context.strokeSplineArray(outlines_[position], segmentLineWidth, false);

    if (!isHovered || (source_ && position != getMagnifyStep()))
        return;
    for (const Tool tool : drawnTools) {
        if (usage().offers(tool))
            drawTool(context, tool, position);
    }
}

void AM_View_SegmentEnvelope::drawTool(AM_Context& context, Tool tool, int position) const {
    const AM_Rect box = getToolRect(tool, position);
    useColour(context, tool == hoverTool_ ? selectedToolColour : toolColour);
    if (tool > Tool::minLevel) {
        context.fillRect(box);
        return;
    }
    // A handle's tip lies on its segment's edge, at its level.
    const bool isMax = tool == Tool::maxLevel;
    const float level = (isMax ? shownRecord().maxLevel : shownRecord().minLevel)[position];
    const float tip = isMax ? box.x : box.right();
    const float shoulder = isMax ? tip + box.height : tip - box.height;
    const float back = isMax ? box.right() : box.x;
    const vec2 corners[] = {{tip, getBounds().bottom() - getBounds().height * level},
                            {shoulder, box.bottom()},
                            {back, box.bottom()},
                            {back, box.y},
                            {shoulder, box.y}};
    context.fillPolygon(corners);
}
