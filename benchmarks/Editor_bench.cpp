// What an open editor costs, on every page of the skins that ship. The window is a fake, so the
// time that the window system takes for a picture is not among it.
//
// To be met: opening 150 ms and 30 MB; a whole page 12 ms; at 60 ticks a second, an idle one 0.083
// ms (0.5 % of a core) and one of a drag 0.67 ms (4 %).
#include "AM_View/manager/AM_ViewPainter.h"
#include "Memory.h"
#include "support/TestFolder.h"
#include "support/editor/EditorRig.h"

#include <benchmark/benchmark.h>

namespace {

struct SkinPage {
    Edition edition;
    std::string editionName;
    std::string page;
    std::string knob;  // the one that has most to repaint
};

const SkinPage skinPages[] = {
    {Edition::vantor1, "Vantor-1", "Sound", "Filter:Cutoff"},
    {Edition::vantor1, "Vantor-1", "Play", "LFO:Freq #2"},
    {Edition::vantor1, "Vantor-1", "Matrix", "MM1:Depth1"},
    {Edition::vantor1, "Vantor-1", "Effects", "Devava:Decay"},
    {Edition::vantor5, "Vantor-5", "Sound", "Filter:Cutoff"},
    {Edition::vantor5, "Vantor-5", "Perform", "Pan:Pan1"},
    {Edition::vantor5, "Vantor-5", "Effects", "Dist:Amount"},
    {Edition::vantor1M, "Vantor-1M", "Sound", "VCF:Cutoff"},
    {Edition::vantor1M, "Vantor-1M", "Play", "LFO:Freq #2"},
    {Edition::vantor1M, "Vantor-1M", "Routing", "GateAD:Trig"},
};

void openOn(EditorRig& rig, const SkinPage& page) {
    rig.open();
    rig.click("Text " + page.page);
}

// With its first five ticks. The first of a run is the one that counts: it finds nothing loaded.
void opening(benchmark::State& state, EditorRig& rig, const SkinPage&) {
    const double before = residentMegabytes();
    for (auto _ : state)
        rig.open();
    state.counters["MB added"] = residentMegabytes() - before;
}

void idleTick(benchmark::State& state, EditorRig& rig, const SkinPage& page) {
    openOn(rig, page);
    for (auto _ : state)
        rig.tick();
}

void dragTick(benchmark::State& state, EditorRig& rig, const SkinPage& page) {
    constexpr int stroke = 60;
    openOn(rig, page);
    const ParamInfo& parameter = *rig.control(page.knob).getPort(0)->parameter;
    rig.viewInterface().view_setParameter(static_cast<int>(parameter.ParamID), parameter.minValue);
    const vec2 start = rig.control(page.knob).getBounds().centre();
    rig.press(start);
    int step = 0;
    for (auto _ : state)
        rig.moveTo(start - vec2{0, static_cast<float>(1 + ++step % stroke)});
}

void wholePage(benchmark::State& state, EditorRig& rig, const SkinPage& page) {
    openOn(rig, page);
    for (auto _ : state) {
        rig.viewMan().painter().invalidateRect();
        rig.tick();
    }
}

using Measurement = void(benchmark::State&, EditorRig&, const SkinPage&);

auto* add(const std::string& name, Measurement* measure, const SkinPage& page) {
    const auto run = [measure, &page](benchmark::State& state) {
        makeTestFolders();
        {
            EditorRig rig(EditorRig::shippedSkin, {.edition = page.edition, .opens = false});
            measure(state, rig, page);
        }
        removeTestFolders();
    };
    const std::string title = name + "/" + page.editionName + "/" + page.page;
    return benchmark::RegisterBenchmark(title.c_str(), run)->Unit(benchmark::kMillisecond);
}

const bool areRegistered = [] {
    for (const SkinPage& page : skinPages) {
        if (page.page == "Sound")
            add("opening", opening, page)->Iterations(1);
        add("idleTick", idleTick, page);
        add("dragTick", dragTick, page);
        add("wholePage", wholePage, page);
    }
    return true;
}();

}  // namespace
