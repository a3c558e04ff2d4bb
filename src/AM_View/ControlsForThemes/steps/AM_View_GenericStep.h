// The editor of a row of up to 128 steps, which can also trace a moving value.
#pragma once

#include "AM_View/Controls/common/AM_CurveStyle.h"
#include "AM_View/ControlsForThemes/steps/StepRow.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/geometry/AM_Path.h"

// It edits its own copy of the steps and sends that whole. While "WaveMode" is 0 or "Steps" is
// unbound it shows the wave display instead, and takes no presses.
class AM_View_GenericStep : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum Port { stepsPort, meterPort, numStepsPort, stepModePort, waveModePort, waveValuePort };
    enum ColourSlot {
        backgroundColour,
        borderColour,
        dotColour,
        lineColour,
        selectDotColour = 5,
        meterColour,
        fillColour,
    };
    enum GraphicSlot { backgroundGraphic };

    AM_View_GenericStep(AM_ViewMan& viewMan, const AM_Rect& bounds);

    int getStepCount() const { return row_.getCount(); }
    // Where a step begins, at the height of a value.
    vec2 toScreen(int step, float value) const;
    // One of the numbered commands, of which the menu offers most.
    void runCommand(int number);

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void writeParameterValue(int port, const AM_PortValue& value) override;
    AM_Properties getPropertyDescriptions() override { return style_.properties(); }
    void timer() override;
    void draw(AM_Context& context) override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int, unsigned) override {}
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override;

private:
    enum class StepMode { stairs, polyline, bars };
    enum class DragMode { draw, line, modifier, select, deselect };

    // The counts of a "NumSteps" that is a choice.
    static constexpr int stepCountTable[] = {2,  3,  4,  5,  6,  7,  8,  9,  10,
                                             11, 12, 16, 24, 32, 48, 64, 96, 128};
    // What a drag with Alt does, in all step editors of the process.
    static inline StepRow::Tool modifierDrawMode = StepRow::Tool::erase;

    struct Drag {
        DragMode mode = DragMode::draw;
        StepRow::Spot spot = {};  // of the press; while drawing, the last one written
        bool isHeld = false;      // on its step, wherever the pointer goes
        bool endsSelection = false;
    };

    // A bar of the wave display.
    struct Trace {
        float position = 0.0f;  // 0..1 from the left
        float value = 0.0f;
    };

    bool showsWave() const { return isWaveMode_ || !getParamInfo(stepsPort); }
    AM_Rect getEditArea() const;
    float getStepWidth() const;
    void takeStepCount(float value);
    void takeStepMode(float value);
    void pollSteps();
    void followMeter();
    void followWave();
    void sendSteps();
    void showStepValue(int step);

    float getBaseline() const;
    void appendOutline(AM_Path& path) const;
    void drawOutline(AM_Context& context) const;
    void drawDots(AM_Context& context) const;
    void drawBars(AM_Context& context) const;
    void drawWave(AM_Context& context) const;
    void useStepColour(AM_Context& context, int step, int plainSlot) const;

    // With `nearestPoint` a polyline's steps reach half their width to either side.
    StepRow::Spot findSpot(vec2 point, bool nearestPoint) const;
    void beginDrawing();
    void drawTo(StepRow::Spot spot);

    void showContextMenu(vec2 point, unsigned modifiers);
    void addSubMenus(AM_Menu::Menu& menu);
    std::function<void()> makeAction(int number);

    StepRow row_;
    bool countFromTable_ = false;
    StepMode stepMode_ = StepMode::bars;
    int meterStep_ = -1;
    int hoverStep_ = -1;
    Drag drag_;

    bool isWaveMode_ = false;
    std::array<Trace, 8> trail_{};  // newest first
    int idleTicks_ = 0;             // since the meter last moved
    AM_CurveStyle style_;
};
