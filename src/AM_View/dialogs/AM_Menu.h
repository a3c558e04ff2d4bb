// Menus as trees of items whose actions carry their own callbacks.
#pragma once

#include "AM_View/dialogs/AM_MenuTable.h"

#include <functional>
#include <memory>

class AM_Locale;

//     AM_Menu::Menu menu(&viewMan.prompts().getLocale());
//     menu.addAction("Copy", [this] { copy(); }).setEnabled(hasSelection());
//     menu.addSeparator();
//     auto& shapes = menu.addSubMenu("Shape", AM_Menu::translated);
//     shapes.addAction(name, AM_Menu::verbatim, [this] { choose(); }).setChecked(isCurrent);
//     viewMan.menus().showMenuAt(point, modifiers, std::move(menu));
namespace AM_Menu {

// Whether a label is a key of the locale, or a name that is shown as it stands.
enum class Label { translated, verbatim };
using enum Label;

using Callback = std::function<void()>;

// The order of sorted menus: by the alphabet, whatever the letter case.
bool comesBefore(std::string_view first, std::string_view second);

class Item {
public:
    virtual ~Item() = default;

    // Runs the action that bears the id; true when this item, or one inside it, does.
    virtual bool perform(std::uint32_t id) = 0;
    virtual Item* findItem(std::uint32_t id) = 0;
    // Adds the item to the table. Actions get their ids here: the tree's base id as the command,
    // the running counter as the index.
    virtual void build(Table& table, int parentMenu, std::uint32_t baseId,
                       std::uint32_t& counter) = 0;
    virtual void sort(bool /*recursive*/) {}

    const std::string& getLabel() const { return label_; }
    void setIcon(AM_Graphic* icon) { icon_ = icon; }

protected:
    explicit Item(std::string label = {}) : label_(std::move(label)) {}
    Item(Item&&) = default;
    Item& operator=(Item&&) = default;

    std::string label_;
    AM_Graphic* icon_ = nullptr;
};

class Separator : public Item {
public:
    bool perform(std::uint32_t) override { return false; }
    Item* findItem(std::uint32_t) override { return nullptr; }
    void build(Table& table, int parentMenu, std::uint32_t, std::uint32_t&) override;
};

class Action : public Item {
public:
    // The label is shown as it stands.
    Action(std::string label, Callback callback);

    // A checkable action flips its mark before the callback runs.
    bool perform(std::uint32_t id) override;
    Item* findItem(std::uint32_t id) override;
    void build(Table& table, int parentMenu, std::uint32_t baseId, std::uint32_t& counter) override;

    Action& setEnabled(bool on);
    // Also makes the action checkable.
    Action& setChecked(bool on);
    Action& setHasAlternate(bool on);
    // What the alternate menu (opened with Ctrl) shows in this action's place. Gives the alternate.
    Action& setAlternate(Action alternate);

    Flags getFlags() const { return flags_; }
    std::uint32_t getId() const { return id_; }

private:
    Action& setFlag(Flags flag, bool on);

    std::unique_ptr<Action> alternate_;
    Callback callback_;
    Flags flags_ = 0;
    std::uint32_t id_ = 0;
};

// References to added items stay valid as long as the tree, also when the menu is moved.
class Menu : public Item {
public:
    // Without a locale no label is translated. The menu's own label is shown as it stands.
    explicit Menu(AM_Locale* locale = nullptr, std::string label = {});

    void addItem(std::unique_ptr<Item> item);
    void addSeparator();
    Action& addAction(std::string_view key, Callback callback);
    Action& addAction(std::string_view label, Label kind, Callback callback);
    Action& addAction(std::string_view label, Label kind, AM_Graphic* icon, Callback callback);
    Action& addAlternate(Action& action, std::string_view key, Callback callback);
    Menu& addSubMenu(std::string_view label, Label kind = verbatim);
    Action& appendAction(Action action);
    Menu& appendSubMenu(Menu menu);

    bool isEmpty() const { return items_.empty(); }
    // Hears after every perform() whether an action of this menu took the id.
    void setCallback(std::function<void(bool handled)> callback);

    bool perform(std::uint32_t id) override;
    Item* findItem(std::uint32_t id) override;
    void build(Table& table, int parentMenu, std::uint32_t baseId, std::uint32_t& counter) override;
    // The items alone, without a sub-menu around them.
    void buildItems(Table& table, int menu, std::uint32_t baseId, std::uint32_t& counter);
    // By label; equal labels keep their order.
    void sort(bool recursive) override;

private:
    std::string makeLabel(std::string_view label, Label kind) const;

    std::vector<std::unique_ptr<Item>> items_;
    AM_Locale* locale_;
    std::function<void(bool)> callback_;
};

}  // namespace AM_Menu
