// The hand-out of a chunk's tasks.
#include "ObjectLibrary/MidiModules/voices/VoiceWorkers.h"

#include "AM_STD/AM_Trace.h"

#include <immintrin.h>
#include <system_error>
#include <utility>

namespace {

// The word that says what is left to take: run number, number of tasks, next task.
constexpr int runShift = 32;
constexpr int countShift = 16;
constexpr uint64_t countMask = 0xFFFF;

uint32_t nextTask(uint64_t tasks) {
    return static_cast<uint32_t>(tasks & countMask);
}
uint32_t numTasks(uint64_t tasks) {
    return static_cast<uint32_t>(tasks >> countShift & countMask);
}

}  // namespace

void VoiceWorkers::startThreads(uint32_t count) {
    threads_.clear();
    try {
        while (threads_.size() < count)
            threads_.push_back(
                std::make_unique<PersistentThread>([this] { help(); }, isRealTime_, "Voices"));
    } catch (const std::system_error&) {
        AM_STD::trace("Warning: only %d of %d voice threads", threads_.size(), count);
    }
}

void VoiceWorkers::setRealTime(bool realTime) {
    if (std::exchange(isRealTime_, realTime) == realTime)
        return;
    for (const auto& thread : threads_)
        thread->setRealTime(realTime);
}

void VoiceWorkers::run(uint32_t count) {
    if (count > 1 && !threads_.empty()) {
        publish(count);
        for (uint32_t i = 0; i < count - 1 && i < threads_.size(); ++i)
            threads_[i]->submit();
        help();
        finish();
        return;
    }
    for (uint32_t task = 0; task < count; ++task)
        task_(task);
}

void VoiceWorkers::runOnPool(uint32_t count, const std::function<bool(uint32_t)>& requestExec) {
    publish(count);
    requestExec(count);
    help();  // with everything if the pool refused
    finish();
}

void VoiceWorkers::publish(uint32_t count) {
    unfinished_.store(count, std::memory_order_relaxed);
    tasks_.store(uint64_t{++runNumber_} << runShift | uint64_t{count} << countShift,
                 std::memory_order_release);
}

void VoiceWorkers::help() {
    uint64_t tasks = tasks_.load(std::memory_order_acquire);
    while (nextTask(tasks) < numTasks(tasks)) {
        if (!tasks_.compare_exchange_weak(tasks, tasks + 1, std::memory_order_acq_rel,
                                          std::memory_order_acquire))
            continue;
        task_(nextTask(tasks));
        if (unfinished_.fetch_sub(1, std::memory_order_acq_rel) == 1)
            unfinished_.notify_one();
        tasks = tasks_.load(std::memory_order_acquire);
    }
}

// The tasks that others took are as long as ours: they end soon, if their thread has a core.
void VoiceWorkers::finish() {
    constexpr int spins = 2000;
    for (int i = 0; i < spins && unfinished_.load(std::memory_order_acquire) != 0; ++i)
        _mm_pause();
    while (const uint32_t left = unfinished_.load(std::memory_order_acquire))
        unfinished_.wait(left, std::memory_order_acquire);
}
