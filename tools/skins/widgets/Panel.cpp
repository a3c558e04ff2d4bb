// Panes, texts and decorations.
#include "widgets/Panel.h"

#include <cmath>
#include <fmt/format.h>

namespace {

// This array and the next are indexed by the values of Weight and Align, so their order has to
// follow the enums.
constexpr std::string_view fontNames[] = {"Inter-Regular", "Inter-Medium", "Inter-SemiBold"};
constexpr std::string_view alignmentNames[] = {"left", "center", "right"};
constexpr double panelPadding = 16;
constexpr double capitalHeight = 0.73;  // of the font's size

}  // namespace

void setTextStyle(Control& control, const TextStyle& style) {
    // The editor centres the whole size above the baseline; the eye wants the capitals centred.
    const double lift = style.size / 2 - std::round(style.size * capitalHeight / 2);
    // At size 11 the lift is 5.5 - round(4.015) = 1.5, so the offset is -1.5. The style's colour
    // is not written here: callers put it in a slot of the control.
    control.set({{"font", fontNames[size_t(style.weight)]},
                 {"FontSize", style.size},
                 {"FontVOffset", -lift},
                 {"FontAlignment", alignmentNames[size_t(style.align)]}});
}

// Two digits for each letter, with a leading zero where needed: "undo" becomes 756E646F.
void setCommand(Control& button, std::string_view code) {
    std::string hexadecimal;
    for (const char letter : code)
        hexadecimal += fmt::format("{:02X}", letter);
    button.set({{"ActionID", hexadecimal, 1}});
}

std::string panelShape(Script& script) {
    return script.addShape("panel", "rounded rect", {{"border", 0.0}, {"radius", 0.08}});
}

Picture plate(const Box& size, Colour colour, double radius) {
    return Picture(pictureName("plate", size, colour.name), size)
        .fill(Outline::rounded(size.local(), radius), colour);
}

// The radius of 1 is half the height of 2, which makes the ends round. In an area 100 wide the
// default bar runs from 38 to 62.
std::string litBar(const Box& raisedArea, double width) {
    return Outline::rounded({raisedArea.centre().x - width / 2, raisedArea.bottom() - 2, width, 2},
                            1);
}

// Adds nothing to the script: the copy names the same pane, and this panel keeps its own layers.
Panel Panel::onLayers(uint32_t layers) const {
    Panel same = *this;
    same.layers_ = layers;
    return same;
}

Panel Panel::withHue(const Hue& hue) const {
    Panel same = *this;
    same.hue_ = hue;
    return same;
}

Panel Panel::pane(std::string_view name, const Box& box,
                  const std::function<void(Control&)>& describe) {
    script_.addHeading(name);
    Control pane = control("Pane", name, box);
    if (describe)
        describe(pane);
    // layers_ isn't passed on: the pane itself went on this panel's layers, but its children start
    // on layer 1.
    return {script_, pane.name(), box, hue_};
}

// pane() hands on the hue of the copy made by withHue(), so the title is written in the new hue.
Panel Panel::panel(std::string_view title, const Box& box, const Hue& hue) {
    Panel made = withHue(hue).pane(title, box, [&](Control& pane) {
        pane.colour(0, panelGradient).graphic(0, panelShape(script_));
    });
    made.title({box.x + panelPadding, box.y + 8}, title);
    return made;
}

// The script gets places within the parent, so the pane's corner is subtracted: in a pane at {100,
// 50}, a control at {120, 80} is written at {20, 30}.
Control Panel::control(std::string_view type, std::string_view name, const Box& box) {
    return script_.addControl(type, name, box.moved(-box_.x, -box_.y), name_, layers_);
}

void Panel::label(const Box& box, std::string_view text, const TextStyle& style) {
    Control label = control("Label", fmt::format("Text {}", text), box);
    label.set({{"labeltext", text}, {"clickThrough", "YES"}}).colour(1, style.colour);
    setTextStyle(label, style);
}

void Panel::title(Point corner, std::string_view text) {
    // An estimate of the width, with one letter to spare: "Filter" gets 7 * 8 = 56.
    constexpr double roomPerLetter = 8;
    label({corner.x, corner.y, roomPerLetter * double(text.size() + 1), rowHeight}, text,
          {hue_.full, Align::left, 13, Weight::medium});
}

Box Panel::caption(const Row& row, std::string_view text, Colour colour) {
    const auto [x, y] = row.corner;
    label({x, y, row.captionWidth, rowHeight}, text, {colour, Align::left});
    return {x + row.captionWidth, y, row.width, rowHeight};
}

void Panel::captionAbove(const Box& control, std::string_view text, Colour colour) {
    label({control.x, control.y - lineHeight - 3, control.width, lineHeight}, text,
          {colour, Align::left});
}

// The picture's own box is moved by the corner, so an offset in that box is kept.
void Panel::decoration(Point corner, const Picture& picture) {
    control("Pane", picture.name(), picture.box().moved(corner.x, corner.y))
        .set({{"clickThrough", "YES"}})
        .picture(0, picture);
}

void Panel::rule(Point top, double height) {
    control("Pane", "Rule", {top.x, top.y, 1, height})
        .set({{"clickThrough", "YES"}})
        .colour(0, Palette::line);
}

// Marks differ by hue alone, which is why the hue's name is part of the picture's.
void Panel::flowMark(Point centre) {
    constexpr double radius = 10;
    const Point middle{radius, radius};
    decoration({centre.x - radius, centre.y - radius},
               Picture(fmt::format("flow {}", hue_.full.name), {0, 0, 2 * radius, 2 * radius})
                   .fill(Outline::circle(middle, radius), Palette::ground)
                   .icon(Icons::next, middle, hue_.full, 1.6, 0.7));
}
