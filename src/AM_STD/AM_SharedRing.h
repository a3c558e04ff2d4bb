// A bounded queue that many threads fill and one thread empties, none of them ever waiting.
#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <type_traits>

// Messages leave in the order in which their writers began to write. A writer that is interrupted
// holds back what comes behind it until it goes on, but nobody waits for it.
template <class Message, size_t capacity>
class AM_SharedRing {
    static_assert(std::is_trivially_copyable_v<Message>);

public:
    // Any thread. False when the ring is full.
    bool push(const Message& message) {
        size_t position = written_.load(std::memory_order_relaxed);
        for (;;) {
            Slot& slot = slots_[position % capacity];
            const size_t turn = slot.turn.load(std::memory_order_acquire);
            if (turn == freeTurn(position)) {
                if (written_.compare_exchange_weak(position, position + 1,
                                                   std::memory_order_relaxed)) {
                    slot.message = message;
                    slot.turn.store(turn + 1, std::memory_order_release);
                    return true;
                }
            } else if (turn < freeTurn(position)) {
                return false;
            } else {
                position = written_.load(std::memory_order_relaxed);
            }
        }
    }

    // One thread at a time. False when nothing waits.
    bool pop(Message& message) {
        const size_t position = read_.load(std::memory_order_relaxed);
        Slot& slot = slots_[position % capacity];
        if (slot.turn.load(std::memory_order_acquire) != freeTurn(position) + 1)
            return false;
        message = slot.message;
        slot.turn.store(freeTurn(position + capacity), std::memory_order_release);
        read_.store(position + 1, std::memory_order_relaxed);
        return true;
    }

    // Drops what waits; in place of pop.
    void clear() {
        for (Message dropped; pop(dropped);) {
        }
    }

    bool isEmpty() const {
        return written_.load(std::memory_order_acquire) == read_.load(std::memory_order_acquire);
    }

private:
    // A slot's turn counts up from 0: even while it is free, odd while it holds a message.
    struct Slot {
        std::atomic<size_t> turn{0};
        Message message{};
    };
    static size_t freeTurn(size_t position) { return position / capacity * 2; }

    std::array<Slot, capacity> slots_;
    alignas(64) std::atomic<size_t> written_{0};
    alignas(64) std::atomic<size_t> read_{0};
};
