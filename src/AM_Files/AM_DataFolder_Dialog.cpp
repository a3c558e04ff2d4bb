// Asks the user where the data folder is.
#include "AM_Files/AM_DataFolder.h"
#include "AM_Files/AM_DataFolder_Search.h"
#include "AM_Files/AM_Dialogs.h"
#include "AM_STD/AM_Trace.h"

#include <atomic>

namespace fs = std::filesystem;

namespace {

// Not owned. Atomic, so that a thread that reads it while the provider changes gets either the old
// pointer or the new one.
std::atomic<AM_Dialogs*> dialogProvider = nullptr;

// The chosen folder may be the data folder itself or the one that holds it.
std::optional<fs::path> checkChosenDataFolder(const fs::path& chosen, std::string_view product) {
    // For "Vantor-1" both "/music/Vantor-1.data" and "/music" are accepted when the folder is
    // valid, and both give "/music/Vantor-1.data".
    if (isValidDataFolder(chosen, product))
        return chosen;
    const fs::path inside = chosen / dataFolderName(product);
    return isValidDataFolder(inside, product) ? std::optional(inside) : std::nullopt;
}

// Any answer but yes, such as noButton, counts as a no.
bool confirm(AM_Dialogs& dialogs, const std::string& title, const std::string& question) {
    return dialogs.messageBox(title, question, AM_Dialogs::yes | AM_Dialogs::no,
                              AM_Dialogs::Icon::none) == AM_Dialogs::yes;
}

std::string tellWhatIsMissing(const std::string& product) {
    // Gives a path only when the settings name a folder and the search found none, so the advice
    // about disks appears just where a path is known.
    if (const std::optional<fs::path> stored = findMissingDataFolder(product))
        return "Couldn't find " + stored->string() +
               ". If it is on a disk that isn't connected, connect the disk and reload " + product +
               ". If it was deleted, install " + product + " again. ";
    return "Couldn't find " + dataFolderName(product) + ". ";
}

void tellOfNewPath(AM_Dialogs& dialogs, const std::string& product, const fs::path& folder) {
    dialogs.messageBox("Success",
                       "Successfully updated the path of " + dataFolderName(product) + " to " +
                           folder.string() + ". You might need to reload " + product +
                           " or reopen the DAW project in order for the change to take effect.",
                       AM_Dialogs::ok, AM_Dialogs::Icon::none);
}

void tellOfUnsetPath(AM_Dialogs& dialogs, const std::string& product, const fs::path& chosen,
                     std::string_view supportAddress) {
    AM_STD::trace(
        "Could not update registry to change .data Path on Windows. This should be possible");
    // Without an address to refer to, the text names the likely causes itself.
    const std::string advice =
        supportAddress.empty()
            ? "Check that your disk isn't full and that you may write into your settings folder."
            : "Reinstall or check out the FAQ section on " + std::string(supportAddress) +
                  " to solve this issue.";
    dialogs.messageBox(
        product + " Error",
        "Path " + chosen.string() + " seems to be valid but could not be set. " + advice,
        AM_Dialogs::ok, AM_Dialogs::Icon::error);
}

}  // namespace

void AM_Dialogs::setProvider(AM_Dialogs* provider) {
    dialogProvider = provider;
}

AM_Dialogs* AM_Dialogs::provider() {
    return dialogProvider;
}

bool askForDataFolder(const ProductNames& names, std::string_view supportAddress) {
    AM_Dialogs* dialogs = AM_Dialogs::provider();
    const std::string folderName = dataFolderName(names.product);
    // Without a provider the condition ends at its first part, before the pointer is used. A no
    // from the user gives the same result, false.
    if (!dialogs || !confirm(*dialogs, folderName + " missing",
                             tellWhatIsMissing(names.product) +
                                 "Do you want to manually search for the folder?"))
        return false;
    // The first dialog starts in the folder that holds the plug-in; if the library's path is
    // unknown, there is no start folder.
    std::optional<fs::path> chosen = getPluginFilePath();
    if (chosen)
        chosen = chosen->parent_path();

    // The assignment is also the condition: a cancelled dialog gives nothing and ends the loop. As
    // the last choice is passed in as the start, a new try begins where the user was.
    while ((chosen = dialogs->selectFolder("Select " + folderName, chosen))) {
        if (const auto accepted = checkChosenDataFolder(*chosen, names.product)) {
            // Stores the accepted folder, which may lie inside the chosen one, because the setting
            // has to name the data folder itself.
            const bool isSet = writeDataPathToRegistry(names.product, *accepted);
            if (isSet)
                tellOfNewPath(*dialogs, names.product, *accepted);
            else
                tellOfUnsetPath(*dialogs, names.product, *chosen, supportAddress);
            // A valid choice ends the dialog even when it couldn't be stored; asking for another
            // folder wouldn't help there.
            return isSet;
        }
        if (!confirm(*dialogs, names.product + " Error",
                     "Path " + chosen->string() + " isn't a valid path. It doesn't contain " +
                         folderName + ". Do you want to select a different path?"))
            break;
    }
    return false;
}
