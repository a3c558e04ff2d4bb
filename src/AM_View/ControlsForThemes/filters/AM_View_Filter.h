// The controls that change the off-screen picture of their parent, as far as it has been drawn: its
// relief, its texture, its colours and sharpness.
#pragma once

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_Blending.h"

// Works only in play mode, and only while the picture is renewed.
class AM_View_Filter : public AM_ViewControl {
public:
    AM_Rect getPaintBounds() const override;
    void drawRecursive(AM_Context& context, const AM_Rect& clip,
                       AM_DrawPasses passes = {}) override;
    void propertyChanged(std::string_view /*name*/) override { invalidate(); }

protected:
    // Whether it works on the picture that its parent is being drawn into, if the parent fills it:
    // that of a surface before it, or of a pane around its parent.
    enum class Reach { pane, surface };
    AM_View_Filter(AM_ViewMan& viewMan, const AM_Rect& bounds, const AM_ControlType& type,
                   Reach reach, std::span<const std::string_view> colours = {});

    virtual void apply(AM_Context& picture) = 0;

    bool claimsParentBounds_ = true;

private:
    AM_Context* findPicture(AM_Context& context) const;

    const Reach reach_;
};

// Colour corrections, blur, noise, a colour laid over all, and opacity.
class AM_View_StandardFilter : public AM_View_Filter {
public:
    static const AM_ControlType type;

    AM_View_StandardFilter(AM_ViewMan& viewMan, const AM_Rect& bounds);
    AM_Properties getPropertyDescriptions() override;

private:
    void apply(AM_Context& picture) override;
    void layColourOver(AM_Context& picture) const;

    float alpha_, brightness_, contrast_, gamma_, noise_, gauss_, hue_, saturation_, value_;
    AM_BlendMode colourMode_;
};

// Takes alpha for height, and lights that relief from the upper left.
class AM_View_BumpFilter : public AM_View_Filter {
public:
    static const AM_ControlType type;

    AM_View_BumpFilter(AM_ViewMan& viewMan, const AM_Rect& bounds);
    AM_Properties getPropertyDescriptions() override;

private:
    void apply(AM_Context& picture) override;

    float highlight_, shade_;
};

// Paints a smooth texture wherever the picture is covered: grey, or through a gradient.
class AM_View_PNoise : public AM_View_Filter {
public:
    static const AM_ControlType type;

    AM_View_PNoise(AM_ViewMan& viewMan, const AM_Rect& bounds);
    AM_Properties getPropertyDescriptions() override;

private:
    void apply(AM_Context& picture) override;
    double perlinOctaves(double x, double y) const;

    int octaves_;
    float fading_;   // each octave is weaker by this factor
    float spacing_;  // and finer by this one
    vec2 zoom_;
    std::vector<float> texture_;
};
