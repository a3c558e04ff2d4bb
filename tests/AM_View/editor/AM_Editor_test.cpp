// An editor opens and closes in a host, with and without a display.
#include "AM_View/editor/AM_Editor.h"

#include "AM_View/editor/AM_Base_View_Interface.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewRegistry.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"
#include "Platform/AM_EventLoop.h"
#include "support/EditionPlayer.h"
#include "support/VirtualScreen.h"
#include "support/editor/EditorRig.h"

#include <gtest/gtest.h>

namespace AM_Editor_test {

// A click opens a menu, and copies a text when that has closed.
struct Notepad : AM_ViewControl {
    // Only declared here: a static of class type that is not inline gets its value outside the
    // struct, where Notepad is a complete type for of<Notepad>.
    static const AM_ControlType type;
    Notepad(AM_ViewMan& manager, const AM_Rect& bounds)
        : AM_ViewControl(manager, bounds, type), editor(manager) {}

    // popupMenu() returns once the menu has closed, so this call may still be in progress while
    // the editor is being taken down. The copy uses the view manager after that, which must
    // therefore outlive the open menu.
    bool mouseDown(vec2 point, unsigned) override {
        editor.menus().beginMenu(nullptr, point);
        editor.menus().addMenuItem(0, 1, "Copy");
        editor.menus().popupMenu();
        copyTextToClipboard(editor.transfers().startCopySession()->content(), "after the menu");
        return false;
    }

    AM_ViewMan& editor;
};
const AM_ControlType Notepad::type = AM_ControlType::of<Notepad>("Notepad", {50, 50});

struct EditorOnScreen : testing::Test {
    std::unique_ptr<AM_Editor> open() {
        // The skin names a "Notepad" control, so the type is made known before the editor exists.
        // Tests call this several times, so registering the same type again has to be harmless.
        AM_ViewRegistry::registerControlType(Notepad::type, AM_ControlCategory::other);
        return std::make_unique<AM_Editor>(viewInterface, loop);
    }
    bool showsPage() {
        // The host lies at 100, 50 and measures 400 by 300, so 499, 349 is its last pixel: once
        // that has the page's colour, the drawing has reached the far corner. The shift drops the
        // colour's lowest eight bits.
        return runLoopUntil(loop, [&] { return host.pixel(499, 349) == Skin::pageColour >> 8; });
    }

    // Members are built from top to bottom and destroyed in reverse. The host window needs the
    // screen, and the view interface needs the rig's engine, so their order matters.
    VirtualScreen screen;
    HostWindow host{{100, 50, 400, 300}};
    EditorRig rig{Skin::page() + Skin::control("Notepad", "Pad", {10, 10, 50, 50}),
                  {.opens = false}};
    AM_Base_View_Interface viewInterface{rig.player().engine};
    AM_EventLoop loop;
};

TEST_F(EditorOnScreen, ShowsItsSkinAndLeavesTheSpaceBarToTheHost) {
    const auto editor = open();
    EXPECT_EQ(std::pair(editor->getWidth(), editor->getHeight()), std::pair(400, 300));
    // A refused window must leave the editor usable, as the next line attaches the same one to the
    // right window.
    EXPECT_FALSE(editor->attach(host.id() + 100));
    ASSERT_TRUE(editor->attach(host.id()));
    EXPECT_TRUE(showsPage());

    // The host has the focus first, and the click, away from the Notepad, takes it. Only then does
    // the space key show that the editor passes on what it doesn't use.
    host.takeFocus();
    screen.user("mousemove 400 300 click 1");
    ASSERT_TRUE(runLoopUntil(loop, [&] { return !host.hasFocus(); }));
    screen.user("key space");
    EXPECT_TRUE(runLoopUntil(loop, [&] { return host.keys().size() == 1; }));
}

TEST_F(EditorOnScreen, LeavesNothingBehindWhenAHostileHostClosesItOverAnOpenMenu) {
    const auto count = [](const char* folder) {
        return std::distance(std::filesystem::directory_iterator(folder), {});
    };
    // Open files, threads and windows are counted for the whole process, so a leak shows wherever
    // it arises.
    const auto holdings = [&] {
        return std::tuple(count("/proc/self/fd"), count("/proc/self/task"), host.countTopWindows(),
                          host.countChildren());
    };
    // The editor is local, so it's destroyed on return, while its menu is still open.
    const auto openAndClose = [&](int x) {
        const auto editor = open();
        ASSERT_TRUE(editor->attach(host.id()));
        ASSERT_TRUE(showsPage());
        screen.user("mousemove " + std::to_string(x) + " 80 click 1");
        ASSERT_TRUE(runLoopUntil(loop, [&] { return editor->getViewMan().menus().isMenuOpen(); }));
    };
    openAndClose(120);
    const auto afterFirst = holdings();  // with the clipboard's keeper
    // The clicks move from 121 to 125 and stay within the control, which covers 110 to 160 on the
    // screen.
    for (int i = 0; i < 5; ++i)
        openAndClose(121 + i);
    // The loop keeps running during the comparison, because windows and threads may need a moment
    // to go.
    EXPECT_TRUE(runLoopUntil(loop, [&] { return holdings() == afterFirst; }));
    EXPECT_EQ(host.countChildren(), 0);
    // The text can only come from the line behind popupMenu(), so closing the editor must let
    // mouseDown() run to its end.
    EXPECT_EQ(screen.run("xclip -o -selection clipboard"), "after the menu");
}

TEST_F(EditorOnScreen, DoesWithoutADisplay) {
    // Stopping the screen isn't enough: without DISPLAY the editor can't look for another one
    // either.
    screen.stop();
    ::unsetenv("DISPLAY");
    const auto editor = open();
    EXPECT_FALSE(editor->attach(1));
    EXPECT_FALSE(editor->handleKey(U'a', 0));
}

}  // namespace AM_Editor_test
