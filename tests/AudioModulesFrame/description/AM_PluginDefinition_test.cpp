// Editions, their versions, and what the instances of one plug-in code share.
#include "AudioModulesFrame/description/AM_PluginDefinition.h"

#include <gtest/gtest.h>

namespace AM_PluginDefinition_test {

TEST(PluginDefinition, editionsAreFoundByNameAndCode) {
    const size_t numBefore = countPluginDefinitions();
    PluginDefinition edition;
    edition.pluginCode = pluginCode("Ts_1");
    edition.name = "Test-1";
    edition.version = AM_VersionInfo(65795);
    ASSERT_TRUE(addPluginDefinition(edition));
    EXPECT_EQ(countPluginDefinitions(), numBefore + 1);
    EXPECT_EQ(findPluginDefinition("Test-1"), findPluginDefinition(0x54735F31u));
    EXPECT_EQ(findPluginDefinition("Test-1")->version.text, "1.1.3");
    EXPECT_EQ(findPluginDefinition("Test"), nullptr);
    EXPECT_STREQ(getPlugName(static_cast<int32_t>(numBefore)), "Test-1");
    EXPECT_EQ(getPlugName(static_cast<int32_t>(numBefore) + 1), nullptr);
    EXPECT_FALSE(addPluginDefinition({}));
}

TEST(PluginDefinition, instancesOfOneCodeShareARecord) {
    AM_InstanceRecord* const first = acquireInstanceRecord(1);
    EXPECT_EQ(acquireInstanceRecord(1), first);
    EXPECT_EQ(first->instanceCount, 2u);
    for (uint32_t code = 2; code <= 32; ++code)
        EXPECT_NE(acquireInstanceRecord(code), nullptr);
    EXPECT_EQ(acquireInstanceRecord(33), nullptr);
    releaseInstanceRecord(first);
    first->midiBankFolders.emplace_back("kept");
    EXPECT_EQ(first->midiBankFolders.size(), 1u);
    releaseInstanceRecord(first);
    EXPECT_TRUE(first->midiBankFolders.empty());
}

}  // namespace AM_PluginDefinition_test
