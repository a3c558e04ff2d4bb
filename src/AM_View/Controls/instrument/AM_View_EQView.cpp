/*
 * Draws the curve of an equaliser, filter or resonator with a handle for each band and one for the
 * output gain, and turns drags on them into parameter values. The values lie in portValues_,
 * indexed by port: a block of settings, a block of read-backs in the same order, the mode, and the
 * resonator's ports where there are modes. setParameterValue fills it, the timer polls the
 * read-backs, and drawing and dragging read from it. Views with the same number of bands share one
 * Variant, which holds their port list, graphic names and clipboard.
 */
#include "AM_View/Controls/instrument/AM_View_EQView.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

#include <deque>

namespace {

constexpr std::string_view eqColours[] = {"Background", "Border", "Value", "Meter"};
constexpr vec2 newEqSize{240, 117};

constexpr float curveMargin = 10.0f;
// The scale is fixed and doesn't follow the view's size: the full frequency range of 100 takes 200
// pixels, to the right of the margin.
constexpr float eqPixelsPerUnit = 2.0f;  // of frequency and of gain
constexpr float eqTopFrequency = 100.0f;
constexpr float eqTopWidth = 100.0f;
constexpr float eqTopLevel = 100.0f;
constexpr float eqGainLimit = 24.0f;
constexpr float eqOutputLimit = 36.0f;
constexpr float eqOutputOffScale = 28.0f;  // where the handle shows a gain beyond the bands' limit

constexpr AM_EQ::Shape eqPeak = AM_EQ::addPeakShape;
constexpr AM_EQ::Shape eqBandPass = AM_EQ::addBandPassShape;

// The index in the table below is the value of the mode port, and firstFilterMode splits the table
// by position, so the order of the rows matters.
struct EqMode {
    std::string_view name;
    std::array<AM_EQ::Shape, 4> shapes;
};
constexpr EqMode eqModes[] = {
    {"EQ", {AM_EQ::addLowShelfShape, eqPeak, eqPeak, AM_EQ::addHighShelfShape}},
    {"Peaks", {eqPeak, eqPeak, eqPeak, eqPeak}},
    {"Filter LP-BP-BP-HP",
     {AM_EQ::addLowPassShape, eqBandPass, eqBandPass, AM_EQ::addHighPassShape}},
    {"Bandpasses", {eqBandPass, eqBandPass, eqBandPass, eqBandPass}},
    {"Panned BPs", {eqBandPass, eqBandPass, eqBandPass, eqBandPass}},
};
// Stands in the menu in place of "Peaks", for mode 1, when the view has a resonator.
constexpr std::string_view resonatorName = "Resonator";
constexpr int firstFilterMode = 2;
constexpr int lastEqMode = std::size(eqModes) - 1;
constexpr AM_EQ::Shape sixBandShapes[] = {AM_EQ::addLowShelfShape, eqPeak, eqPeak, eqPeak, eqPeak,
                                          AM_EQ::addHighShelfShape};

std::span<const AM_EQ::Shape> shapesOfMode(int mode, int numBands) {
    // The six-band set exists for mode 0 alone. A mode outside the table falls back to the shapes
    // of its first row. The spans refer to constant tables, so they stay valid after the return.
    if (mode == 0 && numBands == std::ssize(sixBandShapes))
        return sixBandShapes;
    return eqModes[mode >= 0 && mode <= lastEqMode ? mode : 0].shapes;
}

// Each point takes the current start, which then moves on by one unit of frequency: from x = 10
// the points lie at 10, 12, 14 and so on, all at the same height.
AM_EQ::Curve flatCurve(vec2 start) {
    AM_EQ::Curve curve;
    for (vec2& point : curve)
        point = std::exchange(start, start + vec2{eqPixelsPerUnit, 0.0f});
    return curve;
}

}  // namespace

// What all views with the same number of bands share.
struct AM_View_EQView::Variant {
    // The order in which ports are added is their numbering. Four bands give frequencies 0 to 3,
    // gains 4 to 7, widths 8 to 11 and output gain 12, then the read-backs 13 to 25, the mode 26,
    // the levels 27 to 30 and the resonance 31. Six bands give 19 settings, 19 read-backs and the
    // mode as port 38.
    Variant(std::string_view typeName, std::vector<float> bands, std::vector<float> readBacks,
            bool hasModes)
        : frequencies(std::move(bands)),
          readBackFrequencies(std::move(readBacks)),
          offersModes(hasModes) {
        addSettingPorts("", PortKind::continuous);
        addSettingPorts(" M", PortKind::meter);
        ports.push_back({"EQ Mode", PortKind::integer});
        if (hasModes)
            addResonatorPorts();

        const std::string prefix(typeName);
        // The background takes slot 0, so handle n is found in slot 1 + n, with the gain handle
        // after the last band. getHandleRect and draw count on this.
        graphics.push_back(keep(prefix + "Background"));
        for (std::size_t band = 1; band <= frequencies.size(); ++band)
            graphics.push_back(keep(prefix + "Handle" + std::to_string(band)));
        graphics.push_back(keep(prefix + "GainHandle"));
    }

    const std::vector<float> frequencies;  // at the start
    const std::vector<float> readBackFrequencies;
    const bool offersModes;
    std::vector<AM_PortDescriptor> ports;
    std::vector<std::string_view> graphics;
    std::vector<float> clipboard;  // of all ports; empty before the first copy

private:
    // The lists hold views of these names, so the strings must stay where they are. A deque
    // doesn't move its elements when it grows at the end; a vector would, and short strings would
    // take their characters with them.
    std::string_view keep(std::string name) { return names_.emplace_back(std::move(name)); }

    void addSettingPorts(const std::string& suffix, AM_PortKinds kinds) {
        struct Row {
            std::string low, middle, high;
        };
        for (const Row& row : {Row{"Freq LowShelf", "Freq Mid", "Freq HiShelf"},
                               Row{"Gain LowShelf", "Gain Mid", "Gain HiShelf"},
                               Row{"S/Q Low", "Q Mid", "S/Q High"}}) {
            ports.push_back({keep(row.low + suffix), kinds});
            // The first and last band have names of their own and those between are numbered from
            // 1: four bands give Mid1 and Mid2, six give Mid1 to Mid4.
            for (std::size_t band = 1; band + 1 < frequencies.size(); ++band)
                ports.push_back({keep(row.middle + std::to_string(band) + suffix), kinds});
            ports.push_back({keep(row.high + suffix), kinds});
        }
        ports.push_back({keep("Output Gain" + suffix), kinds});
    }

    // Each band gets a level beside its gain, while one resonance serves all four. The names are
    // literals, so they needn't be kept.
    void addResonatorPorts() {
        for (const char* name :
             {"Level LowShelf", "Level Mid1", "Level Mid2", "Level HiShelf", "Resonance"})
            ports.push_back({name, PortKind::continuous});
    }

    std::deque<std::string> names_;
};

const AM_ControlType AM_View_EQView::type = AM_ControlType::of<AM_View_EQView>("EQView", newEqSize);
const AM_ControlType AM_View_EQ6_View::type =
    AM_ControlType::of<AM_View_EQ6_View>("EQ6_View", newEqSize);

// The static Variant is built when the first such view is made and outlives the views that refer
// to it.
AM_View_EQView::AM_View_EQView(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_EQView(viewMan, bounds, type, []() -> Variant& {
          static Variant fourBands(type.name, {20, 40, 60, 80}, {20, 40, 60, 80}, true);
          return fourBands;
      }()) {}

AM_View_EQ6_View::AM_View_EQ6_View(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_EQView(viewMan, bounds, type, []() -> Variant& {
          static Variant sixBands(type.name, {0, 20, 40, 60, 80, 100}, {20, 40, 60, 80, 20, 40},
                                  false);
          return sixBands;
      }()) {}

AM_View_EQView::AM_View_EQView(AM_ViewMan& viewMan, const AM_Rect& bounds,
                               const AM_ControlType& ownType, Variant& variant)
    : AM_ViewControl(viewMan, bounds, ownType),
      variant_(variant),
      numBands_(static_cast<int>(variant.frequencies.size())),
      portValues_(variant.ports.size()) {
    setupPortsAndResources({.ports = variant.ports,
                            .colours = eqColours,
                            .graphics = variant.graphics,
                            .flags = ControlFlag::timer});
    setHoldsWhatItEdits(true);
    // The rest of portValues_ starts at 0, so the bands begin spread along the line with no gain
    // until values arrive.
    std::ranges::copy(variant.frequencies, portValues_.begin());
    std::ranges::copy(variant.readBackFrequencies, portValues_.begin() + numSettings());
}

void AM_View_EQView::setParameterValue(int port, const AM_PortValue& value) {
    // The value is stored here as well as in the base class, because valueOf works on this array.
    if (port >= 0 && port < std::ssize(portValues_))
        portValues_[static_cast<std::size_t>(port)] = value.number();
    AM_ViewControl::setParameterValue(port, value);
}

int AM_View_EQView::getMode() const {
    // Rounded and not cut off, so that 1.999 still counts as mode 2.
    return AM_PixelRect::truncate(std::round(valueOf(modePort())));
}

void AM_View_EQView::timer() {
    // Runs over the read-back block alone, which ends where the mode port begins. A port without a
    // reading keeps its starting value, and an unchanged reading is not set again.
    for (int port = numSettings(); port < modePort(); ++port) {
        const AM_PortValue reading = getParameterValuePointer(port);
        if (reading && reading.number() != valueOf(port))
            setParameterValue(port, reading);
    }
}

// ---- Drawing ----

float AM_View_EQView::centreLine() const {
    // The middle row of pixels: in a view 117 high it lies 58 below the top.
    return getBounds().y + (getBounds().height - 1.0f) * 0.5f;
}

float AM_View_EQView::levelHeight() const {
    return getBounds().height - 2.0f * curveMargin;
}

// Above the centre line, where half the level lies.
float AM_View_EQView::heightOf(int band) const {
    const float value = valueOf(heightPort(band));
    // Pixels upwards from the centre line, negative below it. In a view 117 high the levels span
    // 97 pixels, so a level of 75 gives 24.25; a gain of 12 gives 24.
    return isResonator() ? (value / eqTopLevel - 0.5f) * levelHeight() : eqPixelsPerUnit * value;
}

std::optional<AM_Rect> AM_View_EQView::getHandleRect(int handle) const {
    // Handles 0 to numBands_ - 1 are the bands and numBands_ is the output gain. One without a
    // graphic has no rectangle, so it is neither drawn nor caught by the mouse.
    AM_Graphic* graphic = getGraphic(1 + handle);
    if (!graphic)
        return std::nullopt;
    const vec2 size{graphic->getWidth(), graphic->getHeight()};
    const auto placed = [&](float left, float height) {
        // Heights count upwards but y grows downwards, hence the subtraction; half the graphic's
        // height centres it on the value.
        return AM_Rect{left, centreLine() - height - size.y * 0.5f, size.x, size.y};
    };
    if (handle < numBands_) {
        const float x = getBounds().x + curveMargin + eqPixelsPerUnit * valueOf(handle);
        return placed(x - size.x * 0.5f, heightOf(handle));
    }
    // The output handle stays at the right edge. A gain of 24 puts it 48 pixels above the centre,
    // while 25 and 36 both put it at 56, and copysign does the same downwards for negative gains.
    const float gain = valueOf(outputPort());
    return placed(
        getBounds().right() - size.x,
        eqPixelsPerUnit *
            (std::abs(gain) > eqGainLimit ? std::copysign(eqOutputOffScale, gain) : gain));
}

// The output gain lifts an equaliser's whole line, and each band of a filter.
void AM_View_EQView::drawCurve(AM_Context& context, int firstPort, float outputGain) const {
    const int mode = getMode();
    const bool isFilter = mode >= firstFilterMode;
    // Filter shapes rise from the bottom margin, equaliser shapes bend the centre line. An output
    // gain of 6 lifts that line by 12 pixels.
    const float baseline =
        isFilter ? getBounds().bottom() - curveMargin : centreLine() - eqPixelsPerUnit * outputGain;
    const float addedGain = isFilter && mode <= lastEqMode ? outputGain : 0.0f;

    AM_EQ::Curve curve = flatCurve({getBounds().x + curveMargin, baseline});
    // A port number and not a band index: for the read-backs of four bands it starts at 13.
    // gainPort and widthPort must therefore lead from it to the gain and width in the same block.
    int band = firstPort;
    for (const AM_EQ::Shape addShape : shapesOfMode(mode, numBands_)) {
        addShape(curve, {valueOf(band), eqPixelsPerUnit * (valueOf(gainPort(band)) + addedGain),
                         valueOf(widthPort(band))});
        ++band;
    }
    context.drawPolyline(curve, 1.0f, false);
}

// The engine reads no levels back, so there is one curve.
void AM_View_EQView::drawResonances(AM_Context& context) const {
    // The curve starts from the bottom of the level range, but heightOf measures from its middle,
    // so half the range is added back: level 0 gives 0 and level 100 the full height.
    AM_EQ::Curve curve =
        flatCurve({getBounds().x + curveMargin, centreLine() + levelHeight() * 0.5f});
    for (int band = 0; band < numBands_; ++band)
        AM_EQ::addResonanceShape(curve, {valueOf(band), heightOf(band) + levelHeight() * 0.5f,
                                         valueOf(resonancePort())});
    context.drawPolyline(curve, 1.0f, false);
}

void AM_View_EQView::draw(AM_Context& context) {
    const AM_ClipScope clip(context, getBounds());
    drawPlainFace(context, *this);
    // Drawn first, so that the curve of the settings lies on top. It includes the output gain read
    // back, whereas the settings' own curve leaves the gain to its handle.
    if (!isResonator() && useColour(context, meterColour))
        drawCurve(context, numSettings(), valueOf(numSettings() + outputPort()));
    if (useColour(context, valueColour)) {
        if (isResonator())
            drawResonances(context);
        else
            drawCurve(context, 0, 0.0f);
    }
    // Runs one past the bands, to take in the output handle.
    for (int handle = 0; handle <= numBands_; ++handle) {
        if (const std::optional<AM_Rect> rect = getHandleRect(handle))
            getGraphic(1 + handle)->drawScaled(context, *rect);
    }
}

// ---- The mouse ----

bool AM_View_EQView::mouseDown(vec2 point, unsigned modifiers) {
    // Takes over what the engine reads back, wherever the click falls, and starts no drag.
    if (modifiers & AM_Modifier::alt) {
        adoptReadBacks();
        return false;
    }
    dragsWidth_ = (modifiers & AM_Modifier::secondary) != 0;
    lastDragY_ = point.y;
    // Where handles overlap, the one with the lowest number takes the press. One that can't be
    // dragged is passed over, so a secondary press on it still opens the menu below.
    for (int handle = 0; handle <= numBands_; ++handle) {
        if (const std::optional<AM_Rect> rect = getHandleRect(handle);
            rect && rect->contains(point) && canDrag(handle)) {
            dragTarget_ = handle;
            return true;
        }
    }
    if (dragsWidth_)
        showMenu(point, modifiers);
    return false;
}

bool AM_View_EQView::canDrag(int handle) const {
    // A primary drag is possible on any handle. A secondary one needs a bound port to bend, except
    // on the output handle, which moves the gain with either button.
    return !dragsWidth_ || handle == numBands_ || isBound(bendPort(handle));
}

void AM_View_EQView::mouseDrag(vec2 point) {
    if (!dragTarget_)
        return;
    // The output is dragged by distance, not position, since its handle stands still beyond a gain
    // of 24 while the value can go to 36. Ten pixels upwards add 5.
    if (dragTarget_ == numBands_)
        dragVertically(outputPort(), point.y, 1.0f / eqPixelsPerUnit, -eqOutputLimit,
                       eqOutputLimit);
    else if (dragsWidth_)
        dragVertically(bendPort(*dragTarget_), point.y, 1.0f, 0.0f, eqTopWidth);
    else
        dragBand(*dragTarget_, point);
}

void AM_View_EQView::mouseUp(vec2 point) {
    // Applies the point of release before the target is dropped, as mouseDrag does nothing without
    // one.
    mouseDrag(point);
    dragTarget_.reset();
}

void AM_View_EQView::dragBand(int band, vec2 point) {
    // The inverse of getHandleRect: 90 pixels from the left edge give (90 - 10) / 2 = 40. The
    // handle's centre jumps to the pointer, as the distance from the grabbed spot isn't kept.
    const float frequency = (point.x - getBounds().x - curveMargin) / eqPixelsPerUnit;
    const float height = centreLine() - point.y;
    sendSetting(band, std::clamp(frequency, 0.0f, eqTopFrequency));
    if (isResonator())
        sendSetting(levelPort(band),
                    std::clamp((height / levelHeight() + 0.5f) * eqTopLevel, 0.0f, eqTopLevel));
    else
        sendSetting(gainPort(band),
                    std::clamp(height / eqPixelsPerUnit, -eqGainLimit, eqGainLimit));
}

void AM_View_EQView::dragVertically(int port, float y, float unitsPerPixel, float lowest,
                                    float highest) {
    // The old y comes back while the new one is stored, so a move from 50 to 44 gives 6 upwards.
    // Each step builds on the port's current value, and travel beyond a limit is not saved up.
    const float upwards = std::exchange(lastDragY_, y) - y;
    if (upwards != 0.0f)
        sendSetting(port, std::clamp(valueOf(port) + upwards * unitsPerPixel, lowest, highest));
}

void AM_View_EQView::sendSetting(int port, float value) {
    // Dragging a band sends both of its values without a check, so a port that isn't bound is
    // dropped here.
    if (isBound(port))
        sendParameterValue(port, value);
}

// ---- Whole settings ----

// The value is the parameter's own already, so it doesn't pass the parameter's curve.
void AM_View_EQView::writeSetting(int port, float value) {
    // paste() and clear() pass every port, so those that can't be written are turned away here,
    // before the limits of an unbound port are asked for.
    if (!isBound(port) || !isSetting(port))
        return;
    const float limited = std::clamp(value, getMinValue(port), getMaxValue(port));
    // The view's copy and the parameter get the same limited value, so they can't drift apart.
    setParameterValue(port, limited);
    writeParameterValue(port, limited);
}

void AM_View_EQView::adoptReadBacks() {
    for (int port = 0; port < numSettings(); ++port) {
        // A read-back without a parameter is skipped, or its starting value would overwrite the
        // setting. With four bands, port 13 goes to port 0.
        if (getParamInfo(numSettings() + port))
            writeSetting(port, valueOf(numSettings() + port));
    }
}

void AM_View_EQView::paste() {
    int port = 0;
    // The position in the clipboard is the port number, so it moves on even when a value is
    // refused. Values are limited to this view's ranges, which may differ from those of the view
    // copied from.
    for (const float value : variant_.clipboard)
        writeSetting(port++, value);
}

void AM_View_EQView::clear() {
    for (int port = 0; port < getNumPorts(); ++port) {
        // Ports without a parameter have no default to return to and are left alone.
        if (const ParamInfo* parameter = getParamInfo(port))
            writeSetting(port, parameter->defaultValue);
    }
}

void AM_View_EQView::addModeEntries(AM_Menu::Menu& menu) {
    menu.addSeparator();
    // Bounded by the parameter and by the table: a maximum of 2 offers the first three modes, one
    // of 9 ends at mode 4. A view without modes gets the first entry alone, without a check mark.
    const int topMode = std::min(AM_PixelRect::truncate(getMaxValue(modePort())), lastEqMode);
    for (int mode = 0; mode <= (variant_.offersModes ? topMode : 0); ++mode) {
        const bool isResonance = mode == 1 && hasResonator();
        AM_Menu::Action& entry = menu.addAction(
            isResonance ? resonatorName : eqModes[mode].name,
            [this, mode] { sendParameterValue(modePort(), static_cast<float>(mode)); });
        if (variant_.offersModes)
            entry.setChecked(mode == getMode());
    }
}

void AM_View_EQView::showMenu(vec2 point, unsigned modifiers) {
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    // Copies all ports into the shared Variant, so another view with the same number of bands can
    // paste them. A later copy replaces the earlier one.
    menu.addAction("Copy", [this] { variant_.clipboard = portValues_; });
    menu.addAction("Paste", [this] { paste(); }).setEnabled(!variant_.clipboard.empty());
    menu.addSeparator();
    menu.addAction("Clear", [this] { clear(); });

    // The entries are limited by the mode parameter's maximum, so they are left out when there is
    // no such parameter.
    if (getParamInfo(modePort()))
        addModeEntries(menu);
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}
