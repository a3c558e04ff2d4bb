// The flat table of entries from which a pop-up menu is shown.
#pragma once

#include "Platform/AM_Geometry.h"

#include <any>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class AM_Graphic;

namespace AM_Menu {

using Flags = std::uint32_t;

namespace Flag {
inline constexpr Flags subMenu = 0x10000;
inline constexpr Flags checkable = 0x20000;
inline constexpr Flags checked = 0x40000;
inline constexpr Flags separator = 0x80000;
inline constexpr Flags allSelected = 0x200000;  // the choice applies to every selected control
inline constexpr Flags disabled = 0x400000;
inline constexpr Flags alternate = 0x800000;      // shown only in the alternate menu
inline constexpr Flags hasAlternate = 0x1000000;  // hidden in the alternate menu
}  // namespace Flag

// The flags of an entry with a check mark that is on or off.
constexpr Flags checkMark(bool on) {
    return on ? Flag::checkable | Flag::checked : Flag::checkable;
}

// An item's id holds a command in its lower half, and in its upper half an index: a port, a layer,
// the number of one of a control's own entries.
constexpr std::uint32_t makeId(std::uint32_t command, std::uint32_t index = 0) {
    return index << 16 | (command & 0xFFFF);
}

// The number of the top-level menu. Sub-menus count from 1.
inline constexpr int rootMenu = 0;
inline constexpr std::string_view separatorText = "-";

struct Entry {
    std::string text;
    int menu = rootMenu;  // that holds the entry
    Flags flags = 0;
    std::uint32_t id = 0;  // of a sub-menu: its own number
    std::any data;         // the caller's; it comes back with the choice
    AM_Graphic* icon = nullptr;

    bool has(Flags flag) const { return (flags & flag) != 0; }
    bool isSeparator() const { return has(Flag::separator) || text == separatorText; }
    bool isSubMenu() const { return has(Flag::subMenu); }

    std::uint32_t command() const { return id & 0xFFFF; }
    std::uint32_t index() const { return id >> 16; }

    // The data where it is a T*, else null.
    template <typename T>
    T* pointer() const {
        T* const* held = std::any_cast<T*>(&data);
        return held ? *held : nullptr;
    }
};

// Entry 0 stands for the menu itself; items and sub-menus follow in the order of their adding.
// Texts are copied and shown as they are.
class Table {
public:
    static constexpr int maxEntries = 16384;

    Table() : Table(0) {}
    explicit Table(std::uint32_t rootId);

    // Gives the entry's index. A separator at the start or behind another one is dropped: 0.
    int addItem(int menu, std::uint32_t id, std::string_view text, Flags flags = 0,
                std::any data = {}, AM_Graphic* icon = nullptr);
    int addSeparator(int menu) { return addItem(menu, 0, separatorText, Flag::separator); }
    // Gives the new sub-menu's number.
    int addSubMenu(int parentMenu, std::string_view text, AM_Graphic* icon = nullptr);

    int size() const { return static_cast<int>(entries_.size()); }
    const Entry& operator[](int index) const { return entries_[static_cast<std::size_t>(index)]; }
    std::uint32_t rootId() const { return entries_.front().id; }

    // The indices of what one menu shows, without separators that would part nothing.
    std::vector<int> shownEntries(int menu, bool alternateMenu) const;

private:
    int append(Entry entry);

    std::vector<Entry> entries_;
    int numSubMenus_ = 0;
    bool separatorPending_ = true;
    bool overflowed_ = false;
};

}  // namespace AM_Menu

// What a control hears of the entry that the user chose from its menu.
struct AM_MenuChoice {
    vec2 position;          // where the menu was asked for
    std::uint32_t context;  // the root id that the menu was begun with
    int index;              // of the entry in the table
    const AM_Menu::Entry& entry;
};
