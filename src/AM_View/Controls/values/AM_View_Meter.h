// Shows what the engine measures: a level, a lamp of a running light, marks, or sixteen channels.
#pragma once

#include "AM_View/core/AM_ViewControl.h"
#include "AudioModulesFrame/description/AM_MultiMeterRecord.h"

// Polls its parameters while it is visible, and redraws when its picture would change.
class AM_View_Meter : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum Port { valuePort, marksPort, surroundPort };
    enum ColourSlot { backgroundColour, borderColour, valueColour };  // and seven for further marks
    enum GraphicSlot { backgroundGraphic, valueGraphic, handleGraphic };

    AM_View_Meter(AM_ViewMan& viewMan, const AM_Rect& bounds);

    float getValue(int port = 0) const override { return value_; }
    void setParameterValue(int port, const AM_PortValue& value) override;
    void timer() override;
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    // The clone of a lamp is the next lamp of its chain.
    void copySettingsTo(AM_ViewControl& clone) override;

private:
    // A record that stays as it is gets read less often.
    struct PolledRecord {
        AM_MultiMeterRecord record;
        int countdown = 0;
    };

    void pollRecord(Port port, PolledRecord& polled);
    void pollValue();
    bool looksAlike(float first, float second) const;
    float limit(float value) const;
    float positionOf(float value) const;
    // Nothing while the lamp is dark.
    std::optional<float> findBrightness(float value) const;

    void drawLamp(AM_Context& context);
    void drawLevel(AM_Context& context);
    void drawHandle(AM_Context& context, float position);
    void drawMarks(AM_Context& context);
    void drawSurround(AM_Context& context);

    float value_ = 0.0f;
    PolledRecord marks_;
    PolledRecord surround_;
    bool isVertical_;
    bool updatesModule_;  // a new value refreshes the controls of the value's module
    bool dims_;           // the lamp fades across its window
    bool isRunningLight_ = false;
    float lampStart_;  // the values at which the lamp is lit
    float lampRange_;
};
