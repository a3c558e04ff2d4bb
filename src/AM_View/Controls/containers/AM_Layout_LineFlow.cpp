/*
 * Breaks the children into lines from left to right and sets its own height to the sum of the
 * lines. collectWords turns children into words of one or two controls, then buildLine is called
 * until no word is left, taking a line's worth from the front each time. The children are placed
 * first and the flow itself last.
 */
#include "AM_View/Controls/containers/AM_Layout_LineFlow.h"

namespace AM_Layout {

const AM_ControlType LineFlow::type = AM_ControlType::of<LineFlow>("Layout-LineFlow", {100, 100});

LineFlow::LineFlow(AM_ViewMan& viewMan, const AM_Rect& bounds) : Box(viewMan, bounds, type) {
    // The fields have no initialisers; their first values come from the defaults in the property
    // table.
    LineFlow::getPropertyDescriptions().reset();
}

AM_Properties LineFlow::getPropertyDescriptions() {
    static constexpr std::string_view modeNames[] = {"none", "pairs"};
    return addResizeProperties({
        {"line height", lineHeight, 0, 999, 16, 1},
        {"align line", lineAlign, alignNames, Align::centre},
        {"align item (V)", itemAlign, alignNames, Align::centre},
        {"item spacing", itemSpacing, 0, 99, 0, 1},
        {"margin H", margin.x, 0, 99, 0, 1},
        {"margin V", margin.y, 0, 99, 0, 1},
        {"line flow mode", mode, modeNames, Mode::single},
    });
}

// In pairs mode the loop advances by two children. The first one's visibility decides for both,
// and the partner's width counts even if it is hidden. A last child without a partner forms no
// word and keeps its place.
std::vector<LineFlow::Word> LineFlow::collectWords() const {
    std::vector<Word> words;
    for (AM_ViewControl* child = getFirstControl(); child; child = child->getNextControl()) {
        Word word{child, nullptr, child->getBounds().width};
        if (mode == Mode::pairs) {
            child = word.partner = child->getNextControl();
            if (!child)
                break;
            word.width += child->getBounds().width;
        }
        if (word.first->isVisible())
            words.push_back(word);
    }
    return words;
}

void LineFlow::layoutChildren(AM_Context&, const AM_Rect&) {
    const std::vector<Word> words =
        getBounds().width >= 1.0f ? collectWords() : std::vector<Word>();
    AM_Rect bounds = getBounds();
    bounds.height = 0.0f;
    // The height grows by one line after each call, so the bottom is the top of the next line:
    // with a line height of 16, three lines start at 0, 16 and 32 and leave a height of 48. The
    // loop ends because buildLine removes at least one word.
    for (std::span<const Word> rest = words; !rest.empty(); bounds.height += lineHeight)
        buildLine(rest, bounds.bottom());
    place(*this, bounds);
}

void LineFlow::buildLine(std::span<const Word>& words, float top) {
    const float room = getBounds().width;
    float width = words.front().width;
    std::size_t count = 1;
    // With a room of 100, a spacing of 5 and words of 40, 30 and 30, the second makes 75 and fits;
    // the third would make 110 and starts the next line.
    while (count < words.size() && width + itemSpacing + words[count].width <= room)
        width += itemSpacing + words[count++].width;

    // Limiting the width to the room makes a single word that is too wide start at the left edge
    // instead of before it.
    float x = getBounds().x + alignedOffset(lineAlign, room, std::min(width, room));
    for (const Word& word : words.first(count)) {
        for (AM_ViewControl* item : {word.first, word.partner}) {
            if (!item)
                continue;
            const vec2 size = item->getBounds().size();
            place(*item, {x, top + alignedOffset(itemAlign, lineHeight, size.y), size.x, size.y});
            x += size.x;
        }
        x += itemSpacing;
    }
    words = words.subspan(count);
}

void LineFlow::layout() {
    if (!getFirstControl())
        return;
    // The same offset goes to every child: it brings the first one to the margin and keeps the
    // distances between them. Once the first is there the offset is zero, so a repeated call moves
    // nothing.
    const vec2 offset = margin - getFirstControl()->getRelativePosition();
    for (AM_ViewControl& child : subControls()) {
        child.moveBy(offset);
        if (auto* nested = dynamic_cast<ILayouter*>(&child))
            nested->layout();
    }
}

}  // namespace AM_Layout
