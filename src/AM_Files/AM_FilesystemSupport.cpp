/*
 * Wraps std::filesystem and AM_Platform so that trouble with files comes back as false, an empty
 * result or a trace line. Single questions use the overloads with an error code, while the loops
 * that copy and list let filesystem_error fly, to be caught in copyDirectory() and list(). Moving
 * falls back on copying between volumes, and copying first asks isPresent() whether the
 * destination is taken. No state is kept between calls.
 */
#include "AM_Files/AM_FilesystemSupport.h"

#include "AM_STD/AM_TraceFormat.h"
#include "Platform/AM_Platform.h"
#include "Platform/HeldSignals.h"

#include <algorithm>
#include <deque>
#include <utility>

namespace AM_FilesystemSupport {

namespace fs = std::filesystem;
using AM_STD::traceFormat;

// Asks about the item itself and not what it links to, so a dangling link is present. An item that
// can't be examined counts as absent.
bool isPresent(const path& item) {
    std::error_code ignored;
    return fs::exists(fs::symlink_status(item, ignored));
}

bool isDirectory(const path& item) {
    std::error_code ignored;
    return fs::is_directory(item, ignored);
}

path withoutTrailingSeparator(const path& item) {
    // "a/b/" has no filename and becomes "a/b", while "/" stays as it is.
    return item.has_filename() ? item : item.parent_path();
}

std::string withForwardSlashes(std::string name) {
    std::ranges::replace(name, '\\', '/');
    return name;
}

LinkResolution resolveLink(const path& link) {
    std::error_code error;
    LinkResolution result;
    const auto target = AM_Platform::linkTarget(link);
    if (!target) {
        traceFormat("Could not load link {} - most likely that is not a link. Error '{}'.", link,
                    std::make_error_code(std::errc::invalid_argument));
        // For anything but a link only isFolder is filled in, and it describes the path itself. A
        // missing item gets no second trace line.
        result.isFolder = fs::is_directory(link, error);
        if (error && error != std::errc::no_such_file_or_directory)
            traceFormat("Could not determine if {} is a directory.", link);
        return result;
    }
    // A chain of links ends at the file itself; a dangling one keeps its first target.
    const path end = fs::canonical(link, error);
    result.target = error ? *target : end;
    // False for a dangling link too, although target is set then.
    result.isLink = !error;
    result.isFolder = !error && fs::is_directory(end, error);
    return result;
}

namespace {

// Everything is listed before anything is made, so a folder can be copied into itself.
void copyTree(const path& source, const path& destination) {
    // Goes level by level, so toCreate has each folder before those inside it; create_directory
    // makes one level only. Copying "a" to "a/b" comes to an end because "a/b" isn't made until
    // "a" has been listed.
    std::deque<std::pair<path, path>> folders{{source, destination}};
    std::vector<path> toCreate;
    std::vector<std::pair<path, path>> toCopy;
    while (!folders.empty()) {
        const auto [from, to] = std::move(folders.front());
        folders.pop_front();
        toCreate.push_back(to);
        for (const fs::directory_entry& entry : fs::directory_iterator(from)) {
            // Links are copied as links, so a tree that links to itself has an end.
            const bool isFolder = entry.is_directory() && !entry.is_symlink();
            std::pair<path, path> pair{entry.path(), to / entry.path().filename()};
            if (isFolder)
                folders.push_back(std::move(pair));
            else
                toCopy.push_back(std::move(pair));
        }
    }
    for (const path& folder : toCreate)
        fs::create_directory(folder);
    for (const auto& [from, to] : toCopy)
        fs::copy(from, to, fs::copy_options::copy_symlinks);
}

}  // namespace

bool copyDirectory(const path& source, const path& destination) {
    std::error_code error;
    // exists() follows links, so a dangling link is refused as the source. isPresent() doesn't, so
    // a dangling link at the destination counts as taken.
    if (!fs::exists(source, error) || isPresent(destination))
        return false;
    const HeldSignals held;
    try {
        if (fs::is_directory(source))
            copyTree(source, destination);
        else
            fs::copy(source, destination);
        return true;
    } catch (const fs::filesystem_error& failure) {
        traceFormat("Could not copy {} to {} - {}.", source, destination, failure.what());
        return false;
    }
}

bool movePath(const path& source, const path& destination) {
    std::error_code error;
    fs::rename(source, destination, error);
    if (!error)
        return true;
    // Only a move to another volume is done by copying, and the source is removed only once the
    // copy is complete. False can thus also mean that the copy is there but the source couldn't be
    // removed entirely.
    if (error != std::errc::cross_device_link || !copyDirectory(source, destination))
        return false;
    fs::remove_all(source, error);
    return !error;
}

// True means that the folder is there and that its owner may read, write and enter it. A file in
// its place gives false.
bool ensureDirectory(const path& folder) {
    std::error_code error;
    if (fs::exists(folder, error)) {
        if (!fs::is_directory(folder, error))
            return false;
    } else {
        fs::create_directories(folder, error);
        if (error) {
            traceFormat("Could not create dir at {} - {}.", folder, error);
            return false;
        }
    }
    return fixPermissions(folder);
}

bool fixPermissions(const path& item) {
    std::error_code error;
    const fs::file_status status = fs::status(item, error);
    // A file has no need to be a program.
    const fs::perms needed = fs::is_directory(status)
                                 ? fs::perms::owner_all
                                 : fs::perms::owner_read | fs::perms::owner_write;
    // Rights are only added. A file with 0444 has just 0400 of the needed 0600 and becomes 0444 |
    // 0600 = 0644; a folder needs 0700.
    if (!error && (status.permissions() & needed) == needed)
        return true;
    if (!error)
        fs::permissions(item, needed, fs::perm_options::add, error);
    if (error)
        traceFormat("Error: Failed to fix permissions for '{}': {}", item, error);
    return !error;
}

std::string permissionsToString(fs::perms permissions) {
    const auto bits = static_cast<unsigned>(permissions);
    if (bits == 0)
        return "no_perms";
    // Asked before the single bits, since unknown has them all set and would otherwise yield every
    // name.
    if (bits == static_cast<unsigned>(fs::perms::unknown))
        return "perms_not_known";
    std::string text;
    const auto add = [&text, bits](unsigned bit, std::string_view name) {
        if ((bits & bit) == bit)
            text.append(name);
    };
    struct Class {
        std::string_view name;
        unsigned shift;
    };
    // 0755 gives "owner_all group_read group_exe others_read others_exe ", with a space behind
    // each name.
    for (const auto& [name, shift] : {Class{"owner", 6}, Class{"group", 3}, Class{"others", 0}}) {
        if ((bits >> shift & 7) == 7) {
            add(7u << shift, std::string(name) + "_all ");
            continue;
        }
        add(4u << shift, std::string(name) + "_read ");
        add(2u << shift, std::string(name) + "_write ");
        add(1u << shift, std::string(name) + "_exe ");
    }
    add(0x4000, "symlink_perms ");
    add(0x800, "set_uid_on_exe ");
    add(0x400, "set_gid_on_exe ");
    add(0x200, "sticky_bit ");
    add(0x1000, "add_perms ");
    add(0x2000, "remove_perms ");
    return text;
}

bool moveToTrash(const path& item) {
    const bool moved = AM_Platform::trash(item);
    if (!moved)
        traceFormat("Error: SHFileOperation(FO_DELETE) returned {}.", 1);
    return moved;
}

bool reveal(const path& item) {
    std::error_code error;
    // A dangling link passes, as isPresent() doesn't follow it.
    if (!isPresent(item)) {
        traceFormat("ERROR revealing file or folder '{}': could not create item id list.", item);
        return false;
    }
    const bool shown = AM_Platform::reveal(item);
    if (!shown)
        traceFormat("ERROR revealing file or folder '{}': error #{}.", item, 1);
    return shown;
}

// Empty if either volume is unknown. Callers must ask for a value first: an optional that holds
// false is itself true in a condition.
std::optional<bool> pathsOnSameVolume(const path& a, const path& b) {
    const auto volumeA = AM_Platform::volumeOf(a);
    const auto volumeB = AM_Platform::volumeOf(b);
    if (volumeA && volumeB)
        return *volumeA == *volumeB;
    traceFormat("Error-pathsOnSameVolume: {}",
                std::make_error_code(std::errc::no_such_file_or_directory));
    return std::nullopt;
}

// Looks into this one folder only. includeFolders lets in whatever isn't a regular file, not just
// folders. If the iteration breaks off, what was found so far comes back unsorted.
std::vector<path> list(const path& folder, bool includeFolders, bool sorted) {
    std::vector<path> entries;
    std::error_code error;
    if (!fs::is_directory(folder, error))
        return entries;
    try {
        for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
            const std::string name = entry.path().filename().string();
            if (!name.starts_with('.') && !name.starts_with("__MACOSX") &&
                (includeFolders || entry.is_regular_file(error)))
                entries.push_back(entry.path());
        }
    } catch (const fs::filesystem_error& failure) {
        traceFormat("ERROR[AM_FilesystemSupport::list]: {}", failure.what());
        return entries;
    }
    if (sorted)
        std::sort(entries.begin(), entries.end(), [](const path& a, const path& b) {
            return naturalCompare(a.native(), b.native()) < 0;
        });
    return entries;
}

}  // namespace AM_FilesystemSupport
