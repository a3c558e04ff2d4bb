// What a VST 2 host with an NKS keyboard hears when the engine has news for it.
#include "AM_VST/AM_VST_Edit.h"

#include "AudioModulesFrame/engine/AM_ControllerInput.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

namespace AM_VST_Edit_test {

// The plug-in, and its host in one.
class PluginInHost : public AM_VST_Edit {
public:
    struct Message {
        int32_t number;
        std::string data;
    };

    PluginInHost(Edition edition, intptr_t canDoAnswer)
        : AM_VST_Edit(answer, edition), canDoAnswer_(canDoAnswer) {
        effect_.user = this;
        start();
        engine_.mainThread().stopOwnDispatcher();  // the tests tick themselves
    }
    ~PluginInHost() override { close(); }

    AM_AudioMan& engine() { return engine_; }
    using AM_VST_Edit::sendControllerAssignments;
    void play(uint8_t key) {
        const uint8_t noteOn[] = {0x90, key, 100};
        engine_.controllers().processMidiBytes(noteOn, sizeof noteOn, 0);
        engine_.getGlobalData()->hostBlockSamples = 256;
        engine_.render();
        engine_.mainThread().sendHostNotification(AM_HostNotification::keyStates, 0);
    }

    std::vector<Message> messages;

private:
    static intptr_t answer(Vst2::Effect* effect, int32_t opcode, int32_t index, intptr_t value,
                           void* data, float) {
        auto* const self = static_cast<PluginInHost*>(effect->user);
        if (opcode == Vst2::HostVendorSpecific)
            self->messages.push_back({index, std::string(static_cast<char*>(data), value)});
        return opcode == Vst2::HostCanDo ? self->canDoAnswer_ : 0;
    }

    const intptr_t canDoAnswer_;
};

TEST(Vst2Keyboard, GetsAColourForEveryKey) {
    PluginInHost plugin(Edition::vantor1, 1);
    plugin.engine().mainThread().sendHostNotification(AM_HostNotification::keyColoursChanged, 50);
    ASSERT_EQ(plugin.messages.size(), 128u);
    for (size_t key = 0; key < plugin.messages.size(); ++key) {
        EXPECT_EQ(plugin.messages[key].number, 0x4B490014);
        EXPECT_EQ(plugin.messages[key].data, std::string({static_cast<char>(key), 7}));
    }
}

TEST(Vst2Keyboard, HearsWhichKeysSound) {
    PluginInHost plugin(Edition::vantor1, 1);
    plugin.play(60);
    ASSERT_EQ(plugin.messages.size(), 1u);
    EXPECT_EQ(plugin.messages[0].number, 0x4B490013);
    EXPECT_EQ(plugin.messages[0].data, "\x3C\x7F");
}

TEST(Vst2Keyboard, GetsThePagesThatTheEditionHas) {
    for (const auto& [edition, numPages] :
         {std::pair{Edition::vantor1, 7u}, {Edition::vantor5, 4u}}) {
        PluginInHost plugin(edition, 1);
        plugin.sendControllerAssignments();
        ASSERT_EQ(plugin.messages.size(), 1u);
        EXPECT_EQ(plugin.messages[0].number, 0x4B490022);
        const auto pages = nlohmann::json::from_msgpack(plugin.messages[0].data).at("ni8");
        EXPECT_EQ(pages.size(), numPages);
        EXPECT_EQ(pages[0][0].at("id"), plugin.engine()
                                            .parameters()
                                            .findParameter("Filter", "Cutoff")
                                            ->publishedIndex.number());
    }
    PluginInHost withoutPages(Edition::vantor1M, 1);
    withoutPages.sendControllerAssignments();
    EXPECT_TRUE(withoutPages.messages.empty());
}

TEST(Vst2Keyboard, KeepsItsPagesUnlessTheUserWantsOurs) {
    PluginInHost plugin(Edition::vantor1, 1);
    plugin.engine().mainThread().sendHostNotification(AM_HostNotification::controllersChanged, 0);
    EXPECT_TRUE(plugin.messages.empty());
}

TEST(Vst2Keyboard, OtherHostsHearNothing) {
    for (const intptr_t canDoAnswer : {0, -1}) {
        PluginInHost plugin(Edition::vantor1, canDoAnswer);
        plugin.engine().mainThread().sendHostNotification(AM_HostNotification::keyColoursChanged,
                                                          50);
        plugin.sendControllerAssignments();
        plugin.play(60);
        EXPECT_TRUE(plugin.messages.empty());
    }
}

}  // namespace AM_VST_Edit_test
