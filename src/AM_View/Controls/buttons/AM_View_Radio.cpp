/*
 * Turns the bits of integer parameters into rows that are switched by a click. Connecting a
 * parameter rebuilds the list of rows, and painting and clicks both work from that list and share
 * its geometry. Whether a row is on is read from its port each time, so a click just sends the
 * changed number and stores nothing here.
 */
#include "AM_View/Controls/buttons/AM_View_Radio.h"

#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortDescriptor radioPorts[] = {
    {"Radio 1", PortKind::integer}, {"Radio 2", PortKind::integer}, {"Radio 3", PortKind::integer},
    {"Radio 4", PortKind::integer}, {"Radio 5", PortKind::integer}, {"Radio 6", PortKind::integer},
    {"Radio 7", PortKind::integer}, {"Radio 8", PortKind::integer}};
constexpr std::string_view radioColours[] = {"Background", "Border", "Text", "BackgroundHilite",
                                             "TextHilite"};
constexpr std::string_view radioGraphics[] = {"RadioBackground", "RadioForeGround"};
// getPattern() shifts a 32-bit one by the number of rows, which is undefined for 32; with 31 the
// shift stays valid.
constexpr std::size_t mostRadioRows = 31;

}  // namespace

const AM_ControlType AM_View_Radio::type =
    AM_ControlType::of<AM_View_Radio>("Radio/Buttongroup", {26, 48}, LabelPlacement::below);

AM_View_Radio::AM_View_Radio(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.ports = radioPorts, .colours = radioColours, .graphics = radioGraphics});
}

// The base class goes first, so that the loop sees the new parameter. The rows of all ports are
// rebuilt, since a change in one port moves the rows of those after it.
void AM_View_Radio::connectParameterPort(int number, const ParamInfo* parameter) {
    AM_ViewControl::connectParameterPort(number, parameter);
    rows_.clear();
    for (const AM_Port& port : getPorts()) {
        int bits = port.parameter ? AM_PixelRect::truncate(port.parameter->maxValue) : 0;
        // Takes the lowest set bit, then clears it: a maximum of 5 gives rows for 1 and 4. A port
        // without a parameter, or with a maximum below 1, adds none, and bits beyond the limit of
        // rows are dropped.
        for (; bits > 0 && rows_.size() < mostRadioRows; bits &= bits - 1)
            rows_.push_back({port.number, bits & -bits});
    }
    invalidate();
}

bool AM_View_Radio::isOn(const Row& row) const {
    return (AM_PixelRect::truncate(getValue(row.port)) & row.bit) != 0;
}

// Divides by the number of rows, so callers make sure that there is at least one.
AM_Rect AM_View_Radio::getRowRect(std::size_t row) const {
    AM_Rect rect = getBounds();
    rect.height /= static_cast<float>(rows_.size());
    return rect.translated({0.0f, static_cast<float>(row) * rect.height});
}

float AM_View_Radio::getPattern() const {
    uint32_t pattern = 0;
    for (std::size_t row = 0; row < rows_.size(); ++row)
        pattern |= uint32_t{isOn(rows_[row])} << row;
    // With three rows of which the first and third are on, the pattern is 5 of 7, about 0.71.
    // Without rows the divisor would be 0, hence the test below.
    const uint32_t allOn = (1u << rows_.size()) - 1;
    return rows_.empty() ? 0.0f : static_cast<float>(pattern) / static_cast<float>(allOn);
}

bool AM_View_Radio::mouseDown(vec2 point, unsigned modifiers) {
    // Without rows there is no context menu either.
    if (rows_.empty())
        return false;
    if (modifiers & AM_Modifier::secondary) {
        AM_Menu::Menu menu(&viewMan().prompts().getLocale());
        buildMidiLearnActions(menu);
        showContextMenuAt(point, modifiers, std::move(menu));
        return false;
    }
    // In a control 48 high with four rows, each is 12 high, and a point 30 below the top gives
    // 2.5, so row 2. A point on the bottom edge gives 4, which the range test rejects.
    const int index = AM_PixelRect::truncate((point.y - getBounds().y) / getRowRect(0).height);
    if (index >= 0 && index < std::ssize(rows_)) {
        const Row row = rows_[static_cast<std::size_t>(index)];
        const int value = AM_PixelRect::truncate(getParameterValuePointer(row.port).number());
        // Flips this row's bit and leaves the others: a value of 5 and a bit of 4 send 1.
        sendParameterValue(row.port, static_cast<float>(value ^ row.bit));
    }
    return false;
}

void AM_View_Radio::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

void AM_View_Radio::draw(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    drawGraphicSlot(context, getGraphic(backgroundGraphic), bounds);
    drawGraphicSlot(context, getGraphic(foregroundGraphic), bounds, getPattern());
    // With no colour for "on", a single fill serves the whole control, and the state shows in the
    // graphic and captions.
    if (rows_.empty() || !getColour(onColour)) {
        fillWithColour(context, getColour(backgroundColour), bounds);
    } else {
        for (std::size_t row = 0; row < rows_.size(); ++row)
            fillWithColour(context, getColour(isOn(rows_[row]) ? onColour : backgroundColour),
                           getRowRect(row));
    }
    frameWithColour(context, getColour(borderColour), bounds.inset(0.5f));

    const AM_ClipScope clip(context, bounds);
    for (std::size_t row = 0; row < rows_.size(); ++row) {
        const AM_Rect rect = getRowRect(row);
        const bool on = isOn(rows_[row]);
        // The line lies on the upper edge of each row but the first, where the frame already runs.
        if (row > 0 && useColour(context, borderColour))
            context.drawLine({rect.x + 1.0f, rect.y}, {rect.right() - 1.0f, rect.y}, 1.0f);
        if (getColour(textColour))
            drawPlainCaption(context,
                             firstColourOf(*this, {on ? onTextColour : textColour, textColour}),
                             on ? "On" : "Off", rect);
    }
}
