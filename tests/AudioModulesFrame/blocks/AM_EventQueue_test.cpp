// Events between two blocks: their order, notes that come twice, and a full queue.
#include "AudioModulesFrame/blocks/AM_EventQueue.h"

#include <gtest/gtest.h>
#include <thread>
#include <vector>

namespace AM_EventQueue_test {

AM_MidiEvent note(float key, float velocity, uint32_t time, int32_t channel = 0) {
    return AM_MidiEvent::make(AMET_Note, channel, key, velocity, time);
}

std::vector<uint32_t> removedTimes(const std::vector<AM_MidiEvent>& events) {
    AM_EventQueue queue;
    for (const AM_MidiEvent& event : events)
        queue.push(event);
    queue.take();
    std::vector<uint32_t> times;
    for (const AM_MidiEvent& event : queue.getTaken()) {
        if (event.type == AMET_Removed)
            times.push_back(event.timestamp);
    }
    return times;
}

TEST(EventQueue, sortsByTimeAndKeepsTheOrderOfEqualTimes) {
    AM_EventQueue queue;
    const std::vector<std::pair<float, uint32_t>> pushed{{1, 30}, {2, 10}, {3, 10}, {4, 0}};
    for (const auto& [key, time] : pushed)
        queue.push(note(key, 100, time));
    queue.take();
    std::vector<float> keys;
    for (const AM_MidiEvent& event : queue.getTaken())
        keys.push_back(event.field1);
    EXPECT_EQ(keys, (std::vector<float>{4, 2, 3, 1}));
    queue.take();
    EXPECT_TRUE(queue.getTaken().empty());
}

TEST(EventQueue, removesOnlyNotesThatWereSentTwice) {
    using Times = std::vector<uint32_t>;
    EXPECT_EQ(removedTimes({note(60, 90, 0), note(60, 90, 20), note(60, 0, 40), note(60, 0, 60)}),
              (Times{20, 40}));
    // On another channel, with one end only, or played again after a while
    EXPECT_EQ(
        removedTimes({note(60, 90, 0), note(60, 90, 20, 1), note(60, 0, 40), note(60, 0, 60)}),
        Times{});
    EXPECT_EQ(removedTimes({note(60, 90, 0), note(60, 90, 20), note(60, 0, 40)}), Times{});
    EXPECT_EQ(removedTimes({note(60, 90, 0), note(60, 0, 40), note(60, 0, 50), note(60, 90, 200)}),
              Times{});
}

TEST(EventQueue, dropsWhatDoesNotFit) {
    AM_EventQueue queue;
    for (size_t i = 0; i < AM_EventQueue::capacity; ++i)
        ASSERT_TRUE(queue.push(note(60, 90, static_cast<uint32_t>(i) * 1000)));
    EXPECT_FALSE(queue.push(note(61, 90, 0)));
    queue.take();
    EXPECT_EQ(queue.getTaken().size(), AM_EventQueue::capacity);
    EXPECT_TRUE(queue.push(note(61, 90, 0)));
}

TEST(EventQueue, losesNothingBetweenThreads) {
    constexpr int numThreads = 3;
    constexpr int numEvents = 1000;  // all of them fit
    AM_EventQueue queue;
    std::vector<std::thread> writers;
    for (int32_t thread = 0; thread < numThreads; ++thread) {
        writers.emplace_back([&queue, thread] {
            for (int i = 0; i < numEvents; ++i)
                queue.push(
                    AM_MidiEvent::make(AMET_Controller, thread, static_cast<float>(i), 0, 0));
        });
    }
    std::vector<int> next(numThreads);
    for (int taken = 0; taken < numThreads * numEvents;) {
        queue.take();
        for (const AM_MidiEvent& event : queue.getTaken()) {
            ASSERT_EQ(event.field1, static_cast<float>(next[static_cast<size_t>(event.id)]++));
            ++taken;
        }
    }
    for (std::thread& writer : writers)
        writer.join();
}

}  // namespace AM_EventQueue_test
