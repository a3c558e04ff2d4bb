// What the tests of all controls do alike: saving a skin, and maltreating a control.
#pragma once

#include "AM_View/manager/AM_ViewResources.h"
#include "Platform/AM_Input.h"
#include "support/editor/EditorRig.h"

#include <gmock/gmock.h>
#include <sstream>

// The records of the controls on the pane "Page".
inline std::string recordsOfPage(EditorRig& rig) {
    std::ostringstream script;
    for (const auto output :
         {&AM_ViewControl::outputControlTree, &AM_ViewControl::outputPropertiesTree}) {
        for (AM_ViewControl& control : rig.control("Page").subControls()) {
            control.setStateFlags(true, false);
            (control.*output)(script);
        }
    }
    return script.str() + "\n";
}

// Expects that the page reads back as it was written; answers its records.
inline std::string expectRecordsSurvive(const std::string& controls) {
    const auto load = [](const std::string& text) {
        EditorRig rig(Skin::page() + text);
        return recordsOfPage(rig);
    };
    const std::string records = load(controls);
    EXPECT_EQ(load(records), records);
    return records;
}

// Gives every property of a new control of the type absurd values, in three sizes, and works it.
inline void maltreat(const std::string& type, const std::string& further = {}) {
    for (const AM_Rect& bounds : {AM_Rect{20, 20, 0, 0}, {20, 20, 3, 200}, {20, 20, 120, 40}}) {
        EditorRig rig(Skin::page() + Skin::control(type, "It", bounds) + further);
        AM_ViewControl& control = rig.control("It");
        for (int slot = 0; slot < control.getNumColours(); ++slot)
            control.setColour(rig.viewMan().resources().findColour("white"), slot);
        for (const char* value : {"1", "0", "-1000000000", "1000000000"}) {
            for (const AM_View_Property& row : control.getPropertyDescriptions())
                control.setProperty(row.name, 0, value);
            control.invalidate();
            rig.tick(2);
            rig.dragBy("It", {500, -500});
            rig.doubleClick("It");
            rig.rightClick("It");
            rig.wheel("It", -2);
            rig.key(AM_Key::escape);
        }
    }
}
