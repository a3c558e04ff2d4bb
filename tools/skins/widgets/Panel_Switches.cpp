// The widgets that are clicked: switches, buttons and drop-downs.
#include "widgets/Panel.h"

#include <fmt/format.h>

namespace {

// The graphics of a button.
constexpr int whileOn = 2;
// Buttons here put their two looks into these slots. iconButton differs: its look at rest is
// picture 0.
constexpr int whileOff = 3;
// Space between the left edge of a field's frame and its text.
constexpr double fieldPadding = 8;

// The plain ground of a button, to which the callers add dots, bars or icons. It is drawn from the
// box moved to the origin, as pictures have their own coordinates.
Picture buttonFace(std::string name, const Box& size, Colour colour) {
    return Picture(std::move(name), size)
        .fill(Outline::rounded(size.local(), cornerRadius), colour);
}

}  // namespace

void Panel::cells(const Box& box, std::string_view parameter, const Names& names) {
    // The ground and the moving cell come first, then the names. Both divide the box by the same
    // count, so each name is centred on a place where the cell can rest.
    blankCells(box, parameter, names.size());
    double index = 0;
    for (const std::string& name : names)
        label(box.column(index++, double(names.size())), name);
}

void Panel::blankCells(const Box& box, std::string_view parameter, size_t count) {
    // One column is the size of the slider's handle: a box of 200 with 4 names gives a cell 50
    // wide.
    const Box cell = box.local().column(0, double(count));
    const Box raised = cell.inset(1);
    // Picture 0 is the ground and picture 2 the moving handle; there is no picture 1, since
    // nothing fills up behind the cell. The lit bar keeps 8 free on both sides and is at most 24
    // wide: a cell of 50 gets 24, one of 30 gets 14.
    control("Slider", parameter, box)
        .picture(0, plate(box, Palette::well))
        .picture(2, Picture(pictureName("cell", cell, hue_.full.name), cell)
                        .fill(Outline::rounded(raised, cornerRadius - 1), Palette::on)
                        .fill(litBar(raised, std::min(cell.width - 16, 24.0)), hue_.full))
        .bind("Slider Value", parameter);
}

void Panel::toggle(const Box& box, std::string_view parameter, std::string_view text) {
    constexpr double textIndent = 22;
    // The same outline serves both states, so just the colours change. It ends at 15.5, which
    // leaves 6.5 before the text.
    const std::string dot = Outline::circle({12, box.height / 2}, 3.5);
    // The picture for "on" is named after the hue it contains. The one for "off" uses palette
    // colours alone, so its name needs no hue.
    control("Button On-Off", parameter, box)
        .picture(whileOn, buttonFace(pictureName("toggle", box, hue_.full.name), box, Palette::on)
                              .fill(dot, hue_.full))
        .picture(
            whileOff,
            buttonFace(pictureName("toggle", box), box, Palette::well).fill(dot, Palette::track))
        .bind("Button Value", parameter);
    // Labels are placed in the panel's coordinates, unlike the dot, which is drawn within the
    // picture.
    label({box.x + textIndent, box.y, box.width - textIndent, box.height}, text,
          {.align = Align::left});
}

void Panel::tile(const Box& box, std::string_view parameter, const Icon& icon,
                 std::string_view text) {
    // Lower tiles get smaller icons to leave room for the text: full size from a height of 56,
    // 0.85 from 48 and 0.65 below.
    const double iconScale = box.height >= 56 ? 1 : box.height >= 48 ? 0.85 : 0.65;
    // Raised by 7.5 from the middle, as the text takes the lower part.
    const Point iconCentre{box.width / 2, box.height / 2 - 7.5};
    control("Button On-Off", parameter, box)
        .picture(whileOn, buttonFace(pictureName(icon.name, box, hue_.full.name), box, Palette::on)
                              .fill(litBar(box.local()), hue_.full)
                              .icon(icon, iconCentre, hue_.full, 1.8, iconScale))
        .picture(whileOff, buttonFace(pictureName(icon.name, box), box, Palette::well)
                               .icon(icon, iconCentre, Palette::dim, 1.8, iconScale))
        .bind("Button Value", parameter);
    // The text is centred at three quarters of the height, and 2 higher on tiles below 56. A tile
    // of 64 has it at 48, one of 40 at 28, with the icon's centre at 12.5.
    label({box.x, box.y + box.height * 0.75 - lineHeight / 2 - (box.height < 56 ? 2 : 0), box.width,
           lineHeight},
          text);
}

// Comes back without a binding, so the caller must add what a click does. The name is just the
// control's name here, not a parameter to follow.
Control Panel::pushButton(const Box& box, std::string_view name) {
    return control("Button On-Off", name, box)
        .set({{"PushOnly", "Yes", 1}})
        .picture(whileOn, plate(box, Palette::rim))
        .picture(whileOff, plate(box, Palette::raised));
}

Control Panel::iconButton(const Box& box, std::string_view name, const Icon& icon) {
    // Relative to the picture, so the icon stays in place when the pressed face appears behind it.
    const Point centre = box.local().centre();
    return control("Button On-Off", name, box)
        .set({{"PushOnly", "Yes", 1}})
        .picture(0, Picture(pictureName(icon.name, box), box).icon(icon, centre, Palette::soft))
        .picture(whileOn, buttonFace(pictureName(icon.name, box, "held"), box, Palette::on)
                              .icon(icon, centre, Palette::text));
}

// The control begins where its text does, so the frame is a picture behind it.
Control Panel::field(std::string_view type, const Box& box, std::string_view name,
                     const Icon& mark) {
    // The outline lies half a unit inside the picture, or the outer half of its line would be cut
    // off at the edge.
    decoration({box.x, box.y},
               Picture(pictureName("field", box, mark.name), box)
                   .draw(Outline::rounded(box.local().inset(0.5), cornerRadius),
                         {Palette::well, Palette::line})
                   .icon(mark, {box.width - 13, box.height / 2}, Palette::muted, 1.3));
    // Starts 8 further right but ends with the frame, so the mark at the right is part of what can
    // be clicked. A frame from 10 to 110 gets a control from 18 to 110.
    Control field =
        control(type, name, {box.x + fieldPadding, box.y, box.width - fieldPadding, box.height});
    setTextStyle(field, fieldStyle);
    return field.colour(2, fieldStyle.colour);
}

// The menu is forced because the control shows a value that would otherwise be changed by
// dragging.
Control Panel::dropDown(const Box& box, std::string_view parameter, const Icon& mark) {
    return field("Display", box, parameter, mark)
        .set({{"Drag Mode", "force menu"}})
        .bind("integer", parameter);
}

// Its text follows the chosen preset through the binding, while fileButton opens the same pane and
// shows an icon alone.
void Panel::fileDropDown(const Box& box, std::string_view parameter) {
    field("PresetSaver", box, parameter, Icons::down)
        .opens(modulePresetsPane)
        .bind("MPreset", parameter);
}

Control Panel::fileButton(const Box& box, std::string_view name) {
    // The icon is a decoration behind the control and added before it; the control itself gets no
    // picture.
    decoration({box.x, box.y}, Picture(pictureName(Icons::list.name, box), box)
                                   .icon(Icons::list, box.local().centre(), Palette::soft));
    return control("PresetSaver", name, box).opens(modulePresetsPane);
}
