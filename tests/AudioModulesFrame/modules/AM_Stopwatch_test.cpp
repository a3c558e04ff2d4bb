// The load is the share of real time that the measured work takes.
#include "AudioModulesFrame/modules/AM_Stopwatch.h"

#include "support/ModuleTree.h"

#include <gtest/gtest.h>

namespace AM_Stopwatch_test {

// In percent, of work that took so long for so many samples at 48 kHz.
double findLoad(int64_t nanoseconds, int samples) {
    // Both sides become seconds before the division: 1'000'000 ns for 4800 samples are 0.001 s of
    // work in 0.1 s of sound, so 1 percent.
    return 100.0 * static_cast<double>(nanoseconds) * 1e-9 / (samples / 48000.0);
}

TEST(Stopwatch, measuresTheShareOfRealTimeOverTheLast200Chunks) {
    AM_StopWatch watch(nullptr);
    watch.startStop(AM_StopWatch::Start);
    // Waits on the running watch itself until a millisecond has passed, so that the first load is
    // clearly above those of the empty chunks below.
    while (watch.getElapsedNanoseconds() < 1'000'000) {
    }
    watch.startStop(AM_StopWatch::Start);  // refused: the first start counts
    watch.startStop(AM_StopWatch::Stop, 4800, 48000.0);
    EXPECT_GE(watch.getElapsedNanoseconds(), 1'000'000);
    const double firstLoad = watch.getCurrentLoad();
    EXPECT_NEAR(firstLoad, findLoad(watch.getElapsedNanoseconds(), 4800), 1e-6);

    // These 200 chunks push the 4800 samples of the first measurement out of the window, so the
    // load must equal their summed time over 12800 samples. The maximum still remembers the first.
    int64_t nanoseconds = 0;
    for (int chunk = 0; chunk < 200; ++chunk) {
        watch.startStop(AM_StopWatch::Start);
        watch.startStop(AM_StopWatch::Stop, 64, 48000.0);
        nanoseconds += watch.getElapsedNanoseconds();
    }
    EXPECT_NEAR(watch.getCurrentLoad(), findLoad(nanoseconds, 200 * 64), 1e-6);
    EXPECT_GE(watch.getMaximumLoad(), firstLoad);
}

TEST(Stopwatch, twoInAChainMeasureWhatLiesBetweenThem) {
    AM_StopWatch outer(nullptr);
    ModuleTree tree;
    auto& start = tree.add(std::make_unique<AM_StopWatch>(nullptr, "Start: Start"));
    auto& stop = tree.add(std::make_unique<AM_StopWatch>(nullptr, "Stop: Stop"));
    // Links run from stop to start to outer. The checks read only outer, so both actions must have
    // been passed along the chain to reach it.
    start.setOuterStopwatch(&outer);
    stop.setOuterStopwatch(&start);
    stop.setAction(AM_StopWatch::Stop);
    tree.engage();
    tree.render();
    EXPECT_FALSE(outer.isRunning());
    EXPECT_GE(outer.getElapsedNanoseconds(), 0) << "it never stopped otherwise";
    EXPECT_NEAR(outer.getCurrentLoad(), findLoad(outer.getElapsedNanoseconds(), 64), 1e-6);
}

}  // namespace AM_Stopwatch_test
