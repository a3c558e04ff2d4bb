// Timers, watched descriptors and posted functions behind one descriptor that a host can watch.
#pragma once

#include <functional>
#include <memory>

// One per plug-in instance. The plug-in format hands descriptor() to the host's own loop and calls
// dispatch() whenever it is readable; where no host watches, a thread of the library alternates
// wait() and dispatch().
//
// All operations may be called from any thread but the audio thread, which may only ring(), also
// from inside a callback. Callbacks run on the thread that calls dispatch(), one at a time, with
// nothing locked. A callback that was removed starts no more; when another thread is inside it at
// that moment, it still ends, so its owner guards what it touches as it does for any other call.
// Callbacks don't throw.
class AM_EventLoop {
public:
    AM_EventLoop();
    ~AM_EventLoop();
    AM_EventLoop(const AM_EventLoop&) = delete;
    AM_EventLoop& operator=(const AM_EventLoop&) = delete;

    // Each returns a token for remove(), never 0, or throws std::system_error when the system can't
    // watch the descriptor. A timer that is late runs once, not once for every period it missed. A
    // descriptor's callback runs while the descriptor has data, hung up or failed; it has to read
    // what is there.
    int addTimer(int milliseconds, std::function<void()> callback);
    int addDescriptor(int descriptor, std::function<void()> callback);
    void remove(int token);

    // Runs the function once at the next dispatch().
    void post(std::function<void()> function);

    // What ring() has the next dispatch() run, once however often it was called. Ringing neither
    // waits nor allocates. Returns a token as above; there is one bell.
    int setBell(std::function<void()> callback);
    void ring() const;

    // Readable while something is due. Owned by the loop: watch it, don't read or close it.
    int descriptor() const;

    // Runs everything that is due and returns at once. Does nothing while another thread
    // dispatches. May be called from inside a callback (a modal dialog does): the callback in
    // progress doesn't start a second time.
    void dispatch();

    // Sleeps until something is due, at most the given time; true when something is.
    bool wait(int milliseconds) const;

private:
    struct State;
    std::unique_ptr<State> state_;
};
