// The texts of the editor in the active language.
#pragma once

#include "AM_Files/AM_DataFolder.h"

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace AM_FileArchive {
class Reader;
}

// One per editor, used on its thread. The texts come from "Locale/<language>.tolvane-locale" in the
// data folder, which the build packs from data/locale/<language>: a new key goes into a file of
// its folder "strings". While a link "Locale_Source" on the desktop points at such a source, the
// archives are packed anew after every click, so that translators see their work at once.
class AM_Locale {
public:
    struct Owner {
        ProductNames names;
        std::function<std::int64_t()> mouseDownCount;
        std::function<void(const std::string& report)> showReport;  // a translator's mistakes
    };
    struct Placeholder {
        std::string_view name;
        std::string_view value;
    };

    // Has no texts and touches no file: every key stands for itself.
    AM_Locale() = default;
    explicit AM_Locale(Owner owner);

    // The text of a key; a key without one is traced and stands for itself. So look texts up when
    // they change, not when they are painted.
    std::string getString(std::string_view key);
    // getString("rename {folderType}", {{"folderType", type}})
    std::string getString(std::string_view key, std::initializer_list<Placeholder> placeholders);

    // A language that isn't known selects the first.
    void selectLanguage(std::string_view code);

    // The active language's archive, or null. Loads the texts where there are none yet.
    std::unique_ptr<AM_FileArchive::Reader> getReader();
    void loadStringTables(AM_FileArchive::Reader& reader);

private:
    void selectSystemLocale();
    std::vector<std::string> buildFromLocaleSource();  // gives the mistakes
    bool rebuildAfterClick();

    Owner owner_;
    std::vector<std::string> languages_{"en"};
    std::size_t selected_ = 0;
    std::map<std::string, std::string, std::less<>> strings_;
    bool sourceMode_ = false;
    std::int64_t lastSourceBuild_ = -1;
};
