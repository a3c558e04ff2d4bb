// A thread for what no tick may wait for.
#pragma once

#include "Platform/AM_Platform.h"
#include "Platform/LibraryHold.h"
#include "presets/database/Attempt.h"

#include <chrono>
#include <future>
#include <thread>
#include <utility>

// GUI thread. The jobs run one after the other, and one that has a successor before it begins is
// left out. What a job holds is freed on the thread. One that takes a std::stop_token is told when
// nobody wants its results any more.
class BackgroundJobs {
public:
    // False when the system has no thread for it; the job is then lost.
    template <typename Job>
    bool run(const char* threadName, Job job) {
        if (thread_.joinable())
            thread_.request_stop();
        AM_Presets::attempt([&] {
            std::promise<void> end;
            std::future<void> ended = end.get_future();
            thread_ = std::jthread([threadName, before = std::move(thread_), job = std::move(job),
                                    end = std::move(end)](const std::stop_token& stop) mutable {
                AM_Platform::nameThread(threadName);
                before = {};
                if (!stop.stop_requested()) {
                    if constexpr (std::is_invocable_v<Job, std::stop_token>)
                        job(stop);
                    else
                        job();
                }
                end.set_value();
            });
            ended_ = std::move(ended);
        });
        return thread_.joinable();
    }
    // Returns when no job runs any more.
    void stop() { thread_ = {}; }
    // The same for jobs that take a token and own what they use, but one that waits for a disk is
    // left behind. The library then stays in memory.
    void leave() {
        constexpr std::chrono::milliseconds patience{40};
        if (thread_.joinable()) {
            thread_.request_stop();
            if (ended_.wait_for(patience) == std::future_status::timeout) {
                static const LibraryHold* const kept = new LibraryHold;
                static_cast<void>(kept);
                thread_.detach();
            }
        }
        stop();
    }

private:
    std::jthread thread_;  // the last job's, which owns that of the job before
    std::future<void> ended_;
};
