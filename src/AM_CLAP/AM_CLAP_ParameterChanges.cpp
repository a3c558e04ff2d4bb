#include "AM_CLAP/AM_CLAP_ParameterChanges.h"

#include "AudioModulesFrame/engine/AM_AudioManager.h"

#include <algorithm>
#include <bit>

namespace {

constexpr uint32_t bitsPerWord = 64;

uint64_t bitOf(uint32_t index) {
    return uint64_t{1} << index % bitsPerWord;
}

bool pushValue(const Clap::OutputEvents& events, uint32_t time, uint32_t index, double value,
               uint32_t flags) {
    Clap::ParameterEvent event{};
    event.header = {sizeof event, time, Clap::coreEventSpace, Clap::ParameterValue, flags};
    event.parameterId = index;
    event.noteId = event.port = event.channel = event.key = -1;
    event.value = value;
    return events.tryPush(&events, &event.header);
}

bool pushGesture(const Clap::OutputEvents& events, uint32_t time, uint32_t index,
                 Clap::EventType type) {
    const Clap::GestureEvent event{{sizeof event, time, Clap::coreEventSpace, type, 0}, index};
    return events.tryPush(&events, &event.header);
}

}  // namespace

bool AM_CLAP_ParameterChanges::Word::isWaiting() const {
    constexpr auto relaxed = std::memory_order_relaxed;
    return (byEngine.load(relaxed) | byUser.load(relaxed) | touched.load(relaxed)) != 0 ||
           held.load(relaxed) != told.load(relaxed);
}

bool AM_CLAP_ParameterChanges::isWaiting() const {
    return std::any_of(words_.get(), words_.get() + numWords_,
                       [](const Word& word) { return word.isWaiting(); });
}

void AM_CLAP_ParameterChanges::prepare() {
    const auto count = static_cast<size_t>(engine_.getNumParameters(true));
    numWords_ = (count + bitsPerWord - 1) / bitsPerWord;
    words_ = std::make_unique<Word[]>(numWords_);
}

void AM_CLAP_ParameterChanges::mark(std::atomic<uint64_t> Word::*bits, int32_t index) {
    if (index >= 0 && index < engine_.getNumParameters(true))
        (words_[index / bitsPerWord].*bits).fetch_or(bitOf(index), std::memory_order_release);
}

void AM_CLAP_ParameterChanges::beginGesture(int32_t index) {
    mark(&Word::held, index);
    mark(&Word::touched, index);
}

void AM_CLAP_ParameterChanges::endGesture(int32_t index) {
    if (index >= 0 && index < engine_.getNumParameters(true))
        words_[index / bitsPerWord].held.fetch_and(~bitOf(index), std::memory_order_release);
}

void AM_CLAP_ParameterChanges::endAllGestures() {
    for (size_t i = 0; i < numWords_; ++i)
        words_[i].held.store(0, std::memory_order_release);
}

bool AM_CLAP_ParameterChanges::isHeld(int32_t index) const {
    const Word& word = words_[index / bitsPerWord];
    return ((word.held.load(std::memory_order_relaxed) | word.told) & bitOf(index)) != 0;
}

void AM_CLAP_ParameterChanges::send(const Clap::OutputEvents& events, uint32_t time) {
    for (size_t i = 0; i < numWords_; ++i) {
        Word& word = words_[i];
        if (!word.isWaiting())
            continue;
        const Due due{word.touched.exchange(0, std::memory_order_acquire),
                      word.held.load(std::memory_order_acquire),
                      word.byUser.exchange(0, std::memory_order_acquire),
                      word.byEngine.exchange(0, std::memory_order_acquire)};
        uint64_t left = due.touched | (due.held ^ word.told) | due.byUser | due.byEngine;
        for (; left != 0; left &= left - 1) {
            const uint32_t index = static_cast<uint32_t>(i) * bitsPerWord +
                                   static_cast<uint32_t>(std::countr_zero(left));
            if (sendParameter(events, time, index, word, due))
                continue;
            // The host's list is full: the rest is for the next time.
            word.byEngine.fetch_or(due.byEngine & left, std::memory_order_relaxed);
            word.byUser.fetch_or(due.byUser & left, std::memory_order_relaxed);
            word.touched.fetch_or(due.touched & left, std::memory_order_relaxed);
            return;
        }
    }
}

// A gesture's begin, the value, the gesture's end, as far as they are due.
bool AM_CLAP_ParameterChanges::sendParameter(const Clap::OutputEvents& events, uint32_t time,
                                             uint32_t index, Word& word, const Due& due) const {
    const uint64_t bit = bitOf(index);
    if ((word.told & bit) == 0 && ((due.held | due.touched) & bit) != 0) {
        if (!pushGesture(events, time, index, Clap::GestureBegin))
            return false;
        word.told |= bit;
    }
    if (((due.byUser | due.byEngine) & bit) != 0) {
        const uint32_t flags = (due.byUser & bit) != 0 ? 0 : Clap::eventDontRecord;
        const float value = engine_.getParameterValue(static_cast<int>(index), true);
        if (!pushValue(events, time, index, value, flags))
            return false;
    }
    if ((word.told & bit) != 0 && (due.held & bit) == 0) {
        if (!pushGesture(events, time, index, Clap::GestureEnd))
            return false;
        word.told &= ~bit;
    }
    return true;
}
