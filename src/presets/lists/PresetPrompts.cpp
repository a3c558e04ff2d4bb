// The preset lists' message boxes.
#include "presets/lists/PresetPrompts.h"

#include "AM_Files/AM_String.h"
#include "AM_View/core/AM_DeferredBox.h"
#include "AM_View/dialogs/AM_MessageBox.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "presets/lists/UntoldNews.h"

namespace {

void showBoxNowOrInNextEditor(AM_ViewMan& viewMan, const std::string& title,
                              const std::string& message, AM_Dialog::Icon icon) {
    const auto show = [=](AM_ViewMan& editor) { showBoxLater(editor, title, message, icon); };
    viewMan.prompts().getModal().isCancelling() ? UntoldNews::add(show) : show(viewMan);
}

}  // namespace

std::string PresetPrompts::text(std::string_view key, Placeholders placeholders) const {
    return viewMan_.prompts().getLocale().getString(key, placeholders);
}

void PresetPrompts::tell(std::string_view title, std::string message) const {
    showBoxNowOrInNextEditor(viewMan_, text(title), message, AM_Dialog::Icon::none);
}

void PresetPrompts::tellError(std::string_view title, std::string message,
                              Placeholders ofTitle) const {
    showBoxNowOrInNextEditor(viewMan_, text(title, ofTitle), message, AM_Dialog::Icon::error);
}

bool PresetPrompts::tellOfMissingDataFolder() const {
    const std::string why = viewMan_.prompts().describeMissingDataFolder();
    if (!why.empty())
        showBoxNowOrInNextEditor(viewMan_, AM_ViewPrompts::missingDataFolder, why,
                                 AM_Dialog::Icon::error);
    return !why.empty();
}

void PresetPrompts::tellUnchangedDatabase(std::string_view title) const {
    if (!tellOfMissingDataFolder())
        tellError(title, text("Preset database was not updated."));
}

void PresetPrompts::tellFileError(std::string_view title, std::error_code error) const {
    if (tellOfMissingDataFolder())
        return;
    const bool isOfPermissions = !error || error == std::errc::permission_denied ||
                                 error == std::errc::operation_not_permitted ||
                                 error == std::errc::read_only_file_system;
    tellError(title, isOfPermissions ? text("Sorry, this didn't work.\nPlease check your "
                                            "permissions or contact Tolvane support.")
                                     : error.message());
}

bool PresetPrompts::checkName(std::string_view title, std::string_view name) const {
    if (AM_STD::isPlainFileName(AM_STD::trim(name)))
        return true;
    const auto refused = std::ranges::find_if(name, [](const char& letter) {
        return !AM_STD::isValidFileName({&letter, 1});
    });
    if (refused == name.end())
        tellError(title, text("The name '{filename}' contains characters that are not allowed.",
                              {{"filename", name}}));
    else
        tellError(title, text("The character {character} is not allowed in a name.",
                              {{"character", {&*refused, 1}}}));
    return false;
}

std::string PresetPrompts::ask(const std::string& title, const std::string& message,
                               const std::vector<std::string>& buttons) const {
    const auto pressed = static_cast<std::size_t>(
        AM_Dialog::showMessageBox(&viewMan_.prompts().getLocale(), title, message, buttons));
    return pressed < buttons.size() ? buttons[pressed] : std::string();
}

bool PresetPrompts::confirmTrashing(const std::string& title, bool isFactory) const {
    return ask(title,
               text(isFactory ? "These are factory presets. Undo doesn't bring them back."
                              : "Undo doesn't bring them back."),
               {"Cancel", "Move to Trash"}) == "Move to Trash";
}
