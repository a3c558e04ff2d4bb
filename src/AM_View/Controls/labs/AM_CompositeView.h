// Shows one graphic of the skin, zoomed and panned; sliders that it listens to adjust its colours.
#pragma once

#include "AM_View/Controls/labs/AM_LabControl.h"

class AM_CompositeView : public AM_LabControl {
public:
    static const AM_ControlType type;

    AM_CompositeView(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // A guest from the editor's graphics, or null.
    void setEditGraphic(AM_Graphic* graphic);
    AM_Graphic* getEditGraphic() const { return graphic_; }
    void selectNextGraphic();
    void selectPreviousGraphic();

    void listenerValueChanged(int listener, const AM_PortValue& value) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override;
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;
    void draw(AM_Context& context) override;

private:
    enum Listener { previousGraphic, nextGraphic, background, position, firstAdjustment };

    float getZoomFactor() const;
    void dropFormerGraphics() override;
    void drawGraphic(AM_Context& picture);
    std::string sampleColour(vec2 point) const;
    void updateAdjustmentControls();
    void setAdjustments(const AM_Adjustments& adjustments);
    bool showMenu(vec2 point, unsigned modifiers);
    void addGraphicItems();

    AM_Graphic* graphic_ = nullptr;
    float value_ = 0.0f;
    float background_ = 0.0f;  // grey level
    float zoom_ = 0.0f;        // four steps double the size
    vec2 pan_;
    vec2 lastPoint_;
    std::string sampleText_;
    int sampleSize_ = 1;  // pixels across
    int onlyPath_ = -1;   // of an SVG
    bool isUpdatingControls_ = false;
};
