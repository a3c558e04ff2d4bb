// The generic EQ's ports, properties and layouts.
#include "AM_View/ControlsForThemes/graphs/AM_View_GenericEQ_View.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/core/AM_View_Interface.h"

#include <deque>

namespace {

using GenericEq = AM_View_GenericEQ_View;

// Sets up the equaliser's slots and keeps its numbers. Values arrive through setParameterValue,
// and the timer polls live ones and passes them on the same way; getBand then reads them back for
// the curves. The mode's number selects a layout: the names of the mode parameter's values are
// looked up in this table, and each match is stored with its number. Connecting another mode
// parameter forgets the mode, so the lookup runs again at the next mode value.
constexpr auto eqConfigurations = [] {
    using enum AM_GenericEQ::FilterType;
    return std::to_array<GenericEq::FilterConfiguration>({
        {"LS-P-P-P-P-HS", 6, {lowShelf, peak, peak, peak, peak, highShelf}},
        {"4 Peaks", 4, {peak, peak, peak, peak}},
        {"LS-Peak-Peak-HS", 4, {lowShelf, peak, peak, highShelf}},
        {"LP-BP-BP-HP", 4, {lowPass, bandPass, bandPass, highPass}, true},
        {"4 Bandpasses", 4, {bandPass, bandPass, bandPass, bandPass}, true, true},
        {"Panned Bandpasses", 4, {bandPass, bandPass, bandPass, bandPass}, true, true},
    });
}();
// Serves before a mode is set and for modes that match no row, so the six-band layout must stay
// first in the table.
constexpr const GenericEq::FilterConfiguration* sixBandFallback = &eqConfigurations[0];
constexpr std::size_t mostEqModes = 10;

// The shapes follow the background in the order of their families, because followShapeGraphics
// reads slot 1 plus the family's number.
constexpr std::string_view genericEqGraphics[] = {"Background", "Peaking (SVG-Anim)",
                                                  "Shelving (SVG-Anim)", "Bandpass (SVG-Anim)",
                                                  "Highpass (SVG-Anim)"};

// The tables whose names are numbered by band.
class GenericEqSlots {
public:
    // The order must match the Port and ColourSlot enums, which address the two lists by position:
    // settings take ports 0 to 24, live values 25 to 49, the mode 50 and the actions 51.
    GenericEqSlots() {
        addSettingPorts("", PortKind::continuous);
        addSettingPorts(" M", PortKind::meter);
        ports.insert(ports.end(),
                     {{"EQ Mode", PortKind::integer}, {"EQ Actions", PortKind::integer}});

        colours = {"Background", "Border", "Value", "Meter"};
        addBandColours("EQ_Handle");
        colours.insert(colours.end(), {"EQ_HandleOutline", "EQ_HandleText"});
        addBandColours("EQ_Fill");
        addBandColours("EQ_Outline");
        colours.insert(colours.end(), {"EQ_NeutralLine", "GainHanlde"});  // as skins spell it
    }

    std::vector<AM_PortDescriptor> ports;
    std::vector<std::string_view> colours;

private:
    void addSettingPorts(const std::string& suffix, AM_PortKinds kinds) {
        for (const char* prefix : {"Freq band", "Gain band", "Q band"}) {
            for (int band = 1; band <= GenericEq::maximumBands; ++band)
                ports.push_back(
                    {names_.emplace_back(prefix + std::to_string(band) + suffix), kinds});
        }
        ports.push_back({names_.emplace_back("Output Gain" + suffix), kinds});
    }

    void addBandColours(const char* prefix) {
        for (int band = 1; band <= GenericEq::maximumBands; ++band)
            colours.push_back(names_.emplace_back(prefix + std::to_string(band)));
    }

    // A deque, because growth at its end leaves earlier strings where they are. A vector could
    // move them, and the views in colours would dangle.
    std::deque<std::string> names_;
};

}  // namespace

const AM_ControlType AM_View_GenericEQ_View::type =
    AM_ControlType::of<AM_View_GenericEQ_View>("GenericEQ_View", AM_GenericEQ::Plot::referenceSize);

AM_View_GenericEQ_View::AM_View_GenericEQ_View(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds, type), configuration_(sixBandFallback) {
    // One set serves all views and lives until the program ends, so the names in it stay valid for
    // each of them.
    static const GenericEqSlots slots;
    setupPortsAndResources({.ports = slots.ports,
                            .colours = slots.colours,
                            .graphics = genericEqGraphics,
                            .flags = ControlFlag::timer});
    setHoldsWhatItEdits(true);
    setName("EQ_Generic_View " + std::to_string(getObjectId()));
    styleProperties().reset();
    // Starts at 1 because band 0 would divide by zero. Band 1 gets the top frequency, band 2 half
    // of it and band 7 a seventh, in settings and live values alike.
    for (int band = 1; band < maximumBands; ++band) {
        values_[frequencyPorts + band] = values_[livePorts + frequencyPorts + band] =
            AM_GenericEQ::Plot::topFrequency / static_cast<float>(band);
    }
}

AM_Properties AM_View_GenericEQ_View::styleProperties() {
    return {
        {"MeterLineWidth", style_.meterLineWidth, 0.01f, 10, 1, 0.01f},
        {"NeutralLineWidth", style_.neutralLineWidth, 0.01f, 10, 0.1f, 0.01f},
        {"HandleSize", style_.handleSize, 5, 20, 10, 0.1f},
        {"BandOutlineWidth", style_.bandOutlineWidth, 0.01f, 10, 0.1f, 0.01f},
        {"HandleInactiveAlpha", style_.handleInactiveAlpha, 0, 1, 0.5f, 0.01f},
        {"BandOutlineAlpha", style_.bandOutlineAlpha, 0, 1, 0.5f, 0.01f},
        {"HandleHighlightAlpha", style_.handleHighlightAlpha, 0, 0.3f, 0.1f, 0.01f},
        {"BandOutlineCompleteEQ", style_.outlinesWholeBand, false},
    };
}

AM_Properties AM_View_GenericEQ_View::getPropertyDescriptions() {
    return AM_FontControl::getPropertyDescriptions() + styleProperties();
}

// ---- Values ----

void AM_View_GenericEQ_View::connectParameterPort(int port, const ParamInfo* parameter) {
    if (port == modePort)
        mode_.reset();
    AM_FontControl::connectParameterPort(port, parameter);
}

void AM_View_GenericEQ_View::setParameterValue(int port, const AM_PortValue& value) {
    // values_ ends before modePort. The mode is set only while its port has a parameter, because
    // setEQMode may dereference that to build the layouts.
    if (port >= 0 && port < modePort)
        values_[port] = value.number();
    else if (port == modePort && getParamInfo(modePort))
        setEQMode(roundToInt(value.number()));
    AM_FontControl::setParameterValue(port, value);
}

void AM_View_GenericEQ_View::timer() {
    // Covers the live frequencies, gains and Qs, and stops before the live output gain.
    // setParameterValue stores what it is given, so the next tick passes nothing on unless the
    // clamped value has moved.
    for (int port = livePorts; port < livePorts + outputPort; ++port) {
        const ParamInfo* parameter = getParamInfo(port);
        const float value = parameter ? AM_ValueRange::of(*parameter).clamp(getValue(port)) : 0.0f;
        if (parameter && value != values_[port])
            setParameterValue(port, value);
    }
}

AM_GenericEQ::Band AM_View_GenericEQ_View::getBand(int band, bool isLive) const {
    const auto read = [&](int port) {
        // Each live value falls back to its setting on its own. For band index 2 the live gain is
        // port 35; without a parameter there, port 10 is read.
        return values_[isLive && getParamInfo(livePorts + port) ? livePorts + port : port];
    };
    return {read(frequencyPorts + band), read(gainPorts + band), read(qPorts + band)};
}

// ---- Layouts ----

void AM_View_GenericEQ_View::initFilterConfigurations() {
    const ParamInfo& parameter = *getParamInfo(modePort);
    std::vector<ValueName> names =
        viewInterface().buildValueNameList(parameter, AM_ValueToString::OwnNames);
    names.resize(std::min(names.size(), mostEqModes));

    configurations_.clear();
    // Modes are numbered from the parameter's minimum, and the count goes on past unknown names so
    // that later ones keep their numbers: with a minimum of 1, the third name is mode 3 even if
    // the second has no layout.
    int mode = roundToInt(parameter.minValue);
    for (const ValueName& name : names) {
        const auto found =
            std::ranges::find(eqConfigurations, name.text, &FilterConfiguration::name);
        if (found != eqConfigurations.end())
            configurations_.emplace_back(mode, &*found);
        else
            AM_STD::trace("Error: no configuration found for mode: %s.", name.text);
        ++mode;
    }
}

void AM_View_GenericEQ_View::setEQMode(int mode) {
    // Must come before the exchange, which fills mode_ and so would hide that the layouts are out
    // of date.
    if (!mode_)
        initFilterConfigurations();
    if (std::exchange(mode_, mode) == mode)
        return;
    const auto found =
        std::ranges::find(configurations_, mode, [](const auto& row) { return row.first; });
    if (found == configurations_.end())
        AM_STD::trace(
            "no matching filter configuration found for mode: %d. will use 6 band as fallback",
            mode);
    configuration_ = found != configurations_.end() ? found->second : sixBandFallback;
}
