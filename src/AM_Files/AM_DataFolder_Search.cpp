/*
 * Searches for a product's data folder and returns the first candidate that isValidDataFolder
 * accepts. findDataFolder sets the order: it splits the folders around the plug-in into own and
 * further ones, tries the settings between the two groups, and follows links to other products
 * last. An overriding folder replaces the whole search. Results aren't kept, so a new call reads
 * the disk and the settings again. The override is a plain global without a lock, so it must not
 * change during a search.
 */
#include "AM_Files/AM_DataFolder_Search.h"

#include "AM_Files/AM_DataFolder.h"
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_TraceFormat.h"
#include "Platform/AM_Platform.h"

#include <algorithm>

namespace fs = std::filesystem;

namespace {

constexpr std::string_view settingsFolder = "Tolvane/";
// Names the folder that holds the data folders, whereas a product's own setting names the data
// folder itself.
constexpr std::string_view commonInstallSetting = "Tolvane/VST/DataPath";

std::optional<fs::path> overridingDataFolder;

// "Vantor-1" gives "Tolvane/Vantor-1/DataPath".
std::string dataPathSetting(std::string_view product) {
    return std::string(settingsFolder).append(product).append("/DataPath");
}

// Returns the path unchecked, since findMissingDataFolder needs it just when the folder isn't
// there. An empty setting counts as none.
std::optional<fs::path> readStoredDataFolder(std::string_view product) {
    const auto setting =
        AM_Platform::readSetting(AM_Platform::SettingScope::user, dataPathSetting(product));
    return setting && !setting->empty() ? std::optional<fs::path>(*setting) : std::nullopt;
}

std::optional<fs::path> validated(const std::optional<fs::path>& folder, std::string_view product) {
    return folder && isValidDataFolder(*folder, product) ? folder : std::nullopt;
}

std::optional<fs::path> existingLinkTarget(const fs::path& link) {
    std::error_code error;
    // Tells only whether there is a link. The path comes from canonical, which follows a chain of
    // links to its end and fails when the target doesn't exist.
    if (!AM_Platform::linkTarget(link))
        return std::nullopt;
    const fs::path target = fs::canonical(link, error);
    return error ? std::nullopt : std::optional(target);
}

// Bundles hold the library some folders deep, and a build keeps its plug-ins in folders below that
// of its data folder.
std::size_t countOwnFolders(const std::vector<fs::path>& folders) {
    std::size_t count = 1;
    for (std::size_t i = 0; i < folders.size(); ++i) {
        std::error_code error;
        // The folder with the build's cache is the outermost own one, and it settles the count at
        // once, whatever a bundle gave before.
        if (fs::exists(folders[i] / "CMakeCache.txt", error))
            return i + 1;
        // For "/vst/X.vst3/Contents/linux/X.so" the folders are "linux", "Contents", "X.vst3" and
        // "vst". "Contents" has index 1, so the count is 4 and "vst" is the last own folder.
        if (folders[i].filename() == "Contents")
            count = i + 3;  // with the bundle, and the folder that it lies in
    }
    // Keeps the count within the list, which may be empty or may end soon after "Contents"; the
    // caller turns it into an iterator.
    return std::min(count, folders.size());
}

std::optional<fs::path> findBesidePlugin(const std::vector<fs::path>& folders,
                                         std::string_view product) {
    const std::string name = dataFolderName(product);
    for (const fs::path& folder : folders) {
        if (auto found = validated(folder / name, product))
            return found;
        // Within one folder the data folder itself goes before a link to it, and a nearer folder
        // goes before one further out.
        if (auto found = validated(existingLinkTarget(folder / (name + ".lnk")), product))
            return found;
    }
    return std::nullopt;
}

// The path in its canonical form when it exists, else as it is.
fs::path resolved(const fs::path& folder, const char* complaint) {
    std::error_code error;
    if (!fs::exists(folder, error))
        return folder;
    fs::path canonical = fs::canonical(folder, error);
    if (!error)
        return canonical;
    AM_STD::traceFormat("ERROR: {} could not be resolved for {} - {}.", folder, complaint, error);
    return folder;
}

std::optional<fs::path> findBySettings(std::string_view product) {
    using AM_Platform::SettingScope;
    // The path is resolved before the check, so the target of a link must bear the data folder's
    // name, not the link. A setting that fails the check doesn't end the search; the machine's
    // setting comes next.
    if (const auto path = AM_Platform::readSetting(SettingScope::user, dataPathSetting(product)))
        if (auto found = validated(resolved(*path, "product dir"), product))
            return found;
    if (const auto path = AM_Platform::readSetting(SettingScope::machine, commonInstallSetting))
        return validated(resolved(fs::path(*path) / dataFolderName(product), "common install dir"),
                         product);
    return std::nullopt;
}

// A link such as "Sibling.data.lnk" beside the plug-in leads to another product's data folder; ours
// may lie beside that.
std::optional<fs::path> findBesideSibling(const fs::path& pluginFolder, std::string_view product) {
    constexpr std::string_view ending = ".data.lnk";
    std::error_code error;
    // A folder that can't be read gives the end iterator and thus no pass. Stepping with increment
    // reports an error instead of throwing.
    for (fs::directory_iterator entry(pluginFolder, error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        // Skips a file called just ".data.lnk", which has no product name before the ending.
        if (name.size() <= ending.size() || !name.ends_with(ending))
            continue;
        const auto target = existingLinkTarget(entry->path());
        if (!target || target->parent_path().empty())
            continue;
        // If "Sibling.data.lnk" leads to "/disk/Sibling.data", the candidate for "Vantor-1" is
        // "/disk/Vantor-1.data".
        if (auto found = validated(target->parent_path() / dataFolderName(product), product))
            return found;
    }
    return std::nullopt;
}

}  // namespace

std::string dataFolderName(std::string_view product) {
    return std::string(product).append(".data");
}

bool isValidDataFolder(const fs::path& folder, std::string_view product) {
    std::error_code error;
    // A path that ends in a separator has an empty filename, so "Vantor-1.data/" would fail the
    // comparison without this.
    const fs::path name = AM_FilesystemSupport::withoutTrailingSeparator(folder).filename();
    return fs::is_directory(folder, error) && name == dataFolderName(product) &&
           fs::exists(folder / "Data", error);
}

void overrideDataFolder(std::optional<fs::path> folder) {
    overridingDataFolder = std::move(folder);
}

std::optional<fs::path> getPluginFilePath() {
    auto file = AM_Platform::libraryFile();
    if (!file)
        AM_STD::trace("ERROR: Could not find binary path");
    return file;
}

FoldersAroundPlugin foldersAround(const fs::path& pluginFile) {
    constexpr std::size_t deepestLayout = 5;
    std::vector<fs::path> folders;
    // Stops at the root, whose parent is the root again, and after five folders. An empty path
    // gives no folders at all.
    for (fs::path folder = pluginFile.parent_path();
         folder.has_relative_path() && folders.size() < deepestLayout;
         folder = folder.parent_path())
        folders.push_back(folder);
    const auto end = folders.begin() + static_cast<std::ptrdiff_t>(countOwnFolders(folders));
    return {{folders.begin(), end}, {end, folders.end()}};
}

std::optional<fs::path> findDataFolder(std::string_view product) {
    // Product names also come out of archives; as one element of a path they can't lead elsewhere.
    if (!AM_STD::isPlainFileName(product))
        return std::nullopt;
    // An override that isn't valid gives nothing; the search doesn't go on to other places.
    if (overridingDataFolder)
        return validated(overridingDataFolder, product);
    // If the library's path is unknown, both lists are empty and only the settings can lead to a
    // folder.
    const auto [own, further] = foldersAround(getPluginFilePath().value_or(""));
    if (auto found = findBesidePlugin(own, product))
        return found;
    if (auto found = findBySettings(product))
        return found;
    if (auto found = findBesidePlugin(further, product))
        return found;
    // Links are looked for in the innermost folder alone; the check keeps front() away from an
    // empty list.
    return own.empty() ? std::nullopt : findBesideSibling(own.front(), product);
}

std::optional<fs::path> findMissingDataFolder(std::string_view product) {
    if (!AM_STD::isPlainFileName(product) || findDataFolder(product))
        return std::nullopt;
    return readStoredDataFolder(product);
}

bool writeDataPathToRegistry(std::string_view product, const fs::path& dataFolder) {
    // The checks come first, so nothing is written for a folder that fails them.
    return AM_STD::isPlainFileName(product) && isValidDataFolder(dataFolder, product) &&
           AM_Platform::writeSetting(AM_Platform::SettingScope::user, dataPathSetting(product),
                                     dataFolder.native());
}
