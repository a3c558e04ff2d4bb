// Values between controls, engine and host.
#include "AM_View/core/AM_View_Interface.h"

#include "AM_View/editor/AM_Hosted_View_Interface.h"
#include "AM_View/interface/Probe.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"
#include "AudioModulesFrame/formats/Vst2File.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "support/ShippedData.h"

#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <numeric>

namespace AM_View_Interface_test {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

// The list must hold exactly these three calls, so a second edit or a nested begin also fails the
// match.
const auto isOneGesture = ElementsAre(StartsWith("begin"), StartsWith("edit"), StartsWith("end"));

// The fixture opens an editor on an engine inside a rig that records what the host is told. Tests
// change a value on one side, let the rig tick so that it travels, and then compare the engine,
// the probes standing in for controls, and the recorded host calls.
class ViewInterface : public testing::Test {
protected:
    // Reads the engine directly and not through the editor, so it shows that an edit has really
    // arrived there.
    float inEngine(AM_ParamIndex index) const {
        return engine.parameters().getParameterValue(index);
    }

    explicit ViewInterface(Edition edition = Edition::vantor1) : rig(Skin::page(), {edition}) {
        // Opening the editor may itself cause host calls. The ticks let these happen and the next
        // line drops them, so each test starts with an empty list.
        rig.tick(10);
        rig.takeHostCalls();
    }

    // The rig must stay the first member, because the three below are initialised from it in order
    // of declaration.
    EditorRig rig;
    AM_View_Interface& editor = rig.viewInterface();
    AM_AudioMan& engine = rig.player().engine;
    const AM_ParamIndex cutoff = indexOf(rig, "VCF:Cutoff");
};

TEST_F(ViewInterface, AnEditReachesEngineHostAndEveryControlOnce) {
    Probe& first = addProbe(rig, cutoff);
    Probe& second = addProbe(rig, cutoff);
    // Gestures nest: two begins and two ends reach the host as a single pair.
    editor.notifyHostParameterChange(cutoff, true);
    editor.notifyHostParameterChange(cutoff, true);
    editor.view_setParameter(cutoff, 20.0f);
    editor.view_setParameter(cutoff, 30.0f);
    editor.notifyHostParameterChange(cutoff, false);
    editor.notifyHostParameterChange(cutoff, false);
    rig.tick(2);

    EXPECT_EQ(inEngine(cutoff), 30.0f);
    // The host gets one edit for the two values, while each control is shown both.
    EXPECT_THAT(rig.takeHostCalls(), isOneGesture);
    EXPECT_THAT(first.take(), ElementsAre("20.0", "30.0"));
    EXPECT_THAT(second.take(), ElementsAre("20.0", "30.0"));
}

TEST_F(ViewInterface, OnlyAModuleThatExistsIsSelected) {
    const ModuleInfo& module = *editor.getModuleInfo(editor.getParamInfo(cutoff)->moduleID);
    const auto select = [&](std::string_view name) {
        editor.setSelectedModule(name, 7);
        return std::pair(editor.getSelectedModule().id, editor.getSelectedModule().extra);
    };
    EXPECT_EQ(select(module.shortName), std::pair(static_cast<int>(module.moduleID), 7u));
    // An unknown name clears the id but keeps the extra number, whereas an empty name clears both.
    EXPECT_EQ(select("Nothing"), std::pair(-1, 7u));
    EXPECT_EQ(select(""), std::pair(-1, 0u));
}

TEST_F(ViewInterface, ANativePresetChangeShowsEveryValueAgain) {
    Probe& probe = addProbe(rig, cutoff);
    rig.run([&] { editor.nativePresetChanged("Bass"); });
    rig.tick(2);
    // No value was edited and joining alone leaves no note on a probe, so whatever is noted here
    // comes from the preset change.
    EXPECT_THAT(probe.take(), Not(IsEmpty()));
}

TEST_F(ViewInterface, TheHostHearsOfPublishedEditsWithinGesturesAndWithoutALock) {
    // This edit causes no host call: the list is still empty inside the scope, and the one gesture
    // after it belongs to the cutoff.
    editor.view_setParameter(indexOf(rig, "PCore:Swing"), 20.0f);
    {
        const AM_EditorScope scope(&engine);
        editor.view_setParameter(cutoff, 20.0f);
        EXPECT_THAT(rig.takeHostCalls(), IsEmpty());
        // The function runs once the scope has ended. It enters a scope on a second thread and
        // waits for it, so the test would hang if this thread still held the lock at that time.
        AM_EditorScope::afterwards([&] {
            std::async(std::launch::async, [&] { const AM_EditorScope other(&engine); }).get();
        });
    }
    EXPECT_THAT(rig.takeHostCalls(), isOneGesture);

    // The gesture is left open on purpose. Closing the editor has to end it, or the host would
    // keep a begin without an end.
    editor.notifyHostParameterChange(cutoff, true);
    rig.close();
    EXPECT_THAT(rig.takeHostCalls(), ElementsAre(StartsWith("begin"), StartsWith("end")));
}

TEST_F(ViewInterface, WhatTheEngineHasComesBackWithoutAnEcho) {
    Probe& probe = addProbe(rig, cutoff);
    // The change starts in the engine, as if from automation. The control must show it, but the
    // host must not hear of it as an edit.
    engine.parameters().setParameterValueFromAnyThread(cutoff, 11.0f);
    rig.tick(2);
    EXPECT_THAT(probe.take(), ElementsAre("11.0"));
    EXPECT_THAT(rig.takeHostCalls(), IsEmpty());

    // A control that joins between two ticks, while the value goes there and back.
    engine.parameters().setParameterValueFromAnyThread(cutoff, 12.0f);
    Probe& late = addProbe(rig, cutoff);
    // The last value shown was 11, so comparing against that alone would find no change and leave
    // the late control at 12.
    engine.parameters().setParameterValueFromAnyThread(cutoff, 11.0f);
    rig.tick();
    EXPECT_EQ(late.getValue(), 11.0f);

    // Values above the range end at maxValue, which the control is shown too.
    editor.view_setParameter(cutoff, 1e6f);
    rig.tick();
    EXPECT_EQ(probe.getValue(), editor.getParamInfo(cutoff)->maxValue);
}

TEST_F(ViewInterface, AParameterHasSixteenPlaces) {
    std::vector<Probe*> probes;
    // The comparison includes maximumControls, so 17 probes ask for 16 places and the last one is
    // left without a parameter.
    for (int i = 0; i <= AM_View_Interface::maximumControls; ++i)
        probes.push_back(&addProbe(rig, cutoff));
    EXPECT_EQ(probes.back()->getParamInfo(0), nullptr);

    // Moving the fourth probe to another parameter frees its place, and the probe that was refused
    // then takes that same place, index 3.
    probes[3]->connectParameterPort(0, editor.findParameterByName("PCore", "Swing"));
    probes.back()->connectParameterPort(0, editor.getParamInfo(cutoff));
    const std::vector<AM_Port*> ports = editor.getConnectedControls(cutoff);
    ASSERT_EQ(ports.size(), 16u);
    EXPECT_EQ(ports[3]->owner, probes.back());
}

TEST_F(ViewInterface, ParametersAreCountedByKindAndModule) {
    const uint32_t filter = editor.getParamInfo(cutoff)->moduleID;
    const auto count = [&](std::vector<ParamKind> kinds) {
        return editor.countParametersOfKinds(kinds);
    };
    const auto knobs = count({ParamKind::continuous});
    EXPECT_GT(knobs.perModule.at(filter), 1);
    // Every parameter counted belongs to a module, so the counts per module add up to the total.
    EXPECT_EQ(std::reduce(knobs.perModule.begin(), knobs.perModule.end()), knobs.total);
    // A parameter has a single kind, so the count for two kinds is the sum of the two counts.
    EXPECT_EQ(count({ParamKind::continuous, ParamKind::integer}).total,
              knobs.total + count({ParamKind::integer}).total);
    EXPECT_EQ(count({}).total, 0);
}

TEST_F(ViewInterface, HostileEditsChangeNothing) {
    Probe& probe = addProbe(rig, cutoff);
    // The state text is compared as a whole at the end, which also catches a change to a parameter
    // the test does not name.
    const std::string before = editor.getModuleStateInfo();
    // Three mismatches follow: an empty value, a text for a number, and a number for a parameter
    // that holds text.
    editor.view_setParameter(cutoff, AM_PortValue());
    editor.view_setParameter(cutoff, AM_PortValue::text("text"));
    editor.view_setParameter(indexOf(rig, "PCore:PFile"), 1.0f);
    // Valid indices run from 0 to the count less one, so these are the nearest ones outside on
    // either side.
    for (const int index : {-1, editor.getNumParameters()}) {
        editor.view_setParameter(index, 1.0f);
        editor.extern_setParameter(index, 1.0f);
        EXPECT_FALSE(editor.getParameterValuePointer(index));
    }
    EXPECT_EQ(editor.getModuleStateInfo(), before);
    EXPECT_THAT(probe.take(), IsEmpty());
    EXPECT_THAT(rig.takeHostCalls(), IsEmpty());
}

TEST_F(ViewInterface, TextsAreCutAtACharacterUnlessTheyGrow) {
    const int name = indexOf(rig, "PCore:PFile");
    // The text is 64 bytes, as the last character takes two. That character does not fit, and
    // cutting at 63 would split it, so the text ends after 62.
    editor.setStringParameter(*editor.getParamInfo(name), std::string(62, 'a') + "\xC3\xA4");
    EXPECT_EQ(editor.getStringParameter(name), std::string(62, 'a'));

    // This parameter grows with its text, so all 3000 characters must reach the engine, the
    // control and the state.
    const int description = indexOf(rig, "PCore:MetaD");
    Probe& probe = addProbe(rig, description);
    const std::string story(3000, 'b');
    editor.setStringParameter(*editor.getParamInfo(description), story);
    rig.tick(2);
    EXPECT_EQ(editor.getStringParameter(description), story);
    EXPECT_THAT(probe.take(), ElementsAre(story));
    EXPECT_THAT(editor.getModuleStateInfo(), HasSubstr(story));
}

TEST_F(ViewInterface, AStateOfTheHostReachesControlsAndSparesLocks) {
    const int author = indexOf(rig, "PCore:MetaA");
    const AM_ParamIndex output = indexOf(rig, "main:CcOp");
    editor.setStringParameter(*editor.getParamInfo(author), "Ann");
    editor.view_setParameter(cutoff, 20.0f);
    // The state is taken with author "Ann" and cutoff 20. Everything below differs from it, so
    // loading it has visible work to do.
    const std::string state = editor.getModuleStateInfo();

    editor.setStringParameter(*editor.getParamInfo(author), "Bob");
    editor.view_setParameter(cutoff, 30.0f);
    editor.view_setParameter(output, 40.0f);
    // The lock comes after the edit to 40 and before the load, so the 40 must survive a state that
    // was saved earlier.
    editor.lockParameter(*editor.getParamInfo(output), true);
    EXPECT_TRUE(editor.getParamInfo(output)->hasFlag(ParamFlag::locked));
    Probe& text = addProbe(rig, author);
    Probe& number = addProbe(rig, cutoff);
    rig.tick();

    engine.states().setStateInfo(state, LoadMode::preset);
    rig.tick();
    EXPECT_THAT(text.take(), Contains("Ann"));
    EXPECT_EQ(number.getValue(), 20.0f);
    EXPECT_EQ(inEngine(output), 40.0f);
}

TEST_F(ViewInterface, AModulesStateTouchesThatModuleAlone) {
    const AM_ParamIndex output = indexOf(rig, "main:CcOp");
    const std::string filter =
        editor.getModuleInfo(editor.getParamInfo(cutoff)->moduleID)->longName;
    editor.view_setParameter(cutoff, 20.0f);
    // The part after the slash does not matter here: the state is that of the filter alone,
    // without the output's CcOp.
    const std::string ofFilter = editor.getModuleStateInfo(filter + "/Shapes");
    const std::string whole = editor.getModuleStateInfo();
    EXPECT_THAT(ofFilter, Not(HasSubstr("CcOp=")));

    editor.view_setParameter(cutoff, 30.0f);
    editor.view_setParameter(output, 40.0f);
    EXPECT_THAT(editor.getModuleStateInfo("No Module"), IsEmpty());
    // The whole state holds cutoff 20, but with an unknown module name nothing is loaded and the
    // cutoff stays at 30.
    EXPECT_FALSE(editor.setModuleStateInfo(whole, "No Module"));
    EXPECT_EQ(inEngine(cutoff), 30.0f);

    Probe& probe = addProbe(rig, cutoff);
    std::vector<AM_HostNotification> heard;
    engine.mainThread().setHostCallback(
        [&](AM_HostNotification code, int32_t) { heard.push_back(code); });
    EXPECT_TRUE(editor.setModuleStateInfo(ofFilter, filter));
    // The callback refers to the local list, so it is removed before that list goes out of scope.
    engine.mainThread().setHostCallback({});
    // There is no tick since the state was set, so the control must have been updated within that
    // call.
    EXPECT_EQ(probe.getValue(), 20.0f);
    EXPECT_EQ(inEngine(output), 40.0f);
    EXPECT_EQ(inEngine(indexOf(rig, "PCore:SelMod")), 0.0f);
    EXPECT_THAT(heard, Contains(AM_HostNotification::valuesChanged));
}

TEST_F(ViewInterface, TheProgramFileHoldsTheState) {
    const std::string file = editor.makeProgramFileImage();
    const std::optional<Vst2File> read = readVst2File(file);
    // This has to be an ASSERT, as the lines below read through the optional.
    ASSERT_TRUE(read && read->isComplete && !read->isBank);
    EXPECT_EQ(read->state, editor.getModuleStateInfo());
    // A header of 60 bytes stands before the state text.
    EXPECT_EQ(file.size(), read->state.size() + 60);
    EXPECT_EQ(file.substr(16, 4), "Xk_1");
    // The size field is big-endian and leaves out the first 8 bytes of the file; its lower two
    // bytes are checked. A state of 940 bytes makes a file of 1000, so 992 or 0x03E0 is stored as
    // 03 and E0. The uint8_t casts keep bytes above 0x7F from turning negative.
    EXPECT_EQ(size_t{uint8_t(file[6])} << 8 | uint8_t(file[7]), (file.size() - 8) & 0xFFFF);
    EXPECT_THAT(editor.getRackExtensionPatch(), IsEmpty());
}

TEST_F(ViewInterface, TheHostFollowsTheEditorsSizeAndIsNotAskedBack) {
    // A size that comes from the host must not be sent back as a resize request, or the two could
    // go on answering each other. The request below starts in the editor, so the host does hear of
    // it.
    EXPECT_TRUE(static_cast<AM_Hosted_View_Interface&>(editor).followHostSize({500, 300}));
    rig.tick(10);
    EXPECT_THAT(rig.takeHostCalls(), IsEmpty());
    editor.requestResize(640.0f, 480.0f);
    EXPECT_THAT(rig.takeHostCalls(), ElementsAre("resize 640x480"));
    EXPECT_EQ(rig.window().bounds.width, 640);
}

// The same fixture on the vantor5 edition, whose module list has the entries with a source and
// destinations that the test below needs.
struct PolyphonicViewInterface : ViewInterface {
    PolyphonicViewInterface() : ViewInterface(Edition::vantor5) {}
};

TEST_F(PolyphonicViewInterface, ControlsHearWhenASourceComesIntoUse) {
    ASSERT_FALSE(editor.getModuleList().empty());
    const AM_MatrixSlot slot = editor.getModuleList().front();
    const AM_ParamIndex source = indexOf(rig, std::string(slot.moduleName) + ":Source");
    EXPECT_NE(editor.findParameterByName(slot.moduleName, "Dest1"), nullptr);

    Probe& probe = addProbe(rig);
    // The flag must be set before the update, or this probe would not note the sources.
    probe.hearsSources = true;
    // Reports every source with its state, as a note made of the name and " 1" or " 0".
    editor.updateModulatorsInUse(true);
    const Notes all = probe.take();
    const auto unused = std::ranges::find_if(all, [](auto& note) { return note.ends_with(" 0"); });
    ASSERT_NE(unused, all.end());
    // Drops the two characters " 0", so that the same name can be looked for with " 1".
    const std::string name = unused->substr(0, unused->size() - 2);

    // The source parameter holds the modulator's index as a number. It is set in the engine, so
    // the editor learns of it only with the ticks.
    engine.parameters().setParameterValue(source, float(editor.findModulatorIndex(name)));
    rig.tick(2);
    EXPECT_THAT(probe.take(), Contains(name + " 1"));
}

// The engine is built by hand here, without the rig, because the pad layout has to be set before
// engage.
TEST(XYPadTargets, AssigningATargetTwiceReleasesIt) {
    const OwnDataFolder dataFolder;
    Vantor1_AudioMan engine(static_cast<uint32_t>(Edition::vantor1));
    engine.setXYPadLayout(2, 2);
    engine.engage();
    AM_Base_View_Interface editor(engine);
    AM_Editor opened(editor, engine.mainThread().getEventLoop());
    const int cutoff = engine.parameters().getParameterIndex("VCF", "Cutoff");
    const ParamInfo& info = *editor.getParamInfo(cutoff);
    // The layout of 2 by 2 accounts for both counts: two complex parameters, the first named "X1",
    // and two modulation targets.
    ASSERT_EQ(editor.countComplexParameters(), 2);
    EXPECT_STREQ(editor.nextComplexParameterName(), "X1");
    ASSERT_EQ(editor.getNumModulationTargets(), 2);

    editor.view_setParameter(cutoff, 20.0f);
    editor.assignModulationTarget(1, cutoff);
    EXPECT_EQ(editor.getModulationTarget(1, 0), cutoff);
    // The two amounts are distances from the current value to the ends of the range. With the
    // cutoff at 20, adding max - 20 gives the maximum and adding min - 20 the minimum, so the pad
    // covers the full range.
    EXPECT_EQ(editor.getParameterValue(engine.parameters().getParameterIndex("PCore", "ML21")),
              info.maxValue - 20.0f);
    EXPECT_EQ(editor.getParameterValue(engine.parameters().getParameterIndex("PCore", "MR21")),
              info.minValue - 20.0f);

    // The call is the same as before, but the parameter is already the target, so it is released.
    // The slot reads -1 and the info line tells the user.
    editor.assignModulationTarget(1, cutoff);
    EXPECT_EQ(editor.getModulationTarget(1, 0), -1);
    EXPECT_THAT(opened.getViewMan().infoLines().getInfoLine(0).getValueText(),
                HasSubstr("unassigned"));
}

}  // namespace AM_View_Interface_test
