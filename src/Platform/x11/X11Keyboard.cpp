// Layouts and accents through xkbcommon.
#include "Platform/x11/X11Keyboard.h"

#include "Platform/AM_Input.h"

#include <xkbcommon/xkbcommon-x11.h>

namespace {

// Turns a key press into a code in two steps. symbolOf finds the symbol that the layout and
// modifiers in the event's state give, then translate runs it through the compose sequences and
// looks up its code, among the named keys or else as Unicode. The composers keep an unfinished
// accent from one call to the next, so presses must reach translate in the order of typing. They
// are created only at the first accent.
struct NamedKey {
    xkb_keysym_t symbol;
    xkb_keysym_t twin;  // mostly that of the number pad
    char32_t code;
};

constexpr NamedKey namedKeys[] = {
    {XKB_KEY_BackSpace, XKB_KEY_BackSpace, AM_Key::backspace},
    {XKB_KEY_Tab, XKB_KEY_ISO_Left_Tab, AM_Key::tab},
    {XKB_KEY_Return, XKB_KEY_KP_Enter, AM_Key::enter},
    {XKB_KEY_Escape, XKB_KEY_Clear, AM_Key::escape},
    {XKB_KEY_Left, XKB_KEY_KP_Left, AM_Key::left},
    {XKB_KEY_Right, XKB_KEY_KP_Right, AM_Key::right},
    {XKB_KEY_Up, XKB_KEY_KP_Up, AM_Key::up},
    {XKB_KEY_Down, XKB_KEY_KP_Down, AM_Key::down},
    {XKB_KEY_Page_Up, XKB_KEY_KP_Page_Up, AM_Key::pageUp},
    {XKB_KEY_Page_Down, XKB_KEY_KP_Page_Down, AM_Key::pageDown},
    {XKB_KEY_End, XKB_KEY_KP_End, AM_Key::end},
    {XKB_KEY_Home, XKB_KEY_KP_Home, AM_Key::home},
    {XKB_KEY_Insert, XKB_KEY_KP_Insert, AM_Key::insert},
    {XKB_KEY_Delete, XKB_KEY_KP_Delete, AM_Key::forwardDelete},
    {XKB_KEY_F1, XKB_KEY_KP_F1, AM_Key::f1},
    {XKB_KEY_F2, XKB_KEY_KP_F2, AM_Key::f2},
    {XKB_KEY_F3, XKB_KEY_KP_F3, AM_Key::f3},
    {XKB_KEY_F4, XKB_KEY_KP_F4, AM_Key::f4},
    {XKB_KEY_F5, XKB_KEY_F5, AM_Key::f5},
};

// The table comes first, because xkbcommon gives control characters for keys such as BackSpace and
// Return. What is neither named nor printable gives 0.
char32_t keyCodeOf(xkb_keysym_t symbol) {
    for (const NamedKey& key : namedKeys)
        if (symbol == key.symbol || symbol == key.twin)
            return key.code;
    const char32_t character = xkb_keysym_to_utf32(symbol);
    return AM_Key::isPrintable(character) ? character : 0;
}

// The first range takes in Shift, Control, Caps Lock, Alt and Super, the second the level shifts,
// such as that of AltGr.
bool isModifierSymbol(xkb_keysym_t symbol) {
    return (symbol >= XKB_KEY_Shift_L && symbol <= XKB_KEY_Hyper_R) ||
           (symbol >= XKB_KEY_ISO_Lock && symbol <= XKB_KEY_ISO_Level5_Lock) ||
           symbol == XKB_KEY_Mode_switch || symbol == XKB_KEY_Num_Lock;
}

bool beginsComposition(xkb_keysym_t symbol) {
    return symbol == XKB_KEY_Multi_key ||
           (symbol >= XKB_KEY_dead_grave && symbol <= XKB_KEY_dead_greek);
}

const char* characterLocale() {
    // POSIX gives these variables precedence in this order. An empty one counts as unset: with
    // LC_ALL empty, LC_CTYPE unset and LANG=el_GR.UTF-8, the last decides.
    for (const char* variable : {"LC_ALL", "LC_CTYPE", "LANG"})
        if (const char* value = std::getenv(variable); value && *value)
            return value;
    return "C";
}

}  // namespace

unsigned x11Modifiers(uint16_t state) {
    constexpr uint16_t rightButtonOrSuper = uint16_t{XCB_BUTTON_MASK_3} | uint16_t{XCB_MOD_MASK_4};
    return (state & XCB_MOD_MASK_SHIFT ? AM_Modifier::shift : 0) |
           (state & rightButtonOrSuper ? AM_Modifier::secondary : 0) |
           (state & XCB_MOD_MASK_CONTROL ? AM_Modifier::control : 0) |
           (state & XCB_MOD_MASK_1 ? AM_Modifier::alt : 0);
}

X11Keyboard::X11Keyboard(X11Server& server) : server_(server) {
    // Without the extension context_ stays null, and symbolOf finds no symbol for any key. As that
    // begins no composition, loadComposeTables isn't reached with a null context.
    if (xkb_x11_setup_xkb_extension(
            server.xcb(), XKB_X11_MIN_MAJOR_XKB_VERSION, XKB_X11_MIN_MINOR_XKB_VERSION,
            XKB_X11_SETUP_XKB_EXTENSION_NO_FLAGS, nullptr, nullptr, nullptr, nullptr))
        context_.reset(xkb_context_new(XKB_CONTEXT_NO_DEFAULT_INCLUDES));
    if (context_)
        xkb_context_set_log_level(context_.get(), XKB_LOG_LEVEL_CRITICAL);
}

X11Keyboard::Key X11Keyboard::translate(const xcb_key_press_event_t& event) {
    const auto [symbol, state] = symbolOf(event);
    const unsigned modifiers = x11Modifiers(state);
    if (isModifierSymbol(symbol))
        return {0, true};
    if (composers_.empty() && beginsComposition(symbol))
        loadComposeTables();

    // All are fed before one is asked, so that they stay at the same place in the sequence. A dead
    // acute leaves a composer COMPOSING and returns as a prelude; an e after it makes it COMPOSED
    // and gives U+00E9.
    for (const auto& composer : composers_)
        xkb_compose_state_feed(composer.get(), symbol);
    for (const auto& composer : composers_) {
        const xkb_compose_status status = xkb_compose_state_get_status(composer.get());
        if (status == XKB_COMPOSE_COMPOSING)
            return {0, true};
        if (status != XKB_COMPOSE_COMPOSED)
            continue;
        const xkb_keysym_t composed = xkb_compose_state_get_one_sym(composer.get());
        // Another table may still be inside a longer sequence, and would swallow the next key.
        for (const auto& each : composers_)
            xkb_compose_state_reset(each.get());
        return {keyCodeOf(composed), false, modifiers};
    }
    return {keyCodeOf(symbol), false, modifiers};
}

// The layout is fetched for each key: that takes under a millisecond, and is never out of date.
X11Keyboard::Symbol X11Keyboard::symbolOf(const xcb_key_press_event_t& event) const {
    if (!context_)
        return {};
    const Counted<xkb_keymap> keymap(
        xkb_x11_keymap_new_from_device(context_.get(), server_.xcb(),
                                       xkb_x11_get_core_keyboard_device_id(server_.xcb()),
                                       XKB_KEYMAP_COMPILE_NO_FLAGS),
        xkb_keymap_unref);
    const Counted<xkb_state> state(keymap ? xkb_state_new(keymap.get()) : nullptr, xkb_state_unref);
    if (!state)
        return {};

    const auto symbolInLayout = [&](xkb_layout_index_t layout) {
        // Bits 0 to 7 of the state are modifiers, 8 to 12 mouse buttons, 13 and 14 the layout. So
        // 0x2001 is Shift in layout 1.
        constexpr unsigned modifierBits = 0xFF;
        xkb_state_update_mask(state.get(), event.state & modifierBits, 0, 0, 0, 0, layout);
        return xkb_state_key_get_one_sym(state.get(), event.detail);
    };
    constexpr unsigned layoutShift = 13;
    const xkb_keysym_t symbol = symbolInLayout((event.state >> layoutShift) & 3);

    // Shortcuts are Latin letters also while another alphabet is being typed.
    const bool isShortcut = event.state & (XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1);
    // The Cyrillic es, U+0441, lies above 0xFF, so with Control the layouts are tried in turn, and
    // a US one among them gives c.
    if (isShortcut && xkb_keysym_to_utf32(symbol) > XKB_KEY_ydiaeresis)
        for (xkb_layout_index_t layout = 0; layout < xkb_keymap_num_layouts(keymap.get()); ++layout)
            if (const xkb_keysym_t other = symbolInLayout(layout); other <= XKB_KEY_asciitilde)
                return {other, event.state};

    const char32_t character = xkb_keysym_to_utf32(symbol);
    // Letters and keys without a sign keep their modifiers. Shift with Tab has the same code as
    // Tab, so only the shift bit tells them apart. Where Shift and = make a plus, the state 0x01
    // loses its used-up bit 0x01 and becomes 0.
    const bool isLetter = xkb_keysym_to_upper(symbol) != xkb_keysym_to_lower(symbol);
    if (isLetter || !AM_Key::isPrintable(character))
        return {symbol, event.state};
    const auto usedUp = static_cast<uint16_t>(
        xkb_state_key_get_consumed_mods2(state.get(), event.detail, XKB_CONSUMED_MODE_GTK));
    return {symbol, static_cast<uint16_t>(event.state & ~usedUp)};
}

// Thousands of lines, so only for those who type accents.
void X11Keyboard::loadComposeTables() {
    // The user's own table goes first and so has precedence in translate. If it is complete, the
    // second isn't loaded.
    for (const char* locale : {characterLocale(), "en_US.UTF-8"}) {
        const Counted<xkb_compose_table> table(
            xkb_compose_table_new_from_locale(context_.get(), locale, XKB_COMPOSE_COMPILE_NO_FLAGS),
            xkb_compose_table_unref);
        if (!table)
            continue;
        xkb_compose_state* composer =
            composers_
                .emplace_back(xkb_compose_state_new(table.get(), XKB_COMPOSE_STATE_NO_FLAGS),
                              xkb_compose_state_unref)
                .get();
        // The Greek table lacks the accents of other languages.
        xkb_compose_state_feed(composer, XKB_KEY_dead_circumflex);
        // A table without sequences for this accent isn't COMPOSING now. The reset takes the trial
        // accent back, which would otherwise join the user's own.
        const bool isComplete = xkb_compose_state_get_status(composer) == XKB_COMPOSE_COMPOSING;
        xkb_compose_state_reset(composer);
        if (isComplete)
            return;
    }
}
