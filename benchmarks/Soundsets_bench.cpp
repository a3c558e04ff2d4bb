// Packing and installing 5,000 presets beside zip and unzip, and the memory that a large file
// takes.
#include "AM_Files/AM_DataFolder_Search.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "soundsets/archives/ArchivePack.h"
#include "soundsets/archives/SoundsetInstall.h"
#include "support/EditionPlayer.h"
#include "support/PresetLibrary.h"
#include "support/TestFolder.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <fstream>
#include <random>
#include <sys/resource.h>

namespace {

using namespace AM_FileArchive;

// Owns one soundset on disk for a benchmark: the source folder "Pads", the archive beside it and
// the data folder that it is installed into. The test folders are made in the constructor and
// removed in the destructor, so paths taken from an object are of no use after it.
class LargeSoundset {
public:
    // The comma operator makes the test folders before testFolder() is asked for their path. Every
    // preset gets the same text: the body of a real engine state behind a new meta block.
    explicit LargeSoundset(int numPresets = 5000) : folder_((makeTestFolders(), testFolder())) {
        const std::string state = EditionPlayer(Edition::vantor1).engine.states().getStateInfo();
        const std::string preset =
            PresetTexts{"Pads", "Ann"}.metaBlock() + std::string(readPresetMeta(state).body);
        writeText(source() / "config.json",
                  R"({"type": "tolvane-soundset", "manufacturer": "Tolvane", "title": "Pads",
                      "main_product": "Vantor-1", "sub_product": "Vantor-1", "revision": 1,
                      "min_product_version": "1"})");
        // A hundred presets share a folder: number 4999 becomes 49/4999.qpf, so 5,000 presets fill
        // 50 folders.
        for (int i = 0; i < numPresets; ++i)
            writeText(source() / fmt::format("Presets/Vantor-1/{}/{}.qpf", i / 100, i), preset);
        overrideDataFolder(dataFolder());
    }
    ~LargeSoundset() { removeTestFolders(); }

    path source() const { return folder_ / "Pads"; }
    path archive() const { return folder_ / "Pads.tolvane-soundset"; }
    path dataFolder() const { return folder_ / "Vantor-1.data"; }
    void removeArchive() const { remove(archive()); }
    // Leaves an empty data folder rather than none, because run() has to change into it before
    // unzip starts.
    void removeInstalled() const {
        remove_all(dataFolder());
        create_directories(dataFolder() / "Data");
    }

    // Success is judged by the archive's existence alone, so an old archive must be removed first.
    bool pack() const {
        VerifyThreadContext context;
        context.isQuiet = true;
        verifyAndPack(Kind::soundset, {source()}, context);
        return exists(archive());
    }
    // The last progress message is the only sign of success, so its wording must match exactly.
    bool install() const {
        InstallThreadContext context;
        context.plugin = {"Tolvane", "Vantor-1", "Vantor-1"};
        context.process = {
            .productName = "Vantor-1", .subProductName = "Vantor-1", .presetVersion = 0x20700};
        installArchives({archive()}, context);
        return context.progress->getMessage() == "soundsets installed";
    }
    // Given an existing archive, zip would update it instead of writing a new one, and unzip would
    // ask before overwriting files. The removal before each pass avoids both.
    bool zip() const { return run("zip -qr", source(), "."); }
    bool unzip() const { return run("unzip -q", dataFolder(), ""); }

private:
    // Entries are relative to `folder`. The result is 0 only if both the cd and the program
    // succeed.
    bool run(std::string_view program, const path& folder, std::string_view files) const {
        return std::system(
                   AM_STD::formatLogText("cd '{}' && {} '{}' {}", folder, program, archive(), files)
                       .c_str()) == 0;
    }

    const path folder_;
};

// With that of the programs that were run.
double processorSeconds() {
    double seconds = 0;
    // Children count once they have ended and been waited for, which std::system does before it
    // returns.
    for (const auto who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
        rusage usage{};
        getrusage(who, &usage);
        for (const timeval& time : {usage.ru_utime, usage.ru_stime})
            seconds += static_cast<double>(time.tv_sec) + 1e-6 * static_cast<double>(time.tv_usec);
    }
    return seconds;
}

double peakMegabytes() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives kilobytes: 204800 becomes 200. The peak never falls, so a difference shows only
    // growth beyond the earlier peak.
    return static_cast<double>(usage.ru_maxrss) / 1024;
}

// First, while the process's peak is still low.
void OneLargeFile(benchmark::State& state) {
    const LargeSoundset soundset(1);
    const path large = soundset.source() / "Documentation/Large.pdf";
    std::string block(1'000'000, '\0');
    std::ranges::generate(block, std::mt19937());  // an archive of zeros would be refused
    // An ofstream makes no folders, so writeText creates Documentation first.
    writeText(large, "");
    std::ofstream file(large, std::ios::binary);
    // 500 blocks of 1,000,000 bytes make 500 MB on disk, while only one block is held in memory.
    for (int i = 0; i < 500; ++i)
        file << block;
    file.close();
    soundset.removeInstalled();
    // Read after the setup, so that what the setup took is not counted.
    const double before = peakMegabytes();
    for (auto _ : state)
        if (!soundset.pack() || !soundset.install())
            state.SkipWithError("failed");
    state.counters["grownMegabytes"] = peakMegabytes() - before;
}
BENCHMARK(OneLargeFile)->Iterations(1)->Unit(benchmark::kMillisecond);

void ManyPresets(benchmark::State& state, void (LargeSoundset::*prepare)() const,
                 bool (LargeSoundset::*work)() const) {
    const LargeSoundset soundset;
    // Both install and unzip start from this archive made by zip. The packing runs remove it again
    // in `prepare`.
    soundset.zip();
    for (auto _ : state) {
        (soundset.*prepare)();
        // Only `work` lies between the two readings; `prepare` stays unmeasured.
        const double start = processorSeconds();
        if (!(soundset.*work)())
            state.SkipWithError("failed");
        state.SetIterationTime(processorSeconds() - start);
    }
}

void inProcessorTime(benchmark::internal::Benchmark* benchmark) {
    // Manual time makes the library use the values from SetIterationTime instead of its own clock.
    benchmark->Iterations(3)->UseManualTime()->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(ManyPresets, verifyAndPack, &LargeSoundset::removeArchive, &LargeSoundset::pack)
    ->Apply(inProcessorTime);
BENCHMARK_CAPTURE(ManyPresets, zip, &LargeSoundset::removeArchive, &LargeSoundset::zip)
    ->Apply(inProcessorTime);
BENCHMARK_CAPTURE(ManyPresets, install, &LargeSoundset::removeInstalled, &LargeSoundset::install)
    ->Apply(inProcessorTime);
BENCHMARK_CAPTURE(ManyPresets, unzip, &LargeSoundset::removeInstalled, &LargeSoundset::unzip)
    ->Apply(inProcessorTime);

}  // namespace
