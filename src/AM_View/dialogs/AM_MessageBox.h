// Message boxes and the pickers for files and folders.
#pragma once

#include "AM_Files/AM_Dialogs.h"

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

class AM_Locale;

// These calls wait for the user's answer (see AM_Modal) in the editor whose handler runs. Where
// nobody can be asked, or the editor closes meanwhile, there is no answer.
namespace AM_Dialog {

using Button = AM_Dialogs::Button;  // ok, cancel, yes, no: bits of a set, and the answers
using Icon = AM_Dialogs::Icon;      // none, warning, error

// A plain text is shown as it stands; key("...") goes through the locale.
struct Text {
    Text(std::string words) : text(std::move(words)) {}
    Text(const char* words) : text(words) {}

    std::string text;
    bool translate = false;
};
inline Text key(std::string name) {
    Text text(std::move(name));
    text.translate = true;
    return text;
}

// Gives the index of the chosen title, or their number when there is no answer. The titles are keys
// of the locale. Enter presses the first; Escape the one named "Cancel", else the last.
int showMessageBox(AM_Locale* locale, const Text& title, const Text& message,
                   const std::vector<std::string>& buttonTitles, Icon icon = Icon::none);

// The box for a set of buttons, such as Button::yes | Button::no.
std::optional<Button> messageBox(AM_Locale* locale, const Text& title, const Text& message,
                                 int buttons = Button::ok, Icon icon = Icon::none);

// Both in the order OK, Yes, No, Cancel.
std::vector<std::string> getMessageBoxButtonTitles(int buttons);
std::vector<Button> getMessageBoxButtonIds(int buttons);

struct FileFilter {
    std::string name;
    std::vector<std::string> extensions;  // with their dots; letter case doesn't count
};

// A start folder that doesn't exist opens the user's documents.
std::optional<std::filesystem::path> selectFolder(
    const std::string& title, const std::optional<std::filesystem::path>& start = {});
std::optional<std::filesystem::path> selectFile(
    const std::string& title, const std::optional<FileFilter>& filter,
    const std::optional<std::filesystem::path>& start = {});

// What the engine asks its questions through: the calls above.
AM_Dialogs& engineDialogs();

}  // namespace AM_Dialog
