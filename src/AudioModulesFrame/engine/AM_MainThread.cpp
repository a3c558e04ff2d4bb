#include "AudioModulesFrame/engine/AM_MainThread.h"

#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "Platform/AM_EventLoop.h"
#include "Platform/AM_Platform.h"

namespace {

constexpr int longestSleep = 50;  // milliseconds

}  // namespace

AM_MainThread::AM_MainThread(AM_AudioMan& manager)
    : manager_(manager), eventLoop_(std::make_unique<AM_EventLoop>()) {}

AM_MainThread::~AM_MainThread() = default;

void AM_MainThread::startOwnDispatcher() {
    if (dispatcher_.joinable())
        return;
    dispatcherStops_ = false;
    dispatcher_ = std::thread([this] {
        AM_Platform::nameThread("Vantor main");
        while (!dispatcherStops_) {
            if (eventLoop_->wait(longestSleep))
                eventLoop_->dispatch();
        }
    });
}

void AM_MainThread::stopOwnDispatcher() {
    if (!dispatcher_.joinable())
        return;
    dispatcherStops_ = true;
    eventLoop_->post([] {});
    dispatcher_.join();
}

// ---- the lock -----------------------------------------------------------------------------------

AM_AudioMan::MainThreadScope::MainThreadScope(AM_AudioMan& manager)
    : thread_(manager.mainThread()), isHeld_(true) {
    thread_.enter();
}

AM_AudioMan::MainThreadScope::MainThreadScope(AM_AudioMan& manager, std::try_to_lock_t)
    : thread_(manager.mainThread()), isHeld_(thread_.tryToEnter()) {}

AM_AudioMan::MainThreadScope::~MainThreadScope() {
    if (isHeld_)
        thread_.leave();
}

// Only the outermost scope touches the lock: inner ones may lie on an editor's fiber, which
// ThreadSanitizer takes for another thread.
void AM_MainThread::enter() {
    if (!isEntered())
        lock_.lock();
    ++depth_;
    owner_ = std::this_thread::get_id();
}

bool AM_MainThread::tryToEnter() {
    if (!isEntered() && !lock_.try_lock())
        return false;
    ++depth_;
    owner_ = std::this_thread::get_id();
    return true;
}

void AM_MainThread::leave() {
    if (--depth_ > 0)
        return;
    owner_ = std::thread::id();
    const auto notifications = std::exchange(waitingNotifications_, {});
    const HostCallback callback = notifications.empty() ? HostCallback() : hostCallback_;
    lock_.unlock();
    for (const auto& [code, value] : notifications) {
        if (callback)
            callback(code, value);
    }
}

// ---- what the host is told ----------------------------------------------------------------------

void AM_MainThread::setHostCallback(HostCallback callback) {
    const AM_AudioMan::MainThreadScope scope(manager_);
    hostCallback_ = std::move(callback);
}

void AM_MainThread::setTimerCallback(std::function<void()> callback) {
    const AM_AudioMan::MainThreadScope scope(manager_);
    timerCallback_ = std::move(callback);
}

void AM_MainThread::sendHostNotification(AM_HostNotification code, int32_t value) {
    if (!manager_.isEngaged())
        return;
    if (isEntered())
        waitingNotifications_.emplace_back(code, value);
    else if (hostCallback_)
        hostCallback_(code, value);
}
