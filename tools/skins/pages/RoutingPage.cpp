// The page Routing: what the inputs do, and what the outputs carry.
#include "pages/Pages.h"

#include <fmt/format.h>

namespace {

// In the order of the parameter's values.
constexpr std::string_view outputSignals[] = {"Main out",
                                              "Filter",
                                              "Mixer",
                                              "Oscillator A",
                                              "Oscillator B",
                                              "Filter envelope",
                                              "LFO",
                                              "Cutoff",
                                              "Direct modulation",
                                              "Wheel modulation",
                                              "Gate",
                                              "Trigger",
                                              "Pitch",
                                              "Mod wheel",
                                              "Silent"};
constexpr int numOutputs = 8;

void writeInputChoice(Panel& panel, double top, std::string_view parameter, std::string_view text) {
    panel.cells(panel.caption({{24, top}, 80, 240}, text), parameter,
                {"Off", "In 1", "In 2", "In 3", "In 4"});
}

void writeSignalInputs(Panel& page) {
    constexpr std::string_view inputs[][3] = {
        {"In:Ext", "Audio", "Reaches the Input fader of the mixer"},
        {"In:Mod", "Modulation", "Joins the modulation sources"},
        {"In:CCV", "Cutoff", "Moves the filter"}};
    Panel panel = page.panel("Signal inputs", {8, 64, 592, 136}, page.hue());
    double top = 104;
    for (const auto& [parameter, text, purpose] : inputs) {
        writeInputChoice(panel, top, parameter, text);
        panel.label({368, top, 216, rowHeight}, purpose, captionStyle);
        top += 32;
    }
}

// The next sound leaves what is locked as it is.
void writeLockButton(Panel& cables) {
    const Box box{440, 72, 144, rowHeight};
    Control button = cables.pushButton(box, "Lock cables");
    button.set({{"help", "Next sounds keep the cables"}});
    setCommand(button, "lckP");
    cables.label(box, "Lock inputs and outputs", {Palette::text});
}

struct ControlInput {
    std::string_view title;
    std::string_view source;
    std::string module;
    std::string_view purpose;
    Fader first;
    Fader second;
    std::string_view furtherLine = {};
};

void writeControlInputs(Panel& page) {
    const Fader threshold{"Trig", "Threshold"};
    const Fader hysteresis{"Hist", "Hysteresis"};
    const ControlInput inputs[] = {
        {"Gate input", "In:Gate", "GateAD:", "Plays a note while it is above the threshold",
         threshold, hysteresis},
        {"Trigger input", "In:Trig", "TrigAD:", "Starts the envelopes again", threshold,
         hysteresis},
        {"Pitch input",
         "In:Pitch",
         "PitchAD:",
         "0.1 an octave: Scale 200; 0.2: 100; 1.0: 20",
         {"Offset", "Offset"},
         {"Scale", "Scale"},
         "From the output Pitch: Scale 64, Offset 20"}};
    double top = 208;
    for (const auto& [title, source, module, purpose, first, second, furtherLine] : inputs) {
        Panel panel = page.panel(title, {8, top, 592, 128}, Palette::gold);
        writeInputChoice(panel, top + 48, source, "Source");
        panel.label({24, top + 80, 336, lineHeight}, purpose, captionStyle);
        if (!furtherLine.empty())
            panel.label({24, top + 96, 336, lineHeight}, furtherLine, captionStyle);
        panel.knobs({{{360, top + 16}, 64, module + first.parameter, first.caption, Sweep::fromTop},
                     {{440, top + 16}, 64, module + second.parameter, second.caption},
                     {{520, top + 16}, 64, module + "Cutoff", "Response"}});
        top += 136;
    }
}

// A column for each output, with a plug in the row of its signal.
void writeOutputs(Panel& page) {
    Panel panel = page.panel("Outputs", {608, 64, 584, 424}, page.hue());
    const Box rows{616, 96, 568, rowHeight * std::size(outputSignals)};
    const Box plug{0, 0, 56, rowHeight};
    std::string stripes;
    std::string sockets;
    for (int row = 0; row < std::ssize(outputSignals); ++row) {
        if (row % 2 == 0)
            stripes += Outline::rounded({0, row * rowHeight, rows.width, rowHeight}, 4);
        sockets += Outline::circle(plug.moved(0, row * rowHeight).centre(), 2.5);
    }
    panel.decoration({rows.x, rows.y}, Picture("stripes", rows).fill(stripes, Palette::stripe));
    Box name{624, rows.y, 104, rowHeight};
    for (const std::string_view signal : outputSignals) {
        panel.label(name, signal, {.align = Align::left});
        name.y += rowHeight;
    }

    for (int output = 1; output <= numOutputs; ++output) {
        const Box column{672 + plug.width * output, rows.y, plug.width, rows.height};
        const std::string parameter = fmt::format("Out:Out{}", output);
        panel.label({column.x, 72, column.width, rowHeight}, fmt::format("Out {}", output),
                    {Palette::text});
        panel.control("Slider", parameter, column)
            .set({{"direction", "vertical"}, {"order", "upsideDown"}})
            .picture(0, Picture("sockets", column).fill(sockets, Palette::track))
            .picture(2, Picture("plug", plug)
                            .fill(Outline::rounded({8, 2, 40, 20}, 10), panel.hue().tint)
                            .fill(Outline::circle(plug.centre(), 4), panel.hue().full))
            .bind("Slider Value", parameter);
    }
    panel.slider(panel.caption({{624, 456}, 120, 384}, "Trigger length"), "Out:TrigT");
    panel.value({1136, 456, 40, rowHeight}, "Out:TrigT", Align::right);
}

}  // namespace

void writeRoutingPage(Panel& page, const Design& design) {
    Panel cables = page.pane("Cables", {8, 64, 1184, 544});
    writeSignalInputs(cables);
    writeControlInputs(cables);
    writeOutputs(cables);
    writeLockButton(cables);
    page.flowMark({604, 276});

    Panel circuit = page.panel("Circuit", {608, 496, 312, 112}, page.hue());
    writeCircuitModels(circuit, design, 136);

    Panel switches = page.panel("Filter switches", {928, 496, 264, 112}, Palette::sky);
    switches.toggle({944, 536, 112, 24}, design.modules.filter + ":VMod", "Voice mod");
    switches.toggle({1064, 536, 112, 24}, design.modules.filter + ":GMod", "Global mod");
    switches.label({944, 568, 232, 24}, "Stored only; they act in Vantor-5", captionStyle);
}
