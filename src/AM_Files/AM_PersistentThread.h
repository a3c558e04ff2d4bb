// A worker thread that is started once and runs its job each time it is told to.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <thread>

namespace AM_STD {

// Names the calling thread for debuggers and process lists. Every named worker calls it first.
void setThreadName(std::string_view name);

}  // namespace AM_STD

// One owner submits and waits; the job runs on the worker. Between waitUntilDone() and the next
// submit() the owner may change what the job works on without a lock: submitting publishes it to
// the worker, and waiting publishes the results back.
class PersistentThread {
public:
    // Starts the thread and returns once it waits for work. Real-time priority is taken where the
    // user's limits permit it. Throws std::system_error when the system has no thread to give.
    explicit PersistentThread(std::function<void()> job, bool realTime = false,
                              std::string_view name = {});
    // Ends and joins the thread. Runs that haven't started are dropped.
    ~PersistentThread();
    PersistentThread(const PersistentThread&) = delete;
    PersistentThread& operator=(const PersistentThread&) = delete;

    // From its next run on, with real-time priority or the ordinary one. Any thread.
    void setRealTime(bool realTime) { realTime_.store(realTime, std::memory_order_relaxed); }

    // Asks for one more run: one atomic addition and one wake-up, for the audio thread too.
    void submit();
    // Returns when every submitted run has finished. Spins for a moment, then sleeps on the atomic.
    void waitUntilDone() const;

private:
    void work();
    bool followPriority(bool hasRealTime) const;

    // Runs requested and not yet finished; the top bit asks the thread to end.
    static constexpr std::uint32_t stopBit = 0x80000000;

    alignas(64) std::atomic<std::uint32_t> pending_ = 0;  // alone on its cache line
    alignas(64) std::function<void()> job_;
    std::string name_;
    std::atomic<bool> realTime_;
    std::atomic<bool> started_ = false;
    std::thread thread_;
};
