// The texts that link modules to their presets.
#include "AudioModulesFrame/stock/AM_PresetLink.h"

#include <gtest/gtest.h>

namespace AM_PresetLink_test {

TEST(ModulePresetLink, NamesItsTextsAfterTheModules) {
    AM_AudioObject track(nullptr, "Seq1: Pattern 1");
    track.addAlias("SeqA");
    AM_AudioObject other(nullptr, "Untitled");
    AM_ModulePresetLink link(nullptr, {&track, &other});

    ASSERT_EQ(link.getNumParameters(), 2u);
    EXPECT_STREQ(link.getParameterInfo(0)->longName, "Pattern 1");
    EXPECT_TRUE(link.getParameterInfo(0)->hasName("Seq1"));
    EXPECT_TRUE(link.getParameterInfo(0)->hasName("SeqA")) << "as older presets call it";
    EXPECT_STREQ(link.getParameterInfo(1)->longName, "Untitled");
    EXPECT_STREQ(static_cast<const char*>(link.getParameterPointer(1)), "");
    EXPECT_EQ(link.getParameterPointer(2), nullptr);
}

}  // namespace AM_PresetLink_test
