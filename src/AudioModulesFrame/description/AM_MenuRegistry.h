// Named menus, such as each edition's modulation sources, that editor and MIDI assignment look up.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The process-wide list of menus. Filled by static initialisers while the library loads and
// constant afterwards, so any thread may search it.
class AM_MenuRegistry {
public:
    struct Item {
        int32_t value = 0;  // what the item stands for, a source's number for instance
        std::string name;
    };

    struct Entry {
        std::string productName;  // empty: serves every product without a list of its own
        std::string listKey;
        std::vector<Item> items;  // in menu order

        // The first item with exactly that value or name; null when there is none.
        const Item* findByValue(int32_t value) const;
        const Item* findByName(std::string_view name) const;
    };

    static void registerMenu(std::string_view listKey, std::string_view productName,
                             std::vector<Item> items);

    // The product's own list under that key, else the one for all products, else null.
    static const Entry* findMenu(std::string_view listKey, std::string_view productName);

    // The item that fits typed text best, or null. Letters may be left out but for the first: "mw"
    // finds "Mod Wheel". Upper and lower case are the same.
    static const Item* findItem(const Entry& entry, std::string_view text);
};

// The names that a control offers for the values of a port.
using ValueNameList = AM_MenuRegistry::Entry;
