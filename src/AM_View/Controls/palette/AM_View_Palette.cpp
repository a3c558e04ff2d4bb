// A palette's clients, and the places of its cells.
#include "AM_View/Controls/palette/AM_View_Palette.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/palette/PaletteGrid.h"
#include "AM_View/Controls/palette/PaletteSatellite.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/ScopedFlag.h"

namespace {

constexpr std::string_view paletteColours[] = {"Background", "Border",         "HeaderBack",
                                               "CellBack",   "CellBackSelect", "HeaderText",
                                               "CellText",   "CellTextSelect"};
constexpr std::string_view paletteGraphics[] = {
    "PaletteBackground", "GroupLeft",       "GroupMiddle", "GroupRight",
    "CellLeft",          "CellMiddle",      "CellRight",   "CellSelectLeft",
    "CellSelectMiddl",   "CellSelectRight", "ArrowDown"};

constexpr int widestCellSpan = 8;
constexpr int mostPaletteColumns = 1024;
constexpr float disabledCellAlpha = 0.25f;
// In each tick.
constexpr float cellFadeIn = 0.05f;
constexpr float cellFadeOut = 0.1f;
constexpr float cellGlide = 0.25f;
constexpr float cellHoverGrowth = 0.04f;

int spanOr(int span, int fallback) {
    return span >= 1 && span <= widestCellSpan ? span : std::clamp(fallback, 1, widestCellSpan);
}

}  // namespace

struct AM_View_Palette::Group {
    PaletteGrid grid;
    bool isEmpty = true;
    vec2 offset = {};
};

const AM_ControlType AM_View_Palette::type =
    AM_ControlType::of<AM_View_Palette>("Palette", {200, 200});

AM_View_Palette::AM_View_Palette(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.colours = paletteColours, .graphics = paletteGraphics, .flags = ControlFlag::timer});
    AM_View_Palette::getPropertyDescriptions().reset();
}

AM_View_Palette::~AM_View_Palette() {
    for (iPaletteClient* client : std::exchange(clients_, {})) {
        if (client)
            client->palette_ = nullptr;
    }
    std::exchange(satellites_, {});
}

// ---- Clients ----

void AM_View_Palette::connectClient(iPaletteClient& client, bool connect) {
    const iPaletteClient* served = getClient();
    if (client.palette_ == this) {
        std::ranges::replace(clients_, &client, nullptr);
        client.palette_ = nullptr;
    }
    const auto slot = std::ranges::find(clients_, nullptr);
    if (connect && slot != clients_.end()) {
        if (client.palette_)
            client.palette_->connectClient(client, false);
        client.palette_ = this;
        *slot = &client;
    }
    if (getClient() == served)
        return;
    gatherHeadings();
    applyCustomisations();
    gesture_ = Gesture::none;
    laidOutSize_.reset();
    for (const auto& satellite : satellites_)
        satellite->updateItems();
    // One that leaves may do so while the whole tree is being deleted: the next tick redraws.
    if (connect)
        setupItems();
}

void AM_View_Palette::createSatellite(int group, AM_View_Palette& target) {
    if (std::ranges::count(satellites_, group, &PaletteSatellite::getGroup) > 0) {
        AM_STD::trace("Group already satellited");
        return;
    }
    // Else a tool could be passed round in a circle.
    const bool isSatelliteItself = dynamic_cast<PaletteSatellite*>(getClient()) != nullptr;
    if (group < 0 || group >= std::ssize(headings_) || &target == this || isSatelliteItself ||
        !target.satellites_.empty())
        return;
    satellites_.push_back(std::make_unique<PaletteSatellite>(
        *this, group, headings_[static_cast<std::size_t>(group)].name));
    target.connectClient(*satellites_.back(), true);
}

std::span<PaletteItem> AM_View_Palette::getCells() const {
    return getClient() ? getClient()->getItems() : std::span<PaletteItem>();
}

PaletteItem* AM_View_Palette::findCell(int id) const {
    const std::span<PaletteItem> cells = getCells();
    const auto found = std::ranges::find(cells, id, &PaletteItem::id);
    return found == cells.end() ? nullptr : &*found;
}

std::span<PaletteItem> AM_View_Palette::getStack(const PaletteItem& cell) const {
    const std::span<PaletteItem> cells = getCells();
    const auto continues = [](const PaletteItem& each) {
        return each.stackMember && !each.stackHead;
    };
    auto first = cells.begin() + (&cell - cells.data());
    auto end = first + 1;
    while (first != cells.begin() && continues(*first))
        --first;
    while (end != cells.end() && continues(*end))
        ++end;
    return {first, end};
}

void AM_View_Palette::gatherHeadings() {
    headings_.clear();
    if (!getClient())
        return;
    for (const std::string& name : getClient()->getGroupNames())
        headings_.push_back({.group = static_cast<int>(headings_.size()),
                             .name = name,
                             .kind = PaletteItem::Kind::GroupHead});
}

void AM_View_Palette::findIcon(PaletteItem& cell) const {
    if (cell.icon || std::exchange(cell.wasIconSought, true))
        return;
    const std::string name = style_.graphicsPrefix + cell.name;
    cell.icon = viewMan().resources().findGraphic(name + ".svg");
    if (!cell.icon)
        cell.icon = viewMan().resources().findGraphic(name);
    if (cell.icon)
        cell.icon->acquire();
}

// ---- Places ----

bool AM_View_Palette::isShown(const PaletteItem& item) const {
    constexpr int hideableGroups = 32;
    return item.visible && item.group >= 0 && item.group < std::ssize(headings_) &&
           (item.group >= hideableGroups || (hiddenGroups_ >> item.group & 1) == 0);
}

AM_Rect AM_View_Palette::rectOf(const PaletteItem& item) const {
    return item.place.translated(getBounds().position());
}

void AM_View_Palette::updateCells() {
    if (getClient())
        getClient()->updateItems();
    applyCustomisations();
}

void AM_View_Palette::setupItems() {
    if (isUpdating_)
        return;
    const ScopedFlag updating(isUpdating_, true);
    updateCells();
    layOut();
    for (const auto& satellite : satellites_)
        satellite->refreshPalette();
    invalidate();
}

void AM_View_Palette::layOut() {
    laidOutSize_ = getBounds().size();
    std::vector<Group> groups = placeInGroups();
    flowGroups(groups);
    forEachItem([&](PaletteItem& item) {
        if (isShown(item))
            item.target += groups[static_cast<std::size_t>(item.group)].offset;
        else  // it sinks while it fades
            item.target = {item.place.x, getBounds().height - style_.cellSize.y};
        if (isEditMode())
            animate(item, true);
    });
}

// Leaves the targets relative to their groups.
auto AM_View_Palette::placeInGroups() -> std::vector<Group> {
    const vec2 pitch = style_.cellSize + style_.gap;
    const int columns =
        std::clamp(AM_PixelRect::truncate(safeDivide(getBounds().width - style_.gap.x, pitch.x)), 1,
                   mostPaletteColumns);
    const float top = style_.showsHeadings ? style_.gap.y + style_.headingHeight : 0.0f;
    std::vector<Group> groups(headings_.size(), {{columns, spanOr(0, style_.rowSpan)}});

    for (PaletteItem& cell : getCells()) {
        if (!isShown(cell) || cell.isBehindInStack())
            continue;
        Group& group = groups[static_cast<std::size_t>(cell.group)];
        group.isEmpty = false;
        const AM_Rect area = group.grid
                                 .place(spanOr(cell.columnSpan, style_.columnSpan),
                                        spanOr(cell.rowSpan, style_.rowSpan))
                                 .toRect();
        for (PaletteItem& sharer : cell.isStacked() ? getStack(cell) : std::span(&cell, 1)) {
            sharer.target = {pitch.x * area.x, pitch.y * area.y + top};
            sharer.place.width = pitch.x * area.width - style_.gap.x;
            sharer.place.height = pitch.y * area.height - style_.gap.y;
            findIcon(sharer);
        }
    }
    return groups;
}

// Side by side where they fit; the last heading of each row reaches the right edge.
void AM_View_Palette::flowGroups(std::vector<Group>& groups) {
    const vec2 pitch = style_.cellSize + style_.gap;
    const float top = style_.showsHeadings ? style_.gap.y + style_.headingHeight : 0.0f;
    vec2 cursor;
    float rowHeight = 0.0f;
    PaletteItem* headingBefore = nullptr;
    for (PaletteItem& heading : headings_) {
        Group& group = groups[static_cast<std::size_t>(heading.group)];
        heading.visible = heading.enabled = !group.isEmpty && style_.showsHeadings;
        heading.target = {};
        if (group.isEmpty)
            continue;
        const float width = pitch.x * static_cast<float>(group.grid.countUsedColumns());
        if (cursor.x + width > getBounds().width) {
            cursor = {0.0f, cursor.y + std::exchange(rowHeight, 0.0f)};
        } else if (headingBefore) {
            headingBefore->place.width -= getBounds().width - cursor.x;
        }
        group.offset = cursor;
        heading.place.width = getBounds().width - cursor.x;
        heading.place.height = style_.headingHeight;
        headingBefore = &heading;
        cursor.x += width;
        rowHeight =
            std::max(rowHeight, top + pitch.y * static_cast<float>(group.grid.countUsedRows()));
    }
}

// True when the item has changed.
bool AM_View_Palette::animate(PaletteItem& item, bool isInstant) const {
    const std::tuple before{item.alpha, item.hoverRamp, item.place.position()};
    const float alpha = !isShown(item) ? 0.0f : item.enabled ? 1.0f : disabledCellAlpha;
    item.alpha =
        isInstant ? alpha : std::clamp(alpha, item.alpha - cellFadeOut, item.alpha + cellFadeIn);
    item.hoverRamp = std::min(item.hoverRamp + cellHoverGrowth, 1.0f);
    const vec2 way = item.target - item.place.position();
    const vec2 next =
        !isInstant && way.length() > 1.0f ? item.place.position() + way * cellGlide : item.target;
    if (item.alpha > 0.0f)
        item.place = {next.x, next.y, item.place.width, item.place.height};
    return before != std::tuple{item.alpha, item.hoverRamp, item.place.position()};
}

void AM_View_Palette::timer() {
    if (!isVisible())
        return;
    if (laidOutSize_ != getBounds().size())
        setupItems();
    bool hasChanged = false;
    forEachItem([&](PaletteItem& item) { hasChanged |= animate(item, false); });
    if (hasChanged)
        invalidate();
}
