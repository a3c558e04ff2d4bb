// File operations beyond the plain file-system library: links, trees, trash, natural order.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Every operation reports a failure by its result and a trace line; none throws.
namespace AM_FilesystemSupport {

using path = std::filesystem::path;

// Something has that name, if only a link that leads nowhere.
bool isPresent(const path& item);
// Links are followed.
bool isDirectory(const path& item);

path withoutTrailingSeparator(const path& item);
// Either separator may part a name in an archive, skin or script, which travel between systems.
std::string withForwardSlashes(std::string name);

struct LinkResolution {
    std::optional<path> target;
    bool isLink = false;
    bool isFolder = false;  // of the target, or of the path itself when it is no link
};
LinkResolution resolveLink(const path& link);

// Copies a file or a whole tree. The destination must not exist; what was copied before a failure
// stays.
bool copyDirectory(const path& source, const path& destination);

// Renames, and copies and removes where the two lie on different volumes.
bool movePath(const path& source, const path& destination);

// Creates the folder with all missing parents and gives its owner full access.
bool ensureDirectory(const path& folder);
bool fixPermissions(const path& item);

// "owner_read owner_write group_read ", for trace lines.
std::string permissionsToString(std::filesystem::perms permissions);

bool moveToTrash(const path& item);

// Shows the item in the file manager.
bool reveal(const path& item);

// No answer when either path can't be examined.
std::optional<bool> pathsOnSameVolume(const path& a, const path& b);

// The folder's entries, without its sub-folders' entries, hidden ones and "__MACOSX"; regular files
// only unless folders are included; in natural order when sorted.
std::vector<path> list(const path& folder, bool includeFolders, bool sorted);

}  // namespace AM_FilesystemSupport

// Compares like a file manager: letter case doesn't count, and digits compare as numbers ("a2"
// comes before "a10"). Negative, zero or positive.
int naturalCompare(std::string_view a, std::string_view b);
int naturalCompare(std::wstring_view a, std::wstring_view b);
