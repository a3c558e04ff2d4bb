// Unpacks a whole archive at once, without progress or questions.
#include "AM_Files/AM_FileArchive.h"
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_TraceFormat.h"

#include <algorithm>
#include <limits>

namespace AM_FileArchive {
namespace {

// The result is false in every case, so that callers can return it directly or put it last in a
// chain of ||.
template <typename... Args>
bool failUnpacking(AM_STD::LogPattern<Args...> pattern, const Args&... args) {
    AM_STD::traceText("ERROR[AM_FileArchive::unpackSynced]: " +
                      AM_STD::formatLogText<Args...>(pattern, args...));
    return false;
}

// ".." is among them, so no entry leaves the destination.
bool isLeftOut(const path& name) {
    // The test for an empty name has to come first, since begin() of an empty path can't be
    // dereferenced. A name with a root must go because joining it to the destination would drop
    // the destination.
    return name.empty() || name.has_root_path() || *name.begin() == "__MACOSX" || isHidden(name);
}

bool unpackEntry(Reader& reader, const Entry& entry, const path& target) {
    // Not every archive lists its folders, or lists them before their files.
    std::error_code error;
    // An existing folder isn't an error here, though the call then returns false; that is why only
    // the error code is looked at.
    std::filesystem::create_directories(entry.isFolder ? target : target.parent_path(), error);
    if (error)
        return failUnpacking("could not create directory {}:{} - {}.", reader.getPath(), target,
                             error);
    // extractFile refuses a file that exists, so a second file entry of the same name ends the
    // unpacking.
    return entry.isFolder || reader.extractFile(entry.name, target) ||
           failUnpacking("could not copy file {}:{} to {}.", reader.getPath(), entry.name, target);
}

}  // namespace

std::uint64_t sumSizes(const std::vector<Entry>& entries) {
    std::uint64_t sum = 0;
    for (const Entry& entry : entries)  // a sum beyond all numbers is as good as the greatest
        sum += std::min(entry.size, std::numeric_limits<std::uint64_t>::max() - sum);
    return sum;
}

std::optional<std::string> findLackOfRoom(const path& archive, std::uint64_t numBytes,
                                          const path& folder) {
    constexpr std::uint64_t mostPerPackedByte = 100;
    constexpr std::uint64_t alwaysAllowed = 100 << 20;
    constexpr std::uint64_t megabyte = 1 << 20;
    std::error_code error;
    // Both limits must be passed. An archive of 1 MB that claims 300 MB is refused, as 300 / 100
    // is more than 1, while up to 100 MB any ratio will do. Dividing avoids the overflow that
    // multiplying the file's size could bring. If that size can't be read, file_size returns the
    // greatest number and nothing is refused.
    if (classify(archive) != Kind::folder && numBytes > alwaysAllowed &&
        numBytes / mostPerPackedByte > std::filesystem::file_size(archive, error))
        return AM_STD::formatLogText("'{}' would unpack to {} MB, which no honest archive does.",
                                     archive.filename(), numBytes / megabyte);
    // space() needs a path that exists, so this climbs to the nearest one that does. The loop ends
    // at a root, which is its own parent.
    path existing = folder;
    while (!AM_FilesystemSupport::isPresent(existing) && existing.has_relative_path())
        existing = existing.parent_path();
    const std::filesystem::space_info space = std::filesystem::space(existing, error);
    // When the room can't be measured, the answer is that there is enough. The added 1 keeps a
    // lack of a few bytes from being told as 0 MB.
    if (!error && numBytes > space.available)
        return AM_STD::formatLogText("The disk is full: it lacks {} MB for '{}'.",
                                     (numBytes - space.available) / megabyte + 1,
                                     archive.filename());
    return std::nullopt;
}

bool unpackSynced(const path& archive, const path& destination) {
    std::error_code error;
    if (AM_FilesystemSupport::isPresent(destination))
        return failUnpacking("pack failed, destination '{}' already exists.", destination);
    const std::unique_ptr<Reader> reader = createReader(archive);
    if (!reader)
        return failUnpacking("unpack failed, source path '{}' has no reader.", archive);
    if (!reader->open(archive))
        return failUnpacking("unpack failed, source path '{}' could not be loaded.", archive);
    // Asked before the destination is created, so a refusal leaves nothing on the disk. The sum
    // includes entries that will be left out.
    if (const auto lack = findLackOfRoom(archive, sumSizes(reader->getEntries()), destination))
        return failUnpacking("{}", *lack);
    // Also false when the folder already exists, so one that has appeared since the first check is
    // a failure too.
    if (!std::filesystem::create_directories(destination, error))
        return failUnpacking("unpack failed, can't create destination directories for path {}.",
                             destination);

    AM_STD::traceFormat("unpacking synced '{}' into '{}'.", archive, destination);
    // Left-out entries count as done. all_of stops at the first failure, and what was unpacked
    // until then stays in the destination.
    return std::ranges::all_of(reader->getEntries(), [&](const Entry& entry) {
        return isLeftOut(entry.name) || unpackEntry(*reader, entry, destination / entry.name);
    });
}

}  // namespace AM_FileArchive
