// Has the host's main thread run an instance's event loop.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <thread>

class AM_CLAP_Host;
class AM_EventLoop;

// The host watches the loop's descriptor. One that can't calls back every 33 ms, and where a host
// has neither, a thread of our own watches and asks for the main thread. Everything but that thread
// runs on the main thread.
class AM_CLAP_Dispatcher {
public:
    AM_CLAP_Dispatcher(AM_EventLoop& loop, AM_CLAP_Host& host) : loop_(loop), host_(host) {}
    ~AM_CLAP_Dispatcher() { stop(); }
    AM_CLAP_Dispatcher(const AM_CLAP_Dispatcher&) = delete;
    AM_CLAP_Dispatcher& operator=(const AM_CLAP_Dispatcher&) = delete;

    void start();
    // For an editor: hosts slow their timers down, so our thread watches beside one from now on.
    void watchClosely();
    void stop();

    // The host's calls, whichever of them it makes.
    void onDescriptor(int, uint32_t) { dispatch(); }
    void onTimer(uint32_t) { dispatch(); }
    void dispatch();

private:
    bool startByDescriptor();
    bool startByTimer();
    void watch();  // the thread of our own

    AM_EventLoop& loop_;
    AM_CLAP_Host& host_;
    bool hasDescriptor_ = false;
    bool hasTimer_ = false;
    uint32_t timer_ = 0;

    std::thread watcher_;
    std::atomic<bool> stops_{false};
    std::mutex lock_;
    std::condition_variable dispatched_;
    uint32_t numDispatches_ = 0;
};
