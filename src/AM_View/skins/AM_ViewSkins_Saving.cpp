// Writes what the GUI editor has made: the skin, templates, and the choice of the default skin.
#include "AM_Files/AM_FileView.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_RootView.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_MessageBox.h"
#include "AM_View/drawing/AM_ScriptOutput.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/graphics/AM_ViewCursor.h"
#include "AM_View/manager/AM_CursorProtocol.h"
#include "AM_View/manager/AM_ViewCursors.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewThemes.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/AM_ViewUndo.h"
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

// Those of another theme may have the same names.
void writeGraphics(AM_ViewMan& viewMan, AM_Message message) {
    const int theme = static_cast<int>(viewMan.themes().getSkinState());
    viewMan.getHost()->forEach(AM_TYPE_ViewGraphic, [&](AM_Object& object) {
        const auto* graphic = dynamic_cast<const AM_Graphic*>(&object);
        if (graphic && (graphic->getId() == 0 || graphic->getId() == theme))
            object.receiveMessage(&viewMan, message);
    });
}

void writeColoursAndGraphics(std::ostream& script, AM_ViewMan& viewMan) {
    if (viewMan.resources().getColourRoot()) {
        writeBanner(script, coloursTitle);
        viewMan.sendMessage(AM_TYPE_ViewColour, AM_Message_OutputRecord{script});
    }
    if (viewMan.resources().getGraphicsRoot()) {
        writeBanner(script, graphicsTitle);
        writeGraphics(viewMan, AM_Message_OutputRecord{script});
        writeGraphics(viewMan, AM_Message_OutputProperties{script});
    }
}

// Those of the skin's own that a control uses.
void writeCursors(std::ostream& script, const AM_ViewMan& viewMan) {
    const std::vector<AM_ViewCursor*> cursors = viewMan.cursors().getCursors();
    if (cursors.empty())
        return;
    writeBanner(script, cursorsTitle);
    script << "\n\n";
    const std::set<std::string> used = collectCursorNames(viewMan.tree().getRootControl());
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

std::filesystem::path backupOf(const std::filesystem::path& file) {
    return file.native() + ".bak";
}

// For what the editor doesn't hold: no later save replaces it.
std::filesystem::path lastingBackupOf(const std::filesystem::path& file) {
    int number = 1;
    std::filesystem::path backup;
    do
        backup = backupOf(file).native() + std::to_string(number++);
    while (AM_Platform::stampOf(backup) != AM_Platform::FileStamp());
    return backup;
}

// True when nothing of the file would be lost by replacing it.
bool keepBackup(const std::filesystem::path& file, const std::filesystem::path& backup) {
    if (AM_Platform::stampOf(file).size == 0)
        return true;
    const auto old = AM_FileView::FileMap::open(file);
    return old.size() > 0 && AM_Platform::writeFileSafely(backup, old.text());
}

bool storeScript(const std::filesystem::path& file, std::string_view script) {
    AM_STD::trace("saving to %s", file);
    const bool isWritten = !file.empty() && AM_Platform::writeFileSafely(file, script);
    if (!isWritten)
        AM_STD::trace("couldn't write: '%s'", file);
    return isWritten;
}

void reportUnwritten(AM_Locale& locale, const std::filesystem::path& file) {
    AM_Dialog::messageBox(&locale, AM_Dialog::key("The skin was not saved"),
                          locale.getString("can't write {file}", {{"file", file.string()}}));
}

template <typename Matches>
const AM_Theme* findThemeThat(const AM_ViewThemes& themes, Matches matches) {
    for (int position = 0; const AM_Theme* theme = themes.getTheme(position); ++position) {
        if (matches(*theme))
            return theme;
    }
    return nullptr;
}

}  // namespace

void AM_ViewSkins::saveSetup() {
    AM_RootView* root = viewMan_.tree().getRootView();
    if (!root)
        return;
    if (isOnlyPlayed(*root))
        return AM_STD::trace("%s wasn't loaded for editing, and isn't saved", getSetupPath());
    const std::optional<path> backup = chooseBackup();
    if (!backup)
        return;
    root->sendMessage(AM_TYPE_ViewControl, AM_Message_RemoveDisposed{});

    std::ostringstream script;
    writeDefaults(script, viewMan_.preferences().getPreferencesView());
    writeColoursAndGraphics(script, viewMan_);
    writeCursors(script, viewMan_);
    writeChildControls(script, *root, controlsTitle);
    root->outputProperties(script);
    script << counterRecord << std::to_string(viewMan_.resources().getNextObjectId()) << "'";
    if (!differsOnlyInCounter(getSetupPath(), script.view())) {
        if (!replaceScript(getSetupPath(), script.view(), *backup))
            return;
        progress_.numLostRecords = 0;
    }
    setupStamp_ = AM_Platform::stampOf(getSetupPath());
    viewMan_.history().flushUndoHistory();
}

std::optional<std::filesystem::path> AM_ViewSkins::chooseBackup() const {
    const path& file = getSetupPath();
    const AM_Platform::FileStamp present = AM_Platform::stampOf(file);
    if (present.size != 0 && present != setupStamp_)
        return confirmReplacing(file, "{file} has changed. Replace it?");
    if (present.size != 0 && progress_.numLostRecords != 0)
        return confirmReplacing(file, "{file} was not read whole. Replace it?");
    return backupOf(file);
}

std::optional<std::filesystem::path> AM_ViewSkins::confirmReplacing(
    const path& file, std::string_view question) const {
    AM_Locale& locale = viewMan_.prompts().getLocale();
    const path backup = lastingBackupOf(file);
    const std::string text = locale.getString(
        question, {{"file", file.string()}, {"backup", backup.filename().string()}});
    const bool isConfirmed =
        AM_Dialog::messageBox(&locale, AM_Dialog::key("Replace the file?"), text,
                              AM_Dialog::Button::yes | AM_Dialog::Button::no,
                              AM_Dialog::Icon::warning) == AM_Dialog::Button::yes;
    return isConfirmed ? std::optional(backup) : std::nullopt;
}

bool AM_ViewSkins::replaceScript(const path& file, std::string_view script,
                                 const path& backup) const {
    const bool isReplaced = keepBackup(file, backup) && storeScript(file, script);
    if (!isReplaced)
        reportUnwritten(viewMan_.prompts().getLocale(), file);
    return isReplaced;
}

void AM_ViewSkins::saveControlAsTemplate(AM_ViewControl& control) {
    const std::string name = control.getName();
    std::ostringstream script;
    control.setName("*placeholder*");
    writeChildControls(script, control, templateTitle);
    control.setName(name);

    path file = getSetupPath();
    if (!file.empty())
        file.replace_filename(file.stem().string() + AM_STD::sanitizeFileName(name) + ".txt");
    const bool isNew = AM_Platform::stampOf(file) == AM_Platform::FileStamp();
    if (const std::optional<path> backup =
            isNew ? backupOf(file) : confirmReplacing(file, "{file} exists already. Replace it?"))
        replaceScript(file, script.view(), *backup);
}

void AM_ViewSkins::makeDefault() {
    const std::optional<path> scripts = viewMan_.paths().getPath(AM_PathKind::scripts);
    if (!scripts)
        return AM_STD::trace("Not a valid script path, can't make default");
    const AM_ViewThemes& themes = viewMan_.themes();
    const path defaultFile = *scripts / themes.getDefaultSkinFileName();

    std::ostringstream script;
    const AM_Theme* theme = nullptr;
    if (const uint32_t number = themes.getSkinState(); number != 0) {
        theme = findThemeThat(themes, [&](const AM_Theme& each) { return each.number == number; });
        if (!theme)
            return AM_STD::trace("Not a valid script, can't make default");
        printRecord(script, "THEME name='%s'\n", theme->name);
    } else {
        // The main setup only includes the default file: naming it there would close a circle.
        const std::optional<path> setup = viewMan_.paths().getPath(AM_PathKind::mainSetup);
        if (!setup || *setup == defaultFile ||
            *setup == *scripts / (viewMan_.getProductKey() + ".txt"))
            return AM_STD::trace("Couldn't make default: Editor opened on default theme...");
        theme = findThemeThat(themes,
                              [&](const AM_Theme& each) { return each.path == setup->filename(); });
        printRecord(script, "INCLUDE filename='%s'\n", setup->filename());
    }
    if (storeScript(defaultFile, script.view()) && theme)
        viewMan_.preferences().setPreference("AllViews", "DefaultSkin", theme->name, 0,
                                             AM_PreferenceType::view, AM_PreferenceUpdate::store);
}
