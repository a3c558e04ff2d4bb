// The properties of both tables and of the preferences page: saved, loaded and abused.
#include "AM_View/Controls/tables/TableTests.h"

namespace TableSkins_test {

// Puts each listed control type through the same two checks, so a type added here is covered by
// both. The first sets the properties to their limits, saves them and compares them in a second
// editor. The second loads broken references, then tries extreme values while it drags and
// scrolls.
const std::string types[] = {"MidiAssignMenu", "ModulationTable", "PreferencesMenu"};

TEST(TableSkins, EveryPropertyStartsAtItsDefaultAndSurvivesSaving) {
    for (const std::string& type : types) {
        const std::string skin = tablePage() + Skin::control(type, "It", {0, 0, 400, 300});
        EditorRig rig(skin);
        // The lone line break comes from propertyRecords() itself: a control at its defaults
        // writes no records.
        EXPECT_EQ(propertyRecords(rig.control("It")), "\n") << type;
        // One pass sets all properties to their minimum, the next all to their maximum.
        for (const auto limit : {&AM_View_Property::minimum, &AM_View_Property::maximum}) {
            const AM_Properties properties = rig.control("It").getPropertyDescriptions();
            for (const AM_View_Property& property : properties)
                property.setNumber(property.*limit);
            EditorRig loaded(skin + propertyRecords(rig.control("It")));
            const AM_Properties read = loaded.control("It").getPropertyDescriptions();
            for (const AM_View_Property& property : properties)
                EXPECT_FLOAT_EQ(read.find(property.name)->getNumber(), property.*limit)
                    << type << " " << property.name;
        }
    }
}

TEST(TableSkins, HostilePropertiesHarmNothing) {
    for (const std::string& type : types) {
        EditorRig rig(Skin::page(300, 200) + Skin::control(type, "It", {0, 0, 300, 200}) +
                      Skin::property("It", "masterTable", "It") +
                      Skin::property("It", "masterTable", "Page") +
                      Skin::property("It", "deleteAllPane", "Nowhere") +
                      Skin::property("It", "watchedModSource", "none") +
                      Skin::property("It", "ValueDisplayName", "->:"));
        AM_ViewControl& control = rig.control("It");
        for (const AM_View_Property& property : control.getPropertyDescriptions()) {
            for (const char* value : {"0", "-40", "2000000000"}) {
                rig.run([&] { control.setProperty(property.name, 0, value); });
                rig.dragBy(vec2{150, 15}, {30, 90});
                rig.wheel(vec2{20, 20}, -1);
                // Whatever the value, the control must keep an area.
                EXPECT_FALSE(control.getBounds().isEmpty()) << property.name << " " << value;
            }
            // Reset before the next property, so that each is tried without the extreme values of
            // the one before.
            property.reset();
        }
    }
}

}  // namespace TableSkins_test
