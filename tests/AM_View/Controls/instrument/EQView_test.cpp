// The equaliser's curve and its handles.
#include "AM_View/Controls/instrument/AM_View_EQView.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"
#include "support/editor/PlainPicture.h"
#include "support/editor/Settling.h"

#include <gmock/gmock.h>
#include <set>

namespace EQView_test {

using namespace AM_EQ;
using testing::Contains;

TEST(EQShapes, RaiseTheirPoints) {
    const struct {
        Shape shape;
        Band band;
        std::map<std::size_t, float> heights;
    } cases[] = {
        {addPeakShape, {50, 10, 0}, {{0, 0}, {25, 1.46f}, {50, 10}, {75, 1.46f}, {100, 0}}},
        {addPeakShape, {3, 10, 0}, {{0, 9.67f}, {3, 10}, {53, 0}}},
        {addPeakShape, {50, -10, 100}, {{42, 0}, {50, -10}, {57, 0}}},
        {addLowShelfShape, {50, 10, 0}, {{0, 10}, {30, 10}, {72, 3.78f}}},
        {addHighShelfShape, {50, 10, 0}, {{100, 10}, {70, 10}, {28, 3.78f}}},
        {addLowPassShape, {40, 0, 0}, {{0, 48}, {9, 48}, {40, 42}, {70, 0}}},
        {addLowPassShape, {40, 0, 100}, {{35, 48}, {40, 66}, {44, 0}}},
        {addHighPassShape, {60, 0, 0}, {{100, 48}, {60, 42}, {30, 0}}},
        {addBandPassShape, {50, 2, 0}, {{20, 0}, {35, 25}, {50, 50}, {65, 25}, {80, 0}}},
        {addBandPassShape, {50, 0, 200}, {{50, 0}}},
    };
    for (const auto& each : cases) {
        Curve curve{};
        each.shape(curve, each.band);
        for (const auto& [point, height] : each.heights)
            EXPECT_NEAR(-curve[point].y, height, 0.02) << &each - cases << " at " << point;
    }
}

constexpr AM_Rect plot{20, 20, 224, 129};
constexpr float zeroLine = 84;

std::string equaliser(const std::string& type = "EQView") {
    std::string skin = Skin::page() + Skin::colour("defaultValue", 0x5FDDB7FF) +
                       Skin::control(type, "EQ", plot) + Skin::property("EQ", "colours", "none", 3);
    for (const auto& [port, parameter] : {std::pair{"Freq LowShelf", "BassF"},
                                          {"Gain LowShelf", "BassG"},
                                          {"Freq Mid1", "MidF"},
                                          {"Gain Mid1", "MidG"},
                                          {"Q Mid1", "Q/Res"},
                                          {"Output Gain", "HighG"},
                                          {"EQ Mode", "Mode"}})
        skin += Skin::parameter("EQ", port, std::string("VorA:") + parameter);
    for (const int slot : {1, 2, 5})
        skin += Skin::property("EQ", "graphics", "handle.svg", slot);
    return skin;
}

RigOptions withHandle() {
    return {.files = {plainPicture("handle.svg", {12, 12}, "#FFFFFF")}};
}

vec2 handleAt(float frequency, float gain) {
    return {plot.x + 10 + 2 * frequency, zeroLine - 2 * gain};
}

void flatten(EditorRig& rig) {
    for (const char* name : {"BassF", "BassG", "MidF", "MidG", "Q/Res", "HighG", "Mode"}) {
        const std::string parameter = std::string("VorA:") + name;
        rig.set(parameter, rig.parameter(parameter).defaultValue);
    }
}

TEST(EQView, HandlesFollowThePointerAsOneUndoStep) {
    EditorRig rig(equaliser(), withHandle());
    flatten(rig);
    rig.dragBy(handleAt(50, 0), {20, 0});
    EXPECT_EQ(rig.get("VorA:MidG"), 0) << "it must not jump";
    rig.drag(handleAt(60, 0), handleAt(70, -9));
    EXPECT_EQ(rig.get("VorA:MidF"), 70);
    EXPECT_EQ(rig.get("VorA:MidG"), -9);
    EXPECT_EQ(rig.pixel(handleAt(70, -9)), 0xFFFFFFFF);
    std::set<std::string> held;
    for (const std::string& call : rig.takeHostCalls()) {
        if (call.starts_with("begin"))
            held.insert(call);
    }
    EXPECT_THAT(held, testing::ElementsAre("begin VorA:MidF", "begin VorA:MidG"))
        << "the host's automation of the other bands goes on";

    rig.dragBy(handleAt(70, -9), {30, -40}, AM_Modifier::secondary);
    EXPECT_EQ(rig.get("VorA:Q/Res"), 40);
    EXPECT_EQ(rig.get("VorA:MidF"), 70);
    rig.dragBy(vec2{plot.right() - 6, zeroLine}, {0, -10});
    EXPECT_EQ(rig.get("VorA:HighG"), 5);

    rig.drag(handleAt(25, 0), vec2{2, 2});
    EXPECT_EQ(rig.get("VorA:BassF"), 0);
    EXPECT_EQ(rig.get("VorA:BassG"), 18);
    EXPECT_TRUE(rig.isPictureCurrent());
    showPicture(rig, "eq");
    rig.run([&] { rig.viewMan().history().undo(); });
    EXPECT_EQ(rig.get("VorA:BassF"), 25);
    EXPECT_EQ(rig.get("VorA:BassG"), 0);
    EXPECT_EQ(rig.get("VorA:HighG"), 5);
}

TEST(EQView, CopiesClearsAndPastes) {
    EditorRig rig(equaliser(), withHandle());
    const auto choose = [&](const char* entry) {
        rig.user().choose(entry);
        rig.rightClick(plot.position() + vec2{4, 4});
    };
    flatten(rig);
    rig.set("VorA:MidG", 7.5f);
    choose("Copy");
    EXPECT_THAT(rig.user().menuLines(), testing::ElementsAre("Copy", "Paste [disabled]", "-",
                                                             "Clear", "-", "EQ [x]", "Peaks"))
        << "no mode that the parameter can't take";
    choose("Clear");
    EXPECT_EQ(rig.get("VorA:MidG"), 0);
    choose("Paste");
    EXPECT_EQ(rig.get("VorA:MidG"), 7.5f);
    choose("Peaks");
    EXPECT_EQ(rig.get("VorA:Mode"), 1);
}

TEST(EQView, AltClickTakesOnlyTheReadBacksThatAreBound) {
    EditorRig rig(equaliser() + Skin::parameter("EQ", "Gain LowShelf M", "PCore:outDtd"),
                  withHandle());
    rig.set("VorA:BassG", 6);
    rig.set("VorA:MidG", 4);
    settle(rig);
    const uint32_t redraws = rig.control("EQ").getRedrawCount();
    rig.tick(5);
    EXPECT_EQ(rig.control("EQ").getRedrawCount(), redraws);
    rig.click("EQ", AM_Modifier::alt);
    EXPECT_EQ(rig.get("VorA:BassG"), 0);
    EXPECT_EQ(rig.get("VorA:MidG"), 4);
}

TEST(EQView, HostileValuesStayInsideTheBounds) {
    for (const char* type : {"EQView", "EQ6_View"}) {
        EditorRig rig(equaliser(type), withHandle());
        AM_ViewControl& view = rig.control("EQ");
        const AM_Rect outside{0, plot.bottom() + 1, 400, 100};
        const auto before = rig.snapshot(outside);
        for (const float value : {-1e30f, -16.666666f, 2.0f, 4.0f, 150.0f, 1e30f, NAN}) {
            rig.run([&] {
                for (int port = -1; port <= view.getNumPorts(); ++port)
                    view.setParameterValue(port, value);
            });
            rig.drag("EQ", vec2{399, 0});
            EXPECT_EQ(rig.snapshot(outside), before);
        }
    }
}

}  // namespace EQView_test
