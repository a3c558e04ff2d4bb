// Builds, numbers, sorts and performs the items of a menu tree.
#include "AM_View/dialogs/AM_Menu.h"

#include "AM_Files/AM_String.h"
#include "AM_View/dialogs/AM_Locale.h"

#include <algorithm>

namespace AM_Menu {

namespace {

template <typename T>
T& appendItem(std::vector<std::unique_ptr<Item>>& items, T item) {
    items.push_back(std::make_unique<T>(std::move(item)));
    return static_cast<T&>(*items.back());
}

}  // namespace

void Separator::build(Table& table, int parentMenu, std::uint32_t, std::uint32_t&) {
    table.addSeparator(parentMenu);
}

Action::Action(std::string label, Callback callback)
    : Item(std::move(label)), callback_(std::move(callback)) {}

bool Action::perform(std::uint32_t id) {
    if (id != id_)
        return alternate_ && alternate_->perform(id);
    if (flags_ & Flag::checkable)
        flags_ ^= Flag::checked;
    if (callback_)
        callback_();
    return true;
}

Item* Action::findItem(std::uint32_t id) {
    if (id == id_)
        return this;
    return alternate_ ? alternate_->findItem(id) : nullptr;
}

void Action::build(Table& table, int parentMenu, std::uint32_t baseId, std::uint32_t& counter) {
    id_ = makeId(baseId, counter++);
    table.addItem(parentMenu, id_, label_, flags_, {}, icon_);
    if (alternate_)
        alternate_->build(table, parentMenu, baseId, counter);
}

Action& Action::setFlag(Flags flag, bool on) {
    flags_ = on ? flags_ | flag : flags_ & ~flag;
    return *this;
}

Action& Action::setEnabled(bool on) {
    return setFlag(Flag::disabled, !on);
}

Action& Action::setChecked(bool on) {
    return setFlag(Flag::checkable, true).setFlag(Flag::checked, on);
}

Action& Action::setHasAlternate(bool on) {
    if (on)
        setFlag(Flag::alternate, false);
    return setFlag(Flag::hasAlternate, on);
}

Action& Action::setAlternate(Action alternate) {
    setHasAlternate(true);
    alternate_ = std::make_unique<Action>(std::move(alternate));
    return alternate_->setHasAlternate(false).setFlag(Flag::alternate, true);
}

Menu::Menu(AM_Locale* locale, std::string label) : Item(std::move(label)), locale_(locale) {}

std::string Menu::makeLabel(std::string_view label, Label kind) const {
    return locale_ && kind == translated ? locale_->getString(label) : std::string(label);
}

void Menu::addItem(std::unique_ptr<Item> item) {
    items_.push_back(std::move(item));
}

void Menu::addSeparator() {
    addItem(std::make_unique<Separator>());
}

Action& Menu::addAction(std::string_view key, Callback callback) {
    return addAction(key, translated, std::move(callback));
}

Action& Menu::addAction(std::string_view label, Label kind, Callback callback) {
    return appendAction(Action(makeLabel(label, kind), std::move(callback)));
}

Action& Menu::addAction(std::string_view label, Label kind, AM_Graphic* icon, Callback callback) {
    Action& action = addAction(label, kind, std::move(callback));
    action.setIcon(icon);
    return action;
}

Action& Menu::addAlternate(Action& action, std::string_view key, Callback callback) {
    return action.setAlternate(Action(makeLabel(key, translated), std::move(callback)));
}

Menu& Menu::addSubMenu(std::string_view label, Label kind) {
    return appendSubMenu(Menu(locale_, makeLabel(label, kind)));
}

Action& Menu::appendAction(Action action) {
    return appendItem(items_, std::move(action));
}

Menu& Menu::appendSubMenu(Menu menu) {
    return appendItem(items_, std::move(menu));
}

void Menu::setCallback(std::function<void(bool)> callback) {
    callback_ = std::move(callback);
}

bool Menu::perform(std::uint32_t id) {
    const bool handled =
        std::ranges::any_of(items_, [id](const auto& item) { return item->perform(id); });
    if (callback_)
        callback_(handled);
    return handled;
}

Item* Menu::findItem(std::uint32_t id) {
    for (const auto& item : items_) {
        if (Item* found = item->findItem(id))
            return found;
    }
    return nullptr;
}

void Menu::build(Table& table, int parentMenu, std::uint32_t baseId, std::uint32_t& counter) {
    buildItems(table, table.addSubMenu(parentMenu, label_, icon_), baseId, counter);
}

void Menu::buildItems(Table& table, int menu, std::uint32_t baseId, std::uint32_t& counter) {
    for (const auto& item : items_)
        item->build(table, menu, baseId, counter);
}

void Menu::sort(bool recursive) {
    std::ranges::stable_sort(items_, comesBefore, &Item::getLabel);
    if (recursive) {
        for (const auto& item : items_)
            item->sort(true);
    }
}

bool comesBefore(std::string_view first, std::string_view second) {
    const auto folded = [](char byte) { return static_cast<unsigned char>(AM_STD::toUpper(byte)); };
    return std::ranges::lexicographical_compare(first, second, {}, folded, folded);
}

}  // namespace AM_Menu
