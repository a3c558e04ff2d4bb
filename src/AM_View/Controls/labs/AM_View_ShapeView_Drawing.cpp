// The shape lab's previews and strips.
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/labs/AM_View_ShapeView.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_PixelMath.h"
#include "AM_View/graphics/AM_Shape.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "Platform/AM_Platform.h"

namespace {

constexpr uint32_t faintWhite = 0xFFFFFF40;
constexpr uint32_t strongWhite = 0xFFFFFFC0;

void frameFaintly(AM_Context& context, const AM_Rect& rect) {
    context.setColourRGBA(faintWhite);
    context.frameRect(rect, 1.0f);
}

void writeInCell(AM_Context& context, std::string_view text, const AM_Rect& cell) {
    context.setFontSize(8.0f);
    context.setColourRGBA(strongWhite);
    context.drawText(text, cell, AM_TextAlignment::centre, true);
}

// Counts each pixel that isn't fully transparent; the right and bottom edges are exclusive.
// Whatever was painted there before the shape counts as well, so the result is an estimate.
int countCoveredPixels(const AM_Context& context, const AM_Rect& rect) {
    const AM_PixelRect area = context.toWholePixels(rect);
    int count = 0;
    for (int y = area.y; y < area.bottom(); ++y) {
        for (int x = area.x; x < area.right(); ++x)
            count += AM_PixelMath::alphaOf(context.getPixel(x, y)) != 0;
    }
    return count;
}

// While it lives, the shape shows only its parts of one colour.
class SoloColour {
public:
    // Without a solo slot nothing is kept, and both this loop and the destructor's do nothing.
    SoloColour(AM_ViewMan& viewMan, AM_Shape& shape, std::optional<int> solo) : shape_(shape) {
        for (int slot = 0; solo && slot < shape.getNumColours(); ++slot) {
            // Kept before the slot is overwritten, and for the solo slot too, so that an index in
            // kept_ is always the slot's number.
            kept_.push_back(shape.getColour(slot));
            // With three colours and solo slot 1, slots 0 and 2 become invisible and slot 1 keeps
            // its colour. If slot 1 has none and isn't marked, it gets a translucent white, so
            // that its parts can be seen at all.
            if (slot != *solo)
                shape.setColour(slot, viewMan.resources().findColour("invisible"));
            else if (!kept_.back() && !shape.isColourMarked(slot))
                shape.setColour(slot, viewMan.resources().findColour("trans white"));
        }
    }
    // Puts back one colour for each slot that was kept, null included. The shape and its number of
    // colours must therefore stay as they are while this object lives.
    ~SoloColour() {
        for (std::size_t slot = 0; slot < kept_.size(); ++slot)
            shape_.setColour(static_cast<int>(slot), kept_[slot]);
    }

private:
    AM_Shape& shape_;
    std::vector<AM_Colour*> kept_;
};

}  // namespace

void AM_View_ShapeView::draw(AM_Context& context) {
    const AM_ClipScope inside(context, getBounds());
    drawGraphicSlot(context, getGraphic(0), getBounds());
    fillWithColour(context, getColour(0), getBounds().inset(1.0f));
    context.setFont(nullptr);
    if (!shape_) {
        context.setFontSize(24.0f);
        context.setColourRGBA(faintWhite);
        context.drawText("no shape selected", getBounds(), AM_TextAlignment::centre);
        return;
    }
    const Layout layout = getLayout();
    if (drawsDirectly_) {
        drawPreviews(context, layout);
    } else if (AM_Context* picture = beginPicture(context)) {
        // When there is no picture to draw into, the previews are left out and the strips still
        // appear.
        picture->setTolerance(tolerance_);
        drawPreviews(*picture, layout);
        getPicture().drawInto(context);
    }
    // The strips are drawn after drawPreviews() has returned and SoloColour has restored the
    // shape, so they show the real colours even while one is hovered.
    drawParameterStrip(context, layout.parameters);
    drawColourStrip(context, layout.colours);
}

void AM_View_ShapeView::drawPreviews(AM_Context& context, const Layout& layout) {
    // Lives to the end of the function, so the middle preview is reduced to the hovered colour,
    // too.
    const SoloColour solo(viewMan(), *shape_, hoveredColour_);
    for (const auto& [area, value] : {std::pair{layout.left, 0.0f}, {layout.right, 1.0f}}) {
        frameFaintly(context, area);
        drawGraphicSlot(context, backdrop_, area, value);
        shape_->drawScaled(context, area, value);
    }
    drawMiddlePreview(context, layout.middle);
}

void AM_View_ShapeView::drawMiddlePreview(AM_Context& context, const AM_Rect& area) {
    // Takes the same amount from opposite sides. At a width of 196 and a share of 0.5 that is
    // round(39.2) = 39 on each side, which leaves 118, the width that scalePreview() gives the
    // shape for this share.
    const AM_Rect rect = area.inset(std::round(0.4f * area.width * (1.0f - sizeShares_.x)),
                                    std::round(0.4f * area.height * (1.0f - sizeShares_.y)));
    if (isMeasuring_)
        drawMeasured(context, rect, area);
    else
        shape_->drawScaled(context, rect, value_);
    frameFaintly(context, rect);
    drawGraphicSlot(context, backdrop_, rect, value_);
}

void AM_View_ShapeView::drawMeasured(AM_Context& context, const AM_Rect& rect,
                                     const AM_Rect& area) {
    // The point counters run on, so their former values are subtracted later; the count of painted
    // pixels is reset instead.
    const int64_t drawn = context.getPointsDrawn(), dropped = context.getPointsDropped();
    context.resetPaintedPixelCount();
    // Read directly before the drawing, and again directly after it, to keep the pixel count and
    // the text out of the time. The division cuts off fractions: 1999 nanoseconds are shown as 1
    // microsecond.
    const int64_t start = AM_Platform::nowNanoseconds();
    shape_->drawScaled(context, rect, value_);
    const int64_t microseconds = (AM_Platform::nowNanoseconds() - start) / 1000;
    const int64_t painted = context.getPaintedPixelCount();
    // Has to come before the lines are written, since they start in the same area and their pixels
    // would count as covered.
    const int covered = countCoveredPixels(context, rect);
    // All texts are made before the first is drawn, so drawing them can't add to the counters they
    // report. 300 painted on 200 covered pixels gives 150 percent; a result above 100 means that
    // pixels were painted repeatedly. With nothing covered it is 0.
    const std::string lines[] = {
        AM_STD::toText("Rendered micros: %d", microseconds),
        AM_STD::toText("Points: %d", context.getPointsDrawn() - drawn),
        AM_STD::toText("Optimized: %d", context.getPointsDropped() - dropped),
        AM_STD::toText("Tolerance [px]: %.4f", context.getTolerance()),
        AM_STD::toText("Cover: ca. %d on %d px (percent %d)", painted, covered,
                       covered > 0 ? painted * 100 / covered : 0)};
    context.setFontSize(16.0f);
    context.setColourRGBA(faintWhite);
    AM_Rect line{area.x, area.y, getBounds().right() - area.x, 20.0f};
    for (const std::string& text : lines) {
        context.drawText(text, line, AM_TextAlignment::left);
        line.y += line.height;
    }
}

void AM_View_ShapeView::drawParameterStrip(AM_Context& context, const AM_Rect& strip) {
    const AM_Properties rows = shape_->getParameters();
    for (int index = 0; index < rows.size(); ++index) {
        AM_Rect cell = getCell(strip, index, rows.size());
        frameFaintly(context, cell);
        // Halved only after the frame is drawn, which surrounds the whole cell. In a cell 60 high
        // the name takes the upper 30 and the value is moved down by 30.
        cell.height /= 2.0f;
        writeInCell(context, shape_->getParameterName(index), cell);
        writeInCell(context, describeValue(rows[index], "Yes", "No"),
                    cell.translated({0, cell.height}));
    }
}

void AM_View_ShapeView::drawColourStrip(AM_Context& context, const AM_Rect& strip) {
    for (int slot = 0; slot < shape_->getNumColours(); ++slot) {
        const AM_Rect cell = getCell(strip, slot, shape_->getNumColours());
        fillWithColour(context, shape_->getColour(slot), cell.inset(2.0f));
        frameFaintly(context, cell);
        writeInCell(context, shape_->colourName(slot), cell);
    }
}
