// A value that a thread makes, because a slow disk may be behind it.
#pragma once

#include "Platform/LibraryHold.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <future>
#include <optional>
#include <system_error>
#include <thread>

// How long its owner will still wait.
using AM_Patience = std::chrono::steady_clock::duration;

// One thread uses it. The function must own all that it needs: it may outlive the object.
template <typename Value>
class AM_LateValue {
public:
    explicit AM_LateValue(std::function<Value()> make) {
        std::packaged_task<Value()> task(std::move(make));
        coming_ = task.get_future();
        try {
            thread_ = std::thread(std::move(task));
        } catch (const std::system_error&) {
            value_.emplace();
        }
    }
    // A thread that waits for a disk is left behind. The library then stays in memory.
    ~AM_LateValue() {
        constexpr std::chrono::milliseconds lastPatience{40};
        if (!thread_.joinable())
            return;
        if (coming_.wait_for(lastPatience) == std::future_status::ready) {
            thread_.join();
        } else {
            static const LibraryHold* const kept = new LibraryHold;
            static_cast<void>(kept);
            thread_.detach();
        }
    }
    AM_LateValue(const AM_LateValue&) = delete;
    AM_LateValue& operator=(const AM_LateValue&) = delete;

    // Null while it isn't there. Waiting uses up the patience.
    const Value* get(AM_Patience& patience) {
        if (!value_) {
            const auto start = std::chrono::steady_clock::now();
            const bool isReady = coming_.wait_for(patience) == std::future_status::ready;
            patience = std::max(patience - (std::chrono::steady_clock::now() - start),
                                AM_Patience::zero());
            if (!isReady)
                return nullptr;
            value_ = coming_.get();
            thread_.join();
        }
        return &*value_;
    }

private:
    std::future<Value> coming_;
    std::optional<Value> value_;
    std::thread thread_;
};
