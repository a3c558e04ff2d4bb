// Controls bound to the parameters of a real engine: values, gestures, listeners and preferences.
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "support/TraceText.h"
#include "support/editor/Gauge.h"

namespace Ports_test {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Binds gauges to engine parameters and follows values in both directions. What a control sends
// goes to the engine, to other controls on the same parameter and, framed by begin and end, to the
// host. A value set in the engine comes back to the controls without a call to the host. The rig
// gathers host calls until they are taken, so each check also clears the list for the next.
// Further tests cover listeners, instance switches, modulation sources, locks and preferences.
TEST(Ports, AnEditReachesTheEngineAndEveryControlAndAutomationComesBackWithoutEcho) {
    GaugeRig rig(GaugeRig::bound("A", "Filter:Reso") + GaugeRig::bound("B", "Filter:Reso", 100));
    Gauge& a = rig.gauge("A");
    EXPECT_EQ(a.getValue(), rig.get("Filter:Reso"));

    // The edit is sent from within the press, so it falls between the begin and the end of the
    // gesture.
    a.onPress = [&] { a.sendParameterValue(0, 33.333f); };
    rig.click("A");
    // The parameter rounds to hundredths, and B receives the rounded value, not the one that was
    // sent.
    EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), 33.33f);
    EXPECT_FLOAT_EQ(rig.gauge("B").getValue(), 33.33f);
    EXPECT_THAT(rig.takeHostCalls(),
                ElementsAre("begin Filter:Reso", "edit Filter:Reso", "end Filter:Reso"));
    EXPECT_EQ(rig.infoLine().getLabel(), rig.parameter("Filter:Reso").longName);
    EXPECT_THAT(rig.infoLine().getValueText(), HasSubstr("33"));

    rig.set("Filter:Reso", 70);
    EXPECT_EQ(a.getValue(), 70);
    EXPECT_THAT(rig.takeHostCalls(), IsEmpty());
}

TEST(Ports, TextsTravelBothWaysAndAWrongKindLeavesTheBindingAlone) {
    GaugeRig rig(GaugeRig::bound("A", "Filter:Reso") + Skin::parameter("A", "Text", "PCore:MetaA"));
    Gauge& a = rig.gauge("A");
    // Port 0 carries the value and port 1 the text.
    rig.run([&] { a.sendParameterValue(1, AM_PortValue::text("Ada")); });
    EXPECT_EQ(rig.getText("PCore:MetaA"), "Ada");

    TraceText trace;
    // A text parameter does not fit a value port. The attempt is traced and the old binding stays.
    a.connectParameterPort(0, &rig.parameter("PCore:MetaA"));
    EXPECT_THAT(trace.take(), HasSubstr("wrong parameter type"));
    EXPECT_EQ(a.getParamInfo(0), &rig.parameter("Filter:Reso"));
    // Index 2 lies past the gauge's ports: reading it yields 0 and a trace.
    EXPECT_EQ(a.getValue(2), 0);
    EXPECT_THAT(trace.take(), HasSubstr("exceeds port in A"));

    // Null unbinds the port, so the next value no longer reaches the gauge.
    a.connectParameterPort(0, nullptr);
    rig.set("Filter:Reso", 12);
    EXPECT_NE(a.getValue(), 12);
}

TEST(Ports, TheCurveBendsAroundItsCentreAndRounds) {
    struct Case {
        ParamKind kind;
        float centre, position, expected;
    };
    using enum ParamKind;
    // The centre is the share of the range reached at half way. 0.5 is straight, so only rounding
    // and limits show: 500 ends at 100 and NAN at the minimum. With 0.25, position 0 gives -100 +
    // 0.25 * 200 = -50. A negative centre bends both halves around zero: 50 is half of 0 to 100
    // and gives 25, and -50 gives -25. With 0 and 1 the ends must still be reached.
    const Case cases[] = {
        {continuous, 0.5f, 0.123f, 0.12f}, {continuous, 0.5f, -0.126f, -0.13f},
        {continuous, 0.5f, 500, 100},      {continuous, 0.5f, NAN, -100},
        {continuous, 0.25f, 0, -50},       {continuous, -0.25f, 50, 25},
        {continuous, -0.25f, -50, -25},    {continuous, -0.25f, 0, 0},
        {continuous, 0, 100, 100},         {continuous, 1, -100, -100},
        {integer, 0.5f, 2.4f, 2},          {integer, 0.5f, 2.5f, 3},
    };
    // Declared before the rig and so destroyed after the gauge that points to it.
    ParamInfo bent("Bent", "Bent", continuous, -100, 100, 0);
    GaugeRig rig(GaugeRig::bound("A", "Filter:Reso"));
    Gauge& a = rig.gauge("A");
    // This parameter is not one of the engine's, so it borrows the ID of one that is.
    bent.ParamID = rig.parameter("Filter:Reso").ParamID;
    a.connectParameterPort(0, &bent);
    for (const Case& each : cases) {
        // The port holds a pointer to the parameter, so changes made here count without connecting
        // again.
        bent.kind = each.kind;
        bent.curvation = each.centre;
        EXPECT_FLOAT_EQ(a.applyValueCurve(0, Gauge::Curve::toParameter, each.position),
                        each.expected)
            << each.centre << " at " << each.position;
    }
    // The way back of the case above in which position 0 became -50.
    bent.curvation = 0.25f;
    EXPECT_EQ(a.applyValueCurve(0, Gauge::Curve::toControl, -50), 0);
}

TEST(Ports, AGestureEndsOnTheParameterOnWhichItBegan) {
    GaugeRig rig(GaugeRig::bound("A", "Filter:Reso"));
    Gauge& a = rig.gauge("A");
    rig.click("A");  // declined
    EXPECT_THAT(rig.takeHostCalls(), ElementsAre("begin Filter:Reso", "end Filter:Reso"));

    // The binding changes in mid gesture. The end must still name the old parameter, or the host
    // would wait for it forever.
    a.onPress = [&] { a.connectParameterPort(0, &rig.parameter("Filter:Cutoff")); };
    rig.click("A");
    EXPECT_THAT(rig.takeHostCalls(), ElementsAre("begin Filter:Reso", "end Filter:Reso"));

    a.setEnabled(false);
    a.onPress = [] { ADD_FAILURE() << "a disabled control was pressed"; };
    // The press is still taken and framed for the host, now on the parameter bound by the previous
    // press, but the handler must not run.
    EXPECT_TRUE(rig.press("A"));
    rig.release();
    EXPECT_THAT(rig.takeHostCalls(), ElementsAre("begin Filter:Cutoff", "end Filter:Cutoff"));
}

TEST(Ports, AControlMayDeleteItselfDuringItsPress) {
    GaugeRig rig(GaugeRig::bound("A", "Filter:Reso"));
    const AM_ControlRef<Gauge> a = &rig.gauge("A");
    // The deletion is put off until the press is over, so the gesture can still send its end.
    a->onPress = [&] { a->deleteLater(); };
    rig.click(*a);
    rig.tick();
    EXPECT_EQ(a, nullptr);
    EXPECT_THAT(rig.takeHostCalls(), ElementsAre("begin Filter:Reso", "end Filter:Reso"));
    // Nothing is compared here: it is enough that the new value does not go to the deleted gauge.
    rig.set("Filter:Reso", 1);
}

TEST(Ports, ListenersFollowAPortAlsoInACircleUntilEitherGoes) {
    GaugeRig rig(GaugeRig::bound("A", "Filter:Reso") + Skin::control("Gauge", "B", {}) +
                 Skin::control("Gauge", "C", {}) + Skin::listener("B", "Follow", "A", "Value") +
                 Skin::listener("C", "Follow", "A", "Value") +
                 Skin::listener("A", "Follow", "B", "Value"));
    for (const char* listener : {"B", "C"})  // the opening has refreshed all controls
        rig.gauge(listener).heard.clear();
    // A and B listen to each other, yet each listener must hear the value exactly once.
    rig.set("Filter:Reso", 21);
    EXPECT_THAT(rig.gauge("B").heard, ElementsAre(21));
    EXPECT_THAT(rig.gauge("C").heard, ElementsAre(21));

    rig.gauge("B").detach();
    rig.set("Filter:Reso", 22);
    EXPECT_THAT(rig.gauge("C").heard, ElementsAre(21, 22));
    // Now the port's owner goes, and the listener that remains must hold null instead of a
    // dangling pointer.
    rig.gauge("A").detach();
    EXPECT_EQ(rig.gauge("C").getListenedPort(0), nullptr);
}

TEST(Ports, AnInstanceSwitchMovesThePortButNotItsRecord) {
    GaugeRig rig(GaugeRig::bound("A", "MM1:Depth1"));
    const auto first = static_cast<int>(rig.parameter("MM1:Depth1").ParamID);
    const int offset = static_cast<int>(rig.parameter("MM2:Depth1").ParamID) - first;
    // Set before the switch, so the gauge can show 44 only if it reads the new value when its port
    // moves.
    rig.set("MM2:Depth1", 44);
    rig.viewMan().sendMessage(AM_TYPE_ViewControl, AM_Message_InstanceSwitched{first, offset});
    EXPECT_EQ(rig.gauge("A").getValue(), 44);

    std::ostringstream script;
    rig.gauge("A").outputControl(script);
    // The script still names the module from before the switch, so saving does not make the switch
    // permanent.
    EXPECT_THAT(script.str(), HasSubstr("module='MM1' parameter='Depth1'"));

    // The call goes to the page and reaches the gauge inside it.
    rig.control("Page").reassignPort(rig.parameter("MM1:Depth1").moduleID);
    EXPECT_EQ(rig.gauge("A").getParamInfo(), &rig.parameter("MM1:Depth1"));
}

TEST(Ports, ADraggedSourceIsChosenBySelectorsAndModulatesKnobs) {
    GaugeRig rig(GaugeRig::bound("Source", "MM1:Source") + GaugeRig::bound("Knob", "Filter:Reso"),
                 {.edition = Edition::vantor5});
    // The position in the list is also the value that the selector sends, hence the 2 at the end.
    const ValueName& name = rig.viewInterface().getModulatorList()[2];
    const AM_ModuleRequest asSource{.name = name.text};
    // The same name asked the other way round: not which control can choose this source, but which
    // parameter it could modulate.
    const AM_ModuleRequest forTarget{.kind = AM_ModuleRequest::Kind::target, .name = name.text};

    EXPECT_FALSE(rig.gauge("Knob").acceptsModule(asSource));
    EXPECT_EQ(rig.gauge("Knob").findPortParamForModule(forTarget), &rig.parameter("Filter:Reso"));
    EXPECT_FALSE(rig.gauge("Source").acceptsModule({.name = "no such source"}));
    ASSERT_TRUE(rig.gauge("Source").acceptsModule(asSource));
    rig.run([&] { rig.gauge("Source").selectModule(asSource); });
    EXPECT_EQ(rig.get("MM1:Source"), 2);
}

TEST(Ports, TheKeyFocusAndALockShowOnTheControlAndLeaveNoTrace) {
    GaugeRig rig(GaugeRig::bound("A", "Filter:Reso") + GaugeRig::bound("B", "Filter:Cutoff", 100));
    Gauge& a = rig.gauge("A");
    const std::vector<AM_Pixel> plain = rig.snapshot(a.getBounds());
    rig.viewMan().options().setKeyControlEnabled(true);
    rig.click("A");
    EXPECT_NE(rig.pixel({11, 30}), Skin::pageColour);
    rig.click("B");
    // Compared inside EXPECT_TRUE, so a failure does not print two long lists of pixels.
    EXPECT_TRUE(rig.snapshot(a.getBounds()) == plain);

    rig.run([&] { a.lockParameter(true); });
    EXPECT_FALSE(rig.snapshot(a.getBounds()) == plain);
    rig.run([&] { a.lockParameter(false); });
    EXPECT_TRUE(rig.snapshot(a.getBounds()) == plain);
}

TEST(Ports, ALockShowsOnEveryControlOfItsParameterAndADropTakesTheKeyFocusAway) {
    GaugeRig rig(GaugeRig::bound("A", "Filter:Reso") + GaugeRig::bound("B", "Filter:Reso", 200));
    // Both gauges share the parameter. The lock is set through A alone, and B has to be redrawn as
    // well.
    rig.run([&] { rig.gauge("A").lockParameter(true); });
    EXPECT_TRUE(rig.isPictureCurrent());

    rig.viewMan().options().setKeyControlEnabled(true);
    rig.click("A");
    rig.dropFiles({200, 200}, {rig.dataFolder() / "Data/Scripts/Vantor-1.txt"});
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(ControlPreferences, AreCreatedFollowedAndLeftWhenTheControlGoes) {
    GaugeRig rig(Skin::control("Gauge", "A", {}) + Skin::control("Gauge", "B", {}));
    using Values = std::map<std::string, std::string>;
    EXPECT_EQ(rig.gauge("A").preferences, (Values{{"Glow", "YES"}, {"Peak", "NO"}}));

    // Set under the name of one control, the preference must not reach the other.
    rig.viewMan().preferences().setPreference("B", "Peak", "YES", 0, AM_PreferenceType::ordinary);
    EXPECT_EQ(rig.gauge("A").preferences["Peak"], "NO");
    EXPECT_EQ(rig.gauge("B").preferences["Peak"], "YES");

    rig.gauge("A").detach();
    // Both gauges listened to this entry. With A gone only B is left, and it must still hear the
    // change below.
    EXPECT_EQ(rig.viewMan()
                  .preferences()
                  .getPreferencesView()
                  ->findPreference("All", "Glow", 0)
                  ->listeners.size(),
              1u);
    rig.viewMan().preferences().setPreference("All", "Glow", "NO", 0, AM_PreferenceType::view);
    EXPECT_EQ(rig.gauge("B").preferences["Glow"], "NO");
}

}  // namespace Ports_test
