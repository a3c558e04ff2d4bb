// Nothing leaves an instance above the ceiling.
#include "AudioModulesFrame/stock/AM_OutputLimiter.h"

#include "support/Measure.h"
#include "support/RenderHarness.h"

#include <cmath>
#include <gtest/gtest.h>

namespace AM_OutputLimiter_test {

TEST(OutputLimiter, ClipsBothChannelsAndSilencesWhatIsNoNumber) {
    RenderHarness harness;
    auto& limiter = harness.add<AM_OutputLimiter>();
    const float inputs[] = {0.5f, 150.0f, -150.0f, INFINITY, NAN, -99.0f};
    const float outputs[] = {0.5f, 100.0f, -100.0f, 100.0f, 0.0f, -99.0f};
    for (int32_t channel : {RenderHarness::leftOutput, RenderHarness::rightOutput})
        harness.setInput(channel, [&](uint64_t sample) { return inputs[sample % 6]; });
    harness.start();
    harness.render(0.01);
    for (int32_t channel : {RenderHarness::leftOutput, RenderHarness::rightOutput}) {
        for (size_t i = 0; i < 60; ++i)
            ASSERT_EQ(harness.getChannel(channel)[i], outputs[i % 6]) << i;
    }
    harness.set(limiter, "Limit", 2.0f);
    harness.render(0.01);
    const std::vector<float>& output = harness.getChannel(RenderHarness::leftOutput);
    EXPECT_EQ(Measure::peak({&*output.end() - 100, 100}), 2.0);
}

}  // namespace AM_OutputLimiter_test
