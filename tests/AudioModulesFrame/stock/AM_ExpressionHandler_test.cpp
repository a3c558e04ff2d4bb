// Which of the stored expressions a voice hears.
#include "AudioModulesFrame/stock/AM_ExpressionHandler.h"

#include <gtest/gtest.h>

namespace AM_ExpressionHandler_test {

// Stores expression values for keys, channels or single notes and checks which one a voice gets
// back. In setExpression, -1 leaves the key, channel or note open; the newest entry that fits
// wins, and without one the default counts. Time is a number the tests pass in, so they can age
// entries without waiting. Starting a note and releasing its key decide which note a value belongs
// to. This voice is one for which no note was started.
constexpr uint32_t aVoice = 3;

TEST(ExpressionHandler, TheNewestValueThatAppliesCounts) {
    ExpressionHandler handler;
    handler.setDefaultValue(0.5);
    EXPECT_EQ(handler.getExpression(60, 1, -1, 0, aVoice), 0.5);

    handler.setExpression(-1, 2, -1, 0.1, 0);  // a channel
    handler.setExpression(60, 2, -1, 0.2, 0);  // a key
    handler.setExpression(61, 2, 7, 0.3, 0);   // one note
    // With a note id, the id alone decides: 0.3 was stored for key 61 on channel 2, yet key 60 on
    // channel 3 hears it as note 7. Note 8 falls back to the channel's 0.1.
    constexpr struct {
        int32_t key, channel, noteId;
        double value;
    } voices[] = {{60, 2, -1, 0.2}, {61, 2, -1, 0.1}, {61, 2, 7, 0.3},
                  {60, 3, 7, 0.3},  {60, 3, -1, 0.5}, {64, 2, 8, 0.1}};
    for (const auto& [key, channel, noteId, value] : voices)
        EXPECT_EQ(handler.getExpression(key, channel, noteId, 0, aVoice), value)
            << key << ' ' << channel;

    handler.setExpression(-1, -1, -1, 0.9, 0);  // everything
    EXPECT_EQ(handler.getExpression(60, 2, -1, 0, aVoice), 0.9);
    // The stored values go, but the default of 0.5 stays.
    handler.reset();
    EXPECT_EQ(handler.getExpression(60, 2, -1, 0, aVoice), 0.5);
}

TEST(ExpressionHandler, ForgetsSingleNotesThatNobodyReads) {
    ExpressionHandler handler;
    handler.setExpression(60, 1, -1, 0.1, 0);
    handler.setExpression(61, 1, -1, 0.2, 0);
    // This reading at 10 keeps key 61 alive until 20. Key 60, unread since 0, is gone by then and
    // gives the default, 0.0.
    EXPECT_EQ(handler.getExpression(61, 1, -1, 10, aVoice), 0.2);
    EXPECT_EQ(handler.getExpression(60, 1, -1, 20, aVoice), 0.0);
    EXPECT_EQ(handler.getExpression(61, 1, -1, 20, aVoice), 0.2);
}

TEST(ExpressionHandler, TheOldestGivesWayWhenItIsFull) {
    ExpressionHandler handler;
    // Stores one more than fits, each key with key + 1 as its value, so key 0 has to go. The 65
    // for the last key fixes the capacity at 64.
    for (int32_t key = 0; key <= ExpressionHandler::capacity; ++key)
        handler.setExpression(key, 1, -1, key + 1.0, 0);
    EXPECT_EQ(handler.getExpression(0, 1, -1, 0, aVoice), 0.0);
    EXPECT_EQ(handler.getExpression(1, 1, -1, 0, aVoice), 2.0);
    EXPECT_EQ(handler.getExpression(ExpressionHandler::capacity, 1, -1, 0, aVoice), 65.0);
}

// All on one key, as hosts repeat a note.
TEST(ExpressionHandler, WhatIsSaidOfANoteIsNotForTheNext) {
    ExpressionHandler handler;
    int64_t now = 0;
    const auto say = [&](double value) { handler.setExpression(60, 1, -1, value, now); };
    const auto hear = [&](uint32_t voice) { return handler.getExpression(60, 1, -1, now, voice); };
    handler.startNote(0, 60, 1, now);
    say(0.1);
    handler.releaseKey(60, 1, now);
    EXPECT_EQ(hear(0), 0.1);
    handler.startNote(1, 60, 1, now);
    EXPECT_EQ(hear(1), 0.0);
    EXPECT_EQ(hear(0), 0.1) << "it rings out as it was";

    say(0.2);
    // Steady reading keeps the 0.2 from being forgotten, so the 0.0 below can only come from the
    // new note.
    for (; now < 100; ++now)
        hear(1);
    handler.startNote(2, 60, 1, now);  // though the key is down
    EXPECT_EQ(hear(2), 0.0);

    handler.releaseKey(60, 1, now);
    say(0.3);  // some hosts speak first
    // The 0.3 came after the release and before this start, so it belongs to the new note.
    handler.startNote(0, 60, 1, now + 1);
    EXPECT_EQ(hear(0), 0.3);
}

}  // namespace AM_ExpressionHandler_test
