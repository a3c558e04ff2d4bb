// Measures how long a piece of the engine works and what share of real time that is.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <array>
#include <atomic>
#include <cstdint>

// The audio manager keeps one around its render; others may stand in a module chain, where their
// process routine starts or stops them. One thread measures; any thread may read.
class AM_StopWatch : public AM_AudioObject {
public:
    enum Action : int32_t { Start = 0, Stop = 1 };

    explicit AM_StopWatch(AM_AudioMan* owner, const char* name = "watch: watch",
                          bool running = false);
    ~AM_StopWatch() override;

    // Samples and sample rate matter for a stop only.
    void startStop(int32_t action, int32_t samples = 0, double sampleRate = 0.0);

    // While running, the time since the start; otherwise the length of the last measurement.
    int64_t getElapsedNanoseconds() const;
    bool isRunning() const { return running_.load(std::memory_order_acquire); }

    // In percent of real time, over the last 12,800 samples.
    double getCurrentLoad() const { return currentLoad_.load(std::memory_order_relaxed); }
    double getMaximumLoad() const { return maximumLoad_.load(std::memory_order_relaxed); }

    // What the process routine does.
    void setAction(int32_t action) { action_ = action; }
    // Every operation works on the last stopwatch of the chain of outer ones.
    void setOuterStopwatch(AM_StopWatch* outer) { outer_ = outer; }

    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;

private:
    static constexpr size_t historyLength = 200;  // chunks of 64 samples

    AM_StopWatch& outermost();
    const AM_StopWatch& outermost() const;
    void begin();
    void end(int32_t samples, double sampleRate);

    int32_t action_ = Start;
    AM_StopWatch* outer_ = nullptr;
    std::atomic<bool> running_;
    std::atomic<int64_t> startTime_;
    std::atomic<int64_t> stopTime_{0};
    size_t historyIndex_ = 0;
    uint64_t timeSum_ = 0;  // nanoseconds
    uint64_t sampleSum_ = 0;
    std::array<uint64_t, historyLength> durations_{};
    std::array<uint64_t, historyLength> sampleCounts_{};
    std::atomic<double> currentLoad_{0.0};
    std::atomic<double> maximumLoad_{0.0};
};
