// The load is the share of real time that the measured work takes.
#include "AudioModulesFrame/modules/AM_Stopwatch.h"

#include <chrono>
#include <gtest/gtest.h>
#include <thread>

namespace AM_Stopwatch_test {

TEST(Stopwatch, measuresTheShareOfRealTime) {
    using namespace std::chrono_literals;
    AM_StopWatch watch(nullptr);
    AM_StopWatch inner(nullptr);
    inner.setOuterStopwatch(&watch);
    inner.startStop(AM_StopWatch::Start);
    std::this_thread::sleep_for(5ms);
    watch.startStop(AM_StopWatch::Start);  // refused: the first start counts
    EXPECT_GE(watch.getElapsedNanoseconds(), 5'000'000);
    watch.startStop(AM_StopWatch::Stop, 4800, 48000.0);
    EXPECT_GE(watch.getCurrentLoad(), 5.0);
    EXPECT_LT(watch.getCurrentLoad(), 100.0);

    // 200 chunks later the slow block is forgotten.
    for (int block = 0; block < 200; ++block) {
        watch.startStop(AM_StopWatch::Start);
        watch.startStop(AM_StopWatch::Stop, 64, 48000.0);
    }
    EXPECT_LT(watch.getCurrentLoad(), 1.0);
    EXPECT_GE(watch.getMaximumLoad(), 5.0);
}

}  // namespace AM_Stopwatch_test
