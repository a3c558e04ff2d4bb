// Shows its graphics at the places, sizes and opacities that a module writes into a parameter.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

#include <array>

struct AM_GraphicsScene {
    struct Placement {
        vec2 centre;  // in shares of the control's size
        uint32_t slot = 0;
        float opacity = 0.0f;
        float scale = 0.0f;
    };

    std::array<Placement, 16> placements;
    uint64_t count = 0;
    uint8_t hasChanged = 0;  // the control compares the placements instead
};
static_assert(sizeof(AM_GraphicsScene) == 336);

class AM_View_GraphicsPlotter : public AM_ViewControl {
public:
    static const AM_ControlType type;

    AM_View_GraphicsPlotter(AM_ViewMan& viewMan, const AM_Rect& bounds);
    void timer() override;
    void draw(AM_Context& context) override;

private:
    AM_GraphicsScene scene_;
};
