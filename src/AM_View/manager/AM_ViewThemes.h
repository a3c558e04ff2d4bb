// The skins that the user may choose, and the one that is chosen.
#pragma once

#include <cstdint>
#include <deque>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

class AM_ViewMan;

struct AM_Theme {
    std::filesystem::path path;  // its script: absolute, or a bare file name for an alternative
    std::string name;
    uint32_t number = 0;  // from 1; 0 for an alternative of the product's own skin
    bool hasEditorSetup = false;
};

class AM_ViewThemes {
public:
    using path = std::filesystem::path;

    explicit AM_ViewThemes(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    void scanThemes();
    // A path that is listed already is ignored.
    void addTheme(AM_Theme theme);
    // The records stay where they are.
    const AM_Theme* getTheme(int position) const;
    int getNumThemes() const { return static_cast<int>(themes_.size()); }
    const AM_Theme* findTheme(std::string_view name) const;
    // The product's own; null for one that names no alternative.
    const AM_Theme* findOwnSkin() const;
    // The record of the script that was loaded last.
    const AM_Theme* findThemeByPath() const;
    // False for the scripts that ship.
    bool isThemeFile(const path& script) const;

    // The next tick switches to it.
    void selectTheme(int position);
    bool isSwitching() const { return pendingTheme_.has_value(); }
    void switchIfSelected();
    void loadTheme(int position);
    // The current theme's number; 0 for the product's own skin.
    uint32_t getSkinState() const { return skinState_; }
    void setSkinState(uint32_t number) { skinState_ = number; }

    // For a theme that can't be shown: this instance and later editors choose the product's own
    // skin again, whose record this is. Null where no theme shows, or there is no such skin.
    const AM_Theme* giveUpTheme();

    // The skin that instance, preference or default file choose: its script and its number.
    uint32_t findCurrentSkin(path& script);
    std::optional<std::string> readDefaultSkinName() const;
    // The name of the file, among the scripts, that names the default skin.
    std::string getDefaultSkinFileName() const;

private:
    AM_ViewMan& viewMan_;
    std::deque<AM_Theme> themes_;
    std::optional<int> pendingTheme_;
    uint32_t skinState_ = 0;
};
