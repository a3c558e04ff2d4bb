// Keeps signals from interrupting the calling thread's work on files.
#pragma once

#include <csignal>

// Hosts and profilers send them all the time, and a copy that is interrupted fails. They wait, or
// go to other threads. Those that tell of a fault of the thread itself come at once.
class HeldSignals {
public:
    HeldSignals() {
        ::sigset_t held;
        ::sigfillset(&held);
        for (const int fault : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGTRAP, SIGABRT})
            ::sigdelset(&held, fault);
        ::pthread_sigmask(SIG_BLOCK, &held, &before_);
    }
    ~HeldSignals() { ::pthread_sigmask(SIG_SETMASK, &before_, nullptr); }
    HeldSignals(const HeldSignals&) = delete;
    HeldSignals& operator=(const HeldSignals&) = delete;

private:
    ::sigset_t before_;
};
