// The order strip under the mouse: a click selects, Ctrl moves, Alt blends, both copy.
#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_MultiOrder.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_Multipoint.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

std::optional<int> AM_View_MultiOrder::findEntryAt(vec2 point) const {
    for (int entry = 0; entry < numEntries; ++entry) {
        if (getEntryBox(entry).contains(point))
            return entry;
    }
    return std::nullopt;
}

void AM_View_MultiOrder::selectEntry(int entry) {
    selectedEntry_ = entry;
    // While blending, the anchor stays where it was, so the range grows from there to the box
    // under the pointer.
    if (dragMode_ != DragMode::morph)
        anchorEntry_ = entry;
    if (client_)
        client_->setCurrentWave(entry);
    invalidate();
}

bool AM_View_MultiOrder::mouseDown(vec2 point, unsigned modifiers) {
    const bool hasControl = modifiers & AM_Modifier::control;
    const bool hasAlt = modifiers & AM_Modifier::alt;
    const std::optional<int> entry = findEntryAt(point);
    lastPoint_ = point;
    // The undo step is taken before anything changes, since the menu, the copy, the move and the
    // blend can all start from this press.
    if (client_)
        pushUndoOfAllPorts(*client_);

    // The menu needs two different entries. On the selected box or beside the boxes, a secondary
    // press goes on as an ordinary one.
    if (modifiers & AM_Modifier::secondary && entry && entry != selectedEntry_) {
        showEntryMenu(*entry, point, modifiers);
        return false;
    }
    if (hasControl && hasAlt) {
        if (entry)
            duplicateAction(*entry);
        return false;
    }

    dragMode_ = hasAlt ? DragMode::morph : DragMode::select;
    // The mode is set first because showEntry() refuses to act in move mode. It puts the anchor on
    // the entry selected so far, and a blend keeps it there: with 2 selected, an Alt press on 5
    // gives a range from 2 to 5, and the release blends between those waves.
    showEntry(selectedEntry_);
    if (entry)
        selectEntry(*entry);
    if (hasControl) {
        // The box must be read before the mode changes, because in move mode getEntryBox() returns
        // movedLeft_ itself. A press beside the boxes picks up the selected one.
        movedLeft_ = getEntryBox(selectedEntry_).x;
        dropSlot_ = selectedEntry_;
        dragMode_ = DragMode::move;
    }
    return true;
}

void AM_View_MultiOrder::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

void AM_View_MultiOrder::mouseDrag(vec2 point) {
    const float distance = point.x - std::exchange(lastPoint_, point).x;
    if (dragMode_ == DragMode::move) {
        dragEntry(distance);
        return;
    }
    // Only the horizontal position counts, so the pointer may leave the strip above or below
    // during a drag.
    const std::optional<int> entry = findEntryAt({point.x, getBounds().centre().y});
    if (entry && entry != selectedEntry_)
        selectEntry(*entry);
}

// The other boxes make room where it would land.
void AM_View_MultiOrder::dragEntry(float distance) {
    const AM_Rect& bounds = getBounds();
    const float width = getEntryBox(selectedEntry_).width;
    // The left limit is applied last and wins if the strip is narrower than the box.
    movedLeft_ = std::max(std::min(movedLeft_ + distance, bounds.right() - width), bounds.x);
    const float share = safeDivide(movedLeft_ + width / 2 - bounds.x, bounds.width);
    dropSlot_ = std::clamp(AM_PixelRect::truncate(share * numEntries), 0, numEntries - 1);

    for (int entry = 0; entry < numEntries; ++entry) {
        // The place is the entry's index once the moved box is taken out; from the drop slot on,
        // each moves up by one. When 2 is held over slot 4, entry 3 goes to slot 2, 4 to slot 3,
        // and 5 stays at 5.
        const int place = entry > selectedEntry_ ? entry - 1 : entry;
        if (entry != selectedEntry_)
            entries_[entry].target = slotPosition(place >= dropSlot_ ? place + 1 : place);
    }
    invalidate();
}

void AM_View_MultiOrder::dropEntry() {
    const int source = selectedEntry_;
    // The box glides into its slot from where it was let go. This must precede the swaps, which
    // carry it along.
    entries_[source].position = safeDivide(movedLeft_ - getBounds().x, getBounds().width);
    const int step = dropSlot_ > source ? 1 : -1;
    // Swapping neighbours shifts the entries in between by one and keeps their order: moving 1 to
    // 3 turns A B C D into A C D B.
    for (int entry = source; entry != dropSlot_; entry += step)
        std::swap(entries_[entry], entries_[entry + step]);
    if (client_)
        client_->moveWave(source, dropSlot_);
    selectEntry(dropSlot_);
}

void AM_View_MultiOrder::mouseUp(vec2) {
    if (dragMode_ == DragMode::move)
        dropEntry();
    else if (dragMode_ == DragMode::morph)
        morphAction(anchorEntry_);
    // This comes last because dropEntry() needs move mode to last: until then showEntry() ignores
    // calls that the client makes while its waves are moved.
    cancelTracking();
}

void AM_View_MultiOrder::cancelTracking() {
    dragMode_ = DragMode::select;
    for (int slot = 0; slot < numEntries; ++slot)
        entries_[slot].target = slotPosition(slot);
    invalidate();
}

// ---- The menu: each entry acts between the selected entry and another ----

void AM_View_MultiOrder::showEntryMenu(int entry, vec2 point, unsigned modifiers) {
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    menu.addAction("Morph", whileAlive(*this, [this, entry] { morphAction(entry); }));
    menu.addAction("Duplicate", whileAlive(*this, [this, entry] { duplicateAction(entry); }));
    menu.addAction("Exchange", whileAlive(*this, [this, entry] { exchangeAction(entry); }));
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

void AM_View_MultiOrder::morphAction(int entry) {
    constexpr int ticksBeforeShrinking = 2;
    anchorEntry_ = entry;
    anchorDelay_ = ticksBeforeShrinking;
    if (client_)
        client_->interpolateWaves(entry, selectedEntry_);
    markAllStale();
    invalidate();
}

void AM_View_MultiOrder::duplicateAction(int entry) {
    if (client_)
        client_->copyWave(selectedEntry_, entry);
    // No redraw is needed here: the timer fetches the thumbnail and asks for one if the values
    // differ.
    markStale(entry);
}

void AM_View_MultiOrder::exchangeAction(int entry) {
    if (client_)
        client_->moveWave(selectedEntry_, entry);
    markAllStale();
}
