// What holds for every type of control: its menus work, and what they set is saved and cloned.
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewRegistry.h"
#include "support/editor/ControlChecks.h"

#include <set>

namespace EveryType_test {

using Lines = std::vector<std::string>;

// Controls that the menus of others offer as clients and partners.
std::string neighbours() {
    std::string skin = Skin::control("Pane", "Book", {300, 0, 90, 40}) +
                       Skin::property("Book", "layer", "Second", 1);
    for (const std::string type : {"Knob", "Rack", "StackedRack", "ModuleSelector", "Groups",
                                   "UnoSplineWave", "Multipoint", "SegmentEnvelope", "Palette"})
        skin += Skin::control(type, "Other" + type, {300, 50, 90, 40});
    return skin;
}

// Their clones lack more than their rows say.
const std::set<std::string> clonedInPart{"Meter",       "Grid",    "InfoDisplay",
                                         "RangeSlider", "Palette", "ModulationTable"};

// Without the line that makes the control, and with "It" for its name.
Lines settingsOf(AM_ViewControl& control) {
    std::stringstream script;
    control.setStateFlags(true, false);
    control.outputControl(script);
    control.outputProperties(script);
    const std::string own = std::string("control='") + control.getName() + "'";
    Lines lines;
    for (std::string line; std::getline(script, line);) {
        if (const auto at = line.find(own);
            at != line.npos && line.find("'prototype'") == line.npos)
            lines.push_back(line.replace(at, own.size(), "control='It'"));
    }
    return lines;
}

// Without those whose row says that clones don't take them over.
Lines clonedSettingsOf(AM_ViewControl& control) {
    Lines lines = settingsOf(control);
    for (const AM_View_Property& row : control.getPropertyDescriptions()) {
        const std::string name = " name='" + std::string(row.name) + "' ";
        if (!row.use.cloned)
            std::erase_if(lines,
                          [&](const std::string& line) { return line.find(name) != line.npos; });
    }
    return lines;
}

std::string titleOf(const std::string& entry) {
    return entry.substr(0, entry.find('/'));
}

struct Bench : EditorRig {
    explicit Bench(const std::string& type)
        : EditorRig(Skin::page() + neighbours() + Skin::control(type, "It", {20, 20, 200, 100})) {
        // Menus offer only what the GUI editor would save, which parts built by code never are.
        for (AM_ViewControl& each : control("Page").subControls()) {
            if (!each.getFirstControl())
                each.setStateFlags(true, false);
        }
    }

    // The context menu has only the control's own entries here.
    Lines showMenu(bool isEditMenu) {
        const int numMenus = user().numMenus;
        run([&] {
            if (isEditMenu) {
                it.showEditMenu({});
                return;
            }
            AM_Menu::Menu menu(&viewMan().prompts().getLocale());
            it.addContextMenuItems(menu);
            viewMan().menus().showMenuAt({}, 0, std::move(menu));
        });
        tick();
        return user().numMenus > numMenus ? user().menuLines() : Lines();
    }

    AM_ViewControl& it = control("It");
};

// Those at the top level, and of each sub-menu the last one that isn't ticked.
Lines pickEntries(const Lines& menu, const std::set<std::string>& commonTitles) {
    std::map<std::string, std::string> picked;
    for (const std::string& line : menu) {
        const bool isTicked = line.ends_with(" [x]");
        const std::string entry = line.substr(0, line.size() - (isTicked ? 4 : 0));
        if (!line.ends_with("-") && !line.ends_with(" [disabled]") &&
            !commonTitles.contains(titleOf(entry)) && !(isTicked && titleOf(entry) != entry))
            picked[titleOf(entry)] = entry;
    }
    Lines entries;
    for (const auto& [title, entry] : picked)
        entries.push_back(entry);
    return entries;
}

TEST(EveryType, WhatItsMenusSetIsSavedAndCloned) {
    ::setenv("PATH", "/nowhere", 1);  // no file manager opens
    std::set<std::string> commonTitles;
    std::vector<AM_ControlTableRow> types;  // known only while an editor is open
    for (const char* plain : {"XY", "Pane"}) {
        Bench bench(plain);
        types = AM_ViewRegistry::getControlTypeList();
        for (const std::string& line : bench.showMenu(true))
            commonTitles.insert(titleOf(line.substr(0, line.find(" ["))));
    }
    ASSERT_FALSE(types.empty());
    for (const AM_ControlTableRow& row : types) {
        if (row.category == AM_ControlCategory::uiEditor)
            continue;
        const std::string type(row.type->name);
        SCOPED_TRACE(type);
        Bench bench(type);
        for (const bool isEditMenu : {false, true}) {
            for (const std::string& entry : pickEntries(bench.showMenu(isEditMenu), commonTitles)) {
                bench.user().choose(entry);
                bench.showMenu(isEditMenu);
            }
        }
        const Lines settings = settingsOf(bench.it);
        std::string script =
            Skin::page() + neighbours() + Skin::control(type, "It", bench.it.getBounds());
        for (const std::string& line : settings)
            script += line + "\n";
        bench.run([&] {
            const Lines cloned = settingsOf(*bench.it.clone());
            if (!clonedInPart.contains(type)) {
                EXPECT_EQ(cloned, clonedSettingsOf(bench.it)) << "clone";
            }
        });
        bench.close();
        EditorRig reloaded(script);
        EXPECT_EQ(settingsOf(reloaded.control("It")), settings) << "reloaded";
    }
}

}  // namespace EveryType_test
