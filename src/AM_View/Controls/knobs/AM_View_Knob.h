// The rotary control: three graphics show a parameter on an arc of 300 degrees.
#pragma once

#include "AM_View/Controls/common/AM_PortPosition.h"
#include "AM_View/Controls/knobs/AM_ValueNameTable.h"
#include "AM_View/Controls/knobs/AM_ValuePress.h"
#include "AM_View/Controls/modulation/AM_View_ModClient.h"
#include "AM_View/drawing/AM_Blending.h"

// The port "Menu" may hold a choice that belongs to the knob, such as the source whose depth it
// sets. The label then names the choice, and while that is "none" the knob rests at its default.
class AM_View_Knob : public AM_View_ModClient {
public:
    static const AM_ControlType type;
    enum Port { valuePort, menuPort };
    enum GraphicSlot { backgroundGraphic, foregroundGraphic, pointerGraphic };
    static constexpr float arcDegrees = 300.0f;

    AM_View_Knob(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // What the graphics show: 0 at the start of the arc, 1 at its end.
    float getPosition() const;
    // The value to which a click on the ring points.
    float angleToValue(vec2 point) const;

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    AM_ViewControl& addSubControl(std::unique_ptr<AM_ViewControl> child,
                                  uint32_t layerMask = allLayers,
                                  bool offsetByParent = true) override;

    AM_ViewControl* getControlInPoint(vec2 point) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;
    bool isValueEditableByText() const override;

    void draw(AM_Context& context) override;
    AM_Rect getPaintBounds() const override;
    bool isRound() const override { return true; }

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void addContextMenuItems(AM_Menu::Menu& menu) override;
    void buildEditMenu() override;

protected:
    void MC_drawModulation(AM_Context& context, float depth,
                           const AM_ModulationColours& colours) override;

private:
    // In percent of the width.
    struct Pointer {
        float size;
        float orbit;  // its diameter
    };
    // An entry of the GUI editor that copies the present value into a setting.
    struct ValueCopy {
        std::string_view label;
        std::function<void()> perform;
    };

    AM_Properties knobProperties();
    std::vector<ValueCopy> listValueCopies();
    void setQuantiseStep(float step, bool isModulo);
    // The quantise step is one of the two; 0 is none.
    float getGridStep() const { return usesModulo_ ? 0.0f : std::max(quantiseStep_, 0.0f); }
    float getModulo() const { return usesModulo_ ? std::max(quantiseStep_, 0.0f) : 0.0f; }

    void followMenu();
    std::optional<std::string_view> getMenuChoice() const;
    bool hasMenuName() const { return menuNames_.isEmpty() || getMenuChoice(); }

    float getRestingPosition() const;
    float percentOfWidth(float percent) const { return getBounds().width * percent / 100.0f; }
    void drawPointer(AM_Context& context, float position);

    vec2 fromCentre(vec2 point) const;
    float getArcAngle(vec2 point) const;
    void announceTouch();
    void clickRing(vec2 point);
    void dragRing(vec2 point);
    float getCoarseChange(float distance, float customScale) const;
    bool isOnSnap() const;
    void dragVertically(float distance, float customScale);
    float getRasterStep() const;
    float getExactValue() const;
    void turnTo(float exactValue);
    void showValueMenu(vec2 point, unsigned modifiers);
    void showContextMenu(vec2 point, unsigned modifiers);

    AM_PortPosition value_{*this, valuePort, {0.0f, 100.0f, 50.0f}};
    AM_ValueNameTable menuNames_;

    AM_BlendMode foregroundBlend_;
    AM_BlendMode pointerBlend_;
    bool pointerOrbits_;
    bool backgroundNeedsValue_;
    bool usesModulo_;
    bool touchSelects_;   // a touch shows the layers that are called like the choice
    float customScale_;   // change for each unit of a drag
    float customSnap_;    // a drag lingers at its multiples
    float radialExtent_;  // of the ring around the face, in radii
    float quantiseStep_;
    int mouseTravel_;  // of a drag through the range, in percent of the editor's height
    float ringDiameter_;
    float ringWidth_;
    Pointer pointer_;

    AM_ValuePress press_;
    int snapHold_ = 0;  // drag events for which the value still lingers
    bool isRingDrag_ = false;
};
