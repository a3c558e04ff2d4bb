// Menus that a module describes in a parameter, and the commands that go back to it.
#pragma once

#include "AM_View/core/AM_Port.h"

#include <functional>
#include <string>

namespace AM_Menu {
class Menu;
}

namespace AM_Commands {

struct Command {
    // In a menu list
    static constexpr uint32_t closesShift = 8;  // three bits: the sub-menus that end behind it
    static constexpr uint32_t opensSubMenu = 1 << 11;
    static constexpr uint32_t separator = 1 << 13;
    static constexpr uint32_t untranslated = 1 << 14;
    static constexpr uint32_t endOfList = 1 << 15;

    uint32_t word = 0;

    uint32_t code() const { return word & 0xFF; }
    uint32_t argument() const { return word >> 16; }
    uint32_t numClosed() const { return word >> closesShift & 7; }
    bool has(uint32_t bit) const { return (word & bit) != 0; }
};
static_assert(sizeof(Command) == 4);

struct MenuEntry {
    Command command;
    char label[28] = {};
};
static_assert(sizeof(MenuEntry) == 32);

using Callback = std::function<void(Command command, const std::string& label)>;

// The value is a row of entries, whatever is in them.
void buildCommandMenu(AM_Menu::Menu& menu, const AM_PortValue& list, const Callback& callback);

// The port's parameter is a block of just that size; else there is a trace line.
void callCommand(AM_ViewControl& control, int port, Command command, std::string_view label);

}  // namespace AM_Commands
