/*
 * Builds a popup menu from the editor's present state and hands it over to be shown. The builders
 * of the single groups read the current choice for the check mark and attach an action for the
 * click. Those actions run after the builders have returned, so they capture the manager by
 * reference and everything else by value. Skin and size also go into parameters of the engine,
 * while smoothing goes to the preferences and gamma to the options.
 */
#include "AM_View/panes/AM_AppearanceMenu.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_ViewNames.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewThemes.h"
#include "AM_View/manager/AM_ViewTree.h"

namespace {

// The place of 100% in the table of sizes. An entry's distance from it is the number of tenths by
// which the editor grows or shrinks.
constexpr int fullSizePosition = AM_ViewNames::positionOf(AM_EditorPreferences::sizeNames, "100%");
constexpr float sizesPerUnit = 10.0f;

// A name that the engine doesn't know is passed over in silence.
void setCoreParameter(AM_ViewMan& viewMan, std::string_view name, const AM_PortValue& value) {
    AM_View_Interface& engine = viewMan.getViewInterface();
    if (const ParamInfo* parameter = engine.findParameterByName("PCore", name))
        engine.view_setParameter(parameter->ParamID, value);
}

void addSkinEntries(AM_Menu::Menu& menu, AM_ViewMan& viewMan, bool offersDefault) {
    for (int position = 0; position < viewMan.themes().getNumThemes(); ++position) {
        const AM_Theme* theme = viewMan.themes().getTheme(position);
        // Takes the position and the name instead of the theme pointer, so the action doesn't
        // depend on that pointer staying valid.
        const auto choose = [&viewMan, position, name = theme->name] {
            viewMan.themes().selectTheme(position);
            setCoreParameter(viewMan, "GFile", AM_PortValue::text(name));
        };
        menu.addAction(theme->name, AM_Menu::verbatim, choose)
            .setChecked(theme == viewMan.themes().findThemeByPath());
    }
    menu.addSeparator();
    if (offersDefault)
        menu.addAction("make default", [&viewMan] { viewMan.skins().makeDefault(); });
    menu.addSeparator();
}

void addSizeEntries(AM_Menu::Menu& menu, AM_ViewMan& viewMan,
                    const AM_AppearanceMenuOptions& options) {
    for (int position = 0; position < options.numSizes; ++position) {
        // Two places above 100% give 2 steps and a scale of (2 + 10) / 10 = 1.2; three places
        // below give 0.7.
        const auto steps = static_cast<float>(position - fullSizePosition);
        const float scale = (steps + sizesPerUnit) / sizesPerUnit;
        // Starts from the unscaled bounds, so the label is the same whatever the present scale:
        // 800 x 600 at 1.2 reads 960 x 720. Multiplying before dividing keeps such products exact,
        // where a rounded factor could fall just short of a whole number and lose a unit when it
        // is cut.
        const vec2 size = viewMan.tree().getRootControl()->getBounds().size() *
                          (steps + sizesPerUnit) / sizesPerUnit;
        const auto choose = [&viewMan, steps, scale] {
            // The parameter takes the signed steps, not the factor: 2 for a scale of 1.2, 0 for
            // full size.
            setCoreParameter(viewMan, "GScale", steps);
            setCoreParameter(viewMan, "GScSet", 1.0f);
            viewMan.setScale(scale);
        };
        // The check mark needs an exact match, which holds for a scale that one of these actions
        // has set. A scale from elsewhere can leave all sizes unchecked.
        menu.addAction(
                AM_STD::toText("%s - %d x %d", AM_EditorPreferences::sizeNames[position].text,
                               AM_PixelRect::truncate(size.x), AM_PixelRect::truncate(size.y)),
                AM_Menu::verbatim, choose)
            .setChecked(scale == viewMan.getScale())
            .setEnabled(!options.disablesOversizes || viewMan.fitsScreen(scale));
    }
}

void addTextEntry(AM_Menu::Menu& menu, AM_ViewMan& viewMan) {
    static constexpr const PreferenceDescriptor& smooth = AM_EditorPreferences::textAntialiasing;
    // Any value but "YES" counts as off.
    const bool isSmooth =
        viewMan.preferences().getDefaultString(smooth.section, smooth.key, smooth.id,
                                               smooth.defaultValue, smooth.type) == "YES";
    // Writes the opposite of what was read while the menu was built, not of the value at the time
    // of the click.
    const auto toggle = [&viewMan, isSmooth] {
        viewMan.preferences().setPreference(smooth.section, smooth.key, isSmooth ? "NO" : "YES",
                                            smooth.id, smooth.type);
        // Text that is already on the screen still has the old smoothing until it is painted
        // again.
        viewMan.painter().invalidateRect();
    };
    menu.addSeparator();
    menu.addAction("Text Antialiasing", toggle).setChecked(isSmooth);
}

void addGammaEntries(AM_Menu::Menu& menu, AM_ViewMan& viewMan) {
    AM_Menu::Menu& gammas = menu.addSubMenu("Gamma", AM_Menu::translated);
    // The position in the table is itself the gamma level that is set and compared.
    for (int level = 0; level < std::ssize(AM_EditorPreferences::gammaNames); ++level)
        gammas
            .addAction(AM_EditorPreferences::gammaNames[level].text, AM_Menu::verbatim,
                       [&viewMan, level] { viewMan.options().setGraphicsGamma(level); })
            .setChecked(level == viewMan.options().getGraphicsGamma());
}

}  // namespace

void showAppearanceMenu(AM_ViewMan& viewMan, vec2 point, const AM_AppearanceMenuOptions& options) {
    AM_Menu::Menu menu(&viewMan.prompts().getLocale());
    // With too few skins the whole group is left out, "make default" and its separators included.
    if (viewMan.themes().getNumThemes() >= options.fewestSkins)
        addSkinEntries(menu, viewMan, options.offersPreferences);
    addSizeEntries(menu, viewMan, options);
    if (options.offersPreferences)
        addTextEntry(menu, viewMan);
    if (options.offersPreferences && viewMan.resources().showsBitmaps())
        addGammaEntries(menu, viewMan);
    viewMan.menus().showMenuAt(point, 0, std::move(menu));
}
