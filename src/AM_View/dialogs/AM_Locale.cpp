// Finds the active language's archive, reads its texts, and follows a translator's source.
#include "AM_View/dialogs/AM_Locale.h"

#include "AM_Files/AM_FileArchive.h"
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AM_View/dialogs/AM_LocaleSource.h"

#include <algorithm>
#include <cstdlib>
#include <nlohmann/json.hpp>

namespace {

// "de_DE.UTF-8" gives "de".
std::string systemLanguage() {
    // In the order of precedence that POSIX gives them. A variable that is set but empty counts as
    // not set, and the first one with a value decides, even if there is no such language here.
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = std::getenv(variable);
        if (const std::string name = value ? value : ""; !name.empty())
            return name.substr(0, name.find_first_of("_.@"));
    }
    return "C";
}

// Serves getReader as well as the build from source, so both work on the same folder.
std::optional<std::filesystem::path> findLocaleFolder(const ProductNames& names) {
    return SFindDirectory(FolderKind::locale, FolderDomain::user, names);
}

std::optional<std::filesystem::path> findSourceLink(const std::filesystem::path& desktop) {
    for (const char* name : {"Locale_Source", "Locale_Source.lnk"}) {
        if (AM_FilesystemSupport::isPresent(desktop / name))
            return desktop / name;
    }
    return std::nullopt;
}

}  // namespace

// The language comes first, so that there is a valid selection before anything else runs. Errors
// of this first build are traced and don't go to showReport.
AM_Locale::AM_Locale(Owner owner) : owner_(std::move(owner)) {
    selectSystemLocale();
    if (const auto errors = buildFromLocaleSource(); !errors.empty())
        AM_STD::traceText(AM_LocaleSource::joinErrors(errors));
}

void AM_Locale::selectSystemLocale() {
    const std::string language = systemLanguage();
    selectLanguage(language);
    AM_STD::traceFormat("AM_Locale: System Locale '{}' selected Locale '{}'", language,
                        languages_[selected_]);
}

// An unknown code, such as the "C" of a system without language settings, selects the first
// language.
void AM_Locale::selectLanguage(std::string_view code) {
    const auto found = std::ranges::find(languages_, code);
    selected_ =
        found == languages_.end() ? 0 : static_cast<std::size_t>(found - languages_.begin());
}

// After a rebuild getReader is called just for its side effect of loading the texts again; the
// reader itself is dropped. Without a rebuild nothing is loaded here, so getReader must have run
// once before texts are found. A missing text gives the key itself.
std::string AM_Locale::getString(std::string_view key) {
    if (rebuildAfterClick())
        getReader();
    if (const auto found = strings_.find(key); found != strings_.end())
        return found->second;
    AM_STD::traceFormat("ERROR(AM_Locale): String '{}' is not in string table of locale '{}'.", key,
                        languages_[selected_]);
    return std::string(key);
}

std::string AM_Locale::getString(std::string_view key,
                                 std::initializer_list<Placeholder> placeholders) {
    std::string text = getString(key);
    // With count as "3", "Delete {count} files" becomes "Delete 3 files". The search goes on
    // behind the inserted value, so braces within a value aren't replaced in turn.
    for (std::size_t open = text.find('{'); open != text.npos; open = text.find('{', open)) {
        const std::string_view rest = std::string_view(text).substr(open + 1);
        const auto match =
            std::ranges::find(placeholders, rest.substr(0, rest.find('}')), &Placeholder::name);
        // An unknown name stays in the text with its braces; stepping over the brace keeps the
        // loop from finding it forever.
        if (match == placeholders.end()) {
            ++open;
            continue;
        }
        text.replace(open, match->name.size() + 2, match->value);
        open += match->value.size();
    }
    return text;
}

std::unique_ptr<AM_FileArchive::Reader> AM_Locale::getReader() {
    // Has to happen before the archive is opened, so that the reader gets the newly built one.
    // Called from getString it does nothing, as the click has already been counted there.
    rebuildAfterClick();
    const auto folder =
        owner_.names.product.empty() ? std::nullopt : findLocaleFolder(owner_.names);
    if (!folder) {
        AM_STD::trace("ERROR(AM_Locale::getReader): can't access locale dir.");
        return nullptr;
    }
    const auto archive =
        *folder / (languages_[selected_] + std::string(AM_LocaleSource::archiveExtension));
    auto reader = AM_FileArchive::createReader(archive);
    if (!reader) {
        AM_STD::traceFormat("ERROR(AM_Locale::getReader): can't create reader for dialogs '{}'.",
                            archive);
        return nullptr;
    }
    if (!reader->open(archive)) {
        AM_STD::traceFormat("ERROR(AM_Locale::getReader): error while loading dialogs '{}'.",
                            archive);
        return nullptr;
    }
    // Outside source mode the texts are loaded once and then kept; in source mode each successful
    // call loads them again.
    if (sourceMode_ || strings_.empty())
        loadStringTables(*reader);
    return reader;
}

void AM_Locale::loadStringTables(AM_FileArchive::Reader& reader) {
    strings_.clear();
    // The platform's file comes second, so its texts replace those with the same key in the
    // general one. Either file may be missing.
    for (const auto name : {AM_LocaleSource::stringsFile, AM_LocaleSource::platformStringsFile}) {
        const auto file = reader.findEntry(name) ? reader.loadFile(name) : std::nullopt;
        if (!file)
            continue;
        // With exceptions switched off, broken JSON gives a discarded value, which isn't an object
        // and so ends in the trace line below.
        const auto table = nlohmann::json::parse(file->text(), nullptr, false);
        if (!table.is_object()) {
            AM_STD::traceFormat("ERROR(AM_Locale): '{}' in '{}' holds no table of texts.", name,
                                reader.getPath());
            continue;
        }
        for (const auto& [key, text] : table.items()) {
            if (text.is_string())
                strings_[key] = text;
        }
    }
}

// Answers whether a build was tried, not whether it succeeded. It does so at most once for each
// new count of mouse clicks.
bool AM_Locale::rebuildAfterClick() {
    if (!sourceMode_ || !owner_.mouseDownCount || owner_.mouseDownCount() == lastSourceBuild_)
        return false;
    // Noted before the build, so that a failing one isn't repeated with every text until the next
    // click.
    lastSourceBuild_ = owner_.mouseDownCount();
    const std::string report = AM_LocaleSource::joinErrors(buildFromLocaleSource());
    if (!report.empty()) {
        AM_STD::traceText(report);
        if (owner_.showReport)
            owner_.showReport(report);
    }
    return true;
}

// Gives the errors; an empty list means a finished build or that there is no link on the desktop.
std::vector<std::string> AM_Locale::buildFromLocaleSource() {
    const auto desktop = SFindDirectory(FolderKind::desktop, FolderDomain::user, owner_.names,
                                        CreationMode::asPathOnly);
    if (!desktop)
        return {"Can't access desktop dir."};
    // Stays off unless the link leads to a folder, and rebuildAfterClick does nothing while it is
    // off.
    sourceMode_ = false;
    const auto link = findSourceLink(*desktop);
    if (!link)
        return {};
    const auto source = AM_FilesystemSupport::resolveLink(*link);
    if (!source.isLink || !source.target)
        return {AM_STD::formatLogText("Can't resolve system link '{}'.", *link)};
    if (!source.isFolder)
        return {AM_STD::formatLogText("Location '{}' is not a directory.", *source.target)};
    // Set before the steps that can still fail, so that after an error there the next click tries
    // again.
    sourceMode_ = true;
    const auto localeFolder = findLocaleFolder(owner_.names);
    if (!localeFolder)
        return {"Can't access locale dir."};
    return AM_LocaleSource::compile(*source.target, *localeFolder);
}
