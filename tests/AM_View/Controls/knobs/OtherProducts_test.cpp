// What a knob offers in products that have XY pads, or parameters with a second unit.
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "KnobRig.h"
#include "support/EditionPlayer.h"

namespace OtherProducts_test {

TEST(KnobOfAnotherProduct, IsAssignedToAPadsAxisByItsMenu) {
    KnobRig rig(KnobRig::knob("Filter:Cutoff"),
                {.extension = {.numPadAxes = 2, .targetsPerAxis = 4}});
    const auto listAxes = [&] {
        rig.rightClick("Knob");
        std::vector<std::string> lines = rig.user().menuLines();
        std::erase_if(lines, [](auto& line) { return !line.starts_with("assign to/"); });
        return lines;
    };
    const std::vector<std::string> axes = listAxes();
    ASSERT_EQ(axes.size(), 2u);
    rig.user().choose(axes[1]);
    rig.rightClick("Knob");
    EXPECT_EQ(rig.get("PCore:MT21"), rig.indexOf("Filter:Cutoff"));
    EXPECT_THAT(listAxes(), testing::ElementsAre(axes[0], axes[1] + " [x]"));
}

// Its parameter can also be told in hertz.
class Twin : public AM_AudioObject {
public:
    explicit Twin(AM_AudioMan& engine) : AM_AudioObject(&engine, "Twin: Twin") {
        rows_[0].alternativeUnits = 1u << static_cast<int>(UnitType::hertz);
        setParameterTable(rows_);
    }
    using AM_AudioObject::getParameterValueString;
    AM_ValueToString::ValueString getParameterValueString(uint32_t, AM_ParamValue, UnitType unit,
                                                          AM_ValueToString::Flags) override {
        return AM_ValueToString::ValueString("440", unit == UnitType::hertz ? "Hz" : "");
    }

private:
    ParamInfo rows_[1] = {{"Rate", "Rate", ParamKind::continuous, 0, 100, 50}};
};

TEST(KnobOfAnotherProduct, ShowsTheSecondUnitAsThePreferenceSays) {
    const auto addModule = [](AM_AudioMan& engine) { engine.addModule(new Twin(engine)); };
    KnobRig rig(KnobRig::knob("Twin:Rate"), {.extension = {.addModules = addModule}});
    const auto textsWith = [&](const char* choice) {
        rig.run([&] {
            rig.viewMan().preferences().setPreference("All", "Convert Units", choice, 0,
                                                      AM_PreferenceType::view);
        });
        rig.dragBy("Knob", {0, -500});
        rig.dragBy("Knob", {0, 20});
        return std::pair(rig.infoText(), rig.viewMan().infoLines().getInfoLine(0).getSecondText());
    };
    const auto [plain, none] = textsWith("off");
    const auto [first, second] = textsWith("display both");
    EXPECT_FALSE(none);
    EXPECT_EQ(first, plain);
    EXPECT_EQ(second, "440Hz");
    EXPECT_EQ(textsWith("converted only").first, second);
}

}  // namespace OtherProducts_test
