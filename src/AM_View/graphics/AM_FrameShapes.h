// Shapes that fill a control's whole rectangle: panels with a border.
#pragma once

#include "AM_View/graphics/AM_Shape.h"

// Its colours are background and border.
class AM_RoundRect : public AM_Shape {
public:
    static constexpr std::string_view typeName = "rounded rect";
    AM_RoundRect(iView_Owner* owner, int themeIndex)
        : AM_RoundRect(owner, themeIndex, "Rounded Rect") {}

    std::string_view getTypeName() const override { return typeName; }
    int getNumColours() const override { return 2; }
    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;

protected:
    // The border's middle line.
    struct Frame {
        AM_Rect rect;
        float radius;
        float width;
    };

    AM_RoundRect(iView_Owner* owner, int themeIndex, std::string_view displayName);
    AM_Properties getOwnParameters() override;
    Frame fitFrame(const AM_Rect& rect) const;

private:
    // Both 0..1, of a border 25 wide and of a radius of 100.
    float border_{};
    float radius_{};
};

// Its colours are body, caption band, border, and the border's lower right half.
class AM_CaptionRect : public AM_RoundRect {
public:
    static constexpr std::string_view typeName = "captioned rect";
    AM_CaptionRect(iView_Owner* owner, int themeIndex);

    std::string_view getTypeName() const override { return typeName; }
    int getNumColours() const override { return 4; }
    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;

protected:
    AM_Properties getOwnParameters() override;

private:
    void paintRounded(AM_Context& context, const Frame& frame, const AM_PaintOptions& options);
    void paintSquare(AM_Context& context, const Frame& frame, const AM_PaintOptions& options) const;
    void paintBorder(AM_Context& context, AM_Path& outline, float width) const;

    float caption_{};  // the band's height
    AM_Path outline_;  // kept for its storage
};
