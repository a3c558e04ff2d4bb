// An edition's editor with the skin that ships, and a way through its pages.
#pragma once

#include "support/editor/EditorRig.h"

#include <gtest/gtest.h>

struct SkinCase {
    Edition edition;
    std::string name;
    std::vector<std::string> tabs;

    std::vector<std::string> tabsAndOverlays() const {
        std::vector<std::string> all = tabs;
        all.insert(all.end(), {"Presets", "Settings"});
        return all;
    }

    friend void PrintTo(const SkinCase& skin, std::ostream* out) { *out << skin.name; }
};

inline const SkinCase skinCases[] = {
    {Edition::vantor1, "Vantor-1", {"Sound", "Play", "Matrix", "Effects"}},
    {Edition::vantor5, "Vantor-5", {"Sound", "Perform", "Effects"}},
    {Edition::vantor1M, "Vantor-1M", {"Sound", "Play", "Routing"}},
};

// The name of a page's tab, or of its button in the top bar.
inline std::string openerOf(const std::string& page) {
    return page == "Settings" ? page : page == "Presets" ? "Browse presets" : "Text " + page;
}

class ShippedSkin : public testing::TestWithParam<SkinCase> {
protected:
    explicit ShippedSkin(bool withSounds = false)
        : rig(EditorRig::shippedSkin,
              {.edition = GetParam().edition, .factoryPresets = withSounds}) {}

    void turnTo(const std::string& page) {
        rig.click(openerOf(page));
        ASSERT_TRUE(isShown(page));
    }
    bool isShown(const std::string& page) { return rig.control(page + " page").isVisible(); }

    std::vector<std::string> pages() const {
        std::vector<std::string> all = GetParam().tabs;
        all.push_back("Settings");
        return all;
    }

    // With those of the two bars, and without those that the page lies over.
    std::vector<AM_ViewControl*> controlsOf(const std::string& page) {
        std::vector<AM_ViewControl*> found;
        const auto collect = [&](AM_ViewControl& control) {
            if (control.isVisible())
                found.push_back(&control);
        };
        forEachViewControl(rig.control(page + " page").getFirstControl(), collect);
        if (page == GetParam().tabs.front())
            forEachViewControl(&rig.control("logo"), collect);
        return found;
    }

    EditorRig rig;
};
