#include "AM_CLAP/AM_CLAP_Dispatcher.h"

#include "AM_CLAP/AM_CLAP_Host.h"
#include "Platform/AM_EventLoop.h"
#include "Platform/AM_Platform.h"

#include <chrono>
#include <utility>

namespace {

constexpr uint32_t timerMilliseconds = 33;
constexpr int longestSleep = 500;  // milliseconds
constexpr std::chrono::milliseconds longestAnswer{500};

}  // namespace

void AM_CLAP_Dispatcher::start() {
    if (!startByDescriptor() && !startByTimer())
        watchClosely();
}

void AM_CLAP_Dispatcher::watchClosely() {
    if (hasDescriptor_ || watcher_.joinable())
        return;
    stops_ = false;
    watcher_ = std::thread([this] { watch(); });
}

bool AM_CLAP_Dispatcher::startByDescriptor() {
    const Clap::HostDescriptors* const descriptors = host_.descriptors();
    hasDescriptor_ =
        descriptors && descriptors->registerDescriptor(&host_.record(), loop_.descriptor(),
                                                       Clap::descriptorReadable);
    return hasDescriptor_;
}

bool AM_CLAP_Dispatcher::startByTimer() {
    const Clap::HostTimer* const timer = host_.timer();
    hasTimer_ = timer && timer->registerTimer(&host_.record(), timerMilliseconds, &timer_);
    return hasTimer_;
}

void AM_CLAP_Dispatcher::stop() {
    if (std::exchange(hasDescriptor_, false))
        host_.descriptors()->unregisterDescriptor(&host_.record(), loop_.descriptor());
    if (std::exchange(hasTimer_, false))
        host_.timer()->unregisterTimer(&host_.record(), timer_);
    if (!watcher_.joinable())
        return;
    {
        const std::lock_guard guard(lock_);
        stops_ = true;
    }
    dispatched_.notify_one();
    loop_.post([] {});  // wakes the thread
    watcher_.join();
}

void AM_CLAP_Dispatcher::dispatch() {
    loop_.dispatch();
    {
        const std::lock_guard guard(lock_);
        ++numDispatches_;
    }
    dispatched_.notify_one();
}

// Asks once for everything that is due, and again when the host seems to have forgotten it.
void AM_CLAP_Dispatcher::watch() {
    AM_Platform::nameThread("Vantor timer");
    while (!stops_) {
        if (!loop_.wait(longestSleep) || stops_)
            continue;
        std::unique_lock guard(lock_);
        const uint32_t before = numDispatches_;
        guard.unlock();
        host_.requestCallback();
        guard.lock();
        dispatched_.wait_for(guard, longestAnswer,
                             [&] { return stops_ || numDispatches_ != before; });
    }
}
