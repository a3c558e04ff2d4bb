// A veil over the editor, on which a click makes the control below wait for a MIDI controller.
#pragma once

#include "AM_View/Controls/common/AM_SuspendedOverlays.h"
#include "AM_View/core/AM_View_Pane.h"

// Frames the controls that can learn; a double click unlearns. Racks, and the layer selectors that
// ask for it, still work through the veil.
class AM_View_MidiLearnPane : public AM_View_Pane {
public:
    static const AM_ControlType type;

    AM_View_MidiLearnPane(AM_ViewMan& viewMan, const AM_Rect& bounds);
    ~AM_View_MidiLearnPane() override;

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void receiveCom(std::string_view subject, std::string_view body) override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void timer() override;
    void draw(AM_Context& context) override;
    bool coversRect(const AM_Rect& /*rect*/) const override { return false; }
    AM_Properties getPropertyDescriptions() override;

private:
    // What the veil's picture was made for.
    struct Veil {
        vec2 size;
        float scale = 0.0f;
        float holeAlpha = 0.0f;
        uint32_t colour = 0;
        std::vector<AM_Rect> holes;
    };

    AM_ViewControl* findControlBelow(vec2 point);
    void followVisibility();
    void collectControls();
    // Collects on the next tick, and again once a rack has come to rest.
    void scheduleCollecting();
    void followAssignments(uint32_t writeCount);
    bool learn(AM_ViewControl& control, vec2 point);
    void drawVeil(AM_Context& context, const AM_Colour& colour);
    void paintVeil(const AM_Colour& colour);

    float holeAlpha_;
    bool wasVisible_ = false;
    AM_SuspendedOverlays overlays_;
    std::vector<AM_ControlRef<>> learnable_;
    AM_ControlRef<> pressed_;
    int collectCountdown_ = 0;
    int pollCountdown_ = 0;
    std::optional<uint32_t> seenWriteCount_;  // of the file of assignments
    Veil veil_;
    std::unique_ptr<AM_Context> veilPicture_;
};
