/*
 * Serves copies of one group's cells to another palette, as that palette's client. The copies are
 * made once, in the constructor, and updateItems then brings their states and looks up to date by
 * matching ids. Tools go to the source's client, if it has one, and a refresh follows.
 */
#include "AM_View/Controls/palette/PaletteSatellite.h"

#include "AM_View/Controls/palette/AM_View_Palette.h"

PaletteSatellite::PaletteSatellite(AM_View_Palette& source, int group, std::string groupName)
    : source_(source), group_(group) {
    groupNames = {std::move(groupName)};
    for (const PaletteItem& cell : source.getCells()) {
        // There is a single group name here, so the copy's group index becomes 0.
        if (cell.group == group)
            paletteItems.emplace_back(cell).group = 0;
    }
}

void PaletteSatellite::updateItems() {
    // Comes first, so that the originals hold current states when they are copied below.
    source_.updateCells();
    const std::span<const PaletteItem> originals = source_.getCells();
    for (PaletteItem& cell : paletteItems) {
        const auto original = std::ranges::find(originals, cell.id, &PaletteItem::id);
        if (original == originals.end()) {
            cell = {.id = cell.id};  // its icon and its handler went with the client
            continue;
        }
        for (const auto look : {&PaletteItem::columnSpan, &PaletteItem::rowSpan,
                                &PaletteItem::showLabel, &PaletteItem::valueAlign})
            cell.*look = (*original).*look;
        cell.visible = original->visible;
        cell.enabled = original->enabled;
        cell.selected = original->selected;
        cell.minimum = original->minimum;
        cell.maximum = original->maximum;
        cell.value = original->value;
    }
}

void PaletteSatellite::executeTool(int id, int value) {
    if (iPaletteClient* client = source_.getClient())
        client->executeTool(id, value);
    refreshPalette();
}
