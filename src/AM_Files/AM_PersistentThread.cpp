#include "AM_Files/AM_PersistentThread.h"

#include "Platform/AM_Platform.h"

#include <immintrin.h>
#include <utility>

namespace AM_STD {

void setThreadName(std::string_view name) {
    AM_Platform::nameThread(name);
}

}  // namespace AM_STD

namespace {

// Chunks of audio follow each other so closely that falling asleep between two of them would cost
// more than the wait.
constexpr std::int64_t spinNanoseconds = 50'000;

// Faster than real time, chunks may follow each other so closely that a thread never falls asleep.
// The system ends the whole program for a real-time thread that does so for too long, with some
// sound servers after 200 ms (RLIMIT_RTTIME).
constexpr std::int64_t longestWakeNanoseconds = 50'000'000;

// Waits until the value is no longer the given one.
std::uint32_t waitForChange(const std::atomic<std::uint32_t>& value, std::uint32_t old) {
    const std::int64_t end = AM_Platform::nowNanoseconds() + spinNanoseconds;
    do {
        for (int i = 0; i < 32; ++i) {
            const std::uint32_t now = value.load(std::memory_order_acquire);
            if (now != old)
                return now;
            _mm_pause();
        }
    } while (AM_Platform::nowNanoseconds() < end);
    value.wait(old, std::memory_order_acquire);
    return value.load(std::memory_order_acquire);
}

}  // namespace

PersistentThread::PersistentThread(std::function<void()> job, bool realTime, std::string_view name)
    : job_(std::move(job)), name_(name), realTime_(realTime), thread_([this] { work(); }) {
    started_.wait(false);
}

PersistentThread::~PersistentThread() {
    pending_.fetch_or(stopBit, std::memory_order_release);
    pending_.notify_all();
    thread_.join();
}

void PersistentThread::submit() {
    pending_.fetch_add(1, std::memory_order_release);
    pending_.notify_all();
}

void PersistentThread::waitUntilDone() const {
    std::uint32_t pending = pending_.load(std::memory_order_acquire);
    while (pending != 0)
        pending = waitForChange(pending_, pending);
}

bool PersistentThread::followPriority(bool hasRealTime) const {
    const bool wantsRealTime = realTime_.load(std::memory_order_relaxed);
    if (wantsRealTime && !hasRealTime)
        AM_Platform::raisePriority();
    else if (hasRealTime && !wantsRealTime)
        AM_Platform::lowerPriority();
    return wantsRealTime;
}

void PersistentThread::work() {
    if (!name_.empty())
        AM_STD::setThreadName(name_);
    bool isRealTime = followPriority(false);
    started_ = true;
    started_.notify_one();
    std::int64_t lastSleep = AM_Platform::nowNanoseconds();
    for (;;) {
        const std::uint32_t pending = pending_.load(std::memory_order_acquire);
        if (pending & stopBit)
            return;
        if (pending == 0 && !isRealTime) {
            // Spinning would take the core from those who have work.
            pending_.wait(0, std::memory_order_acquire);
            continue;
        }
        if (pending == 0) {
            const std::int64_t start = AM_Platform::nowNanoseconds();
            waitForChange(pending_, 0);
            const std::int64_t end = AM_Platform::nowNanoseconds();
            if (end - start > 2 * spinNanoseconds)
                lastSleep = end;
            continue;
        }
        isRealTime = followPriority(isRealTime);
        if (isRealTime && AM_Platform::nowNanoseconds() - lastSleep > longestWakeNanoseconds) {
            AM_Platform::sleepBriefly();
            lastSleep = AM_Platform::nowNanoseconds();
        }
        if (job_)
            job_();
        pending_.fetch_sub(1, std::memory_order_acq_rel);
        pending_.notify_all();
    }
}
