// Pop-up menus under mouse and keys.
#include "AM_View/dialogs/AM_MenuTable.h"
#include "PromptRig.h"

namespace AM_PromptMenu_test {

using namespace AM_Key;

class PopupMenu : public PromptRig {
protected:
    PopupMenu() {
        table.addItem(0, 0, "Lock");
        table.addItem(0, 0, "MIDI learn");
        table.addItem(0, 0, "Forget MIDI", AM_Menu::Flag::disabled);
        table.addSeparator(0);
        const int sources = table.addSubMenu(0, "Modulate by");
        table.addItem(sources, 0, "Mod wheel");
        table.addItem(sources, 0, "Velocity", AM_Menu::checkMark(true));
        table.addItem(0, 0, "Reset to default");
    }

    std::optional<std::string>& open(vec2 pointer = {100, 100}) {
        display.pointer = pointer;
        return ask([this] { return table[prompter.chooseFromMenu(table, {}, false)].text; });
    }
    // Every event comes to the window that has the grab.
    FakeWindow& root() const { return *display.windows[1]; }
    vec2 inTop(vec2 point) const {
        return point + top().bounds.toRect().position() - root().bounds.toRect().position();
    }

    static constexpr const char* none = "MainMenu";
    static constexpr vec2 onLearn{50, 44}, onDisabled{50, 68}, onSubMenu{50, 100}, onReset{50, 124};
    AM_Menu::Table table;
};

TEST_F(PopupMenu, ThePointerOpensSubMenusAndChooses) {
    const auto& choice = open();
    EXPECT_TRUE(root().hasGrab);
    root().release(onLearn);
    root().click(onDisabled);
    pass();
    ASSERT_FALSE(choice) << "neither the opening click nor a disabled entry";

    root().move(onSubMenu);
    show("menu");
    pass(200);
    ASSERT_EQ(numOpen(), 2u);
    root().move(onReset);
    pass(50);
    root().move(inTop({40, 44}));
    pass(500);
    ASSERT_EQ(numOpen(), 2u) << "a row was only crossed";
    show("sub-menu");

    root().click(inTop({40, 44}));
    pass();
    EXPECT_EQ(choice, "Velocity");
    EXPECT_EQ(numOpen(), 0u);
}

TEST_F(PopupMenu, PressDragReleaseChoosesAndAClickOutsideDismisses) {
    const auto& dragged = open();
    pass(400);
    root().move(onLearn);
    root().release(onLearn);
    pass();
    EXPECT_EQ(dragged, "MIDI learn");

    const auto& dismissed = open();
    root().press({-50, -50});
    EXPECT_FALSE(root().hasGrab);
    pass();
    EXPECT_EQ(dismissed, none);
}

TEST_F(PopupMenu, KeysReachEveryEntry) {
    const std::pair<std::u32string, const char*> cases[] = {
        {{down, enter}, "Lock"},
        {{up, enter}, "Reset to default"},
        {{down, down, down, right, down, enter}, "Velocity"},
        {{'m', 'm', enter, left, down, ' '}, "Reset to default"},
        {{end, up, right, escape, home, enter}, "Lock"},
        {{'f', enter, escape}, none}};
    for (const auto& [keys, expected] : cases) {
        const auto& choice = open();
        type(keys);
        EXPECT_EQ(choice, expected);
        ASSERT_EQ(numOpen(), 0u);
    }
}

TEST_F(PopupMenu, InAListOfValuesArrowsBeginAtThePresentOne) {
    const std::pair<std::u32string, const char*> cases[] = {
        {{down, enter}, "Pulse"}, {{up, enter}, "Pulse"},  {{down, down, enter}, "Triangle"},
        {{up, up, enter}, "Saw"}, {{home, enter}, "Sine"}, {{end, right, enter}, "Loud"},
    };
    table = {};
    for (const std::string_view wave : {"Sine", "Saw", "Pulse", "Triangle"})
        table.addItem(0, 0, wave, AM_Menu::checkMark(wave == "Pulse"));
    const int noises = table.addSubMenu(0, "Noise");
    for (const std::string_view noise : {"Faint", "Loud"})
        table.addItem(noises, 0, noise, AM_Menu::checkMark(noise == "Loud"));
    for (const auto& [keys, expected] : cases) {
        const auto& choice = open();
        type(keys);
        EXPECT_EQ(choice, expected);
    }
}

TEST_F(PopupMenu, ATypedNumberFindsItsEntry) {
    table = {};
    for (const char* text : {"none", "CC 2 Breath", "CC 70", "CC 74 Brightness", "CC 7 Volume"})
        table.addItem(0, 0, text);
    const std::pair<std::u32string, const char*> cases[] = {{U"7", "CC 7 Volume"},
                                                            {U"74", "CC 74 Brightness"},
                                                            {U"72", "CC 2 Breath"},
                                                            {U"7n70", "CC 70"}};
    for (const auto& [digits, expected] : cases) {
        const auto& choice = open();
        type(digits + std::u32string{enter});
        EXPECT_EQ(choice, expected);
    }
}

TEST_F(PopupMenu, StaysOnTheScreenAtAnyScale) {
    display.screen = {0, 0, 1200, 720};
    for (const float size : {0.5f, 1.0f, 2.0f}) {
        scale = size;
        open({1195, 715});
        EXPECT_EQ(root().bounds.height, 144 * size);
        type({U"mm" + std::u32string{right}});
        ASSERT_EQ(numOpen(), 2u);
        EXPECT_TRUE(display.screen.toRect().contains(root().bounds.toRect()));
        EXPECT_TRUE(display.screen.toRect().contains(top().bounds.toRect()));
        EXPECT_LE(top().bounds.right(), root().bounds.x);
        modal.cancelAll();
        EXPECT_EQ(numOpen(), 0u);
    }
}

TEST_F(PopupMenu, ALongOneScrollsByWheelAndBar) {
    table = {};
    for (int number = 1; number < AM_Menu::Table::maxEntries; ++number)
        table.addItem(0, 0, std::to_string(number), AM_Menu::checkMark(number == 9000));
    const auto chooseAt = [&](float y, const std::function<void()>& scroll) {
        const auto& choice = open();
        EXPECT_EQ(root().bounds.height, display.screen.height);
        scroll();
        click({40, y});
        return choice;
    };
    EXPECT_EQ(chooseAt(540, [&] { show("long-menu"); }), "9000") << "starts at the checked entry";
    EXPECT_EQ(chooseAt(540, [&] { root().client.wheel({40, 40}, 0, -1); }), "9003");
    EXPECT_EQ(chooseAt(1060,
                       [&] {
                           root().press({root().bounds.width - 5.0f, 100});
                           root().move({0, 5000});
                           root().release({40, 500});
                       }),
              "16383");
}

TEST_F(PopupMenu, ClosesOnceNoWindowHasTheFocusForLong) {
    const auto& choice = open();
    for (const bool hasFocus : {false, true}) {
        root().client.focusChanged(hasFocus);
        pass(80);
    }
    EXPECT_FALSE(choice);
    root().client.focusChanged(false);
    pass(200);
    EXPECT_EQ(choice, none);
}

TEST_F(PopupMenu, GivesWayToABox) {
    const auto& choice = open();
    ask([] { return AM_Dialog::messageBox(nullptr, "Title", "Text"); });
    pass();
    EXPECT_EQ(choice, none);
    EXPECT_EQ(numOpen(), 1u);
}

}  // namespace AM_PromptMenu_test
