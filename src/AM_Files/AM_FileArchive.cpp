// What folder and zip archives share, and which of them a path needs.
#include "AM_Files/AM_FileArchive.h"

#include "AM_STD/AM_TraceFormat.h"

#include <algorithm>
#include <cerrno>
#include <fstream>

namespace AM_FileArchive {

namespace fs = std::filesystem;

namespace {

struct ArchiveExtension {
    Kind kind;
    std::string_view extension;
};
constexpr ArchiveExtension archiveExtensions[] = {
    {Kind::zip, ".zip"}, {Kind::soundset, ".tolvane-soundset"}, {Kind::locale, ".tolvane-locale"}};

// Writes under a name of its own and renames, so that no half file keeps the entry's name.
std::error_code writeNewFile(const path& destination, std::string_view bytes) {
    path partial = destination;
    partial += ".part";
    errno = 0;
    std::ofstream file(partial, std::ios::binary | std::ios::trunc);
    file.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    file.close();
    std::error_code error;
    if (file)
        fs::rename(partial, destination, error);
    else
        error = std::error_code(errno ? errno : EIO, std::generic_category());
    if (error) {
        std::error_code ignored;
        fs::remove(partial, ignored);
    }
    return error;
}

}  // namespace

Kind classify(const path& archive) {
    std::error_code error;
    if (fs::is_directory(archive, error))
        return Kind::folder;
    for (const auto& [kind, extension] : archiveExtensions)
        if (archive.extension() == extension)
            return kind;
    return Kind::none;
}

std::unique_ptr<Reader> createReader(const path& archive) {
    switch (classify(archive)) {
        case Kind::none:
            return nullptr;
        case Kind::folder:
            return std::make_unique<DIR::Reader>();
        default:
            return std::make_unique<ZIP::Reader>();
    }
}

std::unique_ptr<Writer> createWriter(Kind wanted) {
    for (const auto& [kind, extension] : archiveExtensions)
        if (kind == wanted)
            return std::make_unique<ZIP::Writer>(std::string(extension));
    return nullptr;
}

const Entry* Reader::findEntry(const path& name) const {
    const auto found = std::find_if(entries_.begin(), entries_.end(),
                                    [&name](const Entry& entry) { return entry.name == name; });
    return found == entries_.end() ? nullptr : &*found;
}

bool Reader::extractFile(const path& name, const path& destination) {
    std::error_code error;
    if (fs::exists(fs::symlink_status(destination, error))) {
        lastError_ = fmt::format("Destination file '{}' already exists.", destination.string());
        return false;
    }
    const path parent = destination.parent_path();
    if (!fs::exists(parent.empty() ? path(".") : parent, error)) {
        lastError_ =
            fmt::format("Destination parent directory '{}' does not exist.", parent.string());
        return false;
    }
    const auto view = loadFile(name);
    if (!view) {
        lastError_ = fmt::format("Could not read file '{}' from archive.", name.string());
        return false;
    }
    if (const std::error_code failure = writeNewFile(destination, view->text())) {
        lastError_ = failure.message();
        AM_STD::traceFormat("ERROR: Could not open file for writing at '{}' - {}", destination,
                            failure);
        return false;
    }
    return true;
}

}  // namespace AM_FileArchive
