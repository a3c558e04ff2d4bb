// The look of menus and dialogs: their colours, their type and the shapes they are made of.
#pragma once

#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/drawing/AM_Font.h"
#include "AM_View/prompts/AM_PromptServices.h"

#include <array>

namespace AM_Prompt {

using Colour = std::uint32_t;  // 0xRRGGBBAA

namespace Palette {
inline constexpr Colour ground = 0x0C0F14FF;
inline constexpr Colour well = 0x0F1218FF;
inline constexpr Colour panel = 0x1C212AFF;
inline constexpr Colour lane = 0x222833FF;
inline constexpr Colour raised = 0x29303CFF;
inline constexpr Colour line = 0x2A313DFF;
inline constexpr Colour on = 0x333C4BFF;
inline constexpr Colour rim = 0x434D5EFF;
inline constexpr Colour dim = 0x6B7688FF;
inline constexpr Colour muted = 0x9FAABBFF;
inline constexpr Colour soft = 0xC3CBD8FF;
inline constexpr Colour text = 0xF0F3F8FF;
inline constexpr Colour gold = 0xF5CD6BFF;
inline constexpr Colour rose = 0xF794C4FF;
}  // namespace Palette

enum class Weight { regular, medium, semiBold };

struct TextStyle {
    Weight weight;
    float size;
};
inline constexpr TextStyle bodyText{Weight::regular, 12.0f};
inline constexpr TextStyle labelText{Weight::medium, 11.0f};
inline constexpr TextStyle buttonText{Weight::medium, 12.0f};
inline constexpr TextStyle defaultButtonText{Weight::semiBold, 12.0f};
inline constexpr TextStyle titleText{Weight::semiBold, 15.0f};

inline constexpr float rowHeight = 24.0f;
inline constexpr float lineHeight = 16.0f;
inline constexpr float windowRadius = 8.0f;
inline constexpr float controlRadius = 6.0f;
inline constexpr float highlightRadius = 4.0f;

enum class Sign { check, chevron, folder, exclamation, cross };

// The picture of one window, painted in the editor's units. It measures before it has a size.
class Painter {
public:
    explicit Painter(const Surroundings& surroundings);

    AM_Context& context() { return context_; }
    float scale() const { return context_.getScale(); }
    Colour accent() const { return accent_; }

    void fill(const AM_Rect& rect, Colour colour);
    void box(const AM_Rect& rect, float radius, Colour colour);
    void box(const AM_Rect& rect, float radius, Colour colour, Colour border);
    void sign(Sign which, vec2 centre, Colour colour);

    float measure(std::string_view text, TextStyle style);
    // See AM_AGG_Context.
    std::vector<float> findCarets(std::string_view text, TextStyle style);
    // From the point, on which the capitals are centred; only the clip ends it.
    void text(std::string_view text, vec2 left, TextStyle style, Colour colour);
    // In the middle of the rectangle's height, and shortened to its width.
    void text(std::string_view text, const AM_Rect& rect, TextStyle style, Colour colour,
              AM_TextAlignment alignment = AM_TextAlignment::left);

private:
    void use(TextStyle style);
    AM_Rect onPixels(const AM_Rect& rect) const;

    AM_AGG_Context context_;
    std::array<std::unique_ptr<AM_Font>, 3> fonts_;  // by weight; null for the default face
    Colour accent_;
};

}  // namespace AM_Prompt
