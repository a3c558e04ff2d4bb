// Text messages between engine and editor.
#include "AudioModulesFrame/engine/AM_InterCom.h"

#include "support/TestInstance.h"

#include <gtest/gtest.h>

namespace AM_InterCom_test {

TEST(InterCom, textsAreTakenApartWithinTheirLimits) {
    const auto message =
        AM_InterComMessage::parse(R"(\@AudioMan,VCF\@Preferences\#SET\#GET\+a\b,c\@X\#Y)");
    EXPECT_EQ(message.addressees, (std::vector<std::string>{"AudioMan", "VCF", "Preferences"}));
    EXPECT_EQ(message.command, "GET");
    EXPECT_EQ(message.value, R"(a\b,c\@X\#Y)");

    const std::string longName(100, 'x');
    const auto cut = AM_InterComMessage::parse(
        AM_InterComMessage::format("1,2,3,4,5,6,7,8,9,10", longName, longName));
    EXPECT_EQ(cut.addressees.size(), 8u);
    EXPECT_EQ(cut.command.size(), 31u);
    EXPECT_EQ(cut.value, longName);
}

TEST(InterCom, aFullQueueDropsTheOldestMessage) {
    TestInstance instance;
    AM_InterComObject& interCom = *instance.getInterCom();
    for (int i = 0; i < 64; ++i)
        interCom.queueMessage("ViewMan", "COUNT", std::to_string(i));
    EXPECT_EQ(*static_cast<float*>(interCom.getParameterPointer(2)), 63.0f);
    const auto first = interCom.getParameterData(1);
    EXPECT_STREQ(reinterpret_cast<const char*>(first.data()), R"(\@ViewMan\#COUNT\+1)");
    EXPECT_EQ(interCom.takeMessages().size(), 62u);
    EXPECT_TRUE(interCom.getParameterData(1).empty());
}

}  // namespace AM_InterCom_test
