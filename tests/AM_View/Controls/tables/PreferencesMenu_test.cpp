// The preferences page: what it lists, and what a choice does.
#include "AM_View/Controls/tables/AM_View_PreferencesMenu.h"
#include "AM_View/Controls/tables/TableTests.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "support/EditionPlayer.h"
#include "support/editor/Picture.h"

namespace PreferencesMenu_test {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using Page = AM_View_PreferencesMenu;

// Runs the preferences page in a simulated editor and checks its rows, its layout and the effects
// of a choice. A test builds a skin from pageSkin(), opens it in a PreferencesRig, picks values
// with choose() and compares lines(), the view or the window. StoredPreferences loads the saved
// values separately, to show that a choice was written and not just displayed. Choices outlast a
// closed editor and reach other rigs, so several tests end by choosing the usual values again.
std::string pageSkin(float height = 380) {
    std::string skin = tablePage() + Skin::control("PreferencesMenu", "Prefs", {10, 10, 9, height});
    for (const auto& [name, value] : {std::pair{"headerWidth", "320"},
                                      {"propertyNameWidth", "170"},
                                      {"valueWidth", "125"},
                                      {"FontSize", "12"},
                                      {"FontVOffset", "1"},
                                      {"rowHeightFactor", "1.5"},
                                      {"graphics", "arrow"},
                                      {"showExpandButtons", "1"}})
        skin += Skin::property("Prefs", name, value);
    return skin;
}

// Keeps the editor closed while the base is built, because the arrow picture named by the skin
// must be in the data folder before the editor opens.
struct PreferencesRig : EditorRig {
    explicit PreferencesRig(const std::string& skin = pageSkin(), RigOptions options = {})
        : EditorRig(skin, closed(std::move(options))) {
        const std::filesystem::path images = dataFolder() / "Data/Images";
        std::filesystem::create_directories(images);
        // Sixteen white pixels fill the 4 by 4 picture.
        std::vector<AM_Pixel> pixels(16, 0xFFFFFFFF);
        ::writePng(AM_PixelView{pixels.data(), 4, 4, 4}, images / "arrow.png");
        open();
    }
    // Overrides whatever the caller set for opens. It is static because it runs before the base
    // class is constructed.
    static RigOptions closed(RigOptions options) {
        options.opens = false;
        return options;
    }

    Page& page() { return control<Page>("Prefs"); }
    // Searches by the stored key, not the displayed name, so a skin that renames the row does not
    // matter. It throws when no group has the key.
    const Page::Row& row(std::string_view key) {
        for (const Page::Group& group : page().getGroups()) {
            for (const Page::Row& each : group.rows) {
                if (each.entry->stored.key == key)
                    return each;
            }
        }
        throw std::runtime_error("no row for " + std::string(key));
    }
    // The answer is set first, since the click opens the menu that uses it. The value cell must be
    // in view, because the click goes to its present position.
    void choose(std::string_view key, const std::string& entry) {
        user().choose(entry);
        click(page().getValueBounds(row(key)).centre());
    }
    // Gives one text for each row in page order, using displayed names, such as "Looks/Fine
    // text=smooth".
    std::vector<std::string> lines() {
        std::vector<std::string> texts;
        for (const Page::Group& group : page().getGroups()) {
            for (const Page::Row& each : group.rows)
                texts.push_back(group.name + "/" + each.name + "=" +
                                std::string(page().getValueText(each)));
        }
        return texts;
    }
};

// What a new process would find in the edition's file.
struct StoredPreferences : AM_IPreferencesStorage {
    // loadPreferences() hands each value back through setPreference(), which fills the map.
    explicit StoredPreferences(EditorRig& rig) {
        AM_Preferences::loadPreferences(rig.viewMan().getProcessDescription(), *this);
    }
    void setPreference(std::string_view, std::string_view key, std::string_view value, uint32_t,
                       AM_PreferenceType) override {
        // The first argument is dropped, so of two entries with the same key the later one stays.
        values[std::string(key)] = value;
    }
    const char* getPreference(std::string_view, std::string_view, uint32_t) override {
        return nullptr;
    }
    void setAuthor(std::string_view) override {}

    std::map<std::string, std::string> values;
};

TEST(PreferencesMenu, TheSkinGroupsRenamesAndHides) {
    std::string skin = pageSkin();
    // The list mixes useful and useless entries. "Nothing->Empty" matches no preference and "no
    // arrow" has no separator, so neither leaves a trace. For the repeated display name the later
    // one, "Fine text", wins. The exact rule for "Text Antialiasing:YES" beats "All:YES", which
    // still turns the YES of MouseWheel Raster into "On".
    for (const auto& [name, value] : {std::pair{"AddToGroup", "Nothing->Empty"},
                                      {"AddToGroup", "AllViews->Looks"},
                                      {"AddToGroup", "All->Looks"},
                                      {"AddToGroup", "no arrow"},
                                      {"AddToGroupIgnoreList", "AudioPrefs"},
                                      {"AddToGroupIgnoreList", "PresetBrowser"},
                                      {"AddToGroupIgnoreList", "PresetManager"},
                                      {"AddToPreferenceIgnoreList", "DefaultUISize"},
                                      {"PreferenceDisplayName", "Text Antialiasing->Zig"},
                                      {"PreferenceDisplayName", "Text Antialiasing->Fine text"},
                                      {"ValueDisplayName", "Text Antialiasing:YES->smooth"},
                                      {"ValueDisplayName", "All:YES->On"}})
        skin += Skin::property("Prefs", name, value);
    const auto expected = ElementsAre("Looks/Fine text=smooth", "Looks/Graphics Gamma=neutral",
                                      "Looks/MouseWheel Raster=On");
    PreferencesRig rig(skin);
    EXPECT_THAT(rig.lines(), expected);

    // Writes the properties out and loads them into a bare page, so repeated entries such as
    // AddToGroup must all survive saving.
    PreferencesRig saved(tablePage() + Skin::control("PreferencesMenu", "Prefs", {0, 0, 9, 99}) +
                         Skin::property("Prefs", "graphics", "arrow") +
                         propertyRecords(rig.page()));
    EXPECT_THAT(saved.lines(), expected);

    rig.run([&] {
        AM_ViewControl& original = rig.page();
        // The clone takes over the name, so rig.page() finds the copy from here on and lines()
        // shows whether it kept the rules.
        original.clone()->setName("Prefs");
        original.setName("Original");
    });
    EXPECT_THAT(rig.lines(), expected);
}

TEST(PreferencesMenu, AChoiceReachesTheFileTheEngineAndOtherEditors) {
    PreferencesRig rig;
    PreferencesRig other;
    showPicture(rig, "preferences");
    const std::vector<AM_Pixel> before = other.snapshot();
    rig.choose("HQ Default", "YES");
    // These are the lines from when the menu opened, so the tick is still at the old value.
    EXPECT_THAT(rig.user().menuLines(), ElementsAre("NO [x]", "YES"));
    EXPECT_EQ(StoredPreferences(rig).values["HQ Default"], "YES");
    // The other editor was already open and takes over the new value on its tick.
    other.tick();
    EXPECT_NE(other.snapshot(), before);

    // The engine reports its own value to an editor that opens.
    rig.close();
    rig.open();
    rig.render();
    EXPECT_THAT(rig.lines(), Contains("AudioPrefs/HQ Default=YES"));
    EXPECT_THAT(rig.lines(), Not(Contains("PresetBrowser/ShowJunk=NO")));
    // Puts back the value that the other tests start from.
    rig.choose("HQ Default", "NO");
}

TEST(PreferencesMenu, GammaAndSizeActAtOnce) {
    PreferencesRig rig;
    rig.choose("Graphics Gamma", "darker");
    EXPECT_EQ(rig.viewMan().options().getGraphicsGamma(), 4);
    rig.choose("DefaultUISize", "150%");
    // The skin page is 900 wide, and 900 times 1.5 is 1350.
    EXPECT_EQ(rig.window().bounds.width, 1350);
    rig.close();
    rig.open();
    // The reopened editor must take its scale from the stored choice.
    EXPECT_FLOAT_EQ(rig.viewMan().getScale(), 1.5f);

    rig.choose("Graphics Gamma", "neutral");
    rig.choose("DefaultUISize", "100%");
}

// Also the size that was chosen on a larger one.
TEST(PreferencesMenu, NoEditorOpensLargerThanItsScreen) {
    PreferencesRig rig;
    rig.choose("DefaultUISize", "150%");
    rig.close();
    // Only the screen shrinks; the stored size is still 150%.
    rig.display().screen = {0, 0, 1100, 900};
    rig.open();
    rig.tick();
    // At 120% the page is 1080 wide and fits into 1100. At 130% it would be 1170, which is why the
    // menu below disables that entry.
    EXPECT_EQ(rig.window().bounds.width, 1080);
    rig.choose("DefaultUISize", "100%");
    EXPECT_THAT(rig.user().menuLines(), testing::IsSupersetOf({"120%", "130% [disabled]"}));
    rig.choose("DefaultUISize", "100%");
}

TEST(PreferencesMenu, ChoosingASkinReplacesThePageOnlyAfterTheClick) {
    // Each theme has a pane of its own name, so finding that pane tells which skin is loaded.
    const auto theme = [](const std::string& name, const char* control) {
        return std::pair("Support/Themes/" + name + "/Scripts/Vantor-1.txt",
                         pageSkin() + Skin::control("Pane", control, {500, 10, 20, 20}));
    };
    // Spaces, a colon and the length must survive the folder name, the menu, the parameter text
    // and the preferences file.
    const std::string longName = "Late nights: a theme of my very own";
    PreferencesRig rig(pageSkin(), {.files = {theme("Dark", "Moon"), theme(longName, "Lamp")}});
    PreferencesRig other;
    for (const auto& [name, control] : {std::pair(longName, "Lamp"), {"Dark", "Moon"}}) {
        // Must be taken before the choice: afterwards rig.page() would return the new page, and
        // the test could not tell that the old one is gone.
        const AM_ControlRef<> page(&rig.page());
        rig.choose("DefaultSkin", name);
        rig.tick();
        EXPECT_FALSE(page);
        EXPECT_TRUE(rig.viewMan().tree().findControl(control));
        EXPECT_EQ(rig.getText("PCore:GFile"), name);
        EXPECT_EQ(StoredPreferences(rig).values["DefaultSkin"], name);
        other.tick();
        // An editor that is already open keeps its skin, even after a tick.
        EXPECT_FALSE(other.viewMan().tree().findControl(control));
    }
}

TEST(PreferencesMenu, ScrollingAndFoldingMoveWhatAClickHits) {
    PreferencesRig rig(pageSkin(120));
    Page& page = rig.page();
    // Asks for the bounds anew each time, because scrolling and folding move the cell.
    const auto lastCell = [&] { return page.getValueBounds(page.getGroups().back().rows.back()); };
    const float start = lastCell().y;
    rig.wheel(page, 1);
    // The page is already at its top, so a notch upwards does nothing.
    EXPECT_EQ(lastCell().y, start);
    rig.wheel(page, -2);
    // Two notches down move the rows up by 20 pixels, 10 a notch.
    EXPECT_EQ(lastCell().y, start - 20);
    // 200 pixels is more than the page is high, so the bar ends at its bottom and the last row
    // comes fully into view.
    rig.dragBy(page.getScrollBar().getBounds().centre(), {0, 200});
    EXPECT_TRUE(page.getBounds().contains(lastCell()));
    rig.click(lastCell().centre());
    EXPECT_EQ(rig.user().numMenus, 1);

    rig.wheel(page, 50);
    // Works from the front because folding a group brings the next header up. The button position
    // is read only after the fold before it.
    for (const Page::Group& group : page.getGroups())
        rig.click(page.getExpandButtonBounds(group).centre());
    EXPECT_THAT(page.getGroups(), testing::Each(testing::Field(&Page::Group::isExpanded, false)));
    // Eleven clicks from y 15 to 115 sweep the value column. Folded rows must not react, so the
    // menu count stays at 1.
    for (float y = 15; y < 125; y += 10)
        rig.click(vec2{lastCell().centre().x, y});
    EXPECT_EQ(rig.user().numMenus, 1);
    rig.doubleClick(page.getExpandButtonBounds(page.getGroups().front()).centre());
    // The group was folded, so two clicks open it and fold it again.
    EXPECT_FALSE(page.getGroups().front().isExpanded) << "both clicks count";
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(PreferencesMenu, TheNumberOfThreadsIsLeftToAHostWithAPool) {
    PreferencesRig rig(pageSkin(), {.edition = Edition::vantor5});
    const auto threads = Contains("AudioPrefs/Number Of Threads=4");
    EXPECT_THAT(rig.lines(), threads);
    rig.close();
    // It is enough that the host sets the function: this one returns false each time, and the row
    // is still left out.
    rig.player().engine.taskRequester().requestExec = [](uint32_t) { return false; };
    rig.open();
    EXPECT_THAT(rig.lines(), Not(threads));
}

TEST(PreferencesMenu, TheAdviceOnLatencyComesAndGoesWithItsRow) {
    PreferencesRig rig(pageSkin() + Skin::property("Prefs", "AddToGroup", "AudioPrefs->Audio") +
                       Skin::control("Label", "PreferencesMenuInfo", {400, 10, 300, 60}));
    const AM_ViewControl& label = rig.control("PreferencesMenuInfo");
    EXPECT_THAT(rig.lines(), Contains("Audio/* BaseLatencyBuffer16=YES"));
    // The label is found by its name, and the star in front of the row's name matches the one that
    // starts the advice.
    EXPECT_TRUE(label.getLabelText()->starts_with("* We recommend"));
    // Folding the front group hides the starred row, and the advice must go with it.
    rig.click(rig.page().getExpandButtonBounds(rig.page().getGroups().front()).centre());
    EXPECT_EQ(label.getLabelText(), "");
}

TEST(PreferencesMenu, ItClosesTheBrowserWhileItIsShown) {
    PreferencesRig rig(pageSkin() + Skin::control("Pane", "PresetBrowserOVL", {500, 10, 20, 20}));
    AM_ViewControl& browser = rig.control("PresetBrowserOVL");
    rig.run([&] {
        // The page starts out visible, so it is hidden first to make showing it a real change.
        // Hiding it again must bring back the browser it closed, all within one run and without a
        // tick.
        rig.page().setVisibleForLayer(false);
        browser.setVisibleForLayer(true);
        rig.page().setVisibleForLayer(true);
        EXPECT_FALSE(browser.isVisible());
        rig.page().setVisibleForLayer(false);
        EXPECT_TRUE(browser.isVisible());
    });
}

}  // namespace PreferencesMenu_test
