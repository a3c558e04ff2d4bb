// States on their way in and out of an instance that plays.
#include "AudioModulesFrame/engine/AM_EngineStates.h"

#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"
#include "support/EditionInstance.h"
#include "support/PresetInstance.h"

#include <atomic>
#include <cmath>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

namespace AM_EngineStates_test {

TEST(State, APresetChangesTheSoundWithoutAClick) {
    PresetInstance instance;
    std::vector<float> output = instance.renderBlock(512);
    const auto render = [&] {
        const std::vector<float> block = instance.renderBlock(64);
        output.insert(output.end(), block.begin(), block.end());
    };
    render();
    EXPECT_FLOAT_EQ(output.back(), 0.5f);
    instance.load("#cm=VCF\nGain=1.00\n");
    for (int i = 0; i < 100; ++i)
        render();
    EXPECT_FLOAT_EQ(output.back(), 1.0f);
    for (size_t i = 512; i < output.size(); ++i)
        ASSERT_LT(std::abs(output[i] - output[i - 1]), 0.006f) << i;
}

TEST(State, IsHandedOverInTwoSteps) {
    PresetInstance instance;
    EXPECT_EQ(instance.states().fetchStateInfo(), "");
    instance.states().prepareStateInfo();
    instance.set("VCF", "Gain", 1.0f);
    const std::string state = instance.states().getStateInfo("#pgm=x");
    EXPECT_EQ(instance.states().prepareStateInfo("#pgm=x"), static_cast<int32_t>(state.size()));
    EXPECT_EQ(instance.states().fetchStateInfo(), state);

    instance.setInitialState();
    EXPECT_EQ(instance.states().getStateInfo("#pgm=x"), state);
    instance.parameters().setParameterInterface(nullptr);
    EXPECT_THROW(instance.states().getStateInfo(), std::runtime_error);
}

// Though the text rounds it, the pitch isn't touched.
TEST(State, AnUndoneEditSetsOnlyWhatDiffers) {
    const TestEdition edition("UndoneEdit");
    EditionInstance instance(edition);
    instance.set("Pitch", 33.333f);
    const std::string before = instance.states().getStateInfo();
    instance.set("Steps", 3.0f);
    AM_ParaMan& parameters = *instance.getParaMan();
    parameters.setCoreText(CoreParameter::presetFile, "Saved.qpf");
    parameters.setCoreText(CoreParameter::description, "since");
    parameters.setCoreText(CoreParameter::ownFile, "its file");
    instance.notifications.clear();
    EXPECT_TRUE(instance.states().setStateInfo(before, LoadMode::undoneEdit));
    EXPECT_EQ(instance.get("Steps"), 0.0f);
    EXPECT_EQ(instance.get("Pitch"), 33.333f);
    EXPECT_EQ(instance.countNotifications(AM_HostNotification::parameterChanged), 1);
    EXPECT_STREQ(parameters.getCoreText(CoreParameter::presetFile), "Saved.qpf");
    EXPECT_STREQ(parameters.getCoreText(CoreParameter::description), "since");

    // Any whole sound says whether it has a file of its own.
    const std::string project = instance.states().getStateInfo();
    for (const auto& [state, file] : {std::pair(before, ""), std::pair(project, "its file")})
        for (const LoadMode mode : {LoadMode::preset, LoadMode::fullState}) {
            EXPECT_TRUE(instance.states().setStateInfo(state, mode));
            EXPECT_STREQ(parameters.getCoreText(CoreParameter::ownFile), file);
        }
}

TEST(State, HasANameForItsPreset) {
    PresetInstance instance;
    const auto nameOf = [&](const char* file, size_t size = 64) {
        char name[64] = "";
        instance.getParaMan()->setCoreText(CoreParameter::presetFile, file);
        instance.states().getPresetName(name, size);
        return std::string(name);
    };
    EXPECT_EQ(nameOf("Bass.qpf"), "Bass");
    EXPECT_EQ(nameOf("B\xC3\xA4sse", 3), "B");
    EXPECT_EQ(nameOf(".x.y"), ".x.y");
    for (const char* file : {"", ".x", "..hidden", "initialize.qpf"})
        EXPECT_EQ(nameOf(file), "initialize");
    instance.states().setPresetName("Lead.fxp");
    EXPECT_STREQ(instance.getParaMan()->getCoreText(CoreParameter::presetFile), "Lead");

    char folder[6];
    instance.getParaMan()->setCoreText(CoreParameter::presetFolder, "Local/Leads");
    instance.states().getPresetFolder(folder, sizeof(folder));
    EXPECT_STREQ(folder, "Local");
}

TEST(State, IsWrittenAsASourceForDevelopers) {
    const TestEdition edition("PrintedState");
    EditionInstance instance(edition);
    instance.preferences().setOverride(AM_Override_PrintBinaryState, 1);
    const size_t size = instance.states().getStateInfo().size() + 1;
    EXPECT_THAT(readText(edition.folder / "Support/PrintedState.0.state.h"),
                testing::StartsWith("int initStateSize = " + std::to_string(size) +
                                    ";\n\nchar init_state[] = {\n\n35,65,77,61,80,114,"));
}

// Meant for ThreadSanitizer: loads and saves, automation and notes while the instance plays.
TEST(State, LoadsWhileTheInstancePlays) {
    std::mt19937 random(1);
    PresetInstance source;
    source.randomize(random);
    const std::string text = source.states().getStateInfo();

    PresetInstance instance;
    std::atomic<int> numBlocks{0};
    std::atomic<bool> stops{false};
    std::thread audio([&] {
        while (!stops) {
            instance.renderBlock(64 + numBlocks++ % 100);
            std::this_thread::yield();
        }
    });
    std::thread automation([&] {
        for (int i = 0; !stops; ++i) {
            instance.set("VCF", "Gain", static_cast<float>(i % 100) * 0.01f);
            instance.events().createMidiEvent(AMET_Note, 0, 60.0f, 100.0f, 0);
            instance.renderWatchdog();
        }
    });
    for (int i = 0; i < 60; ++i) {
        constexpr LoadMode modes[] = {LoadMode::preset, LoadMode::fullState, LoadMode::undoneEdit};
        instance.load(text, modes[i % 3]);
        instance.states().getStateInfo();
        const int before = numBlocks;
        while (numBlocks < before + 6)
            std::this_thread::yield();
    }
    stops = true;
    audio.join();
    automation.join();
    instance.load(text, LoadMode::fullState);
    EXPECT_EQ(instance.states().getStateInfo(), text);
}

}  // namespace AM_EngineStates_test
