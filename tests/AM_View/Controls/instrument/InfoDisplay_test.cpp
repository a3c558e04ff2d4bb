// The info display: what it shows when, its menus, drops and the init state.
#include "AM_View/Controls/instrument/AM_View_InfoDisplay.h"
#include "AM_View/core/AM_DisplayInfo.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "presets/lists/CurrentPreset.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"
#include "support/TestFolder.h"
#include "support/editor/PlainPicture.h"
#include "support/editor/Settling.h"

#include <fstream>
#include <gmock/gmock.h>

namespace InfoDisplay_test {

using testing::ElementsAre;
using testing::IsSupersetOf;

constexpr AM_Rect panel{10, 10, 248, 32};

std::string display() {
    return Skin::page(270, 100) + Skin::colour("defaultText", 0xF0F3F8FF) +
           Skin::control("InfoDisplay", "Info", panel);
}

std::string stateOf(EditorRig& rig) {
    std::string state;
    rig.run([&] { state = rig.viewInterface().getModuleStateInfo(); });
    return state;
}

void send(EditorRig& rig, AM_Message message) {
    rig.run([&] { rig.control("Info").receiveMessage(nullptr, message); });
    rig.tick();
}

void touchCutoff(EditorRig& rig) {
    rig.run([&] {
        AM_ViewInfoLine& line =
            rig.viewMan().infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
        line.setSource("Filter");
        line.setLabel("Cutoff");
        line.setValueText("82.50");
        rig.viewMan().infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
    });
}

ModulePresetList& readyList(EditorRig& rig) {
    settle(rig);
    return *ModulePresetList::find(rig.viewMan());
}

TEST(InfoDisplay, AParameterReplacesThePresetNameForAWhile) {
    constexpr AM_Rect second{10, 50, 248, 32};
    EditorRig rig(display() + Skin::control("InfoDisplay", "Edits", second) +
                  Skin::property("Edits", "infodisplaytype", "2"));
    settle(rig);
    send(rig, AM_Message_PresetName{"initialize"});
    const auto product = rig.snapshot(panel);
    send(rig, AM_Message_PresetName{"Slow Aurora"});
    const auto preset = rig.snapshot(panel);
    EXPECT_NE(preset, product);
    EXPECT_EQ(rig.snapshot(second), preset);

    touchCutoff(rig);
    EXPECT_EQ(rig.snapshot(panel), preset) << "a load sets many parameters";
    rig.tick(10);
    touchCutoff(rig);
    rig.tick(90);
    EXPECT_NE(rig.snapshot(panel), preset);
    EXPECT_EQ(rig.snapshot(second), preset);
    showPicture(rig, "info");
    rig.tick(10);
    EXPECT_EQ(rig.snapshot(panel), preset);

    touchCutoff(rig);
    rig.moveTo("Info");
    EXPECT_EQ(rig.snapshot(panel), preset);
}

TEST(InfoDisplay, SaysWhatAButtonIsForWhileThePointerRestsOnIt) {
    EditorRig rig(display() + Skin::control("Button On-Off", "Clear", {10, 60, 20, 20}) +
                  Skin::property("Clear", "help", "Clear the pattern"));
    settle(rig);
    const auto preset = rig.snapshot(panel);
    rig.moveTo("Clear");
    const auto help = rig.snapshot(panel);
    EXPECT_NE(help, preset);
    rig.moveTo("Info");
    EXPECT_EQ(rig.snapshot(panel), preset);

    rig.moveTo("Clear");
    rig.run([&] { rig.viewMan().midiLearn().setLearnController(0); });
    rig.tick();
    EXPECT_NE(rig.snapshot(panel), help) << "what the editor waits for matters more";
}

TEST(InfoDisplay, ANameIsAsBigAsFitsAndKeepsItsMiddle) {
    EditorRig rig(display() + Skin::property("Info", "bigOffset", "0.1"));
    settle(rig);
    struct Ink {
        int top = INT_MAX, bottom = 0;
    };
    const auto inkOf = [&](std::string_view name) {
        send(rig, AM_Message_PresetName{name});
        const auto pixels = rig.snapshot(panel);
        Ink ink;
        for (int index = 0; index < std::ssize(pixels); ++index) {
            const int row = index / static_cast<int>(panel.width);
            if (pixels[index] != pixels.front())
                ink = {std::min(ink.top, row), row};
        }
        return ink;
    };
    const Ink big = inkOf("II"), narrow = inkOf(std::string(20, 'I'));
    const Ink wide = inkOf(std::string(20, 'H'));
    EXPECT_EQ(std::tie(narrow.top, narrow.bottom), std::tie(big.top, big.bottom));
    EXPECT_GT(wide.top, big.top);
    EXPECT_LT(wide.bottom, big.bottom);
}

TEST(InfoDisplay, ItsOwnRecordsAreWrittenAsTheyWereRead) {
    const std::pair<std::string, std::string> records[] = {
        {"infodisplaytype", "FFFE"}, {"channel", "YES"}, {"bigFontScale", "3.00"}};
    EditorRig rig(display());
    for (const auto& [name, value] : records) {
        rig.addToSkin(Skin::property("Info", name, value));
        std::ostringstream script;
        rig.control("Info").outputProperties(script);
        EXPECT_THAT(script.str(), testing::HasSubstr(name + "' id='0' value='" + value + "'"));
    }
}

struct Unpacking : AM_DisplayInfo::Progress {
    void report(std::string) override {}
    void setProgress(float value) override { percent = value; }
    void markDone() override { done = true; }
    void cancel() override { markDone(); }
    void setIndex(uint32_t) override {}
    void setTotal(uint32_t) override {}
    std::string getMessage() const override { return "unpacking"; }
    float getProgress() const override { return percent; }
    bool isDone() const override { return done; }
    bool isCancelled() const override { return done; }
    uint32_t getIndex() const override { return 2; }
    uint32_t getTotal() const override { return 3; }

    float percent = 0.0f;
    bool done = false;
};

TEST(InfoDisplay, ATaskStaysSixSecondsAfterItsEndAndSurvivesHostileReports) {
    EditorRig rig(display() + Skin::property("Info", "bigFontScale", "1e20"));
    settle(rig);
    const auto idle = rig.snapshot(panel);
    std::shared_ptr<AM_DisplayInfo::Progress> task = std::make_shared<Unpacking>();
    send(rig, AM_Message_InfoProgress{task});
    for (const float percent : {NAN, 1e30f, -5.0f, 40.0f}) {
        task->setProgress(percent);
        rig.tick();
        EXPECT_TRUE(rig.isPictureCurrent());
    }
    EXPECT_NE(rig.pixel(vec2{20, 32}), rig.pixel(vec2{240, 32}));
    showPicture(rig, "info-task");

    rig.user().choose("Cancel");
    rig.click("Info");
    EXPECT_TRUE(task->isDone());
    rig.wait(5900);
    EXPECT_NE(rig.snapshot(panel), idle);
    rig.wait(200);
    EXPECT_EQ(rig.snapshot(panel), idle);
    EXPECT_EQ(task.use_count(), 1);
}

TEST(InfoDisplay, ATasksBarTakesTheSkinsColours) {
    constexpr uint32_t bar = 0xFF8A6BFF, track = 0x39424FFF;
    EditorRig rig(display() + Skin::slotColour("Info", 3, bar) +
                  Skin::slotColour("Info", 4, track));
    settle(rig);
    std::shared_ptr<AM_DisplayInfo::Progress> task = std::make_shared<Unpacking>();
    task->setProgress(40);
    send(rig, AM_Message_InfoProgress{task});
    EXPECT_EQ(rig.pixel(vec2{104, 32}), bar);
    EXPECT_EQ(rig.pixel(vec2{114, 32}), track);
}

TEST(InfoDisplay, InitIsOneUndoStepAndKeepsTheAuthorsName) {
    EditorRig rig(display());
    ModulePresetList& list = readyList(rig);
    rig.run([&] { rig.viewMan().preferences().setAuthor("O'Neil"); });
    rig.set("Filter:Cutoff", 33);
    const std::string before = stateOf(rig);
    const std::string name = list.current().getCurrentName();

    rig.user().choose("init");
    rig.click("Info");
    rig.render();
    EXPECT_NE(rig.get("Filter:Cutoff"), 33);
    EXPECT_EQ(rig.get("MIDI:Trigger"), 1);  // plucks are struck with every key
    EXPECT_EQ(rig.getText("PCore:MetaA"), "O'Neil");
    EXPECT_EQ(rig.getText("PCore:PFile"), "initialize.qpf");
    EXPECT_EQ(list.current().getCurrentName(), "initialize");

    rig.run([&] { rig.viewMan().history().undo(); });
    rig.render();
    EXPECT_EQ(stateOf(rig), before);
    EXPECT_EQ(list.current().getCurrentName(), name);
}

TEST(InfoDisplay, TheConfirmingActionAsksFirst) {
    EditorRig rig(display());
    const auto& actions = rig.control<AM_View_InfoDisplay>("Info").getButtonActions();
    ASSERT_EQ(actions.back()->getDisplayName(), "InfoDisplay:init plugin state confirm");
    rig.set("Filter:Cutoff", 33);
    for (const std::string answer : {"Cancel", "OK"}) {
        rig.user().press(answer);
        rig.run([&] { actions.back()->executeAction(); });
        EXPECT_EQ(rig.get("Filter:Cutoff") == 33, answer == "Cancel");
    }
}

TEST(InfoDisplay, TheContextMenuOffersWhatTheInstanceCanDo) {
    EditorRig rig(display() + Skin::property("Info", "channel", "YES") +
                  Skin::parameter("Info", "integer", "PCore:PComp"));
    rig.user().choose("MIDI Controllers/Encoder64");
    rig.rightClick(vec2{100, panel.bottom() + 8});
    EXPECT_EQ(rig.get("PCore:MidiT"), 1);
    EXPECT_THAT(rig.user().menuLines(),
                IsSupersetOf({"MIDI Controllers/normal [x]", "init", "auto/surround [x]",
                              "stereo 3+4 [disabled]", "no lfe [disabled]"}));

    rig.wait(3000);
    const auto oldMode = rig.snapshot(panel);
    rig.user().choose("active only mode (native)");
    rig.rightClick("Info");
    rig.wait(3000);
    EXPECT_EQ(rig.get("PCore:PComp"), 1);
    EXPECT_NE(rig.snapshot(panel), oldMode);
}

TEST(InfoDisplay, LoadsPresetsFromItsMenuAndFromDrops) {
    const auto preset = [](const char* product, int cutoff) {
        return std::string("#AM=") + product + "\n#Vers=10000\n#cm=main\nCcOp=100\n#cm=Filter\n" +
               "Cutoff=" + std::to_string(cutoff) + "\n";
    };
    EditorRig rig(display(), {.files = {{"Presets/Vantor-1/Dark.qpf", preset("Vantor-1", 20)},
                                        {"Presets/Vantor-1/Open.qpf", preset("Vantor-1", 90)}}});
    ModulePresetList& list = readyList(rig);
    rig.run([&] { list.shown().showFolder(*list.tree().findDomainFolder("Local")); });
    rig.user().choose("Open");
    rig.click("Info");
    EXPECT_EQ(rig.get("Filter:Cutoff"), 90);
    rig.click("Info");
    EXPECT_THAT(rig.user().menuLines(), ElementsAre("Dark", "Open [x]", "-", "init"));

    const auto own = testFolder() / "Own.qpf";
    const auto foreign = testFolder() / "Foreign.qpf";
    std::ofstream(own) << preset("Vantor-1", 55);
    std::ofstream(foreign) << preset("Other", 66);
    rig.dropFiles("Info", {foreign});
    rig.dropFiles("Info", {own, own});
    EXPECT_EQ(rig.get("Filter:Cutoff"), 90);
    rig.dropFiles("Info", {own});
    EXPECT_EQ(rig.get("Filter:Cutoff"), 55);
    EXPECT_EQ(list.current().getCurrentName(), "Own");

    const auto copy = rig.dataFolder() / "UserPresets/Vantor-1/Own.qpf";
    EXPECT_FALSE(std::filesystem::exists(copy));
    rig.set("Filter:Cutoff", 0);
    rig.run([&] { list.shown().showFolder(*list.tree().findDomainFolder("Local")); });
    rig.display().modifiers = AM_Modifier::control;
    rig.dropFiles("Info", {own});
    EXPECT_EQ(rig.get("Filter:Cutoff"), 55);
    EXPECT_TRUE(std::filesystem::exists(copy) && std::filesystem::exists(own));
}

TEST(InfoDisplay, ANewInstanceOffersTheFactorySoundsByFolder) {
    const std::string preset = "#AM=Vantor-1\n#Vers=10000\n#cm=main\nCcOp=100\n";
    EditorRig rig(display(), {.files = {{"Presets/Vantor-1/Basses/Deep.qpf", preset},
                                        {"Presets/Vantor-1/Pads/Soft/Air.qpf", preset},
                                        {"Presets/Vantor-1/Empty/Notes.txt", "none"}}});
    ModulePresetList& list = readyList(rig);
    rig.user().choose("Pads/Soft/Air");
    rig.click("Info");
    EXPECT_THAT(rig.user().menuLines(), IsSupersetOf({"Basses/Deep", "Pads/Soft/Air", "init"}));
    EXPECT_THAT(rig.user().menuLines(), testing::Each(testing::Not(testing::HasSubstr("Empty"))));
    EXPECT_EQ(list.current().getCurrentName(), "Air");
    rig.click("Info");
    EXPECT_THAT(rig.user().menuLines(), ElementsAre("Air [x]", "-", "init"));
}

}  // namespace InfoDisplay_test
