// Waits for what another thread or another program does, however loaded the machine is.
#pragma once

#include <chrono>
#include <thread>

// False when the condition still doesn't hold after 30 seconds.
template <class Condition>
bool waitFor(Condition condition) {
    using namespace std::chrono_literals;
    const auto end = std::chrono::steady_clock::now() + 30s;
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(1ms);
    }
    return true;
}
