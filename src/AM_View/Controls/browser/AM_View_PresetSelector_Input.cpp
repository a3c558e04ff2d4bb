// The selector's mouse and keys.
#include "AM_View/Controls/browser/AM_View_PresetSaver.h"
#include "AM_View/Controls/browser/AM_View_PresetSelector.h"
#include "AM_View/interface/AM_EditorPreferences.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "Platform/AM_Input.h"
#include "presets/lists/CurrentPreset.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetLoading.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

bool AM_View_PresetSelector::mouseDown(vec2 point, unsigned modifiers) {
    // A file left from an earlier press must not be loaded by the release of this one.
    pressedFile_.clear();
    ModulePresetList* list = getReadableList();
    if (!list)
        return false;
    updateRows();
    if (scroller_.isOnBar(point))
        return pressScrollBar(point);
    if (isPressIgnored())
        return false;

    // What is pressed is what the user has seen, wherever it stands among the newest rows.
    const PresetListItem* item = findItemAt(*list, point);
    // The path is kept because waiting may replace the rows and leave the item pointer dangling.
    // The item is then looked up again, and is null if its file is no longer listed.
    const Path file = item ? item->getPath() : Path();
    list->shown().awaitRows();
    item = list->shown().findDisplayedItem(file);
    if (modifiers & AM_Modifier::secondary) {
        showContextMenu(*list, item, point, modifiers);
        return false;
    }
    if (!item && isOnWayOut(*list, point)) {
        list->tree().setDisplayRootFolder(list->tree().getRoot());
        return false;
    }
    if (!item) {
        list->shown().clearSelection(true);
        return false;
    }
    pressItem(*list, *item, modifiers);

    // pressItem may load a preset or change the selection, so the item is looked up once more. A
    // press that has just deselected it offers no drag.
    item = list->shown().findDisplayedItem(file);
    if (!item || !list->shown().isSelected(*item) || !list->library().canWrite())
        return false;
    // Shift and Alt together count as a plain press in pressItem, so a selection of several
    // survives to be dragged as one archive.
    dragsArchive_ = (modifiers & AM_Modifier::shift) && (modifiers & AM_Modifier::alt);
    viewMan().transfers().offerDragItems(*this);
    return true;
}

// On the thumb, side is 0: it is grabbed, the scroll is by nothing, and true lets the drag go on.
// Beside it, a side of -1 with 12 lines per page scrolls by -12, or by -1 column when horizontal.
bool AM_View_PresetSelector::pressScrollBar(vec2 point) {
    const int side = scroller_.sideOfThumb(point);
    if (side == 0)
        scroller_.grab(point);
    invalidateIf(scroller_.scrollBy(side * (isHorizontal() ? 1 : scroller_.linesPerPage())));
    return side == 0;
}

void AM_View_PresetSelector::mouseUp(vec2 point) {
    PresetListView::mouseUp(point);
    // The file is taken out before anything is loaded, so one press loads at most once. It is set
    // only by a plain press on one of several selected items; other presses end here without
    // loading.
    const Path file = std::exchange(pressedFile_, {});
    ModulePresetList* list = file.empty() ? nullptr : getReadableList();
    if (!list)
        return;
    list->shown().awaitRows();
    if (const PresetListItem* item = list->shown().findDisplayedItem(file))
        loadItem(*list, *item);
}

void AM_View_PresetSelector::cancelTracking() {
    PresetListView::cancelTracking();
    // Without this, a release after the cancelled press would still load the one item and give up
    // the selection of several.
    pressedFile_.clear();
}

// On a row, the first click has loaded its preset already.
void AM_View_PresetSelector::mouseDoubleClick(vec2 point, unsigned) {
    // The second click of a quick pair beside the thumb scrolls like the first. On the thumb it
    // does nothing.
    if (scroller_.isOnBar(point) && scroller_.sideOfThumb(point) != 0)
        pressScrollBar(point);
}

void AM_View_PresetSelector::pressItem(ModulePresetList& list, const PresetListItem& item,
                                       unsigned modifiers) {
    const bool extends = modifiers & AM_Modifier::shift;
    // Many desktops keep clicks with Alt for themselves.
    const bool toggles = modifiers & (AM_Modifier::control | AM_Modifier::alt);
    // Equal means neither kind of modifier or both, and both count as a plain press. Shift alone
    // extends, Control or Alt alone toggles.
    if (extends == toggles) {
        // A press on one of several may begin to drag them all.
        if (list.shown().isSelected(item) && list.shown().countSelected() > 1)
            pressedFile_ = item.getPath();
        else
            loadItem(list, item);
    } else if (extends) {
        selectRange(list, item);
    } else if (list.shown().isSelected(item)) {
        list.shown().deselectItem(item, true);
    } else {
        list.shown().selectItem(item, true);
    }
}

// From the current preset to the item; one that is selected becomes the end of the selection.
void AM_View_PresetSelector::selectRange(ModulePresetList& list, const PresetListItem& item) {
    // Items are compared and stepped through by address, which works because the displayed items
    // lie in one vector: both the anchor and the item must belong to it. Without a current preset
    // the anchor is null and no item counts as in range.
    const PresetListItem* anchor = list.shown().findCurrentPresetInList().item;
    const bool trims = list.shown().isSelected(item);
    const auto isInRange = [&](const PresetListItem* other) {
        return anchor && other >= std::min(anchor, &item) && other <= std::max(anchor, &item);
    };

    // Taking thousands out one by one would search the selection for each.
    const std::vector<const PresetListItem*> before = list.shown().getSelectedItems();
    list.shown().clearSelection(false);
    // When trimming, items are selected again in their former order up to the pressed one: of 2 to
    // 6 with a press on 4, items 2, 3 and 4 stay. Otherwise those inside the range are held back,
    // to be added below in range order.
    for (const PresetListItem* kept : before) {
        if (trims || !isInRange(kept))
            list.shown().selectItem(*kept, false);
        if (kept == &item)
            break;
    }
    if (!trims) {
        // Walks from the anchor towards the item in either direction, and the item itself comes
        // last: from 6 to 3 it adds 6, 5, 4 and then 3. Without an anchor only the item is added.
        for (const PresetListItem* next = anchor; next && next != &item;
             next += next < &item ? 1 : -1)
            list.shown().selectItem(*next, false);
        list.shown().selectItem(item, false);
    }
    // The changes above all pass false, so that one notification covers the whole range.
    list.shown().notifySelectionChanged();
}

void AM_View_PresetSelector::loadItem(ModulePresetList& list, const PresetListItem& item) {
    // The saver keeps its old name if loading fails.
    if (list.loading().loadPreset(item))
        showNameInSaver(list);
}

void AM_View_PresetSelector::showNameInSaver(const ModulePresetList& list) {
    if (AM_View_PresetSaver* saver = getSaver())
        saver->setDisplayedPresetName(list.current().getCurrentName());
}

void AM_View_PresetSelector::mouseWheel(int step, unsigned) {
    const PreferenceDescriptor& direction = AM_EditorPreferences::scrollHorizontal;
    const char* choice =
        isHorizontal() ? viewMan().preferences().getPreference(direction.section, direction.key, 0)
                       : nullptr;
    // Vertical lists always turn the step round, so a step of 1 scrolls by -1. Horizontal ones do
    // so only if the preference says "inverted"; an unset one leaves the step as it is.
    const bool isInverted = !isHorizontal() || (choice && std::string_view(choice) == "inverted");
    updateRows();
    invalidateIf(scroller_.scrollBy(isInverted ? -step : step));
}

bool AM_View_PresetSelector::handleKeyEvent(char32_t key, unsigned) {
    ModulePresetList* list = getReadableList();
    // The range test relies on the four arrow codes being adjacent. handleArrow takes whatever is
    // not up, down or left as right.
    return list && key >= AM_Key::left && key <= AM_Key::down && handleArrow(*list, key);
}

// None of them is left to the host, which would delete or rename what is selected there.
bool AM_View_PresetSelector::handleListKey(char32_t key, unsigned modifiers) {
    const bool isControl = modifiers == AM_Modifier::control;
    const bool selectsAll = isControl && (key == 'a' || key == 'A');
    // This too is a range of adjacent key codes, and loadFarItem treats what is not home, end or
    // page up as page down.
    const bool pages = key >= AM_Key::pageUp && key <= AM_Key::home;
    if (!selectsAll && !pages && key != AM_Key::forwardDelete && key != AM_Key::f2)
        return PresetListView::handleListKey(key, modifiers);
    ModulePresetList* list = getReadableList();
    if (!list)
        return true;
    list->shown().awaitRows();
    if (selectsAll)
        list->shown().selectAll();
    else if (pages)
        loadFarItem(*list, key);
    else if (key == AM_Key::f2)
        renameSelected(*list);
    else
        trashSelected(*list);
    return true;
}

void AM_View_PresetSelector::loadFarItem(ModulePresetList& list, char32_t key) {
    const std::vector<PresetListItem>& items = list.shown().getDisplayedItems();
    if (items.empty())
        return;
    updateRows();
    const std::int64_t last = std::ssize(items) - 1;
    const std::int64_t current = list.shown().findStartOfSteps().index;
    // A page is one column when horizontal, otherwise the rows that fit whole.
    const std::int64_t page = isHorizontal() ? rowsPerColumn_ : countWholeRows();
    const std::int64_t index = key == AM_Key::home     ? 0
                               : key == AM_Key::end    ? last
                               : key == AM_Key::pageUp ? current - page
                                                       : current + page;
    // Paging past an end stops at it: with 50 items, page down from 45 by 10 gives 55 and loads
    // 49. The early return for an empty list keeps the bounds valid.
    loadItem(list, items[static_cast<std::size_t>(std::clamp<std::int64_t>(index, 0, last))]);
    makeCurrentPresetVisible();
}

void AM_View_PresetSelector::enterList() {
    // The keys come here even if there is no readable list to load from.
    viewMan().focus().setActiveControl(this);
    if (ModulePresetList* list = getReadableList()) {
        list->shown().awaitRows();
        loadFarItem(*list, AM_Key::home);
    }
}

bool AM_View_PresetSelector::handleArrow(ModulePresetList& list, char32_t arrow) {
    list.shown().awaitRows();
    const std::vector<PresetListItem>& items = list.shown().getDisplayedItems();
    const ShownPresets::Row current = list.shown().findStartOfSteps();
    // With no item to start from, only the down key does something: it loads the first item. It
    // counts as handled even when the list is empty, while the other arrows are passed back.
    if (!current.item) {
        if (arrow == AM_Key::down && !items.empty())
            loadItem(list, items.front());
        return arrow == AM_Key::down;
    }
    if (arrow == AM_Key::up || arrow == AM_Key::down) {
        arrow == AM_Key::up ? list.loading().selectPreviousPreset()
                            : list.loading().selectNextPreset();
        showNameInSaver(list);
        return true;
    }
    updateRows();
    // The neighbour in the next column is one column's rows away: with 8 rows, right from 3 leads
    // to 11 and left to -5. An index outside the list, such as 11 of 10 items, leaves the key
    // unhandled.
    const std::int64_t beside = current.index + (arrow == AM_Key::left ? -1 : 1) * rowsPerColumn_;
    if (getColumns() < 2 || beside < 0 || beside >= std::ssize(items))
        return false;
    scroller_.reveal(lineOf(static_cast<int>(beside)));
    loadItem(list, items[static_cast<std::size_t>(beside)]);
    invalidate();
    return true;
}
