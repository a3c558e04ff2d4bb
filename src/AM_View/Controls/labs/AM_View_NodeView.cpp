// The rows of the layer list, its gestures and its picture.
#include "AM_View/Controls/labs/AM_View_NodeView.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/graphics/AM_ViewNode.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "Platform/AM_Input.h"

namespace {

constexpr std::string_view nodeViewColours[] = {"BackGround", "Border", "Text", "Cell back",
                                                "Cell selected"};
// Rows have levels 0 to 9. A folder at level 9 is still listed, but its contents aren't; they can
// be reached by making it the root.
constexpr int deepestRow = 9;
constexpr float triangleWidth = 10.0f;
constexpr uint32_t opaqueBlack = 0x000000FF;

bool canFold(const AM_ViewNode& node) {
    // An empty folder has no triangle, and a press where it would be counts as a press on the row.
    return node.isFolder() && node.getFirstChild();
}

// In the square at the left of the box, at its own size if that fits.
void drawRowIcon(AM_Context& context, AM_Graphic* icon, const AM_Rect& box) {
    if (!icon)
        return;
    // An icon 16 high in a box 20 high is drawn at 16 with a margin of 2; one 40 high is reduced
    // to 20.
    const float side = std::min(icon->getHeight(), box.height);
    icon->drawScaled(
        context, AM_Rect{box.x, box.y, box.height, box.height}.inset((box.height - side) / 2.0f));
}

void drawFoldTriangle(AM_Context& context, vec2 corner, bool isCollapsed) {
    const vec2 open[] = {corner + vec2{0, 1}, corner + vec2{5, 9}, corner + vec2{10, 1}};
    const vec2 closed[] = {corner + vec2{1, 0}, corner + vec2{1, 10}, corner + vec2{9, 5}};
    context.fillPolygon(isCollapsed ? closed : open);
}

}  // namespace

const AM_ControlType AM_View_NodeView::type =
    AM_ControlType::of<AM_View_NodeView>("NodeView", {200, 265});

AM_View_NodeView::AM_View_NodeView(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.colours = nodeViewColours});
}

// The tree isn't owned, and null empties the list. Tracking must end here because dragged_ may
// point into the former tree; this also repaints.
void AM_View_NodeView::setRoot(AM_ViewNode* root) {
    root_ = root;
    scrollRow_ = 0;
    cancelTracking();
}

void AM_View_NodeView::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_GraphicChanged>())
        invalidate();
    AM_ViewControl::receiveMessage(sender, message);
}

// ---- Rows ----

void AM_View_NodeView::appendRows(const AM_ViewNode& folder, int level, std::vector<Row>& rows) {
    for (AM_ViewNode& node : folder.subNodes()) {
        // A node that isn't listed takes its whole branch with it, as the recursion below is
        // skipped too.
        if (!node.isListed())
            continue;
        rows.push_back({&node, level});
        if (node.isFolder() && !node.isCollapsed() && level < deepestRow)
            appendRows(node, level + 1, rows);
    }
}

std::vector<AM_View_NodeView::Row> AM_View_NodeView::getShownRows() {
    std::vector<Row> rows;
    if (root_)
        appendRows(*root_, 0, rows);
    const int count = static_cast<int>(rows.size());
    // Only rows that fit in full are shown, and the lower limit of 0 covers a control no taller
    // than its header.
    const int shown =
        std::clamp(AM_PixelRect::truncate(toRowPosition(getBounds().bottom())), 0, count);
    // This is where scrolling gets its limits, since mouseWheel changes scrollRow_ freely. With 30
    // rows of which 12 fit, it stays between 0 and 18; if all fit, it is 0.
    scrollRow_ = std::clamp(scrollRow_, 0, count - shown);
    return {rows.begin() + scrollRow_, rows.begin() + scrollRow_ + shown};
}

float AM_View_NodeView::toRowPosition(float y) const {
    // Counts in rows from the lower edge of the header, without the scrolling: 2.25 is a quarter
    // of the way down the third row shown, and a negative result lies in the header.
    return (y - getBounds().y - headerHeight) / rowHeight;
}

std::optional<AM_View_NodeView::Row> AM_View_NodeView::findRow(vec2 point) {
    const std::vector<Row> rows = getShownRows();
    const float position = toRowPosition(point.y);
    // The header gives 0 or less and the empty space below the last row gives at least the number
    // of rows; neither is a row.
    if (!getBounds().contains(point) || position <= 0.0f ||
        position >= static_cast<float>(rows.size()))
        return std::nullopt;
    return rows[static_cast<std::size_t>(position)];
}

// ---- The mouse ----

bool AM_View_NodeView::mouseDown(vec2 point, unsigned modifiers) {
    // Clears what an earlier press may have left, so the result below speaks for this press alone.
    cancelTracking();
    const vec2 inside = point - getBounds().position();
    dragY_ = point.y;
    if (!root_)
        return false;
    if (const std::optional<Row> row = findRow(point))
        pressRow(*row, inside.x, modifiers);
    else if (inside.x > headerHeight || inside.y > headerHeight)
        root_->deselectTree();
    else if (root_->getParent())
        setRoot(root_->getParentNode());
    // Folding, entering a node and going up are finished with the press and set no gesture, so
    // they yield false.
    return gesture_ != Gesture::none;
}

void AM_View_NodeView::pressRow(const Row& row, float x, unsigned modifiers) {
    AM_ViewNode& node = *row.node;
    // The order matters, because the later tests only set an upper limit for x or none at all.
    // Entering a node calls setRoot, which leaves no gesture, so paintRow below then does nothing.
    if (x > getBounds().width - rowHeight && node.getFirstChild()) {
        setRoot(&node);
    } else if (x < rowHeight) {
        // The pressed row settles the state for the whole drag: if it was visible, the rows
        // dragged over are all hidden, not toggled one by one.
        gesture_ = node.isHidden() ? Gesture::show : Gesture::hide;
    } else if (x < static_cast<float>(row.level) * indentWidth + rowHeight + triangleWidth &&
               canFold(node)) {
        node.setCollapsed(!node.isCollapsed());
    } else if (modifiers & AM_Modifier::shift) {
        gesture_ = node.isSelected() ? Gesture::deselect : Gesture::select;
    } else {
        // Pressing a row that is already selected keeps the rest of the selection.
        if (!node.isSelected()) {
            root_->deselectTree();
            node.setSelected(true);
        }
        gesture_ = Gesture::move;
        dragged_ = &node;
    }
    // The pressed row is painted at once, so a click without a drag works as well.
    paintRow(node);
}

void AM_View_NodeView::paintRow(AM_ViewNode& node) {
    if (gesture_ == Gesture::hide || gesture_ == Gesture::show)
        node.setHidden(gesture_ == Gesture::hide);
    else if (gesture_ == Gesture::select || gesture_ == Gesture::deselect)
        node.setSelected(gesture_ == Gesture::select);
}

void AM_View_NodeView::mouseDrag(vec2 point) {
    // Beyond the left or right edge the drag pauses, and the marker stays where it was.
    if (point.x < getBounds().x || point.x > getBounds().right())
        return;
    if (const std::optional<Row> row = findRow(point)) {
        dragY_ = point.y;
        paintRow(*row->node);
        invalidate();
    } else {
        // Off the rows, each drag event scrolls by one: back towards the start above them, onwards
        // below them. getShownRows keeps this within the list.
        mouseWheel(toRowPosition(point.y) <= 0.0f ? 1 : -1, 0);
    }
}

void AM_View_NodeView::mouseUp(vec2 point) {
    const std::optional<Row> row = findRow(point);
    dragY_ = point.y;
    // A node must not land inside its own branch, which would cut that branch off from the tree.
    if (row && dragged_ && !row->node->isInside(*dragged_))
        drop(*row->node);
    cancelTracking();
}

// The upper half of a row means before it; the lower half behind a layer, or into a folder.
void AM_View_NodeView::drop(AM_ViewNode& target) {
    const float position = toRowPosition(dragY_);
    // Unlinked before its new neighbours are looked up: if the node directly followed the target,
    // getNextSibling would otherwise return the dragged node itself.
    dragged_->unlink();
    // The fraction is the height within the row: 2.3 means before the third row shown, 2.7 behind
    // it or into it.
    const bool isBefore = position - std::floor(position) < 0.5f;
    AM_Tree* parent = !isBefore && target.isFolder() ? &target : target.getParent();
    AM_Tree* next = isBefore            ? &target
                    : target.isFolder() ? target.getFirstChild()
                                        : target.getNextSibling();
    parent->add(dragged_);
    // Without a next node, after the last sibling or in an empty folder, it stays where add has
    // put it.
    if (next)
        parent->moveBefore(dragged_, next);
    dragged_->moved();
}

void AM_View_NodeView::cancelTracking() {
    gesture_ = Gesture::none;
    dragged_ = nullptr;
    invalidate();
}

void AM_View_NodeView::mouseDoubleClick(vec2 point, unsigned) {
    const std::optional<Row> row = findRow(point);
    if (!row || !row->node->canRename())
        return;
    const auto accept = [node = row->node](const std::string& name) {
        // An empty text keeps the old name; nodeChanged is called either way.
        if (!name.empty())
            node->rename(name);
        node->nodeChanged();
    };
    viewMan().textInput().requestTextInput(*this, {.text = row->node->getName(), .accept = accept});
}

void AM_View_NodeView::mouseWheel(int step, unsigned) {
    // A positive step goes towards the start of the list. The limits are applied by getShownRows
    // when the list is next painted or searched.
    scrollRow_ -= step;
    invalidate();
}

// ---- Painting ----

void AM_View_NodeView::draw(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    const AM_ClipScope inside(context, bounds);
    fillWithColour(context, getColour(backgroundColour), bounds);
    context.setFont(nullptr);
    context.setFontSize(11.0f);
    AM_Rect rect{bounds.x + 1.0f, bounds.y + headerHeight, bounds.width - 2.0f, rowHeight};
    for (const Row& row : getShownRows()) {
        drawRow(context, row, rect);
        rect.y += rowHeight;
    }
    if (gesture_ == Gesture::move)
        drawMarker(context);
    if (root_)
        drawHeader(context);
}

void AM_View_NodeView::drawRow(AM_Context& context, const Row& row, const AM_Rect& rect) {
    const AM_ViewNode& node = *row.node;
    fillWithColour(context, getColour(node.isSelected() ? selectedColour : cellColour), rect);
    // If useColour returns false, both edge lines are left out, the black one too.
    if (useColour(context, borderColour)) {
        context.fillRect({rect.x, rect.y, rect.width, 1.0f});
        context.setColourRGBA(opaqueBlack);
        context.fillRect({rect.x, rect.bottom() - 1.0f, rect.width, 1.0f});
    }
    AM_Rect box = rect.inset(1.0f);
    drawRowIcon(context, viewMan().resources().findGraphic(node.isHidden() ? "empty" : "eye"), box);
    // From here box.x serves as a cursor that moves right past the eye, the indentation, the
    // triangle and the icon. Only its left edge, top and height still count; its width is out of
    // date.
    box.x += box.height + static_cast<float>(row.level) * indentWidth;
    context.setColourObject(getColour(textColour));
    if (canFold(node)) {
        drawFoldTriangle(context, {box.x, box.y + (rowHeight - 8.0f) / 2.0f}, node.isCollapsed());
        box.x += triangleWidth + 2.0f;
    }
    // A node without an icon gets the common one; if that isn't found either, the name moves left
    // into the space.
    if (AM_Graphic* icon =
            node.getIcon() ? node.getIcon() : viewMan().resources().findGraphic("GUI_ItemIcon")) {
        drawRowIcon(context, icon, box);
        box.x += box.height;
    }
    // The square is kept free even without children, so names end at the same edge in all rows. It
    // lies where pressRow enters a node.
    const AM_Rect count{rect.right() - box.height, box.y, box.height, box.height};
    context.setColourObject(getColour(textColour));
    context.drawText(node.getName(), AM_Rect::fromEdges(box.x + 4.0f, box.y, count.x, box.bottom()),
                     AM_TextAlignment::left, true);
    if (node.getFirstChild())
        context.drawText(AM_STD::toText("> %d", node.countChildren()), count,
                         AM_TextAlignment::centre, true);
}

void AM_View_NodeView::drawMarker(AM_Context& context) const {
    const AM_Rect& bounds = getBounds();
    context.setColourRGBA(0xFFFFFF40);
    context.fillRect({bounds.x + 1.0f, dragY_ - rowHeight / 2.0f, bounds.width - 2.0f, rowHeight});
    // Rounding picks the nearest border between rows, in step with the halves in drop: 2.3 gives
    // the border above the third row shown, 2.7 the one below it.
    const float border = bounds.y + headerHeight + std::round(toRowPosition(dragY_)) * rowHeight;
    context.setColourRGBA(opaqueBlack);
    context.drawLine({bounds.x + 1.0f, border}, {bounds.right() - 1.0f, border}, 2.0f);
}

void AM_View_NodeView::drawHeader(AM_Context& context) const {
    AM_Rect band{getBounds().x, getBounds().y, getBounds().width, headerHeight};
    context.setColourObject(getColour(textColour));
    // Needs a root, which draw checks. With a parent, the name is centred in what the "up" square
    // leaves.
    if (root_->getParent()) {
        context.drawText("up", {band.x, band.y, headerHeight, headerHeight},
                         AM_TextAlignment::centre, true);
        band = AM_Rect::fromEdges(band.x + headerHeight, band.y, band.right(), band.bottom());
    }
    context.drawText(root_->getName(), band, AM_TextAlignment::centre, true);
}
