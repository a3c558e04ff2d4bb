// Every page while a factory sound plays. scripts/screenshots.sh keeps the pictures for the guide.
#include "ShippedSkin.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetLoading.h"
#include "support/EditionPlayer.h"
#include "support/editor/PlainPicture.h"

namespace Screenshots_test {

// A sound stays for the pages behind it.
const std::map<std::string, std::string> soundsToShow = {
    {"Vantor-1-Sound", "Leads/First Light"},  {"Vantor-1-Play", "Sequences/Music Box"},
    {"Vantor-1-Matrix", "Arps/Paper Cranes"}, {"Vantor-5-Sound", "Pads/Pulse Tide"},
    {"Vantor-5-Effects", "Leads/Valve Glow"}, {"Vantor-1M-Sound", "Sequences/Voltage Pattern"},
};

class Screenshots : public ShippedSkin {
protected:
    Screenshots() : ShippedSkin(true) {}

    void play(const std::string& sound) {
        ModulePresetList& list = *ModulePresetList::find(rig.viewMan());
        ASSERT_TRUE(rig.waitUntil([&] { return list.library().isDatabaseReady(); }));
        const auto file = rig.dataFolder() / "Presets" / GetParam().name / (sound + ".qpf");
        rig.run([&] { EXPECT_TRUE(list.loading().loadDroppedPreset(file)) << file; });
        rig.render();
        for (const int key : {48, 55, 64})
            rig.player().play({{.length = 60, .key = key}});
        rig.render(1);
        if (GetParam().edition != Edition::vantor1M)
            rig.click("Source Mod wheel");  // shows what it moves
    }
};

TEST_P(Screenshots, ShowEveryPageUpToDateWhileASoundPlays) {
    std::vector<std::string> all = pages();
    all.insert(all.end() - 1, "Presets");
    for (const std::string& page : all) {
        const std::string name = GetParam().name + "-" + page;
        if (soundsToShow.contains(name))
            play(soundsToShow.at(name));
        turnTo(page);
        rig.moveTo({4, 4});
        rig.render();
        rig.wait(2000);
        EXPECT_TRUE(rig.isPictureCurrent()) << page;
        showPicture(rig, name);
    }
}

INSTANTIATE_TEST_SUITE_P(Editions, Screenshots, testing::ValuesIn(skinCases));

}  // namespace Screenshots_test
