/*
 * Puts together the help menu of a button and shows it at the given point. Its entries are
 * closures that run when one is picked, which may be after showHelpMenu has returned. They
 * therefore hold texts and paths by value; only the view manager is held by reference, and it has
 * to outlive the menu.
 */
#include "AM_View/Controls/buttons/AM_HelpMenu.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewCommands.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"
#include "AudioModulesFrame/description/AM_BuildInfo.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"
#include "Platform/AM_Input.h"
#include "Platform/AM_Platform.h"
#include "Projects/Vantor/common/ProductRecords.h"
#include "soundsets/archives/AM_ArchiveReceiver.h"

namespace {

constexpr std::string_view userGuideEnding = "user guide.pdf";

std::optional<std::filesystem::path> findDocumentation(const ProcessDescription& product) {
    return getDataFolderPath(FolderKind::documentation, FolderDomain::user, &product,
                             CreationMode::mustExist);
}

// The edition's own, else the only one that there is.
std::optional<std::filesystem::path> findUserGuide(const ProcessDescription& product) {
    const std::optional<std::filesystem::path> folder = findDocumentation(product);
    if (!folder)
        return std::nullopt;
    std::vector<std::filesystem::path> guides;
    std::error_code error;
    // The error code keeps the walk from throwing: a folder that cannot be opened gives the end
    // iterator at once, and a failed increment ends the loop too.
    for (std::filesystem::directory_iterator entry(*folder, error), end; entry != end;
         entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        // An exact match wins at once, wherever it comes in the folder's unspecified order. For a
        // product named "Sub" that is "Sub user guide.pdf", in this spelling and case.
        if (name == product.subProductName + ' ' + std::string(userGuideEnding))
            return entry->path();
        if (name.ends_with(userGuideEnding))
            guides.push_back(entry->path());
    }
    // With two or more guides of other names there is no telling which one applies, so none is
    // offered.
    return guides.size() == 1 ? std::optional(guides.front()) : std::nullopt;
}

std::string describeBuild(const ProcessDescription& product) {
    const AM_BuildInfo build = getBuildInfo();
    return AM_STD::toText("product: %s plugin: %s version: %s branch: %s hash: %s (%s)",
                          product.productName, product.subProductName,
                          AM_VersionInfo(product.presetVersion).text, build.branch,
                          build.shortHash(), build.hash);
}

void addBuildEntries(AM_Menu::Menu& menu, AM_ViewMan& viewMan) {
    // Makes an action from a text. The text is settled while the menu is built, but the copy
    // session starts only when the entry is picked, so opening the menu leaves the clipboard
    // alone.
    const auto copying = [&viewMan](std::string text) {
        return [&viewMan, text] {
            AM_Clipboard::copyTextToClipboard(viewMan.transfers().startCopySession()->content(),
                                              text);
        };
    };
    menu.addAction("Copy Build Information",
                   copying(describeBuild(viewMan.getProcessDescription())));
    menu.addAction("Copy Commit Full SHA1", copying(std::string(getBuildInfo().hash)));
    menu.addSeparator();
}

void addDocumentationEntries(AM_Menu::Menu& menu, const ProcessDescription& product) {
    // Without a guide this entry is left out, whereas the one for the folder below stays visible
    // but disabled.
    if (const std::optional<std::filesystem::path> guide = findUserGuide(product))
        menu.addAction("User Guide", [guide] { AM_Platform::openPdf(*guide); });
    const std::optional<std::filesystem::path> folder = findDocumentation(product);
    // The folder may be empty here, and dereferencing it would then be undefined; being disabled
    // is what keeps the action from running.
    menu.addAction("Docs Folder", [folder] { AM_Platform::openFolder(*folder); })
        .setEnabled(folder.has_value());
}

}  // namespace

void showHelpMenu(const AM_ViewControl& button, vec2 point, unsigned modifiers) {
    AM_ViewMan& viewMan = button.viewMan();
    // Makes an action that opens the address, which is copied into it because the strings passed
    // in are temporary or local.
    const auto visiting = [&viewMan](std::string address) {
        return [&viewMan, address] {
            viewMan.commands().executeCommand(AM_Command::goWebsite, address);
        };
    };
    AM_Menu::Menu menu(&viewMan.prompts().getLocale());
    // The build entries appear only if Shift is held as the menu is opened.
    if (modifiers & AM_Modifier::shift)
        addBuildEntries(menu, viewMan);

    const std::string name = button.getName();
    // The button's name doubles as its target: one that starts with "http" is the address to
    // visit, and any other name falls back to the maker's site.
    const bool isLink = name.starts_with("http");
    const std::string site = isLink ? name : makerSite;
    // A button with its own link gets this entry even where there is no maker's site.
    if (isLink || hasMakerSite)
        menu.addAction(viewMan.prompts().getLocale().getString("Visit {site}", {{"site", site}}),
                       AM_Menu::verbatim, visiting(site));
    addDocumentationEntries(menu, viewMan.getProcessDescription());
    // These pages belong to the maker's site even if the button links elsewhere, so they depend on
    // that site alone.
    for (const MakerPage& page : makerPages) {
        if (hasMakerSite)
            menu.addAction(page.title, visiting(std::string(makerSite) + page.path));
    }
    menu.addSeparator();
    menu.addAction("Install Soundset...", [&viewMan] { selectAndInstallSoundset(viewMan); });
    // Comes last, as the menu is moved away and must not be used afterwards.
    viewMan.menus().showMenuAt(point, modifiers, std::move(menu));
}
