// The widgets that only show a value: numbers, lamps, meters and illustrations.
#include "widgets/Panel.h"

#include <cmath>
#include <fmt/format.h>

namespace {

// Shared by lamp and effectSwitch, so that both look alike. Their boxes reach 8 and 12 from the
// centre; a halo of more than 8 would be cut off in a lamp.
constexpr double haloRadius = 7;
constexpr double bulbRadius = 3.5;
// Distance of a title's lamp from the right edge. titleLamp and effectSwitch use the same spot, so
// a panel has room for one of them.
constexpr double titleLampInset = 24;
// The shade begins below this strip, which leaves the effect's switch bright: that one reaches
// from 8 to 32 below the panel's top.
constexpr double titleHeight = 36;
constexpr double panelRadius = 8;

// Ties a control to the state of one effect on the grid. The switch and the shade both use it, so
// they change together.
void followEffect(Control& control, const std::string& module) {
    control.set({{"module", module}}).bind("Switch", "FXGrid:Grid").bind("Bypass", "FXGrid:GByp");
}

}  // namespace

void Panel::value(const Box& box, std::string_view parameter, Align align, Reading reading,
                  Colour colour) {
    // This control takes no offset for its text, so it moves up as a whole.
    Control value = control("ValueDisplay", fmt::format("{} value", parameter), box.moved(0, -1));
    setTextStyle(value, {.align = align});
    // Numbers get one decimal for tenths and two for the remaining readings; byName shows the
    // parameter's own text.
    if (reading == Reading::byName)
        value.set({{"Text Format", "Generic"}});
    else
        value.set({{"Decimal Places", reading == Reading::tenths ? 1.0 : 2.0}});
    value.colour(2, colour).bind("meter / parameter", parameter);
}

void Panel::lamp(Point centre, std::string_view parameter) {
    // A point grown by 8 to each side, so lamps are 16 by 16 wherever they stand. That is why
    // their pictures need no size in their names.
    const Box box = Box{centre.x, centre.y}.inset(-8);
    const Point middle = box.local().centre();
    // Makes a function from level to circle. The inner one captures by copy, since the radius is
    // gone once growTo returns. The radius starts at 0.01 so that there is still an outline at
    // level 0.
    const auto growTo = [&](double radius) {
        return
            [=](double level) { return Outline::circle(middle, std::lerp(0.01, radius, level)); };
    };
    // The halo is added first and the bulb over it; both grow with the level above an unlit bulb
    // of fixed size.
    control("Meter", fmt::format("{} lamp", parameter), box)
        .picture(0, Picture("lamp", box).fill(Outline::circle(middle, bulbRadius), Palette::track))
        .picture(1, Picture(fmt::format("lamp {}", hue_.full.name), box)
                        .morph(growTo(haloRadius), {hue_.tint})
                        .morph(growTo(bulbRadius), {hue_.full}))
        .bind("Meter Value", parameter);
}

void Panel::titleLamp(std::string_view parameter) {
    lamp({box_.right() - titleLampInset, box_.y + 20}, parameter);
}

void Panel::dimWhileOff(const std::string& module, std::string_view otherSwitch) {
    const Box area{box_.x, box_.y + titleHeight, box_.width, box_.height - titleHeight};
    // Named after the panel, so a panel should get one shade at most.
    Control shade = control("ModuleSwitch", fmt::format("{} shade", name_), area);
    shade.set({{"clickThrough", "YES"}})
        .picture(0, Picture(pictureName("shade", area), area)
                        .fill(Outline::rounded(area.local(), panelRadius), Palette::shade));
    // Another switch replaces the effect altogether: module then has no influence.
    if (otherSwitch.empty())
        followEffect(shade, module);
    else
        shade.bind("Switch", otherSwitch);
}

void Panel::effectSwitch(const std::string& module) {
    // The same centre as a title's lamp, but 24 by 24 instead of 16 by 16, to be easier to hit.
    const Box box = Box{box_.right() - titleLampInset, box_.y + 20}.inset(-12);
    const Point middle = box.local().centre();
    Control lamp = control("ModuleSwitch", fmt::format("{} switch", name_), box);
    lamp.set({{"help", "Switch this effect on or off"}})
        .picture(0,
                 Picture("switch", box).fill(Outline::circle(middle, bulbRadius), Palette::track))
        .picture(1, Picture(fmt::format("switch {}", hue_.full.name), box)
                        .fill(Outline::circle(middle, haloRadius), hue_.tint)
                        .fill(Outline::circle(middle, bulbRadius), hue_.full));
    followEffect(lamp, module);
}

void Panel::meter(const Box& box, std::string_view parameter, double (*share)(double)) {
    constexpr int numSteps = 33;  // enough for the round ends of a short bar
    // Without a share function the length follows the position evenly. With a square root,
    // position 0.25 would fill half the width. The lower limit of 0.02 keeps an outline at
    // silence.
    const auto bar = [&](double position) {
        const double length = box.width * (share ? share(position) : position);
        return Outline::rounded({0, 0, std::max(length, 0.02), box.height}, box.height / 2);
    };
    control("Meter", fmt::format("{} meter", parameter), box)
        .picture(0, plate(box, Palette::raised))
        .picture(1, Picture(pictureName(share ? "level" : "meter", box, hue_.full.name), box)
                        .morph(bar, {hue_.full}, numSteps))
        .bind("Meter Value", parameter);
}

// caption draws the text and returns the box that is left for the meter. The bar is 6 high and
// begins 9 below its top, which puts its middle at 12.
void Panel::captionedMeter(const Row& row, std::string_view parameter, std::string_view text) {
    const Box box = caption(row, text);
    meter({box.x, box.y + 9, box.width, 6}, parameter);
}

void Panel::illustration(Point corner, std::string_view parameter, const Picture& ground,
                         const Picture& figure) {
    // The control takes its name from the figure but its size from the ground, so both pictures
    // should be drawn for the same box.
    control("ValueDisplay", figure.name(), ground.box().moved(corner.x, corner.y))
        .picture(0, ground)
        .picture(1, figure)
        .bind("meter / parameter", parameter);
}
