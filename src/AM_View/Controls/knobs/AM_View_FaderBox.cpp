#include "AM_View/Controls/knobs/AM_View_FaderBox.h"

#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/Controls/knobs/AM_ValuePainting.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortDescriptor faderBoxPorts[] = {
    {"Hilite Step", polledPortKinds}, {"Value 1", editedPortKinds},  {"Value 2", editedPortKinds},
    {"Value 3", editedPortKinds},     {"Value 4", editedPortKinds},  {"Value 5", editedPortKinds},
    {"Value 6", editedPortKinds},     {"Value 7", editedPortKinds},  {"Value 8", editedPortKinds},
    {"Value 9", editedPortKinds},     {"Value 10", editedPortKinds}, {"Value 11", editedPortKinds},
    {"Value 12", editedPortKinds},    {"Value 13", editedPortKinds}, {"Value 14", editedPortKinds},
    {"Value 15", editedPortKinds},    {"Value 16", editedPortKinds}};
constexpr std::string_view faderBoxColours[] = {"Background", "Border", "Value", "Hilite"};

}  // namespace

const AM_ControlType AM_View_FaderBox::type =
    AM_ControlType::of<AM_View_FaderBox>("FaderBox16", {258, 64});

AM_View_FaderBox::AM_View_FaderBox(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = faderBoxPorts,
                            .colours = faderBoxColours,
                            .graphics = faderGraphicNames,
                            .flags = ControlFlag::timer});
    for (int fader = 0; fader < numFaders; ++fader)
        faders_.emplace_back(*this, firstFaderPort + fader, unitRange);
}

void AM_View_FaderBox::setParameterValue(int port, const AM_PortValue& value) {
    for (AM_PortPosition& fader : faders_)
        fader.follow(port, value);
    AM_ViewControl::setParameterValue(port, value);
}

void AM_View_FaderBox::timer() {
    const AM_PortValue playing = getParameterValuePointer(hilitePort);
    const int step = playing ? AM_PixelRect::truncate(playing.number()) % numFaders : -1;
    if (std::exchange(hiliteStep_, step) != step)
        setParameterValue(hilitePort, playing);
}

// A gap of one unit parts the cells.
AM_Rect AM_View_FaderBox::getCell(int fader) const {
    const AM_Rect inner = getBounds().inset(1.0f);
    const vec2 pitch = inner.size() / numFaders;
    const vec2 offset = pitch * static_cast<float>(fader);
    if (isVertical_)
        return AM_Rect{inner.x + offset.x, inner.y, pitch.x, inner.height}.inset(0.5f, 0.0f);
    return AM_Rect{inner.x, inner.y + offset.y, inner.width, pitch.y}.inset(0.0f, 0.5f);
}

bool AM_View_FaderBox::mouseDown(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary)
        return false;
    mouseDrag(point);
    return true;
}

void AM_View_FaderBox::mouseDrag(vec2 point) {
    for (int number = 0; AM_PortPosition & fader : faders_) {
        const AM_Rect cell = getCell(number++);
        const vec2 inCell = point - cell.position();
        if (isVertical_ && inCell.x >= 0.0f && inCell.x < cell.width)
            fader.sendIfChanged(fader.range().at(1.0f - safeDivide(inCell.y, cell.height)));
        else if (!isVertical_ && inCell.y >= 0.0f && inCell.y < cell.height)
            fader.sendIfChanged(fader.range().at(safeDivide(inCell.x, cell.width)));
    }
}

void AM_View_FaderBox::draw(AM_Context& context) {
    drawPlainFace(context, *this);
    for (int fader = 0; fader < numFaders; ++fader)
        drawFader(context, fader);
}

void AM_View_FaderBox::drawFader(AM_Context& context, int number) const {
    const AM_PortPosition& fader = faders_[static_cast<std::size_t>(number)];
    const AM_Rect cell = getCell(number);
    drawGraphicSlot(context, getGraphic(valueGraphic), cell, fader.share());

    const bool isPlaying = number == hiliteStep_;
    AM_Rect bar = makeValueBar(cell.inset(1.0f), isVertical_, fader.range(), fader.value());
    if (isPlaying && isVertical_ && bar.height < 1.0f)  // it shows at 0 too
        bar = bar.inset(0.0f, (bar.height - 1.0f) / 2);
    if (const AM_Colour* colour = getColour(valueColour))
        fillWithColour(context,
                       isPlaying ? firstColourOf(*this, {hiliteColour, valueColour}) : colour, bar);

    if (AM_Graphic* handle = getGraphic(handleGraphic))
        drawGraphicSlot(context, handle, placeHandle(cell, isVertical_, *handle, fader.share()),
                        fader.share());
}

AM_Properties AM_View_FaderBox::getPropertyDescriptions() {
    // The faders start upright, yet any other word than "vertical" lays them down.
    return {{"direction", isVertical_, directionNames, false, directionUse}};
}
