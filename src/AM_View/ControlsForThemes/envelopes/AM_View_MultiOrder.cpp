// The order strip's link to its client, its animation and its picture.
#include "AM_View/ControlsForThemes/envelopes/AM_View_MultiOrder.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_Multipoint.h"
#include "AM_View/ControlsForThemes/envelopes/PartnerMenu.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewResources.h"

#include <bit>

namespace {

// The strip reads none of them.
constexpr AM_PortDescriptor stripPorts[] = {
    {"Curve", PortKind::of(ParamKind::complex, WaveSet::curvesType)},
    {"Cluster", PortKind::of(ParamKind::complex, WaveSet::valuesType)},
    {"Select", PortKind::continuous},
    {"Mode", PortKind::integer},
};
// ColourSlot counts into this list, so the order must match it: SelectBorder stands at index 5,
// the value given to selectColour, and TweenBorder at 6, where rangeColour follows. Dot, Line and
// Text are not drawn here but hold those two in place.
constexpr std::string_view stripColours[] = {"Background", "Border",       "Dot",        "Line",
                                             "Text",       "SelectBorder", "TweenBorder"};
constexpr std::string_view stripGraphics[] = {"Background"};
constexpr std::string_view stripClientRecord = "clientmultipoint";

}  // namespace

const AM_ControlType AM_View_MultiOrder::type =
    AM_ControlType::of<AM_View_MultiOrder>("MultiOrder", {400, 24});

AM_View_MultiOrder::AM_View_MultiOrder(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = stripPorts,
                            .colours = stripColours,
                            .graphics = stripGraphics,
                            .flags = ControlFlag::timer});
    gatherEntries();
}

// ---- The client ----

void AM_View_MultiOrder::attachClient(AM_View_Multipoint* client) {
    // The former client is told to let go only while it still points at this strip. One that has
    // since been given to another strip keeps that link.
    if (client_ && client_->getMultiOrder() == this)
        client_->attachMultiOrder(nullptr);
    client_ = client;
    // The thumbnails still show the former client's waves. With a null client the marks stay set,
    // as fetchThumbnail() does nothing without one, and the next client is then read in full.
    markAllStale();
    if (client)
        client->attachMultiOrder(this);
}

void AM_View_MultiOrder::showEntry(int entry) {
    if (dragMode_ == DragMode::move)  // the box in the hand stays the one that is dropped
        return;
    // Both ends go to one entry, so the highlighted range shrinks to a single box. Unlike
    // selectEntry(), this does not call the client, which can therefore use it to report a change
    // of its own.
    selectedEntry_ = anchorEntry_ = entry;
    invalidate();
}

void AM_View_MultiOrder::receiveMessage(AM_Object* sender, AM_Message message) {
    if (const auto* pane = message.as<AM_Message_LayerChanged>();
        pane && client_ && sender == client_ && pane->layer >= 0 && pane->layer < numEntries)
        showEntry(pane->layer);
    AM_ViewControl::receiveMessage(sender, message);
}

AM_Properties AM_View_MultiOrder::getPropertyDescriptions() {
    return {{stripClientRecord, client_, {.id = 1}}};
}

// The link has two ends, and its setter keeps both.
void AM_View_MultiOrder::setProperty(std::string_view name, int id, std::string_view value) {
    if (name == stripClientRecord)
        attachClient(dynamic_cast<AM_View_Multipoint*>(findWantedControl("clientpane", value)));
    else
        AM_ViewControl::setProperty(name, id, value);
}

void AM_View_MultiOrder::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    addPartnerMenu(*this, "Attach MultiPoint", client_.get(),
                   [this](AM_View_Multipoint* client) { attachClient(client); });
}

// ---- Animation ----

// They spread out from the middle.
void AM_View_MultiOrder::gatherEntries() {
    constexpr float middle = 8.0f / 17.0f;
    for (int slot = 0; slot < numEntries; ++slot) {
        entries_[slot].position = middle;
        entries_[slot].target = slotPosition(slot);
    }
}

void AM_View_MultiOrder::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    if ((getLayerMask() & layers) != 0) {
        gatherEntries();
        markAllStale();
    }
    AM_ViewControl::setVisibleForLayer(visible, layers, asked);
}

void AM_View_MultiOrder::timer() {
    // Both steps run before the test so that neither is skipped. fetchThumbnail() stands first in
    // the condition for the same reason: behind hasMoved it would not run while boxes are moving.
    const bool hasMoved = animateEntries();
    const bool hasStepped = stepAnchor();
    if (fetchThumbnail() || hasMoved || hasStepped)
        invalidate();
}

bool AM_View_MultiOrder::animateEntries() {
    constexpr float near = 0.01f;
    constexpr float shareWhileFar = 0.4f;
    constexpr float stepWhileNear = 0.005f;
    bool hasMoved = false;
    // A far box covers 40 percent of what is left in each tick; a near one moves by at most 0.005,
    // and the clamp lands it exactly on its target. From a distance of 0.1 the rest is 0.06,
    // 0.036, 0.0216, 0.013, 0.0078, 0.0028 and then 0. The distance is tested before the move, so
    // the tick that lands still asks for a redraw.
    for (Entry& entry : entries_) {
        const float distance = entry.target - entry.position;
        hasMoved |= distance != 0.0f;
        entry.position = std::abs(distance) > near
                             ? entry.position + shareWhileFar * distance
                             : std::clamp(entry.target, entry.position - stepWhileNear,
                                          entry.position + stepWhileNear);
    }
    return hasMoved;
}

// The range shrinks quickly at first, and slows down over its last three entries.
bool AM_View_MultiOrder::stepAnchor() {
    // The countdown stands last, so it runs only while no move or blend is under way and the two
    // ends differ. From the 2 that morphAction() sets, the first tick leaves 1 and waits, and the
    // second leaves 0 and takes a step.
    if (dragMode_ != DragMode::select || anchorEntry_ == selectedEntry_ || --anchorDelay_ >= 1)
        return false;
    // The test above has ruled out equal ends, so the division never meets a zero. The distance is
    // the one before this step.
    anchorDelay_ = (1 + 3 / std::abs(selectedEntry_ - anchorEntry_)) / 2;
    anchorEntry_ += selectedEntry_ > anchorEntry_ ? 1 : -1;
    return true;
}

// One a tick.
bool AM_View_MultiOrder::fetchThumbnail() {
    if (stale_.none() || !client_)
        return false;
    // The lowest marked entry goes first: with 3 and 5 marked, this tick fetches 3 and the next
    // one 5. The test for none() must come before, as a zero here would give an index past the
    // last entry.
    const int entry = std::countr_zero(stale_.to_ulong());
    stale_.reset(entry);
    const std::span<const float> values = client_->getWaveThumbnail(entry, thumbnailSize);
    auto& thumbnail = entries_[entry].thumbnail;
    // The comparison has to precede the copy, or nothing would ever seem changed. The copy checks
    // no bounds, so the client must not return more than thumbnailSize values.
    const bool hasChanged = !std::ranges::equal(values, thumbnail);
    std::ranges::copy(values, thumbnail.begin());
    return hasChanged;
}

// ---- The picture ----

AM_Rect AM_View_MultiOrder::getEntryBox(int entry) const {
    constexpr float margin = 3.0f;
    constexpr float allGaps = 30.0f;
    const AM_Rect row = getBounds().inset(margin, 0.5f);
    const bool isInHand = dragMode_ == DragMode::move && entry == selectedEntry_;
    // A position places the left edge of a box, as a share of the row. The box in the hand ignores
    // it and follows movedLeft_, which is in pixels. Each box is narrower than its slot by its
    // part of allGaps.
    return {isInHand ? movedLeft_ : row.x + 0.5f + row.width * entries_[entry].position, row.y,
            (row.width - allGaps) / numEntries, row.height};
}

void AM_View_MultiOrder::draw(AM_Context& context) {
    const auto colourOr = [this](int slot, std::string_view fallback) {
        return getColour(slot) ? getColour(slot) : viewMan().resources().findColour(fallback);
    };
    const AM_Colour* fill = colourOr(backgroundColour, "trans black");
    const AM_Colour* border = colourOr(borderColour, "grey");
    const AM_Colour* range = colourOr(rangeColour, "yellow");
    const auto [low, high] = std::minmax(selectedEntry_, anchorEntry_);

    const AM_ClipScope clip(context, getBounds());
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    for (int entry = 0; entry < numEntries; ++entry) {
        // The selected box is left for last, so that it lies over its neighbours while it is being
        // moved across them.
        if (entry != selectedEntry_)
            drawEntry(context, entry, fill, entry >= low && entry <= high ? range : border);
    }
    drawEntry(context, selectedEntry_, fill, colourOr(selectColour, "orange"));
}

void AM_View_MultiOrder::drawEntry(AM_Context& context, int entry, const AM_Colour* fill,
                                   const AM_Colour* line) const {
    constexpr float amplitude = 0.4f;  // of the box's height
    constexpr float waveLineWidth = 0.5f;
    const AM_Rect box = getEntryBox(entry);
    fillWithColour(context, fill, box);
    frameWithColour(context, line, box);

    const AM_Rect inside = box.inset(1.0f);
    AM_Path& wave = context.getPointBuffer();
    // The first value falls on the left edge and the last on the right. Values go up from the
    // centre line, so in a height of 20 a value of 1 lies 8 above it.
    for (int i = 0; i < thumbnailSize; ++i) {
        wave.push_back(
            {inside.x + inside.width * static_cast<float>(i) / (thumbnailSize - 1),
             inside.centre().y - inside.height * amplitude * entries_[entry].thumbnail[i]});
    }
    context.strokePath(wave, waveLineWidth, false);
}
