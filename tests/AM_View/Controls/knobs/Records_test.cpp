// What the basic controls write into a skin, and what they make of a hostile one.
#include "KnobRig.h"

namespace Records_test {

using testing::HasSubstr;

// With the records that each type has beside its table of properties.
const std::map<std::string, KnobRig::Properties> ownRecords = {
    {"Knob", {{"touchSelect", "NO"}, {"pointerSize", "25.00"}, {"pointerRadius", "70.00"}}},
    {"Slider", {{"direction", "vertical"}, {"order", "upsideDown"}, {"clientpane", "Book"}}},
    {"Rotary Switch", {}},
    {"Display", {{"iterate", "yes"}, {"invisibleDefault", "yes"}, {"clientpane", "Book"}}},
    {"ModAssigner", {{"ModSource", "LFO"}}},
    {"FaderBox16", {{"direction", "horizontal"}}},
    {"RadiusDial", {}},
    {"Rec_Knob", {{"recParamOffset", "4"}}},
    {"XY", {}},
    {"Label", {{"labeltext", "Caption"}, {"fitTextToRect", "yes"}}},
    {"TextInput", {{"labeltext", "Typed"}}},
    {"Header", {{"labeltext", "Title"}}},
    {"ValueDisplay", {}},
    {"Meter", {{"direction", "vertical"}, {"Dimming", "Yes"}}},
    {"Button On-Off", {{"PushOnly", "Yes"}, {"clientpane", "Book"}}},
    {"StateButton", {}},
    {"Radio/Buttongroup", {}},
    {"GSwitch", {}},
    {"KeyFocusViz", {}},
    {"LayerSelector", {{"scrolling", "yes"}, {"clientpane", "Book"}}},
    {"ControlLink", {{"linkedControl2", "Book"}}},
    {"MidiLearnPane", {}},
    {"Rack", {{"allowSwapping", "NO"}}},
    {"ScrollView", {}},
    {"StackedRack", {}},
    {"Layout-Stack", {}},
    {"Layout-LineFlow", {}},
};

std::string recordsOf(AM_ViewControl& control) {
    std::ostringstream script;
    control.outputControl(script);
    control.outputProperties(script);
    return script.str() + "\n";
}

TEST(ValueControlRecords, EveryPropertySurvivesSavingAtBothEndsAndAtItsDefault) {
    KnobRig rig(KnobRig::book());
    for (const auto& [type, records] : ownRecords) {
        for (const auto end : {&AM_View_Property::minimum, &AM_View_Property::maximum,
                               &AM_View_Property::defaultValue}) {
            rig.addToSkin(Skin::control(type, "Saved", KnobRig::knobBounds));
            AM_ViewControl& saved = rig.control("Saved");
            for (const auto& [name, value] : records)
                rig.tell("Saved", name, value);
            for (const AM_View_Property& row : saved.getPropertyDescriptions().inspected()) {
                if (row.kind != AM_View_Property::Kind::text)
                    row.setNumber(row.*end);
            }
            const std::string script = recordsOf(saved);
            for (const auto& [name, value] : records)
                EXPECT_THAT(script, testing::ContainsRegex(name + "' id='.' value='" + value));

            saved.setName("Before");
            rig.addToSkin(script);
            AM_ViewControl& loaded = rig.control("Saved");
            const AM_Properties rows = loaded.getPropertyDescriptions().inspected();
            for (const AM_View_Property& row : saved.getPropertyDescriptions().inspected())
                EXPECT_EQ(rows.find(row.name)->toText(), row.toText()) << type << " " << row.name;
            EXPECT_EQ(recordsOf(loaded), script);
            loaded.setName("After");
        }
    }
}

TEST(ValueControlRecords, TheGuiEditorChangesThemByMenu) {
    KnobRig rig(KnobRig::book() + KnobRig::knob("Filter:KeyAmt") +
                Skin::control("Slider", "Slider", {0, 0, 60, 10}) +
                Skin::control("Display", "Display", {0, 20, 60, 10}) +
                Skin::control("ModAssigner", "Source", {0, 40, 60, 10}) +
                Skin::control("Rec_Knob", "Recorder", {0, 60, 40, 40}));
    rig.set("Filter:KeyAmt", 75);
    const std::array<const char*, 3> cases[] = {
        {"Knob", "Value To PointerRadius", "name='pointerRadius' id='0' value='75.00'"},
        {"Knob", "Value To String/percent", "valuestring='percent'"},
        {"Slider", "vertical", "value='vertical'"},
        {"Slider", "Attach Pane/Book", "name='clientpane' id='0' value='Book'"},
        {"Display", "Attach Pane/Book", "name='clientpane' id='1' value='Book'"},
        {"Source", "Gate", "name='ModSource' id='0' value='Gate'"},
        {"Recorder", "Rec Param Offset/Param +3", "name='recParamOffset' id='0' value='3'"},
    };
    for (const auto& [name, entry, record] : cases) {
        AM_ViewControl& control = rig.control(name);
        rig.user().choose(entry);
        rig.run([&] { control.showEditMenu({}); });
        EXPECT_THAT(recordsOf(control), HasSubstr(record));
    }
}

void useEveryWay(KnobRig& rig) {
    for (const unsigned modifiers : {0u, AM_Modifier::shift, AM_Modifier::alt}) {
        rig.press({102, 102}, modifiers);
        rig.moveTo({390, 0});
        rig.wheel({102, 102}, 1, modifiers);
        rig.release();
        rig.wheel({102, 102}, -1, modifiers);
    }
    rig.doubleClick({102, 102});
    rig.rightClick({102, 102});
}

TEST(ValueControlRecords, HostilePropertiesAndRangesLeaveValuesInRange) {
    const char* const parameters[] = {"Filter:Reso", "OscA:Oct",  "PCore:ChLay",
                                      "MM1:Dest1",   "LFO:Meter", "Tune:MTunT"};
    KnobRig rig(KnobRig::book());
    for (const auto& [type, records] : ownRecords) {
        for (const char* number : {"0", "-7", "0.0001", "99999999999999999999"}) {
            SCOPED_TRACE(type + " " + number);
            const float side = *number == '-' ? 2.0f : 40.0f;
            rig.addToSkin(Skin::control(type, "Victim", {100, 100, side, side}));
            AM_ViewControl& victim = rig.control("Victim");
            rig.run([&] {
                for (const AM_View_Property& row : victim.getPropertyDescriptions())
                    victim.setProperty(row.name, 0, number);
                for (const auto& record : records)
                    victim.setProperty(record.first, 500, number);
                for (int slot = 0; slot < victim.getNumGraphics(); ++slot)
                    victim.setProperty("graphics", slot, "Square");
            });
            useEveryWay(rig);
            for (const char* parameter : parameters) {
                rig.run([&] {
                    for (int port = 0; port < std::min(victim.getNumPorts(), 4); ++port)
                        victim.connectParameterPort(port, &rig.parameter(parameter));
                });
                useEveryWay(rig);
            }
            EXPECT_THAT(rig.get("Filter:Reso"), testing::AllOf(testing::Ge(0), testing::Le(100)));
            rig.run([&] { victim.deleteLater(); });
        }
    }
}

}  // namespace Records_test
