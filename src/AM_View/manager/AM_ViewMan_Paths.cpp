// The editor's folders and files, and its list of themes.
#include "AM_Files/AM_FileView.h"
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan_State.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"

namespace {

// Skins that were written on another system part their paths by backslashes.
std::filesystem::path withSlashes(const std::filesystem::path& given) {
    return AM_FilesystemSupport::withForwardSlashes(given);
}

template <typename Predicate>
const AM_Theme* findThemeIf(const std::deque<AM_Theme>& themes, Predicate predicate) {
    const auto found = std::ranges::find_if(themes, predicate);
    return found == themes.end() ? nullptr : &*found;
}

}  // namespace

void AM_ViewMan::setPath(AM_PathKind kind, const path& value) {
    skins_->paths[kind] = value;
}

// An empty path counts as not set. createFolder relies on this when it stores an empty path after
// a failure.
std::optional<std::filesystem::path> AM_ViewMan::getPath(AM_PathKind kind) const {
    const auto found = skins_->paths.find(kind);
    if (found == skins_->paths.end() || found->second.empty())
        return std::nullopt;
    return found->second;
}

// Does nothing until the scripts path is known, and never replaces a path that is already set.
void AM_ViewMan::setDefaultPath(AM_PathKind kind, std::string_view fileName) {
    const std::optional<path> scripts = getPath(AM_PathKind::scripts);
    if (scripts && !getPath(kind))
        setPath(kind, *scripts / fileName);
}

void AM_ViewMan::createFolder(const path& base, std::string_view name, AM_PathKind kind) {
    const path folder = base / name;
    std::error_code error;
    // create_directories returns false without an error when the folder exists already. Hence the
    // two separate tests: an old folder is not reported as created, yet its path is still set
    // below.
    if (std::filesystem::create_directories(folder, error))
        AM_STD::trace("created %s folder at %s\n", name, folder);
    if (error)
        AM_STD::trace("ERROR: could not create %s folder at %s\n", name, folder);
    setPath(kind, error ? path() : folder);
}

// The result is null if the path is not set or the file cannot be opened, so callers must test it.
// Opening for writing empties an existing file.
AM_ViewMan::File AM_ViewMan::openFile(AM_PathKind kind, bool forWriting) const {
    const std::optional<path> file = getPath(kind);
    if (!file) {
        AM_STD::trace("ERROR(AM_ViewMan::openFile): path(%d) not defined.", kind);
        return {nullptr, std::fclose};
    }
    AM_STD::trace("(AM_ViewMan::openFile) path is '%s'.", *file);
    return {std::fopen(file->c_str(), forWriting ? "wb+" : "rb"), std::fclose};
}

void AM_ViewMan::revealPath(const path& item) const {
    AM_FilesystemSupport::reveal(item);
}

std::string_view AM_ViewMan::fileNameOfPath(std::string_view text) {
    // Without a separator find_last_of gives npos, and adding 1 wraps it to 0, so the whole text
    // is returned. Both kinds of slash count: "a/b\c.txt" gives "c.txt".
    return text.substr(text.find_last_of("/\\") + 1);
}

void AM_ViewMan::scanThemes() {
    const auto themes = getDataFolderPath(FolderKind::themes, FolderDomain::common, &description_);
    if (!themes)
        return;
    // Numbers start at 1 because findCurrentSkin returns 0 for a script outside the theme list.
    uint32_t number = 1;
    for (const path& folder : AM_FilesystemSupport::list(*themes, true, true)) {
        std::error_code error;
        if (!std::filesystem::is_directory(folder, error))
            continue;
        // Every theme folder gets its "Scripts" folder, even if it holds no script for this
        // product. A failure needs no handling here, since the script is then not found below.
        std::filesystem::create_directory(folder / "Scripts", error);
        const path script = folder / "Scripts" / (getProductKey() + ".txt");
        if (!std::filesystem::exists(script, error))
            continue;
        addTheme({script, folder.filename().string(), number,
                  std::filesystem::exists(folder / "EditorSetup.txt", error)});
        // The pictures carry the number of their theme. Folders skipped above use none up: if the
        // second of three has no script, the third gets number 2.
        scanPictures(folder / "Images", number++);
    }
}

// Two spellings of a path that differ only in their slashes count as one theme, and the first one
// listed stays. Appending to the deque leaves pointers from getTheme valid.
void AM_ViewMan::addTheme(AM_Theme theme) {
    const auto hasItsPath = [&](const AM_Theme& listed) {
        return withSlashes(listed.path) == withSlashes(theme.path);
    };
    if (!findThemeIf(skins_->themes, hasItsPath))
        skins_->themes.push_back(std::move(theme));
}

const AM_Theme* AM_ViewMan::getTheme(int position) const {
    if (position < 0 || position >= getNumThemes())
        return nullptr;
    return &skins_->themes[static_cast<size_t>(position)];
}

int AM_ViewMan::getNumThemes() const {
    return static_cast<int>(skins_->themes.size());
}

const AM_Theme* AM_ViewMan::findTheme(std::string_view name) const {
    return findThemeIf(skins_->themes, [&](const AM_Theme& theme) { return theme.name == name; });
}

const AM_Theme* AM_ViewMan::findThemeByPath() const {
    const path& current = getThemeFilePath();
    return findThemeIf(skins_->themes, [&](const AM_Theme& theme) {
        // Scanned themes have numbers from 1 and must match by full path. For number 0 the file
        // name alone decides, whatever folder it lies in.
        return theme.number != 0 ? theme.path == current
                                 : withSlashes(theme.path).filename() == current.filename();
    });
}

void AM_ViewMan::selectTheme(int position) {
    // Only the position is noted, and a position outside the list is ignored. Until it is dealt
    // with, refusesEvents keeps the mouse from the controls.
    if (getTheme(position))
        clock_->pendingTheme = position;
}

// The skin that the instance remembers comes first, then the user's preference, then the default
// file with number 0. A remembered name that no longer matches a theme falls through to the next
// source.
uint32_t AM_ViewMan::findCurrentSkin(path& script) {
    const AM_Theme* theme = nullptr;
    if (const ParamInfo* own = viewInterface_.findParameterByName("PCore", "GFile"))
        theme = findTheme(viewInterface_.getStringParameter(static_cast<int>(own->ParamID)));
    const char* preferred = getPreference("AllViews", "DefaultSkin", 0);
    if (theme)
        AM_STD::trace("!AM_STD::Strcmp( G_File, AScript->name ) %s", theme->name);
    else if (preferred && (theme = findTheme(preferred)))
        AM_STD::trace("will load %s, because it's set as user preference default skin",
                      theme->path);
    script = theme ? theme->path : path(getDefaultSkinFileName());
    return theme ? theme->number : 0;
}

std::optional<std::string> AM_ViewMan::readDefaultSkinName() const {
    const std::optional<path> scripts = getPath(AM_PathKind::scripts);
    if (!scripts)
        return std::nullopt;
    const auto file = AM_FileView::FileMap::open(*scripts / getDefaultSkinFileName());
    // Only the first line counts; without a line break the whole text is taken.
    const std::string_view line = file.text().substr(0, file.text().find_first_of("\r\n"));

    std::string named;
    const bool isTheme = line.starts_with("THEME");
    // The start of the line decides both pattern and comparison: "THEME name='Blue'" is matched
    // against theme names, while an INCLUDE line is matched against the full script path.
    AM_STD::SScanf(line, isTheme ? "THEME name='%s'" : "INCLUDE filename='%s'", &named);
    const AM_Theme* theme = findThemeIf(skins_->themes, [&](const AM_Theme& listed) {
        return named == (isTheme ? listed.name : listed.path.string());
    });
    return theme ? std::optional(theme->name) : std::nullopt;
}
