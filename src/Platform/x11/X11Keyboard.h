// Turns key events into the characters of the user's layout, and event states into modifier bits.
#pragma once

#include "Platform/x11/X11Server.h"

#include <xkbcommon/xkbcommon-compose.h>

unsigned x11Modifiers(uint16_t state);

class X11Keyboard {
public:
    struct Key {
        char32_t code = 0;       // see AM_Key; 0 for a key that the editor has no name for
        bool isPrelude = false;  // a modifier or an accent: it only changes the key that follows
        unsigned modifiers = 0;  // without those that the layout has used up for a sign like '+'
    };

    explicit X11Keyboard(X11Server& server);

    Key translate(const xcb_key_press_event_t& event);

private:
    template <typename Object>
    using Counted = std::unique_ptr<Object, void (*)(Object*)>;

    struct Symbol {
        xkb_keysym_t symbol = XKB_KEY_NoSymbol;
        uint16_t modifiers = 0;  // of the event's state
    };

    Symbol symbolOf(const xcb_key_press_event_t& event) const;
    void loadComposeTables();

    X11Server& server_;
    Counted<xkb_context> context_{nullptr, xkb_context_unref};
    std::vector<Counted<xkb_compose_state>> composers_;  // the first that knows a sequence serves
};
