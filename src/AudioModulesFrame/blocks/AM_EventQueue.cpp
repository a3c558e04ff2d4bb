// Taking, sorting and tidying the events of a block.
#include "AudioModulesFrame/blocks/AM_EventQueue.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>

namespace {

constexpr uint32_t duplicateWindow = 128;  // samples between two notes that may be one
constexpr int suspiciousNoteCount = 16;    // note-ons of one block

bool isNoteOn(const AM_MidiEvent& event) {
    return event.type == AMET_Note && event.field2 > 0.0f;
}

bool isSameNote(const AM_MidiEvent& a, const AM_MidiEvent& b) {
    return b.type == AMET_Note && a.id == b.id && a.field1 == b.field1;
}

}  // namespace

bool AM_EventQueue::push(const AM_MidiEvent& event) {
    if (waiting_.push(event))
        return true;
    AM_STD::trace("BAD! difference between write and after-write pointer %d", 0);
    AM_STD::trace("AM_MidiEvent( type %d, id %d, field1 %f, field2 %f, timestamp %d ) ", event.type,
                  event.id, event.field1, event.field2, event.timestamp);
    return false;
}

void AM_EventQueue::take() {
    count_ = 0;
    while (count_ < capacity && waiting_.pop(events_[count_]))
        ++count_;
    sortByTime();
    removeDuplicateNotes();
}

// Events with equal times keep their order. No library sort that is stable does without memory.
void AM_EventQueue::sortByTime() {
    const auto isEarlier = [](const AM_MidiEvent& a, const AM_MidiEvent& b) {
        return a.timestamp < b.timestamp;
    };
    const auto end = events_.begin() + count_;
    if (std::is_sorted(events_.begin(), end, isEarlier))
        return;
    std::array<uint64_t, capacity> order;
    for (size_t i = 0; i < count_; ++i)
        order[i] = uint64_t{events_[i].timestamp} << 32 | i;
    std::sort(order.begin(), order.begin() + count_);
    std::copy(events_.begin(), end, unsorted_.begin());
    for (size_t i = 0; i < count_; ++i)
        events_[i] = unsorted_[order[i] & 0xFFFFFFFF];
}

// Some hosts send a note twice, and its end twice: the second pair would steal a voice.
void AM_EventQueue::removeDuplicateNotes() {
    int numNoteOns = 0;
    int numNoteOffs = 0;
    for (size_t i = 0; i < count_; ++i) {
        if (isNoteOn(events_[i])) {
            removeDuplicatesOf(i);
            ++numNoteOns;
        } else if (events_[i].isNoteOff()) {
            ++numNoteOffs;
        }
    }
    if (numNoteOns > suspiciousNoteCount)
        AM_STD::trace("totalNoteOns %d - totalNoteOffs %d", numNoteOns, numNoteOffs);
}

void AM_EventQueue::removeDuplicatesOf(size_t first) {
    const AM_MidiEvent note = events_[first];
    int numFurtherOns = 0;
    int numOffs = 0;
    for (size_t i = first + 1; i < count_; ++i) {
        const bool isLate = events_[i].timestamp > note.timestamp + duplicateWindow;
        if (isLate && numFurtherOns == 0)
            return;  // what begins later is a note of its own
        if (!isSameNote(note, events_[i]))
            continue;
        if (isLate && isNoteOn(events_[i]))
            break;
        ++(isNoteOn(events_[i]) ? numFurtherOns : numOffs);
        if (isLate)
            break;
    }
    if (numFurtherOns < 1 || numOffs < 2)
        return;

    const int numPairs = std::min(numFurtherOns, numOffs);
    AM_STD::trace("Removing %d duplicate NoteOn/Offs", numPairs);
    int onsToRemove = numPairs;
    int offsToRemove = numPairs;
    for (size_t i = first + 1; i < count_; ++i) {
        if (!isSameNote(note, events_[i]))
            continue;
        int& toRemove = isNoteOn(events_[i]) ? onsToRemove : offsToRemove;
        if (toRemove > 0) {
            --toRemove;
            events_[i].type = AMET_Removed;
        }
    }
}
