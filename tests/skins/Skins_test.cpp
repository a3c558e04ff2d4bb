// The skins that ship: complete, legible, and every control works its own parameter.
#include "AM_View/Controls/captions/AM_View_Label.h"
#include "AM_View/Controls/captions/AM_View_ValueDisplay.h"
#include "AM_View/Controls/tables/AM_View_MidiAssignMenu.h"
#include "AM_View/Controls/tables/AM_View_PreferencesMenu.h"
#include "AM_View/core/AM_FontControl.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AudioModulesFrame/engine/AM_ControllerInput.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "ShippedSkin.h"
#include "support/EditionInstance.h"
#include "support/EditionPlayer.h"
#include "support/ShippedData.h"
#include "support/TestFiles.h"
#include "support/TraceText.h"

#include <fstream>
#include <gmock/gmock.h>
#include <regex>
#include <set>
#include <sstream>

namespace Skins_test {

std::string warningsIn(const std::string& trace) {
    const std::regex warning(
        "WARNING|ERROR|Error|ALERT|WOOOPS|wrong p|no target|Crazy|unavailable|"
        "has no |exceeds|will ignore|not loaded|not found");
    std::string found;
    std::istringstream lines(trace);
    for (std::string line; std::getline(lines, line);) {
        if (std::regex_search(line, warning))
            found += line + "\n";
    }
    return found;
}

class Skins : public ShippedSkin {
protected:
    std::string skinText() {
        const auto file = rig.dataFolder() / "Data/Scripts" / (GetParam().name + " Standard.txt");
        return readText(file);
    }

    std::string nameOf(const ParamInfo& info) {
        return std::string(rig.viewInterface().getModuleInfo(info.moduleID)->shortName) + ":" +
               std::string(info.shortName);
    }

    static vec2 cellOf(const AM_ViewControl& control, float index, float count, bool isUpright) {
        const AM_Rect& box = control.getBounds();
        const float share = (index + 0.5f) / count;
        return isUpright ? vec2{box.centre().x, box.y + box.height * share}
                         : vec2{box.x + box.width * share, box.centre().y};
    }

    // Holds the mouse button, since some controls spring back.
    void expectRise(const std::string& parameter, vec2 from, vec2 to) {
        const ParamInfo& info = rig.parameter(parameter);
        rig.set(parameter, info.minValue);
        rig.press(from);
        rig.moveTo(to);
        EXPECT_GT(rig.get(parameter), info.minValue) << parameter;
        rig.release();
        rig.tick(4);
    }

    void workSwitch(AM_ViewControl& control, const ParamInfo& info) {
        const float count = info.maxValue - info.minValue + 1;
        const AM_Rect box = control.getBounds();
        const bool isUpright = box.height > box.width;
        if (AM_Graphic* handle = control.getGraphic(2)) {
            EXPECT_EQ(isUpright ? box.height / handle->getHeight() : box.width / handle->getWidth(),
                      count);
        }
        std::vector<std::vector<AM_Pixel>> pictures;
        for (float index = 0; index < count; ++index) {
            rig.click(cellOf(control, index, count, isUpright));
            EXPECT_EQ(rig.get(nameOf(info)), info.minValue + index);
            pictures.push_back(rig.snapshot(box));
        }
        rig.set(nameOf(info), info.minValue);
        EXPECT_TRUE(rig.snapshot(box) == pictures.front() && pictures.front() != pictures.back());
    }

    void workDisplay(AM_ViewControl& control, const ParamInfo& info) {
        const std::string parameter = nameOf(info);
        const vec2 middle = control.getBounds().centre();
        if (info.kind == ParamKind::target) {
            rig.drag(middle, GetParam().edition == Edition::vantor5 ? "Glide:Amt" : "MIDI:Glide");
            EXPECT_GE(rig.get(parameter), 0);
        } else if (std::regex_search(parameter, std::regex("^Seq.:(Note|Type)"))) {
            expectRise(parameter, middle, middle - vec2{0, 30});
        } else {
            rig.set(parameter, info.minValue);
            rig.wheel(middle, 1);
            rig.wait(1000);
            EXPECT_GT(rig.get(parameter), info.minValue);
        }
    }

    // False for a control that only shows something.
    bool work(AM_ViewControl& control) {
        const std::string_view type = control.getTypeName();
        const AM_Rect box = control.getBounds();
        const vec2 middle = box.centre();
        const vec2 above = middle - vec2{0, 30};
        const auto parameterAt = [&](int port) { return control.getPort(port)->parameter; };
        if (type == "FaderBox16") {
            for (int port = 1; port <= 16; ++port) {
                const vec2 cell = cellOf(control, static_cast<float>(port - 1), 16, false);
                expectRise(nameOf(*parameterAt(port)), cell, cell);
            }
            return true;
        }
        if (control.getNumPorts() == 0 || !parameterAt(0))
            return false;
        const ParamInfo& info = *parameterAt(0);
        if (type == "Slider" && info.kind == ParamKind::integer)
            workSwitch(control, info);
        else if (type == "Display")
            workDisplay(control, info);
        else if (type == "Knob" || type == "Rotary Switch" || type == "Slider" || type == "XY")
            expectRise(nameOf(info), middle, above);
        else if (type == "Button On-Off")
            expectRise(nameOf(info), middle, middle);
        else
            return false;
        return true;
    }

    // Where the letters of a label are; fails where they don't fit.
    AM_Rect inkOf(const AM_FontControl& label) {
        AM_Context& context = *rig.viewMan().getContext();
        context.setFont(label.getFont());
        context.setFontSize(label.getFontSize());
        const AM_Rect box = label.getBounds();
        const float width = context.measureString(label.getLabelText().value_or(""));
        EXPECT_LE(width, box.width) << label.getName();
        const float indent = static_cast<float>(label.getFontAlignment()) * (box.width - width) / 2;
        return AM_Rect{box.x + indent, box.centre().y - label.getFontSize() / 2, width,
                       label.getFontSize()}
            .inset(1);
    }
};

TEST_P(Skins, LoadAndShowEveryPageWithoutAWarning) {
    std::filesystem::create_directory(std::filesystem::path(std::getenv("HOME")) / "Desktop");
    TraceText trace;
    rig.open();
    for (const std::string& page : pages())
        turnTo(page);
    EXPECT_EQ(warningsIn(trace.take()), "");
    EXPECT_EQ(rig.viewMan().getSizeInPixels(), (vec2{1200, 720}));

    // The editor passes over a name that it can't find in silence.
    const std::string script = skinText();
    const std::regex reference("name='(graphics|colours?)' id='[0-9]+' value='([^']*)'");
    for (std::sregex_iterator use(script.begin(), script.end(), reference), end; use != end;
         ++use) {
        const std::string name = use->str(2);
        EXPECT_TRUE(use->str(1) == "graphics"
                        ? rig.viewMan().resources().findGraphic(name) != nullptr
                        : rig.viewMan().resources().findColour(name) != nullptr)
            << name;
    }
}

TEST_P(Skins, TheMouseReachesEveryAutomatableParameter) {
    std::set<std::string> reached;
    for (const std::string& page : pages()) {
        turnTo(page);
        for (AM_ViewControl* control : controlsOf(page)) {
            SCOPED_TRACE(page + ", " + control->getName());
            if (!work(*control))
                continue;
            for (const AM_Port& port : control->getPorts()) {
                if (port.parameter)
                    reached.insert(nameOf(*port.parameter));
            }
        }
        EXPECT_TRUE(rig.isPictureCurrent()) << page;
    }
    const AM_View_Interface& engine = rig.viewInterface();
    for (int index = 0; index < engine.getNumPublishedParameters(); ++index) {
        const std::string name = nameOf(*engine.getParamInfo(AM_HostIndex(index)));
        EXPECT_TRUE(reached.contains(name)) << name;
    }
}

TEST_P(Skins, TheFiltersPeakRisesWithTheResonanceAboveTheCutoff) {
    rig.open();
    const AM_ViewControl& pad = rig.control("Filter pad");
    const std::string cutoff = nameOf(*pad.getParamInfo(0));
    const std::string resonance = nameOf(*pad.getParamInfo(1));
    const vec2 underTheTip = pad.getBounds().centre() - vec2{4, 18};
    const auto colourAt = [&](float cutoffValue, float resonanceValue) {
        rig.set(cutoff, cutoffValue);
        rig.set(resonance, resonanceValue);
        rig.tick(2);
        EXPECT_TRUE(rig.isPictureCurrent());
        return rig.pixel(underTheTip);
    };
    const uint32_t empty = colourAt(50, 0);
    EXPECT_NE(colourAt(50, 100), empty);
    EXPECT_EQ(colourAt(0, 100), empty);

    const AM_Rect& box = pad.getBounds();
    EXPECT_NE(rig.viewMan().tree().findControlAt({box.right() + 4, box.bottom() + 4}),
              &rig.control("Filter peak"));
}

TEST_P(Skins, NoLabelIsCutOrMeetsAnotherAtAnySize) {
    for (const float scale : {0.5f, 1.0f, 1.5f, 2.0f}) {
        rig.run([&] { rig.viewMan().setScale(scale); });
        for (const std::string& page : pages()) {
            SCOPED_TRACE(page + " at " + std::to_string(scale));
            turnTo(page);
            std::vector<AM_Rect> inks;
            for (const AM_ViewControl* control : controlsOf(page)) {
                if (!std::string_view(control->getName()).starts_with("Text "))
                    continue;
                const AM_Rect ink = inkOf(dynamic_cast<const AM_FontControl&>(*control));
                EXPECT_TRUE(std::ranges::none_of(inks, [&](auto& other) {
                    return other.meets(ink);
                })) << control->getName();
                inks.push_back(ink);
            }
        }
    }
}

TEST_P(Skins, TheKeyboardPlaysAndLightsItsKeys) {
    const AM_Rect keys = rig.control("Keys").getBounds();
    const vec2 secondC{keys.x + 7.5f * 16, keys.bottom() - 10};
    const uint32_t atRest = rig.pixel(secondC);
    rig.press(secondC);
    rig.render();
    EXPECT_EQ(rig.get("MIDI:RNote"), 48);
    EXPECT_NE(rig.pixel(secondC), atRest);
    rig.release();
    rig.render();
    EXPECT_EQ(rig.pixel(secondC), atRest);
}

TEST_P(Skins, SettingsStayThroughALoadAndGoWithATab) {
    turnTo("Settings");
    AM_AudioMan& engine = rig.player().engine;
    engine.states().setStateInfo(std::string(engine.states().getStateInfo()), LoadMode::preset);
    rig.render();
    EXPECT_TRUE(isShown("Settings"));

    turnTo("Sound");  // the one that was chosen before
    EXPECT_FALSE(isShown("Settings"));
    turnTo("Settings");
    rig.click("Settings");
    EXPECT_FALSE(isShown("Settings"));
}

TEST_P(Skins, AProjectReopensWithItsPageAndSize) {
    const std::string page = GetParam().tabs.back();
    turnTo(page);
    rig.user().choose("120% - 1440 x 864");
    rig.rightClick({4, 300});
    const std::string project = rig.player().engine.states().getStateInfo();

    EditorRig reopened(EditorRig::shippedSkin, {.edition = GetParam().edition, .opens = false});
    ASSERT_TRUE(reopened.player().engine.states().setStateInfo(project, LoadMode::fullState));
    reopened.open();
    EXPECT_TRUE(reopened.control(page + " page").isVisible());
    EXPECT_EQ(reopened.viewMan().getScale(), 1.2f);
}

TEST_P(Skins, APageThatAControlHasRevealedStays) {
    AM_ViewControl& page = rig.control(GetParam().tabs.back() + " page");
    rig.run([&] { page.ensureVisible(); });
    rig.run([&] { rig.viewInterface().updateAllControls(); });
    EXPECT_TRUE(page.isVisible());
    turnTo(GetParam().tabs.front());
    EXPECT_FALSE(page.isVisible());
}

TEST_P(Skins, SettingsAndPresetsTakeEachOthersPlace) {
    turnTo("Presets");
    turnTo("Settings");
    EXPECT_FALSE(isShown("Presets"));
    turnTo("Presets");
    EXPECT_FALSE(isShown("Settings"));
}

TEST_P(Skins, TheLogoOpensTheHelpMenu) {
    rig.click({60, 32});
    EXPECT_THAT(rig.user().menuLines(), testing::Contains("Install Soundset..."));
}

TEST_P(Skins, ASoundWithoutNotesShowsNone) {
    rig.user().choose("init");
    rig.click("Preset name");
    turnTo("Presets");
    rig.tick();
    const std::set<std::string> notes{"Description", "Usage"};
    int numNotes = 0;
    forEachViewControl(rig.control("_PresetInspectorView").getFirstControl(),
                       [&](AM_ViewControl& control) {
                           auto* label = dynamic_cast<AM_View_Label*>(&control);
                           if (label && notes.contains(label->getName())) {
                               EXPECT_THAT(label->layoutTextLines(*rig.viewMan().getContext()),
                                           testing::IsEmpty());
                               ++numNotes;
                           }
                       });
    EXPECT_EQ(numNotes, 2);
}

TEST_P(Skins, ACopyWithAnotherAccentCanBeChosenAsATheme) {
    const std::string file = "Scripts/" + GetParam().name + ".txt";
    const std::string copy = std::regex_replace(
        skinText(), std::regex("name='Accent' rgba='[0-9A-F]+'"), "name='Accent' rgba='00FF00FF'");
    writeText(rig.dataFolder() / "Support/Themes/Green" / file, copy);
    rig.open();
    const auto chooseTheme = [&](const char* theme) {
        turnTo("Settings");
        rig.user().choose(theme);
        rig.click({320, 198});  // the third row
        rig.tick();
    };
    const auto isLogoGreen = [&] { return rig.pixel({22, 32}) == 0x00FF00FFu; };
    const float output = rig.get("main:CcOp");
    rig.dragBy(rig.control("main:CcOp").getBounds().centre(), {0, 20});
    const float turned = rig.get("main:CcOp");
    chooseTheme("Green");
    EXPECT_TRUE(isLogoGreen());
    rig.click("UndoButton");
    EXPECT_EQ(rig.get("main:CcOp"), output);
    rig.click("RedoButton");
    EXPECT_EQ(rig.get("main:CcOp"), turned);
    rig.open();
    EXPECT_TRUE(isLogoGreen());
    chooseTheme("Standard");
    EXPECT_FALSE(isLogoGreen());
}

INSTANTIATE_TEST_SUITE_P(Editions, Skins, testing::ValuesIn(skinCases));

TEST(SkinSources, EachCanBeDraggedIntoTheMatrix) {
    for (const Edition edition : {Edition::vantor1, Edition::vantor5}) {
        EditorRig rig(EditorRig::shippedSkin, {.edition = edition});
        std::set<float> sources;
        AM_ViewControl& strip = rig.control("Bottom strip");
        for (AM_ViewControl& control : strip.subControls()) {
            if (control.getTypeName() != "ModAssigner")
                continue;
            EXPECT_TRUE(strip.getBounds().contains(control.getBounds()))
                << control.getName() << " has no room in the strip";
            for (const std::string slot : {"MM1", "MM2", "MM3", "MM4"})
                rig.set(slot + ":Source", 0);
            rig.set("MM1:Dest1", -1);
            rig.drag(control, "Filter:Cutoff");
            EXPECT_EQ(rig.get("MM1:Dest1"), rig.parameter("Filter:Cutoff").ParamID);
            EXPECT_GT(rig.get("MM1:Source"), 0) << control.getName();
            EXPECT_TRUE(sources.insert(rig.get("MM1:Source")).second) << control.getName();
        }
        EXPECT_GE(sources.size(), 14u);
    }
}

TEST(SkinSources, AModulatedKnobShowsItWhicheverSourceIsChosen) {
    EditorRig rig(EditorRig::shippedSkin);
    const AM_Rect knob = rig.control("Filter:Reso").getBounds();
    const auto plain = rig.snapshot(knob);
    rig.set("MM1:Dest1", static_cast<float>(rig.parameter("Filter:Reso").ParamID));
    rig.tick(2);
    const auto modulated = rig.snapshot(knob);
    EXPECT_FALSE(modulated == plain);
    EXPECT_TRUE(rig.isPictureCurrent());
    rig.open();
    rig.tick(2);
    EXPECT_TRUE(rig.snapshot(knob) == modulated) << "also in a project that is opened again";
    rig.dragBy(vec2{knob.x + 0.91f * knob.width, knob.y + 0.09f * knob.height}, {0, -20});
    EXPECT_GT(rig.get("MM1:Depth1"), 0) << "the dot is there to be dragged";
    EXPECT_EQ(rig.get("Filter:Reso"), 0);
    rig.click({4, 300});
    rig.set("MM1:Source", 0);
    rig.tick(2);
    EXPECT_TRUE(rig.snapshot(knob) == plain);
}

TEST(SkinSources, AFifthModulationIsRefusedAloud) {
    EditorRig rig(EditorRig::shippedSkin);
    for (const std::string slot : {"MM1", "MM2", "MM3", "MM4"}) {
        rig.set(slot + ":Source", 1);
        rig.set(slot + ":Dest1", static_cast<float>(rig.parameter("Filter:Reso").ParamID));
    }
    rig.drag("Source LFO", "Filter:Cutoff");
    EXPECT_THAT(rig.user().menuLines(),
                testing::ElementsAre("All 4 modulations are in use [disabled]"));
}

TEST(SkinPatterns, StepsBeyondTheEndAreShadedAndCanStillBeEdited) {
    EditorRig rig(EditorRig::shippedSkin);
    rig.click("Text Play");
    rig.set("Seq1:NumStps", 32);
    rig.tick(2);
    const AM_Rect played = rig.control("Seq1:Type16").getBounds();
    const AM_Rect left = rig.control("Seq1:Type17").getBounds();
    const auto playedBefore = rig.snapshot(played);
    const auto leftBefore = rig.snapshot(left);
    rig.set("Seq1:NumStps", 16);
    rig.tick(2);
    EXPECT_TRUE(rig.snapshot(played) == playedBefore);
    EXPECT_FALSE(rig.snapshot(left) == leftBefore);
    const float gate = rig.get("Seq1:Type17");
    rig.click(left.centre());
    EXPECT_NE(rig.get("Seq1:Type17"), gate);
}

TEST(SkinWords, TheTopBarAndTheMixerSayWhatTheControlsSay) {
    EditorRig rig(EditorRig::shippedSkin);
    const auto read = [&](const char* control) {
        rig.moveTo(control);
        const AM_ViewInfoLine& line =
            rig.viewMan().infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
        return line.getSource() + ": " + line.getLabel() + " " + line.getValueText();
    };
    EXPECT_EQ(read("LFO:NoDC"), "LFO: Centred Off");
    EXPECT_EQ(read("FltrIC:Chip"), "Filter: Circuit Crispy");
    const auto& caption = rig.control<AM_View_ValueDisplay>("MIX:NoiFB value");
    EXPECT_EQ(caption.formatValueText(), "Noise");
    rig.set("MIX:NoiFB", 1);
    EXPECT_EQ(caption.formatValueText(), "Feedback");
}

TEST(SkinEffects, TheChainSwitchesAndMovesItsEffectsAndTheCurveItsBands) {
    const std::pair<Edition, const char*> cases[] = {{Edition::vantor1, "Zura"},
                                                     {Edition::vantor5, "Zavuve"}};
    for (const auto& [edition, first] : cases) {
        SCOPED_TRACE(first);
        EditorRig rig(EditorRig::shippedSkin, {.edition = edition});
        rig.click("Text Effects");
        const auto lamps = [&] {
            rig.render();
            std::string lit;
            for (const char* lamp : {first, "Vadazod", "VorA", "Devava", "ZazoRar"})
                lit += rig.player().get("FXGrid", lamp) > 0 ? '*' : '-';
            return lit;
        };
        const vec2 top{88, 140};
        const vec2 bottom{88, 492};
        const std::string atFirst = lamps();
        const std::string switched = (atFirst[0] == '*' ? '-' : '*') + atFirst.substr(1);
        rig.click(top);
        EXPECT_EQ(lamps(), switched);
        rig.drag(top, bottom);
        EXPECT_EQ(lamps(), switched);
        rig.click(bottom);
        EXPECT_EQ(lamps(), atFirst);

        const AM_Rect curve = rig.control("Equaliser curve").getBounds();
        for (const std::string band : {"VorA:Bass", "VorA:Mid", "VorA:High"}) {
            rig.set(band + "G", 0);
            rig.dragBy({curve.x + 10 + 2 * rig.get(band + "F"), curve.centre().y}, {0, -20});
            EXPECT_NEAR(rig.get(band + "G"), 10, 1) << band;
        }
    }
}

TEST(SkinEffects, TheResonatorsCurveShowsAndSetsWhatIsHeard) {
    EditorRig rig(EditorRig::shippedSkin);
    rig.click("Text Effects");
    const AM_Rect curve = rig.control("Equaliser curve").getBounds();
    auto picture = rig.snapshot(curve);
    const auto expectNewPicture = [&] {
        EXPECT_FALSE(std::exchange(picture, rig.snapshot(curve)) == picture);
    };
    rig.click("Text Resonator");
    expectNewPicture();
    for (const std::string band : {"VorA:Bass", "VorA:Mid", "VorA:High"}) {
        SCOPED_TRACE(band);
        const vec2 handle{curve.x + 10 + 2 * rig.get(band + "F"), curve.centre().y};
        rig.dragBy(handle, {0, -27});
        EXPECT_NEAR(rig.get(band + "Vol"), 75, 1);
        EXPECT_EQ(rig.get(band + "G"), 0);
        expectNewPicture();
        const float resonance = rig.get("VorA:Q/Res");
        rig.dragBy(handle - vec2{0, 27}, {0, -20}, AM_Modifier::secondary);
        EXPECT_EQ(rig.get("VorA:Q/Res"), resonance + 20);
        expectNewPicture();
    }
    rig.rightClick(curve.position() + vec2{4, 4});
    EXPECT_THAT(rig.user().menuLines(), testing::ElementsAre("Copy", "Paste [disabled]", "-",
                                                             "Clear", "-", "EQ", "Resonator [x]"));
}

TEST(SkinMarks, ALockAndAStepToUndoShow) {
    EditorRig rig(EditorRig::shippedSkin);
    const AM_Rect knob = rig.control("Filter:Reso").getBounds();
    const auto withoutStep = rig.snapshot(rig.control("UndoButton").getBounds());
    rig.dragBy(knob.centre(), {0, -20});
    EXPECT_TRUE(rig.snapshot(rig.control("UndoButton").getBounds()) != withoutStep);
    rig.click("UndoButton");
    EXPECT_EQ(rig.get("Filter:Reso"), 0);

    const AM_Rect number{knob.x, knob.bottom(), knob.width, 16};
    const auto withoutLock = rig.snapshot(number);
    rig.takeHostCalls();
    rig.user().choose("Lock");
    rig.rightClick(knob.centre());
    EXPECT_EQ(rig.pixel({knob.centre().x - 5, knob.bottom() - 3}), 0xF5CD6BFFu);
    EXPECT_TRUE(rig.snapshot(number) == withoutLock) << "the number stays legible";
    EXPECT_THAT(rig.takeHostCalls(), testing::IsEmpty()) << "a menu holds no automation";
}

TEST(SkinMarks, TheTopBarFollowsTheTouchedControlUntilItsTimeIsUp) {
    EditorRig rig(EditorRig::shippedSkin);
    const auto shownAt = [&](float cutoff) {
        rig.set("Filter:Cutoff", cutoff);
        rig.tick();
        return rig.snapshot(rig.control("Preset name").getBounds());
    };
    const auto presetName = shownAt(20);
    rig.dragBy("Filter:Cutoff", {0, -20});
    const auto low = shownAt(20);
    EXPECT_TRUE(low != presetName);
    EXPECT_TRUE(shownAt(90) != low);
    EXPECT_TRUE(shownAt(20) == low);
    rig.tick(100);
    EXPECT_TRUE(shownAt(90) == presetName);
}

TEST(SkinTunings, TheScalesThatShipCanBeChosen) {
    EditorRig rig(EditorRig::shippedSkin, {.opens = false});
    copyShipped("Tunefiles", rig.dataFolder());
    rig.open();
    rig.click("Text Matrix");
    // Semitones from middle C up to the E.
    const std::pair<const char*, float> thirds[] = {{"Just intonation", 3.863f},
                                                    {"Equal temperament", 4.0f},
                                                    {"Quarter-comma meantone", 3.863f}};
    for (const auto& [scale, third] : thirds) {
        rig.user().choose(scale);
        rig.rightClick("Tune:MTunN");
        const auto table =
            rig.viewInterface()
                .getParameterValuePointer(static_cast<int>(rig.parameter("Tune:MTunT").ParamID))
                .as<std::array<float, 128>>();
        ASSERT_TRUE(table);
        EXPECT_NEAR((*table)[64] - (*table)[60], third, 0.001f) << scale;
        EXPECT_NEAR((*table)[69], 69, 0.001f) << scale;
    }
}

TEST(SkinSettings, DeleteAllAsksFirst) {
    EditorRig rig(EditorRig::shippedSkin);
    const auto movesCutoff = [&] {
        rig.set("Filter:Cutoff", 0);
        for (const uint8_t position : {uint8_t{64}, uint8_t{127}}) {
            rig.render();
            rig.player().engine.controllers().handleMidiLearn(0, 74, position, 0);
            rig.render(0.5);
        }
        return rig.get("Filter:Cutoff") > 0;
    };
    rig.user().choose("MIDI Learn");
    rig.rightClick("Filter:Cutoff");
    ASSERT_TRUE(movesCutoff());
    rig.click("Settings");
    for (const bool deletes : {false, true}) {
        const auto& table = rig.control<AM_View_MidiAssignMenu>("MidiAssignMenu");
        rig.click(table.getButtonBounds(AM_View_MidiAssignMenu::deleteAllButton).centre());
        ASSERT_TRUE(rig.control("Delete all question").isVisible());
        rig.click(deletes ? "Delete all" : "Keep all");
        rig.render();
        EXPECT_FALSE(rig.control("Delete all question").isVisible());
        EXPECT_EQ(movesCutoff(), !deletes);
    }
}

TEST(SkinSettings, EveryPreferenceDoesSomething) {
    for (const Edition edition : {Edition::vantor1, Edition::vantor1M}) {
        EditorRig rig(EditorRig::shippedSkin, {.edition = edition});
        rig.click("Settings");
        std::set<std::string> names;
        for (const auto& group :
             rig.control<AM_View_PreferencesMenu>("Preference list").getGroups())
            for (const auto& row : group.rows)
                names.insert(row.name);
        EXPECT_FALSE(names.contains("Brightness")) << "it is for bitmaps";
        for (const char* name :
             {"High quality in new instances", "Default for Control A", "Default for Control B"})
            EXPECT_EQ(names.contains(name), edition == Edition::vantor1) << name;
    }
}

TEST(SkinSettings, ASkinWithoutThemGetsTheSeparateOnes) {
    EditorRig shipped(EditorRig::shippedSkin, {.opens = false});
    EditorRig rig(Skin::page(1200, 720));
    TraceText trace;
    rig.run([&] { rig.viewMan().options().showPreferencesPane(); });
    EXPECT_EQ(warningsIn(trace.take()), "");
    EXPECT_TRUE(rig.control("Preference list").isVisible());
    EXPECT_TRUE(rig.control("MidiAssignMenu").isVisible());
}

}  // namespace Skins_test
