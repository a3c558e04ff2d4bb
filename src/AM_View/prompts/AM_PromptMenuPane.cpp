// Measures, places and paints the rows of a menu.
#include "AM_View/prompts/AM_PromptMenuPane.h"

#include "AM_View/graphics/AM_Graphic.h"

namespace AM_Prompt {

namespace {

namespace MenuMeasure {
constexpr float padding = 8.0f;  // above and below the rows
constexpr float separatorHeight = 8.0f;
constexpr float highlightInset = 4.0f;
constexpr float checkCentre = 16.0f;
constexpr float chevronCentre = 14.0f;  // from the right
constexpr float margin = 28.0f;         // on both sides of the texts
constexpr float iconSize = 16.0f;
constexpr float iconColumn = 24.0f;
constexpr float leastWidth = 128.0f;
constexpr float greatestWidth = 560.0f;
constexpr float gap = 2.0f;  // to the parent's pane
}  // namespace MenuMeasure

}  // namespace

MenuPane::MenuPane(const Surroundings& surroundings, const AM_Menu::Table& table,
                   std::vector<int> entries, AM_WindowClient& menu)
    : PaintedWindow(surroundings), table_(table), entries_(std::move(entries)), menu_(menu) {
    const bool hasIcons =
        std::ranges::any_of(entries_, [&](int index) { return table[index].icon != nullptr; });
    // One icon moves the texts of the whole pane, to 28 + 24 = 52, so that they stay in line.
    textLeft_ = MenuMeasure::margin + (hasIcons ? MenuMeasure::iconColumn : 0.0f);
    // Holds one more top than there are rows: a row, a separator and a row give 0, rowHeight,
    // rowHeight + 8 and 2 * rowHeight + 8. The last is the height of the content, and lets
    // topOf(row + 1) end the last row.
    tops_.push_back(0.0f);
    for (const int index : entries_)
        tops_.push_back(tops_.back() +
                        (table[index].isSeparator() ? MenuMeasure::separatorHeight : rowHeight));
}

// Sets the size alone; the callers place the pane by it, and the clamps in open() need it to be no
// larger than the area.
void MenuPane::fitInto(const AM_PixelRect& area) {
    float textWidth = 0.0f;
    for (const int index : entries_)
        textWidth = std::max(textWidth, painter().measure(table_[index].text, bodyText));
    const int wholeHeight = toPixels(tops_.back() + 2.0f * MenuMeasure::padding);
    const bool scrolls = wholeHeight > area.height;
    // Without icons and bar, a text 60 wide needs 28 + 60 + 28 = 116 and gets the least width of
    // 128; one of 300 gets 356. The pane stops at 560, so a longer text has less room than it
    // needs.
    const float width = std::clamp(std::ceil(textLeft_ + textWidth + MenuMeasure::margin +
                                             (scrolls ? Scroller::barWidth : 0.0f)),
                                   MenuMeasure::leastWidth, MenuMeasure::greatestWidth);
    bounds_.width = std::min(toPixels(width), area.width);
    bounds_.height = std::min(wholeHeight, area.height);

    const vec2 size = bounds_.toRect().size() / scale();
    // Where everything fits, the view is the exact height of the rows, so that rounding to pixels
    // can't make it a little shorter.
    const float viewHeight = scrolls ? size.y - 2.0f * MenuMeasure::padding : tops_.back();
    scroller_.setUp({0.0f, MenuMeasure::padding, size.x, viewHeight}, tops_.back());
}

void MenuPane::showAt(AM_Display& display, vec2 point) {
    const int x = AM_PixelRect::truncate(point.x);
    const int y = AM_PixelRect::truncate(point.y);
    const AM_PixelRect area = display.workAreaAt(x, y);
    fitInto(area);
    // With the area ending at 1920, a pane 200 wide at 1800 would reach 2001, so it opens to the
    // left from 1600. The extra pixel keeps a pane on the right from lying under the pointer.
    opensLeftwards_ = x + 1 + bounds_.width > area.right();
    // Upwards needs room above; without it the pane stays below, and open() pushes it up into the
    // area.
    const bool upwards = y + 1 + bounds_.height > area.bottom() && y - bounds_.height >= area.y;
    bounds_.x = opensLeftwards_ ? x - bounds_.width : x + 1;
    bounds_.y = upwards ? y - bounds_.height : y + 1;
    open(display, area);
}

void MenuPane::showBeside(AM_Display& display, const MenuPane& parent, int row) {
    const AM_PixelRect& beside = parent.bounds_;
    const AM_PixelRect area =
        display.workAreaAt(beside.x + beside.width / 2, beside.y + beside.height / 2);
    fitInto(area);
    const int left = beside.x - toPixels(MenuMeasure::gap) - bounds_.width;
    const int right = beside.right() + toPixels(MenuMeasure::gap);
    // A chain of sub-menus that turned left goes on leftwards while there is room, instead of
    // covering the panes it came from.
    opensLeftwards_ =
        right + bounds_.width > area.right() || (parent.opensLeftwards_ && left >= area.x);
    bounds_.x = opensLeftwards_ ? left : right;
    // Taking off the padding puts the first row, not the edge of the window, level with the
    // parent's row; toWindow() allows for the parent's scrolling.
    bounds_.y =
        beside.y + toPixels(parent.scroller_.toWindow(parent.topOf(row)) - MenuMeasure::padding);
    open(display, area);
}

void MenuPane::open(AM_Display& display, const AM_PixelRect& area) {
    bounds_.x = std::clamp(bounds_.x, area.x, area.right() - bounds_.width);
    bounds_.y = std::clamp(bounds_.y, area.y, area.bottom() - bounds_.height);
    if (const auto checked = findCheckedRow()) {
        const float height = scroller_.view().height;
        const float middle = topOf(*checked) + rowHeight * 0.5f;
        // A checked row with less than half a row of view below it is brought to the middle, by
        // revealing a view's height around it. In a view of 10 equal rows the ninth, with its
        // middle at 8.5, stays; the tenth, at 9.5, makes 10.5 and scrolls.
        if (middle + rowHeight > height)
            scroller_.reveal(middle - height * 0.5f, height);
    }
    show(display.createPopup(bounds_, *this), bounds_, windowRadius);
}

std::optional<int> MenuPane::findCheckedRow() const {
    for (int row = 0; row < numRows(); ++row) {
        if (entry(row).has(AM_Menu::Flag::checked))
            return row;
    }
    return std::nullopt;
}

// Among commands a check mark is a switch's, and no place to begin at.
std::optional<int> MenuPane::findPresentValue() const {
    const bool listsValues = std::ranges::all_of(entries_, [this](int index) {
        return table_[index].isSeparator() ||
               table_[index].has(AM_Menu::Flag::checkable | AM_Menu::Flag::subMenu);
    });
    return listsValues ? findCheckedRow() : std::nullopt;
}

bool MenuPane::contains(vec2 point) const {
    return bounds_.toRect().contains(point);
}

int MenuPane::rowAtHeight(float y) const {
    // The first top beyond the height belongs to the next row. With tops 0, 30, 38 and 68, a
    // height of 35 finds 38 at index 2 and gives row 1. Heights outside go to the first or last
    // row, which needs at least one entry; PopupMenu::addLevel() sees to that.
    const auto row = std::ranges::upper_bound(tops_, scroller_.toContent(y)) - tops_.begin() - 1;
    return std::clamp(static_cast<int>(row), 0, numRows() - 1);
}

bool MenuPane::canChoose(int row) const {
    return !entry(row).isSeparator() && !entry(row).has(AM_Menu::Flag::disabled);
}

int MenuPane::rowAt(vec2 point) const {
    const vec2 inside = toUnits(point);
    // Points to the right of the rows' strip hit no row, even within the view.
    if (!scroller_.view().contains(inside) || inside.x > scroller_.strip(0.0f, 0.0f).right())
        return -1;
    const int row = rowAtHeight(inside.y);
    return canChoose(row) ? row : -1;
}

void MenuPane::setHighlight(int row) {
    if (row == highlight_)
        return;
    highlight_ = row;
    repaint();
}

void MenuPane::followKey(char32_t code) {
    const RowList rows{numRows(), static_cast<int>(scroller_.view().height / rowHeight), true,
                       [this](int row) -> std::optional<std::string_view> {
                           if (!canChoose(row))
                               return std::nullopt;
                           return entry(row).text;
                       },
                       findPresentValue()};
    const bool isDigit = AM_STD::isDigit(code);
    // Digits build up a number over several keys; another key starts it afresh.
    if (!isDigit)
        typedNumber_.clear();
    if (const auto row = isDigit
                             ? rows.followDigit(static_cast<char>(code), typedNumber_, highlight_)
                             : rows.follow(code, highlight_)) {
        highlight_ = *row;
        scroller_.reveal(topOf(*row), rowHeight);
        repaint();
    }
}

void MenuPane::scroll(int step) {
    scroller_.wheel(step);
    repaint();
}

// Hands the result back so that the menu can tell whether the bar took the event.
bool MenuPane::repaintIf(bool changed) {
    if (changed)
        repaint();
    return changed;
}

bool MenuPane::pressBar(vec2 point) {
    return repaintIf(scroller_.press(toUnits(point)));
}

bool MenuPane::dragBar(vec2 point) {
    return repaintIf(scroller_.drag(toUnits(point)));
}

bool MenuPane::releaseBar() {
    return repaintIf(scroller_.release());
}

bool MenuPane::pressed(vec2 point, unsigned modifiers) {
    // The menu compares points across its panes, so they go out relative to the screen: 10 in a
    // window at 500 becomes 510.
    return menu_.pressed(point + corner(), modifiers);
}

bool MenuPane::moved(vec2 point, bool buttonDown) {
    return menu_.moved(point + corner(), buttonDown);
}

void MenuPane::released(vec2 point) {
    menu_.released(point + corner());
}

void MenuPane::wheel(vec2 point, unsigned modifiers, int step) {
    menu_.wheel(point + corner(), modifiers, step);
}

void MenuPane::paint() {
    paintGround(windowRadius, Palette::raised, Palette::rim);
    const AM_Rect& view = scroller_.view();
    const AM_ClipScope clip(painter().context(), view);
    // Paints from the first row in view to the last; the clip cuts off what scrolling leaves half
    // outside.
    for (int row = rowAtHeight(view.y); row <= rowAtHeight(view.bottom()); ++row)
        paintRow(row, scroller_.strip(topOf(row), topOf(row + 1) - topOf(row)));
    scroller_.paint(painter());
}

void MenuPane::paintRow(int row, const AM_Rect& rect) {
    using namespace MenuMeasure;
    const AM_Menu::Entry& shown = entry(row);
    const float middle = rect.centre().y;
    if (shown.isSeparator())
        return painter().fill({padding, middle, rect.width - 2.0f * padding, 1.0f}, Palette::rim);

    const bool enabled = canChoose(row);
    if (row == highlight_)
        painter().box(rect.inset(highlightInset, 0.0f), highlightRadius, Palette::rim);
    if (shown.has(AM_Menu::Flag::checked))
        painter().sign(Sign::check, {checkCentre, middle},
                       enabled ? painter().accent() : Palette::dim);
    if (shown.isSubMenu())
        painter().sign(Sign::chevron, {rect.right() - chevronCentre, middle}, Palette::soft);
    if (shown.icon) {
        const AM_Rect place{margin, middle - iconSize * 0.5f, iconSize, iconSize};
        const AM_ClipScope clip(painter().context(), place);
        shown.icon->drawScaled(painter().context(), place);
    }
    const AM_Rect words{textLeft_, rect.y, rect.width - textLeft_ - margin + 1.0f, rect.height};
    painter().text(shown.text, words, bodyText, enabled ? Palette::text : Palette::muted);
}

}  // namespace AM_Prompt
