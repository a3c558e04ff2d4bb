// Events on their way from any thread into the block that the audio thread renders next.
#pragma once

#include "AM_STD/AM_SharedRing.h"
#include "AudioModulesFrame/basics/AM_MidiEvent.h"

#include <array>
#include <span>

class AM_EventQueue {
public:
    static constexpr size_t capacity = 3072;  // events between two blocks

    // Any thread, the audio thread included. False when the queue is full; the event is dropped.
    bool push(const AM_MidiEvent& event);

    // Audio thread, once per block: takes out what was pushed since the last call, sorted by time,
    // and turns notes that a host has sent twice into events of type AMET_Removed.
    void take();

    // While no block renders: drops what waits.
    void clear() { waiting_.clear(); }

    // What the last take() has brought.
    std::span<const AM_MidiEvent> getTaken() const { return {events_.data(), count_}; }

private:
    void sortByTime();
    void removeDuplicateNotes();
    void removeDuplicatesOf(size_t first);

    AM_SharedRing<AM_MidiEvent, capacity> waiting_;
    std::array<AM_MidiEvent, capacity> events_;
    std::array<AM_MidiEvent, capacity> unsorted_;
    size_t count_ = 0;
};
