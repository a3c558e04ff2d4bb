// A thread for what no tick may wait for.
#pragma once

#include "Platform/AM_Platform.h"
#include "presets/database/Attempt.h"

#include <thread>
#include <utility>

// GUI thread. The jobs run one after the other, and one that has a successor before it begins is
// left out. What a job holds is freed on the thread.
class BackgroundJobs {
public:
    // False when the system has no thread for it; the job is then lost.
    template <typename Job>
    bool run(const char* threadName, Job job) {
        if (thread_.joinable())
            thread_.request_stop();
        AM_Presets::attempt([&] {
            thread_ = std::jthread([threadName, before = std::move(thread_),
                                    job = std::move(job)](const std::stop_token& stop) mutable {
                AM_Platform::nameThread(threadName);
                before = {};
                if (!stop.stop_requested())
                    job();
            });
        });
        return thread_.joinable();
    }
    // Returns when no job runs any more.
    void stop() { thread_ = {}; }

private:
    std::jthread thread_;  // the last job's, which owns that of the job before
};
