// The plug at which cables begin. It is called "Wire@" and the name of the source that it stands
// for.
#pragma once

#include "AM_View/ControlsForThemes/cables/AM_View_WirePlug.h"

// It shows only the cable that is being drawn from it; the others are their destinations'.
class AM_View_WireOut : public AM_View_WirePlug {
public:
    static const AM_ControlType type;

    AM_View_WireOut(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // Draws a new cable; with the secondary button, moves all of them to another source.
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override { showCable(std::nullopt); }

    void boundsChanged() override { updateCables(); }
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    void reassignPort(int moduleId) override;
    void buildEditMenu() override;

private:
    void updateCables();
    // Null unplugs them.
    void moveCablesTo(const AM_View_WireOut* source);

    bool movesAll_ = false;
};
