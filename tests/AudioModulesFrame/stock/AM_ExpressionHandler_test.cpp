// Which of the stored expressions a voice hears.
#include "AudioModulesFrame/stock/AM_ExpressionHandler.h"

#include <gtest/gtest.h>

namespace AM_ExpressionHandler_test {

TEST(ExpressionHandler, TheNewestValueThatAppliesCounts) {
    ExpressionHandler handler;
    handler.setDefaultValue(0.5);
    EXPECT_EQ(handler.getExpression(60, 1, -1, 0), 0.5);

    handler.setExpression(-1, 2, -1, 0.1, 0);  // a channel
    handler.setExpression(60, 2, -1, 0.2, 0);  // a key
    handler.setExpression(61, 2, 7, 0.3, 0);   // one note
    constexpr struct {
        int32_t key, channel, noteId;
        double value;
    } voices[] = {{60, 2, -1, 0.2}, {61, 2, -1, 0.1}, {61, 2, 7, 0.3},
                  {60, 3, 7, 0.3},  {60, 3, -1, 0.5}, {64, 2, 8, 0.1}};
    for (const auto& [key, channel, noteId, value] : voices)
        EXPECT_EQ(handler.getExpression(key, channel, noteId, 0), value) << key << ' ' << channel;

    handler.setExpression(-1, -1, -1, 0.9, 0);  // everything
    EXPECT_EQ(handler.getExpression(60, 2, -1, 0), 0.9);
    handler.reset();
    EXPECT_EQ(handler.getExpression(60, 2, -1, 0), 0.5);
}

TEST(ExpressionHandler, ForgetsSingleNotesThatNobodyReads) {
    ExpressionHandler handler;
    handler.setExpression(60, 1, -1, 0.1, 0);
    handler.setExpression(61, 1, -1, 0.2, 0);
    EXPECT_EQ(handler.getExpression(61, 1, -1, 10), 0.2);
    EXPECT_EQ(handler.getExpression(60, 1, -1, 20), 0.0);
    EXPECT_EQ(handler.getExpression(61, 1, -1, 20), 0.2);
}

TEST(ExpressionHandler, TheOldestGivesWayWhenItIsFull) {
    ExpressionHandler handler;
    for (int32_t key = 0; key <= ExpressionHandler::capacity; ++key)
        handler.setExpression(key, 1, -1, key + 1.0, 0);
    EXPECT_EQ(handler.getExpression(0, 1, -1, 0), 0.0);
    EXPECT_EQ(handler.getExpression(1, 1, -1, 0), 2.0);
    EXPECT_EQ(handler.getExpression(ExpressionHandler::capacity, 1, -1, 0), 65.0);
}

}  // namespace AM_ExpressionHandler_test
