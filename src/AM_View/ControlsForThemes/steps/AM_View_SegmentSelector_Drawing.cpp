// Where the segment selector's cells lie, and how they are drawn.
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/ControlsForThemes/steps/AM_View_SegmentSelector.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"

// In "2x2" two rows share each half, and their cells alternate.
AM_Rect AM_View_SegmentSelector::placeCell(Cell cell, const AM_Rect& area) const {
    // Example for row 3, column 2: in 2x2 a cell is a sixteenth of the width and half the height,
    // and this one lies at x index 2 * 2 + 1 = 5 in the lower half. As plain rows it lies at x
    // index 2 in the fourth strip.
    const int abreast = layout_ == Layout::twoByTwo ? 2 : 1;
    const float width = area.width / static_cast<float>(numColumns * abreast);
    const float height = area.height / static_cast<float>(numRows / abreast);
    return {area.x + static_cast<float>(cell.column * abreast + cell.row % abreast) * width,
            area.y + static_cast<float>(cell.row / abreast) * height, width, height};
}

// The pinch moves the handles towards the middle line, and those of a pair towards each other.
AM_Rect AM_View_SegmentSelector::getHandleRect(Cell cell) const {
    constexpr float percent = 0.01f;
    // The inset shrinks the area before it is divided, so a vertical pinch also makes each handle
    // lower, since its height is a percentage of the smaller cell.
    const AM_Rect whole =
        placeCell(cell, getBounds().inset(0.0f, pinch_.y * percent * getBounds().height / 2));
    const bool isRightOfPair = layout_ == Layout::twoByTwo && cell.row % 2 == 1;
    const float lean = isRightOfPair ? -pinch_.x : pinch_.x;
    // With a size of 80, a pinch of 10 and no offset, a handle runs from 15 to 85 percent of its
    // cell, and the right one of a pair from 5 to 75.
    const vec2 corner = vec2{100 - handleSize_.x + lean, 100 - handleSize_.y} / 2 + handleOffset_;
    return {whole.x + corner.x * percent * whole.width, whole.y + corner.y * percent * whole.height,
            (handleSize_.x - pinch_.x) * percent * whole.width,
            handleSize_.y * percent * whole.height};
}

void AM_View_SegmentSelector::draw(AM_Context& context) {
    constexpr float borderWidth = 0.8f;
    // Everything below is painted in order, later parts over earlier ones, so the cells have to
    // come last.
    const AM_ClipScope clip(context, getBounds());
    fillWithColour(context, getColour(backgroundColour), getBounds());
    frameWithColour(context, getColour(borderColour), getBounds().inset(0.5f), borderWidth);
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    drawRowFocus(context);
    for (int row = 0; row < numRows; ++row) {
        for (int column = 0; column < numColumns; ++column)
            drawCell(context, {row, column});
    }
}

void AM_View_SegmentSelector::drawRowFocus(AM_Context& context) const {
    constexpr AM_RGBA focusColour{1.0f, 1.0f, 1.0f, 0.25f};
    // selectedRow_ may be -1 here, which would give a rectangle outside the control.
    if (!hasKeys_ || selectedRow_ < 0)
        return;
    context.setColour(focusColour);
    // The union of the first and last cell spans the row. In 2x2 it also takes in the partner's
    // cells between them: row 0 covers the first 15 of 16 places.
    context.frameRect(
        getCellRect({selectedRow_, 0}).united(getCellRect({selectedRow_, numColumns - 1})), 1.0f);
}

void AM_View_SegmentSelector::drawCell(AM_Context& context, Cell cell) const {
    constexpr AM_RGBA white{1.0f, 1.0f, 1.0f, 1.0f};
    const AM_Rect handle = getHandleRect(cell);
    // Without a fade the stored brightness isn't used, and a switch shows its new state at once.
    const float brightness =
        softFade_ > 0.0f ? rows_[cell.row].brightness[cell.column] : getTargetBrightness(cell);
    // A row with its own graphic ends here, so it gets neither a colour nor the hover frame.
    if (AM_Graphic* graphic = getGraphic(firstRowGraphic + cell.row)) {
        graphic->paint(context, handle, {.opacity = brightness});
        return;
    }

    const AM_Colour* colour = getColour(firstRowColour + cell.row);
    // A gradient is read backwards: full brightness takes its colour at 0, and darkness the one at
    // 1. A plain colour is faded instead.
    if (colour && colour->isGradient())
        context.setColourAt(colour, 1.0f - brightness, 1.0f);
    else
        context.setColour((colour ? colour->getRGBA() : white).faded(brightness));
    drawHandle(context, handle, false);

    if (hoveredCell_ == cell) {
        if (!useColour(context, selectFrameColour))
            useColour(context, firstRowColour + cell.row);
        // The negative inset makes the frame half a unit larger on each side than the handle it
        // surrounds.
        drawHandle(context, handle.inset(-0.5f), true);
    }
}

void AM_View_SegmentSelector::drawHandle(AM_Context& context, const AM_Rect& rect,
                                         bool asFrame) const {
    // The shorter side decides, so that the circle fits: a handle of 20 by 12 gets a radius of 6.
    const float radius = std::min(rect.width, rect.height) / 2;
    if (handleShape_ == HandleShape::circle && asFrame)
        context.strokeCircle(rect.centre(), radius, 1.0f);
    else if (handleShape_ == HandleShape::circle)
        context.fillCircle(rect.centre(), radius);
    else if (asFrame)
        context.frameRect(rect, 1.0f);
    else
        context.fillRect(rect);
}
