/*
 * Builds a scrolling column of folding sections and chips from what the subclass puts into it, and
 * keeps it laid out. Changes of colours, graphics and properties only set flags; layoutPass then
 * rebuilds or refreshes the content and arranges it. The costly part of arrange runs only if the
 * bounds differ from those arranged last; otherwise it just moves the column to the scroll
 * position. relayout forgets those bounds, which forces the full layout that new content or a
 * folded section needs.
 */
#include "AM_View/Controls/browser/TagSectionsView.h"

#include "AM_Files/AM_String.h"
#include "AM_View/Controls/browser/BrowserSupport.h"
#include "AM_View/Controls/captions/AM_View_Header.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/containers/AM_Layout_Spacer.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"

namespace {

constexpr std::string_view sectionAlignmentNames[] = {"left", "center", "right"};
// The property stores an index into these names, and addSection casts it to the header's
// TrianglePosition, so the order here must match that enumeration.
constexpr std::string_view sectionTriangleNames[] = {"none", "left", "right"};
constexpr float largestSectionSize = 99.0f;
constexpr std::size_t fontNameCapacity = 63;

float sectionSize(float size) {
    return limitedSize(size, 0.0f, largestSectionSize);
}

}  // namespace

TagSectionsView::TagSectionsView(AM_ViewMan& viewMan, const AM_Rect& bounds,
                                 const AM_ControlType& type, const AM_ControlSlots& tables,
                                 Slots slots)
    : AM_FontControl(viewMan, bounds, type), slots_(slots) {
    setupPortsAndResources(tables);
    viewMan.clock().addLayoutClient(*this);
}

TagSectionsView::~TagSectionsView() {
    // Undoes the registration made in the constructor; the clock would otherwise go on calling a
    // view that is gone.
    viewMan().clock().removeLayoutClient(*this);
}

AM_Properties TagSectionsView::getPropertyDescriptions() {
    const AM_Properties common{
        {"layout line height", style_.lineHeight, 0, 99, 16, 1},
        {"tag item spacing", style_.chipSpacing, 0, 99, 4, 1},
        {"tag item height", style_.chipHeight, 0, 99, 14, 1},
        {"tag text marginH", style_.chipMargin.x, 0, 99, 2, 1},
        {"tag text marginV", style_.chipMargin.y, 0, 99, 2, 1},
        {"tag font size", style_.chipFontSize, 0, 99, 9, 1},
        {"tag font v offset", style_.chipTextOffset, -50, 50, -2, 1},
        {"tag separator line size", style_.separatorSize, 0, 99, 1, 1},
        {"tag separator line align", style_.chipAlignment, sectionAlignmentNames,
         AM_Layout::Align::min},
        {"header alignment", style_.headerAlignment, sectionAlignmentNames, AM_TextAlignment::left},
        {"header triangle position", style_.trianglePosition, sectionTriangleNames, 0},
        {"header font size", style_.headerFontSize, 0, 99, 10, 1},
        {"header font v offset", style_.headerTextOffset, -50, 50, -2, 1},
        {"header line size", style_.headerLineSize, 0, 99, 1, 1},
        {"header font", style_.headerFont, fontNameCapacity},
        {"header upper case", style_.hasUpperCaseHeaders, true},
        {"tag corner radius", style_.chipRadius, 0, 99, 0, 1},
        {"scrollbar width", style_.scrollBarWidth, 0, 99, 16, 1},
    };
    return addResizeProperties(common + ownProperties());
}

ModulePresetList* TagSectionsView::getList() const {
    return ModulePresetList::find(viewMan());
}

const AM_Tags::Description* TagSectionsView::getTags() const {
    const ModulePresetList* list = getList();
    const AM_Tags::Description* tags = list ? list->library().getTagDescription() : nullptr;
    // A description without groups counts as none, so callers have a single null to test, and
    // layoutPass builds nothing from it.
    return tags && !tags->groups.empty() ? tags : nullptr;
}

float TagSectionsView::getLineHeight() const {
    return sectionSize(style_.lineHeight);
}

const AM_Font* TagSectionsView::getHeaderFont() const {
    // An empty name means that headers share the view's own font.
    return style_.headerFont.empty() ? getFont() : findFont(style_.headerFont);
}

void TagSectionsView::receiveMessage(AM_Object* sender, AM_Message message) {
    // Or-ing keeps a build that is already due; a plain assignment would let the next unrelated
    // message cancel it.
    needsBuild_ |= message.is<AM_Message_ViewInitialized>();
    AM_FontControl::receiveMessage(sender, message);
}

void TagSectionsView::setColour(AM_Colour* colour, int slot) {
    AM_FontControl::setColour(colour, slot);
    // Headers, separators and chips were given their colours when they were built, so a new colour
    // reaches them only through a rebuild.
    needsBuild_ = true;
}

void TagSectionsView::setGraphic(AM_Graphic* graphic, int slot) {
    AM_FontControl::setGraphic(graphic, slot);
    needsBuild_ = true;
}

void TagSectionsView::layoutPass() {
    // The flags stay set on these early returns, so the work is made up for in a later pass. The
    // context is required because addChip measures its label with it unchecked.
    if (!(needsBuild_ || needsRefresh_) || !isVisible() || !viewMan().getContext())
        return;
    const AM_Tags::Description* tags = getTags();
    if (!tags)
        return;
    // The exchange has to stand first: if the missing column were tested before it, the flag would
    // survive the first build and the next pass would build everything again.
    if (std::exchange(needsBuild_, false) || !column_) {
        if (column_)
            column_->deleteLater();
        scrollBar_.style.thickness = sectionSize(style_.scrollBarWidth);
        // Comes before the column is added, as addRow takes the width of each row from the scroll
        // bar's view rectangle.
        scrollBar_.layOut(getBounds());
        column_ = &addColumn(*this);
        buildContent(*column_, *tags);
    }
    // Cleared before the call, so that a refresh requested while this one runs is kept for the
    // next pass.
    needsRefresh_ = false;
    refresh(*tags);
    relayout();
}

void TagSectionsView::relayout() {
    // An empty value differs from any bounds, so arrange cannot take its short way.
    arrangedBounds_.reset();
    if (AM_Context* context = viewMan().getContext())
        arrange(*context);
    invalidate();
}

void TagSectionsView::arrange(AM_Context& context) {
    if (!column_)
        return;
    // Stores the present bounds and compares the former ones with them in one step.
    if (std::exchange(arrangedBounds_, getBounds()) != getBounds()) {
        const AM_Rect view = scrollBar_.layOut(getBounds());
        // The order matters: the width comes first, then fitContent for what depends on it, then
        // the layout, whose resulting height is the length that the scroll bar needs.
        column_->setSize({view.width, column_->getBounds().height});
        fitContent(context, view.width);
        column_->invalidateLayout();
        column_->layoutTree(context, view);
        scrollBar_.setContentLength(column_->getBounds().height);
    }
    // Whole pixels only: at a scroll position of 10.4, the column starts 10 above the top of the
    // view. It is read after the content length is set, so it belongs to the new layout.
    const vec2 top = getBounds().position() - vec2{0.0f, std::round(scrollBar_.getPosition())};
    if (top != column_->getBounds().position())
        column_->offsetBy(top - column_->getBounds().position());
}

void TagSectionsView::scrollIf(bool hasMoved) {
    if (AM_Context* context = viewMan().getContext(); context && hasMoved) {
        // The bounds are usually the same here, so this only shifts the column.
        arrange(*context);
        invalidate();
    }
}

bool TagSectionsView::mouseDown(vec2 point, unsigned) {
    scrollIf(scrollBar_.mouseDown(point));
    // A press may scroll without starting a drag, and then answers false.
    return scrollBar_.isDragging();
}

void TagSectionsView::mouseWheel(int step, unsigned) {
    // A step is one line; the line height may be set to 0, and then a step still counts as 1.
    scrollIf(scrollBar_.mouseWheel(static_cast<float>(step) * std::max(getLineHeight(), 1.0f),
                                   viewMan().clock().getTime()));
}

void TagSectionsView::drawRecursive(AM_Context& context, const AM_Rect& clip,
                                    AM_DrawPasses passes) {
    if (!isVisible() || !getBounds().meets(clip))
        return;
    // The bounds may have changed since the last layout pass; if they have not, this costs little.
    arrange(context);
    // The column can be higher than the view and starts above it once scrolled, so its children
    // must be clipped to the view.
    const AM_ClipScope inside(context, getBounds());
    AM_FontControl::drawRecursive(context, clip.intersected(getBounds()), passes);
}

void TagSectionsView::draw(AM_Context& context) {
    drawGraphicSlot(context, getGraphic(0), getBounds());
    // The layout answers the area that the scroll bar leaves free, and only that is filled.
    fillWithColour(context, getColour(backgroundColour), scrollBar_.layOut(getBounds()));
    const int slot = slots_.firstScrollBarColour;
    scrollBar_.draw(context, getColour(slot), getColour(slot + 1), getColour(slot + 2));
}

void TagSectionsView::clearSlots(AM_ViewControl& control) {
    // addRow calls this before the caller sets its own colours and graphics, so whatever the
    // caller does not set stays empty.
    for (int slot = 0; slot < control.getNumColours(); ++slot)
        control.setColour(nullptr, slot);
    for (int slot = 0; slot < control.getNumGraphics(); ++slot)
        control.setGraphic(nullptr, slot);
}

AM_Layout::Stack& TagSectionsView::addColumn(AM_ViewControl& parent) {
    auto& column = addRow<AM_Layout::Stack>(parent);
    column.crossAlign = AM_Layout::Align::min;
    // arrange reads the height that results from this as the length to scroll.
    column.setFitsContent(true);
    return column;
}

AM_ViewControl& TagSectionsView::addSeparator(AM_ViewControl& parent) {
    auto& separator = addRow<AM_Layout::Spacer>(parent);
    separator.setColour(getColour(slots_.separatorColour), AM_Layout::Spacer::lineColour);
    separator.setLine(sectionSize(style_.separatorSize), AM_Layout::Spacer::LineAlign::centre);
    return separator;
}

AM_View_Header& TagSectionsView::addSection(AM_ViewControl& parent, std::string_view title) {
    std::string text(title);
    if (style_.hasUpperCaseHeaders)
        text = AM_STD::inUpperCase(text);
    auto& header = addRow<AM_View_Header>(parent);
    // Made from the title as given, not from the text shown, so the name does not change with the
    // upper case setting.
    header.setName(std::string(title) + "-Header");
    header.setText(text);
    header.setTitleHeight(getLineHeight());
    header.setTrianglePosition(
        static_cast<AM_View_Header::TrianglePosition>(style_.trianglePosition));
    header.setFont(getHeaderFont());
    header.setFontSize(sectionSize(style_.headerFontSize));
    header.setFontVOffset(style_.headerTextOffset);
    header.setFontAlignment(style_.headerAlignment);
    header.setColour(getColour(headerBackgroundColour), AM_View_Header::backgroundColour);
    header.setColour(getColour(headerTextColour), AM_View_Header::textColour);
    header.setColour(getColour(headerLineColour), AM_View_Header::lineColour);
    header.setGraphic(getGraphic(slots_.firstTriangleGraphic), AM_View_Header::openGraphic);
    header.setGraphic(getGraphic(slots_.firstTriangleGraphic + 1), AM_View_Header::foldedGraphic);
    // Folding or unfolding then comes back through enflateChanged, which lays the column out
    // again.
    header.enflateListener = this;
    return header;
}

AM_Layout::LineFlow& TagSectionsView::addFlow(AM_ViewControl& parent, std::string_view name) {
    auto& flow = addRow<AM_Layout::LineFlow>(parent);
    flow.setName(std::string(name) + "-LineFlow");
    flow.itemSpacing = sectionSize(style_.chipSpacing);
    flow.lineAlign = style_.chipAlignment;
    // Chips that are higher than a line would overlap.
    const float chipHeight = sectionSize(style_.chipHeight);
    const bool chipsFit = chipHeight <= getLineHeight();
    // Chips of 14 in lines of 16 keep the line height and are centred. Chips of 20 with a spacing
    // of 4 get lines of 24 and sit at their far end, so the spacing separates the rows.
    flow.lineHeight = chipsFit ? getLineHeight() : chipHeight + flow.itemSpacing;
    flow.itemAlign = chipsFit ? AM_Layout::Align::centre : AM_Layout::Align::max;
    return flow;
}

TagChip& TagSectionsView::addChip(AM_Layout::LineFlow& flow, std::string label,
                                  std::vector<AM_StateButton::State> looks) {
    const float height = sectionSize(style_.chipHeight);
    // It starts as a square; a chip without a label keeps this size, while one with a label is
    // widened below.
    auto& chip = flow.addPart<TagChip>({0, 0, height, height});
    chip.label = std::move(label);
    chip.states = std::move(looks);
    chip.cornerRadius = sectionSize(style_.chipRadius);
    chip.setFont(getFont());
    chip.setFontSize(sectionSize(style_.chipFontSize));
    chip.setFontVOffset(style_.chipTextOffset);
    chip.setFontAlignment(AM_TextAlignment::centre);
    chip.setFontVAlignment(AM_TextVAlignment::centre);
    if (chip.label.empty())
        return chip;
    chip.textInset = {sectionSize(style_.chipMargin.x), sectionSize(style_.chipMargin.y)};
    // The list of looks must not be empty. Only the first decides whether room is made for an
    // icon, so the looks of one chip should agree on having one.
    if (chip.states.front().graphic)
        chip.layoutMode = AM_StateButton::LayoutMode::iconLeft;
    // Measured last, as the label, font, inset and icon mode must be set by then, and rounded up
    // so that no fraction of a pixel is cut off the text.
    chip.setSize({std::ceil(chip.measureWidth(*viewMan().getContext())), height});
    return chip;
}

AM_StateButton::State TagSectionsView::makeLook(int background, int frame, int text) const {
    return {getColour(background), getColour(frame), getColour(text)};
}

void TagSectionsView::clearFlow(AM_Layout::LineFlow& flow) {
    for (AM_ViewControl* chip : flow.collectChildren())
        chip->deleteLater();
}
