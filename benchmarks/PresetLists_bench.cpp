// The open browser over 30,000 tagged presets: its longest tick while the lists work, and stepping.
#include "presets/lists/ModulePresetList.h"
#include "support/EditionPlayer.h"
#include "support/PresetLibrary.h"
#include "support/TestFolder.h"
#include "support/editor/EditorRig.h"

#include <benchmark/benchmark.h>

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr char allPresets[] = "Favourites/Favourite 1";

// What else runs on the machine isn't among it.
Clock::duration threadTime() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

class LargeBrowser {
public:
    LargeBrowser() {
        makeTestFolders();
        rig_.emplace(EditorRig::shippedSkin);
        rig_->click("Browse presets");
        tickUntil([&] { return list().isDatabaseReady(); });
        writePresets();
        scan();
        list().addPathsToFavourite({rig_->dataFolder() / "UserPresets/Vantor-1"}, 1);
    }
    ~LargeBrowser() {
        rig_.reset();
        removeTestFolders();
    }

    ModulePresetList& list() { return *ModulePresetList::find(rig_->viewMan()); }
    EditorRig& rig() { return *rig_; }
    void show(std::string_view folder) {
        list().showFolder(*list().findFolder(AM_Presets::DbPath(folder)));
        rig_->tick();
    }

    // Both give the longest tick, in milliseconds of CPU time.
    double scan() {
        list().rescanPresets();
        return tickUntil([&] { return list().isDatabaseReady(); });
    }
    double tickUntil(const std::function<bool()>& isDone) {
        Clock::duration longest{};
        do {
            std::this_thread::sleep_for(2ms);
            const auto start = threadTime();
            rig_->tick();
            longest = std::max(longest, threadTime() - start);
        } while (!isDone());
        return longest / 1.0ms;
    }
    double tickFor(Clock::duration time) {
        return tickUntil([end = Clock::now() + time] { return Clock::now() > end; });
    }

private:
    void writePresets() {
        constexpr int presetCount = 30'000;
        constexpr int presetsPerFolder = 100;
        PresetDice dice(*list().getTagDescription(), {"warm", "wide", "glassy", "copper", "night",
                                                      "wire", "velvet", "amber", "hollow"});
        const std::string state = rig_->player().engine.getStateInfo();
        const std::string body(readPresetMeta(state).body);
        for (int i = 0; i < presetCount; ++i) {
            std::vector<AM_Tags::TagID> tags;
            const PresetTexts texts = dice.texts(tags);
            writeText(rig_->dataFolder() / "UserPresets/Vantor-1" /
                          ("Set " + std::to_string(i / presetsPerFolder)) /
                          (dice.words(2) + ' ' + std::to_string(i) + ".qpf"),
                      texts.metaBlock() + body);
        }
    }

    std::optional<EditorRig> rig_;
};

LargeBrowser* browser = nullptr;

void duringAScan(benchmark::State& state) {
    browser->show("User/Set 7");
    for (auto _ : state)
        state.counters["longestTickMs"] = browser->scan();
}
BENCHMARK(duringAScan)->Unit(benchmark::kMillisecond)->Iterations(1);

void whileCountsFill(benchmark::State& state) {
    browser->show("Tags/Features/Mono");  // brings folders with counts onto the screen
    browser->list().findFolder(AM_Presets::DbPath("User"))->setExpanded(false);
    browser->list().notifyTagsChanged();
    for (auto _ : state)
        state.counters["longestTickMs"] = browser->tickFor(3s);
}
BENCHMARK(whileCountsFill)->Unit(benchmark::kMillisecond)->Iterations(1);

void showFolder(benchmark::State& state, const char* folder) {
    for (auto _ : state)
        browser->show(folder);
    state.counters["rows"] = static_cast<double>(browser->list().getDisplayedItems().size());
}
BENCHMARK_CAPTURE(showFolder, directory, "User/Set 7")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(showFolder, feature, "Tags/Features/Mono")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(showFolder, everything, allPresets)->Unit(benchmark::kMillisecond);

void selectAll(benchmark::State& state) {
    browser->show(allPresets);
    ModulePresetList& list = browser->list();
    for (auto _ : state) {
        list.clearSelection(false);
        for (const PresetListItem& item : list.getDisplayedItems())
            list.selectItem(item, false);
        list.notifySelectionChanged();
    }
    state.counters["selected"] = static_cast<double>(list.countSelected());
    state.counters["longestTickMs"] = browser->tickFor(200ms);
}
BENCHMARK(selectAll)->Unit(benchmark::kMillisecond);

void nextPreset(benchmark::State& state, const char* folder) {
    browser->show(folder);
    for (auto _ : state) {
        browser->list().selectNextPreset();
        browser->rig().tick();
    }
}
BENCHMARK_CAPTURE(nextPreset, directory, "User/Set 7")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(nextPreset, everything, allPresets)->Unit(benchmark::kMillisecond);

}  // namespace

// The editor has to close before the process's static objects go.
int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    LargeBrowser large;
    browser = &large;
    benchmark::RunSpecifiedBenchmarks();
}
