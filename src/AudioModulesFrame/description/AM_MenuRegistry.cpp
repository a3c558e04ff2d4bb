// Registers menus and searches them.
#include "AudioModulesFrame/description/AM_MenuRegistry.h"

#include "AM_STD/AM_Characters.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {

// A function's static, because other sources register their menus before their own are built.
std::vector<AM_MenuRegistry::Entry>& entries() {
    static std::vector<AM_MenuRegistry::Entry> list;
    return list;
}

bool isSameLetter(char a, char b) {
    return AM_STD::toLower(a) == AM_STD::toLower(b);
}

// How far into the name the text reaches, with letters left out in between; less is better.
std::optional<size_t> findReach(std::string_view name, std::string_view text) {
    // The first letter has to match, but an empty text fits any name that isn't empty.
    if (name.empty() || (!text.empty() && !isSameLetter(name[0], text[0])))
        return std::nullopt;
    if (text.size() <= 1)
        return 1;
    // Taking the earliest match for each letter gives the smallest reach: for "mw" in "Mod Wheel",
    // the "w" is found at index 4, so the result is 4.
    size_t wanted = 1;
    for (size_t i = 1; i < name.size(); ++i) {
        if (isSameLetter(name[i], text[wanted]) && ++wanted == text.size())
            return i;
    }
    return std::nullopt;
}

}  // namespace

void AM_MenuRegistry::registerMenu(std::string_view listKey, std::string_view productName,
                                   std::vector<Item> items) {
    // Growing the vector can move its entries, so a pointer from findMenu would not outlast a
    // later registration; all menus must be in before the first search.
    entries().push_back({std::string(productName), std::string(listKey), std::move(items)});
}

const AM_MenuRegistry::Entry* AM_MenuRegistry::findMenu(std::string_view listKey,
                                                        std::string_view productName) {
    const Entry* common = nullptr;
    // A product's own list ends the search wherever it stands; the first common one is just
    // remembered until then.
    for (const Entry& entry : entries()) {
        if (entry.listKey != listKey)
            continue;
        if (!productName.empty() && entry.productName == productName)
            return &entry;
        if (!common && entry.productName.empty())
            common = &entry;
    }
    return common;
}

const AM_MenuRegistry::Item* AM_MenuRegistry::findItem(const Entry& entry, std::string_view text) {
    constexpr size_t farthestReach = 63;
    const Item* best = nullptr;
    size_t bestReach = farthestReach + 1;
    // An equal name wins at once, even behind a good partial match. Otherwise the smallest reach
    // counts, the earlier item wins a tie, and a reach above 63 is no match.
    for (const Item& item : entry.items) {
        if (AM_STD::equalsIgnoringCase(item.name, text))
            return &item;
        const std::optional<size_t> reach = findReach(item.name, text);
        if (reach && *reach < bestReach) {
            best = &item;
            bestReach = *reach;
        }
    }
    return best;
}

const AM_MenuRegistry::Item* AM_MenuRegistry::Entry::findByValue(int32_t value) const {
    const auto item = std::ranges::find(items, value, &Item::value);
    return item == items.end() ? nullptr : &*item;
}

// Compares upper and lower case as they are, unlike findItem. The pointer leads into this entry's
// own list and is valid as long as that is.
const AM_MenuRegistry::Item* AM_MenuRegistry::Entry::findByName(std::string_view name) const {
    const auto item = std::ranges::find(items, name, &Item::name);
    return item == items.end() ? nullptr : &*item;
}
