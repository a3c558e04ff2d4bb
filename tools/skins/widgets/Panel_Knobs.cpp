// The widgets that are dragged: knobs, faders and sliders.
#include "widgets/Panel.h"

#include <algorithm>
#include <fmt/format.h>

namespace {

// Radii are shares of the knob's size, angles are degrees.
constexpr double arcRadius = 0.41;
constexpr double capRadius = 0.30;
constexpr double endAngle = 150;
constexpr double largestKnob = 96;

// A sixteenth of the knob's size, held between 3 and 5: a knob of 64 gets 4, sizes up to 48 get 3
// and sizes from 80 get 5.
double arcWidth(double size) {
    return std::clamp(size / 16, 3.0, 5.0);
}

// The grey ring beneath the coloured arc, which addKnobArc lays on the same middle radius. Keep
// arcRadius and arcWidth common to both, or arc and track drift apart.
std::string knobTrack(const Knob& knob, Point centre) {
    constexpr int numGaps = 3;  // between four steps
    constexpr double gapAngle = 7;
    const double radius = arcRadius * knob.size;
    // Without steps the track is one unbroken band from -150 to 150 degrees.
    if (knob.sweep != Sweep::inSteps)
        return Outline::band(centre, radius, arcWidth(knob.size), -endAngle, endAngle);
    std::string track;
    // The stride is 300 / 3 = 100 degrees, so the bands run from -143 to -57, -43 to 43 and 57 to
    // 143. That leaves 14 degrees free around the inner steps and 7 at the outer ends. These sums
    // are exact in floating point, so the loop ends at 150 without a fourth band.
    for (double stride = 2 * endAngle / numGaps, from = -endAngle; from < endAngle; from += stride)
        track += Outline::band(centre, radius, arcWidth(knob.size), from + gapAngle,
                               from + stride - gapAngle);
    return track;
}

Picture knobBody(const Knob& knob, const Hue& hue) {
    const Box box{0, 0, knob.size, knob.size};
    // Picked by the numeric value of the sweep, so the order must match that enum. One variant
    // carries the name of the hue because the zero mark below is painted in it; the other bodies
    // use palette colours and can do without.
    const std::string_view variants[] = {"", hue.full.name, "steps"};
    Picture body(pictureName("knob", box, variants[size_t(knob.sweep)]), box);
    body.fill(knobTrack(knob, box.centre()), Palette::track)
        .draw(Outline::circle(box.centre(), capRadius * knob.size), {Palette::cap, Palette::rim});
    if (knob.sweep == Sweep::fromTop) {
        // A box without extent in the middle of the track's top, which the negative inset grows
        // into a square as wide as the track. For a size of 64 it lies around (32, 5.76) and
        // measures 4 by 4.
        const Box zeroMark{knob.size / 2, (0.5 - arcRadius) * knob.size};
        body.fill(Outline::rectangle(zeroMark.inset(-arcWidth(knob.size) / 2)), hue.full);
    }
    return body;
}

// A part of a ring that turns from one angle to another, and spans from one angle to another.
std::string addSector(Script& script, const std::string& name, Colour colour, Point radii,
                      Point turn, Point span) {
    // Both radii are given alike for Min and Max, so the ring keeps its thickness while its
    // rotation and span change with the value.
    return script.addShape(name, "circ",
                           {{"Rotate Min", turn.x},
                            {"Rotate Max", turn.y},
                            {"Angle Min", span.x},
                            {"Angle Max", span.y},
                            {"Inner Min", radii.x},
                            {"Inner Max", radii.x},
                            {"Outer Min", radii.y},
                            {"Outer Max", radii.y},
                            {"colour", colour.name, 0},
                            {"colour", colour.name, 1},
                            {"colour", colour.name, 2}});
}

std::string addKnobArc(Script& script, const Knob& knob, Colour colour) {
    // The shape wants shares of the size where arcWidth gives a length. For a size of 64 that is 4
    // / 64 / 2 = 0.03125, hence radii of 0.37875 and 0.44125.
    const double halfWidth = arcWidth(knob.size) / knob.size / 2;
    const Point radii{arcRadius - halfWidth, arcRadius + halfWidth};
    const std::string name = fmt::format("arc {} {}", knob.size, colour.name);
    // The rotation stays at zero while the span goes from -150 to 150 degrees, so the arc has no
    // length midway and grows to either side from the top.
    if (knob.sweep == Sweep::fromTop)
        return addSector(script, name + " from top", colour, radii, {}, {-endAngle, endAngle});
    return script.addShape(name, "circ",
                           {{"Shape Option", 1},
                            {"Rotate Min", -endAngle},
                            {"Angle Min", endAngle},
                            {"Inner Min", radii.x},
                            {"Outer Min", radii.y},
                            {"colour", colour.name}});
}

std::string addKnobPointer(Script& script, double size) {
    constexpr Point radii{0.107, 0.268};
    // Smaller knobs get a wider angle, so that the pointer doesn't become too thin to see: 15
    // degrees below 56, 11.5 below 96 and 8.5 from there on.
    const double angle = size < 56 ? 15 : size < largestKnob ? 11.5 : 8.5;
    // The sector starts at its rotation and extends by its angle, so half the angle is taken off
    // to aim its middle. At 11.5 degrees it turns from -155.75 to 144.25, which puts the middle at
    // -150 and 150.
    return addSector(script, fmt::format("pointer {}", size), Palette::text, radii,
                     {-endAngle - angle / 2, endAngle - angle / 2}, {angle, angle});
}

// The dot by which the depth of a modulation is dragged; the editor wants percents.
void setMatrixSpot(Control& control, const Box& box, Point centre) {
    constexpr double radius = 3.5;
    // The centre is in the control's own coordinates, not the panel's. On a knob of 64 the spot at
    // (58.24, 5.76) becomes 91 and 9 percent.
    control.set({{"MatrixSpot X", 100 * centre.x / box.width},
                 {"MatrixSpot Y", 100 * centre.y / box.height},
                 {"MatrixSpot Radius", 100 * radius / box.width},
                 {"MatrixSpot Active", 2 * radius}});
}

}  // namespace

// Stacks body, arc and pointer as graphics 0 to 2, then adds caption and reading below. The arc
// and pointer are shapes of the script; the body is a picture of its own.
void Panel::knob(const Knob& knob) {
    const Box box{knob.corner.x, knob.corner.y, knob.size, knob.size};
    const bool hasSteps = knob.sweep == Sweep::inSteps;
    Control dial = control(hasSteps ? "Rotary Switch" : "Knob", knob.parameter, box);
    dial.picture(0, knobBody(knob, hue_))
        .graphic(1, addKnobArc(script_, knob, hue_.full))
        .graphic(2, addKnobPointer(script_, knob.size));
    // A stepped knob gets neither the ring nor the spot for modulation, just the size of its
    // steps.
    if (hasSteps) {
        dial.set({{"stepSize", 20}});
    } else {
        // The ring is 2 units wide, given as percents of the size, and its radius and width add up
        // to 100. A knob of 80 gets 97.5 and 2.5.
        dial.set({{"pointerNeedsRotation", "NO"},
                  {"MatrixRingRadius", 100 - 200 / knob.size},
                  {"MatrixRingWidth", 200 / knob.size}});
        // Near the upper right corner, about 0.58 of the size away from the centre and so clear of
        // the arc, which ends at about 0.44.
        setMatrixSpot(dial, box, {knob.size * 0.91, knob.size * 0.09});
    }
    dial.bind("Knob Value", knob.parameter);
    // Without a caption there is no reading either, whatever knob.reading says.
    if (knob.caption.empty())
        return;

    // Long captions may stick out on both sides: by 8 from 7 characters on and by 16 from 12.
    // "Resonance" on a knob of 64 gets a line of 80. Neighbouring knobs need room for that.
    const double spread = knob.caption.size() > 11 ? 16 : knob.caption.size() > 6 ? 8 : 0;
    const Box line{box.x - spread, box.bottom(), box.width + 2 * spread, lineHeight};
    constexpr TextStyle prominent{Palette::text, Align::centre, 13, Weight::medium};
    // The sizes are compared exactly, so a knob must be given as 96 to get the larger caption.
    label(line, knob.caption, knob.size == largestKnob ? prominent : TextStyle{});
    if (knob.reading != Reading::none)
        value({box.x, line.bottom(), box.width, lineHeight}, knob.parameter, Align::centre,
              knob.reading);
}

void Panel::knobs(std::initializer_list<Knob> knobs) {
    for (const Knob& each : knobs)
        knob(each);
}

void Panel::faders(const Box& box, const std::vector<Fader>& faders) {
    constexpr double margin = 2;
    constexpr double capHeight = 4;
    // These boxes are in the picture's own coordinates and serve every fader of the row; the
    // controls are moved into their columns below.
    const Box size{0, 0, 32, box.height};
    const Box well{4, 0, 24, box.height};
    const Box travel = well.inset(margin);
    // Position 0 puts the cap at the bottom and 1 at the top. In a box 100 high its upper edge
    // goes from 94 to 2, and stays within the travel.
    const auto capAt = [&](double position) {
        return Box{travel.x, std::lerp(travel.bottom() - capHeight, travel.y, position),
                   travel.width, capHeight};
    };
    // Reaches from the top of the cap down to the end of the travel, so at position 0 it is still
    // as high as the cap.
    const auto bar = [&](double position) {
        const Box cap = capAt(position);
        return Outline::rounded({cap.x, cap.y, cap.width, travel.bottom() - cap.y}, 2);
    };
    const auto cap = [&](double position) { return Outline::rounded(capAt(position), 2); };

    double index = 0;
    for (const auto& [parameter, caption, namedBy] : faders) {
        const Box column = box.column(index++, double(faders.size()));
        Control fader =
            control("Slider", parameter, size.moved(column.centre().x - size.width / 2, box.y));
        // The insets repeat the margin of the drawn travel, to keep the dragged range in step with
        // the cap.
        fader.set({{"direction", "vertical"}, {"topInset", margin}, {"bottomInset", margin}})
            .picture(0, Picture(pictureName("fader", size), size)
                            .fill(Outline::rounded(well, 5), Palette::well))
            .picture(1, Picture(pictureName("fader", size, hue_.full.name), size)
                            .morph(bar, {hue_.tint})
                            .morph(cap, {hue_.full}))
            // Unseen: it tells where the beam of a modulation begins.
            .picture(2, Picture("fader handle", {0, 0, size.width, capHeight}));
        setMatrixSpot(fader, size, {size.width - 4, 4});
        fader.bind("Slider Value", parameter);

        const Box line{column.x, box.bottom() + 8, column.width, lineHeight};
        // A fader has either a fixed caption or, with namedBy, the current text of another
        // parameter in its place. Its own value stands one line lower in both cases.
        if (namedBy.empty())
            label(line, caption);
        else  // "Feedback" is a little wider than its column
            value({line.x - 4, line.y, line.width + 8, line.height}, namedBy, Align::centre,
                  Reading::byName, TextStyle{}.colour);
        value(line.moved(0, lineHeight), parameter);
    }
}

void Panel::slider(const Box& box, std::string_view parameter, double origin) {
    constexpr double handleRadius = 6;
    constexpr double thickness = 4;
    const Box track{0, (box.height - thickness) / 2, box.width, thickness};
    // The centre stays one radius away from both ends, so the handle isn't cut off: 6 to 194 in a
    // box 200 wide.
    const auto handleAt = [&](double position) {
        return Point{std::lerp(handleRadius, box.width - handleRadius, position), box.height / 2};
    };
    // The bar begins at the origin, a share of the whole width, and ends below the handle's
    // centre. Left of the origin its width is negative: with origin 0.5 and a width of 200,
    // position 0 gives a start of 100 and a width of -94. The rectangle has to cope with that.
    const auto bar = [&](double position) {
        const double start = origin * box.width;
        return Outline::rectangle({start, track.y, handleAt(position).x - start, thickness});
    };
    const auto handle = [&](double position) {
        return Outline::circle(handleAt(position), handleRadius);
    };
    // The bar is morphed before the handle, so the handle lies on top of its end.
    control("Slider", parameter, box)
        .picture(0, Picture(pictureName("slider", box), box)
                        .fill(Outline::rounded(track, thickness / 2), Palette::track))
        .picture(1, Picture(pictureName("slider", box, hue_.full.name), box)
                        .morph(bar, {hue_.full})
                        .morph(handle, {Palette::text}))
        .picture(2, Picture("slider handle", {0, 0, 2 * handleRadius, box.height}))
        .bind("Slider Value", parameter);
}
