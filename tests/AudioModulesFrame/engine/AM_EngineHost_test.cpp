// What the host is told, and that it is called with nothing locked.
#include "AudioModulesFrame/engine/AM_EngineHost.h"

#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"
#include "support/TestInstance.h"

#include <atomic>
#include <chrono>
#include <future>
#include <gtest/gtest.h>

namespace AM_EngineHost_test {

using Notification = std::pair<AM_HostNotification, int32_t>;

TEST(EngineHost, theTickReachesAHostThatCallsBackFromAnotherThread) {
    TestInstance instance;
    std::atomic<int> numFlushes{0};
    instance.mainThread().setHostCallback([&](AM_HostNotification code, int32_t) {
        // Would never return if the instance were locked.
        std::async(std::launch::async, [&] {
            const AM_AudioMan::MainThreadScope scope(instance);
        }).wait();
        if (code == AM_HostNotification::flush)
            ++numFlushes;
    });
    instance.mainThread().startOwnDispatcher();
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (numFlushes < 3 && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    instance.mainThread().stopOwnDispatcher();
    EXPECT_GE(numFlushes, 3);
}

TEST(EngineHost, notificationsWaitForTheOutermostScope) {
    TestInstance instance;
    std::vector<Notification> received;
    instance.mainThread().setHostCallback(
        [&](AM_HostNotification code, int32_t value) { received.emplace_back(code, value); });
    {
        const AM_AudioMan::MainThreadScope outer(instance);
        const AM_AudioMan::MainThreadScope inner(instance);
        instance.mainThread().sendHostNotification(AM_HostNotification::parameterChanged, 5);
        instance.mainThread().sendHostNotification(AM_HostNotification::pageChanged, 2);
        EXPECT_TRUE(received.empty());
    }
    const std::vector<Notification> expected{{AM_HostNotification::parameterChanged, 5},
                                             {AM_HostNotification::pageChanged, 2}};
    EXPECT_EQ(received, expected);
    instance.detachFromHost();
    instance.mainThread().sendHostNotification(AM_HostNotification::pageChanged, 3);
    EXPECT_EQ(received.size(), 2u);
}

TEST(EngineHost, latencyIsToldWhenTheHostCanTakeIt) {
    for (const char* const host : {"Ardour", "Cubase 13", "Nuendo"}) {
        const bool waitsForABlock = std::string_view(host) != "Ardour";
        TestInstance instance;
        instance.host().setHostName(host);
        std::vector<int32_t> latencies;
        instance.mainThread().setHostCallback([&](AM_HostNotification code, int32_t value) {
            if (code == AM_HostNotification::latencyChanged)
                latencies.push_back(value);
        });
        instance.preferences().setOverride(AM_Override_BaseLatency, 0);
        instance.renderWatchdog();
        EXPECT_EQ(latencies.empty(), waitsForABlock);
        instance.host().markProcessingStarted();
        instance.renderWatchdog();
        instance.preferences().setOverride(AM_Override_BaseLatency, 1);
        instance.renderWatchdog();
        instance.host().markProcessingStarted();
        instance.renderWatchdog();
        EXPECT_EQ(latencies, (std::vector<int32_t>{0, 16})) << host;
    }
}

TEST(EngineHost, theModulesLatencyCountsForHostAndBypass) {
    TestInstance instance;
    instance.preferences().setOverride(AM_Override_BaseLatency, 1);
    instance.host().setLatency(100);
    EXPECT_EQ(instance.getProcessDescription().latency, 116u);

    instance.output().createSampleDelays();
    std::vector<float> click(256);
    click[0] = 1.0f;
    globalData& globals = *instance.getGlobalData();
    globals.inputs[0] = globals.outputs[0] = click.data();
    globals.hostBlockSamples = static_cast<int32_t>(click.size());
    instance.output().bypassThroughSampleDelays();
    EXPECT_EQ(click[116], 1.0f);
}

TEST(EngineHost, editorsGetEachOutputsLevelAndPeakInOneByte) {
    TestInstance instance;
    instance.counter->output = 2.0f;
    instance.counter->rightGain = 0.0f;
    for (int block = 0; block < 200; ++block)
        instance.renderBlock(256);
    const auto* const levels =
        static_cast<const uint8_t*>(instance.parameters().getParameterValueComplex(
            instance.parameters().getParameterIndex("PCore", "Levels")));
    EXPECT_EQ(levels[0], 0xFF) << "beyond full scale";
    EXPECT_EQ(levels[1] & 0x0F, 1) << "silent";
    EXPECT_EQ(levels[2] >> 4, 0) << "missing";
}

}  // namespace AM_EngineHost_test
