// The segment envelope's port, listeners and properties, its link to a magnifier and its layout.
#include "AM_View/ControlsForThemes/envelopes/AM_View_SegmentEnvelope.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_EditedRecord.h"
#include "AM_View/ControlsForThemes/envelopes/PartnerMenu.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/ScopedFlag.h"

namespace {

constexpr AM_PortDescriptor segmentPorts[] = {{"Envelope", PortKind::complex | PortKind::bytes}};
// The order is that of the shape numbers: a listener's index is compared with the record's shape
// and stored as it.
constexpr AM_PortDescriptor segmentListeners[] = {{"Saw Shape", PortKind::numbers},
                                                  {"Square Shape", PortKind::numbers},
                                                  {"Triangle Shape", PortKind::numbers}};
// The order must match ColourSlot, which has no name for "Fill" at index 6 and therefore sets
// toolColour to 7.
constexpr std::string_view segmentColours[] = {"Background",   "Border", "SeglineLeft",
                                               "SeglineRight", "Line",   "LineSelected",
                                               "Fill",         "Tool",   "ToolSelected"};
constexpr std::string_view segmentGraphics[] = {"Background"};
constexpr std::string_view usageProfileNames[] = {"select only", "level+select", "hover tools",
                                                  "mouse all", "mouse+menu"};
constexpr std::string_view magnifierRecord = "magnifier";

}  // namespace

const AM_ControlType AM_View_SegmentEnvelope::type =
    AM_ControlType::of<AM_View_SegmentEnvelope>("SegmentEnvelope", {400, 100});

AM_View_SegmentEnvelope::AM_View_SegmentEnvelope(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = segmentPorts,
                            .listeners = segmentListeners,
                            .colours = segmentColours,
                            .graphics = segmentGraphics,
                            .flags = ControlFlag::timer});
    // The members behind the properties have no initialisers in the class, so they depend on this
    // reset. The qualified name makes it plain that a derived class's override is not reached from
    // the constructor.
    AM_View_SegmentEnvelope::getPropertyDescriptions().reset();
    setWantsWheelGestures(true);
}

// ---- Properties ----

AM_Properties AM_View_SegmentEnvelope::getPropertyDescriptions() {
    return {
        {"usage profile", usageProfile_, usageProfileNames, 2},
        {"handle width", handleWidth_, 8, 100, 20, 1},
        {"handle height", handleHeight_, 4, 100, 10, 1},
        {"tool size", toolSize_, 10, 100, 10, 1},
        {"magnify inset", magnifyInset_, 0, 200, 40, 1},
        {"hexagonClip", hexagonClip_, 0, 50, 0, 0.1f},
        {magnifierRecord, magnifier_, {}},
    };
}

const AM_View_SegmentEnvelope::Usage& AM_View_SegmentEnvelope::usage() const {
    // The rows follow the order of usageProfileNames; the assertion compares only the number of
    // both, so reorder them together.
    static constexpr Usage profiles[] = {
        {.hoverHighlight = true},
        {.hoverHighlight = true, .levelHandles = true, .paintLevels = true},
        {.levelHandles = true, .hoverTools = true, .paintLevels = true},
        {.levelHandles = true, .dragCurve = true, .dragRatchet = true, .wheelShape = true},
        {.levelHandles = true, .dragCurve = true, .shapeMenu = true, .wheelRatchet = true},
    };
    static_assert(std::size(profiles) == std::size(usageProfileNames));
    // A number out of range takes the nearest profile: 7 gives the last one, -1 the first.
    return profiles[std::clamp<int>(usageProfile_, 0, std::size(profiles) - 1)];
}

// The link has two ends, and its setter keeps both.
void AM_View_SegmentEnvelope::setProperty(std::string_view name, int id, std::string_view value) {
    // An unknown name leaves the link as it is, while the name of a control of another class fails
    // the cast and so removes the link.
    if (name != magnifierRecord)
        AM_ViewControl::setProperty(name, id, value);
    else if (AM_ViewControl* named = viewMan().tree().findControl(value))
        setMagnifier(dynamic_cast<AM_View_SegmentEnvelope*>(named));
}

void AM_View_SegmentEnvelope::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    // A control that is itself a magnifier is not offered one, which keeps the menu from building
    // chains.
    if (!source_)
        addPartnerMenu(*this, "Magnified View", magnifier_.get(),
                       [this](AM_View_SegmentEnvelope* magnifier) { setMagnifier(magnifier); });
}

// ---- The record ----

void AM_View_SegmentEnvelope::connectParameterPort(int port, const ParamInfo* parameter) {
    // A parameter that does not fit the record is ignored, and the base class never hears of it.
    if (AM_EditedRecord::fits(*this, parameter, sizeof(Record)))
        AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_SegmentEnvelope::setParameterValue(int port, const AM_PortValue& value) {
    if (port == envelopePort && value) {
        // For a magnifier this writes into the record of its source, so both partners show the new
        // value at once.
        shownRecord().read(value);
        ownRecord_ = shownRecord();  // a magnifier falls back on it when its source goes
        AM_ViewControl::setParameterValue(port, value);
        invalidateAll();
    }
    // The buttons are brought up to date even if the value was empty or meant for another port.
    updateListeners();
}

void AM_View_SegmentEnvelope::timer() {
    // The parameter's bytes are polled for changes. Only a record that differs goes through
    // setParameterValue, so an unchanged one causes no redraw.
    if (getPort(envelopePort)->isBoundTo(PortKind::bytes)) {
        Record polled = shownRecord();
        polled.read(getParameterValuePointer(envelopePort));
        if (polled != shownRecord())
            setParameterValue(envelopePort, AM_PortValue::record(polled));
    }
    // A visible magnifier needs a segment to show, so it takes position 0 while none is selected.
    if (source_ && selectedSegment_ < 0 && isVisible())
        setMagnifyStep(0);
}

// A magnifier without a parameter of its own edits through the port of its source.
AM_View_SegmentEnvelope& AM_View_SegmentEnvelope::getSender() {
    return source_ && !getParamInfo(envelopePort) ? *source_ : *this;
}

void AM_View_SegmentEnvelope::sendRecord() {
    // Whichever partner acts as sender, the record is the same, since both show the one of the
    // source.
    AM_EditedRecord::send(getSender(), envelopePort, AM_PortValue::record(shownRecord()));
}

void AM_View_SegmentEnvelope::invalidateAll() {
    for (AM_View_SegmentEnvelope* control : {this, source_.get(), magnifier_.get()}) {
        if (control)
            control->invalidate();
    }
}

void AM_View_SegmentEnvelope::showValueInfo(std::string_view label, float value) {
    AM_EditedRecord::showField(getSender(), envelopePort, label, AM_STD::toText("%f", value));
}

// ---- The buttons of the shapes ----

// Those of both partners.
void AM_View_SegmentEnvelope::updateListeners() {
    for (AM_View_SegmentEnvelope* control : {this, source_.get(), magnifier_.get()}) {
        // Setting a button may report back through listenerValueChanged, which would come here
        // again. The flag breaks that circle, for each control on its own.
        if (!control || control->isUpdatingListeners_)
            continue;
        const ScopedFlag updating(control->isUpdatingListeners_, true);
        const int selected = control->selectedSegment_;
        for (int shape = 0; shape < Record::numShapes; ++shape) {
            // Without a selected segment all the buttons go off.
            const bool isOn = selected >= 0 && control->shownRecord().shape[selected] == shape;
            if (const AM_Port* button = control->getListenedPort(shape))
                button->owner->setParameterValue(button->number, isOn ? 1.0f : 0.0f);
        }
    }
}

void AM_View_SegmentEnvelope::listenerValueChanged(int listener, const AM_PortValue& value) {
    if (isUpdatingListeners_)
        return;
    // A button switched off changes no shape. The closing updateListeners puts it right, so the
    // button of the current shape comes back on, and one pressed without a selected segment goes
    // off.
    if (value.number() != 0.0f && selectedSegment_ < 0) {
        AM_STD::trace("AM_View_SegmentEnvelope::listenerValueChanged but selectedSegment is -1");
    } else if (value.number() != 0.0f && shownRecord().shape[selectedSegment_] != listener) {
        // The undo step must be taken before setShape overwrites the record.
        getSender().pushParameterUndo(envelopePort);
        setShape(selectedSegment_, listener);
    }
    updateListeners();
}

void AM_View_SegmentEnvelope::setShape(int position, int shape) {
    shownRecord().shape[position] = shape;
    sendRecord();
}

// ---- The magnifier ----

void AM_View_SegmentEnvelope::setMagnifier(AM_View_SegmentEnvelope* magnifier) {
    // The old partners are invalidated while the links still lead to them; a magnifier that is let
    // go must be redrawn with its own record.
    invalidateAll();
    if (magnifier_)
        magnifier_->source_.reset();
    // A control cannot magnify itself; naming it removes the link.
    magnifier_ = magnifier != this ? magnifier : nullptr;
    if (!magnifier_)
        return;
    // A magnifier has one source, so an earlier one must give it up. If the same magnifier is set
    // again, its source_ was emptied above, and this does not clear the link just made.
    if (magnifier->source_)
        magnifier->source_->magnifier_.reset();
    magnifier->source_ = this;
    magnifier->selectedSegment_ = selectedSegment_;
    magnifier->invalidate();
}

// Selects the segment in both partners, and brings the magnifier into view.
void AM_View_SegmentEnvelope::setMagnifyStep(int position) {
    // Either partner may call this. The magnifier is found first, and its source is then reached
    // through it.
    const AM_ControlRef<AM_View_SegmentEnvelope> magnifier = source_ ? this : magnifier_.get();
    if (!magnifier)
        return;
    magnifier->selectedSegment_ = magnifier->source_->selectedSegment_ = position;
    invalidateAll();
    updateListeners();
    magnifier->ensureVisible();
}

// ---- Layout ----

// A magnifier's group fills it between two insets, in which its neighbours show.
AM_View_SegmentEnvelope::Columns AM_View_SegmentEnvelope::getColumns() const {
    const AM_Rect& bounds = getBounds();
    if (!source_)
        return {bounds.x, bounds.width / Record::numPositions};
    // The inset takes at most a quarter of the width on each side, so at least half is left for
    // the group: 100 pixels with an inset of 40 use 25 and keep 50. The inner maximum keeps the
    // limit from going below 0.
    const float inset = AM_EditedRecord::limit(magnifyInset_, 0, std::max(bounds.width / 4, 0.0f));
    const float width = (bounds.width - 2 * inset) / Record::groupSize;
    // The integer division rounds down to the first position of the group; with groups of 4,
    // position 6 would give 4.
    const int groupStart = getMagnifyStep() / Record::groupSize * Record::groupSize;
    // The left edge is that of position 0, which may lie far outside the bounds. It is shifted so
    // that the group's first position starts right after the inset.
    return {bounds.x + inset - static_cast<float>(groupStart) * width, width};
}

AM_Rect AM_View_SegmentEnvelope::getSegmentRect(int position) const {
    const Columns columns = getColumns();
    // A segment can span several positions, and in a magnifier its rectangle may reach beyond the
    // bounds.
    return {columns.left + static_cast<float>(position) * columns.width, getBounds().y,
            static_cast<float>(shownRecord().segmentWidth(position)) * columns.width,
            getBounds().height};
}

int AM_View_SegmentEnvelope::findSegmentAt(vec2 point, bool byXOnly) const {
    for (int position = 0; position < Record::numPositions; ++position) {
        if (!shownRecord().segmentActive(position))
            continue;
        const AM_Rect rect = getSegmentRect(position);
        // With byXOnly the height is ignored, so a pointer above or below the control still finds
        // a segment. The right edge is excluded, as it is where the next position begins.
        if (byXOnly ? point.x >= rect.x && point.x < rect.right() : rect.contains(point))
            return position;
    }
    return -1;
}

AM_Rect AM_View_SegmentEnvelope::getToolRect(Tool tool, int position) const {
    const AM_Rect segment = getSegmentRect(position);
    const auto placeHandle = [&](float left, float level) {
        // Level 1 puts the handle at the top and 0 at the bottom, always wholly inside the
        // segment. At a height of 100 and a handle height of 10, level 0.25 lies 67.5 below the
        // top.
        return AM_Rect{left, segment.y + (segment.height - handleHeight_) * (1.0f - level),
                       handleWidth_, handleHeight_};
    };
    if (tool == Tool::maxLevel)
        return placeHandle(segment.x, shownRecord().maxLevel[position]);
    if (tool == Tool::minLevel)
        return placeHandle(segment.right() - handleWidth_, shownRecord().minLevel[position]);

    constexpr int numSquares = 3;
    // The squares share the height with equal gaps above, between and below. For a height of 100
    // and a size of 10 the gap is 17.5, and the squares start at 17.5, 45 and 72.5.
    const float gap = (segment.height - numSquares * toolSize_) / (numSquares + 1);
    // The row comes from the enum's order, so shape, curve and ratchet must stay consecutive.
    const auto row = static_cast<float>(static_cast<int>(tool) - static_cast<int>(Tool::shape));
    return {segment.centre().x - toolSize_ / 2, segment.y + gap + row * (gap + toolSize_),
            toolSize_, toolSize_};
}

AM_View_SegmentEnvelope::Tool AM_View_SegmentEnvelope::hitTestTool(vec2 point, int position) const {
    constexpr float handleSlack = 4.0f;
    if (!shownRecord().segmentActive(position) || !getSegmentRect(position).contains(point))
        return Tool::none;
    // Where tools overlap the first in drawnTools wins, so the level handles go before the
    // squares.
    for (const Tool tool : drawnTools) {
        // Handles are low and get 4 pixels more above and below, though not beyond the segment,
        // which was tested first.
        const float slack = tool <= Tool::minLevel ? handleSlack : 0.0f;
        if (usage().offers(tool) && getToolRect(tool, position).inset(0, -slack).contains(point))
            return tool;
    }
    return Tool::none;
}
