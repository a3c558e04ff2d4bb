// Hands whole values from one thread to the audio thread without a lock, a wait or an allocation.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>

// One writer at a time and one reader, each with a copy of its own; a third one is on its way. All
// three start alike: prepare() gives them their size before the reader starts.
template <typename Value>
class AM_TripleBuffer {
public:
    // While nobody reads.
    void prepare(const Value& value) { values_.fill(value); }

    // The writer's copy; what it holds after a publish() is old.
    Value& edit() { return values_[writing_]; }
    void publish() { writing_ = handover_.exchange(writing_ | fresh) & index; }

    // True when the reader's copy has changed.
    bool update() {
        if ((handover_.load(std::memory_order_relaxed) & fresh) == 0)
            return false;
        reading_ = handover_.exchange(reading_) & index;
        return true;
    }
    const Value& read() const { return values_[reading_]; }

private:
    static constexpr uint8_t index = 3;
    static constexpr uint8_t fresh = 4;

    std::array<Value, 3> values_{};
    std::atomic<uint8_t> handover_{1};
    uint8_t writing_ = 0;
    uint8_t reading_ = 2;
};
