// An instance's main thread: its event loop, its lock, and what the host is told from it.
#pragma once

#include "AudioModulesFrame/basics/AM_EngineInterfaces.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

class AM_AudioMan;
class AM_EventLoop;

// One for each instance. "Main" is the thread that holds an `AM_AudioMan::MainThreadScope`.
class AM_MainThread {
public:
    explicit AM_MainThread(AM_AudioMan& manager);
    ~AM_MainThread();

    // Serves the 50 ms tick, and whoever else needs the main thread. The format has its host watch
    // `descriptor()`; where the host can't, a thread of the library dispatches.
    AM_EventLoop& getEventLoop() const { return *eventLoop_; }
    void startOwnDispatcher();
    void stopOwnDispatcher();

    // The callback runs on the audio thread for what the engine finds there (codes 1, 2, 9, 10, and
    // 3 in an offline first block), else on the main thread; the format hands on what its host
    // wants elsewhere. An empty function ends notifications; not while a block renders.
    using HostCallback = std::function<void(AM_HostNotification code, int32_t value)>;
    void setHostCallback(HostCallback callback);
    // Any thread. What arises on the main thread is delivered when its outermost scope has let go.
    void sendHostNotification(AM_HostNotification code, int32_t value);
    // Called at the end of every tick.
    void setTimerCallback(std::function<void()> callback);
    const std::function<void()>& getTimerCallback() const { return timerCallback_; }

    // What a `MainThreadScope` does.
    void enter();
    bool tryToEnter();  // false while another thread is inside
    void leave();
    bool isEntered() const { return owner_ == std::this_thread::get_id(); }  // by the caller

private:
    AM_AudioMan& manager_;
    std::unique_ptr<AM_EventLoop> eventLoop_;
    std::thread dispatcher_;
    std::atomic<bool> dispatcherStops_{false};
    std::mutex lock_;  // taken by the outermost scope
    std::atomic<std::thread::id> owner_{};
    int depth_ = 0;
    std::vector<std::pair<AM_HostNotification, int32_t>> waitingNotifications_;
    HostCallback hostCallback_;
    std::function<void()> timerCallback_;
};
