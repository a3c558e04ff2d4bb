// The user's actions, as events of the server's XTEST extension.
#include "stress/ScreenUser.h"

#include <sys/uio.h>
#include <xcb/xcbext.h>
#include <xkbcommon/xkbcommon-keysyms.h>

namespace {

constexpr const char* texts[] = {"bass", "12.5", "-1e30", "nan", "../x", "0"};

enum Button : uint8_t { leftButton = 1, middleButton, rightButton, wheelUp, wheelDown };

struct FakeInputRequest {
    uint32_t header = 0;  // filled in by XCB
    uint8_t eventType;
    uint8_t detail;
    uint8_t unused[18] = {};
    int16_t x;
    int16_t y;
    uint8_t unusedEnd[8] = {};
};
static_assert(sizeof(FakeInputRequest) == 36);

AM_Rect placeOnScreen(const BusyTrack& track, const AM_Rect& place) {
    const AM_Rect editor = track.editorBounds();
    const float scale = editor.width / track.skin().size.x;
    return {editor.x + place.x * scale, editor.y + place.y * scale, place.width * scale,
            place.height * scale};
}

}  // namespace

ScreenUser::ScreenUser(Dice dice, std::function<void()> runHost, UserTally& tally)
    : dice_(dice), runHost_(std::move(runHost)), tally_(tally) {
    const xcb_setup_t& setup = *xcb_get_setup(server_.xcb());
    const auto numKeys = static_cast<uint8_t>(setup.max_keycode - setup.min_keycode + 1);
    const auto mapping = server_.ask(xcb_get_keyboard_mapping, xcb_get_keyboard_mapping_reply,
                                     setup.min_keycode, numKeys);
    const xcb_keysym_t* symbols = xcb_get_keyboard_mapping_keysyms(mapping.get());
    for (int key = 0; key < numKeys; ++key)
        keyCodes_.emplace(symbols[key * mapping->keysyms_per_keycode], setup.min_keycode + key);
}

void ScreenUser::turnTo(const BusyTrack& track, size_t page) {
    constexpr int deepestPrompts = 8;
    for (int tries = 0; tries < deepestPrompts && findPrompt(track); ++tries) {
        strike(XKB_KEY_Escape);
        runHost_();
    }
    const uint32_t onTop = XCB_STACK_MODE_ABOVE;
    if (!findPrompt(track))
        xcb_configure_window(server_.xcb(), track.window(), XCB_CONFIG_WINDOW_STACK_MODE, &onTop);
    // A tab first: the button of a page that is open would close it.
    for (const size_t step : {size_t{0}, page})
        click(placeOnScreen(track, track.skin().pages[step].opener).centre(), leftButton);
}

void ScreenUser::act(const BusyTrack& track, size_t page) {
    constexpr xcb_keysym_t modifiers[] = {XKB_KEY_Shift_L, XKB_KEY_Control_L, XKB_KEY_Alt_L};
    std::vector<xcb_keysym_t> held;
    std::ranges::copy_if(modifiers, std::back_inserter(held),
                         [this](xcb_keysym_t) { return dice_.oneIn(8); });
    for (const xcb_keysym_t modifier : held)
        setKey(modifier, true);
    const std::optional<Prompt> prompt = findPrompt(track);
    if (prompt && !dice_.oneIn(12))
        answer(*prompt);
    else
        work(track, page);
    for (const xcb_keysym_t modifier : held)
        setKey(modifier, false);
    ++tally_.actions;
}

std::vector<xcb_window_t> ScreenUser::childrenOf(xcb_window_t window) const {
    const auto tree = server_.ask(xcb_query_tree, xcb_query_tree_reply, window);
    if (!tree)
        return {};
    const xcb_window_t* first = xcb_query_tree_children(tree.get());
    return {first, first + tree->children_len};
}

// Fields and most dialogs are windows within the editor's; the others stand on the screen.
std::optional<ScreenUser::Prompt> ScreenUser::findPrompt(const BusyTrack& track) {
    std::optional<Prompt> uppermost;
    const auto consider = [&](xcb_window_t window, bool isMenu) {
        const std::optional<AM_PixelRect> bounds = server_.screenBounds(window);
        if (bounds && bounds->width > 1)  // not the holder of the focus
            uppermost = {bounds->toRect(), isMenu};
    };
    for (const xcb_window_t editor : childrenOf(track.window())) {
        for (const xcb_window_t inset : childrenOf(editor))
            consider(inset, false);
    }
    for (const xcb_window_t window : childrenOf(server_.root())) {
        for (const xcb_atom_t type : server_.words(window, "_NET_WM_WINDOW_TYPE")) {
            if (type != server_.atom("_NET_WM_WINDOW_TYPE_DND"))
                consider(window, type == server_.atom("_NET_WM_WINDOW_TYPE_POPUP_MENU"));
        }
    }
    return uppermost;
}

void ScreenUser::answer(const Prompt& prompt) {
    const bool isMenu = prompt.isMenu;
    ++(isMenu ? tally_.inMenus : tally_.inDialogs);
    const AM_Rect& all = prompt.bounds;
    const AM_Rect buttons =
        AM_Rect::fromEdges(all.centre().x, all.bottom() - 48, all.right(), all.bottom() - 16);
    const vec2 point = pickPoint(all);
    // clang-format off
    switch (dice_.below(12)) {
        case 0: return pressAnyKey();
        case 1: return strike(XKB_KEY_Return);
        case 2: return click(point, dice_.oneIn(2) ? wheelUp : wheelDown, 3);
        case 3: return drag(point, pickPoint(all));
        case 4: return click(point, dice_.oneIn(2) ? leftButton : rightButton, 2);
        case 5: case 6: if (!isMenu) return type(dice_.pick(texts));  [[fallthrough]];
        case 7: case 8: if (!isMenu) return click(pickPoint(buttons), leftButton); [[fallthrough]];
        default: return click(point, leftButton);
    }
    // clang-format on
}

void ScreenUser::work(const BusyTrack& track, size_t page) {
    const AM_Rect screen{0, 0, static_cast<float>(server_.screen().width_in_pixels),
                         track.editorBounds().height};
    const vec2 point = pickPoint(track, page);
    // clang-format off
    switch (dice_.below(16)) {
        case 0: case 1: case 2: return click(point, rightButton);
        case 3: return click(point, leftButton, 2);
        case 4: return drag(point, pickPoint(track, page));
        case 5: case 6: return drag(point, point.towards(pickPoint(track, page), 0.15f));
        case 7: return drag(point, pickPoint(screen));  // also into the other editor
        case 8: return click(point, dice_.oneIn(2) ? wheelUp : wheelDown, 1 + dice_.below(5));
        case 9: case 10: return pressAnyKey();
        case 11: return type(dice_.pick(texts));
        default: return click(point, dice_.oneIn(20) ? middleButton : leftButton);
    }
    // clang-format on
}

vec2 ScreenUser::pickPoint(const AM_Rect& area) {
    return {area.x + area.width * dice_.share(), area.y + area.height * dice_.share()};
}

// Mostly within a control, so that the small ones get their share.
vec2 ScreenUser::pickPoint(const BusyTrack& track, size_t page) {
    const SkinMap& skin = track.skin();
    if (dice_.oneIn(4))
        return pickPoint(track.editorBounds());
    return pickPoint(
        placeOnScreen(track, dice_.pick(dice_.oneIn(5) ? skin.bars : skin.pages[page].controls)));
}

void ScreenUser::click(vec2 point, uint8_t button, int times) {
    moveTo(point);
    for (int done = 0; done < times; ++done) {
        fake(XCB_BUTTON_PRESS, button);
        if (times == 1 && dice_.oneIn(2))
            runHost_();
        fake(XCB_BUTTON_RELEASE, button);
    }
    runHost_();
}

// Now and then another button or a key comes between.
void ScreenUser::drag(vec2 from, vec2 to) {
    constexpr int numMoves = 6;
    moveTo(from);
    fake(XCB_BUTTON_PRESS, leftButton);
    for (int move = 1; move <= numMoves; ++move) {
        const vec2 point = from.towards(to, static_cast<float>(move) / numMoves);
        moveTo(point);
        if (dice_.oneIn(40))
            pressAnyKey();
        if (dice_.oneIn(40))
            click(point, dice_.oneIn(2) ? rightButton : wheelUp);
    }
    fake(XCB_BUTTON_RELEASE, leftButton);
    runHost_();
}

void ScreenUser::pressAnyKey() {
    constexpr xcb_keysym_t plain[] = {
        XKB_KEY_BackSpace, XKB_KEY_Tab,     XKB_KEY_Return,    XKB_KEY_Escape, XKB_KEY_Left,
        XKB_KEY_Right,     XKB_KEY_Up,      XKB_KEY_Down,      XKB_KEY_Delete, XKB_KEY_Home,
        XKB_KEY_End,       XKB_KEY_Page_Up, XKB_KEY_Page_Down, XKB_KEY_space,  XKB_KEY_5};
    if (!dice_.oneIn(3))
        return strike(dice_.pick(plain));
    setKey(XKB_KEY_Control_L, true);
    strike(dice_.pick(std::string_view("acvxzy")));
    setKey(XKB_KEY_Control_L, false);
}

void ScreenUser::type(std::string_view text) {
    for (const char character : text) {
        setKey(character, true);
        setKey(character, false);
    }
    runHost_();
}

void ScreenUser::strike(xcb_keysym_t symbol) {
    setKey(symbol, true);
    setKey(symbol, false);
    runHost_();
}

void ScreenUser::setKey(xcb_keysym_t symbol, bool isDown) {
    fake(isDown ? XCB_KEY_PRESS : XCB_KEY_RELEASE, keyCodes_.at(symbol));
}

void ScreenUser::moveTo(vec2 point) {
    fake(XCB_MOTION_NOTIFY, 0, point);
    if (dice_.oneIn(2))
        runHost_();
}

void ScreenUser::fake(uint8_t eventType, uint8_t detail, vec2 point) {
    static xcb_extension_t extension{"XTEST", 0};
    constexpr uint8_t fakeInput = 2;
    FakeInputRequest request{.eventType = eventType,
                             .detail = detail,
                             .x = static_cast<int16_t>(point.x),
                             .y = static_cast<int16_t>(point.y)};
    const xcb_protocol_request_t kind{1, &extension, fakeInput, true};
    iovec parts[] = {{}, {}, {&request, sizeof(request)}};  // XCB uses the two in front
    xcb_send_request(server_.xcb(), 0, &parts[2], &kind);
    server_.synchronize();
}
