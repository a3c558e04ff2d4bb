// Modifier bits, key codes and cursors, as windows and the editor name them.
#pragma once

#include "Platform/AM_Geometry.h"

#include <vector>

// The bits of every `modifiers` argument.
namespace AM_Modifier {
constexpr unsigned shift = 1;
constexpr unsigned secondary = 2;  // the right mouse button, or the Super key
constexpr unsigned control = 4;
constexpr unsigned alt = 8;
}  // namespace AM_Modifier

// A key is the character that it types (Ctrl-C is 'c' with AM_Modifier::control), or one of these.
namespace AM_Key {
constexpr char32_t backspace = 8;
constexpr char32_t tab = 9;
constexpr char32_t enter = 13;
constexpr char32_t escape = 27;
constexpr char32_t left = 28;
constexpr char32_t right = 29;
constexpr char32_t up = 30;
constexpr char32_t down = 31;

// Beyond Unicode, so that a text field tells them from characters.
constexpr char32_t pageUp = 0x110000;
constexpr char32_t pageDown = pageUp + 1;
constexpr char32_t end = pageUp + 2;
constexpr char32_t home = pageUp + 3;
constexpr char32_t insert = pageUp + 4;
constexpr char32_t forwardDelete = pageUp + 5;
constexpr char32_t f1 = pageUp + 6;
constexpr char32_t f2 = f1 + 1;
constexpr char32_t f3 = f1 + 2;
constexpr char32_t f4 = f1 + 3;
constexpr char32_t f5 = f1 + 4;

// True for the keys that a text field inserts.
constexpr bool isPrintable(char32_t key) {
    return key >= U' ' && key != 0x7F && key < pageUp;
}

// The code by which controls know the key: Ctrl with a letter is that control character (Ctrl-C is
// 3), F1 to F5 are 'g', 'c', 's', 'i', 'h', Page Up, Page Down, End and Home are 33 to 36, Insert
// is 45 and Delete 46. 0 for a character beyond Latin-1.
int toControlCode(char32_t key, unsigned modifiers);
}  // namespace AM_Key

// The cursors of the user's desktop theme.
enum class AM_CursorShape {
    arrow,
    dragMove,
    dragCopy,
    dragLink,
    notAllowed,
    resizeLeftRight,
    resizeUpDown,
    pointingHand,
    crosshair,
    contextualMenu,
    closedHand,
    openHand,
    text,
    wait,
};

// A cursor of our own.
struct AM_CursorImage {
    int width = 0;
    int height = 0;
    int hotspotX = 0;
    int hotspotY = 0;
    std::vector<AM_Pixel> pixels;  // premultiplied, width × height, top row first
};
