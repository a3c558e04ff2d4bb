// Loads the scripts of skins into the tree of controls, and saves what the GUI editor has made.
#pragma once

#include "AM_View/skins/AM_SetupReader.h"
#include "Platform/AM_Platform.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class AM_ViewSkins {
public:
    using path = std::filesystem::path;

    explicit AM_ViewSkins(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // Replaces the skin's controls by those of the script.
    void replaceSkin(const std::optional<path>& script);
    // Lets the new controls take up their preferences, and tells them that the skin stands.
    void announceSkin(uint32_t typeMask);
    // Half a skin stands: nothing is painted, and no event is taken.
    bool isReplacingSkin() const { return isReplacing_; }

    // A file among the scripts; "default" is the current skin.
    void loadSkin(const path& fileName);
    // With a parent's name, that takes the place of "*placeholder*".
    void loadSetup(const path& script, bool editable = false,
                   std::optional<std::string_view> parentName = {});
    // The tools of the GUI editor. What it defines for them outlives every skin.
    void loadTools(const path& script);
    // The main setup, editable.
    void loadMainSetup();
    // The file "Inject.txt", or a text.
    void injectSetup(bool editable, std::optional<std::string_view> parentName);
    void injectText(std::string_view text, bool editable = false,
                    std::optional<std::string_view> parentName = {});
    // The innermost script that built the whole skin; while there is no skin, the last one that was
    // asked for without a parent, and the last one that could be read.
    const path& getSetupPath() const { return setupPath_; }
    const path& getThemeFilePath() const { return themeFilePath_; }

    void runScript(std::string_view text, bool editable);
    void broadcastDotLine(AM_ScriptLine& line, int count);
    void setViewProperty(std::string_view name, int id, std::string_view value);
    // Builds the pane that stands in for a skin.
    void showMissingResources(std::string_view message, bool centre = false);
    void setMissingResourcesPane(AM_ViewControl* pane);
    bool isShowingMissingResources() const { return missingResourcesPane_ != nullptr; }

    // These two ask before anything is lost that isn't in the editor, and keep what they replace in
    // a file beside it.
    void saveSetup();
    void saveControlAsTemplate(AM_ViewControl& control);
    // Makes the current skin the one with which editors open.
    void makeDefault();

private:
    void forgetSkin();
    // Tells the user that a theme can't be shown, and finds what shows instead: nothing for the
    // product's own skin.
    std::optional<path> leaveTheme();
    void setSetupPath(const path& script, const AM_Platform::FileStamp& stamp);
    int countSkinControls() const;
    // Where the present file goes; nothing if its author wants to keep it in place.
    std::optional<path> chooseBackup() const;
    std::optional<path> confirmReplacing(const path& file, std::string_view question) const;
    bool replaceScript(const path& file, std::string_view script, const path& backup) const;

    AM_ViewMan& viewMan_;
    AM_SetupReader::Progress progress_;
    AM_ControlRef<> missingResourcesPane_;
    path setupPath_;
    AM_Platform::FileStamp setupStamp_;  // when that file was read or saved
    path themeFilePath_;
    int numSetupControls_ = 0;  // that the script of these two has built, with those it includes
    std::vector<path> openScripts_;  // the one that runs, and those that have included it
    std::string toolScript_;
    bool isReplacing_ = false;
};
