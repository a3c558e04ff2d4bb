// How a palette, its headings and its cells are painted.
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/palette/AM_View_Palette.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"

namespace {

constexpr uint32_t carriedNameColour = 0xFF8800FF;

AM_TextAlignment alignmentOfCell(const PaletteItem& item, AM_TextAlignment fallback) {
    return item.valueAlign == PaletteItem::defaultAlignment
               ? fallback
               : static_cast<AM_TextAlignment>(item.valueAlign - PaletteItem::alignedLeft);
}

void fillFaded(AM_Context& context, const AM_Colour* colour, float opacity, const AM_Rect& rect) {
    if (!colour)
        return;
    context.setColourObject(colour, opacity);
    context.fillRect(rect);
}

}  // namespace

void AM_View_Palette::draw(AM_Context& context) {
    if (isEditMode() && laidOutSize_ != getBounds().size())  // no tick comes then
        setupItems();
    drawPlainFace(context, *this);
    const AM_ClipScope clip(context, getBounds());
    context.setFont(nullptr);
    forEachItem([&](const PaletteItem& item) {
        const AM_Rect rect = rectOf(item);
        if (item.alpha <= 0.0f || item.isBehindInStack() || !rect.meets(context.getClipRect()) ||
            !getBounds().inset(-0.5f).contains(rect))
            return;
        if (item.kind == PaletteItem::Kind::GroupHead)
            drawGroupHead(context, item);
        else
            drawItem(context, item);
    });
}

void AM_View_Palette::drawGroupHead(AM_Context& context, const PaletteItem& heading) const {
    fillFaded(context, getColour(headingColour), heading.alpha, rectOf(heading));
    context.setColourObject(firstColourOf(*this, {headingTextColour, cellTextColour}),
                            heading.alpha);
    context.setFontSize(style_.headingFontSize);
    context.drawText(heading.name, rectOf(heading).inset(style_.labelInset.x, 0.0f),
                     alignmentOfCell(heading, AM_TextAlignment::left), true);
}

AM_Rect AM_View_Palette::getArrowRect(const PaletteItem& cell) const {
    const AM_Rect rect = rectOf(cell);
    return {rect.right() - style_.arrowSize, rect.bottom() - style_.arrowSize, style_.arrowSize,
            style_.arrowSize};
}

void AM_View_Palette::drawItem(AM_Context& context, const PaletteItem& cell) const {
    using enum PaletteItem::Kind;
    const AM_Rect rect = rectOf(cell);
    const bool isHeld = gesture_ == Gesture::action && pressedId_ == cell.id;
    if ((isHeld || (cell.kind == Tool && cell.selected)) && getColour(selectedCellColour))
        fillWithColour(context, getColour(selectedCellColour), rect);
    else
        fillFaded(context, getColour(cellColour), cell.alpha, rect);

    if (cell.icon) {
        const float position = cell.kind == Choice
                                   ? safeDivide(static_cast<float>(cell.value),
                                                static_cast<float>(cell.maximum - cell.minimum))
                                   : cell.hoverRamp;
        const float opacity = cell.selected ? 1.0f : style_.unselectedIconAlpha * 0.01f;
        cell.icon->paint(context, rect, {.value = position, .opacity = opacity * cell.alpha});
    }
    if (!cell.icon || cell.showLabel != PaletteItem::defaultLabel || cell.kind == Integer)
        drawTexts(context, cell, isHeld);
    if (!cell.isStacked())
        return;
    if (AM_Graphic* arrow = getGraphic(arrowGraphic)) {
        arrow->drawScaled(context, getArrowRect(cell));
    } else {
        fillWithColour(context, getColour(backgroundColour), getArrowRect(cell));
        frameWithColour(context, getColour(borderColour), getArrowRect(cell).inset(1.0f));
    }
}

void AM_View_Palette::drawTexts(AM_Context& context, const PaletteItem& cell, bool isHeld) const {
    using enum PaletteItem::Kind;
    if ((cell.selected || isHeld) && getColour(selectedTextColour))
        context.setColourObject(getColour(selectedTextColour));
    else
        context.setColourObject(firstColourOf(*this, {headingTextColour, cellTextColour}),
                                cell.alpha);
    const AM_Rect rect = rectOf(cell).inset(style_.labelInset.x, style_.labelInset.y);
    const AM_TextAlignment alignment = alignmentOfCell(cell, AM_TextAlignment::centre);
    const bool hasValue = cell.kind == Choice || cell.kind == Integer;

    AM_Rect nameRect = rect;
    float valueShift = 0.0f;
    if (cell.showLabel == PaletteItem::labelOnTop) {
        nameRect.height = style_.labelFontSize;
        valueShift = style_.valueOffset;
    } else if (cell.showLabel == PaletteItem::labelAtBottom) {
        nameRect = {rect.x, rect.bottom() - style_.labelFontSize, rect.width, style_.labelFontSize};
        valueShift = -style_.valueOffset;
    }
    context.setFontSize(style_.labelFontSize);
    if (!hasValue || cell.showLabel != PaletteItem::defaultLabel)
        context.drawText(cell.name, nameRect, alignment, true);
    if (!hasValue)
        return;

    char number[16];
    std::string_view value(number, AM_STD::sprintf(number, "%d", cell.value));
    if (cell.kind == Choice) {
        const bool isNamed = cell.value >= 0 && cell.value < std::ssize(cell.choices);
        value = isNamed ? cell.choices[static_cast<std::size_t>(cell.value)] : "";
    }
    context.setFontSize(cell.kind == Choice ? style_.menuFontSize : style_.integerFontSize);
    context.drawText(value, rect.translated({0.0f, valueShift}), alignment, true);
}

void AM_View_Palette::drawOverlay(AM_Context& context, const AM_Rect&) {
    const PaletteItem* cell = gesture_ == Gesture::carry ? findCell(pressedId_) : nullptr;
    if (!cell)
        return;
    const AM_ClipScope clip(context, dragImage_);
    if (cell->icon) {
        cell->icon->drawScaled(context, dragImage_);
        return;
    }
    context.setColourRGBA(carriedNameColour);
    context.setFont(nullptr);
    context.setFontSize(style_.labelFontSize);
    context.drawText(cell->name, dragImage_, AM_TextAlignment::centre, true);
}
