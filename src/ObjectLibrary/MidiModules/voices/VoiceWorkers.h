// Spreads the tasks of a chunk over the audio thread and the threads that help it.
#pragma once

#include "AM_Files/AM_PersistentThread.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

// The audio thread publishes a number of tasks, works on them like everybody else and returns when
// all are done. A thread takes a task with one atomic exchange, so a helper that wakes up late
// finds nothing left and delays nobody. Which thread runs a task makes no difference to its result.
class VoiceWorkers {
public:
    // Called with the number of a task, for different tasks by several threads at once.
    using Task = std::function<void(uint32_t)>;

    explicit VoiceWorkers(Task task) : task_(std::move(task)) {}

    // Starts the threads, or as many as the system gives. Not needed when the host has a pool.
    void startThreads(uint32_t count);
    // While the host waits for the sound instead of the other way round, the threads have ordinary
    // priority, so that they don't keep the host from its work. Audio thread.
    void setRealTime(bool realTime);

    // Audio thread: runs tasks 0 .. numTasks - 1, alone if there is but one.
    void run(uint32_t numTasks);
    // The same with the host's pool, whose threads call help(); it may refuse.
    void runOnPool(uint32_t numTasks, const std::function<bool(uint32_t)>& requestExec);

    // Takes tasks until none is left.
    void help();

private:
    void publish(uint32_t numTasks);
    void finish();

    Task task_;
    // Which run it is, how many tasks it has, and the next one to take, in one word: a thread that
    // was late can't take a task of the next run by mistake.
    alignas(64) std::atomic<uint64_t> tasks_{0};
    alignas(64) std::atomic<uint32_t> unfinished_{0};
    uint32_t runNumber_ = 0;
    bool isRealTime_ = true;
    std::vector<std::unique_ptr<PersistentThread>> threads_;
};
