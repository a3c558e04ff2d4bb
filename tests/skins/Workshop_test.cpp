// What the skin workshop saves comes back, and no skin takes anything over from another.
#include "AM_View/Controls/labs/AM_CompositeView.h"
#include "AM_View/Controls/workshop/AM_View_ColourView.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewThemes.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "ShippedSkin.h"
#include "support/TestFiles.h"

#include <gmock/gmock.h>
#include <sstream>

namespace Workshop_test {

constexpr char lampFrame[] =
    "<svg width='40' height='40'><path fill='#0f0' d='M0 0H40V40H0Z'/></svg>";

std::string coloured(const std::string& type, const std::string& name, const AM_Rect& bounds,
                     const std::string& colour, const std::string& parent = "Page") {
    return Skin::control(type, name, bounds, parent) + Skin::property(name, "colours", colour);
}

// Takes names that the skins that ship use too, and the editor's own.
std::string loudTheme() {
    return "DEFAULT type='Font' property='FontSize' id='0' value='22'\n"
           "COLOUR name='white' rgba='FF00FFFF'\n"
           "COLOUR name='Ground' rgba='800080FF'\n"
           "COL_ELEMENT name='Ground end' parent='Ground' rgba='FF8000FF' location='1'\n"
           "COLOUR name='Panel top' rgba='0'\n"
           "GRAPHIC name='panel' path='0' type='rounded rect'\n"
           "GR_PROPERTY graphic='panel' name='colour' id='0' value='Ground'\n"
           "GR_PROPERTY graphic='Lock' name='colour' id='1' value='Ground'\n"
           "GR_PROPERTY graphic='Delete' name='Hue' id='0' value='0.5'\n"
           "GR_PROPERTY graphic='Delete' name='borderX' id='0' value='0.5'\n"
           "CURSOR name='UnoSplineWave.Arrow' graphic='Delete' hotspot='3, 4'\n" +
           coloured("Pane", "Page", {0, 0, 600, 400}, "Ground", "root") +
           coloured("Pane", "Clear", {10, 10, 200, 200}, "Panel top") +
           Skin::control("Pane", "Framed", {220, 10, 200, 200}) +
           Skin::property("Framed", "graphics", "panel") +
           Skin::property("Framed", "useOffscreen", "YES") +
           coloured("Pane", "Sheet", {0, 0, 200, 200}, "none", "Framed") +
           coloured("Pane", "Flap", {150, 20, 100, 40}, "white", "Sheet") +
           Skin::control("StandardFilter", "Tint", {0, 0, 200, 200}, "Sheet") +
           Skin::property("Tint", "hue", "0.3") + Skin::control("Pane", "Lamp", {10, 220, 90, 90}) +
           Skin::property("Lamp", "graphics", "Lamp") +
           Skin::control("Pane", "Bin", {110, 220, 90, 90}) +
           Skin::property("Bin", "graphics", "Delete") +
           Skin::control("UnoSplineWave", "Curve", {430, 10, 160, 200}) +
           coloured("Label", "Words", {210, 220, 200, 100}, "none") +
           Skin::property("Words", "colours", "white", 1) +
           Skin::property("Words", "labeltext", "Words") +
           Skin::property("Words", "FontVAlignment", "bottom");
}

class Workshop : public testing::TestWithParam<SkinCase> {
protected:
    struct Work {
        std::vector<AM_Pixel> picture;
        std::string file;
    };

    // The skin as a musician sees it.
    std::vector<AM_Pixel> showAsPlayed() {
        rig.run([&] { rig.viewMan().editing().setEditMode(false); });
        rig.wait(500);
        std::vector<AM_Pixel> picture = rig.snapshot();
        EXPECT_TRUE(rig.isPictureCurrent());
        rig.run([&] { rig.viewMan().editing().setEditMode(true); });
        return picture;
    }
    Work save() {
        std::vector<AM_Pixel> picture = showAsPlayed();
        rig.run([&] { rig.viewMan().skins().saveSetup(); });
        EXPECT_TRUE(rig.user().messages.empty()) << rig.user().messages.back().text;
        return {std::move(picture), readText(file())};
    }
    const std::filesystem::path& file() { return rig.viewMan().skins().getSetupPath(); }

    void switchTo(const char* name) {
        AM_ViewThemes& themes = rig.viewMan().themes();
        for (int position = 0; position < themes.getNumThemes(); ++position) {
            if (themes.getTheme(position)->name == name)
                themes.selectTheme(position);
        }
        rig.tick();
        ASSERT_EQ(themes.findThemeByPath()->name, name);
    }

    // But for the counter of objects, which is the last line.
    static std::string findFirstDifference(const std::string& first, const std::string& second) {
        std::istringstream firstLines(first), secondLines(second);
        for (std::string line, other;
             std::getline(firstLines, line) && !line.starts_with("V_PROPERTY");) {
            std::getline(secondLines, other);
            if (line != other)
                return line + " / " + other;
        }
        return {};
    }
    static void expectSame(const Work& work, const Work& expected) {
        EXPECT_TRUE(work.picture == expected.picture);
        EXPECT_EQ(findFirstDifference(expected.file, work.file), "");
    }

    const std::string theme = "Support/Themes/Loud/";
    EditorRig rig{EditorRig::shippedSkin,
                  {.edition = GetParam().edition,
                   .files = {{theme + "Scripts/" + GetParam().name + ".txt", loudTheme()},
                             {theme + "Images/Animations/Lamp/open.svg", lampFrame},
                             {theme + "Images/Controls/Lock.svg", lampFrame}},
                   .guiEditor = true}};
};

TEST_P(Workshop, NoPixelAndNoLineOfASkinChangesThroughSavingReopeningAndSwitching) {
    const std::vector<AM_Pixel> shipped = showAsPlayed();
    switchTo("Loud");
    const Work loud = save();
    EXPECT_THAT(loud.file, testing::HasSubstr("COLOUR name='Panel top' rgba='0'"));
    switchTo("Standard");
    save();
    rig.open();  // by now the browser's labels show the sound to go back to
    const Work standard = save();
    EXPECT_TRUE(standard.picture == shipped);
    EXPECT_NE(standard.file.find("property='FontSize' id='0' value='9.0"), std::string::npos);

    for (int round = 0; round < 2; ++round) {
        switchTo("Standard");
        expectSame(save(), standard);
        switchTo("Loud");
        expectSame(save(), loud);
        rig.open();
        expectSame(save(), standard);
    }
}

// For authors also after Backspace, since undo keeps the button.
TEST_P(Workshop, ASkinMayGoWhileTheHelpOfOneOfItsButtonsShows) {
    for (const bool isDeleted : {false, true}) {
        switchTo("Standard");
        AM_ViewControl& pages = rig.control("Pages");
        AM_ViewControl* button = nullptr;
        for (int page = 0; page < pages.getNumLayers() && !button; ++page) {
            rig.run([&] { pages.setCurrentLayer(page); });
            forEachViewControl(&pages, [&](AM_ViewControl& control) {
                const AM_Properties properties = control.getPropertyDescriptions();
                const AM_View_Property* help = properties.find("help");
                if (help && help->toText() != "" && control.isVisible())
                    button = &control;
            });
        }
        ASSERT_NE(button, nullptr);
        rig.run([&] { rig.viewMan().editing().setEditMode(isDeleted); });
        if (isDeleted)
            rig.click(*button);
        rig.moveTo(*button);
        EXPECT_EQ(rig.viewMan().pointer().getHoveredControl(), button);
        if (isDeleted)
            rig.key(AM_Key::backspace);
        switchTo("Loud");
        rig.wait(100);
        EXPECT_TRUE(rig.isPictureCurrent());
    }
}

TEST_P(Workshop, ItsToolsLetGoOfWhatHasGoneWithItsSkin) {
    auto& graphics = rig.control<AM_CompositeView>("*i*GraphicView");
    auto& colours = rig.control<AM_View_ColourView>("*i*ColourLabView");
    rig.run([&] {
        graphics.setEditGraphic(rig.viewMan().resources().findGraphic("panel"));
        colours.selectColour(rig.viewMan().resources().findColour("Panel"));
    });
    ASSERT_NE(graphics.getEditGraphic(), nullptr);
    switchTo("Loud");
    EXPECT_EQ(graphics.getEditGraphic(), nullptr);
    const AM_Colour* shown = colours.getCurrentColour();
    ASSERT_NE(shown, nullptr);
    EXPECT_EQ(rig.viewMan().resources().findColour(shown->getName()), shown);
}

TEST_P(Workshop, APageThatAnAuthorAddsCanBeOpened) {
    AM_ViewControl& pages = rig.control("Pages");
    const int added = pages.getNumLayers();
    rig.user().choose("Layers/Create New");
    rig.rightClick(pages.getBounds().position() + vec2{2, 2});
    rig.key(AM_Key::escape);
    const AM_Rect tabs = rig.control("Tabs").getBounds();
    for (const int page : {added, added - 1, added, 0}) {
        rig.click({tabs.x + tabs.width * (page + 0.5f) / (added + 1), tabs.centre().y});
        rig.wait(200);
        EXPECT_EQ(pages.getCurrentLayer(), page);
        EXPECT_TRUE(rig.control("Tabs").isVisible());
    }
}

// They lie over the panels of effects that are off, and over the steps that a pattern doesn't play.
TEST_P(Workshop, ShadesLetClicksThroughUnlessTheyWereChosenInTheOutline) {
    AM_ViewControl& pages = rig.control("Pages");
    int numShades = 0;
    const auto check = [&](AM_ViewControl& shade) {
        const AM_Properties properties = shade.getPropertyDescriptions();
        const AM_View_Property* passes = properties.find("clickThrough");
        if (!shade.isVisible() || !std::string_view(shade.getName()).ends_with(" shade") ||
            !passes || passes->toText() != "YES")
            return;
        ++numShades;
        const auto isHit = [&] {
            return rig.viewMan().tree().findControlAt(shade.getBounds().centre()) == &shade;
        };
        rig.run([&] { rig.viewMan().selection().selectOnly(nullptr); });
        EXPECT_FALSE(isHit()) << shade.getName();
        rig.run([&] { rig.viewMan().selection().selectOnly(&shade); });
        EXPECT_TRUE(isHit()) << shade.getName();
        rig.key(AM_Key::escape);
        EXPECT_FALSE(isHit()) << shade.getName() << ", as a musician clicks";
        rig.key(AM_Key::escape);
    };
    for (int page = 0; page < pages.getNumLayers(); ++page) {
        rig.run([&] { pages.setCurrentLayer(page); });
        forEachViewControl(&pages, check);
    }
    EXPECT_GT(numShades, 0);
}

INSTANTIATE_TEST_SUITE_P(Editions, Workshop, testing::ValuesIn(skinCases));

}  // namespace Workshop_test
