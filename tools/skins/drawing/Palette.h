// The colours of the editor. Skins name them, so that a theme has to change each only once.
#pragma once

#include <cstdint>
#include <string_view>

struct Colour {
    std::string_view name;  // empty: no colour
    uint32_t rgb = 0;
    uint8_t opacity = 0xFF;
};

// What a panel is told by: full for lines and titles, a tint for bars, a shade for large areas.
struct Hue {
    Colour full;
    Colour tint;
    Colour shade;
};

namespace Palette {

inline constexpr Colour ground{"Ground", 0x0C0F14};
inline constexpr Colour panelTop{"Panel top", 0x1C212A};
inline constexpr Colour panelBottom{"Panel bottom", 0x171B23};
inline constexpr Colour well{"Well", 0x0F1218};
inline constexpr Colour stripe{"Stripe", 0x13171E};
inline constexpr Colour lane{"Lane", 0x222833};
inline constexpr Colour raised{"Raised", 0x29303C};
inline constexpr Colour on{"On", 0x333C4B};
inline constexpr Colour line{"Line", 0x2A313D};
inline constexpr Colour track{"Track", 0x39424F};
inline constexpr Colour cap{"Cap", 0x303846};
inline constexpr Colour rim{"Rim", 0x434D5E};
inline constexpr Colour key{"Key", 0x737F93};
inline constexpr Colour dim{"Dim", 0x6B7688};  // too dark for text
inline constexpr Colour muted{"Muted", 0x9FAABB};
inline constexpr Colour soft{"Soft", 0xC3CBD8};
inline constexpr Colour text{"Text", 0xF0F3F8};
inline constexpr Colour shade{"Shade", 0x171B23, 0xA0};  // over what has no effect
inline constexpr Colour invisible{"invisible"};          // the editor's own

inline constexpr Colour greys[] = {ground, panelTop, panelBottom, well,  stripe, lane,
                                   raised, on,       line,        track, cap,    rim,
                                   key,    dim,      muted,       soft,  text,   shade};

// Mint is for envelopes, sky for modulation and gold for time; each effect has one hue.
inline constexpr Hue mint{{"Mint", 0x5FDDB7}, {"Mint tint", 0x17514A}, {"Mint shade", 0x133231}};
inline constexpr Hue sky{{"Sky", 0x66BDFF}, {"Sky tint", 0x1A4268}, {"Sky shade", 0x142A40}};
inline constexpr Hue gold{{"Gold", 0xF5CD6B}, {"Gold tint", 0x574320}, {"Gold shade", 0x332A1C}};
inline constexpr Hue rose{{"Rose", 0xF794C4}, {"Rose tint", 0x5A2A4C}, {"Rose shade", 0x341E32}};

inline constexpr Hue hues[] = {mint, sky, gold, rose};

// An edition's own hue, for the way of the sound. Menus and dialogs take it up too.
constexpr Hue accent(uint32_t full, uint32_t tint, uint32_t shade) {
    return {{"Accent", full}, {"Accent tint", tint}, {"Accent shade", shade}};
}

}  // namespace Palette
