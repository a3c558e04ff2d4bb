/*
 * Keeps the list of skins and decides which of them is shown. A choice made by position is only
 * noted, and switchIfSelected() loads it once no press or dialog is under way. loadTheme() records
 * the theme's number before it replaces the skin, and giveUpTheme() uses that number to find the
 * theme that has to be left. For the initial choice, findCurrentSkin() asks the instance's
 * parameter first, then the user's preference, and falls back to the default file.
 */
#include "AM_View/manager/AM_ViewThemes.h"

#include "AM_Files/AM_FileView.h"
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"
#include "AudioModulesFrame/formats/AM_ScriptLine.h"

namespace {

// Skins that were written on another system part their paths by backslashes.
std::filesystem::path withSlashes(const std::filesystem::path& given) {
    return AM_FilesystemSupport::withForwardSlashes(given);
}

// The first match wins, so the order of listing decides between records with equal names or
// numbers. The pointer stays good when themes are added, because a deque doesn't move its elements
// when it grows at the end.
template <typename Predicate>
const AM_Theme* findThemeIf(const std::deque<AM_Theme>& themes, Predicate predicate) {
    const auto found = std::ranges::find_if(themes, predicate);
    return found == themes.end() ? nullptr : &*found;
}

}  // namespace

void AM_ViewThemes::scanThemes() {
    const auto themes = getDataFolderPath(FolderKind::themes, FolderDomain::common,
                                          &viewMan_.getProcessDescription());
    if (!themes)
        return;
    uint32_t number = 1;
    for (const path& folder : AM_FilesystemSupport::list(*themes, true, true)) {
        // Takes the errors of the file calls below, so that a folder that can't be read is passed
        // over and doesn't end the scan with an exception.
        std::error_code error;
        if (!std::filesystem::is_directory(folder, error))
            continue;
        std::filesystem::create_directory(folder / "Scripts", error);
        const path script = folder / "Scripts" / (viewMan_.getProductKey() + ".txt");
        if (!std::filesystem::exists(script, error))
            continue;
        // Only folders with a script for this product use up a number: if the second of three has
        // none, the first gets 1 and the third 2. The pictures are scanned under the same number,
        // even when addTheme() ignores the path as listed already.
        addTheme({script, folder.filename().string(), number,
                  std::filesystem::exists(folder / "EditorSetup.txt", error)});
        viewMan_.scanPictures(folder / "Images", number++);
    }
}

void AM_ViewThemes::addTheme(AM_Theme theme) {
    const auto hasItsPath = [&](const AM_Theme& listed) {
        // Both sides are converted, so that a\b.txt and a/b.txt count as the same script.
        return withSlashes(listed.path) == withSlashes(theme.path);
    };
    if (!findThemeIf(themes_, hasItsPath))
        themes_.push_back(std::move(theme));
}

const AM_Theme* AM_ViewThemes::getTheme(int position) const {
    if (position < 0 || position >= getNumThemes())
        return nullptr;
    return &themes_[static_cast<size_t>(position)];
}

const AM_Theme* AM_ViewThemes::findTheme(std::string_view name) const {
    return findThemeIf(themes_, [&](const AM_Theme& theme) { return theme.name == name; });
}

const AM_Theme* AM_ViewThemes::findOwnSkin() const {
    return findThemeIf(themes_, [](const AM_Theme& theme) { return theme.number == 0; });
}

const AM_Theme* AM_ViewThemes::findThemeByPath() const {
    const path& current = viewMan_.skins().getThemeFilePath();
    // A theme has to match by its whole path. An alternative is compared by file name alone, so
    // one listed as Blue.txt matches a loaded script in whatever folder, if that is its name.
    return findThemeIf(themes_, [&](const AM_Theme& theme) {
        return theme.number != 0 ? theme.path == current
                                 : withSlashes(theme.path).filename() == current.filename();
    });
}

bool AM_ViewThemes::isThemeFile(const path& script) const {
    return findThemeIf(themes_, [&](const AM_Theme& theme) {
               return theme.number != 0 && theme.path == script;
           }) != nullptr;
}

void AM_ViewThemes::selectTheme(int position) {
    // A position outside the list leaves an earlier choice pending.
    if (getTheme(position))
        pendingTheme_ = position;
}

// Not while a control is in the middle of a press, or waits for an answer.
void AM_ViewThemes::switchIfSelected() {
    // The choice is cleared before the load begins, so a theme selected during the load is kept
    // for the next call.
    if (pendingTheme_ && !viewMan_.prompts().getModal().isWaiting() &&
        !viewMan_.pointer().isTracking())
        loadTheme(*std::exchange(pendingTheme_, std::nullopt));
}

void AM_ViewThemes::loadTheme(int position) {
    const AM_Theme* theme = getTheme(position);
    if (!theme || !viewMan_.tree().getRootControl())
        return;
    skinState_ = theme->number;
    AM_ViewPaths& paths = viewMan_.paths();
    const std::optional<path> scripts = paths.getPath(AM_PathKind::scripts);
    // An alternative is a name among the scripts, so the main setup is pointed at it first and
    // then loaded from there. Without a scripts folder, the main setup that was set before is
    // loaded. A theme is loaded by its own path.
    if (theme->number == 0 && scripts)
        paths.setPath(AM_PathKind::mainSetup, *scripts / theme->path);
    viewMan_.skins().replaceSkin(theme->number == 0 ? paths.getPath(AM_PathKind::mainSetup)
                                                    : theme->path);
    viewMan_.editing().followNewSkin();
    viewMan_.skins().announceSkin(AM_TYPE_ViewControl);
    AM_STD::trace("done loading '%s'\n", paths.getPath(AM_PathKind::mainSetup).value_or(path()));
    viewMan_.infoLines().presetNameChanged();
    viewMan_.setScale(viewMan_.getScale());
}

const AM_Theme* AM_ViewThemes::giveUpTheme() {
    const AM_Theme* own = findOwnSkin();
    const AM_Theme* broken =
        findThemeIf(themes_, [&](const AM_Theme& theme) { return theme.number == skinState_; });
    // If the product's own skin is showing, the state is 0 and both searches stop at the first
    // record with number 0. The two pointers are then equal, and there is nothing to give up.
    if (!own || !broken || own == broken)
        return nullptr;
    skinState_ = 0;
    AM_View_Interface& interface = viewMan_.getViewInterface();
    // The parameter may hold a shortened name, so the theme's name is cut the same way before the
    // comparison. A parameter that names another skin is left as it is.
    if (const ParamInfo* chosen = interface.findParameterByName("PCore", "GFile");
        chosen && interface.getStringParameter(chosen->ParamID) ==
                      AM_View_Interface::cutToFit(*chosen, broken->name))
        interface.setStringParameter(*chosen, own->name);
    const char* preferred = viewMan_.preferences().getPreference("AllViews", "DefaultSkin", 0);
    if (preferred && preferred == broken->name)
        viewMan_.preferences().setPreference("AllViews", "DefaultSkin", own->name, 0,
                                             AM_PreferenceType::view, AM_PreferenceUpdate::store);
    return own;
}

uint32_t AM_ViewThemes::findCurrentSkin(path& script) {
    const AM_Theme* theme = nullptr;
    const AM_View_Interface& interface = viewMan_.getViewInterface();
    if (const ParamInfo* own = interface.findParameterByName("PCore", "GFile")) {
        const std::string stored = interface.getStringParameter(own->ParamID);
        // Themes whose names agree up to the parameter's limit can't be told apart here, and the
        // first one listed is taken.
        theme = findThemeIf(themes_, [&](const AM_Theme& listed) {
            return AM_View_Interface::cutToFit(*own, listed.name) == stored;
        });
    }
    const char* preferred = viewMan_.preferences().getPreference("AllViews", "DefaultSkin", 0);
    // The preference is looked up only when the parameter named no listed theme. If its name isn't
    // listed either, theme stays null and the default file is returned with number 0.
    if (theme)
        AM_STD::trace("!AM_STD::Strcmp( G_File, AScript->name ) %s", theme->name);
    else if (preferred && (theme = findTheme(preferred)))
        AM_STD::trace("will load %s, because it's set as user preference default skin",
                      theme->path);
    script = theme ? theme->path : path(getDefaultSkinFileName());
    return theme ? theme->number : 0;
}

std::optional<std::string> AM_ViewThemes::readDefaultSkinName() const {
    const std::optional<path> scripts = viewMan_.paths().getPath(AM_PathKind::scripts);
    if (!scripts)
        return std::nullopt;
    const auto file = AM_FileView::FileMap::open(*scripts / getDefaultSkinFileName());
    AM_ScriptLine line;
    int32_t position = 0;
    line.reset();
    line.tokenize(position, file.text());

    // A line that starts with THEME gives the skin's name, another one gives its script. The
    // search below therefore compares with the name or with the path.
    const bool isTheme = std::string_view(line.word(0)) == "THEME";
    const char* const value =
        line.getAttribute(isTheme ? ScriptAttribute::themeName : ScriptAttribute::includeFilename);
    // A string_view must not be built from a null pointer, so a missing attribute becomes an empty
    // name.
    const std::string_view named = value ? value : "";
    const AM_Theme* theme = findThemeIf(themes_, [&](const AM_Theme& listed) {
        return named == (isTheme ? listed.name : listed.path.string());
    });
    return theme ? std::optional(theme->name) : std::nullopt;
}

std::string AM_ViewThemes::getDefaultSkinFileName() const {
    // The parts are joined without a separator: the key Abc gives Abcdefault.txt.
    return viewMan_.getProductKey() + "default.txt";
}
