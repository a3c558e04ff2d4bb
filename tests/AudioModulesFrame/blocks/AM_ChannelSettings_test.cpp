// The channel layouts as tables: what feeds the engine, what leaves it, what passes through.
#include "AudioModulesFrame/blocks/AM_ChannelSettings.h"

#include "AudioModulesFrame/basics/AM_GlobalData.h"

#include <gtest/gtest.h>
#include <string>

namespace AM_ChannelSettings_test {

struct Layout {
    int channelLayout;
    int surroundOptions;
    int numInputs;
    int numOutputs;
    float code;
    // One character per channel: the channel that feeds it, '-' for none, '=' for "passes through"
    std::string inputs;
    std::string outputs;
};

const Layout layouts[] = {
    {0, 0, 2, 2, 3, "01------", "01======"},  // a stereo host, whatever was chosen
    {1, 0, 1, 1, 7, "0-------", "0-------"},  // a mono host
    {0, 0, 8, 8, 0, "01234567", "01234567"},  // surround
    {0, 1, 6, 6, 1, "012245--", "012=45--"},  // without the low frequencies
    {0, 2, 6, 6, 2, "0145----", "01==23--"},  // centre and low frequencies stay dry
    {1, 0, 8, 8, 8, "01234567", "01234567"}, {3, 0, 8, 8, 4, "23------", "==01===="},
    {5, 0, 8, 8, 6, "67------", "======01"}, {6, 0, 8, 8, 7, "00000000", "00000000"},
    {7, 0, 2, 6, 9, "010101--", "012345--"}, {8, 0, 1, 6, 10, "000000--", "012345--"},
};

TEST(ChannelSettings, layouts) {
    for (const Layout& layout : layouts) {
        SCOPED_TRACE("layout " + std::to_string(layout.channelLayout) + ", option " +
                     std::to_string(layout.surroundOptions));
        std::array<float, 32> samples{};
        globalData globals;
        globals.channelLayout = layout.channelLayout;
        globals.surroundOptions = layout.surroundOptions;
        globals.numInputs = layout.numInputs;
        globals.numOutputs = layout.numOutputs;
        for (int channel = 0; channel < 8; ++channel) {
            globals.inputs[channel] = channel < layout.numInputs ? &samples[channel] : nullptr;
            globals.outputs[channel] =
                channel < layout.numOutputs ? &samples[16 + channel] : nullptr;
        }
        AM_ChannelSettings settings;
        settings.update(globals);

        const auto name = [](int32_t channel) {
            return channel < 0 ? '-' : static_cast<char>('0' + channel);
        };
        std::string inputs;
        std::string outputs;
        for (size_t channel = 0; channel < 8; ++channel) {
            inputs += name(settings.inputMap[channel]);
            outputs += settings.passThrough[channel] ? '=' : name(settings.outputMap[channel]);
        }
        EXPECT_EQ(inputs, layout.inputs);
        EXPECT_EQ(outputs, layout.outputs);
        EXPECT_EQ(settings.layoutCode, layout.code);
    }
}

}  // namespace AM_ChannelSettings_test
