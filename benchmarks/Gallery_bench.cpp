// Repaints every control of the gallery at 600 by 300, with the page behind it.
#include "support/TestFolder.h"
#include "support/gallery/GalleryRig.h"

#include <benchmark/benchmark.h>

namespace {

constexpr vec2 benchmarkSize{600, 300};

// With `isResized` its width changes by a unit each time, so that no cache of the picture helps.
void repaint(benchmark::State& state, const GalleryFamily* family, const std::string& name,
             bool isResized) {
    makeTestFolders();
    {
        // The inner block ends the rig before its folders are removed.
        GalleryRig rig(*family);
        AM_ViewControl& control = rig.control(name);
        for (AM_ViewControl& other : rig.control("Page").subControls())
            other.setVisibleForLayer(&other == &control);
        // `growBy` takes what is to be added, not the new size: a control 50 wide gets 550 more to
        // reach 600.
        const AM_Rect bounds = control.getBounds();
        control.moveTo({});
        control.growBy({0, 0, benchmarkSize.x - bounds.width, benchmarkSize.y - bounds.height});
        // Lets the new layout be painted before the clock starts.
        rig.tick(2);
        float growth = 1.0f;
        for (auto _ : state) {
            // `exchange` hands out the old sign and keeps the opposite one, so the width goes 601,
            // 600, 601 and never drifts from the benchmark's size.
            if (isResized)
                control.growBy({0, 0, std::exchange(growth, -growth), 0});
            control.invalidate();
            rig.tick();
        }
    }
    removeTestFolders();
}

// Copies the names, because the controls go with the rig on return.
std::vector<std::string> listControls(const GalleryFamily& family) {
    std::vector<std::string> names;
    GalleryRig rig(family);
    for (const AM_ViewControl& control : rig.control("Page").subControls())
        names.emplace_back(control.getName());
    return names;
}

}  // namespace

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    // The folders serve the rigs that list the names. They are removed before the run because
    // `repaint` makes its own each time. Registration has to be over by then, as the run takes
    // only what is registered.
    makeTestFolders();
    for (const GalleryFamily* family : Gallery::getFamilies()) {
        for (const std::string& name : listControls(*family)) {
            for (const bool isResized : {false, true}) {
                const std::string title =
                    family->name + ("/" + name) + (isResized ? "/resized" : "");
                benchmark::RegisterBenchmark(title.c_str(), repaint, family, name, isResized)
                    ->Unit(benchmark::kMillisecond);
            }
        }
    }
    removeTestFolders();
    benchmark::RunSpecifiedBenchmarks();
    benchmark::Shutdown();
}
