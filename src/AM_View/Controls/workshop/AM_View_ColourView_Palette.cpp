// The palette beside the colour lab: filters, and a swatch for each colour.
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/palette/AM_View_Palette.h"
#include "AM_View/Controls/workshop/AM_ColourEdits.h"
#include "AM_View/Controls/workshop/AM_View_ColourView.h"
#include "AM_View/core/AM_ResourceMenus.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "Platform/AM_Input.h"

namespace {

constexpr const char* colourFilterNames[] = {"Editable", "Default",  "Full", "Alpha",
                                             "Single",   "Gradient", "Mini", "Labels"};
constexpr int firstSwatchId = 100;
constexpr std::size_t mostSwatches = 256;

struct SwatchLook {
    int columns;
    int rows;
    float share;
};
// Without and with labels; large and small.
constexpr SwatchLook swatchLooks[2][2] = {{{3, 3, 0.95f}, {2, 2, 0.95f}},
                                          {{4, 4, 0.7f}, {3, 2, 0.6f}}};

constexpr std::string_view colourPaletteName = "*i*ColPalette";
constexpr const char* colourPaletteColours[] = {"grey40", "trans black", "grey20",      "invisible",
                                                "grey60", "greyA0",      "trans white", "orange"};
constexpr std::pair<const char*, const char*> colourPaletteStyle[] = {
    {"Heading Height", "25"},
    {"Label Font Size", "9"},
    {"Label Inset Y", "3"},
    {"Integer Label Offset", "18"},
    {"Default Cell Span X", "3"},
    {"Default Cell Span Y", "2"},
    {"Cell Width", "18"},
    {"Cell Height", "18"},
    {"Margin X", "0"},
    {"Margin Y", "0"},
    {"GraphicsPrefix", "iColPal_"}};

}  // namespace

void AM_View_ColourView::setupPaletteItems() {
    filters_[labels] = true;
    groupNames = {"Filter", "Pick", "Edit"};
    for (int id = 0; id < numFilters; ++id)
        paletteItems.push_back({.id = id,
                                .name = colourFilterNames[id],
                                .kind = PaletteItem::Kind::Tool,
                                .visible = true,
                                .enabled = true});
}

// Unless the tools' script has brought one.
void AM_View_ColourView::createPalette(const AM_Rect& bounds) {
    if (getPalette() || viewMan().tree().findControl(colourPaletteName))
        return;
    auto& palette = getParentControl()->addPart<AM_View_Palette>(bounds);
    palette.setName(colourPaletteName);
    int slot = 0;
    for (const char* colour : colourPaletteColours)
        palette.setProperty("colours", slot++, colour);
    for (const auto& [name, value] : colourPaletteStyle)
        palette.setProperty(name, 0, value);
    palette.connectClient(*this, true);
}

bool AM_View_ColourView::passesFilters(const AM_Colour& colour) const {
    // Of each pair of filters none lets everything through.
    const auto passes = [&](Filter first, Filter second, bool isSecond) {
        return !(filters_[first] || filters_[second]) || filters_[isSecond ? second : first];
    };
    return (colour.isShown() || !(filters_[editable] || filters_[defaults])) &&
           passes(editable, defaults, isDefaultColour(colour)) &&
           passes(opaque, translucent, colour.hasTransparency()) &&
           passes(single, gradient, colour.isGradient());
}

void AM_View_ColourView::updateItems() {
    for (int id = 0; id < numFilters; ++id)
        paletteItems[static_cast<std::size_t>(id)].selected =
            filters_[static_cast<std::size_t>(id)];
    std::vector<AM_Colour*> colours = listColours(viewMan());
    colours.resize(std::min(colours.size(), mostSwatches));
    while (swatches_.size() < colours.size()) {
        paletteItems.push_back({.id = firstSwatchId + static_cast<int>(swatches_.size()),
                                .group = 1,
                                .kind = PaletteItem::Kind::Tool,
                                .icon = &swatches_.emplace_back(),
                                .draggable = true,
                                .dragPayload = PaletteDragPayload::colour,
                                .mouseHandler = this});
    }
    for (std::size_t index = 0; index < swatches_.size(); ++index)
        fillSwatch(paletteItems[numFilters + index], swatches_[index],
                   index < colours.size() ? colours[index] : nullptr);
}

void AM_View_ColourView::fillSwatch(PaletteItem& item, AM_ColourSwatch& swatch, AM_Colour* colour) {
    const SwatchLook& look = swatchLooks[filters_[labels]][filters_[mini]];
    item.visible = item.enabled = colour && passesFilters(*colour);
    item.selected = swatch.isCurrent = colour && colour == colour_;
    item.name = colour ? colour->getName() : "";
    item.dragSource = colour;
    item.columnSpan = look.columns;
    item.rowSpan = look.rows;
    item.showLabel = filters_[labels] ? PaletteItem::labelAtBottom : PaletteItem::defaultLabel;
    swatch.colour = colour;
    swatch.share = look.share;
}

void AM_View_ColourView::executeTool(int id, int value) {
    if (id >= 0 && id < numFilters) {
        filters_[static_cast<std::size_t>(id)] = value > 0;
        if (value > 0 && id >= opaque && id <= gradient)  // these exclude each other in pairs
            filters_[static_cast<std::size_t>(id ^ 1)] = false;
        return;
    }
    const auto item = std::ranges::find(paletteItems, id, &PaletteItem::id);
    if (item != paletteItems.end() && item->dragSource && value > 0)
        selectColour(static_cast<AM_Colour*>(item->dragSource));
}

bool AM_View_ColourView::wantsMouseDown(vec2, unsigned modifiers, const PaletteItem& cell) {
    return modifiers & AM_Modifier::secondary && cell.dragSource;
}

bool AM_View_ColourView::mouseDown(vec2 point, unsigned modifiers, const PaletteItem& cell) {
    auto& colour = *static_cast<AM_Colour*>(cell.dragSource);
    AM_Menu::Menu menu;
    menu.addAction("Copy Hex",
                   [&colour] { copyColourText(*colour.getViewMan(), colour.getRGBA()); });
    for (int index = 0; index < colour.getNumElements(); ++index)
        menu.addAction(
            colour.isGradient() ? AM_STD::toText("Paste Element %d", index) : "Paste Hex",
            [element = colour.getElement(index)] { pasteColourText(*element); });
    if (colour.isShown()) {
        menu.addSeparator();
        menu.addAction("Delete", whileAlive(*this, [this, &colour] { deleteColour(colour); }));
    }
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
    return false;
}
