// Fills the table of a menu and reads one level of it back.
#include "AM_View/dialogs/AM_MenuTable.h"

#include "AM_STD/AM_Trace.h"

#include <utility>

namespace AM_Menu {

Table::Table(std::uint32_t rootId) {
    entries_.push_back({"MainMenu", rootMenu, Flag::subMenu, rootId, {}, nullptr});
}

int Table::addItem(int menu, std::uint32_t id, std::string_view text, Flags flags, std::any data,
                   AM_Graphic* icon) {
    const bool isSeparator = (flags & Flag::separator) != 0;
    if (isSeparator && separatorPending_)
        return 0;
    separatorPending_ = isSeparator;
    return append({std::string(text), menu, flags & ~Flag::subMenu, id, std::move(data), icon});
}

int Table::addSubMenu(int parentMenu, std::string_view text, AM_Graphic* icon) {
    const auto number = static_cast<std::uint32_t>(++numSubMenus_);
    append({std::string(text), parentMenu, Flag::subMenu, number, {}, icon});
    return numSubMenus_;
}

int Table::append(Entry entry) {
    if (size() == maxEntries) {
        if (!std::exchange(overflowed_, true))
            AM_STD::trace("WARNING: more than max MenuItems! (%d)", maxEntries);
        entries_.pop_back();
    }
    entries_.push_back(std::move(entry));
    return size() - 1;
}

std::vector<int> Table::shownEntries(int menu, bool alternateMenu) const {
    const Flags hidden = alternateMenu ? Flag::hasAlternate : Flag::alternate;
    std::vector<int> shown;
    const auto endsWithItem = [&] {
        return !shown.empty() && !(*this)[shown.back()].isSeparator();
    };
    for (int index = 1; index < size(); ++index) {
        const Entry& entry = (*this)[index];
        if (entry.menu == menu && !entry.has(hidden) && (!entry.isSeparator() || endsWithItem()))
            shown.push_back(index);
    }
    if (!shown.empty() && !endsWithItem())
        shown.pop_back();
    return shown;
}

}  // namespace AM_Menu
