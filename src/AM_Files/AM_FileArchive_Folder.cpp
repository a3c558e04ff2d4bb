// A folder tree read as an archive.
#include "AM_Files/AM_FileArchive.h"
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_TraceFormat.h"

namespace AM_FileArchive::DIR {

namespace fs = std::filesystem;

bool Reader::open(const path& archive, bool includeRoot, const Filter& filter) {
    beginListing(archive);
    const path folder = AM_FilesystemSupport::withoutTrailingSeparator(archive);
    // Names are made relative to root_, and loadFile and readBlocks append them to it again. With
    // the root included, "a/Piano/x.wav" is listed as "Piano/x.wav" below "a". A trailing
    // separator has to go first, since it would leave filename() empty.
    root_ = includeRoot ? folder.parent_path() : folder;
    if (includeRoot)
        addEntry({.name = folder.filename(), .isFolder = true});

    std::error_code error;
    fs::recursive_directory_iterator item(folder, error);
    if (error) {
        AM_STD::traceFormat("ERROR: Could not open archive {} - {}", archive, error);
        return false;
    }
    for (const fs::recursive_directory_iterator end; !error && item != end; item.increment(error)) {
        // The filter sees the path on disk, not the entry's name. Leaving out a folder doesn't
        // leave out its contents, which are asked about one by one.
        if (filter && filter(item->path()))
            continue;
        std::error_code ignored;
        const path name = item->path().lexically_relative(root_);
        if (item->is_directory(ignored)) {
            addEntry({.name = name, .isFolder = true});
        } else if (item->is_regular_file(ignored)) {
            const std::uint64_t size = item->file_size(ignored);
            addEntry({name, size, size});
        }
    }
    if (error)
        AM_STD::traceFormat("ERROR: Could not read all of {} - {}", archive, error);
    if (hasConfigFile(root_))
        readConfig(*this);
    // After an error partway, the entries found so far stay listed, but the result is false.
    return !error;
}

bool Reader::openConfig(const path& archive) {
    beginListing(archive);
    root_ = archive;
    if (hasConfigFile(root_))
        readConfig(*this);
    // A folder without a configuration still counts as opened.
    return classify(archive) == Kind::folder;
}

bool Reader::close() {
    // Nothing to release: between calls the reader holds a path, no open file.
    return true;
}

std::optional<AM_FileView::Buffer> Reader::loadFile(const path& name, std::uint64_t longest) {
    return AM_FileView::FileMap::open(root_ / name, longest);
}

bool Reader::readBlocks(const path& name, const BlockSink& sink) {
    return AM_FileView::readBlocks(root_ / name, sink);
}

}  // namespace AM_FileArchive::DIR
