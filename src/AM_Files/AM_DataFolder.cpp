// Maps folder kinds to paths.
#include "AM_Files/AM_DataFolder.h"

#include "AM_Files/AM_DataFolder_Search.h"
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "Platform/AM_Platform.h"

namespace fs = std::filesystem;

namespace {

// The folders that lie directly in the data folder.
const char* folderInDataFolder(FolderKind kind) {
    // Kinds with deeper paths are handled by pathInDataFolder before it asks here; null tells it
    // that the kind has no folder.
    switch (kind) {
        case FolderKind::data:
            return "Data";
        case FolderKind::modules:
            return "Modules";
        case FolderKind::metaAssignment:
            return "MetaAssignment";
        case FolderKind::tuneFiles:
            return "Tunefiles";
        case FolderKind::ccMaps:
            return "CCMaps";
        case FolderKind::support:
            return "Support";
        case FolderKind::documentation:
            return "Documentation";
        case FolderKind::presetDatabase:
            return "PresetDatabase";
        case FolderKind::wavetables:
            return "Wavetables";
        case FolderKind::backups:
            return "Backups";
        case FolderKind::receipts:
            return "Receipts";
        case FolderKind::samples:
            return "Samples";
        default:
            return nullptr;
    }
}

// Folders of the operating system. They come with their missing folder created, except for the
// desktop: a machine without one shall not get one.
std::optional<fs::path> systemFolder(FolderKind kind, FolderDomain domain) {
    using AM_Platform::KnownFolder;
    // Has to return early: it is the path of a file, and the directory check at the end would
    // refuse it.
    if (kind == FolderKind::pluginFile)
        return getPluginFilePath();
    // The desktop is the starting value, so the chain below only has to name the other folders and
    // to turn away the kinds that don't belong here.
    KnownFolder folder = KnownFolder::desktop;
    if (kind == FolderKind::downloads)
        folder = KnownFolder::downloads;
    else if (kind == FolderKind::documents && domain == FolderDomain::user)
        folder = KnownFolder::documents;
    else if (kind == FolderKind::documents && domain == FolderDomain::common)
        folder = KnownFolder::publicDocuments;
    else if (kind != FolderKind::desktop)
        return std::nullopt;
    const auto path = AM_Platform::knownFolder(folder);
    std::error_code error;
    // The error isn't looked at, since the check below decides: a folder that couldn't be created
    // gives no path.
    if (path && folder != KnownFolder::desktop)
        fs::create_directories(*path, error);
    return path && fs::is_directory(*path, error) ? path : std::nullopt;
}

// A log file lies on the desktop, where the user has put it.
[[maybe_unused]] const bool traceKnowsItsFolder = [] {
    // Runs once, while the library's static objects are initialized. Only the finder is stored
    // then; the desktop itself is looked up when the finder is called.
    AM_STD::setLogFolderFinder(
        [] { return systemFolder(FolderKind::desktop, FolderDomain::user); });
    return true;
}();

// The names are views, so a request must not outlive the strings that it was made from.
struct Request {
    FolderKind kind;
    FolderDomain domain;
    std::string_view product;
    std::string_view subProduct;
};

// The path of a kind below the data folder, whether it exists or not.
std::optional<fs::path> pathInDataFolder(const Request& request) {
    const auto dataFolder = findDataFolder(request.product);
    if (!dataFolder)
        return std::nullopt;
    // The sub-product becomes one element of the path, so a name with separators is refused. An
    // empty one is fine and stands for the product itself.
    if (!request.subProduct.empty() && !AM_STD::isPlainFileName(request.subProduct))
        return std::nullopt;
    // Without a sub-product, common presets of "Vantor-1" lie in "Presets/Vantor-1"; with the
    // sub-product "Lite" they lie in "Presets/Lite".
    const std::string_view edition =
        request.subProduct.empty() ? request.product : request.subProduct;
    // Unlike the presets, this path doesn't fall back to the product's name: without a sub-product
    // it stays plain "NKS".
    fs::path nksFolder = *dataFolder / "NKS";
    if (!request.subProduct.empty())
        nksFolder /= request.subProduct;
    // The domain matters to the presets alone. MIDI programs lie below "Presets" for either
    // domain, never below "UserPresets".
    switch (request.kind) {
        case FolderKind::presets:
            return *dataFolder /
                   (request.domain == FolderDomain::common ? "Presets" : "UserPresets") / edition;
        case FolderKind::midiPrograms:
            return *dataFolder / "Presets" / edition / "MIDI Programs";
        case FolderKind::nks:
            return nksFolder;
        case FolderKind::nksPreviews:
            return nksFolder / ".previews";
        case FolderKind::themes:
            return *dataFolder / "Support" / "Themes";
        case FolderKind::locale:
            return *dataFolder / "Data" / "Locale";
        default:
            break;
    }
    const char* name = folderInDataFolder(request.kind);
    return name ? std::optional(*dataFolder / name) : std::nullopt;
}

// Looks at the disk first and at the mode only when nothing is there, so the three modes differ
// just for a missing folder.
std::optional<fs::path> applyCreationMode(const fs::path& path, CreationMode mode) {
    std::error_code error;
    const fs::file_status status = fs::status(path, error);
    if (!fs::exists(status)) {
        if (mode == CreationMode::mustExist)
            return std::nullopt;
        // Returns before anything is created or any permission is changed.
        if (mode == CreationMode::asPathOnly)
            return path;
        fs::create_directories(path, error);
        if (error)
            return std::nullopt;
    } else if (!fs::is_directory(status)) {
        // A file in the folder's place gives no path in any mode, not even with asPathOnly.
        return std::nullopt;
    }
    // Reached by folders that were there before as well as by those just created.
    AM_FilesystemSupport::fixPermissions(path);
    return path;
}

}  // namespace

std::optional<fs::path> SFindDirectory(FolderKind kind, FolderDomain domain,
                                       std::string_view /*maker*/, std::string_view product,
                                       std::string_view subProduct, CreationMode mode) {
    // Building paths can throw, for instance when memory runs out, while callers are promised an
    // empty result instead.
    try {
        // These kinds need no product name, and the creation mode doesn't reach them: a missing
        // documents folder is created even with mustExist.
        switch (kind) {
            case FolderKind::documents:
            case FolderKind::desktop:
            case FolderKind::downloads:
            case FolderKind::pluginFile:
                return systemFolder(kind, domain);
            default:
                break;
        }
        const auto path = pathInDataFolder({kind, domain, product, subProduct});
        return path ? applyCreationMode(*path, mode) : std::nullopt;
    } catch (const std::exception&) {
        AM_STD::trace("Error(SFindDirectory): failed for d:%d t:%d", domain, kind);
        return std::nullopt;
    }
}

std::optional<fs::path> SFindModuleDirectory(FolderDomain domain, std::string_view maker,
                                             std::string_view product, std::string_view subProduct,
                                             std::string_view moduleName) {
    // The one module whose files don't lie below "Modules"; its name leads to "Tunefiles" in the
    // data folder.
    if (moduleName == "Tuning")
        return SFindDirectory(FolderKind::tuneFiles, domain, maker, product, subProduct);
    if (!AM_STD::isPlainFileName(moduleName)) {
        AM_STD::trace("Error(SFindModuleDirectory): failed for module :%s", moduleName);
        return std::nullopt;
    }
    // Uses the default mode, so "Modules" is created here when missing and the module's folder
    // later needs only a single level.
    const auto modules = SFindDirectory(FolderKind::modules, domain, maker, product, subProduct);
    if (!modules) {
        AM_STD::trace("Error(SFindModuleDirectory): could not find module dir '%s'", moduleName);
        return std::nullopt;
    }
    const fs::path path = *modules / moduleName;
    std::error_code error;
    // The status follows links, so a link to a folder is as good as a folder. What exists but
    // isn't one, such as a file, is refused below.
    const fs::file_status status = fs::status(path, error);
    if (fs::is_directory(status))
        return path;
    if (fs::exists(status)) {
        AM_STD::trace(
            "Error(SFindModuleDirectory): could not resolve link or link is not a directory '%s'",
            path);
        return std::nullopt;
    }
    fs::create_directory(path, error);
    // Asks for the result instead of the error, so a folder that another process created in the
    // meantime is accepted too.
    if (!fs::is_directory(path, error)) {
        AM_STD::trace("ErrorSFindModuleDirectory(): could not create dir '%s'", path);
        return std::nullopt;
    }
    return path;
}
