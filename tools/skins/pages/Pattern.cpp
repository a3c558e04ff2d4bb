// A pattern of the sequencer: its tools, a ruler, and lanes for pitch, gate and velocity.
#include "pages/Pages.h"

#include <fmt/format.h>

namespace {

constexpr int numSteps = 32;
constexpr int stepsPerBeat = 4;
constexpr int fadersPerBox = 16;
constexpr double stepWidth = 32;

// Within the area of the steps.
constexpr Box stepsArea{0, 0, numSteps* stepWidth, 176};
constexpr Box rulerLane{0, 0, stepsArea.width, 24};
constexpr Box pitchLane{0, 24, stepsArea.width, 72};
constexpr Box noteLane{0, 96, stepsArea.width, 24};
constexpr Box gateLane{0, 120, stepsArea.width, 24};
constexpr Box velocityLane{0, 144, stepsArea.width, 32};

std::string stepWells(int step) {
    const double left = step * stepWidth + 1;
    return Outline::rounded({left, pitchLane.y, stepWidth - 2, pitchLane.height}, 3) +
           Outline::rounded({left, gateLane.y, stepWidth - 2, gateLane.height - 2}, 3) +
           Outline::rounded({left, velocityLane.y, stepWidth - 2, velocityLane.height}, 3);
}

Picture stepsGround() {
    std::string beats[2];
    std::string zeroLine;
    for (int step = 0; step < numSteps; ++step) {
        beats[step / stepsPerBeat % 2] += stepWells(step);
        zeroLine +=
            Outline::rectangle({step * stepWidth + 1, pitchLane.centre().y, stepWidth - 2, 1});
    }
    return Picture("steps", stepsArea)
        .fill(beats[0], Palette::well)
        .fill(beats[1], Palette::stripe)
        .fill(zeroLine, Palette::line);
}

std::vector<Picture> gateFrames(const Hue& hue) {
    const Box cell = gateLane.local().column(0, numSteps);
    return {Picture("1 note", cell).fill(Outline::rounded({10, 6, 12, 10}, 3), hue.full),
            Picture("2 rest", cell).fill(Outline::rounded({12, 10, 8, 2}, 1), Palette::dim),
            Picture("3 tie", cell).stroke("M7 8Q16 20 25 8", hue.full, 2)};
}

class PatternWriter {
public:
    PatternWriter(Panel& panel, int number)
        : panel_(panel),
          number_(number),
          module_(fmt::format("Seq{}", number)),
          corner_{160, panel.box().y + 8} {}

    void writeTools(bool hasPresets) {
        const double top = panel_.box().y;
        const Box length{24, top + 56, 64, rowHeight};
        const Box root{24, top + 104, 64, rowHeight};
        panel_.captionAbove(length, "Steps");
        panel_.dropDown(length, parameter("NumStps"));
        panel_.captionAbove(root, "Root");
        panel_.dropDown(root, parameter("TrsRoot"));

        struct Tool {
            std::string_view name, help;
            Icon icon;
        };
        constexpr Tool tools[] = {{"RotateL", "Shift the pattern to the left", Icons::left},
                                  {"RotateR", "Shift the pattern to the right", Icons::right},
                                  {"Clear", "Clear the pattern", Icons::cross},
                                  {"Copy", "Copy the pattern", Icons::copy},
                                  {"Paste", "Paste a pattern", Icons::paste}};
        const auto toolBox = [&](int index) {
            const auto [row, column] = std::div(index, 3);
            return Box{16.0 + 24 * column, top + 136 + 24 * row, 24, 24};
        };
        int index = 0;
        for (const auto& [name, help, icon] : tools) {
            panel_.iconButton(toolBox(index++), parameter(name), icon)
                .set({{"help", help}})
                .bind("Button Value", parameter(name));
        }
        if (hasPresets)
            panel_.fileButton(toolBox(index), "MPreset:" + module_)
                .set({{"help", "Ready patterns"}})
                .bind("MPreset", "MPreset:" + module_);
        panel_.rule({96, top + 40}, 136);
    }

    void writeLanes() {
        constexpr std::pair<Box, std::string_view> captions[] = {{pitchLane, "Pitch"},
                                                                 {noteLane, "Note"},
                                                                 {gateLane, "Gate"},
                                                                 {velocityLane, "Velocity"}};
        for (const auto& [lane, text] : captions) {
            panel_.label({104, place(lane).y, 48, lane.height}, text,
                         {Palette::muted, Align::right});
        }
        panel_.decoration(corner_, stepsGround());
        writeStepLight();
        writeRuler();
        // From the middle, and from the foot.
        writeFaders(pitchLane, "Note", pitchLane.height / 2, 4);
        writeFaders(velocityLane, "Velo", velocityLane.height - 2, 2);
        for (int step = 0; step < numSteps; ++step)
            writeStep(step);
        writeShade();
    }

private:
    std::string parameter(std::string_view name) const {
        return fmt::format("{}:{}", module_, name);
    }
    std::string parameter(std::string_view name, int step) const {
        return parameter(name) + std::to_string(step + 1);
    }
    Box place(const Box& lane) const { return lane.moved(corner_.x, corner_.y); }

    // Only while this pattern plays or is recorded.
    void writeStepLight() {
        const Hue& hue = panel_.hue();
        const Panel whileRunning = showWhile(panel_, "Seq:Status", 0b101);
        showWhile(whileRunning, "Seq:Bank", 0b100 | 1u << (number_ - 1))
            .control("Meter", parameter("CStep"), place(stepsArea))
            .picture(2, Picture("step light", stepsArea.column(0, numSteps))
                            .fill(Outline::rounded({3, 0, stepWidth - 6, 16}, 4), hue.tint)
                            .fill(stepWells(0), hue.shade))
            .bind("Meter Value", parameter("CStep"));
    }

    // For what is shown at some of the parameter's three values alone, a bit for each.
    Panel showWhile(Panel parent, const std::string& selector, uint32_t values) const {
        const std::string name = fmt::format("{} {}", module_, selector);
        return parent
            .pane(name, place(stepsArea),
                  [&](Control& pane) {
                      pane.set({{"clickThrough", "YES"}})
                          .set({{"layer", "1", 0}, {"layer", "2", 1}, {"layer", "3", 2}})
                          .bind("LayerMem", selector);
                  })
            .onLayers(values);
    }

    void writeRuler() {
        const Box track{1, 18, rulerLane.width - 2, 2};
        const auto endAt = [&](double position) {
            return Point{std::lerp(stepWidth, rulerLane.width, position) - 5, track.centre().y};
        };
        const auto bar = [&](double position) {
            return Outline::rounded({track.x, track.y, endAt(position).x, track.height}, 1);
        };
        const auto dot = [&](double position) { return Outline::circle(endAt(position), 4); };
        panel_.control("Slider", module_ + " ruler", place(rulerLane))
            .picture(0,
                     Picture("ruler", rulerLane).fill(Outline::rounded(track, 1), Palette::track))
            .picture(1, Picture("ruler length", rulerLane)
                            .morph(bar, {panel_.hue().full})
                            .morph(dot, {panel_.hue().full}))
            .bind("Slider Value", parameter("NumStps"));
    }

    // Over the steps that the pattern doesn't play.
    void writeShade() {
        const Box box{0, 0, stepsArea.width, stepsArea.height - rulerLane.height};
        const auto rest = [&](double position) {
            const double left = std::lerp(stepWidth, box.width, position);
            return Outline::rectangle({left, 0, box.width - left, box.height});
        };
        panel_
            .control("ValueDisplay", module_ + " shade",
                     box.moved(corner_.x, corner_.y + rulerLane.height))
            .set({{"clickThrough", "YES"}})
            .picture(1, Picture("unplayed steps", box).morph(rest, {Palette::shade}))
            .bind("meter / parameter", parameter("NumStps"));
    }

    void writeFaders(const Box& lane, std::string_view name, double base, double capHeight) {
        // A fader box keeps a border of 1, and gaps of 1 between its faders.
        const Box cell{0, 0, stepWidth - 1, lane.height};
        const auto levelAt = [&](double position) {
            return std::lerp(lane.height - 2, 2, position);
        };
        const auto bar = [&](double position) {
            return Outline::rectangle({2.5, base, cell.width - 5, levelAt(position) - base});
        };
        const auto cap = [&](double position) {
            return Outline::rounded(
                {2.5, levelAt(position) - capHeight / 2, cell.width - 5, capHeight}, 2);
        };
        const Picture fader = Picture(pictureName("step", cell), cell)
                                  .morph(bar, {Palette::on})
                                  .morph(cap, {panel_.hue().full});
        for (int first = 0; first < numSteps; first += fadersPerBox) {
            const Box half = place(lane).column(first / fadersPerBox, numSteps / fadersPerBox);
            Control faders =
                panel_.control("FaderBox16", parameter(name, first) + " faders", half.inset(-1));
            faders.picture(1, fader);
            for (int index = 0; index < fadersPerBox; ++index)
                faders.bind(fmt::format("Value {}", index + 1), parameter(name, first + index));
        }
    }

    void writeStep(int step) {
        const Box number = place(rulerLane).column(step, numSteps);
        panel_.label({number.x, number.y, number.width, lineHeight}, std::to_string(step + 1),
                     step % stepsPerBeat == 0 ? TextStyle{.weight = Weight::medium}
                                              : TextStyle{Palette::muted});

        Control note = panel_.control("Display", parameter("Note", step),
                                      place(noteLane).column(step, numSteps));
        setTextStyle(note, {});
        note.set({{"Drag Mode", "force drag"}, {"normedMouseTravel", 50}})
            .colour(2, Palette::text)
            .bind("integer", parameter("Note", step));

        panel_.control("Display", parameter("Type", step), place(gateLane).column(step, numSteps))
            .set({{"iterate", "yes", 1}})
            .graphic(1, panel_.script().addFrames("gate", gateFrames(panel_.hue())))
            .bind("integer", parameter("Type", step));
    }

    Panel& panel_;
    int number_;
    std::string module_;
    Point corner_;
};

}  // namespace

void writePattern(Panel& page, int number, double top, const Design& design) {
    Panel panel = page.panel(fmt::format("Pattern {}", number), {8, top, 1184, 192}, Palette::gold);
    PatternWriter writer(panel, number);
    writer.writeTools(!design.isModular);
    writer.writeLanes();
}
