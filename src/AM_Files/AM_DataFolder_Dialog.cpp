// Asks the user where the data folder is.
#include "AM_Files/AM_DataFolder.h"
#include "AM_Files/AM_DataFolder_Search.h"
#include "AM_Files/AM_Dialogs.h"
#include "AM_STD/AM_Trace.h"

#include <atomic>

namespace fs = std::filesystem;

namespace {

std::atomic<AM_Dialogs*> dialogProvider = nullptr;

// The chosen folder may be the data folder itself or the one that holds it.
std::optional<fs::path> checkChosenDataFolder(const fs::path& chosen, std::string_view product) {
    if (isValidDataFolder(chosen, product))
        return chosen;
    const fs::path inside = chosen / dataFolderName(product);
    return isValidDataFolder(inside, product) ? std::optional(inside) : std::nullopt;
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
    if (!dialogs)
        return false;
    const std::string folderName = dataFolderName(names.product);
    const std::string errorCaption = names.product + " Error";
    constexpr int yesOrNo = AM_Dialogs::yes | AM_Dialogs::no;

    if (dialogs->messageBox(
            folderName + " missing",
            "Couldn't find " + folderName + ". Do you want to manually search for the folder?",
            yesOrNo, AM_Dialogs::Icon::none) != AM_Dialogs::yes)
        return false;
    std::optional<fs::path> start = getPluginFilePath();
    if (start)
        start = start->parent_path();

    for (;;) {
        const auto chosen = dialogs->selectFolder("Select " + folderName, start);
        if (!chosen)
            return false;
        start = chosen;
        const auto accepted = checkChosenDataFolder(*chosen, names.product);
        if (!accepted) {
            if (dialogs->messageBox(errorCaption,
                                    "Path " + chosen->string() +
                                        " isn't a valid path. It doesn't contain " + folderName +
                                        ". Do you want to select a different path?",
                                    yesOrNo, AM_Dialogs::Icon::none) != AM_Dialogs::yes)
                return false;
            continue;
        }
        if (writeDataPathToRegistry(names.product, *accepted)) {
            dialogs->messageBox("Success",
                                "Successfully updated the path of " + folderName + " to " +
                                    accepted->string() + ". You might need to reload " +
                                    names.product +
                                    " or reopen the DAW project in order for the change to take "
                                    "effect.",
                                AM_Dialogs::ok, AM_Dialogs::Icon::none);
            return true;
        }
        AM_STD::trace(
            "Could not update registry to change .data Path on Windows. This should be possible");
        dialogs->messageBox(errorCaption,
                            "Path " + chosen->string() +
                                " seems to be valid but could not be set. Reinstall or check out "
                                "the FAQ section on " +
                                std::string(supportAddress) + " to solve this issue.",
                            AM_Dialogs::ok, AM_Dialogs::Icon::error);
        return false;
    }
}
