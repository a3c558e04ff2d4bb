// Real paths to tree paths and back.
#include "presets/basics/RootFolders.h"

#include "AM_Files/AM_FilesystemSupport.h"

#include <algorithm>

namespace AM_Presets {

std::filesystem::path plainAbsolutePath(const std::filesystem::path& item) {
    std::error_code ignored;
    return AM_FilesystemSupport::withoutTrailingSeparator(
        absolute(item, ignored).lexically_normal());
}

void RootFolders::add(const DbPath& name, const std::filesystem::path& folder) {
    if (std::ranges::find(roots_, name, &RootFolder::name) == roots_.end())
        roots_.push_back({name, plainAbsolutePath(folder)});
}

std::optional<DbPath> RootFolders::toDatabasePath(const std::filesystem::path& item) const {
    const std::filesystem::path plain = plainAbsolutePath(item);
    for (const RootFolder& root : roots_) {
        if (std::ranges::mismatch(root.path, plain).in1 != root.path.end())
            continue;
        const std::string rest = plain.native().substr(root.path.native().size());
        if (rest.find(DbPath::separator) != rest.npos)
            return std::nullopt;
        return root.name.join(rest);
    }
    return std::nullopt;
}

std::filesystem::path RootFolders::toFileSystemPath(const DbPath& item) const {
    for (const RootFolder& root : roots_) {
        if (!item.isWithin(root.name))
            continue;
        std::string rest(item.below(root.name));
        std::ranges::replace(rest, DbPath::separator, '/');
        return rest.empty() ? root.path : root.path / rest;
    }
    return {};
}

}  // namespace AM_Presets
