// A user at the X server's own mouse and keyboard, who works editors and their prompts at random.
#pragma once

#include "Platform/x11/X11Server.h"
#include "stress/BusyTrack.h"

struct UserTally {
    long actions = 0;
    long inMenus = 0;
    long inDialogs = 0;  // and in fields
};

// Sees only windows; where the controls lie, a track's map tells.
class ScreenUser {
public:
    // The host gets its turn after every action, and at random within one.
    ScreenUser(Dice dice, std::function<void()> runHost, UserTally& tally);

    // Dismisses what stands open. The page counts in the track's map.
    void turnTo(const BusyTrack& track, size_t page);
    // Mostly in the uppermost menu or dialog; without one, on that page.
    void act(const BusyTrack& track, size_t page);

private:
    struct Prompt {
        AM_Rect bounds;
        bool isMenu;
    };

    std::vector<xcb_window_t> childrenOf(xcb_window_t window) const;
    std::optional<Prompt> findPrompt(const BusyTrack& track);
    void answer(const Prompt& prompt);
    void work(const BusyTrack& track, size_t page);
    vec2 pickPoint(const AM_Rect& area);
    vec2 pickPoint(const BusyTrack& track, size_t page);

    void click(vec2 point, uint8_t button, int times = 1);
    void drag(vec2 from, vec2 to);
    void pressAnyKey();
    void type(std::string_view text);
    void strike(xcb_keysym_t symbol);
    void setKey(xcb_keysym_t symbol, bool isDown);
    void moveTo(vec2 point);
    void fake(uint8_t eventType, uint8_t detail, vec2 point = {});

    Dice dice_;
    const std::function<void()> runHost_;
    UserTally& tally_;
    X11Server server_;
    std::map<xcb_keysym_t, xcb_keycode_t> keyCodes_;
};
