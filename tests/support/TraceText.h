// What the trace says while a test runs.
#pragma once

#include "AM_STD/AM_Trace.h"

#include <mutex>
#include <string>
#include <utility>

// Collects every trace line from its construction to its end. One at a time.
class TraceText {
public:
    TraceText() {
        take();
        AM_STD::setTraceReader([](std::string_view piece) {
            std::lock_guard lock(mutex_);
            text_ += piece;
        });
    }
    ~TraceText() { AM_STD::setTraceReader(nullptr); }
    TraceText(const TraceText&) = delete;
    TraceText& operator=(const TraceText&) = delete;

    // What was said since the last call.
    std::string take() {
        std::lock_guard lock(mutex_);
        return std::exchange(text_, {});
    }

private:
    static inline std::mutex mutex_;
    static inline std::string text_;
};
