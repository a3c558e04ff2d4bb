// What an open editor costs, on a page of 1200 by 720 with 200 bound controls. The window is a fake,
// so the time that the window system takes for a picture is not among it.
#include "support/TestFolder.h"
#include "support/editor/EditorRig.h"
#include "support/editor/Probe.h"

#include <benchmark/benchmark.h>

namespace {

std::string fullPage() {
    constexpr int numControls = 200;
    constexpr int numColumns = 20;
    const char* const parameters[] = {"Filter:Cutoff", "Filter:Reso", "FEnv:Atk", "AEnv:Atk"};
    constexpr int controlsPerParameter = 10;
    std::string skin = Skin::page(1200, 720);
    for (int number = 0; number < numControls; ++number) {
        const std::string name = std::to_string(number);
        const AM_Rect bounds{6.0f + 60.0f * static_cast<float>(number % numColumns),
                             6.0f + 72.0f * static_cast<float>(number / numColumns), 48, 48};
        skin += Skin::control("Probe", name, bounds) + Skin::slotColour(name, 0, 0x506070FF);
        // The first has its parameter to itself.
        const int shared = (number + controlsPerParameter - 1) / controlsPerParameter;
        if (shared < std::ssize(parameters))
            skin += Skin::parameter(name, "Value", parameters[shared]);
    }
    return skin;
}

class Editor : public benchmark::Fixture {
public:
    void SetUp(benchmark::State&) override {
        makeTestFolders();
        rig.emplace(fullPage(), RigOptions{.types = {&Probe::type}});
    }
    void TearDown(benchmark::State&) override {
        rig.reset();
        removeTestFolders();
    }

protected:
    std::optional<EditorRig> rig;
};

// With the closing before it and its first five ticks.
BENCHMARK_F(Editor, opening)(benchmark::State& state) {
    for (auto _ : state)
        rig->open();
}

BENCHMARK_F(Editor, idleTick)(benchmark::State& state) {
    for (auto _ : state)
        rig->tick();
}

BENCHMARK_F(Editor, dragTick)(benchmark::State& state) {
    rig->press("0");
    int step = 0;
    for (auto _ : state)
        rig->moveTo({30.0f, 30.0f + static_cast<float>(++step % 90)});
}

BENCHMARK_F(Editor, wholePage)(benchmark::State& state) {
    for (auto _ : state)
        rig->viewMan().redrawAll();
}

}  // namespace
