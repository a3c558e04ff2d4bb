// Runs setup scripts, and the one that stands in for a skin that can't be found.
#include "AM_Files/AM_DataFolder_Search.h"
#include "AM_STD/AM_Text.h"
#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_FontControl.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_MessageBox.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewTasks.h"
#include "AM_View/manager/AM_ViewThemes.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"
#include "Projects/Vantor/common/ProductRecords.h"

namespace {

// Setup text held in the program, so the pane can be built when no setup file can be read. It
// defines the colours it uses itself. showMissingResources finds the pane and its labels by the
// names given here, and a label whose name differs there simply stays unfilled. The labels are
// stacked without gaps: Message2 starts at 200 and is 50 high, so Message4 starts at 250.
constexpr std::string_view missingResourcesScript = R"(
COLOUR name='defaultBackground' rgba='c0c0c0ff'
COLOUR name='defaultBorder' rgba='000000ff'
COLOUR name='defaultText' rgba='000000ff'
CONTROL type='Pane' name='MsgPane' bounds='0 0 600 400' parent='root'
PROPERTY control='MsgPane' name='colours' id='0' value='defaultBackground'
PROPERTY control='MsgPane' name='colours' id='1' value='defaultBorder'
PROPERTY control='MsgPane' name='colours' id='2' value='none'
PROPERTY control='MsgPane' name='colours' id='3' value='none'
CONTROL type='Label' name='Message3' bounds='0 0 600 100' parent='MsgPane'
CONTROL type='Label' name='Message' bounds='0 100 600 100' parent='MsgPane'
CONTROL type='Label' name='Message2' bounds='0 200 600 50' parent='MsgPane'
PROPERTY control='Message2' name='text truncation' id='0' value='left'
CONTROL type='Label' name='Message4' bounds='0 250 600 50' parent='MsgPane'
)";
// Names MsgPane as its parent, so it has to run after missingResourcesScript. The button starts at
// 300, where Message4 ends (250 + 50), and ends at 350, inside the pane's height of 400.
constexpr std::string_view helpPageScript = R"(
CONTROL type='Button On-Off' name='link' bounds='0 300 600 50' parent='MsgPane'
)";
constexpr float messageHeadlineSize = 20.0f;
constexpr float messageTextSize = 14.0f;
constexpr float messagePathSize = 11.0f;

// Does nothing if the pane has no control of that name or if the control isn't an AM_FontControl,
// because the cast gives null in both cases.
void fillMessageLabel(AM_ViewControl& pane, std::string_view name, std::string_view text,
                      float fontSize) {
    if (auto* label = dynamic_cast<AM_FontControl*>(pane.findByName(name))) {
        label->setLabelText(text);
        label->setFontSize(fontSize);
    }
}

}  // namespace

// The reader exists for this one call. It is handed progress_, whose tookTooLong later decides the
// wording in leaveTheme and showMissingResources.
void AM_ViewSkins::runScript(std::string_view text, bool editable) {
    AM_SetupReader(viewMan_, progress_, editable).run(text);
}

void AM_ViewSkins::broadcastDotLine(AM_ScriptLine& line, int count) {
    viewMan_.sendMessage(0, AM_Message_OutputSetup{line, count});
}

void AM_ViewSkins::setViewProperty(std::string_view name, int id, std::string_view value) {
    uint32_t number = 0;
    // A value that doesn't scan as a number fails this condition and matches none of the names
    // below, so the property is ignored. The id matters for "Preference" alone.
    if (name == "ObjectInstance" && AM_STD::SScanf(value, "%u", &number) == 1)
        viewMan_.resources().setNextObjectId(number);
    else if (name == "Author")
        viewMan_.preferences().setAuthor(value);
    else if (name == "Preference")
        AM_Preferences::applyPreferenceRecord(value, static_cast<uint32_t>(id),
                                              viewMan_.preferences());
}

// Gives up the current theme and returns the path of the setup to use instead, or nothing if there
// is no scripts folder or no theme comes back from giveUpTheme. The folder is checked first, so
// that a theme isn't given up when no path could be returned for it.
std::optional<std::filesystem::path> AM_ViewSkins::leaveTheme() {
    const std::optional<path> scripts = viewMan_.paths().getPath(AM_PathKind::scripts);
    const AM_Theme* own = scripts ? viewMan_.themes().giveUpTheme() : nullptr;
    if (!own)
        return std::nullopt;
    // Both texts are literals, so the view is still valid when the deferred task runs. The locale
    // fills in {file}.
    const std::string_view reason = progress_.tookTooLong
                                        ? "{file} takes too long to read, so it isn't shown."
                                        : "{file} has nothing to show.";
    // The file name is copied into the task because setupPath_ may name another file by the time
    // the message is shown. The task also holds this object's pointer, so the object has to be
    // there when it runs.
    viewMan_.tasks().defer([this, reason, file = setupPath_.string()] {
        AM_Locale& locale = viewMan_.prompts().getLocale();
        AM_Dialog::messageBox(&locale, AM_Dialog::key("Back to the standard theme"),
                              locale.getString(reason, {{"file", file}}), AM_Dialog::Button::ok,
                              AM_Dialog::Icon::warning);
    });
    return *scripts / own->path;
}

void AM_ViewSkins::showMissingResources(std::string_view message, bool centre) {
    const bool hasDataFolder = viewMan_.paths().getPath(AM_PathKind::scripts).has_value();
    const std::string product = productNames(viewMan_.getProcessDescription()).product;
    // With a scripts folder, the setup file itself is what's missing. Without one, the data folder
    // is named: its full path if findMissingDataFolder gives one, otherwise just its name.
    const path missing = hasDataFolder
                             ? setupPath_
                             : findMissingDataFolder(product).value_or(dataFolderName(product));
    // The pane exists only once the script has run, so the lookup has to come after it.
    runScript(missingResourcesScript, false);
    AM_ViewControl* pane = viewMan_.tree().findControl("MsgPane");
    if (!pane)
        return;
    fillMessageLabel(*pane, "Message3", viewMan_.getProductKey(), messageHeadlineSize);
    fillMessageLabel(*pane, "Message", message.empty() ? "unspecified error" : message,
                     messageHeadlineSize);
    // After a timeout the file does exist, so its path is shown without "is missing or empty." and
    // Message4 gives no advice on installing.
    const bool isThere = progress_.tookTooLong;
    fillMessageLabel(*pane, "Message2", missing.string() + (isThere ? "" : " is missing or empty."),
                     messagePathSize);
    fillMessageLabel(*pane, "Message4",
                     isThere         ? "The rest of it is left out."
                     : hasDataFolder ? "To make it anew, run ./install in Vantor's source folder."
                                     : "Connect its disk or run ./install, then open your project "
                                       "again.",
                     messageTextSize);
    if (hasMakerSite) {
        runScript(helpPageScript, false);
        if (auto* link = dynamic_cast<iLinkButton*>(pane->findByName("link")))
            link->makeLink(std::string(makerSite) + "/faq", messageTextSize);
    }

    // Half the difference in size centres a pane that starts at 0, 0. In an editor of 1000 by 700,
    // the pane of 600 by 400 moves by 200 and 150.
    const AM_Rect& editor = viewMan_.tree().getRootControl()->getBounds();
    if (centre)
        pane->moveBy((editor.size() - pane->getBounds().size()) * 0.5f);
    setMissingResourcesPane(pane);
}

void AM_ViewSkins::setMissingResourcesPane(AM_ViewControl* pane) {
    missingResourcesPane_ = pane;
}
