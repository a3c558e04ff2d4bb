// What scripts and the GUI editor set in a palette: its style, its clients, the looks of its cells.
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/palette/AM_View_Palette.h"
#include "AM_View/Controls/palette/PaletteSatellite.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewTree.h"

namespace {

// A name's position is the value it stands for, so "Two" is 2 and "Default" is 0. The label and
// alignment lists must keep the order of the enums in PaletteItem.
constexpr std::string_view cellSpanNames[] = {"Default", "One", "Two",   "Three", "Four",
                                              "Five",    "Six", "Seven", "Eight"};
constexpr std::string_view cellLabelNames[] = {"Default", "Top", "Middle", "Bottom"};
constexpr std::string_view cellAlignmentNames[] = {"Default", "Left", "Center", "Right"};

// Ties the record name used in scripts to a member of PaletteItem, its menu title and the names of
// its values.
struct CellField {
    std::string_view record;
    std::string_view title;
    int PaletteItem::*member;
    std::span<const std::string_view> names;
};
// The index in this table is the second half of a customisations_ key. Scripts hold the record
// name instead, so a new field needs just an entry here to be read, written and offered in the
// menu.
constexpr CellField cellFields[] = {
    {"showLabel", "Label", &PaletteItem::showLabel, cellLabelNames},
    {"valueAlign", "Align", &PaletteItem::valueAlign, cellAlignmentNames},
    {"column", "Span Columns", &PaletteItem::columnSpan, cellSpanNames},
    {"row", "Span Rows", &PaletteItem::rowSpan, cellSpanNames},
};

bool mayHaveLabel(const PaletteItem& item) {
    using enum PaletteItem::Kind;
    return item.kind == Switch || item.kind == Tool || item.kind == Choice || item.kind == Integer;
}

}  // namespace

AM_Properties AM_View_Palette::getPropertyDescriptions() {
    return {
        {"Vertical", style_.isVertical, true},
        {"Show Headings", style_.showsHeadings, true},
        {"Heading Height", style_.headingHeight, 10, 30, 20, 1},
        {"Heading Font Size", style_.headingFontSize, 6, 20, 12, 1},
        {"Menu Font Size", style_.menuFontSize, 6, 20, 10, 1},
        {"Label Font Size", style_.labelFontSize, 6, 20, 8, 1},
        {"Label Inset X", style_.labelInset.x, 0, 20, 4, 1},
        {"Label Inset Y", style_.labelInset.y, 0, 20, 4, 1},
        {"Integer Font Size", style_.integerFontSize, 6, 20, 12, 1},
        {"Integer Label Offset", style_.valueOffset, 0, 20, 10, 1},
        {"Default Cell Span X", style_.columnSpan, 1, 8, 1},
        {"Default Cell Span Y", style_.rowSpan, 1, 8, 1},
        {"Cell Width", style_.cellSize.x, 10, 50, 20, 1},
        {"Cell Height", style_.cellSize.y, 10, 50, 20, 1},
        {"Arrow Size", style_.arrowSize, 5, 50, 10, 1},
        {"Margin X", style_.gap.x, 0, 5, 2, 0.1f},
        {"Margin Y", style_.gap.y, 0, 5, 1, 0.1f},
        {"Unselected Icon Alpha", style_.unselectedIconAlpha, 0, 100, 50, 1},
        {"GraphicsPrefix", style_.graphicsPrefix, maximumNameLength, "Palette_"},
    };
}

void AM_View_Palette::propertyChanged(std::string_view name) {
    // Must match the name given in getPropertyDescriptions. Icons that the palette sought by name
    // are dropped, to be sought again with the new prefix; an icon that the client supplied has no
    // such flag and stays.
    if (name == "GraphicsPrefix") {
        for (PaletteItem& cell : getCells()) {
            if (std::exchange(cell.wasIconSought, false))
                cell.icon = nullptr;
        }
    }
    // Without a remembered size the cells are laid out anew. setProperty passes an empty name to
    // get just this part.
    laidOutSize_.reset();
    invalidate();
}

// ---- Records ----

void AM_View_Palette::applyCustomisations() {
    forEachItem([&](PaletteItem& item) {
        // The keys are ordered by id and then by field, so a cell's entries lie side by side. For
        // id 7 the walk starts at the first entry from {7, 0} on and stops at the first one with
        // another id. Values are only set here, so removing an entry must also reset the member.
        for (auto set = customisations_.lower_bound({item.id, 0});
             set != customisations_.end() && set->first.first == item.id; ++set)
            item.*cellFields[set->first.second].member = set->second;
    });
}

// An empty value takes a client, a moved group or a cell's look back.
void AM_View_Palette::setProperty(std::string_view name, int id, std::string_view value) {
    // Stays at the end of the table for names that are no cell look; those not handled below go to
    // the base class.
    const CellField* field = std::ranges::find(cellFields, name, &CellField::record);
    if (name == "client" && value.empty()) {
        // Here the id is a slot in clients_, which may be empty. When a client is connected the id
        // is not used.
        if (id >= 0 && id < std::ssize(clients_) && clients_[static_cast<std::size_t>(id)])
            connectClient(*clients_[static_cast<std::size_t>(id)], false);
    } else if (name == "client") {
        // A control that is found but is no palette client fails the cast, and nothing is
        // connected.
        if (auto* client = dynamic_cast<iPaletteClient*>(findWantedControl(name, value)))
            connectClient(*client, true);
    } else if (name == "satellite" && value.empty()) {
        // Erasing the satellite destroys it, and its base's destructor takes it out of the palette
        // that showed it.
        std::erase_if(satellites_,
                      [&](const auto& satellite) { return satellite->getGroup() == id; });
    } else if (name == "satellite") {
        if (auto* target = dynamic_cast<AM_View_Palette*>(findWantedControl(name, value)))
            createSatellite(id, *target);
    } else if (field == std::end(cellFields)) {
        AM_ViewControl::setProperty(name, id, value);
    } else if (value.empty()) {
        // The stored entry goes and the cells are set back to 0, the default of each look, since
        // applyCustomisations would leave the old value standing.
        customisations_.erase({id, field - cellFields});
        forEachItem([&](PaletteItem& item) {
            if (item.id == id)
                item.*field->member = 0;
        });
        updateCells();
    } else if (const auto found = std::ranges::find(field->names, value);
               found != field->names.end()) {
        // "Three" lies at position 3 of its list, so a span of 3 is stored. Choosing "Default" by
        // name stores a 0, which is still an entry and is written to the script, unlike an empty
        // value.
        customisations_[{id, field - cellFields}] = static_cast<int>(found - field->names.begin());
        applyCustomisations();
    } else {
        AM_STD::trace("%s not a PaletteItem::Dimension", value);
    }
    propertyChanged({});
}

void AM_View_Palette::outputProperties(std::ostream& script) {
    AM_ViewControl::outputProperties(script);
    // Writes the records that setProperty reads back. Empty slots fail the cast and are skipped,
    // as are clients that are no controls and so have no name to write.
    for (std::size_t slot = 0; slot < clients_.size(); ++slot) {
        if (const auto* control = dynamic_cast<AM_ViewControl*>(clients_[slot]))
            writeProperty(script, "client", static_cast<int>(slot), control->getName());
    }
    for (const auto& satellite : satellites_) {
        if (const AM_View_Palette* target = satellite->getPalette())
            writeProperty(script, "satellite", satellite->getGroup(), target->getName());
    }
    for (const auto& [key, value] : customisations_) {
        const CellField& field = cellFields[key.second];
        writeProperty(script, field.record, key.first,
                      field.names[static_cast<std::size_t>(value)]);
    }
}

// ---- The GUI editor's menu ----

void AM_View_Palette::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    if (headings_.size() > 1) {
        viewMan().menus().addMenuSeparator();
        const int menu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Show Groups");
        // Heading n belongs to bit n, so the third one toggles 4. Each action copies its bit
        // before the shift below.
        uint32_t bit = 1;
        for (const PaletteItem& heading : headings_) {
            const auto toggle = [this, bit] {
                hiddenGroups_ ^= bit;
                setupItems();
            };
            addMenuAction(*this, heading.name, toggle, AM_Menu::checkMark(!(hiddenGroups_ & bit)),
                          menu);
            bit <<= 1;
        }
    }
    // The cell's menus go by where the mouse was pressed, not by where it is now.
    if (const PaletteItem* item = itemAtPoint(getMouseDownPoint()))
        addCellMenus(*item);
    addClientsMenu();
}

void AM_View_Palette::addCellMenus(const PaletteItem& item) {
    viewMan().menus().addMenuSeparator();
    viewMan().menus().addMenuItem(AM_Menu::rootMenu, 0, item.name);
    for (const CellField& field : cellFields) {
        if (field.member == &PaletteItem::showLabel && !mayHaveLabel(item))
            continue;
        const int menu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, field.title);
        int value = 0;
        for (const std::string_view name : field.names)
            addMenuAction(
                *this, name,
                [this, &field, id = item.id, name] { setProperty(field.record, id, name); },
                AM_Menu::checkMark(value++ == item.*field.member), menu);
    }
    if (item.kind == PaletteItem::Kind::GroupHead)
        addMoveGroupMenu(item.group);
}

void AM_View_Palette::addMoveGroupMenu(int group) {
    // The submenu is made at the first palette without a client, so none appears when there is
    // nowhere to move the group.
    std::optional<int> menu;
    forEachViewControl(viewMan().tree().getRootControl(), [&](AM_ViewControl& control) {
        const AM_ControlRef<AM_View_Palette> target = dynamic_cast<AM_View_Palette*>(&control);
        if (!target || target->getClient())
            return;
        if (!menu)
            menu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Move Group To Empty Palette:");
        // The target may be deleted while the menu is open, so its reference is tested again when
        // the entry is chosen.
        const auto move = [this, group, target] {
            if (target)
                createSatellite(group, *target);
        };
        addMenuAction(*this, control.getName(), move, 0, *menu);
    });
}

void AM_View_Palette::addClientsMenu() {
    viewMan().menus().addMenuSeparator();
    const int menu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Palette Clients");
    forEachViewControl(viewMan().tree().getRootControl(), [&](AM_ViewControl& control) {
        auto* client = dynamic_cast<iPaletteClient*>(&control);
        if (!client)
            return;
        // `client` is another base of the same control, so the reference to the control also tells
        // whether the pointer may be used. A client of this palette is disconnected; one that is
        // free or in another palette is connected here.
        const auto toggle = [this, client, alive = AM_ControlRef<>(&control)] {
            if (alive)
                connectClient(*client, client->getPalette() != this);
            invalidate();
        };
        addMenuAction(*this, control.getName(), toggle,
                      AM_Menu::checkMark(client->getPalette() == this), menu);
    });
}
