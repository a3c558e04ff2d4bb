// The XY pad's wizard, on a product of the name and with the modules for which it is made.
#include "AM_View/Controls/knobs/AM_XYWizard.h"
#include "KnobRig.h"
#include "support/EditionPlayer.h"
#include "support/gallery/Gallery.h"

namespace XYWizard_test {

using testing::ElementsAre;

void addFilters(AM_AudioMan& engine) {
    constexpr uint32_t flags = ParamFlag::fractional;
    for (const char* name : {"VCF2: Filter 2", "VCF3: Filter 3", "VCF4: Filter 4"})
        Gallery::addModule(engine,
                           {name,
                            {{"Cut", "Cutoff", ParamKind::continuous, 0, 150, 100, flags},
                             {"Res", "Resonance", ParamKind::continuous, 0, 100, 20, flags}}});
    Gallery::addModule(engine, {"Orba: Labels",
                                {{"XY2L", "Label", ComplexType::text, 32, 0},
                                 {"XY2T", "Text", ComplexType::text, 64, 0}}});
}

struct WizardRig : KnobRig {
    explicit WizardRig(const std::string& xParameter)
        : KnobRig(bound("XY", "Pad", {10, 10, 207, 107}, "X Value", xParameter),
                  {.opens = false,
                   .extension = {.addModules = addFilters, .numPadAxes = 8, .targetsPerAxis = 8}}) {
        open();
        player().engine.getProcessDescription().productName = AM_XYWizard::productName;
    }

    void choose(const std::string& group) {
        user().choose(group);
        rightClick("Pad");
    }
    // The target and its two offsets.
    std::array<float, 3> place(const std::string& number) {
        return {get("PCore:MT" + number), get("PCore:ML" + number), get("PCore:MR" + number)};
    }
};

TEST(XYWizard, FillsThePadsAxesWithTheModulesInUseInOneUndoStep) {
    WizardRig rig("PCore:X_2");
    rig.viewInterface().setModuleInUse("VCF3", false);
    rig.set("PCore:MT38", rig.indexOf("Filter:Reso"));
    const std::string before = rig.stateText();

    rig.choose("Filters");
    EXPECT_THAT(rig.place("31"), ElementsAre(rig.indexOf("VCF2:Res"), 50, -20));
    EXPECT_THAT(rig.place("32"), ElementsAre(rig.indexOf("VCF4:Res"), 50, -20));
    EXPECT_THAT(rig.place("42"), ElementsAre(rig.indexOf("VCF4:Cut"), 50, -75));
    EXPECT_EQ(rig.get("PCore:MT38"), -1);
    EXPECT_EQ(rig.getText("Orba:XY2L"), "Filters");
    EXPECT_EQ(rig.getText("Orba:XY2T"), "Cutoff & Resonance");

    rig.undo();
    EXPECT_EQ(rig.stateText(), before);
}

TEST(XYWizard, ChangesNothingWithoutTargetsOrOnAPadOfOtherParameters) {
    for (const auto& [xParameter, group] :
         {std::pair{"PCore:X_2", "FilterMod"}, {"Filter:Cutoff", "Filters"}}) {
        WizardRig rig(xParameter);
        const std::string before = rig.stateText();
        rig.choose(group);
        EXPECT_EQ(rig.stateText(), before) << group;
    }
}

}  // namespace XYWizard_test
