// Writes what the GUI editor has made: the skin, templates, and the choice of the default skin.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_CursorProtocol.h"
#include "AM_View/core/AM_RootView.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_MessageBox.h"
#include "AM_View/drawing/AM_ScriptOutput.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/graphics/AM_ViewCursor.h"
#include "Platform/AM_Platform.h"

#include <fstream>
#include <sstream>

namespace {

// The title lines of the sections, between the asterisks.
constexpr std::string_view defaultsTitle = "\t\t\t\t\t   Default/Pref Properties           ";
constexpr std::string_view coloursTitle = "\t\t\t\t\t   Colours                           ";
constexpr std::string_view graphicsTitle = "\t\t\t\t\t Graphics                            ";
constexpr std::string_view cursorsTitle = "                       Cursors                         ";
constexpr std::string_view controlsTitle = "\t\t\t\t\t Controls                            ";
constexpr std::string_view templateTitle = controlsTitle.substr(0, controlsTitle.size() - 1);
constexpr std::string_view propertiesTitle = "\t\t\t\t\tProperties                           ";

void writeBanner(std::ostream& script, std::string_view title) {
    constexpr std::size_t width = 56;
    const std::string rule(width, '*');
    const std::string blankLine = "\n*" + std::string(width - 1, ' ') + '*';
    script << "\n\n/" << rule << blankLine << "\n*" << title << '*' << blankLine << '\n'
           << rule << '/';
}

// Oldest first, so that reading them keeps their order.
void writeDefaults(std::ostream& script, AM_PreferencesView* preferences) {
    const auto entries =
        preferences ? preferences->getDefaultProperties() : std::vector<AM_PreferenceEntry*>();
    if (entries.empty())
        return;
    writeBanner(script, defaultsTitle);
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
        const AM_StoredPreference& stored = (*entry)->stored;
        printRecord(script, "\n\nDEFAULT type='%s' property='%s' id='%d' value='%s'",
                    stored.section, stored.key, stored.id, stored.value);
    }
    AM_STD::trace("%d preferences written", entries.size());
}

void writeColoursAndGraphics(std::ostream& script, AM_ViewMan& viewMan) {
    if (viewMan.getColourRoot()) {
        writeBanner(script, coloursTitle);
        viewMan.sendMessage(AM_TYPE_ViewColour, AM_Message_OutputRecord, 0, &script);
    }
    if (viewMan.getGraphicsRoot()) {
        writeBanner(script, graphicsTitle);
        viewMan.sendMessage(AM_TYPE_ViewGraphic, AM_Message_OutputRecord, 0, &script);
        viewMan.sendMessage(AM_TYPE_ViewGraphic, AM_Message_OutputProperties, 0, &script);
    }
}

// Those of the skin's own that a control uses.
void writeCursors(std::ostream& script, const AM_ViewMan& viewMan) {
    const std::vector<AM_ViewCursor*> cursors = viewMan.getCursors();
    if (cursors.empty())
        return;
    writeBanner(script, cursorsTitle);
    script << "\n\n";
    const std::set<std::string> used = collectCursorNames(viewMan.getRootControl());
    for (const AM_ViewCursor* cursor : cursors) {
        if (!cursor->getGraphic() || !used.contains(cursor->getName()))
            continue;
        printRecord(script, "CURSOR name='%s' graphic='%s' hotspot='%.2f, %.2f'", cursor->getName(),
                    cursor->getGraphic()->getName(), cursor->getHotspot().x,
                    cursor->getHotspot().y);
        if (const std::optional<vec2> size = cursor->getSize())
            printRecord(script, " size='%.2f, %.2f'", size->x, size->y);
        script << '\n';
    }
}

// All controls first, so that a property may name any of them.
void writeChildControls(std::ostream& script, const AM_ViewControl& parent,
                        std::string_view title) {
    if (!parent.getFirstControl())
        return;
    writeBanner(script, title);
    for (AM_ViewControl& child : parent.subControls())
        child.outputControlTree(script);
    writeBanner(script, propertiesTitle);
    for (AM_ViewControl& child : parent.subControls())
        child.outputPropertiesTree(script);
}

// Nothing of such a skin would be written: saving would empty its file.
bool isOnlyPlayed(const AM_RootView& root) {
    for (const AM_ViewControl& control : root.subControls()) {
        if (control.isShown())
            return false;
    }
    return root.getFirstControl() != nullptr;
}

constexpr std::string_view counterRecord = "\n\nV_PROPERTY name='ObjectInstance' id='0' value='";

// The tools use up numbers too; that alone is no change of the skin.
bool differsOnlyInCounter(const std::filesystem::path& file, std::string_view script) {
    std::ostringstream stored;
    stored << std::ifstream(file, std::ios::binary).rdbuf();
    const auto beforeCounter = [](std::string_view text) {
        return text.substr(0, text.rfind(counterRecord));
    };
    return beforeCounter(stored.view()) == beforeCounter(script);
}

bool storeScript(const std::filesystem::path& file, const std::ostringstream& script) {
    AM_STD::trace("saving to %s", file);
    const bool isWritten = !file.empty() && AM_Platform::writeFileSafely(file, script.view());
    if (!isWritten)
        AM_STD::trace("couldn't write: '%s'", file);
    return isWritten;
}

template <typename Matches>
const AM_Theme* findThemeThat(const AM_ViewMan& viewMan, Matches matches) {
    for (int position = 0; position < viewMan.getNumThemes(); ++position) {
        if (matches(*viewMan.getTheme(position)))
            return viewMan.getTheme(position);
    }
    return nullptr;
}

}  // namespace

void AM_ViewMan::saveSetup() {
    AM_RootView* root = getRootView();
    if (!root)
        return;
    if (isOnlyPlayed(*root))
        return AM_STD::trace("%s wasn't loaded for editing, and isn't saved", getSetupPath());
    root->sendMessage(AM_TYPE_ViewControl, AM_Message_RemoveDisposed, 0, nullptr);

    std::ostringstream script;
    writeDefaults(script, getPreferencesView());
    writeColoursAndGraphics(script, *this);
    writeCursors(script, *this);
    writeChildControls(script, *root, controlsTitle);
    root->outputProperties(script);
    script << counterRecord << std::to_string(nextObjectId_) << "'";
    if (differsOnlyInCounter(getSetupPath(), script.view()) || storeScript(getSetupPath(), script))
        flushUndoHistory();
    else
        AM_Dialog::messageBox(
            &getLocale(), AM_Dialog::key("The skin was not saved"),
            getLocale().getString("can't write {file}", {{"file", getSetupPath().string()}}));
}

void AM_ViewMan::saveControlAsTemplate(AM_ViewControl& control) {
    const std::string name = control.getName();
    std::ostringstream script;
    control.setName("*placeholder*");
    writeChildControls(script, control, templateTitle);
    control.setName(name);

    path file = getSetupPath();
    if (!file.empty())
        file.replace_filename(file.stem().string() + AM_STD::sanitizeFileName(name) + ".txt");
    storeScript(file, script);
}

void AM_ViewMan::makeDefault() {
    const std::optional<path> scripts = getPath(AM_PathKind::scripts);
    if (!scripts)
        return AM_STD::trace("Not a valid script path, can't make default");
    const path defaultFile = *scripts / getDefaultSkinFileName();

    std::ostringstream script;
    const AM_Theme* theme = nullptr;
    if (skinState_ != 0) {
        theme =
            findThemeThat(*this, [&](const AM_Theme& each) { return each.number == skinState_; });
        if (!theme)
            return AM_STD::trace("Not a valid script, can't make default");
        printRecord(script, "THEME name='%s'\n", theme->name);
    } else {
        // The main setup only includes the default file: naming it there would close a circle.
        const std::optional<path> setup = getPath(AM_PathKind::mainSetup);
        if (!setup || *setup == defaultFile || *setup == *scripts / (getProductKey() + ".txt"))
            return AM_STD::trace("Couldn't make default: Editor opened on default theme...");
        theme = findThemeThat(*this,
                              [&](const AM_Theme& each) { return each.path == setup->filename(); });
        printRecord(script, "INCLUDE filename='%s'\n", setup->filename());
    }
    if (storeScript(defaultFile, script) && theme)
        setPreference("AllViews", "DefaultSkin", theme->name, 0, AM_PreferenceType::view,
                      AM_PreferenceUpdate::store);
}
