// The filter that gives a picture a lit edge, a shaded edge and a shadow behind it.
#pragma once

#include "AM_View/ControlsForThemes/filters/AM_View_Filter.h"

class AM_View_Shadow : public AM_View_Filter {
public:
    static const AM_ControlType type;

    AM_View_Shadow(AM_ViewMan& viewMan, const AM_Rect& bounds);
    AM_Properties getPropertyDescriptions() override;

private:
    enum class Direction { right, left, down, up };

    void apply(AM_Context& picture) override;
    void paintHighlight(AM_Context& picture);
    void paintShade(AM_Context& picture);
    void paintShadow(AM_Context& picture);

    // The mask becomes the picture's alpha, looked up at an offset in pixels.
    void fillMask(const AM_Context& picture, int offsetX, int offsetY);
    // Its alpha rises late behind the edges that face one direction.
    void smearMask(const AM_Context& picture, float turns);
    void blurMask(float coefficient, float gain);
    // Each line through `step(state, byte)`, which answers the new byte; a state starts at 0.
    template <typename Step>
    void sweepMask(Direction direction, Step step);
    // 0..255: how much of the edge's effect a pixel gets.
    int getEdgeCover(std::size_t index, AM_Pixel pixel, float strength) const;

    float angle_, distance_, blur_, alpha_, highlight_, shade_, depth_, softness_;
    bool isInside_;  // only kept
    std::vector<uint8_t> mask_;
    int maskWidth_ = 0;
    int maskHeight_ = 0;
};
