// Meters: bars, lamps and marks, and that they rest while their value does.
#include "AudioModulesFrame/description/AM_MultiMeterRecord.h"
#include "support/editor/ControlChecks.h"
#include "support/gallery/GalleryRig.h"

extern const GalleryFamily levelFamily;

namespace Meter_test {

constexpr uint32_t lit = 0x00FF00FF;

std::string meter(const std::string& parameter) {
    return Skin::page() + Skin::control("Meter", "Meter", {0, 0, 102, 20}) +
           Skin::slotColour("Meter", 2, lit) + Skin::parameter("Meter", "Meter Value", parameter);
}

TEST(Meter, BarRunsFromZeroToTheValue) {
    EditorRig rig(meter("MM1:Depth1"), {.edition = Edition::vantor5});
    rig.set("MM1:Depth1", -50);
    for (const auto& [x, isLit] : {std::pair{20.0f, false}, {30, true}, {49, true}, {55, false}})
        EXPECT_EQ(rig.pixel({x, 10}) == lit, isLit) << x;
}

TEST(Meter, FollowsTheEngineAndRestsWithIt) {
    EditorRig rig(meter("LFO:Meter"));
    const AM_ViewControl& control = rig.control("Meter");
    const uint32_t atStart = control.getRedrawCount();
    for (int block = 0; block < 10; ++block)
        rig.render(0.07);
    const uint32_t played = control.getRedrawCount();
    EXPECT_GT(played, atStart);
    rig.tick(10);
    EXPECT_EQ(control.getRedrawCount(), played);
}

TEST(Meter, ClonedLampsFormARunningLight) {
    EditorRig rig(meter("LFO:Freq") + Skin::property("Meter", "RunningLight", "Yes"));
    AM_ViewControl* lamp = &rig.control("Meter");
    for (int count = 0; count < 3; ++count)
        lamp = lamp->clone(nullptr, {0, 30});
    rig.set("LFO:Freq", 2.5f);
    for (const int index : {0, 1, 2, 3})
        EXPECT_EQ(rig.pixel({50, 10 + 30.0f * index}) == lit, index == 2) << index;
    EXPECT_THAT(expectRecordsSurvive(recordsOfPage(rig)), testing::HasSubstr("value='3.00'"));

    rig.user().choose("RunningLight");
    rig.run([&] { lamp->showEditMenu({}); });
    EXPECT_THAT(recordsOfPage(rig), testing::Not(testing::HasSubstr("value='3.00'")));
}

TEST(Meter, MarksFollowTheirRecordInTheirOwnColourOrTheOneBefore) {
    GalleryRig rig(levelFamily);
    AM_MultiMeterRecord record{.division = 10};
    record.values.fill(AM_MultiMeterRecord::noMark);
    record.values[1] = 3;
    record.values[2] = 8;
    rig.setRecord("Levels:Marks", record);
    rig.tick(5);
    EXPECT_EQ(rig.pixel({0, 10}), Skin::pageColour);
    EXPECT_EQ(rig.pixel({30, 10}), lit);
    EXPECT_EQ(rig.pixel({80, 10}), 0xFF0000FFu);
}

TEST(Meter, ASurroundRecordHasTwoCellsInEachByte) {
    constexpr auto numColumns = std::tuple_size_v<decltype(AM_MultiMeterRecord::values)>;
    GalleryRig rig(Skin::control("Meter", "Meter", {0, 0, 10.0f * numColumns, 20}) +
                       Skin::property("Meter", "graphics", "Bar.svg", 1) +
                       Skin::parameter("Meter", "SurroundVU", "Levels:Marks"),
                   {.files = {{"Data/Images/Bar.svg",
                               "<svg width='10' height='10'><path id='morph' fill='#0f0' "
                               "d='M0 0H1V10H0Z M0 0H10V10H0Z'/></svg>"}}});
    AM_MultiMeterRecord record;
    record.values.fill(0);
    record.values[0] = 0xF0;
    record.values[2] = 0x0F;
    rig.setRecord("Levels:Marks", record);
    rig.tick(5);
    for (const auto& [point, isLit] :
         {std::pair{vec2{6, 5}, true}, {{6, 15}, false}, {{26, 5}, false}, {{26, 15}, true}})
        EXPECT_EQ(rig.pixel(point) == lit, isLit) << point.x << " " << point.y;
}

TEST(Meter, HostileSettingsDoNoHarm) {
    maltreat("Meter", Skin::parameter("It", "Meter Value", "PCore:HashSh") +
                          Skin::parameter("It", "MultiMeter", "PCore:Levels") +
                          Skin::parameter("It", "SurroundVU", "PCore:MidiC") +
                          Skin::property("It", "runningRange", "0") +
                          Skin::property("It", "Dimming", "") +
                          Skin::property("It", "RunningLight", ""));
}

}  // namespace Meter_test
