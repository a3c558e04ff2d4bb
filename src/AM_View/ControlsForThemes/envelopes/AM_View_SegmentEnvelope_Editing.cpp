// The segment envelope under mouse, wheel and keys.
#include "AM_View/Controls/common/AM_EditedRecord.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_SegmentEnvelope.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "Platform/AM_Input.h"

namespace {

// What a tool changes. The pointer's way over the control's height changes it by 1.
struct SegmentField {
    AM_View_SegmentEnvelope::Tool tool;
    SegmentEnvelopeRecord::Field<float> SegmentEnvelopeRecord::*values;
    AM_ValueRange range;
    std::string_view label;
    float shownFactor;
};

const SegmentField* findSegmentField(AM_View_SegmentEnvelope::Tool tool) {
    using Tool = AM_View_SegmentEnvelope::Tool;
    using Record = SegmentEnvelopeRecord;
    static constexpr SegmentField fields[] = {
        {Tool::maxLevel, &Record::maxLevel, {0, 1}, "Max", 100},
        {Tool::minLevel, &Record::minLevel, {0, 1}, "Min", 100},
        {Tool::curve, &Record::curve, {-1, 1}, "Curve", 100},
        {Tool::ratchet, &Record::ratchet, {1, Record::maximumRatchet}, "Ratchet", 1},
    };
    const SegmentField* found = std::ranges::find(fields, tool, &SegmentField::tool);
    return found != std::end(fields) ? found : nullptr;
}

// A taller control gives finer steps.
float roundForHeight(float value, float height) {
    const float steps = height < 200.0f ? 100.0f : height < 400.0f ? 200.0f : 400.0f;
    return std::floor(value * steps + 0.5f) / steps;
}

}  // namespace

// ---- Hovering ----

bool AM_View_SegmentEnvelope::handleMouseMove(vec2 previous, vec2 point) {
    mouseMove(previous, point);
    return true;
}

void AM_View_SegmentEnvelope::mouseMove(vec2, vec2 point) {
    const int segment = findSegmentAt(point);
    const Tool tool = hitTestTool(point, segment);
    if (segment != hoverSegment_ || tool != hoverTool_)
        invalidate();
    hoverSegment_ = segment;
    hoverTool_ = tool;
}

void AM_View_SegmentEnvelope::mouseLeave(vec2, vec2) {
    hoverSegment_ = -1;
    invalidate();
}

// ---- Presses and drags ----

// The base notes only this control's own port.
void AM_View_SegmentEnvelope::noteSourceForUndo() {
    if (&getSender() != this)
        getSender().pushParameterUndo(envelopePort);
}

// A click beside the segment that a magnifier shows edits nothing, and moves the magnifier there.
bool AM_View_SegmentEnvelope::leadsMagnifierAway(int position) {
    if (!source_ || position == getMagnifyStep())
        return false;
    if (position >= 0)
        setMagnifyStep(position);
    return true;
}

bool AM_View_SegmentEnvelope::mouseDown(vec2 point, unsigned modifiers) {
    mouseLeave(point, point);
    drag_ = {};
    const int position = findSegmentAt(point);
    if (leadsMagnifierAway(position) || position < 0)
        return false;
    noteSourceForUndo();

    const bool isSecondary = modifiers & AM_Modifier::secondary;
    if (isSecondary && usage().shapeMenu) {
        showShapeMenu(position, point);
        return false;
    }
    Tool tool = isSecondary && usage().dragRatchet ? Tool::ratchet : hitTestTool(point, position);
    if (tool == Tool::none)
        tool = usage().dragCurve ? Tool::curve : magnifier_ ? Tool::magnify : Tool::none;
    beginDrag(tool, position);
    if (tool == Tool::magnify)
        mouseDrag(point);
    return tool != Tool::none;
}

void AM_View_SegmentEnvelope::beginDrag(Tool tool, int position) {
    const Record& record = shownRecord();
    const SegmentField* field = findSegmentField(tool);
    const bool isHandle = tool == Tool::maxLevel || tool == Tool::minLevel;
    drag_ = {
        .tool = tool,
        .segment = position,
        .startValue = field ? (record.*field->values)[position]
                            : static_cast<float>(record.shape[position]) + 0.5f,
        .followsPointer = tool == Tool::magnify || (isHandle && usage().paintLevels),
        .isReversed = tool == Tool::curve && record.minLevel[position] > record.maxLevel[position],
    };
}

void AM_View_SegmentEnvelope::mouseDrag(vec2 point) {
    constexpr AM_ValueRange shapeRange{0.0f, Record::numShapes - 0.001f};
    const int position = drag_.followsPointer ? findSegmentAt(point, true) : drag_.segment;
    if (position < 0)
        return;
    const float height = getBounds().height;
    const float rise = safeDivide(getMouseDownPoint().y - point.y, height);
    const float value =
        roundForHeight(drag_.startValue + (drag_.isReversed ? -rise : rise), height);

    if (const SegmentField* field = findSegmentField(drag_.tool)) {
        (shownRecord().*field->values)[position] = field->range.clamp(value);
        sendRecord();
        showValueInfo(field->label, field->range.clamp(value) * field->shownFactor);
    } else if (drag_.tool == Tool::shape) {
        setShape(position, static_cast<int>(shapeRange.clamp(value)));
        showValueInfo("Shape", shapeRange.clamp(value));
    } else if (drag_.tool == Tool::magnify) {
        setMagnifyStep(position);
    }
}

void AM_View_SegmentEnvelope::showShapeMenu(int position, vec2 point) {
    static constexpr std::string_view names[] = {"Saw", "Square", "Triangle"};
    viewMan().menus().beginMenu(this, point);
    for (int shape = 0; shape < Record::numShapes; ++shape) {
        addMenuAction(
            *this, names[shape], [this, position, shape] { setShape(position, shape); },
            AM_Menu::checkMark(shownRecord().shape[position] == shape));
    }
    viewMan().menus().popupMenu();
}

// Reverses the segment; in a magnifier it straightens it.
void AM_View_SegmentEnvelope::mouseDoubleClick(vec2 point, unsigned) {
    const int position = findSegmentAt(point);
    if (leadsMagnifierAway(position) || position < 0)
        return;
    getSender().pushParameterUndo(envelopePort);
    Record& record = shownRecord();
    if (source_)
        record.curve[position] = 0.0f;
    else
        std::swap(record.maxLevel[position], record.minLevel[position]);
    sendRecord();
}

// ---- The wheel and the keys ----

void AM_View_SegmentEnvelope::beginWheelGesture() {
    AM_ViewControl::beginWheelGesture();
    if (!isMouseGestureActive())
        noteSourceForUndo();
}

void AM_View_SegmentEnvelope::mouseWheel(int step, unsigned modifiers) {
    constexpr float coarseRatchetStep = 0.1f;
    constexpr float fineRatchetStep = 0.01f;
    const int position = findSegmentAt(viewMan().pointer().getLastMousePoint());
    const int direction = step >= 1 ? 1 : -1;
    if (position < 0)
        return;
    if (usage().wheelShape) {
        setShape(position, (shownRecord().shape[position] + direction + Record::numShapes) %
                               Record::numShapes);
        showValueInfo("Shape", static_cast<float>(direction));
    } else if (usage().wheelRatchet) {
        const float size = modifiers & AM_Modifier::shift ? fineRatchetStep : coarseRatchetStep;
        float& ratchet = shownRecord().ratchet[position];
        ratchet = std::clamp(ratchet + static_cast<float>(direction) * size, 1.0f,
                             Record::maximumRatchet);
        sendRecord();
        showValueInfo("Ratchet", ratchet);
    }
}

bool AM_View_SegmentEnvelope::handleKeyEvent(char32_t key, unsigned modifiers) {
    if (key == AM_Key::backspace || key == AM_Key::enter || key == '+' || key == '-') {
        AM_EditedRecord::noteKeyEdit(*this, getNumPorts());
        return true;
    }
    if ((key != AM_Key::left && key != AM_Key::right) || !(modifiers & AM_Modifier::control))
        return AM_ViewControl::handleKeyEvent(key, modifiers);
    const int direction = key == AM_Key::left ? -1 : 1;
    if (const std::optional<int> next = shownRecord().findNeighbour(selectedSegment_, direction))
        setMagnifyStep(*next);
    return true;
}
