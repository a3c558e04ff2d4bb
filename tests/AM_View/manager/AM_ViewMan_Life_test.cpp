// Editors open, find their skins and sizes, share their preferences, and close.
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewThemes.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AudioModulesFrame/engine/AM_ControllerInput.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "ProbeSkin.h"
#include "support/EditionInstance.h"
#include "support/EditionPlayer.h"
#include "support/TraceText.h"

#include <thread>

namespace AM_ViewMan_Life_test {

using testing::ElementsAre;
using testing::HasSubstr;

// A small skin with one control. Its name tells the tests which skin is being shown.
std::string skinCalled(const std::string& name, float width = 200) {
    return Skin::page(width, 100) + probeLines(name, {10, 10, 20, 20}, "Filter:Reso");
}

// The product's skin "Plain" and two themes; the folder "Empty" holds none.
struct ThemedRig : EditorRig {
    // The product's skin includes the default file, which in turn includes "Plain". "Dark" is 300
    // wide and the others 200, so that the window's size shows the change too.
    ThemedRig()
        : EditorRig("ALTERNATIVE filename='Plain.txt' name='Plain'\nINCLUDE filename='default'\n",
                    withProbes(
                        {.files = {
                             {"Data/Scripts/Vantor-1default.txt", "INCLUDE filename='Plain.txt'\n"},
                             {"Data/Scripts/Plain.txt", skinCalled("plain")},
                             {"Support/Themes/Dark/Scripts/Vantor-1.txt", skinCalled("dark", 300)},
                             {"Support/Themes/Empty/notes.txt", "none"},
                             {"Support/Themes/Light/Scripts/Vantor-1.txt", skinCalled("light")},
                         }})) {}

    std::string shownSkin() { return control("Page").getFirstControl()->getName(); }
    // Chooses a skin as the preferences pane would, through the preference shared by the editors
    // of this edition.
    void prefer(const char* skin) {
        run([=, this] {
            viewMan().preferences().setPreference("AllViews", "DefaultSkin", skin, 0,
                                                  AM_PreferenceType::view);
        });
    }
};

TEST(ViewManLife, TheEditorShrinksAroundItsSkin) {
    // Together the panes reach from 40,30 to 200,130. The editor takes that size, 160 by 100, and
    // moves its contents so that the first pane starts at 0,0.
    EditorRig rig(Skin::control("Pane", "First", {40, 30, 100, 50}, "root") +
                  Skin::control("Pane", "Second", {140, 60, 60, 70}, "root"));
    EXPECT_EQ(rig.control("First").getBounds(), (AM_Rect{0, 0, 100, 50}));
    EXPECT_EQ(rig.window().bounds, (AM_PixelRect{0, 0, 160, 100}));
}

TEST(ViewManLife, TheInstancesOwnSizeGoesBeforeThePreferredOne) {
    ProbeRig rig;
    rig.viewMan().preferences().setPreference("AllViews", "DefaultUISize", "130%", 0,
                                              AM_PreferenceType::view);
    rig.set("PCore:GScale", -1);
    rig.open();
    // The skin is 400 wide, and the preferred 130% make it 520. The instance's own scale is
    // already stored but doesn't count yet.
    EXPECT_EQ(rig.window().bounds.width, 520);
    // From now on the instance's own scale counts. Its -1 gives 360, which is nine tenths of 400.
    rig.set("PCore:GScSet", 1);
    rig.open();
    EXPECT_EQ(rig.window().bounds.width, 360);
    EXPECT_EQ(rig.pixel("Right"), probeBlue);
    EXPECT_EQ(rig.viewMan().getUIInstanceNumber(), 2u);
}

TEST(ViewManLife, ADamagedSkinGivesTheFallbackPane) {
    // No text at all, bytes without meaning, an include that leads nowhere, and a skin that
    // includes itself under two spellings. The last must come to an end rather than include itself
    // for ever.
    for (const char* skin :
         {"", "\x01\xff nothing of use", "INCLUDE filename='missing.txt'\n",
          "INCLUDE filename='Vantor-1.txt'\nINCLUDE filename='./Vantor-1.txt'"}) {
        EditorRig rig(skin);
        EXPECT_TRUE(rig.viewMan().skins().isShowingMissingResources()) << skin;
        EXPECT_EQ(rig.window().bounds, (AM_PixelRect{0, 0, 600, 400}));
        EXPECT_EQ(rig.pixel({20, 380}), 0xC0C0C0FF);
        EXPECT_THAT(std::string(rig.control("Message2").getLabelText().value_or("")),
                    testing::HasSubstr(".txt is missing or empty"));
    }
}

TEST(ViewManLife, ADefaultThemeThatIsAwayLeavesTheProductsOwnSkin) {
    // The default file asks for a theme that isn't installed. The product's own skin must then be
    // shown, and not the fallback pane.
    EditorRig rig("ALTERNATIVE filename='Plain.txt' name='Plain'\nINCLUDE filename='default'\n",
                  {.files = {{"Data/Scripts/Vantor-1default.txt", "THEME name='Away'\n"},
                             {"Data/Scripts/Plain.txt", Skin::page(200, 100)}}});
    EXPECT_FALSE(rig.viewMan().skins().isShowingMissingResources());
    EXPECT_EQ(rig.window().bounds, (AM_PixelRect{0, 0, 200, 100}));
}

TEST(ViewManLife, AHostileSkinGetsNoGiantWindow) {
    // Far too wide, negative, and not a number. Whatever the script says, the window's width must
    // stay between 1 and 4096.
    for (const char* bounds : {"0 0 900000000 20", "0 0 -5 -5", "0 0 nan 20"}) {
        EditorRig rig("CONTROL type='Pane' name='P' parent='root' bounds='" + std::string(bounds) +
                      "'");
        EXPECT_THAT(rig.window().bounds.width, testing::AllOf(testing::Ge(1), testing::Le(4096)));
    }
}

TEST(ViewManLife, ThemesAreListedAndAChoiceReachesEveryEditor) {
    ThemedRig first;
    ThemedRig second;
    EXPECT_EQ(first.shownSkin(), "plain");
    // The choices are the two themes and the product's skin. The folder "Empty" has no script and
    // isn't offered.
    EXPECT_THAT(first.viewMan().preferences().getPreferencesView()->findPreference(
                    "AllViews", "DefaultSkin", 0),
                testing::Pointee(testing::Field(&AM_PreferenceEntry::choices,
                                                ElementsAre("Dark", "Light", "Plain"))));
    EXPECT_STREQ(first.viewMan().preferences().getPreference("AllViews", "DefaultSkin", 0),
                 "Plain");

    // Moves the parameter to 10 under the old skin. The drag under the new one adds another 10, so
    // the 20 shows that changing the skin keeps the values.
    first.dragBy("plain", {0, -10});
    first.prefer("Dark");
    // The other editor takes over the choice on its next tick.
    second.tick();
    for (ThemedRig* rig : {&first, &second}) {
        EXPECT_EQ(rig->shownSkin(), "dark");
        EXPECT_EQ(rig->window().bounds.width, 300);
        EXPECT_EQ(rig->getText("PCore:GFile"), "Dark");
        EXPECT_EQ(rig->viewMan().themes().findThemeByPath(), rig->viewMan().themes().getTheme(0));
        EXPECT_TRUE(rig->isPictureCurrent());
    }
    first.dragBy("dark", {0, -10});
    EXPECT_FLOAT_EQ(first.get("Filter:Reso"), 20);
    first.prefer("Plain");
    EXPECT_EQ(first.shownSkin(), "plain");
    EXPECT_EQ(first.viewMan().themes().getSkinState(), 0u);
}

TEST(ViewManLife, TheInstancesOwnSkinGoesBeforeThePreferredOne) {
    ThemedRig rig;
    rig.prefer("Dark");
    // An installed theme named by the instance wins over the preferred "Dark". A name that isn't
    // installed is passed over and the preference counts.
    for (const auto& [own, shown] : {std::pair{"Light", "light"}, {"Not installed", "dark"}}) {
        rig.setText("PCore:GFile", own);
        rig.open();
        EXPECT_EQ(rig.shownSkin(), shown);
    }
}

// One that takes too long would cost each editor that time.
TEST(ViewManLife, AThemeThatCantBeShownGivesWayToTheProductsOwnSkin) {
    ThemedRig rig;
    const std::filesystem::path file =
        rig.dataFolder() / "Support/Themes/Dark/Scripts/Vantor-1.txt";
    // The first script is empty. The second is valid but defines a colour and no control, so there
    // is nothing to show either.
    for (const char* script : {"", "COLOUR name='defaultText' rgba='FFFFFFFF'\n"}) {
        // The theme has to work when it is chosen and break later. The stream is a temporary and
        // closes at the end of the statement, so the file is complete before it is read.
        std::ofstream(file) << skinCalled("dark");
        rig.prefer("Dark");
        EXPECT_EQ(rig.shownSkin(), "dark");
        std::ofstream(file) << script;
        rig.open();
        EXPECT_EQ(rig.shownSkin(), "plain");
        EXPECT_FALSE(rig.viewMan().skins().isShowingMissingResources());
        EXPECT_THAT(rig.user().messages.back().text, testing::HasSubstr("nothing to show"));
        // Both the instance and the preference go back to "Plain". Otherwise each opening would
        // try the theme again and repeat the message.
        EXPECT_EQ(rig.getText("PCore:GFile"), "Plain");
        EXPECT_STREQ(rig.viewMan().preferences().getPreference("AllViews", "DefaultSkin", 0),
                     "Plain");
        // Another opening must not add a message, since the theme is no longer asked for.
        const std::size_t numMessages = rig.user().messages.size();
        rig.open();
        EXPECT_EQ(rig.user().messages.size(), numMessages);
    }

    std::string slow = skinCalled("dark");
    for (int line = 0; line < 100; ++line)
        slow += "// one more\n";
    std::ofstream(file) << slow;
    // Each reading moves the time on by a large step, so loading seems slow although the test
    // doesn't wait. The added lines make sure that the script is long enough for that to be
    // noticed.
    rig.viewMan().clock().setClock([time = int64_t{0}]() mutable { return time += 100'000'000; });
    rig.prefer("Dark");
    EXPECT_EQ(rig.shownSkin(), "plain");
    // The skin has already been replaced, but the message needs a tick to open.
    rig.tick();
    EXPECT_THAT(rig.user().messages.back().text, testing::HasSubstr("too long"));
}

TEST(ViewManLife, AThemeWaitsForTheEndOfADragAndOfAQuestion) {
    ThemedRig rig;
    rig.press("plain");
    // The mouse button is still down. Replacing the skin now would remove the control that is
    // being dragged.
    rig.prefer("Dark");
    EXPECT_EQ(rig.shownSkin(), "plain");
    bool isAnswered = false;
    // Opens a question that lasts until the flag is set. Ending the drag is then not enough, and
    // the theme must wait for the answer too.
    rig.run([&] { rig.viewMan().prompts().getModal().waitUntil([&] { return isAnswered; }); });
    rig.viewMan().pointer().handleMouseUp({});
    rig.tick();
    EXPECT_EQ(rig.shownSkin(), "plain");
    isAnswered = true;
    rig.tick();
    EXPECT_EQ(rig.shownSkin(), "dark");
}

TEST(ViewManLife, TemplatesAreLoadedUnderTheirParent) {
    const std::string pane =
        Skin::control("Pane", "preferencesPane", {5, 5, 9, 9}, "*placeholder*");
    // The template names a placeholder as its parent; the checks below find it under "MainPane".
    ProbeRig rig({.files = {{"Data/Scripts/PreferencesMenu.txt", pane}}});
    rig.viewMan().skins().injectText(Skin::control("Pane", "Stray", {0, 0, 9, 9}), false, "Page");
    EXPECT_FALSE(rig.viewMan().tree().findControl("Stray"));

    rig.addToSkin(Skin::control("Pane", "MainPane", {100, 100, 50, 50}));
    rig.viewMan().options().showPreferencesPane();
    // The second call must neither load another copy nor hide the pane.
    rig.viewMan().options().showPreferencesPane();
    EXPECT_EQ(rig.control("MainPane").countChildren(), 1u);
    EXPECT_TRUE(rig.control("preferencesPane").isVisible());
    // Loading the template must not replace the path of the skin itself.
    EXPECT_EQ(rig.viewMan().skins().getSetupPath().filename(), "Vantor-1.txt");
}

TEST(ViewManLife, TheLastEditorOfAnEditionStoresItsPreferences) {
    ProbeRig first;
    ProbeRig second;
    EditorRig other(Skin::page(), {.edition = Edition::vantor5});
    // Editors of the same edition share one set of preferences; the other edition has its own, and
    // the count below leaves it out as well.
    EXPECT_EQ(first.viewMan().preferences().getPreferencesView(),
              second.viewMan().preferences().getPreferencesView());
    EXPECT_NE(first.viewMan().preferences().getPreferencesView(),
              other.viewMan().preferences().getPreferencesView());
    EXPECT_EQ(first.viewMan().getProductInstanceCount(), 2);

    // The quiet update doesn't write the file, so storing is left to the closing of the editors.
    // The first one to close still leaves the other in use, and the file unchanged.
    first.viewMan().preferences().setPreference(
        "AllViews", "Graphics Gamma", "3", 0, AM_PreferenceType::view, AM_PreferenceUpdate::quiet);
    const auto file = first.dataFolder() / "Support/com.Tolvane.Vantor-1.Preferences.txt";
    first.close();
    EXPECT_THAT(readText(file), testing::Not(HasSubstr("Graphics Gamma:3")));
    second.close();
    other.close();
    EXPECT_EQ(AM_ViewMan::getInstanceCount(), 0);
    // After the last editor has closed, a new one must find the value again.
    first.open();
    EXPECT_EQ(first.viewMan().options().getGraphicsGamma(), 3);
}

TEST(ViewManLife, SettingsThatCannotBeStoredAreToldOfOnceAndStoredLater) {
    ProbeRig rig;
    const auto support = rig.dataFolder() / "Support";
    const auto preferences = support / "com.Tolvane.Vantor-1.Preferences.txt";
    const auto assigns = support / "com.Tolvane.Vantor-1.midiassign.txt";
    // Both the preferences and the MIDI assignments are blocked, so two kinds of settings fail.
    // The user must still get a single message, even after the second choice.
    for (const auto& file : {preferences, assigns}) {
        remove(file);
        create_directory(file);  // in the way, also for root
    }
    const auto choose = [&](const char* gamma) {
        rig.viewMan().preferences().setPreference("AllViews", "Graphics Gamma", gamma, 0,
                                                  AM_PreferenceType::view);
    };
    choose("3");
    rig.viewInterface().getAudioMan()->controllers().clearMidiAssigns();
    rig.tick(5);
    choose("4");
    rig.tick(5);
    ASSERT_EQ(rig.user().messages.size(), 1u);
    EXPECT_EQ(rig.user().messages[0].title, "Saving settings failed!");
    rig.close();
    rig.open();
    // The value couldn't be written, so it must have been kept in memory beyond the editor's end.
    EXPECT_EQ(rig.viewMan().options().getGraphicsGamma(), 4) << "as long as the process runs";

    remove(preferences);
    remove(assigns);
    // With the way free again, the watchdog's calls have to write both files without a new change.
    // Writing may take several calls, hence the wait.
    EXPECT_TRUE(rig.waitUntil([&] {
        rig.viewInterface().getAudioMan()->renderWatchdog();
        return readText(preferences).find("Graphics Gamma:4") != std::string::npos &&
               is_regular_file(assigns);
    }));
    EXPECT_EQ(rig.user().messages.size(), 1u);

    remove(preferences);
    create_directory(preferences);
    // Fails once more, and the editor closes before the way is free. The later writing must then
    // work from the engine alone.
    choose("5");
    rig.close();
    remove(preferences);
    EXPECT_TRUE(rig.waitUntil([&] {
        rig.viewInterface().getAudioMan()->renderWatchdog();
        return readText(preferences).find("Graphics Gamma:5") != std::string::npos;
    })) << "also without an editor";
}

TEST(ViewManLife, AnOptionOfTheEngineReachesIt) {
    ProbeRig rig;
    rig.run([&] {
        rig.viewMan().preferences().setPreference("AudioPrefs", "SmoothMidiCtrls", "SMOOTH", 0,
                                                  AM_PreferenceType::audio);
    });
    // The editor sets it under a section and a key; the engine finds it by the key alone.
    EXPECT_EQ(rig.player().engine.preferences().getPreference("SmoothMidiCtrls")->getName(),
              "SMOOTH");
}

TEST(ViewManLife, ManyOpeningsInMidGestureLeaveNothingBehind) {
    ThemedRig first;
    ThemedRig second;
    TraceText trace;
    for (int opening = 0; opening < 10; ++opening) {
        for (ThemedRig* rig : {&first, &second}) {
            rig->open();
            // Alternates between the two skins, so that the editors also have to exchange their
            // controls between openings.
            rig->prefer(opening % 2 ? "Dark" : "Plain");
            rig->wheel({20, 20}, 2);
            rig->key('z', AM_Modifier::alt);
            // The press is left unfinished, and both editors are closed in the middle of the drag.
            rig->press({20, 20});
            rig->moveTo({20, 10});
        }
        for (ThemedRig* rig : {&first, &second}) {
            rig->close();
            // Closing must end the change that the press began with the host, and must leave no
            // window and no timer.
            EXPECT_EQ(rig->takeHostCalls().back(), "end Filter:Reso");
            EXPECT_TRUE(rig->display().windows.empty());
            EXPECT_TRUE(rig->display().timerPeriods().empty());
        }
    }
    EXPECT_THAT(trace.take(), testing::Not(HasSubstr("still alive")));
}

TEST(ViewManLife, ControlsFollowWhatOtherThreadsAutomateAndLoad) {
    ProbeRig rig;
    AM_AudioMan& engine = rig.player().engine;
    const AM_ParamIndex resonance = rig.parameter("Filter:Reso").ParamID;
    rig.set("Filter:Cutoff", 25);
    // Saves a state with the cutoff at 25. The 75 set afterwards has to give way when the other
    // thread loads that state.
    const std::string state = rig.viewInterface().getModuleStateInfo();
    rig.set("Filter:Cutoff", 75);

    // Declared before the threads, which hold a reference to it. They join when they go out of
    // scope, also if the assertion below leaves the test early.
    std::atomic<int> numFinished = 0;
    const std::jthread audio([&] {
        for (int block = 0; block < 200; ++block) {
            engine.parameters().setParameterValueFromAnyThread(resonance,
                                                               static_cast<float>(block % 100));
            rig.player().render(0.005);
        }
        ++numFinished;
    });
    const std::jthread loader([&] {
        for (int load = 0; load < 10; ++load) {
            // Held for one load at a time, so that this thread may do what otherwise belongs to
            // the main thread.
            const AM_AudioMan::MainThreadScope scope(engine);
            engine.states().setStateInfo(state, LoadMode::preset);
        }
        ++numFinished;
    });
    ASSERT_TRUE(rig.waitUntil([&] { return numFinished == 2; }));
    EXPECT_TRUE(rig.isPictureCurrent());
    // Which thread set the resonance last is open, so the control is compared with the engine's
    // value and not with a fixed number. The cutoff is written by the loader alone and must be 25.
    EXPECT_FLOAT_EQ(rig.left().getValue(), rig.get("Filter:Reso"));
    EXPECT_FLOAT_EQ(rig.right().getValue(), 25);
    EXPECT_THAT(rig.takeHostCalls(), ElementsAre());
}

}  // namespace AM_ViewMan_Life_test
