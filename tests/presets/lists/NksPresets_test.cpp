// NKS presets saved by the list, and loaded by the list and by the engine.
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "ListTest.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/PresetLoading.h"
#include "presets/lists/PresetSaving.h"
#include "soundsets/nks/NKS_File.h"

namespace NksPresets_test {

using NksPresets = ListTest;

TEST_F(NksPresets, CarryTheTagsAndRestoreTheWholeSound) {
    open();
    load("Local/Bass/Deep.qpf");
    const auto modules = [&] {
        rig.setText("PCore:POwn", "");  // the file isn't the same
        const std::string state = rig.player().engine.states().getStateInfo();
        const std::size_t start = state.find("#cm=main");
        return state.substr(start, state.find("//", start) - start);
    };
    const std::string saved = modules();
    ASSERT_THAT(saved, testing::HasSubstr("Reso="));
    rig.viewInterface().setPresetFormat(AM_PresetFormat::nks);
    ASSERT_TRUE(list().saving().saveWithName("Low"));

    const Path file = rig.dataFolder() / "NKS/Vantor-1/Low.nksf";
    const NKS_Data data = NKS_File::read(readText(file));
    EXPECT_EQ(data.soundInfo.bankchain, Texts{"Vantor-1"});
    EXPECT_THAT(data.soundInfo.types, testing::Contains(testing::Contains("Bass")));
    EXPECT_THAT(data.soundInfo.modes, testing::IsSupersetOf({"Dark", "Monophonic"}));
    EXPECT_EQ(data.pluginInfo.vstMagic, pluginCode("Xk_1"));
    EXPECT_TRUE(data.state.starts_with("#pgm=Low\n"));

    EXPECT_TRUE(list().saving().saveWithName("Low"));
    EXPECT_EQ(boxes(), Texts()) << "it is the file that was just saved";
    const std::string mine = readText(file);
    writeText(file, "another program's");
    EXPECT_FALSE(list().saving().saveWithName("Low"));
    EXPECT_EQ(boxes(), Texts{"File already exists"});
    writeText(file, mine);

    setSound(77);
    EXPECT_TRUE(list().loading().loadDroppedPreset(file));
    EXPECT_EQ(modules(), saved);
    setSound(77);
    EXPECT_TRUE(rig.player().engine.states().loadPreset(file));
    EXPECT_EQ(modules(), saved);
}

TEST(NksPresetsWithoutPages, FailWithAMessage) {
    EditorRig rig(Skin::page(), {.edition = Edition::vantor1M});
    ModulePresetList& list = *ModulePresetList::find(rig.viewMan());
    ASSERT_TRUE(rig.waitUntil([&] { return list.library().isDatabaseReady(); }));
    rig.viewInterface().setPresetFormat(AM_PresetFormat::nks);
    EXPECT_FALSE(list.saving().saveWithName("Low"));
    rig.tick(2);
    ASSERT_EQ(rig.user().messages.size(), 1u);
    EXPECT_EQ(rig.user().messages[0].title, "Saving preset failed!");
}

}  // namespace NksPresets_test
