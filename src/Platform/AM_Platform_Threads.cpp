// Thread names and priority, the clock and the debugger.
#include "Platform/AM_Platform.h"
#include "Platform/WriteAll.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>
#include <time.h>
#include <unistd.h>

namespace AM_Platform {

void nameThread(std::string_view name) {
    constexpr std::size_t visible = 15;
    // Of "com.Tolvane.Vantor1.image-loader", the last part tells the threads apart.
    if (name.size() > visible && name.rfind('.') != name.npos)
        name.remove_prefix(name.rfind('.') + 1);
    ::pthread_setname_np(::pthread_self(), std::string(name.substr(0, visible)).c_str());
}

bool raisePriority() {
    // Above ordinary real-time programs, below the system's own threads and the sound server.
    constexpr int wanted = 50;
    rlimit limit{};
    ::getrlimit(RLIMIT_RTPRIO, &limit);
    sched_param parameters{};
    parameters.sched_priority =
        limit.rlim_cur == 0 ? wanted : static_cast<int>(std::min<rlim_t>(limit.rlim_cur, wanted));
    return ::pthread_setschedparam(::pthread_self(), SCHED_FIFO | SCHED_RESET_ON_FORK,
                                   &parameters) == 0;
}

void lowerPriority() {
    // The kernel refuses ordinary users a call without the flag that raisePriority has set.
    const sched_param parameters{};
    ::pthread_setschedparam(::pthread_self(), SCHED_OTHER | SCHED_RESET_ON_FORK, &parameters);
}

void sleepBriefly() {
    constexpr timespec time{.tv_sec = 0, .tv_nsec = 50'000};
    ::clock_nanosleep(CLOCK_MONOTONIC, 0, &time, nullptr);
}

std::int64_t processId() {
    return ::getpid();
}

int64_t nowNanoseconds() {
    timespec time{};
    ::clock_gettime(CLOCK_MONOTONIC, &time);
    return time.tv_sec * std::int64_t(1'000'000'000) + time.tv_nsec;
}

bool isDebuggerAttached() {
    static const bool isAttached = [] {
        constexpr std::string_view tracer = "TracerPid:";
        std::ifstream status("/proc/self/status");
        for (std::string line; std::getline(status, line);)
            if (line.starts_with(tracer))
                return std::atoi(line.c_str() + tracer.size()) != 0;
        return false;
    }();
    return isAttached;
}

void writeDebugOutput(std::string_view text) {
    writeAll(STDERR_FILENO, text);
}

}  // namespace AM_Platform
