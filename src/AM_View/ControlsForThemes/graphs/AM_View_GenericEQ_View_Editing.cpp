// The generic EQ's mouse, menu, clipboard and formant presets.
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/graphs/AM_View_GenericEQ_View.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

namespace {

// Frequency settings count semitones above this, so 12 units double it: 36 is 55 * 2^3 = 440 Hz,
// and 100 is about 17.7 kHz.
constexpr float eqLowestHertz = 55.0f;  // at frequency 0
constexpr float eqFineStep = 0.01f;     // units for each pixel
// Bounds both the frequency and the q of a dragged band.
constexpr AM_ValueRange eqPercentRange{0.0f, 100.0f};
constexpr AM_ValueRange eqOutputRange{-36.0f, 36.0f};

// The frequency is kept in hertz here and becomes semitones only when a preset is applied; gain
// and q are written as they stand.
struct Formant {
    float hertz;
    float gain;
    float q;
};
struct FormantPreset {
    std::string_view name;
    std::array<Formant, 4> formants;
};

// clang-format off
constexpr FormantPreset formantPresets[] = {
    {"Child A",  {{{825.41f, 0, 62}, {1444.51f,  -8, 58}, {3172.64f,    -16, 54}, {4450.25f, -24, 52}}}},
    {"Child E",  {{{589.33f, 0, 62}, {2391.57f,  -8, 58}, {3425.88f,    -14, 54}, {4394.13f, -24, 52}}}},
    {"Child I",  {{{359.25f, 0, 62}, {2290.25f, -10, 58}, {3561.06f,    -12, 56}, {4439.99f, -24, 38}}}},
    {"Child O",  {{{529.05f, 0, 60}, { 948.22f,  -6, 58}, {3105.53f,    -14, 54}, {4351.25f, -24, 44}}}},
    {"Child U",  {{{466.50f, 0, 62}, {1075.96f, -12, 58}, {2978.93f,    -20, 48}, {4200.81f, -24, 25}}}},
    {"Female A", {{{800.53f, 0, 70}, {1154.42f,   0, 64}, {2803.46f, -12.5f, 54}, {3499.77f, -24, 44}}}},
    {"Female E", {{{450.32f, 0, 70}, {1782.59f, -12, 64}, {2847.56f,    -16, 54}, {4109.73f, -24, 44}}}},
    {"Female I", {{{350.23f, 0, 65}, {2077.51f, -15, 64}, {3922.06f,    -20, 54}, {4954.64f, -24, 45}}}},
    {"Female O", {{{450.58f, 0, 70}, { 710.66f,  -5, 64}, {2829.51f,    -14, 54}, {3499.77f, -24, 44}}}},
    {"Female U", {{{325.44f, 0, 70}, { 630.52f, -10, 64}, {2532.30f,    -24, 54}, {3499.77f, -24, 44}}}},
    {"Male A",   {{{600.32f, 0, 70}, {1003.41f,  -7, 64}, {2453.11f,     -9, 52}, {2755.25f, -20, 47}}}},
    {"Male E",   {{{400.00f, 0, 70}, {1620.00f, -12, 64}, {2400.00f,     -9, 52}, {2800.00f, -12, 47}}}},
    {"Male I",   {{{250.00f, 0, 70}, {1750.00f, -24, 64}, {2600.00f,    -16, 52}, {3050.00f, -22, 47}}}},
    {"Male O",   {{{400.00f, 0, 70}, { 750.00f, -11, 64}, {2400.00f,    -21, 52}, {2600.00f, -20, 47}}}},
    {"Male U",   {{{350.00f, 0, 70}, { 600.00f, -20, 64}, {2400.00f,    -24, 52}, {2675.00f, -24, 47}}}},
};
// clang-format on

// As presets keep values.
float toHundredths(float value) {
    // A semitone value of 34.34996 becomes 34.35.
    return std::round(value * 100.0f) / 100.0f;
}

// Empty unless there is a choice.
std::vector<ValueName> listPortChoices(const AM_ViewControl& control, int port) {
    const ParamInfo* parameter = control.getParamInfo(port);
    // An unbound port and a range without width both give an empty list, so the callers' loops add
    // no items.
    if (!parameter || parameter->maxValue <= parameter->minValue)
        return {};
    return control.viewInterface().buildValueNameList(*parameter);
}

}  // namespace

// The plot shows the parameters' own values, so an edit doesn't pass their curves.
void AM_View_GenericEQ_View::writeSetting(int port, float value) {
    // Limits the value to the parameter's own range if the port is bound; callers that clamp to a
    // plot range first are limited again here. Both calls get the same limited value, so the
    // control and the parameter aren't given different ones.
    const ParamInfo* parameter = getParamInfo(port);
    const float limited = parameter ? AM_ValueRange::of(*parameter).clamp(value) : value;
    setParameterValue(port, limited);
    writeParameterValue(port, limited);
}

// ---- The mouse ----

std::optional<int> AM_View_GenericEQ_View::findHandle(vec2 point) const {
    // Bands are tested in ascending order and the output handle last, so where boxes overlap the
    // lowest band wins, and the output handle is found only where no band covers it.
    for (int band = 0; band < configuration_->numBands; ++band) {
        if (getHandleBox(band).contains(point))
            return band;
    }
    return getHandleBox(outputHandle).contains(point) ? std::optional(outputHandle) : std::nullopt;
}

void AM_View_GenericEQ_View::selectHandle(std::optional<int> handle) {
    // The exchange stores the new handle and returns the old one, so a repaint is asked for only
    // when the selection really changes.
    if (std::exchange(selectedHandle_, handle) != handle)
        invalidate();
}

bool AM_View_GenericEQ_View::mouseDown(vec2 point, unsigned modifiers) {
    // An alt press writes each setting again with the value it already has. It returns before a
    // handle is selected, so no drag can follow from it.
    if (modifiers & AM_Modifier::alt) {
        for (int port = 0; port < numSettings; ++port)
            writeSetting(port, values_[port]);
        return false;
    }
    // Band drags add the whole distance since the press to these values. They must be taken before
    // the first drag, or bands would move from the values of an earlier press.
    std::copy_n(values_.begin(), numSettings, valuesAtPress_.begin());
    lastDragPoint_ = point;
    selectHandle(findHandle(point));
    // A handle takes the press whatever the button, so a secondary press on one starts a q drag,
    // and the menu opens only beside the handles.
    if (selectedHandle_)
        return true;
    if (modifiers & AM_Modifier::secondary)
        showMenu(point, modifiers);
    return false;
}

void AM_View_GenericEQ_View::mouseDrag(vec2 point) {
    // The last point is updated even when no handle is selected. A zero step ends here, so the
    // closing call from mouseUp writes nothing if the pointer hasn't moved since the last drag.
    const vec2 step = point - std::exchange(lastDragPoint_, point);
    if (!selectedHandle_ || step == vec2{})
        return;
    if (selectedHandle_ == outputHandle) {
        // The output moves by the step since the last call, added to its current value, unlike the
        // bands, which are worked out from the press. The minus makes a move towards smaller y
        // raise it.
        const float change =
            safeDivide(-step.y, AM_GenericEQ::Plot::pixelsPerUnit * getPlot().scale().y);
        if (change != 0.0f)
            writeSetting(outputPort,
                         eqOutputRange.clamp(toHundredths(values_[outputPort] + change)));
        return;
    }
    // With control held, each band moves by the same distance from its own value at the press.
    // Bands that stop at the edge of the range get their old spacing back when the pointer
    // returns, because the values at the press stay untouched.
    const bool movesAll = (getMouseModifiers() & AM_Modifier::control) != 0;
    for (int band = 0; band < configuration_->numBands; ++band) {
        if (movesAll || selectedHandle_ == band)
            dragBand(band, point - getMouseDownPoint());
    }
    // A secondary drag changes only q, which the info line doesn't show. The output handle has
    // returned above, so the selected handle is a band number here.
    if (!(getMouseModifiers() & AM_Modifier::secondary))
        showBandInfo(*selectedHandle_);
}

// Takes the distance since the press, not since the last call, so rounding to hundredths never
// adds up over a long drag.
void AM_View_GenericEQ_View::dragBand(int band, vec2 distance) {
    const auto move = [&](int port, float change, const AM_ValueRange& range) {
        writeSetting(port, range.clamp(toHundredths(valuesAtPress_[port] + change)));
    };
    const bool isFine = (getMouseModifiers() & AM_Modifier::shift) != 0;
    // The secondary button turns vertical movement into q at one unit a pixel: from 50, 30 pixels
    // towards smaller y give 80, or 50.3 with shift held.
    if (getMouseModifiers() & AM_Modifier::secondary)
        return move(qPorts + band, -distance.y * (isFine ? eqFineStep : 1.0f), eqPercentRange);

    const vec2 pixels = getPlot().scale() * AM_GenericEQ::Plot::pixelsPerUnit;
    // A normal drag divides by the pixels that a unit takes on the plot, so the handle keeps up
    // with the pointer. A fine drag ignores the plot's scale: 20 pixels across add 0.2 to the
    // frequency.
    const vec2 change =
        isFine ? distance * eqFineStep
               : vec2{safeDivide(distance.x, pixels.x), safeDivide(distance.y, pixels.y)};
    move(frequencyPorts + band, change.x, eqPercentRange);
    move(gainPorts + band, -change.y, {-gainLimit, gainLimit});
}

void AM_View_GenericEQ_View::mouseUp(vec2 point) {
    // The last movement has to be applied while the handle is still selected; after the
    // deselection mouseDrag would ignore it.
    mouseDrag(point);
    selectHandle(std::nullopt);
}

void AM_View_GenericEQ_View::mouseDoubleClick(vec2 point, unsigned) {
    // The handle is looked up again from the point, as mouseUp clears the selection after each
    // click.
    const std::optional<int> handle = findHandle(point);
    if (!handle)
        return;
    // A band gets only its gain reset; its frequency and q stay as they are.
    const int port = handle == outputHandle ? outputPort : gainPorts + *handle;
    if (const ParamInfo* parameter = getParamInfo(port)) {
        // The undo step comes before the write, while the parameter still has its old value.
        pushParameterUndo(port);
        writeSetting(port, parameter->defaultValue);
    }
    selectHandle(std::nullopt);
}

void AM_View_GenericEQ_View::showBandInfo(int band) {
    const AM_GenericEQ::Band values = getBand(band, false);
    // Turns semitones back into whole hertz, dropping the fraction: 36 shows as "440 Hz", and 60
    // gives 55 * 32 = 1760, shown as "1.76 kHz".
    const int hertz = AM_PixelRect::truncate(eqLowestHertz * std::exp2(values.frequency / 12.0f));
    AM_ViewInfoLine& line = viewMan().infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setLabel(AM_STD::toText("Band %d", band + 1));
    line.setValueText(hertz < 1000
                          ? AM_STD::toText("%.2f dB @ %d Hz", values.gain, hertz)
                          : AM_STD::toText("%.2f dB @ %.2f kHz", values.gain, hertz * 0.001));
    viewMan().infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
}

// ---- The menu ----

void AM_View_GenericEQ_View::showMenu(vec2 point, unsigned modifiers) {
    // The actions hold a pointer to this control, so each is wrapped in whileAlive before it goes
    // into the menu.
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    menu.addAction("Copy", whileAlive(*this, [this] { copyBandValues(); }));
    // Greyed out until some copy has filled the clipboard.
    menu.addAction("Paste", whileAlive(*this, [this] { pasteBandValues(); }))
        .setEnabled(clipboard_.has_value());
    menu.addSeparator();
    menu.addAction("Clear", whileAlive(*this, [this] { clearBandValues(); }));
    addFormantItems(menu);
    menu.addSeparator();
    addModeItems(menu);
    menu.addSeparator();
    addActionItems(menu);
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

void AM_View_GenericEQ_View::addFormantItems(AM_Menu::Menu& menu) {
    // Each preset fills exactly four bands, so the sub-menu is left out for other band counts, and
    // also when no configuration has formants.
    if (configuration_->numBands != std::ssize(formantPresets[0].formants) ||
        std::ranges::none_of(configurations_, [](auto& row) { return row.second->hasFormants; }))
        return;
    AM_Menu::Menu& presets = menu.addSubMenu("Preset Formants", AM_Menu::translated);
    for (const FormantPreset& preset : formantPresets) {
        // Holding the preset by reference is sound because the table has static storage and
        // outlasts the menu.
        const auto apply = [this, &preset] {
            int band = 0;
            for (const Formant& formant : preset.formants) {
                // The reverse of the sum in showBandInfo: 400 Hz gives 12 * log2(400 / 55),
                // rounded to 34.35.
                writeSetting(frequencyPorts + band,
                             toHundredths(12.0f * std::log2(formant.hertz / eqLowestHertz)));
                writeSetting(gainPorts + band, formant.gain);
                // The band number goes up only in this last write, so all three settings of a
                // formant reach the same band.
                writeSetting(qPorts + band++, formant.q);
            }
        };
        presets.addAction(preset.name, AM_Menu::verbatim, whileAlive(*this, apply));
    }
}

void AM_View_GenericEQ_View::addModeItems(AM_Menu::Menu& menu) {
    // Names are matched to values by position, counting up from the parameter's minimum: with a
    // minimum of 1, the third name writes 3. Each action copies its number, so the later increment
    // doesn't affect it.
    int mode = roundToInt(getMinValue(modePort));
    for (const ValueName& name : listPortChoices(*this, modePort)) {
        const auto choose = [this, mode] { writeSetting(modePort, static_cast<float>(mode)); };
        menu.addAction(name.text, whileAlive(*this, choose)).setChecked(mode_ == mode);
        ++mode;
    }
}

// The first value stands for no action.
void AM_View_GenericEQ_View::addActionItems(AM_Menu::Menu& menu) {
    const std::vector<ValueName> names = listPortChoices(*this, actionPort);
    const float idle = getMinValue(actionPort);
    // Starting at 1 also covers an empty list, for which the loop doesn't run. Separators use up a
    // number too, so the actions behind them still match their values.
    for (std::size_t action = 1; action < names.size(); ++action) {
        const auto trigger = [this, idle, action] {
            // Going straight back to the idle value makes the next choice of the same action a
            // change again. With a minimum of 0, the entry at index 2 writes 2 and then 0.
            writeSetting(actionPort, idle + static_cast<float>(action));
            writeSetting(actionPort, idle);
        };
        if (names[action].text == AM_Menu::separatorText)
            menu.addSeparator();
        else
            menu.addAction(names[action].text, AM_Menu::verbatim, whileAlive(*this, trigger));
    }
}

void AM_View_GenericEQ_View::copyBandValues() const {
    Settings& copy = clipboard_.emplace();
    for (int port = 0; port < numSettings; ++port)
        copy[port] = getParamInfo(port) ? values_[port] : 0.0f;
}

void AM_View_GenericEQ_View::pasteBandValues() {
    // Without a copy the loop ends at once. Ports that are unbound here are skipped, whatever the
    // copy holds for them.
    for (int port = 0; clipboard_ && port < numSettings; ++port) {
        if (getParamInfo(port))
            writeSetting(port, (*clipboard_)[port]);
    }
}

void AM_View_GenericEQ_View::clearBandValues() {
    for (int port = 0; port < numSettings; ++port) {
        // Clearing means the parameters' defaults, which needn't be zero.
        if (const ParamInfo* parameter = getParamInfo(port))
            writeSetting(port, parameter->defaultValue);
    }
}
