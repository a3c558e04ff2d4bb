// Small maps of texts, written and read.
#include "AM_View/transfer/AM_BoundedStringMap.h"

#include "support/TraceText.h"

#include <gmock/gmock.h>

namespace AM_BoundedStringMap_test {

// Fills maps limited to two entries and checks their text form, in which keys are sorted and
// separators inside a text are escaped; a full map refuses new keys but still replaces known ones.
TEST(BoundedStringMap, WritesAndReadsSeparatorsInsideItsTexts) {
    AM_BoundedStringMap map(2), copy(2);
    map.set("b:>", "x\\y");
    map.set("a", "old");
    map.set("c", "one too many");
    map.set("a", ":1>2");
    EXPECT_EQ(map.toString(), R"(a>\:1\>2:b\:\>>x\y)");

    copy.fromString(map.toString());
    EXPECT_THAT(copy.keys(), testing::ElementsAre("a", "b:>"));
    EXPECT_EQ(*copy.find("a"), ":1>2");
    EXPECT_TRUE(copy.containsValue("x\\y"));
}

TEST(BoundedStringMap, SkipsDamagedEntriesAndKeepsTheOthers) {
    TraceText trace;
    AM_BoundedStringMap map(2);
    // Four entries are dropped with one trace line each: an empty key, an empty value, one without
    // '>' and x, for which z and y leave no room.
    map.fromString("z>1:>nokey:novalue>:plain:y>2:x>3:");
    EXPECT_EQ(map.toString(), "y>2:z>1");
    EXPECT_EQ(std::ranges::count(trace.take(), '\n'), 4);
}

}  // namespace AM_BoundedStringMap_test
