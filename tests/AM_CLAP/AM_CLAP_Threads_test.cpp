// A host's two threads at work on one instance. The thread sanitizer finds what the ear doesn't.
#include "hosts/ClapHost.h"
#include "support/Measure.h"

#include <atomic>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <string>
#include <thread>

namespace AM_CLAP_Threads_test {

// Lets one thread play notes, controllers and a moving cutoff while the main thread loads a preset
// and a state, saves, and asks for value texts. This is done for each plug-in at two sample rates.
// The test's own threads talk through two atomics: one counts finished blocks, the other ends the
// playing. Afterwards the main thread takes over the processing and checks that a note can still
// be heard.
TEST(Threads, PlayWhileTheHostLoadsAndSaves) {
    const auto preset = std::filesystem::path(testing::TempDir()) / "threads.qpf";
    std::ofstream(preset) << "#AM=Vantor-1\n#defaults=no\n#cm=Filter\nCutoff=80\n";
    const ClapLibrary library(VANTOR_CLAP);
    for (const std::string& id : library.pluginIds()) {
        const auto instance = library.create(id);
        const uint32_t cutoff = instance->findParameter("Filter/Cutoff");
        const std::string state = instance->saveState();
        for (const double sampleRate : {44100.0, 96000.0}) {
            instance->activate(sampleRate, 512);
            std::atomic<bool> stops{false};
            std::atomic<uint32_t> numBlocks{0};
            std::thread audio([&] {
                // The count moves in the loop's step, so it includes only blocks that are
                // finished.
                for (uint32_t i = 0; !stops; numBlocks = ++i) {
                    instance->setTransport(i % 100 < 50, 120.0);
                    instance->noteOn(i % 64, 40 + i % 40, 0.7);
                    instance->noteOff(63, 40 + (i + 20) % 40);
                    instance->midi(5, 0xB0, 1, i % 128);
                    instance->setParameter(10, cutoff, i % 100);
                    // Blocks of 64, 65 and 66 frames take turns; the times given above reach 63 at
                    // most and fit into the shortest.
                    instance->process(64 + i % 3);
                }
            });
            // Goes on for at least 20 rounds and until 200 blocks are done, so both threads really
            // overlap whichever is faster.
            for (int i = 0; i < 20 || numBlocks < 200; ++i) {
                EXPECT_TRUE(instance->loadPreset(preset));
                EXPECT_TRUE(instance->loadState(state));
                EXPECT_FALSE(instance->saveState().empty());
                EXPECT_FALSE(instance->valueText(cutoff, instance->parameterValue(cutoff)).empty());
                instance->idle();
            }
            stops = true;
            // From here on this thread calls process itself, so the other one must have ended.
            audio.join();
            // Takes back the cutoff that the playing left somewhere between 0 and 99.
            EXPECT_TRUE(instance->loadState(state));
            for (int block = 0; block < 16; ++block)
                instance->process(512);
            instance->noteOn(0, 45, 0.7);
            for (int block = 0; block < 16; ++block)
                instance->process(512);
            EXPECT_GT(Measure::rms(instance->process(512)[0]), 1e-3);
            // The next round activates the same instance at another sample rate.
            instance->deactivate();
        }
    }
    std::filesystem::remove(preset);
}

}  // namespace AM_CLAP_Threads_test
