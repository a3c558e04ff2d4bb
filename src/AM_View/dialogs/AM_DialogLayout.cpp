// Stacks, weights and alignments, written once for both directions.
#include "AM_View/dialogs/AM_DialogLayout.h"

#include "AM_STD/AM_TraceFormat.h"
#include "AM_View/dialogs/AM_TextModel.h"

namespace AM_Dialog {

namespace {

// Used when the description gives neither width nor height: an area of 1000 by 800 then gives a
// dialog of 800 by 640, whatever size its content prefers.
constexpr float shareOfAvailableArea = 0.8f;

// Names the members that belong to one direction, so that the functions below reach x or y, width
// or height through member pointers and need no second version.
struct Axis {
    ElementType stack;  // that runs this way
    const char* stackName;
    const char* tooSmall;
    float vec2::*component;
    float AM_Rect::*start;
    float AM_Rect::*length;
    std::optional<int> Element::*givenLength;
    std::optional<int> Element::*weight;
    std::optional<Alignment> Element::*alignment;
    Alignment LayoutMetrics::*defaultAlignment;
};
constexpr Axis horizontal{ElementType::HStack,
                          "HStack",
                          "with",
                          &vec2::x,
                          &AM_Rect::x,
                          &AM_Rect::width,
                          &Element::width,
                          &Element::hWeight,
                          &Element::hAlign,
                          &LayoutMetrics::horizontalAlignment};
constexpr Axis vertical{ElementType::VStack,
                        "VStack",
                        "height",
                        &vec2::y,
                        &AM_Rect::y,
                        &AM_Rect::height,
                        &Element::height,
                        &Element::vWeight,
                        &Element::vAlign,
                        &LayoutMetrics::verticalAlignment};

bool isStack(const Element& element) {
    return element.type == ElementType::HStack || element.type == ElementType::VStack;
}

const Axis& axisOf(const Element& stack) {
    return stack.type == ElementType::HStack ? horizontal : vertical;
}

// Compares addresses, as stretches does, so an Axis has to be handed on by reference; a copy of
// horizontal would be taken for vertical.
const Axis& across(const Axis& axis) {
    return &axis == &horizontal ? vertical : horizontal;
}

// Tells whether the element takes free space along the axis. Weight 0 switches that off, while an
// unset weight doesn't. A stack running the other way stretches if one of its children does, so a
// VStack grows in width when it holds a TextInput without a given width. A stack running along the
// axis stretches by itself unless its length is given.
bool stretches(const Element& element, const Axis& axis) {
    if (element.*axis.weight == 0)
        return false;
    if (element.type == across(axis).stack) {
        return std::ranges::any_of(element.children,
                                   [&](const Element& child) { return stretches(child, axis); });
    }
    const bool isElastic = element.type == axis.stack || element.type == ElementType::Spacer ||
                           element.type == ElementType::MultilineTextInput ||
                           element.type == ElementType::ScrollableText ||
                           (element.type == ElementType::TextInput && &axis == &horizontal);
    return isElastic && !(element.*axis.givenLength);
}

// An unset weight counts as 1, and an element that doesn't stretch as 0, so that shareSpace can
// add up all children alike.
float weightOf(const Element& element, const Axis& axis) {
    return stretches(element, axis) ? static_cast<float>((element.*axis.weight).value_or(1)) : 0.0f;
}

// Center rounds to whole units: 7 free units give an offset of 4. Leading and None both give 0.
// Negative space gives a negative offset, so a dialog 40 units wider than the area starts 20 units
// before it.
float alignedOffset(Alignment alignment, float freeSpace) {
    if (alignment == Alignment::Center)
        return std::round(freeSpace * 0.5f);
    return alignment == Alignment::Trailing ? freeSpace : 0.0f;
}

// Replaces width and height independently of each other, so an element with just a width keeps the
// other measure.
vec2 withGivenSize(vec2 size, const Element& element) {
    return {element.width ? static_cast<float>(*element.width) : size.x,
            element.height ? static_cast<float>(*element.height) : size.y};
}

// Works in two passes: resolve goes from the leaves up and notes margins and sizes, then
// layoutStack goes from the root down, shares out the space and sets positions. The second pass
// reads the lengths the first one left in rect, so the order can't change.
class Layout {
public:
    explicit Layout(const Delegate& delegate)
        : delegate_(delegate), metrics_(delegate.getLayoutMetrics()) {}

    // Given sizes are multiplied by the scale. If just one is given, the other comes from the
    // root's resolved size; if none is, the share of the area applies. Without a stack as root
    // nothing is laid out, but the dialog's own rectangle is still centered, with 0 for a size not
    // given.
    void layoutDescription(Description& description) const {
        const AM_Rect area = delegate_.getAvailableArea();
        vec2 size = vec2{static_cast<float>(description.width.value_or(0)),
                         static_cast<float>(description.height.value_or(0))} *
                    metrics_.scale;
        if (description.root && isStack(*description.root)) {
            Element& root = *description.root;
            // Has to be set before resolve, which would otherwise give the root controlMargins
            // like any other element.
            root.padding = root.padding.value_or(metrics_.rootPadding);
            resolve(root);
            if (!description.width && !description.height)
                size = area.size() * shareOfAvailableArea;
            else if (!description.width)
                size.x = root.rect.width;
            else if (!description.height)
                size.y = root.rect.height;
            // Starts at 0, 0, so elements are placed relative to the dialog, while
            // description.rect lies in the coordinates of the available area.
            layoutStack(root, {0.0f, 0.0f, size.x, size.y});
        } else {
            AM_STD::trace(
                "ERROR(dialog): dialog needs exactly one root element of type VStack or HStack");
        }
        description.rect = {area.x + alignedOffset(Alignment::Center, area.width - size.x),
                            area.y + alignedOffset(Alignment::Center, area.height - size.y), size.x,
                            size.y};
    }

private:
    // Gives the element, and all below it, margins and size; answers the preferred size.
    vec2 resolve(Element& element) const {
        // Children come first, since a stack's size is built from theirs. A child without children
        // counts with its final size, one with children with its preferred size, in which margins
        // are added to a given size: width 100 with margins 2 and 2 counts as 104.
        std::vector<vec2> childSizes;
        for (Element& child : element.children) {
            const vec2 preferred = resolve(child);
            childSizes.push_back(child.children.empty() ? child.rect.size() : preferred);
        }
        // preferredSize adds these margins, so they must be set before it is called.
        element.margins = element.padding.value_or(metrics_.controlMargins);
        const vec2 preferred = preferredSize(element, childSizes);
        const vec2 size = withGivenSize(preferred, element);
        element.rect = {0.0f, 0.0f, size.x, size.y};
        return preferred;
    }

    // A Spacer has no margins added and takes just the size it is given; an Unknown element
    // prefers no space at all.
    vec2 preferredSize(const Element& element, const std::vector<vec2>& childSizes) const {
        if (element.type == ElementType::Unknown)
            return {};
        if (element.type == ElementType::Spacer)
            return withGivenSize({}, element);
        return element.margins.total() +
               (isStack(element) ? stackedSize(element, childSizes) : contentSize(element));
    }

    // Adds up the lengths along the stack and takes the largest across it: an HStack of 50 by 20
    // and 30 by 24 gives 80 by 24. A given size replaces that result before preferredSize adds the
    // margins.
    static vec2 stackedSize(const Element& stack, const std::vector<vec2>& childSizes) {
        const auto along = axisOf(stack).component;
        const auto other = across(axisOf(stack)).component;
        vec2 size;
        for (const vec2 child : childSizes) {
            size.*along += child.*along;
            size.*other = std::max(size.*other, child.*other);
        }
        return withGivenSize(size, stack);
    }

    vec2 contentSize(const Element& element) const {
        const std::string text = element.text.value_or("");
        switch (element.type) {
            case ElementType::Label:
                return delegate_.sizeOfLabel(text);
            case ElementType::Button:
                return delegate_.sizeOfButton(text);
            case ElementType::CheckBox:
                return delegate_.sizeOfCheckBox(text);
            case ElementType::TextInput:
                // An input without text is measured with three spaces in its place.
                return delegate_.sizeOfTextInput(element.text ? removeHiddenCharacters(text)
                                                              : "   ");
            case ElementType::Fixed:
                if (element.width && element.height)
                    return withGivenSize({}, element);
                AM_STD::traceFormat("ERROR[AM_Dialog_Layoue]: {} requires width and height.",
                                    describeElement(element));
                return {};
            // MultilineTextInput and ScrollableText end up here: they have no content size and
            // rely on a given size or on stretching.
            default:
                return {};
        }
    }

    // layoutStack passes the stack itself in both directions, so HAlign and VAlign place a stack's
    // children; set on a Button, they don't move it in this layout.
    Alignment alignmentOf(const Element& element, const Axis& axis) const {
        return (element.*axis.alignment).value_or(metrics_.*axis.defaultAlignment);
    }

    // Lets the elastic children take the free space, in whole units; gives what stays free.
    static float shareSpace(Element& stack, const Axis& axis, float space) {
        float totalWeight = 0.0f;
        for (const Element& child : stack.children) {
            space -= child.rect.*axis.length;
            totalWeight += weightOf(child, axis);
        }
        if (totalWeight <= 0.0f)
            return space;
        // With 11 free units and three children of weight 1, unit is 3 and remainder 2, so the
        // children grow by 4, 4 and 3. If the children need more than there is, space is negative
        // and the stretching ones shrink instead.
        const float unit = std::floor(space / totalWeight);
        float remainder = space - totalWeight * unit;
        for (Element& child : stack.children) {
            if (!stretches(child, axis))
                continue;
            const float weight = weightOf(child, axis);
            child.rect.*axis.length += weight * unit + (remainder > 0.5f ? 1.0f : 0.0f);
            remainder -= weight;
        }
        // The stretching children have used up the space, so the stack's alignment along its own
        // direction has no effect.
        return 0.0f;
    }

    void layoutStack(Element& stack, const AM_Rect& rect) const {
        const Axis& axis = axisOf(stack);
        stack.rect = rect;
        // The cell begins as the stack without its margins. It keeps its full measure across the
        // stack, while its start and length along the stack move from child to child.
        AM_Rect cell = stack.getFrame();
        // Must come before the loop, which reads the children's lengths after they have grown or
        // shrunk.
        const float freeSpace = shareSpace(stack, axis, cell.*axis.length);
        cell.*axis.start += alignedOffset(alignmentOf(stack, axis), freeSpace);
        for (Element& child : stack.children) {
            cell.*axis.length = child.rect.*axis.length;
            // Settles the place across the stack. For a stack or Fixed, layoutContainer then
            // replaces the result with the whole cell, and the container arranges its own children
            // within it.
            placeInCell(child, cell, across(axis), alignmentOf(stack, across(axis)));
            if (child.type == stack.type)
                AM_STD::traceFormat(
                    "ERROR(dialog): {0} inside of another {0} is not allowed. Layout will fail.",
                    axis.stackName);
            else
                layoutContainer(child, cell);
            cell.*axis.start += cell.*axis.length;
        }
    }

    static void placeInCell(Element& element, const AM_Rect& cell, const Axis& axis,
                            Alignment alignment) {
        // Kept aside because the next line overwrites it with the cell's length, which remains if
        // the element stretches.
        const float length = element.rect.*axis.length;
        element.rect = cell;
        if (stretches(element, axis))
            return;
        element.rect.*axis.length = length;
        // A button 24 high in a cell 40 high is moved by 8 when centered. One that is too long
        // keeps its length, starts at the cell's start and sticks out at the end.
        if (length <= cell.*axis.length)
            element.rect.*axis.start += alignedOffset(alignment, cell.*axis.length - length);
        else
            AM_STD::traceFormat("ERROR(dialog): control {} {} doesn't fit in rect", axis.tooSmall,
                                describeElement(element));
    }

    void layoutContainer(Element& element, AM_Rect rect) const {
        if (isStack(element))
            layoutStack(element, rect);
        else if (element.type == ElementType::Fixed)
            layoutFixed(element, rect);
    }

    // Positions count from the container's corner, and its margins play no part: a container at x
    // 10 and PosX 5 give 15. A missing position counts as 0, and a missing width or height leaves
    // the size found by resolve.
    void layoutFixed(Element& container, const AM_Rect& rect) const {
        container.rect = rect;
        for (Element& child : container.children) {
            if (!child.posX || !child.posY || !child.width || !child.height)
                AM_STD::traceFormat(
                    "ERROR: control {} in container {} required PosX, PosY, Width and Height.",
                    describeElement(child), describeElement(container));
            child.rect.x = rect.x + static_cast<float>(child.posX.value_or(0));
            child.rect.y = rect.y + static_cast<float>(child.posY.value_or(0));
            layoutContainer(child, child.rect);
        }
    }

    const Delegate& delegate_;
    LayoutMetrics metrics_;
};

}  // namespace

// May be called again for the same description, as resolve sets every size anew; the root keeps
// the padding that the first call gave it.
void layoutDialog(Description& description, const Delegate& delegate) {
    Layout(delegate).layoutDescription(description);
}

}  // namespace AM_Dialog
