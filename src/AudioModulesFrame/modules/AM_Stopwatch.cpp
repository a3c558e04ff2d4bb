// Measuring render time and turning it into a load.
#include "AudioModulesFrame/modules/AM_Stopwatch.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/modules/AM_Circuit.h"
#include "Platform/AM_Platform.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int32_t samplesPerSlot = AM_SIZE_BUFFER;

}  // namespace

AM_StopWatch::AM_StopWatch(AM_AudioMan* owner, const char* name, bool running)
    : AM_AudioObject(owner, name), running_(running), startTime_(AM_Platform::nowNanoseconds()) {
    addTypeFlags(AM_TYPE_AudioModulator);
    setNumChannels(2);
}

AM_StopWatch::~AM_StopWatch() {
    AM_STD::trace("max CPU @ %s: %f", getName(), getMaximumLoad());
}

AM_StopWatch& AM_StopWatch::outermost() {
    AM_StopWatch* watch = this;
    while (watch->outer_)
        watch = watch->outer_;
    return *watch;
}

const AM_StopWatch& AM_StopWatch::outermost() const {
    return const_cast<AM_StopWatch*>(this)->outermost();
}

void AM_StopWatch::startStop(int32_t action, int32_t samples, double sampleRate) {
    if (action == Start)
        outermost().begin();
    else if (action == Stop)
        outermost().end(samples, sampleRate);
}

void AM_StopWatch::begin() {
    if (isRunning()) {
        AM_STD::trace("StopWatch %s started while running", getName());
        return;
    }
    startTime_.store(AM_Platform::nowNanoseconds(), std::memory_order_relaxed);
    running_.store(true, std::memory_order_release);
}

void AM_StopWatch::end(int32_t samples, double sampleRate) {
    if (!isRunning()) {
        AM_STD::trace("StopWatch %s stopped while idle", getName());
        return;
    }
    stopTime_.store(AM_Platform::nowNanoseconds(), std::memory_order_relaxed);
    running_.store(false, std::memory_order_release);

    // A long block weighs as much as the chunks that it spans.
    const int32_t numSlots = std::min((std::max(samples, 0) + samplesPerSlot - 1) / samplesPerSlot,
                                      int32_t{historyLength});
    for (int32_t i = 0; i < numSlots; ++i) {
        historyIndex_ = (historyIndex_ + 1) % historyLength;
        timeSum_ -= std::exchange(durations_[historyIndex_], 0);
        sampleSum_ -= std::exchange(sampleCounts_[historyIndex_], 0);
    }
    const uint64_t elapsed = static_cast<uint64_t>(std::max<int64_t>(
        stopTime_.load(std::memory_order_relaxed) - startTime_.load(std::memory_order_relaxed), 0));
    const uint64_t numSamples = static_cast<uint64_t>(std::max(samples, 0));
    durations_[historyIndex_] += elapsed;
    sampleCounts_[historyIndex_] += numSamples;
    timeSum_ += elapsed;
    sampleSum_ += numSamples;
    if (sampleSum_ == 0)
        return;

    const double secondsPerSample =
        static_cast<double>(timeSum_) * 1e-9 / static_cast<double>(sampleSum_);
    const double load = secondsPerSample * sampleRate * 100.0;
    currentLoad_.store(load, std::memory_order_relaxed);
    if (load > getMaximumLoad())
        maximumLoad_.store(load, std::memory_order_relaxed);
}

int64_t AM_StopWatch::getElapsedNanoseconds() const {
    const AM_StopWatch& watch = outermost();
    const int64_t start = watch.startTime_.load(std::memory_order_relaxed);
    return watch.isRunning() ? AM_Platform::nowNanoseconds() - start
                             : watch.stopTime_.load(std::memory_order_relaxed) - start;
}

void AM_StopWatch::process(uint32_t, uint32_t count, circuitModule&, globalData& globals) {
    startStop(action_, static_cast<int32_t>(count * AM_SIZE_SUBBLOCK), globals.exactSampleRate);
}
