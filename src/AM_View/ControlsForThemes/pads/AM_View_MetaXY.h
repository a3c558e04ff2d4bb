// A handle that moves up to four parameters sideways and four up and down, all by the same amount.
#pragma once

#include "AM_View/Controls/common/AM_PortPosition.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_RGBA.h"

class AM_View_MetaXY : public AM_ViewControl {
public:
    static const AM_ControlType type;
    static constexpr int portsPerAxis = 4;
    enum ColourSlot { displayColour };
    enum GraphicSlot { backgroundGraphic, activeGraphic, grabGraphic, firstIndicatorGraphic };

    AM_View_MetaXY(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    // Only with a converter on the first port of the axis.
    void showParameterValue(int port, const AM_PortValue& value) override;
    void timer() override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override;
    void mouseWheel(int step, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;

    void draw(AM_Context& context) override;
    AM_Rect getPaintBounds() const override;

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void buildEditMenu() override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

private:
    enum class DisplayMode { none, panWidth, grabFeedback };

    struct Axis {
        int firstPort;
        std::vector<AM_PortPosition> ports = {};
        std::array<float, portsPerAxis> startValues{};
        float step = 1.0f;  // by the range of the parameter that was bound last
        float sensitivity = 1.0f;

        void noteStart();
        // From the start; mirrored, every second port goes the other way.
        void move(float change, bool isMirrored);
        float getFineStep() const;
        const AM_PortPosition* findLastBound() const;
        // Of the port that is farthest from its middle, -1 to 1.
        float getDeflection() const;
    };

    Axis& axisOf(int port) { return port < portsPerAxis ? x_ : y_; }
    void flipWidth();
    void assignSelection(Axis& axis);
    void drawPanWidth(AM_Context& context);
    void usePanFill(AM_Context& context, const AM_Colour& colour, float share);
    void drawGrabFeedback(AM_Context& context) const;

    Axis x_{0};
    Axis y_{portsPerAxis};

    DisplayMode displayMode_;
    float lineWidth_;
    vec2 padding_;
    std::vector<AM_GradientStop> stops_;  // kept for their storage

    vec2 pressPoint_;
    vec2 lastPoint_;
    float grabOpacity_ = 0.0f;  // between drags
    bool isActive_ = false;
    bool isFine_ = false;
    bool isMirrored_ = false;
};
