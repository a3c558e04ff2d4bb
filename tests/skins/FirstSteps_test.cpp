// What a new player reaches for on every page, with nothing set up beforehand.
#include "AM_View/Controls/grid/AM_View_ModuleSwitch.h"
#include "AM_View/core/iPresetList.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AudioModulesFrame/engine/AM_ControllerInput.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "Platform/AM_Input.h"
#include "ShippedSkin.h"
#include "support/EditionPlayer.h"
#include "support/editor/EffectLink.h"
#include "support/editor/PlainPicture.h"

#include <gmock/gmock.h>

namespace FirstSteps_test {

using testing::Contains;

class FirstSteps : public ShippedSkin {
protected:
    const std::string cutoff =
        GetParam().edition == Edition::vantor1M ? "VCF:Cutoff" : "Filter:Cutoff";

    // The pointer leaves, and the display shows the preset's name again.
    void rest() {
        rig.moveTo({4, 4});
        rig.wait(3000);
    }
    void choose(const std::string& entry) {
        rig.user().choose(entry);
        rig.rightClick(cutoff);
        rest();
    }
    float turnController(uint8_t value) {
        rig.player().engine.controllers().handleMidiLearn(0, 20, value, 0);
        rig.render(0.5);
        return rig.get(cutoff);
    }
};

TEST_P(FirstSteps, ASwitchOnEveryPageLetsValuesBeTyped) {
    const auto typeCutoff = [&] {
        rig.click(cutoff);
        rig.type("42\n");
        return rig.get(cutoff);
    };
    EXPECT_NE(typeCutoff(), 42);
    for (const std::string& page : GetParam().tabsAndOverlays()) {
        turnTo(page);
        rig.click("Type values");
        EXPECT_TRUE(rig.viewMan().options().isKeyControlEnabled()) << page;
        rig.click("Type values");
        EXPECT_FALSE(rig.viewMan().options().isKeyControlEnabled()) << page;
    }
    turnTo("Sound");
    rig.click("Type values");
    const AM_Rect undo = rig.control("UndoButton").getBounds();
    const auto nothingToUndo = rig.snapshot(undo);
    EXPECT_EQ(typeCutoff(), 42);
    EXPECT_NE(rig.snapshot(undo), nothingToUndo);
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST_P(FirstSteps, MidiLearnShowsThatItWaitsAndCanBeCalledOff) {
    const AM_Rect knob = rig.control(cutoff).getBounds();
    const AM_Rect display = rig.control("Preset name").getBounds();
    rest();
    const auto knobAtRest = rig.snapshot(knob);
    const auto displayAtRest = rig.snapshot(display);
    const float before = rig.get(cutoff);
    const std::pair<const char*, std::function<void()>> waysOut[] = {
        {"Escape", [&] { EXPECT_TRUE(rig.key(AM_Key::escape)); }},
        {"a second time", [&] { choose("MIDI Learn"); }},
        {"MIDI Unlearn", [&] { choose("MIDI Unlearn"); }},
        {"closing",
         [&] {
             rig.close();
             rig.open();
         }},
    };
    for (const auto& [way, callOff] : waysOut) {
        SCOPED_TRACE(way);
        choose("MIDI Learn");
        showPicture(rig, "learn-" + GetParam().name);
        EXPECT_NE(rig.snapshot(knob), knobAtRest);
        EXPECT_NE(rig.snapshot(display), displayAtRest);
        callOff();
        turnController(1);
        EXPECT_EQ(turnController(127), before);
        rest();
        EXPECT_EQ(rig.snapshot(knob), knobAtRest);
        EXPECT_EQ(rig.snapshot(display), displayAtRest);
    }

    choose("MIDI Learn");
    turnController(1);
    EXPECT_EQ(turnController(127), rig.parameter(cutoff).maxValue);
    rest();
    EXPECT_EQ(rig.snapshot(display), displayAtRest);
    rig.rightClick(cutoff);
    EXPECT_THAT(rig.user().menuLines(), Contains("MIDI Unlearn (CC 20)"));
}

TEST_P(FirstSteps, EscapeClosesWhatLiesOverThePage) {
    EXPECT_FALSE(rig.key(AM_Key::escape));
    EXPECT_FALSE(rig.key('a', AM_Modifier::control));
    const AM_Rect display = rig.control("Preset name").getBounds();
    const auto displayAtRest = rig.snapshot(display);
    turnTo("Presets");
    rig.click("Edit tags");
    ASSERT_TRUE(rig.control("TagPane").isVisible());
    EXPECT_TRUE(rig.key(AM_Key::escape));
    EXPECT_FALSE(rig.control("TagPane").isVisible());
    EXPECT_TRUE(rig.key('a', AM_Modifier::control)) << "the host would select its own";
    EXPECT_TRUE(isShown("Presets"));
    EXPECT_TRUE(rig.key(AM_Key::escape));
    EXPECT_FALSE(isShown("Presets"));
    EXPECT_TRUE(isShown("Sound"));
    EXPECT_EQ(rig.snapshot(display), displayAtRest);  // says no more what the button was for
    EXPECT_FALSE(rig.key(AM_Key::escape));
    turnTo("Presets");  // the first click opens it again
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST_P(FirstSteps, RandomizingIsOneStepBackForTheWholeSound) {
    const auto sound = [&] { return rig.viewInterface().getModuleStateInfo(mainPresetListName); };
    turnTo("Presets");
    const std::string before = sound();
    rig.click("Randomize");
    const std::string random = sound();
    EXPECT_NE(random, before);
    rig.click("Randomize");
    EXPECT_NE(sound(), random);
    rig.click("UndoButton");
    EXPECT_EQ(sound(), random);
    rig.click("UndoButton");
    EXPECT_EQ(sound(), before);
}

// Lamps, panels and the chain say the same, and a click on what looks off switches it on.
TEST_P(FirstSteps, AnEffectLooksOnWhileItIsHeard) {
    if (GetParam().edition == Edition::vantor1M)
        return;
    turnTo("Effects");
    const vec2 links[] = {findEffectLink(rig, "Vadazod"), findEffectLink(rig, "Devava")};
    const std::string panels[] = {"Delay", "Reverb"};
    const auto isOn = [&](int effect) {
        rig.moveTo({4, 4});
        const bool isLit = rig.control<AM_View_ModuleSwitch>(panels[effect] + " switch").isOn();
        EXPECT_EQ(rig.control<AM_View_ModuleSwitch>(panels[effect] + " shade").isOn(), isLit);
        return isLit;
    };
    const auto link = [&](int effect) {
        return rig.snapshot(AM_Rect{links[effect].x, links[effect].y, 1, 1}.inset(-30));
    };
    if (!isOn(0))
        rig.click("Delay switch");
    if (isOn(1))
        rig.click("Reverb switch");
    ASSERT_TRUE(isOn(0));
    ASSERT_FALSE(isOn(1));
    showPicture(rig, "effects-" + GetParam().name);
    const auto lit = link(0);
    const auto dark = link(1);

    rig.click("FXGrid:GByp");
    EXPECT_FALSE(isOn(0));
    showPicture(rig, "bypass-" + GetParam().name);
    const auto bypassed = link(0);
    EXPECT_NE(bypassed, lit);
    rig.click(links[1]);
    EXPECT_TRUE(isOn(0));
    EXPECT_TRUE(isOn(1));
    EXPECT_EQ(rig.get("FXGrid:GByp"), 0);
    EXPECT_EQ(link(0), lit);
    rig.click("UndoButton");
    EXPECT_EQ(rig.get("FXGrid:GByp"), 1);
    EXPECT_EQ(link(1), dark);
    rig.click("FXGrid:GByp");
    rig.click("Delay switch");
    EXPECT_FALSE(isOn(0));
    EXPECT_EQ(link(0), bypassed);
    EXPECT_TRUE(rig.isPictureCurrent());
}

// A host may stop or bypass the instrument while a key sounds.
TEST_P(FirstSteps, LightsGoOutWhenTheHostStopsOrBypasses) {
    const auto isKeyDown = [&] {
        const auto bits = rig.viewInterface()
                              .getParameterValuePointer(rig.parameter("MIDI:KeyP").ParamID)
                              .as<std::array<uint8_t, 16>>();
        return bits != std::array<uint8_t, 16>{};
    };
    const float silence = rig.parameter("PCore:outPeak").minValue;
    rig.player().play({{0.0, 60.0, 60}});
    rig.render(0.3);
    EXPECT_TRUE(isKeyDown());
    EXPECT_GT(rig.get("PCore:outPeak"), silence);
    const float sourcesInUse = rig.get("PCore:ModU1");
    ASSERT_NE(sourcesInUse, rig.parameter("PCore:ModU1").minValue);
    for (int i = 0; i < 25; ++i)
        rig.player().engine.renderWatchdog();
    EXPECT_FALSE(isKeyDown());
    EXPECT_EQ(rig.get("PCore:outPeak"), silence);
    EXPECT_EQ(rig.get("PCore:ModU1"), sourcesInUse);
    rig.render(0.1);
    EXPECT_TRUE(isKeyDown());
    EXPECT_GT(rig.get("PCore:outPeak"), silence);

    rig.player().engine.parameters().setHostBypass(true);
    for (int i = 0; i < 25; ++i) {
        rig.render(0.01);
        rig.player().engine.renderWatchdog();
    }
    EXPECT_FALSE(isKeyDown());
    EXPECT_EQ(rig.get("PCore:outPeak"), silence);
}

INSTANTIATE_TEST_SUITE_P(Editions, FirstSteps, testing::ValuesIn(skinCases));

TEST(Routing, OneClickKeepsTheCablesWhileSoundsChange) {
    EditorRig rig(EditorRig::shippedSkin, {.edition = Edition::vantor1M});
    rig.click("Text Routing");
    const auto loadPluggedSound = [&] {
        rig.player().engine.states().setStateInfo(
            "#cm=VCF\nCutoff=12\n#cm=In\nGate=2\n#cm=Out\nOut3=4\n", LoadMode::preset);
        rig.render();
        EXPECT_EQ(rig.get("VCF:Cutoff"), 12.0f);
    };
    const float silent = rig.get("Out:Out3");
    rig.click("Lock cables");
    EXPECT_TRUE(rig.isPictureCurrent());
    showPicture(rig, "cables-locked");
    loadPluggedSound();
    EXPECT_EQ(rig.get("Out:Out3"), silent);
    EXPECT_EQ(rig.get("In:Gate"), -1.0f);

    rig.wait(500);
    rig.click("Lock cables");
    loadPluggedSound();
    EXPECT_EQ(rig.get("Out:Out3"), 4.0f);
    EXPECT_EQ(rig.get("In:Gate"), 2.0f);
}

}  // namespace FirstSteps_test
