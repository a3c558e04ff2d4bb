/*
 * Shows a number as a level or as a single lamp of a running light, and byte records as marks or
 * as two rows of surround levels. The timer polls the connected ports and asks for a repaint only
 * when the picture would change. Values are limited to the meter's range before they are kept, and
 * draw() works from the kept state alone. The records are polled less often while they stay the
 * same.
 */
#include "AM_View/Controls/values/AM_View_Meter.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueBar.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"

namespace {

constexpr AM_PortKinds meterRecordKinds = PortKind::complex | PortKind::bytes | PortKind::structure;
constexpr AM_PortDescriptor meterPorts[] = {{"Meter Value", PortKind::numbers | PortKind::meter},
                                            {"MultiMeter", meterRecordKinds},
                                            {"SurroundVU", meterRecordKinds}};
constexpr std::string_view meterColours[] = {"Background", "Border", "Value",  "Value2", "Value3",
                                             "Value4",     "Value5", "Value6", "Value7", "Value8"};
constexpr std::string_view meterGraphics[] = {"MeterBackground", "MeterValue", "MeterHandle"};

constexpr std::string_view anyIsYes[] = {"", "Yes"};
constexpr AM_SettingUse updateUse{.menu = "ModuleUpdate", .early = true, .cloned = false};

// An unchanged record is read again on the fifth tick, a changed one on the very next.
constexpr int idleRecordPause = 4;  // ticks
// In units of the value, not of the range.
constexpr float meterTolerance = 0.01f;
constexpr float fallbackMarkDivision = 254.0f;
constexpr float fullSurroundLevel = 15.0f;

}  // namespace

const AM_ControlType AM_View_Meter::type = AM_ControlType::of<AM_View_Meter>("Meter", {64, 12});

AM_View_Meter::AM_View_Meter(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = meterPorts,
                            .colours = meterColours,
                            .graphics = meterGraphics,
                            .flags = ControlFlag::timer});
    // Brings the settings to their defaults, so the descriptions are the one place that states
    // them.
    AM_View_Meter::getPropertyDescriptions().reset();
}

// ---- Values ----

float AM_View_Meter::limit(float value) const {
    return AM_ValueRange{getMinValue(), getMaxValue()}.clamp(value);
}

float AM_View_Meter::positionOf(float value) const {
    return AM_ValueRange{getMinValue(), getMaxValue()}.shareOf(limit(value));
}

// The lamp is lit from its start up to, but not including, its end, so that of two adjoining lamps
// only one is lit. With a start of 0.25 and a range of 0.25, the value 0.3 is 0.05 in and a
// dimming lamp shows 1 - 0.05 / 0.25 = 0.8. No value means dark, also for a value that isn't a
// number or a range of 0.
std::optional<float> AM_View_Meter::findBrightness(float value) const {
    const float distance = value - lampStart_;
    if (!(distance >= 0.0f && distance < lampRange_))
        return std::nullopt;
    return dims_ ? 1.0f - distance / lampRange_ : 1.0f;
}

bool AM_View_Meter::looksAlike(float first, float second) const {
    if (isRunningLight_)
        return findBrightness(first) == findBrightness(second);
    const AM_Graphic* graphic = getGraphic(valueGraphic);
    const auto lastFrame = static_cast<float>(graphic ? graphic->getFrameCount() - 1 : 0);
    if (lastFrame < 1.0f)
        return std::abs(first - second) <= meterTolerance;
    return std::round(lastFrame * positionOf(first)) == std::round(lastFrame * positionOf(second));
}

// Keeps the limited value for painting, while the base class gets the value as it came.
void AM_View_Meter::setParameterValue(int port, const AM_PortValue& value) {
    if (port == valuePort && value.isNumber())
        value_ = limit(value.number());
    AM_ViewControl::setParameterValue(port, value);
}

// While the meter is hidden nothing is polled, and the countdowns stand still too.
void AM_View_Meter::timer() {
    if (!isVisible())
        return;
    pollRecord(marksPort, marks_);
    pollRecord(surroundPort, surround_);
    if (getParamInfo(valuePort))
        pollValue();
}

void AM_View_Meter::pollRecord(Port port, PolledRecord& polled) {
    // The countdown runs only for a connected port, because the second condition isn't evaluated
    // otherwise.
    if (!getParamInfo(port) || --polled.countdown >= 0)
        return;
    const auto record = getParameterValuePointer(port).as<AM_MultiMeterRecord>();
    // Without a record there is nothing new, and the last one stays on display. The division
    // counts as well, since it moves the marks even if their bytes are the same.
    const bool isNew = record && (record->values != polled.record.values ||
                                  record->division != polled.record.division);
    polled.countdown = isNew ? 0 : idleRecordPause;
    if (isNew) {
        polled.record = *record;
        invalidate();
    }
}

void AM_View_Meter::pollValue() {
    const float value = limit(getParameterValuePointer(valuePort).number());
    // Has to be worked out before setParameterValue() overwrites the kept value. A module refresh
    // needs any change at all, even one too small to be seen; a running light never asks for it.
    const bool refreshesModule = updatesModule_ && !isRunningLight_ && value != value_;
    // A value that looks alike isn't kept, so slow changes add up: after 0.500, the value 0.506 is
    // passed over, but 0.512 is compared with 0.500 and gets through.
    if (refreshesModule || !looksAlike(value, value_))
        setParameterValue(valuePort, value);
    if (refreshesModule)
        viewInterface().updateControls(getParamInfo(valuePort)->moduleID);
}

// ---- Painting ----

void AM_View_Meter::draw(AM_Context& context) {
    // From back to front: the face, then lamp or level, then marks and surround levels on top.
    drawPlainFace(context, *this);
    if (getParamInfo(valuePort) && isRunningLight_)
        drawLamp(context);
    else if (getParamInfo(valuePort))
        drawLevel(context);
    if (getParamInfo(marksPort))
        drawMarks(context);
    if (getParamInfo(surroundPort))
        drawSurround(context);
}

void AM_View_Meter::drawLamp(AM_Context& context) {
    const std::optional<float> brightness = findBrightness(value_);
    // A graphic knows only on and off, so dimming shows only without one. It is drawn for a dark
    // lamp too, at 0.
    if (AM_Graphic* graphic = getGraphic(valueGraphic)) {
        graphic->drawScaled(context, getBounds(), brightness ? 1.0f : 0.0f);
    } else if (brightness) {
        if (const AM_Colour* colour = getColour(valueColour)) {
            context.setColourObject(colour, *brightness);
            context.fillRect(getBounds().inset(1.0f));
        }
        // The handle takes the brightness as its position, so without dimming it stands at the
        // full end while the lamp is lit.
        drawHandle(context, *brightness);
    }
}

void AM_View_Meter::drawLevel(AM_Context& context) {
    const float level = positionOf(value_);
    // Graphic, bar and handle are independent layers, and a skin may use several at once. The
    // graphic and the handle take the share of the range; the bar gets the value and the range.
    drawGraphicSlot(context, getGraphic(valueGraphic), getBounds(), level);
    fillWithColour(
        context, getColour(valueColour),
        makeValueBar(getBounds().inset(1.0f), isVertical_, {getMinValue(), getMaxValue()}, value_));
    drawHandle(context, level);
}

void AM_View_Meter::drawHandle(AM_Context& context, float position) {
    if (AM_Graphic* handle = getGraphic(handleGraphic)) {
        // Keeps a handle that is larger than the meter, or stands at its end, from painting over
        // its neighbours.
        const AM_ClipScope clip(context, getBounds());
        handle->drawScaled(context, placeHandle(getBounds(), isVertical_, *handle, position));
    }
}

// Each byte is one line across the meter, one unit thick, at its share of the division. A division
// below 1 is replaced, which also avoids dividing by zero.
void AM_View_Meter::drawMarks(AM_Context& context) {
    const AM_MultiMeterRecord& record = marks_.record;
    const float division =
        record.division >= 1 ? static_cast<float>(record.division) : fallbackMarkDivision;
    const AM_Rect& bounds = getBounds();
    context.setColourObject(nullptr);
    int slot = valueColour;
    for (const uint8_t mark : record.values) {
        // The slot moves on for an absent mark too, so each place in the record keeps its colour:
        // in the record 10, none, 20 the last mark uses the third value colour.
        useColour(context, slot++);  // without one of its own, that of the mark before
        if (mark == AM_MultiMeterRecord::noMark)
            continue;
        // A byte of 127 with a division of 254 gives 0.5; in a meter 101 high the line lies 50
        // below the top. Bytes above the division stay at the end. Taking 1 off the length keeps
        // the line inside at both ends.
        const float position = std::min(mark / division, 1.0f);
        if (isVertical_)
            context.fillRect({bounds.x, bounds.y + (1.0f - position) * (bounds.height - 1.0f),
                              bounds.width, 1.0f});
        else
            context.fillRect(
                {bounds.x + position * (bounds.width - 1.0f), bounds.y, 1.0f, bounds.height});
    }
}

// Each byte fills one column with two cells, the high four bits above and the low four below: 0xF8
// shows 15 / 15 on top and 8 / 15 underneath.
void AM_View_Meter::drawSurround(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    const auto columns = static_cast<float>(surround_.record.values.size());
    const AM_ClipScope clip(context, bounds);
    // Rounding up leaves no gaps between the columns but may run past the edge, which the clip
    // cuts off: 5 columns in a width of 64 are 13 each, 65 together.
    AM_Rect cell{bounds.x, bounds.y, std::ceil(bounds.width / columns),
                 std::floor(bounds.height / 2.0f)};
    for (const uint8_t levels : surround_.record.values) {
        drawGraphicSlot(context, getGraphic(valueGraphic), cell,
                        static_cast<float>(levels >> 4) / fullSurroundLevel);
        drawGraphicSlot(context, getGraphic(valueGraphic), cell.translated({0.0f, cell.height}),
                        static_cast<float>(levels & 0xF) / fullSurroundLevel);
        cell.x += cell.width;
    }
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_View_Meter::getPropertyDescriptions() {
    // Start and range of the lamp are marked as written only while the running light is on.
    const AM_SettingUse lampUse{.early = true, .written = isRunningLight_};
    return {
        {"direction", isVertical_, directionNames, false, directionUse},
        {"ModuleUpdate", updatesModule_, anyIsYes, false, updateUse},
        {"Dimming", dims_, anyIsYes, false, switchInMenu("Dimming")},
        {"RunningLight", isRunningLight_, anyIsYes, false, switchInMenu("RunningLight")},
        {"runningStep", lampStart_, 0, 1, 0, 0.01f, lampUse},
        {"runningRange", lampRange_, 0, 1, 1, 0.01f, lampUse},
    };
}

// Lets a row of lamps grow by cloning: the clone listens to the same parameter and starts where
// this lamp ends. From a start of 0 and a range of 0.25 the clone starts at 0.25, and a clone of
// that at 0.5 if its range is the same. The cast needs the clone to be a meter.
void AM_View_Meter::copySettingsTo(AM_ViewControl& clone) {
    if (!isRunningLight_)
        return;
    auto& copy = static_cast<AM_View_Meter&>(clone);
    copy.connectParameterPort(valuePort, getParamInfo(valuePort));
    copy.lampStart_ = lampStart_ + lampRange_;
}
