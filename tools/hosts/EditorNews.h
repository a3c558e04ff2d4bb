// What a small host hears from a plug-in's editor.
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

struct WindowSize {
    int width = 0;
    int height = 0;

    bool operator==(const WindowSize&) const = default;
};

struct HeardEdit {
    enum Kind { begin, value, end };

    Kind kind;
    uint32_t parameter;
    double number = 0.0;  // as the format counts it
};

// Any thread.
class EditorNews {
public:
    void hearEdit(HeardEdit edit) {
        const std::lock_guard guard(lock_);
        edits_.push_back(edit);
    }
    void hearSize(WindowSize size) {
        const std::lock_guard guard(lock_);
        size_ = size;
        ++numSizes_;
    }
    // There is something to save.
    void hearStateChange() { stateChanged_ = true; }

    // Each gives what has come since its last call.
    std::vector<HeardEdit> takeEdits() {
        const std::lock_guard guard(lock_);
        return std::exchange(edits_, {});
    }
    std::optional<WindowSize> takeSize() {
        const std::lock_guard guard(lock_);
        return std::exchange(size_, {});
    }
    bool takeStateChange() { return stateChanged_.exchange(false); }

    // All that have come so far, taken or not.
    int countSizes() const { return numSizes_; }

private:
    std::mutex lock_;
    std::vector<HeardEdit> edits_;
    std::optional<WindowSize> size_;
    std::atomic<int> numSizes_{0};
    std::atomic<bool> stateChanged_{false};
};
