// Where the parts of the preferences page lie, and how they are painted.
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/tables/AM_View_PreferencesMenu.h"
#include "AM_View/core/AM_TextLine.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewResources.h"

// Stacks the groups from the top down, then derives the page's width from its parts and keeps its
// height. Folding has to call it again, because each `y` depends on everything above it.
void AM_View_PreferencesMenu::layout() {
    constexpr float narrowestPage = 100.0f;
    const float rowPitch = rowHeightFactor_ * getFontSize() + gapYRow_;
    float y = std::trunc(gapYRow_);
    for (Group& group : groups_) {
        group.y = y;
        y = std::trunc(y + headerHeight_ + gapYRow_);
        if (!group.isExpanded)
            continue;
        for (Row& row : group.rows) {
            row.y = y;
            // The fraction is dropped at each row, so rows lie on whole pixels at even distances.
            // With a pitch of 22.5, rows from 30 on start at 30, 52 and 74.
            y = std::trunc(y + rowPitch);
        }
        y = std::trunc(y + 0.5f * gapYRow_);
    }
    contentHeight_ = y;

    // This must match getPaneBounds() and getScrollBar(), which put the bar's right edge at the
    // control's edge. A header width of 300, a padding of 4, an offset of 6 and a bar of 12 make
    // 326.
    const float width =
        headerWidth_ + scrollbarOffsetX_ + scrollbarWidth_ + 2.0f * static_cast<float>(padding_);
    takeSize({std::max(narrowestPage, width), getBounds().height});
    // It comes last because it needs the new content height. After folding, the old position can
    // lie beyond the end of the content.
    scrollTo(scrollPosition_);
}

// Limits the position to what the pane cannot show at once and rounds it. With content of 500 and
// a pane of 300, 250 becomes 200 and -10 becomes 0. Content that fits stays at 0, and so does a
// position that is not a number, as its comparison fails.
void AM_View_PreferencesMenu::scrollTo(float position) {
    const float hiddenHeight = std::max(0.0f, contentHeight_ - getPaneBounds().height);
    const float shown = std::round(position > 0.0f ? std::min(position, hiddenHeight) : 0.0f);
    if (std::exchange(scrollPosition_, shown) != shown)
        invalidate();
}

// The area between the paddings, one pixel in from the top and bottom. Its height is the visible
// part that scrolling counts with.
AM_Rect AM_View_PreferencesMenu::getPaneBounds() const {
    const AM_Rect& bounds = getBounds();
    return {bounds.x + static_cast<float>(padding_), bounds.y + 1.0f, headerWidth_,
            bounds.height - 2.0f};
}

// Narrower than the pane at the top and bottom. mouseDown() tests the same area, so what is cut
// off here cannot be clicked either.
AM_Rect AM_View_PreferencesMenu::getContentClip() const {
    constexpr float topMargin = 6.0f;
    constexpr float bottomMargin = 2.0f;
    const AM_Rect pane = getPaneBounds();
    return {pane.x, pane.y + topMargin, pane.width, pane.height - topMargin - bottomMargin};
}

// Across it counts from the pane, but down from the control's top. With the control at 10 and a
// scroll position of 40, content at 100 lands at 70.
AM_Rect AM_View_PreferencesMenu::place(const AM_Rect& rect) const {
    return rect.translated({getPaneBounds().x, getBounds().y - scrollPosition_});
}

AM_Rect AM_View_PreferencesMenu::getHeaderBounds(const Group& group) const {
    return place({0.0f, group.y, headerWidth_, headerHeight_});
}

AM_Rect AM_View_PreferencesMenu::getExpandButtonBounds(const Group& group) const {
    const AM_Rect corner =
        place({headerWidth_ - headerHeight_, group.y, headerHeight_, headerHeight_});
    // The square at the header's right end shrinks around its centre. For a height of 20 and a
    // factor of 0.6, 4 goes from each side and 12 is left.
    return corner.inset(0.5f * headerHeight_ * (1.0f - expandButtonSizeFactor_));
}

AM_Rect AM_View_PreferencesMenu::getValueBounds(const Row& row) const {
    return place({propertyNameOffsetX_ + propertyNameWidth_ + gapXColumn_, row.y, valueWidth_,
                  rowHeightFactor_ * getFontSize()});
}

// It gets the same pane height and content height that scrollTo() uses, so that the handle and the
// scrolling agree on where the end is.
TableScrollBar AM_View_PreferencesMenu::getScrollBar() const {
    const AM_Rect pane = getPaneBounds();
    const float x = pane.right() + static_cast<float>(padding_) + scrollbarOffsetX_;
    return {{x, getBounds().y, scrollbarWidth_, getBounds().height},
            pane.height,
            contentHeight_,
            scrollPosition_};
}

void AM_View_PreferencesMenu::draw(AM_Context& context) {
    const AM_ClipScope clip(context, getBounds());
    const TableCellColours colours{TableCell::colourOr(*this, borderColour, "black"),
                                   TableCell::colourOr(*this, textColour, "red"),
                                   getColour(backgroundColour)};
    // The negative inset widens the pane by the padding on both sides, so the frame stands clear
    // of the headers.
    const AM_Rect pane = getPaneBounds().inset(-static_cast<float>(padding_), 0.0f);
    fillWithColour(context, getColour(paneBackgroundColour), pane);
    TableCell::outline(context, pane, getColour(paneBorderColour));
    getScrollBar().draw(
        context, {colours.border, getColour(scrollTrackColour), getColour(scrollHandleColour),
                  getGraphic(scrollUpGraphic), getGraphic(scrollDownGraphic)});

    // Set only after the frame and the scroll bar are drawn, since both reach outside this area.
    const AM_ClipScope contentClip(context, getContentClip());
    for (const Group& group : groups_) {
        drawHeader(context, group);
        if (!group.isExpanded)
            continue;
        for (const Row& row : group.rows)
            drawRow(context, row, colours);
    }
}

void AM_View_PreferencesMenu::drawHeader(AM_Context& context, const Group& group) const {
    const AM_Rect header = getHeaderBounds(group);
    const AM_Colour* ink = TableCell::colourOr(*this, headerTextColour, "black");
    fillWithColour(context, TableCell::colourOr(*this, headerColour, "white"), header);
    TableCell::outline(context, header, TableCell::colourOr(*this, borderColour, "black"));

    const AM_Rect title = TableCell::indent(header, headerTextAlignment_, headerFontSize_);
    context.setFont(getFont());
    context.setFontSize(headerFontSize_);
    context.setColourObject(ink);
    const AM_Rect line = placeTextLine(title, getFontVAlignment(), headerFontSize_);
    context.drawText(group.name, line.translated({0.0f, static_cast<float>(headerTextVOffset_)}),
                     headerTextAlignment_, getFontVAlignment() != AM_TextVAlignment::top);
    if (underscoreLength_ > 0.0f) {
        // The line starts at the indented title but hangs from the header's bottom, so the title's
        // vertical offset does not move it.
        const vec2 start{title.x, header.bottom() + underscoreOffsetY_};
        context.drawLine(start, start + vec2{underscoreLength_, 0.0f}, underscoreWidth_);
    }
    if (showExpandButtons_)
        TableCell::drawIcon(context, getExpandButtonBounds(group), ink, getGraphic(expandGraphic),
                            group.isExpanded ? 1.0f : 0.0f);
}

void AM_View_PreferencesMenu::drawRow(AM_Context& context, const Row& row,
                                      const TableCellColours& colours) const {
    const AM_Rect value = getValueBounds(row);
    const AM_Rect name = place({propertyNameOffsetX_, row.y, propertyNameWidth_, value.height});
    // Text may stick out of its box by about the font size and the font's offset. The boxes are
    // grown by that much before the test, or a row at the edge would vanish while part of its text
    // should still show.
    const float overhang = getFontSize() + std::abs(getFontVOffset());
    if (!name.united(value).inset(-overhang).meets(context.getClipRect()))
        return;
    if (isEditMode())
        TableCell::outline(context, name, viewMan().resources().findColour("red"));
    TableCell::drawText(context, *this, row.name, name,
                        TableCell::colourOr(*this, nameColour, "white"), nameTextAlignment_);
    TableCell::drawFace(context, value, colours);
    TableCell::drawText(context, *this, getValueText(row), value, colours.text,
                        valueTextAlignment_);
}
