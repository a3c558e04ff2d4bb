// The selector's settings, the places of its items, and their painting.
#include "AM_View/Controls/browser/AM_View_PresetSelector.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/browser/AM_View_PresetBrowser.h"
#include "AM_View/Controls/browser/AM_View_PresetSaver.h"
#include "AM_View/Controls/browser/BrowserSupport.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/interface/AM_EditorPreferences.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTasks.h"
#include "presets/basics/PresetMessages.h"
#include "presets/folders/PresetFavouriteFolders.h"
#include "presets/folders/PresetSearchFolders.h"
#include "presets/lists/CurrentPreset.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

namespace {

constexpr std::string_view selectorColours[] = {"PresetSelectorBackground",
                                                "Text",
                                                "HiliteBack",
                                                "HiliteText",
                                                "ScrollBorder",
                                                "ScrollBar",
                                                "FavText",
                                                "FavHiliteText",
                                                "FavBack",
                                                "FavHiliteBack",
                                                "JunkText",
                                                "JunkHiliteText",
                                                "JunkBack",
                                                "JunkHiliteBack",
                                                "ScrollTrack",
                                                "Divider"};
constexpr std::string_view selectorGraphics[] = {"PresetSelectorBackground",
                                                 "unused",
                                                 "unused",
                                                 "unused",
                                                 "unused",
                                                 "unused",
                                                 "unused",
                                                 "unused",
                                                 "unused",
                                                 "unused"};
constexpr std::string_view scrollTypeNames[] = {"vertical", "horizontal", "auto"};
constexpr std::string_view iconPositionNames[] = {"left", "right"};
constexpr std::string_view columnCaptions[] = {"1 Column", "2 Cols", "3 Cols", "4 Cols"};

constexpr int mostSelectorColumns = 1000;
constexpr float selectorBarWidth = 16.0f;
constexpr float selectorBarHeight = 12.0f;
constexpr float hiliteDrop = 3.0f;  // from the text's top to the row's
constexpr float hiliteGap = 2.0f;   // between two rows
constexpr float widestColumnGap = 99.0f;
constexpr float dividerMargin = 8.0f;

int divideUp(int count, int size) {
    return (count + size - 1) / size;
}

// The slots of a row, for a mark; without one, the ordinary slots stand in.
struct MarkSlots {
    int text, hiliteText, back, hiliteBack;
};

MarkSlots slotsOfMark(std::int32_t mark) {
    using Selector = AM_View_PresetSelector;
    constexpr int noSlot = -1;
    if (mark == AM_Presets::noMark)
        return {Selector::textColour, Selector::hiliteTextColour, noSlot,
                Selector::hiliteBackColour};
    if (mark == AM_Presets::junkMark)
        return {Selector::junkTextColour, Selector::junkHiliteTextColour, Selector::junkBackColour,
                Selector::junkHiliteBackColour};
    return {Selector::favouriteTextColour, Selector::favouriteHiliteTextColour,
            Selector::favouriteBackColour, Selector::favouriteHiliteBackColour};
}

}  // namespace

const AM_ControlType AM_View_PresetSelector::type =
    AM_ControlType::of<AM_View_PresetSelector>("PresetSelector", {100, 100});

AM_View_PresetSelector::AM_View_PresetSelector(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : PresetListView(viewMan, bounds, type, selectorColours, selectorGraphics) {
    AM_View_PresetSelector::getPropertyDescriptions().reset();
}

AM_Properties AM_View_PresetSelector::getPropertyDescriptions() {
    return addCommonProperties(
        {
            {"Columns", columns_, 1, 10, 1},
            {"ScrollType", scrollType_, scrollTypeNames, ScrollType::vertical},
            {"Line Height", lineHeight_, 4, 99, 16, 1},
            {"Font Size", textSize_, 4, 99, 11, 1},
            {"Text V-Offset", textOffset_, -40, 40, firstRowOffset, 1},
            {"Icon Position", iconPosition_, iconPositionNames, IconPosition::left},
            {"Column Gap", columnGap_, 0, widestColumnGap, 0, 1},
        },
        "Label Text Alignment", "Label Text V-Alignment");
}

// A script may ask for more columns than the inspector offers.
void AM_View_PresetSelector::setProperty(std::string_view name, int id, std::string_view value) {
    PresetListView::setProperty(name, id, value);
    if (name == "Columns")
        setColumns(columns_);
}

void AM_View_PresetSelector::collectPreferences(
    std::vector<const PreferenceDescriptor*>& descriptors) {
    if (isHorizontal())
        descriptors.push_back(&AM_EditorPreferences::scrollHorizontal);
}

void AM_View_PresetSelector::buildEditMenu() {
    int columns = 0;
    for (const std::string_view caption : columnCaptions) {
        ++columns;
        addMenuAction(
            *this, caption, [this, columns] { setColumns(columns); },
            AM_Menu::checkMark(columns == columns_));
    }
    PresetListView::buildEditMenu();
}

void AM_View_PresetSelector::attachSaver(AM_View_PresetSaver* saver) {
    saver_ = saver;
}

AM_View_PresetSaver* AM_View_PresetSelector::getSaver() const {
    return static_cast<AM_View_PresetSaver*>(saver_.get());
}

void AM_View_PresetSelector::setColumns(int columns) {
    columns_ = std::clamp(columns, 1, mostSelectorColumns);
    invalidate();
}

int AM_View_PresetSelector::getColumns() const {
    return std::clamp(columns_, 1, mostSelectorColumns);
}

bool AM_View_PresetSelector::isHorizontal() const {
    return scrollType_ == ScrollType::horizontal ||
           (scrollType_ == ScrollType::automatic && getColumns() > 1);
}

void AM_View_PresetSelector::updateRows() {
    const ModulePresetList* list = getList();
    const int count = list ? static_cast<int>(list->shown().getDisplayedItems().size()) : 0;
    const int rows = countWholeRows();
    const AM_Rect& bounds = getBounds();
    if (isHorizontal()) {
        const bool barTakesRow =
            scrollType_ == ScrollType::automatic || divideUp(count, rows) > getColumns();
        rowsPerColumn_ = std::max(rows - barTakesRow, 1);
        scroller_.setRange(divideUp(count, rowsPerColumn_), getColumns());
        layOutScrollBar(AM_Rect::fromEdges(bounds.x, bounds.bottom() - selectorBarHeight,
                                           bounds.right(), bounds.bottom()),
                        false);
    } else {
        rowsPerColumn_ = std::max(divideUp(count, getColumns()), rows);
        scroller_.setRange(rowsPerColumn_, rows);
        layOutScrollBar(AM_Rect::fromEdges(bounds.right() - selectorBarWidth, bounds.y,
                                           bounds.right(), bounds.bottom()),
                        true);
    }
}

int AM_View_PresetSelector::lineOf(int index) const {
    return isHorizontal() ? index / rowsPerColumn_ : index % rowsPerColumn_;
}

AM_Rect AM_View_PresetSelector::cellRect(int index) const {
    const AM_Rect& bounds = getBounds();
    const float room = bounds.width - (isHorizontal() ? 0.0f : selectorBarWidth);
    const float width = std::max(std::trunc(room / static_cast<float>(getColumns())), 1.0f);
    int column = index / rowsPerColumn_;
    int row = index % rowsPerColumn_;
    (isHorizontal() ? column : row) -= scroller_.first();
    return {bounds.x + static_cast<float>(column) * width,
            bounds.y + static_cast<float>(row) * getLineHeight(), width, getLineHeight()};
}

AM_Rect AM_View_PresetSelector::getItemRect(int index) {
    updateRows();
    return cellRect(index);
}

const PresetListItem* AM_View_PresetSelector::findItemAt(const ModulePresetList& list,
                                                         vec2 point) const {
    const AM_Rect origin = cellRect(0);
    const std::int64_t column =
        AM_PixelRect::truncate(std::floor((point.x - origin.x) / origin.width));
    const int row = AM_PixelRect::truncate(std::floor((point.y - origin.y) / origin.height));
    const std::int64_t index = column * rowsPerColumn_ + row;
    const std::vector<PresetListItem>& items = list.shown().getDisplayedItems();
    if (column < 0 || row < 0 || row >= rowsPerColumn_ || index >= std::ssize(items) ||
        !scroller_.shows(lineOf(static_cast<int>(index))))
        return nullptr;
    return &items[static_cast<std::size_t>(index)];
}

void AM_View_PresetSelector::makeItemVisible(int index) {
    updateRows();
    const int line = lineOf(index);
    if (!isHorizontal())
        scroller_.reveal(line);
    else if (!scroller_.shows(line))
        scroller_.scrollTo(line);
    invalidate();
}

void AM_View_PresetSelector::makeCurrentPresetVisible() {
    const ModulePresetList* list = getList();
    if (!list)
        return;
    const ShownPresets::Row current = list->shown().findCurrentPresetInList();
    if (!current.item && list->shown().isListing())
        return revealedFile_.clear();  // followSelection does it when the rows have come
    if (!current.item) {
        AM_STD::trace("makeCurrentPresetVisible failed. name: %s%s",
                      list->current().getCurrentName(), list->current().getCurrentExtension());
        return;
    }
    revealedFile_ = current.item->getPath();
    makeItemVisible(static_cast<int>(current.index));
}

// Marking or tagging another preset renews the rows, and must not scroll away from it.
void AM_View_PresetSelector::followSelection(const ModulePresetList& list) {
    const PresetListItem* current = list.shown().findCurrentPresetInList().item;
    if (current && list.shown().countSelected() == 1 && current->getPath() != revealedFile_)
        makeCurrentPresetVisible();
    invalidate();
}

void AM_View_PresetSelector::receiveMessage(AM_Object* sender, AM_Message message) {
    if (const auto* preset = message.as<AM_Message_PresetChanged>()) {
        if (preset->isLoaded && isAboutOwnList(*preset))
            makeCurrentPresetVisible();
        return invalidateIf(isAboutOwnList(*preset));
    }
    if (const auto* rows = message.as<AM_Message_PresetListRebound>())
        return invalidateIf(isAboutOwnList(*rows));

    if (const auto* folder = message.as<AM_Message_FolderShown>()) {
        if (const ModulePresetList* list = getList();
            list && folder->listName == list->getTypeName()) {
            scroller_.scrollTo(0);
            revealedFile_.clear();
            invalidate();
        }
    } else if (const auto* selection = message.as<AM_Message_SelectionChanged>()) {
        if (&selection->list == getList())
            followSelection(selection->list);
    } else if (message.is<AM_Message_ViewInitialized, AM_Message_DatabaseReady>()) {
        loadMarkIcons();
        invalidate();
    } else if (message.is<AM_Message_PresetListReady, AM_Message_DatabaseBusy,
                          AM_Message_DatabaseRefresh>()) {
        invalidate();
    }
    PresetListView::receiveMessage(sender, message);
}

void AM_View_PresetSelector::loadMarkIcons() {
    markIcons_.clear();
    const ModulePresetList* list = getList();
    const AM_Tags::Description* tags = list ? list->library().getTagDescription() : nullptr;
    for (std::int32_t mark = 0; tags && mark < tags->countMarks(); ++mark)
        markIcons_.push_back(loadFavouriteSetIcon(mark, viewMan()));
}

AM_Graphic* AM_View_PresetSelector::getMarkIcon(std::int32_t mark) const {
    return mark >= 0 && mark < std::ssize(markIcons_) ? markIcons_[static_cast<std::size_t>(mark)]
                                                      : nullptr;
}

// For a list that stands alone on its page. A browser does it when it opens.
void AM_View_PresetSelector::findFirstPresets() {
    for (AM_ViewControl* parent = getParentControl(); parent; parent = parent->getParentControl()) {
        if (dynamic_cast<AM_View_PresetBrowser*>(parent))
            return;
    }
    viewMan().tasks().defer([self = AM_ControlRef(this)] {
        if (ModulePresetList* list = self ? self->getList() : nullptr)
            leaveEmptyFolder(*list);
    });
}

void AM_View_PresetSelector::draw(AM_Context& context) {
    const ModulePresetList* list = getList();
    if (!list)
        return;
    const AM_ClipScope clip(context, getBounds());
    drawGround(context);
    if (!list->library().canRead())
        return drawNotice(context, busyNotice_, "updating database...");
    const int count = static_cast<int>(list->shown().getDisplayedItems().size());
    if (!list->shown().isListing() && list->library().isDatabaseReady() &&
        !std::exchange(hasGreeted_, true) && count == 0)
        findFirstPresets();
    if (count == 0 && list->library().isMissing())
        drawNotice(context, missingNotice_, "library missing");
    else if (count == 0 && !list->shown().isListing() && isSearching(*list))
        drawNothingFound(context, *list);
    else if (count == 0 && !list->shown().isListing())
        drawNotice(context, emptyNotice_, "folder empty");
    if (count == 0)
        return;

    updateRows();
    drawDividers(context);
    const int firstColumn = isHorizontal() ? scroller_.first() : 0;
    const int firstRow = isHorizontal() ? 0 : scroller_.first();
    const int endRow = isHorizontal() ? rowsPerColumn_ : scroller_.end();
    for (int column = firstColumn; column < firstColumn + getColumns(); ++column) {
        const int top = column * rowsPerColumn_;
        for (int index = top + firstRow; index < std::min(top + endRow, count); ++index)
            drawItem(context, *list, index);
    }
    drawScrollBar(context, scrollTrackColour);
}

bool AM_View_PresetSelector::isSearching(const ModulePresetList& list) {
    return dynamic_cast<const PresetSearchItemFolder*>(list.shown().getDisplayedFolder());
}

void AM_View_PresetSelector::drawNotice(AM_Context& context, std::string& text,
                                        std::string_view key) {
    if (text.empty())
        text = viewMan().prompts().getLocale().getString(key);
    context.setColourObject(getColour(textColour));
    context.drawText(text, getBounds(), AM_TextAlignment::centre, true);
}

// Within a display root the notice names it, and offers the rest of the library.
void AM_View_PresetSelector::drawNothingFound(AM_Context& context, const ModulePresetList& list) {
    const AM_Presets::DbPath& root = list.tree().getDisplayRootPath();
    AM_Locale& locale = viewMan().prompts().getLocale();
    if (searchedRoot_ != root) {
        searchedRoot_ = root;
        nothingFoundNotice_ = root.isRoot() ? ""
                                            : locale.getString("nothing found in {folder}",
                                                               {{"folder", spellFolder(root)}});
    }
    drawNotice(context, nothingFoundNotice_, "nothing found");
    if (root.isRoot())
        return;
    if (wayOutNotice_.empty())
        wayOutNotice_ = locale.getString("search everywhere");
    context.setColourObject(firstColourOf(*this, {hiliteTextColour, textColour}));
    context.drawText(wayOutNotice_, wayOutRect(), AM_TextAlignment::centre, true);
}

AM_Rect AM_View_PresetSelector::wayOutRect() const {
    constexpr float width = 200.0f;
    const vec2 centre = getBounds().centre();
    return {centre.x - width * 0.5f, centre.y + getLineHeight() * 0.5f, width, getLineHeight()};
}

bool AM_View_PresetSelector::isOnWayOut(const ModulePresetList& list, vec2 point) const {
    return list.shown().getDisplayedItems().empty() && !list.shown().isListing() &&
           isSearching(list) && !list.tree().getDisplayRootPath().isRoot() &&
           wayOutRect().contains(point);
}

void AM_View_PresetSelector::drawDividers(AM_Context& context) const {
    const AM_Rect area = getBounds().inset(0.0f, dividerMargin);
    const float gap = limitedSize(columnGap_, 0.0f, widestColumnGap);
    const float width = cellRect(0).width;
    for (int column = 1; column < getColumns(); ++column) {
        const float x = area.x + static_cast<float>(column) * width - std::round(gap * 0.5f);
        fillWithColour(context, getColour(dividerColour), {x, area.y, 1.0f, area.height});
    }
}

void AM_View_PresetSelector::drawItem(AM_Context& context, const ModulePresetList& list,
                                      int index) const {
    const PresetListItem& item = list.shown().getDisplayedItems()[static_cast<std::size_t>(index)];
    const bool isSelected = list.shown().isSelected(item);
    const MarkSlots slots = slotsOfMark(item.data().tagID);

    AM_Rect cell = cellRect(index).translated({0.0f, textOffset_});
    cell.width -= limitedSize(columnGap_, 0.0f, widestColumnGap);
    const AM_Rect row{cell.x, cell.y + hiliteDrop, cell.width, cell.height - hiliteGap};
    fillWithColour(context,
                   isSelected
                       ? firstColourOf(*this, {slots.hiliteBack, hiliteBackColour, slots.back})
                       : getColour(slots.back),
                   row);
    if (!isSelected && !menuFile_.empty() && item.getPath() == menuFile_)
        frameWithColour(context, getColour(hiliteBackColour), row, 2.0f);

    AM_Rect icon{row.x, row.y, row.height, row.height};
    AM_Rect text = AM_Rect::fromEdges(cell.x + cell.height, cell.y, cell.right(), cell.bottom());
    if (iconPosition_ == IconPosition::right) {
        const float padding = std::round(cell.height / 3.0f);
        icon.x = row.right() - icon.width - padding * 0.5f;
        text = AM_Rect::fromEdges(cell.x + padding, cell.y, icon.x, cell.bottom());
    }
    drawName(context,
             isSelected ? firstColourOf(*this, {slots.hiliteText, hiliteTextColour, textColour})
                        : firstColourOf(*this, {slots.text, textColour}),
             item.key(), text);
    drawGraphicSlot(context, getMarkIcon(item.data().tagID), icon);
}
