// An editor that reaches its instance through custom data alone, as from another process.
#include "AM_AAX/AM_AAX_ViewInterface.h"

#include "AM_AAX/AaxHost.h"
#include "AM_View/editor/AM_Editor.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "Platform/AM_EventLoop.h"
#include "support/ShippedData.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace AM_AAX_ViewInterface_test {

using testing::HasSubstr;
using testing::Not;

class AaxEditorApart : public testing::Test {
protected:
    static AaxInstance& apart(AaxInstance& instance) {
        instance.keepApart();
        return instance;
    }
    int find(const char* module, const char* parameter) const {
        return static_cast<int>(view.findParameterByName(module, parameter)->ParamID);
    }

    const OwnDataFolder dataFolder;
    const AaxLibrary library{installInTestFolder(VANTOR_LIBRARY)};
    AaxInstance host{library, "Vantor-5"};
    AM_EventLoop loop;
    AM_AAX_ViewInterface view{apart(host), host, [](int, int) {}};
    AM_Editor editor{view, loop};
    const int cutoff = find("VCF", "Cutoff");
};

TEST_F(AaxEditorApart, HasRecordsTextsAndTheEnginesMessages) {
    EXPECT_EQ(view.getAudioMan(), nullptr);
    EXPECT_EQ(editor.getViewMan().getProductKey(), "Vantor-5");
    EXPECT_EQ(view.getNumPublishedParameters(), host.effect().GetNumberOfParameters() - 1);
    EXPECT_STREQ(view.getValueString(find("PCore", "SBase"), 2).value, "1/16");

    const int story = find("PCore", "MetaD");
    view.setStringParameter(*view.getParamInfo(story), std::string(900, 'a'));
    EXPECT_EQ(view.getStringParameter(story), std::string(900, 'a'));

    view.lockParameter(*view.getParamInfo(cutoff), true);
    EXPECT_TRUE(view.getParamInfo(cutoff)->hasFlag(ParamFlag::locked));

    AM_ViewMan& viewMan = editor.getViewMan();
    viewMan.preferences().setPreference("AudioPrefs", "HQ Default", "?", 0,
                                        AM_PreferenceType::audio, AM_PreferenceUpdate::quiet);
    view.sendCom("AudioMan", "COM_REQUEST_AUDIO_PREF", "HQ Default");
    view.receiveComs();
    EXPECT_STREQ(viewMan.preferences().getPreference("AudioPrefs", "HQ Default", 0), "NO");
}

TEST_F(AaxEditorApart, ExchangesAModulesStateWhileTheHostSavesWholeOnes) {
    const char* const filter = view.getModuleInfo(view.getParamInfo(cutoff)->moduleID)->longName;
    view.view_setParameter(cutoff, 20.0f);
    const std::string ofFilter = view.getModuleStateInfo(filter);
    EXPECT_THAT(ofFilter, Not(HasSubstr("CcOp=")));
    view.view_setParameter(cutoff, 30.0f);
    EXPECT_TRUE(view.setModuleStateInfo(ofFilter, filter));
    EXPECT_EQ(view.getParameterValue(cutoff), 20.0f);
    view.view_setParameter(cutoff, 30.0f);
    EXPECT_TRUE(view.undoEdit(ofFilter, filter));
    EXPECT_EQ(view.getParameterValue(cutoff), 20.0f);

    const std::string whole = view.getModuleStateInfo();
    view.view_setParameter(cutoff, 30.0f);
    EXPECT_TRUE(view.undoEdit(whole));
    EXPECT_EQ(view.getParameterValue(cutoff), 20.0f);

    const std::string file = view.makeProgramFileImage();
    EXPECT_EQ(file.substr(8, 16), "TVqzXk_1Xk_5tv-n");
    EXPECT_EQ(file.substr(56), view.getModuleStateInfo());

    view.view_setParameter(find("PCore", "SelMod"), 5.0f);
    EXPECT_THAT(host.saveState(), HasSubstr("CcOp="));
}

}  // namespace AM_AAX_ViewInterface_test
