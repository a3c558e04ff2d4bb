// The pages around the modulation matrix: Matrix for one voice, Perform for many.
#include "pages/Pages.h"

#include <fmt/format.h>

namespace {

constexpr int numMatrixSlots = 4;

struct MatrixColumn {
    std::string_view heading;
    double left;
    double width;
    std::string_view list = {};  // the parameter of its drop-down
};

constexpr MatrixColumn curveColumn{"Curve", 312, 120};
constexpr MatrixColumn destinationColumn{"Destination", 952, 216};
constexpr MatrixColumn matrixColumns[] = {{"Source", 56, 128, "Source"},
                                          {"Rectify", 200, 104, "Rect1"},
                                          curveColumn,
                                          {"Quantise", 440, 152, "Qntze1"},
                                          {"Sample on", 600, 128, "SH1"},
                                          {"Smooth", 736, 80, "Slew1"},
                                          {"Depth", 840, 80},
                                          destinationColumn};

void writeCurveSwitch(Panel& panel, const Box& box, const std::string& parameter) {
    constexpr size_t count = std::size(Icons::curves);
    panel.blankCells(box, parameter, count);
    Picture icons("curves", box);
    double index = 0;
    for (const Icon& curve : Icons::curves)
        icons.icon(curve, {box.local().column(index++, count).centre().x, 11.5}, Palette::soft, 1.4,
                   0.75);
    panel.decoration({box.x, box.y}, icons);
}

// The signal runs along a wire from the source to the destination.
void writeMatrixSlot(Panel& panel, int number, const Box& lane, double knobSize) {
    const std::string module = fmt::format("MM{}:", number);
    const double middle = lane.centre().y;
    const auto field = [&](double left, double width) {
        return Box{left, middle - rowHeight / 2, width, rowHeight};
    };
    panel.decoration({lane.x, lane.y},
                     Picture(pictureName("slot", lane), lane)
                         .fill(Outline::rounded(lane.local(), cornerRadius), Palette::lane)
                         .fill(Outline::rectangle({168, lane.height / 2, 640, 1}), Palette::track)
                         .icon(Icons::right, {922, lane.height / 2 + 0.5}, panel.hue().full, 1.4));
    panel.label(field(24, 24), std::to_string(number),
                {panel.hue().full, Align::centre, 15, Weight::medium});

    for (const MatrixColumn& column : matrixColumns) {
        if (!column.list.empty()) {
            panel.dropDown(field(column.left, column.width), module + std::string(column.list))
                .colour(3, Palette::muted);
        }
    }
    writeCurveSwitch(panel, field(curveColumn.left, curveColumn.width), module + "Curve1");
    panel.knob({{860 - knobSize / 2, middle - knobSize / 2},
                knobSize,
                module + "Depth1",
                {},
                Sweep::fromTop});
    panel.value(field(886, 44), module + "Depth1");
    panel
        .dropDown(field(destinationColumn.left, destinationColumn.width), module + "Dest1",
                  Icons::target)
        .colour(3, Palette::muted)
        .set({{"inactiveValue", -1}});
}

void writeMatrix(Panel& page, const Box& box, Box lane, double gap, double knobSize) {
    Panel panel = page.panel("Modulation matrix", box, Palette::sky);
    for (const MatrixColumn& column : matrixColumns) {
        panel.label({column.left, lane.y - lineHeight - gap / 2, column.width, lineHeight},
                    column.heading, captionStyle);
    }
    for (int number = 1; number <= numMatrixSlots; ++number) {
        writeMatrixSlot(panel, number, lane, knobSize);
        lane.y += lane.height + gap;
    }
}

void writeCaptionedList(Panel& panel, const Box& box, std::string_view parameter,
                        std::string_view text) {
    panel.captionAbove(box, text);
    panel.dropDown(box, parameter);
}

void writeScale(Panel& panel, const Box& file, double toggleTop) {
    panel.fileDropDown(file, "Tune:MTunN");
    panel.toggle({file.x, toggleTop, file.width, rowHeight}, "Tune:MTunS", "Use this scale");
}

void writeVoices(Panel& page) {
    Panel panel = page.panel("Voices", {8, 64, 448, 152}, page.hue());
    panel.cells(panel.caption({{24, 104}, 56, 144}, "Mode"), "Voice:Logic", {"Poly", "Unison"});
    panel.toggle({232, 104, 104, 24}, "Logic1:ReAlloc", "Reuse voice");
    panel.cells(panel.caption({{24, 136}, 56, 256}, "Count"), "Voice:NVoices",
                {"1", "2", "3", "4", "5", "6", "7", "8"});
    panel.cells(panel.caption({{24, 168}, 56, 144}, "Priority"), "Logic2:Prio",
                {"Low", "Last", "High"});
    panel.toggle({232, 168, 104, 24}, "Voice:MCAct", "Multi-core");
    panel.knob({{368, 104}, 64, "VDetune:Amount", "Detune"});
}

void writeVoicePan(Panel& page) {
    Panel panel = page.panel("Voice pan", {464, 64, 728, 152}, page.hue());
    for (int voice = 1; voice <= numVoices; ++voice) {
        const double left = 400 + 88 * voice;
        const std::string pan = fmt::format("Pan:Pan{}", voice);
        panel.knob({{left, 104}, 64, pan, {}, Sweep::fromTop});
        panel.lamp({left + 8, 176}, fmt::format("Voice:V{}Meter", voice));
        panel.label({left + 16, 168, 48, lineHeight}, fmt::format("Voice {}", voice));
        panel.value({left + 8, 184, 48, lineHeight}, pan);
    }
}

}  // namespace

void writeCircuitModels(Panel& circuit, const Design& design, double toggleWidth) {
    const Point corner{circuit.box().x + 16, circuit.box().y + 40};
    const Box modelA = circuit.caption({corner, 48, 88}, "Osc A");
    const Box modelB = circuit.caption({{corner.x, corner.y + 32}, 48, 88}, "Osc B");
    circuit.dropDown(modelA, design.modules.oscillatorA + "IC:Chip");
    circuit.dropDown(modelB, design.modules.oscillatorB + "IC:Chip");
    circuit.toggle({modelA.right() + 8, modelA.y, toggleWidth, rowHeight},
                   design.modules.oscillatorB + ":InvSaw", "Invert Osc B saw");
    circuit.toggle({modelB.right() + 8, modelB.y, toggleWidth, rowHeight}, "LFO:InvSaw",
                   "Invert LFO saw");
}

void writeMatrixPage(Panel& page, const Design&) {
    writeMatrix(page, {8, 64, 1184, 352}, {16, 124, 1168, 64}, 8, 56);

    Panel wheels = page.panel("Wheels", {8, 424, 352, 184}, Palette::sky);
    writeCaptionedList(wheels, {24, 496, 96, 24}, "MIDI:PWRng+", "Bend up");
    writeCaptionedList(wheels, {24, 552, 96, 24}, "MIDI:PWRng-", "Bend down");
    wheels.knobs({{{160, 480}, 64, "MIDI:MWLLim", "Mod wheel min"},
                  {{264, 480}, 64, "MIDI:MWULim", "Mod wheel max"}});

    Panel controllers = page.panel("Controllers", {368, 424, 224, 184}, Palette::sky);
    writeCaptionedList(controllers, {384, 496, 192, 24}, "PCore:CtrlA", "Control A");
    writeCaptionedList(controllers, {384, 552, 192, 24}, "PCore:CtrlB", "Control B");

    Panel tuning = page.panel("Tuning", {600, 424, 312, 184}, page.hue());
    tuning.knob({{624, 480}, 64, "MIDI:Tune", "Master tune", Sweep::fromTop, Reading::hundredths});
    const Box scale{720, 496, 176, 24};
    tuning.captionAbove(scale, "Scale");
    writeScale(tuning, scale, 552);

    Panel circuit = page.panel("Circuit", {920, 424, 272, 184}, page.hue());
    circuit.cells(circuit.caption({{936, 480}, 48, 192}, "Osc A"), "OscAIC:Chip",
                  {"Ideal", "Qm", "Hx"});
    circuit.cells(circuit.caption({{936, 520}, 48, 192}, "Osc B"), "OscBIC:Chip",
                  {"Ideal", "Qm", "Hx", "Bottom"});
    circuit.toggle(circuit.caption({{936, 560}, 48, 88}, "Invert"), "OscB:InvSaw", "Osc B saw");
    circuit.toggle({1080, 560, 96, 24}, "LFO:InvSaw", "LFO saw");
}

void writePerformPage(Panel& page, const Design& design) {
    writeVoices(page);
    writeVoicePan(page);
    page.flowMark({460, 140});
    writeMatrix(page, {8, 224, 1184, 256}, {16, 278, 1168, 44}, 4, 40);

    Panel pitch = page.panel("Pitch", {8, 488, 240, 120}, page.hue());
    pitch.dropDown(pitch.caption({{24, 528}, 72, 64}, "Bend up"), "Pitch:PWRng+");
    pitch.dropDown(pitch.caption({{24, 560}, 72, 64}, "Bend down"), "Pitch:PWRng-");
    pitch.knob({{184, 520}, 48, "Pitch:Tune", "Tune", Sweep::fromTop, Reading::hundredths});

    Panel tuning = page.panel("Tuning", {256, 488, 208, 120}, page.hue());
    writeScale(tuning, {272, 528, 176, 24}, 560);

    Panel controllers = page.panel("Controllers", {472, 488, 392, 120}, Palette::sky);
    controllers.tile({488, 528, 88, 56}, "MPE:Status", Icons::expression, "MPE");
    controllers.dropDown(controllers.caption({{592, 528}, 64, 192}, "Control A"), "PCore:CtrlA");
    controllers.dropDown(controllers.caption({{592, 560}, 64, 192}, "Control B"), "PCore:CtrlB");

    Panel circuit = page.panel("Circuit", {872, 488, 320, 120}, page.hue());
    writeCircuitModels(circuit, design, 144);
}
