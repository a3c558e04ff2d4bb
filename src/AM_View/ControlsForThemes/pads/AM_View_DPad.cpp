/*
 * Shows the name and picture of the current choice and lets four arrows move through a table of
 * choices. A press finds the arrow, reads the table and the coordinate afresh from their ports,
 * and asks the table for the next cell. Clicks on an arrow and clicks on a state button with a
 * coordinate both end in choose(), which sends the coordinate and then the value. Places are
 * worked out from the graphics whenever they are needed, so painting and hit testing agree.
 */
#include "AM_View/ControlsForThemes/pads/AM_View_DPad.h"

#include "AM_View/Controls/buttons/AM_StateButton.h"
#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

namespace AM_View_DPad {

namespace {

constexpr AM_PortDescriptor dPadPorts[] = {{"Mode", PortKind::integer | PortKind::target},
                                           {"Coord", recordPortKinds | PortKind::bytes},
                                           {"Matrix", recordPortKinds | PortKind::bytes}};
constexpr std::string_view dPadColours[] = {"Text"};
// The names and the places below follow the order of GraphicSlot, whose numbers index both.
constexpr std::string_view dPadGraphics[] = {"Background", "Value", "Up", "Down", "Left", "Right"};
// Where each graphic stands, in shares of the room that it leaves.
constexpr vec2 dPadPlaces[] = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0},
                               {0.5f, 1},    {0, 0.5f},    {1, 0.5f}};
constexpr int dPadArrows[] = {Control::upGraphic, Control::downGraphic, Control::leftGraphic,
                              Control::rightGraphic};

// Cuts at the first underscore, so only the part behind it can have more of them to turn into
// spaces. A name without any, such as "Sine", comes back as both lines.
std::pair<std::string, std::string> splitIntoLines(std::string_view name) {
    const std::size_t joint = name.find('_');
    std::string upper(joint == name.npos ? name : name.substr(joint + 1));
    std::ranges::replace(upper, '_', ' ');
    return {upper, std::string(name.substr(0, joint))};
}

}  // namespace

const AM_ControlType Control::type = AM_ControlType::of<Control>("DPad", {64, 64});

Control::Control(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ChoiceControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = dPadPorts, .colours = dPadColours, .graphics = dPadGraphics});
    // The wrap flag and the text margin have no initialisers in the class and rely on this for
    // their first values.
    padProperties().reset();
}

AM_Properties Control::padProperties() {
    return {{"Wrap Table", wraps_, false}, {"TextVMargin", textMargin_, 0, 99, 0, 1}};
}

AM_Properties Control::getPropertyDescriptions() {
    return AM_ChoiceControl::getPropertyDescriptions() + padProperties();
}

// ---- Names ----

void Control::choiceChanged() {
    // A value without a name clears both lines.
    std::tie(upperText_, lowerText_) =
        splitIntoLines(getOwnNames().nameOf(getWholeValue()).value_or(""));
}

void Control::showParameterValue(int port, const AM_PortValue& value) {
    const auto name = getOwnNames().nameOf(roundToInt(value.number()));
    // Other ports, and values that have no name, are shown in the way of the base class.
    if (port != valuePort || !name) {
        AM_ChoiceControl::showParameterValue(port, value);
        return;
    }
    const auto [upper, lower] = splitIntoLines(*name);
    // "Env_1_Amp" is shown as "1 Amp Env". Equal lines mean a name without an underscore, which
    // would otherwise appear twice.
    showInInfoLine(*this, *getParamInfo(), upper == lower ? upper : upper + " " + lower);
}

// ---- Places ----

void Control::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_ViewInitialized>())
        takeSizeOfBackground();
    AM_ChoiceControl::receiveMessage(sender, message);
}

void Control::setGraphic(AM_Graphic* graphic, int slot) {
    AM_ChoiceControl::setGraphic(graphic, slot);
    // Runs for a change of any slot, which does no harm, as the size depends on the background
    // alone.
    takeSizeOfBackground();
}

void Control::takeSizeOfBackground() {
    if (AM_Graphic* background = getGraphic(backgroundGraphic)) {
        // Invalidated before and after the change, so that both the old and the new area are
        // painted again.
        invalidate();
        setSize({background->getWidth(), background->getHeight()});
        invalidate();
    }
}

std::optional<AM_Rect> Control::placeGraphic(int slot) const {
    AM_Graphic* graphic = getGraphic(slot);
    if (!graphic)
        return std::nullopt;
    const AM_Rect& bounds = getBounds();
    const vec2 size{graphic->getWidth(), graphic->getHeight()};
    // The room is what the graphic leaves free. An arrow 16 wide in a control 64 wide leaves 48: a
    // share of 0.5 puts it 24 from the left, and a share of 1 puts it at 48, flush with the right
    // edge.
    const vec2 room = bounds.size() - size;
    return AM_Rect{bounds.x + room.x * dPadPlaces[slot].x, bounds.y + room.y * dPadPlaces[slot].y,
                   size.x, size.y};
}

std::optional<AM_Rect> Control::placeText() const {
    const std::optional<AM_Rect> left = placeGraphic(leftGraphic);
    const std::optional<AM_Rect> up = placeGraphic(upGraphic);
    // The left and the up arrow alone set the margins, so without either of them there is no text,
    // and no zone for it that would hide an arrow from the mouse.
    return left && up ? std::optional(getBounds().inset(left->width, up->height)) : std::nullopt;
}

// Text and picture lie over the arrows.
std::optional<int> Control::findArrow(vec2 point) const {
    const auto holds = [point](std::optional<AM_Rect> zone) {
        return zone && zone->contains(point);
    };
    if (holds(placeText()) || holds(placeGraphic(valueGraphic)))
        return std::nullopt;
    for (const int arrow : dPadArrows) {
        if (holds(placeGraphic(arrow)))
            return arrow;
    }
    return std::nullopt;
}

// ---- The mouse ----

bool Control::mouseDown(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary) {
        AM_Menu::Menu menu(&viewMan().prompts().getLocale());
        buildMidiLearnActions(menu);
        showContextMenuAt(point, modifiers, std::move(menu));
        return false;
    }
    // Also set when no arrow is hit, which clears an earlier press.
    pressedArrow_ = findArrow(point);
    invalidate();
    if (!pressedArrow_)
        return true;
    const AM_ValueTable table(getParameterValuePointer(tablePort));
    // The coordinate on the port comes first; position_ only steps in when the port holds no such
    // record.
    const AM_ValueTable::Coord start =
        getParameterValuePointer(coordPort).as<AM_ValueTable::Coord>().value_or(position_);
    const int direction = pressedArrow_ == upGraphic || pressedArrow_ == leftGraphic ? -1 : 1;
    // Relies on the order of GraphicSlot, where up and down come before left and right. The arrow
    // is known to be set here; an empty optional would count as less than any slot and step
    // through the rows.
    if (const auto next = pressedArrow_ <= downGraphic ? table.stepRow(start, direction, wraps_)
                                                       : table.stepColumn(start, direction, wraps_))
        choose(table, *next);
    return true;
}

void Control::choose(const AM_ValueTable& table, AM_ValueTable::Coord position) {
    // A step to another row can land on a cell of 0, which has no entry; then neither port
    // changes.
    const std::optional<AM_ValueTable::Span> entry = table.findCellSpan(position);
    if (!entry)
        return;
    // Keeps the cell that was reached and not the anchor of its entry. After a step down from
    // column 2 onto an entry that spans columns 0 to 3, the next step down still follows column 2.
    position_ = position;
    sendParameterValue(coordPort, AM_PortValue::record(position));
    send(entry->value);
}

void Control::cancelTracking() {
    // Cleared before the repaint, so that the arrow is drawn released; letting go of the mouse
    // ends here too.
    pressedArrow_.reset();
    invalidate();
}

void Control::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

bool Control::mouseDown(AM_ViewControl& sender, vec2, unsigned) {
    // Any other sender, and a state button without a coordinate, gets true and changes nothing
    // here.
    const auto* button = dynamic_cast<AM_StateButton::Control*>(&sender);
    const auto* position = button ? button->getUserData<AM_ValueTable::Coord>(coordKey) : nullptr;
    if (!position)
        return true;
    // Must come before choose(), which changes two ports.
    pushUndoOfAllPorts(*this);
    choose(AM_ValueTable(getParameterValuePointer(tablePort)), *position);
    return false;
}

// ---- Painting ----

void Control::draw(AM_Context& context) {
    if (isHiddenAtDefault())
        return;
    const AM_ClipScope inside(context, getBounds());
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    if (const std::optional<AM_Rect> zone = placeGraphic(valueGraphic))
        drawGraphicSlot(context, getGraphic(valueGraphic), *zone,
                        unitRange.clamp(getRange().shareOf(static_cast<float>(getWholeValue()))));
    if (const std::optional<AM_Rect> zone = placeText(); zone && useColour(context, textColour))
        drawTexts(context, *zone);
    // The pressed arrow is drawn with 1 and the others with 0; without a press the empty optional
    // equals none of them.
    for (const int arrow : dPadArrows) {
        if (const std::optional<AM_Rect> zone = placeGraphic(arrow))
            drawGraphicSlot(context, getGraphic(arrow), *zone,
                            arrow == pressedArrow_ ? 1.0f : 0.0f);
    }
}

void Control::drawTexts(AM_Context& context, const AM_Rect& zone) const {
    const float size = getFontSize();
    // Each line gets a box of twice the font size in height. With size 10, no margin and no font
    // offset, a zone from 20 to 60 has its upper box from 15 to 35 and its lower one from 50 to
    // 70. A larger margin moves both lines towards the middle.
    const auto drawLine = [&](std::string_view text, float y) {
        context.drawText(text, {zone.x, y + getFontVOffset(), zone.width, 2 * size},
                         AM_TextAlignment::centre, true);
    };
    useFont(context);
    drawLine(upperText_, zone.y - size / 2 + textMargin_);
    drawLine(lowerText_, zone.bottom() - size - textMargin_);
}

}  // namespace AM_View_DPad
