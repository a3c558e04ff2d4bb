// One bit for each of many things, set by any thread and collected by one, none of them waiting.
#pragma once

#include <atomic>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <vector>

// What a thread wrote before it marked a thing is seen by the thread that takes the mark.
class AM_ChangeMap {
public:
    static constexpr size_t bitsPerWord = 64;
    static uint64_t bitOf(size_t index) { return uint64_t{1} << index % bitsPerWord; }
    // The thing that the lowest bit of a word's `bits` stands for.
    static size_t firstOf(size_t word, uint64_t bits) {
        return word * bitsPerWord + static_cast<size_t>(std::countr_zero(bits));
    }

    explicit AM_ChangeMap(size_t count = 0) : words_((count + bitsPerWord - 1) / bitsPerWord) {}

    void mark(size_t index) { putBack(index / bitsPerWord, bitOf(index)); }
    // True when it was marked.
    bool unmark(size_t index) {
        return (words_[index / bitsPerWord].fetch_and(~bitOf(index)) & bitOf(index)) != 0;
    }
    bool isMarked(size_t index) const { return (peek(index / bitsPerWord) & bitOf(index)) != 0; }

    // Clears the marks and calls the function with the index of each, in rising order.
    template <typename Function>
    void takeEach(Function function) {
        for (size_t word = 0; word < words_.size(); ++word) {
            for (uint64_t left = take(word); left != 0; left &= left - 1)
                function(firstOf(word, left));
        }
    }

    // By words, for those who read several maps side by side.
    size_t getNumWords() const { return words_.size(); }
    uint64_t peek(size_t word) const { return words_[word].load(std::memory_order_acquire); }
    uint64_t take(size_t word) { return peek(word) == 0 ? 0 : words_[word].exchange(0); }
    void putBack(size_t word, uint64_t bits) { words_[word].fetch_or(bits); }

private:
    std::vector<std::atomic<uint64_t>> words_;
};
