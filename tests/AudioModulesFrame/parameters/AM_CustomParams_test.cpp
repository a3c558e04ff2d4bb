// The file that places and names published parameters, and those of applications.
#include "AudioModulesFrame/parameters/AM_CustomParams.h"

#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "support/EditionInstance.h"

#include <cstring>
#include <gtest/gtest.h>
#include <set>

namespace AM_CustomParams_test {

// Names come back in slot order. On the way each parameter's own publishedIndex must lead back to
// the slot it was found in.
std::vector<std::string> getPublishedNames(const AM_AudioMan& instance) {
    std::vector<std::string> names;
    for (int i = 0; i < instance.parameters().getNumPublishedParameters(); ++i) {
        const ParamInfo& info = *instance.parameters().getParamInfo(AM_HostIndex(i));
        EXPECT_EQ(info.publishedIndex.number(), i);
        names.emplace_back(info.getDisplayName());
    }
    return names;
}

TEST(CustomParams, WithoutAFileNothingMoves) {
    const TestEdition edition("CustomParamsPlain");
    EditionInstance instance(edition);
    const std::vector<std::string> names = getPublishedNames(instance);
    // A set drops duplicates, so equal sizes mean that no name occurs twice. The next test relies
    // on this when it picks parameters out by name.
    EXPECT_EQ(std::set(names.begin(), names.end()).size(), names.size());
    const CustomParamTable& table = *instance.getInstanceRecord()->publicParameters;
    ASSERT_EQ(table.getCount(), static_cast<int32_t>(names.size()));
    for (int i = 0; i < table.getCount(); ++i) {
        const AM_HostIndex slot(i);
        EXPECT_EQ(table.getInternalIDFromPublished(slot),
                  instance.parameters().getInternalIndex(slot));
    }
    // The first slot behind the last one already gives -1.
    EXPECT_EQ(table.getInternalIDFromPublished(AM_HostIndex(table.getCount())), -1);
}

TEST(CustomParams, TheFilePlacesAndNamesParameters) {
    // An instance without a file supplies the usual order. It has an edition of its own, so the
    // file written below belongs to the other one alone.
    const TestEdition plain("CustomParamsFile0");
    const std::vector<std::string> before = getPublishedNames(EditionInstance(plain));

    const TestEdition edition("CustomParamsFile");
    // The file must exist before the instance is built from this edition. Slots 0, 2 and 1 come
    // out of order, and one line ends in CR LF. The second claim on slot 1 finds it taken, and the
    // lines after that change nothing either: they name a parameter that can't be automated, slots
    // out of range such as -1 and 99999, or a name that leads nowhere.
    writeText(edition.getSupportFile("publicparams"),
              "// slots of the first version\n"
              "0:Knobs:Pitch\"Tune\"\n"
              "2:Knobs:Level\"\"\n"
              "1:Knobs:Narrow\"A name that has more letters than fit\"\r\n"
              "1:Knobs:Steps\"taken\"\n"
              "3:Knobs:Src\"not automatable\"\n"
              "4:Knobs:Unheard\"x\"\n"
              "-1:Knobs:Steps\"x\"\n"
              "99999:Knobs:Steps\"x\"\n"
              "5:TooLongAName:Steps\"x\"\n");
    const std::vector<std::string> names = getPublishedNames(EditionInstance(edition));
    // Slot order counts, not line order. The long name is cut to 22 characters, and the empty one
    // leaves Level its own name.
    std::vector<std::string> expected{"Tune", "A name that has more l", "Level"};
    // Parameters that the file doesn't place follow behind the three slots in their former order.
    // Steps is among them under its old name, since its lines were refused.
    for (const std::string& name : before) {
        if (name != "Pitch" && name != "Level" && name != "Narrow")
            expected.push_back(name);
    }
    EXPECT_EQ(names, expected);
}

TEST(CustomParams, AParameterWithoutASlotIsNotPublished) {
    const TestEdition plain("CustomParamsTwice0");
    const EditionInstance before(plain);
    // Remembers which parameter stands in the last slot without a file. Its internal index also
    // serves for the second instance, as the file only changes published places.
    const AM_ParamIndex last = before.parameters().getInternalIndex(
        AM_HostIndex(before.parameters().getNumPublishedParameters() - 1));

    const TestEdition edition("CustomParamsTwice");
    writeText(edition.getSupportFile("publicparams"),
              "0:Knobs:Pitch\"Tune\"\n1:Knobs:Pitch\"Tune\"\n");
    const EditionInstance instance(edition);
    // Pitch now fills slots 0 and 1, which leaves one slot too few for the others: the parameter
    // that used to be last drops out.
    EXPECT_EQ(instance.parameters().getInternalIndex(AM_HostIndex(0)), instance.find("Pitch"));
    EXPECT_EQ(instance.parameters().getInternalIndex(AM_HostIndex(1)), instance.find("Pitch"));
    EXPECT_FALSE(instance.parameters().getPublishedIndex(last).exists());
}

TEST(StandAloneParams, ExistForApplicationsOnly) {
    // Both temporaries live until the end of the full expression, so the edition outlasts the
    // instance that uses it. The index -1 means that there is no such module.
    EXPECT_EQ(EditionInstance(TestEdition("StandAlone0")).modules().getModuleIndex("StdAlne"), -1);

    class Application : public AM_AudioMan {
    public:
        // The host is set before engage(), so it is known while the engine is being built. Virtual
        // calls made from here reach this class's createModules(), which adds nothing: StdAlne has
        // to come from the engine itself.
        Application() {
            setStandAloneHost(this);
            engage();
        }
        void createModules() override {}
    } application;
    const AM_ParamIndex interface = application.parameters().getParameterIndex("StdAlne", "IF");
    const AM_ParamIndex list = application.parameters().getParameterIndex("StdAlne", "IFList");
    // With a negative index the rest would test nothing, so the test ends here.
    ASSERT_GE(interface, 0);
    EXPECT_EQ(static_cast<AM_StandAloneParams*>(application.modules().findModule("StdAlne"))
                  ->getStandAloneHost(),
              &application);
    // 101 lies above the range and is held at 100.
    application.parameters().setParameterValue(interface, 101);
    EXPECT_EQ(application.parameters().getParameterValue(interface), 100.0f);
    // 2047 letters and the closing zero make 2048 bytes, which is the size passed below. The text
    // must come back whole.
    const std::string names(2047, 'x');
    application.parameters().setParameterValueComplex(list, names.c_str(), 2048);
    EXPECT_EQ(static_cast<const char*>(application.parameters().getParameterValueComplex(list)),
              names);
    // Until now the value was read from the parameter table. applyChanges() brings it to the
    // module without rendering, and the module's own copy is read next.
    application.getParaMan()->applyChanges();
    EXPECT_EQ(application.modules().findModule("StdAlne")->getParameterFloat(0), 100.0f);
}

}  // namespace AM_CustomParams_test
