// Unpacks a whole archive at once, without progress or questions.
#include "AM_Files/AM_FileArchive.h"
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_TraceFormat.h"

#include <algorithm>

namespace AM_FileArchive {
namespace {

template <typename... Args>
bool failUnpacking(AM_STD::LogPattern<Args...> pattern, const Args&... args) {
    AM_STD::traceText("ERROR[AM_FileArchive::unpackSynced]: " +
                      AM_STD::formatLogText<Args...>(pattern, args...));
    return false;
}

// ".." is among them, so no entry leaves the destination.
bool isLeftOut(const path& name) {
    return name.empty() || name.has_root_path() || *name.begin() == "__MACOSX" || isHidden(name);
}

bool unpackEntry(Reader& reader, const Entry& entry, const path& target) {
    // Not every archive lists its folders, or lists them before their files.
    std::error_code error;
    std::filesystem::create_directories(entry.isFolder ? target : target.parent_path(), error);
    if (error)
        return failUnpacking("could not create directory {}:{} - {}.", reader.getPath(), target,
                             error);
    return entry.isFolder || reader.extractFile(entry.name, target) ||
           failUnpacking("could not copy file {}:{} to {}.", reader.getPath(), entry.name, target);
}

}  // namespace

bool unpackSynced(const path& archive, const path& destination) {
    std::error_code error;
    if (AM_FilesystemSupport::isPresent(destination))
        return failUnpacking("pack failed, destination '{}' already exists.", destination);
    const std::unique_ptr<Reader> reader = createReader(archive);
    if (!reader)
        return failUnpacking("unpack failed, source path '{}' has no reader.", archive);
    if (!reader->open(archive))
        return failUnpacking("unpack failed, source path '{}' could not be loaded.", archive);
    if (!std::filesystem::create_directories(destination, error))
        return failUnpacking("unpack failed, can't create destination directories for path {}.",
                             destination);

    AM_STD::traceFormat("unpacking synced '{}' into '{}'.", archive, destination);
    return std::ranges::all_of(reader->getEntries(), [&](const Entry& entry) {
        return isLeftOut(entry.name) || unpackEntry(*reader, entry, destination / entry.name);
    });
}

}  // namespace AM_FileArchive
