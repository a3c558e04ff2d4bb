// A library of 30,000 tagged presets on a warm disk: its scan, its searches, opening and closing.
#include "Platform/AM_Platform.h"
#include "support/PresetLibrary.h"

#include <benchmark/benchmark.h>

namespace {

struct LargeLibrary : PresetLibrary {
    static constexpr int presetCount = 30'000;
    static constexpr int presetsPerFolder = 100;
    static constexpr std::size_t bodySize = 12'000;

    // Writes the presets and scans them once, so that a later `open` finds a filled database. The
    // clock value in the folder's name keeps runs apart.
    LargeLibrary()
        : PresetLibrary(std::filesystem::temp_directory_path() /
                        ("preset-bench-" + std::to_string(AM_Platform::nowNanoseconds()))) {
        // Opened before there are presets, because the dice need its tag description to make them.
        const auto database = open();
        PresetDice dice(
            database->tagDescription(),
            {"warm",  "wide",   "glassy", "copper", "night", "wire",   "velvet", "the",
             "opens", "filter", "wheel",  "slowly", "amber", "hollow", "drift",  "and",
             "sharp", "round",  "edge",   "adds",   "low",   "notes",  "chords", "with"});
        const std::string body(bodySize, 'x');
        for (int i = 0; i < presetCount; ++i) {
            std::vector<AM_Tags::TagID> tags;
            // Preset 12345 goes to `User/Set 123`. Its number in the file name keeps it unique
            // even when the dice repeat their words.
            add("User/Set " + std::to_string(i / presetsPerFolder) + '/' + dice.words(2) + ' ' +
                    std::to_string(i) + ".qpf",
                dice.texts(tags), body);
        }
        database->startRescan();
        // `startRescan` only begins the scan. Without these ticks the database would be closed
        // before it had taken in the presets.
        tickUntilReady(*database);
    }
    ~LargeLibrary() { remove_all(folder); }
};

// Builds the library on the first call and shares it from then on. Callers therefore make that
// call ahead of their timed loop, or the writing of 30,000 files would count.
const PresetLibrary& largeLibrary() {
    static const LargeLibrary library;
    return library;
}

void fullScan(benchmark::State& state) {
    const auto database = largeLibrary().open();
    for (auto _ : state) {
        database->startRescan();
        PresetLibrary::tickUntilReady(*database);
    }
    state.counters["presets"] = static_cast<double>(search(*database, "").size());
}
// CPU time is taken for the whole process, so that work on other threads counts as well.
BENCHMARK(fullScan)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->Iterations(3);

// As a drop does it: preset for preset, while the host waits.
void addPresets(benchmark::State& state) {
    const auto database = largeLibrary().open();
    for (auto _ : state)
        database->addPresetsInFolder(largeLibrary().folder / "User");
}
BENCHMARK(addPresets)->Unit(benchmark::kMillisecond)->Iterations(3);

void openWithoutScan(benchmark::State& state) {
    // Only makes sure that the library exists before timing starts.
    largeLibrary();
    for (auto _ : state)
        largeLibrary().open();
}
BENCHMARK(openWithoutScan)->Unit(benchmark::kMillisecond);

// Each search gives the same number of results, so the last one's count can stand for all.
void searchAndList(benchmark::State& state, const char* text) {
    const auto database = largeLibrary().open();
    std::size_t found = 0;
    for (auto _ : state)
        found = search(*database, text).size();
    state.counters["found"] = static_cast<double>(found);
}
BENCHMARK_CAPTURE(searchAndList, wordAndCategory, "warm #Pad")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(searchAndList, wordsAndTags, "warm wire #Pad #Dark")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(searchAndList, wordAndFeature, "warm #Glide")->Unit(benchmark::kMillisecond);
// Among the file names this number occurs in just one, as the numbers stop at 29999.
BENCHMARK_CAPTURE(searchAndList, rareWordAlone, "12345")->Unit(benchmark::kMillisecond);

// The argument is the state of the scan in which the database is closed.
void closeDuringScan(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        auto database = largeLibrary().start(true);
        PresetLibrary::tickUntil(*database, static_cast<AM_Presets::DatabaseState>(state.range()));
        state.ResumeTiming();
        // Only this is timed: the database is closed with its scan in the state that the argument
        // asked for. Starting and ticking up to there happen while the clock is paused.
        database.reset();
    }
}
BENCHMARK(closeDuringScan)->Arg(2)->Arg(3)->Arg(5)->Unit(benchmark::kMillisecond)->Iterations(3);

}  // namespace
