// A function on a stack of its own, which can stop halfway and be carried on later.
#pragma once

#include <functional>
#include <memory>

// Used by one thread at a time, which need not always be the same. One fiber runs many functions,
// one after the other.
class AM_Fiber {
public:
    AM_Fiber();   // throws std::bad_alloc
    ~AM_Fiber();  // only while idle: nothing on its stack is destroyed
    AM_Fiber(const AM_Fiber&) = delete;
    AM_Fiber& operator=(const AM_Fiber&) = delete;

    // Gives an idle fiber its next function, which must not throw.
    void assign(std::function<void()> function);
    // Runs until the function ends or suspends.
    void resume();
    // From inside the function: returns from resume().
    void suspend();
    bool isIdle() const;

private:
    struct State;
    std::unique_ptr<State> state_;
};
