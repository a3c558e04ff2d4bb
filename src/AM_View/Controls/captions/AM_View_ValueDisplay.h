// Shows one parameter's value as a text, or as a frame of a graphic.
#pragma once

#include "AM_View/core/AM_FontControl.h"

// Polls its parameter, which may be a meter, and never writes it.
class AM_View_ValueDisplay : public AM_FontControl {
public:
    static const AM_ControlType type;
    enum ColourSlot { backgroundColour, borderColour, textColour };
    enum GraphicSlot { backgroundGraphic, valueGraphic };

    AM_View_ValueDisplay(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // Empty without a parameter.
    std::string formatValueText() const;

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void timer() override;
    AM_ViewControl* getControlInPoint(vec2 point) override;
    void draw(AM_Context& context) override;
    // The control that sets the value has it; here it would cover the number.
    void drawLockBadge(AM_Context&, const AM_Rect&) override {}
    bool isMidiLearnable() const override { return true; }

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void propertyChanged(std::string_view name) override;
    void outputProperties(std::ostream& script) override;
    void buildEditMenu() override;

private:
    enum class Format { number, generic, alternative, seconds };

    // Settles format and alternative unit against the parameter.
    void updateRepresentation();
    void forgetText();

    float value_ = 0.0f;
    std::optional<std::string> text_;  // as last drawn
    int decimals_ = 0;
    Format format_ = Format::number;
    std::optional<UnitType> alternativeUnit_;
    bool clicksThrough_ = false;
};
