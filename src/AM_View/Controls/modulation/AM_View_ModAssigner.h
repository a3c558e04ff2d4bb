// A modulation source that the user drags onto the control that it is to modulate.
#pragma once

#include "AM_View/Controls/modulation/AM_Beam.h"
#include "AM_View/Controls/modulation/AM_View_ModClient.h"
#include "AM_View/core/AM_FontControl.h"

// At most one assigner of an editor is armed: the controls that its source modulates are then its
// clients, and show their depths.
class AM_View_ModAssigner : public AM_FontControl {
public:
    static const AM_ControlType type;
    enum ColourSlot { backgroundColour, textColour, armedTextColour, modColour, highlightColour };
    enum GraphicSlot { backgroundGraphic, foregroundGraphic, armedGraphic };

    AM_View_ModAssigner(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // 0 while the name is that of no source.
    int getSourceIndex();
    bool isArmed() const { return isArmed_; }
    // Whether a change of a routing brings the matrix into view.
    bool showsMatrix() const { return showsMatrix_; }
    // Arms the assigner.
    void linkClients();
    // A client's answer.
    void addClient(AM_View_ModClient& client);

    AM_ModulationColours getModulationColours() const;
    // The skin's colour for beams, else the named one.
    static const AM_Colour* findBeamColour(AM_ViewMan& viewMan, std::string_view fallback);

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void timer() override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override { beam_.end(); }
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override;

    void draw(AM_Context& context) override;
    void drawOverlay(AM_Context& context, const AM_Rect& clip) override;
    AM_Rect getPaintBounds() const override;
    AM_Rect copyBounds() const override { return beam_.getBounds(); }

    AM_Properties getPropertyDescriptions() override;
    void propertyChanged(std::string_view name) override;
    void buildEditMenu() override;

private:
    enum class HoverPlace { left, centre, right };

    // One destination of one slot.
    struct Route {
        const ParamInfo* source;
        const ParamInfo* destination;
        const ParamInfo* depth;
        int linkedTarget = 0;
        int knownTarget = 0;
    };

    void disarm();
    void resolveRoutes();
    int readTarget(const Route& route);
    void followRoutes();
    AM_ModuleRequest makeRequest(AM_ModuleRequest::Kind kind);
    void dropOn(AM_ViewControl& target);
    void sayThatAllSlotsAreInUse();
    void showContextMenu(vec2 point, unsigned modifiers);
    void setHovered(bool isHovered);
    vec2 getHoverCentre() const;
    AM_BeamStyle getBeamStyle() const;

    std::string displayText_;
    std::string sourceName_;
    HoverPlace hoverPlace_;
    bool showsMatrix_;

    AM_Beam beam_{*this};
    std::vector<Route> routes_;
    std::vector<AM_ControlRef<AM_View_ModClient>> clients_;
    int sourceIndex_ = 0;
    bool isArmed_ = false;
    bool isHovered_ = false;
};
