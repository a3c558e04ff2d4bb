// A folder tree read as an archive.
#include "AM_Files/AM_FileArchive.h"
#include "AM_STD/AM_TraceFormat.h"

#include <zlib.h>

namespace AM_FileArchive::DIR {

namespace fs = std::filesystem;

namespace {

std::uint32_t checksumOf(const path& file) {
    const AM_FileView::Buffer view = AM_FileView::FileMap::open(file);
    return static_cast<std::uint32_t>(
        ::crc32_z(0, reinterpret_cast<const Bytef*>(view.data()), view.size()));
}

}  // namespace

bool Reader::open(const path& archive, bool includeRoot, const Filter& filter) {
    path_ = archive;
    entries_.clear();
    const path folder = archive.has_filename() ? archive : archive.parent_path();
    root_ = includeRoot ? folder.parent_path() : folder;
    if (includeRoot)
        entries_.push_back({.name = folder.filename(), .isFolder = true});

    std::error_code error;
    fs::recursive_directory_iterator item(folder, error);
    if (error) {
        AM_STD::traceFormat("ERROR: Could not open archive {} - {}", archive, error);
        return false;
    }
    for (const fs::recursive_directory_iterator end; !error && item != end; item.increment(error)) {
        if (filter && filter(item->path()))
            continue;
        std::error_code ignored;
        const path name = item->path().lexically_relative(root_);
        if (item->is_directory(ignored)) {
            entries_.push_back({.name = name, .isFolder = true});
        } else if (item->is_regular_file(ignored)) {
            const std::uint64_t size = item->file_size(ignored);
            entries_.push_back({name, size, size, checksumOf(item->path())});
        }
    }
    if (error)
        AM_STD::traceFormat("ERROR: Could not read all of {} - {}", archive, error);
    readConfig(*this);
    return !error;
}

bool Reader::close() {
    return true;
}

std::optional<AM_FileView::Buffer> Reader::loadFile(const path& name) {
    return AM_FileView::FileMap::open(root_ / name);
}

bool Reader::extractFile(const path& name, const path& destination) {
    std::error_code error;
    const path source = root_ / name;
    fs::copy_file(source, destination, error);
    if (!error)
        return true;
    lastError_ = error.message();
    AM_STD::traceFormat("ERROR: Could not copy file {} to {} - {}", source, destination, error);
    return false;
}

}  // namespace AM_FileArchive::DIR
