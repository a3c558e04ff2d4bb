// Temporary folders for promised files and unpacked archives.
#include "AM_View/transfer/AM_Materialization.h"

#include "AM_Files/AM_FileArchive.h"
#include "Platform/AM_Platform.h"

#include <utility>

namespace AM_Clipboard {

PromiseFolder::PromiseFolder()
    : path_(AM_Platform::makePrivateFolder("com.Tolvane.clipboard-promises").value_or(Path())) {}

PromiseFolder::~PromiseFolder() {
    std::error_code ignored;
    if (!path_.empty())
        std::filesystem::remove_all(path_, ignored);
}

PromiseFolder::PromiseFolder(PromiseFolder&& other) noexcept
    : path_(std::exchange(other.path_, {})) {}

PromiseFolder& PromiseFolder::operator=(PromiseFolder&& other) noexcept {
    path_.swap(other.path_);
    return *this;
}

std::optional<Path> Materialization::materialize() {
    if (result_)
        return result_;
    const Representation* file = item_->findRepresentation({Kind::file, {type_}, false});
    if (type_ == Type::packedFolder && unpack_)
        result_ = file ? unpackArchive(*file->path()) : std::nullopt;
    else
        result_ = file ? *file->path() : item_->resolvePromise(folder_.emplace().path(), type_);
    return result_;
}

std::optional<Path> Materialization::unpackArchive(const Path& archive) {
    const Path& folder = folder_.emplace().path();
    const Path name = archive.stem();
    // "...zip" would name the folder above ours.
    if (folder.empty() || name == ".." || name == ".")
        return std::nullopt;
    if (!AM_FileArchive::unpackSynced(archive, folder / name))
        return std::nullopt;
    return folder / name;
}

}  // namespace AM_Clipboard
