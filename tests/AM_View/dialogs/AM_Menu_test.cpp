// Menu trees, their table, and message boxes.
#include "AM_View/dialogs/AM_Menu.h"

#include "support/editor/ScriptedPrompter.h"

#include <gmock/gmock.h>

namespace AM_Menu_test {

using namespace AM_Menu;
using testing::ElementsAre;

// The menu writes its items into a table, and a scripted user opens that table and returns the
// lines it saw, with submenus as a path such as "Edit/Copy". Building also gives the actions their
// numbers: the counter goes into the bits above the lowest sixteen and the 7 stays below, so the
// third action gets 0x20007. A test must therefore call this before it uses getId(), findItem() or
// perform(). With the alternate flag, alternates appear in place of the actions they belong to.
std::vector<std::string> shown(Menu& menu, bool alternate = false) {
    Table table;
    uint32_t counter = 0;
    menu.buildItems(table, rootMenu, 7, counter);
    ScriptedPrompter user;
    user.chooseFromMenu(table, {}, alternate);
    return user.menuLines();
}

TEST(MenuModel, NumbersItsActionsAndRunsTheChosenOne) {
    std::string log;
    Menu menu;
    // Called after each perform(), with false when no action has the number. This is why the log
    // ends with a lone minus.
    menu.setCallback([&](bool handled) { log += handled ? "+" : "-"; });
    Action& loop = menu.addAction("Loop", [&] { log += "loop"; }).setChecked(false);
    Action& copy = menu.addSubMenu("Edit").addAction("Copy", [&] { log += "copy"; });
    Action& all = menu.addAlternate(copy, "Copy all", [&] { log += "all"; });

    // The references to the actions were taken before the move and are used after it, so moving a
    // menu must leave its items where they are.
    Menu moved = std::move(menu);
    EXPECT_THAT(shown(moved), ElementsAre("Loop", "Edit/Copy"));
    EXPECT_THAT(shown(moved, true), ElementsAre("Loop", "Edit/Copy all"));
    EXPECT_EQ(loop.getId(), 0x00007u);
    EXPECT_EQ(moved.findItem(0x20007), &all);

    EXPECT_TRUE(moved.perform(all.getId()));
    EXPECT_TRUE(moved.perform(loop.getId()));
    EXPECT_FALSE(moved.perform(0x30007));
    EXPECT_EQ(log, "all+loop+-");
    // Running an action that has a check mark also turns the mark, which was off when the menu was
    // built.
    EXPECT_THAT(shown(moved), ElementsAre("Loop [x]", "Edit/Copy"));
}

TEST(MenuModel, SortsWithoutRegardToCaseAndKeepsEqualsInOrder) {
    Menu menu;
    Menu& inner = menu.addSubMenu("Gamma");
    for (const char* label : {"beta", "ALPHA", "alpha"}) {
        menu.addAction(label, {});
        inner.addAction(label, {});
    }
    // The flag carries the sorting into submenus. "ALPHA" and "alpha" count as equal and keep the
    // order in which they were added.
    menu.sort(true);
    EXPECT_THAT(shown(menu),
                ElementsAre("ALPHA", "alpha", "beta", "Gamma/ALPHA", "Gamma/alpha", "Gamma/beta"));
}

TEST(MenuTable, ShowsOnlySeparatorsThatPartSomething) {
    Menu menu;
    // A separator at either end parts nothing, and two in a row part no more than one.
    for (const std::string label : {"-", "One", "-", "-", "Two", "-"}) {
        if (label == "-")
            menu.addSeparator();
        else
            menu.addAction(label, {});
    }
    EXPECT_THAT(shown(menu), ElementsAre("One", "-", "Two"));
}

TEST(MenuTable, KeepsManySubMenusApartAndStopsGrowingWhenFull) {
    Table table;
    int last = 0;
    // 300 submenus are more than eight bits could tell apart. If their numbers wrapped round, the
    // last folder would show more than its one file.
    for (int count = 0; count < 300; ++count)
        table.addItem(last = table.addSubMenu(rootMenu, "Folder"), 1, "File");
    EXPECT_EQ(table.shownEntries(last, false).size(), 1u);

    for (int count = 0; count < Table::maxEntries; ++count)
        table.addItem(rootMenu, 2, "More");
    // A full table does not refuse an item but answers with its last index, and its size stays at
    // the limit.
    EXPECT_EQ(table.addItem(rootMenu, 3, "Last"), Table::maxEntries - 1);
    EXPECT_EQ(table.size(), Table::maxEntries);
}

TEST(MessageBox, AnswersWithTheButtonAndNeverActsOnEscape) {
    using namespace AM_Dialog;
    // Without somebody to ask there is no answer, which differs from every button.
    EXPECT_EQ(messageBox(nullptr, "Title", "Nobody is there"), std::nullopt);

    ScriptedPrompter user;
    user.press("No");
    // 15 sets all four button flags, and the buttons appear in a fixed order.
    EXPECT_EQ(messageBox(nullptr, "Title", "Text", 15), Button::no);
    EXPECT_THAT(user.messages.back().buttons, ElementsAre("OK", "Yes", "No", "Cancel"));

    // No press is scripted for the boxes from here on. They answer with the button that does
    // nothing: No where there is no Cancel, and otherwise the index of "Cancel", wherever it
    // stands.
    EXPECT_EQ(messageBox(nullptr, "Title", "Text", Button::yes | Button::no), Button::no);
    EXPECT_EQ(showMessageBox(nullptr, "Title", "Text", {"Overwrite", "Cancel", "Backup"}), 1);
    EXPECT_EQ(showMessageBox(nullptr, "Title", "Text", {"Cancel", "Merge"}), 0);
}

}  // namespace AM_Menu_test
