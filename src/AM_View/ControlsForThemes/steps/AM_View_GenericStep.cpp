// The step editor's ports, and what it follows from tick to tick.
#include "AM_View/ControlsForThemes/steps/AM_View_GenericStep.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_EditedRecord.h"
#include "AM_View/drawing/AM_NoiseGenerator.h"

namespace {

constexpr AM_PortKinds stepChoiceKinds = PortKind::integer | PortKind::continuous;
constexpr AM_PortKinds stepPolledKinds = PortKind::continuous | PortKind::meter;
// The positions match the header's Port enum, whose values serve as port numbers, so both lists
// have to change together.
constexpr AM_PortDescriptor stepPorts[] = {
    {"Steps", PortKind::complex | PortKind::bytes},
    {"Meter", stepPolledKinds},
    {"NumSteps", stepChoiceKinds},
    {"StepMode", stepChoiceKinds},
    {"WaveMode", stepChoiceKinds | stepPolledKinds},
    {"WaveVal", stepPolledKinds},
};
// ColourSlot indexes these names. The enum has no entry for "Text", which is why it jumps from
// lineColour at 3 to selectDotColour at 5.
constexpr std::string_view stepColours[] = {"Background", "Border",    "Dot",   "Line",
                                            "Text",       "SelectDot", "Meter", "Fill"};
constexpr std::string_view stepGraphics[] = {"Background"};

}  // namespace

const AM_ControlType AM_View_GenericStep::type =
    AM_ControlType::of<AM_View_GenericStep>("GenericStep", {200, 100});

AM_View_GenericStep::AM_View_GenericStep(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = stepPorts,
                            .colours = stepColours,
                            .graphics = stepGraphics,
                            .flags = ControlFlag::timer});
    // The tool is shared by all step editors, so creating another one sets it back to erase for
    // the others too.
    modifierDrawMode = StepRow::Tool::erase;
    for (float& preview : row_.values)
        preview = 2.0f * AM_NoiseGenerator::running().next() - 1.0f;
}

AM_Rect AM_View_GenericStep::getEditArea() const {
    constexpr float margin = 5.0f;
    return getBounds().inset(margin);
}

// Whole pixels, as long as every step gets one.
float AM_View_GenericStep::getStepWidth() const {
    // In an edit area 190 wide, 16 steps get 11.875 pixels each, cut to 11, and the 14 pixels left
    // over stay empty at the right. In one 90 wide, 128 steps keep their 0.7 pixels, since cutting
    // that to 0 would put all steps in one place.
    const float width = getEditArea().width / static_cast<float>(row_.getCount());
    return width >= 1.0f ? std::trunc(width) : width;
}

// Value 1 lies at the top of the edit area, 0 at its centre and -1 at the bottom. A step equal to
// the count is allowed and gives the right edge of the last step.
vec2 AM_View_GenericStep::toScreen(int step, float value) const {
    const AM_Rect area = getEditArea();
    return {area.x + static_cast<float>(step) * getStepWidth(),
            area.centre().y - area.height / 2 * value};
}

// ---- Values ----

void AM_View_GenericStep::connectParameterPort(int port, const ParamInfo* parameter) {
    // A maximum between these is that of a choice among the table's counts.
    constexpr float mostPlainSteps = 16.0f;
    constexpr float nextPlainSteps = 32.0f;
    if (port == numStepsPort) {
        // The table has 18 counts, so a choice among them ends at 17 and passes, while plain
        // counts up to 16 or 32 fail the strict comparisons. A null parameter clears the flag.
        countFromTable_ = parameter && parameter->maxValue > mostPlainSteps &&
                          parameter->maxValue < nextPlainSteps;
    }
    AM_ViewControl::connectParameterPort(port, parameter);
    if (port != stepsPort || !getParamInfo(stepsPort))
        return;
    // Without a "NumSteps" parameter the size of the record decides: a maximum of 64 bytes makes
    // 16 steps of 4 bytes.
    if (!getParamInfo(numStepsPort))
        row_.setCount(AM_PixelRect::truncate(getMaxValue(stepsPort) / sizeof(float)));
    pollSteps();
}

void AM_View_GenericStep::setParameterValue(int port, const AM_PortValue& value) {
    // What isEcho() recognises as the editor's own record is not read back into the row, but still
    // goes on to the base class below.
    if (port == stepsPort && value && getParamInfo(stepsPort) &&
        !AM_EditedRecord::isEcho(value, &row_.values))
        row_.values = StepRow::read(value);
    else if (port == numStepsPort)
        takeStepCount(value.number());
    else if (port == stepModePort)
        takeStepMode(value.number());
    AM_ViewControl::setParameterValue(port, value);
}

void AM_View_GenericStep::takeStepCount(float value) {
    constexpr int lastChoice = std::size(stepCountTable) - 1;
    const int number = AM_PixelRect::truncate(value);
    // Choice 11 means 16 steps. Numbers outside the table take its nearest end, so -1 gives 2
    // steps and 40 gives 128.
    row_.setCount(countFromTable_ ? stepCountTable[std::clamp(number, 0, lastChoice)] : number);
}

void AM_View_GenericStep::takeStepMode(float value) {
    const auto mode = static_cast<StepMode>(AM_PixelRect::truncate(value));
    // An unknown mode is kept, and traced just once because the exchange sees no further change.
    // draw() then shows neither bars nor an outline.
    if (std::exchange(stepMode_, mode) != mode &&
        (mode < StepMode::stairs || mode > StepMode::bars))
        AM_STD::trace("unknown step mode in generic Step view");
}

void AM_View_GenericStep::sendSteps() {
    AM_EditedRecord::send(*this, stepsPort, AM_PortValue::record(row_.values));
}

// The value shown is that of the drag's current spot. While drawing, that spot may lie beyond the
// row, hence the limit before it is used as an index.
void AM_View_GenericStep::writeParameterValue(int port, const AM_PortValue& value) {
    AM_ViewControl::writeParameterValue(port, value);
    if (port == stepsPort)
        showStepValue(row_.limitStep(drag_.spot.step));
}

void AM_View_GenericStep::showStepValue(int step) {
    AM_EditedRecord::showField(*this, stepsPort, "Step Value",
                               AM_STD::toText("#%d=%.2f", step + 1, row_.values[step] * 100.0f));
}

// ---- Ticks ----

void AM_View_GenericStep::timer() {
    if (!isVisible())
        return;
    // The value is truncated, so 0.9 still counts as 0. The flag is stored before the meter is
    // followed, because showsWave() reads it to choose between the two ways.
    const bool isWaveMode =
        getParamInfo(waveModePort) && AM_PixelRect::truncate(getValue(waveModePort)) == 0;
    if (std::exchange(isWaveMode_, isWaveMode) != isWaveMode)
        invalidate();
    pollSteps();
    if (!getParamInfo(meterPort))
        return;
    if (showsWave())
        followWave();
    else
        followMeter();
}

// Nobody announces the changes of plain bytes.
void AM_View_GenericStep::pollSteps() {
    if (!getPort(stepsPort)->isBoundTo(PortKind::bytes))
        return;
    const AM_PortValue value = getParameterValuePointer(stepsPort);
    // The comparison keeps unchanged bytes from being set again on each tick. A difference takes
    // the same way as an announced value.
    if (StepRow::read(value) != row_.values)
        setParameterValue(stepsPort, value);
}

void AM_View_GenericStep::followMeter() {
    const float value = getValue(meterPort);
    // A reading above the maximum counts as the minimum, so the mark returns to the start of the
    // range and not to its end.
    const int step =
        AM_PixelRect::truncate(value > getMaxValue(meterPort) ? getMinValue(meterPort) : value);
    if (std::exchange(meterStep_, step) != step)
        invalidate();
}

// The trail goes on for a while after the meter has stopped, and so fades into its newest bar.
void AM_View_GenericStep::followWave() {
    constexpr float leastMove = 0.002f;
    constexpr int settleTicks = 60;
    const float position = AM_EditedRecord::limit(getValue(meterPort), 0, 1);
    const bool hasMoved = std::abs(position - trail_[0].position) > leastMove;
    idleTicks_ = hasMoved ? 0 : std::min(idleTicks_ + 1, settleTicks);
    if (idleTicks_ == settleTicks)
        return;
    std::shift_right(trail_.begin(), trail_.end(), 1);
    // At rest the old position is kept, so that slow moves add up. At 0.0015 a tick the first one
    // is ignored, but the second differs by 0.003 from the stored position and counts. After the
    // shift, trail_[1] holds what was the newest bar.
    trail_[0] = {hasMoved ? position : trail_[1].position, getValue(waveValuePort)};
    invalidate();
}
