// Text messages between engine and editor, and the preferences that travel in them.
#include "AM_View/interface/AM_EditorPreferences.h"
#include "AM_View/interface/PreferencesSyncedValue.h"
#include "AM_View/interface/Probe.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"
#include "support/EditionInstance.h"
#include "support/editor/ScriptedPrompter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace EngineMessages_test {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Each test gets a fresh rig with an editor and an engine that exchange text messages. Tests send
// from the engine side and look at the editor side, or the other way round, and usually need a
// tick in between.
class EngineMessages : public testing::Test {
protected:
    // Reads what has been stored on disk, which can differ from what the manager holds in memory.
    std::string readPreferencesFile() const {
        return readText(rig.dataFolder() / "Support/com.Tolvane.Vantor-1.Preferences.txt");
    }

    // Must stay the first member: the two references below are taken from it while the fixture is
    // being built.
    EditorRig rig{Skin::page()};
    AM_View_Interface& editor = rig.viewInterface();
    AM_AudioMan& engine = rig.player().engine;
};
using EditorPreferences = EngineMessages;

TEST_F(EngineMessages, FindTheirAddressees) {
    Probe& probe = addProbe(rig);
    probe.setName("Lamp");
    // The addressees are a list split at commas, and "Nobody" doesn't keep "Lamp" from getting its
    // copy. The body has a comma, a backslash and a # of its own, and has to arrive unchanged.
    engine.preferences().messageToInterCom("Nobody,Lamp", "GLOW", R"(a,b\#c)");
    // "ViewControl" alone reaches each control as a broadcast, which the probe notes as "to all".
    // With "ViewMan" added, as in the next call, the probe must hear nothing.
    engine.preferences().messageToInterCom("ViewControl", "DIM", "all");
    engine.preferences().messageToInterCom("ViewControl,ViewMan", "DIM", "the manager alone");
    rig.tick();
    EXPECT_THAT(probe.take(), ElementsAre(R"(GLOW: a,b\#c)", "to all: all"));
    // The current body exists while a broadcast is being delivered, so after the tick there is
    // none.
    EXPECT_EQ(editor.getCurrentComBody(), nullptr);
}

TEST_F(EngineMessages, CarryAWholePatternThroughTheClipboard) {
    const ParamInfo& copy = *engine.parameters().findParameterByShortName("Copy");
    const char* const track = editor.getModuleInfo(copy.moduleID)->shortName;
    // With 32 steps set below, this is the last note of the pattern. A copy that stopped early
    // would lose this one first.
    const int lastNote = engine.parameters().getParameterIndex(track, "Note32");
    // A button is pressed by going to 1 and back to 0. The ticks afterwards give the messages
    // between engine and editor time to pass before anything is compared.
    const auto press = [&](const char* button) {
        editor.view_setParameter(engine.parameters().getParameterIndex(track, button), 1.0f);
        editor.view_setParameter(engine.parameters().getParameterIndex(track, button), 0.0f);
        rig.tick(3);
    };
    editor.view_setParameter(engine.parameters().getParameterIndex(track, "NumStps"), 32.0f);
    editor.view_setParameter(lastNote, -17.0f);
    press("Copy");
    EXPECT_EQ(rig.display().clipboard().changes, 1u);
    // Overwrites the copied -17, so that only a working paste can bring it back.
    editor.view_setParameter(lastNote, 5.0f);
    press("Paste");
    EXPECT_EQ(editor.getParameterValue(lastNote), -17.0f);
}

TEST_F(EngineMessages, AWarningOpensItsBoxOnATick) {
    engine.preferences().messageToInterCom("ViewMan", "COM_WARNING_DIALOG", "Mind the gap");
    // Receiving the message doesn't open the box yet; that is left to the tick.
    editor.receiveComs();
    EXPECT_EQ(rig.user().messages.size(), 0u);
    rig.tick();
    ASSERT_EQ(rig.user().messages.size(), 1u);
    EXPECT_EQ(rig.user().messages.front().title, "Warning");
}

TEST(AudioPreferences, OfferOnlyWhatTheEngineTakes) {
    for (const Edition edition : {Edition::vantor1, Edition::vantor5}) {
        EditorRig rig(Skin::page(), {edition});
        const AM_AudioMan& engine = rig.player().engine;
        std::vector<const PreferenceDescriptor*> descriptors;
        AM_EditorPreferences::collect(rig.viewMan().getProductKey(), descriptors);
        for (const PreferenceDescriptor* const each : descriptors) {
            // The engine is asked for audio preferences alone, and keys that start with "NKS" are
            // left out of the comparison.
            if (each->type != AM_PreferenceType::audio || each->key.starts_with("NKS"))
                continue;
            // Ends the test on an unknown key, because the following lines use the pointer.
            ASSERT_NE(engine.preferences().getPreference(each->key), nullptr) << each->key;
            EXPECT_EQ(engine.preferences().getPreference(each->key)->getName(), each->defaultValue);
            // Tries both ends of the choices and finishes with the default, so each preference is
            // left as it was found.
            for (const std::string_view value :
                 {std::string_view(each->choices.front().text),
                  std::string_view(each->choices.back().text), each->defaultValue}) {
                rig.viewMan().preferences().setPreference(each->section, each->key, value, 0,
                                                          each->type);
                EXPECT_EQ(engine.preferences().getPreference(each->key)->getName(), value);
            }
        }
    }
}

TEST_F(EditorPreferences, TakeOverTheEnginesReports) {
    AM_ViewMan& viewMan = rig.viewMan();
    // A report without a colon and value changes nothing, so the preference still reads "NO".
    viewMan.receiveCom("COM_AUDIO_PREF_STATE_REPORT", "HQ Default");
    EXPECT_STREQ(viewMan.preferences().getPreference("AudioPrefs", "HQ Default", 0), "NO");
    viewMan.receiveCom("COM_AUDIO_PREF_STATE_REPORT", "HQ Default:YES");
    EXPECT_THAT(readPreferencesFile(), HasSubstr("AudioPrefs:HQ Default:YES"));
    // The report goes one way: the editor notes and stores "YES", but doesn't send it back to
    // switch the engine's preference on.
    EXPECT_FALSE(engine.preferences().isPreferenceOn("HQ Default"));
}

TEST_F(EditorPreferences, AreMadeFromTheirFirstDefault) {
    using enum AM_PreferenceType;
    AM_ViewMan& viewMan = rig.viewMan();
    EXPECT_EQ(viewMan.preferences().getDefaultInt("Lamp", "Size", 0, 3, view), 3);
    // The first call has made the entry with 3, so this call's default of 4 is ignored.
    EXPECT_EQ(viewMan.preferences().getDefaultInt("Lamp", "Size", 0, 4, view), 3);
    // A transient preference can be read back like the others, as the text "0.500000", but is kept
    // out of the file.
    EXPECT_EQ(viewMan.preferences().getDefaultFloat("Lamp", "Glow", 0, 0.5f, transient), 0.5f);
    EXPECT_STREQ(viewMan.preferences().getPreference("Lamp", "Glow", 0), "0.500000");
    EXPECT_EQ(viewMan.preferences().getDefaultString("Lamp", "Size", 1, "large", view), "large");
    // Index 1 is an entry apart from index 0. Its text "large" is no number and reads as 0; the
    // default 4 doesn't step in, since the entry exists.
    EXPECT_EQ(viewMan.preferences().getDefaultInt("Lamp", "Size", 1, 4, view), 0);
    const std::string file = readPreferencesFile();
    EXPECT_THAT(file, HasSubstr("Lamp:Size:3"));
    EXPECT_THAT(file, Not(HasSubstr("Glow")));
}

TEST_F(EditorPreferences, ASyncedValueFollowsTheOtherEditor) {
    static constexpr PreferenceDescriptor showJunk{"PresetBrowser", "ShowJunk", "NO", noYesNames};
    EditorRig second(Skin::page());
    std::vector<bool> heard;
    PreferencesSyncedValue<bool> here(rig.viewMan(), showJunk);
    {
        // Lives in this block alone. Its listener must be gone by the time the value is set to
        // false, or a second entry would be heard.
        const PreferencesSyncedValue<bool> there(second.viewMan(), showJunk,
                                                 [&](bool value) { heard.push_back(value); });
        here.set(true);
        // Setting the same value again isn't a change, so the listener is called once for both
        // calls.
        here.set(true);
        EXPECT_TRUE(there.get());
    }
    here.set(false);
    EXPECT_THAT(heard, ElementsAre(true));
}

}  // namespace EngineMessages_test
