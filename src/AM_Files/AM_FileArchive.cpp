// What folder and zip archives share, and which of them a path needs.
#include "AM_Files/AM_FileArchive.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_String.h"
#include "AM_Files/LibZip.h"
#include "AM_STD/AM_TraceFormat.h"
#include "Platform/AbandonedFiles.h"

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <zlib.h>

namespace AM_FileArchive {

namespace fs = std::filesystem;

namespace {

struct ArchiveExtension {
    Kind kind;
    std::string_view extension;
};
// Used in both directions: classify goes from extension to kind, createWriter from kind to
// extension. A kind without a row here can't be written.
constexpr ArchiveExtension archiveExtensions[] = {
    {Kind::zip, ".zip"}, {Kind::soundset, ".tolvane-soundset"}, {Kind::locale, ".tolvane-locale"}};

// A sink for blocks.
struct Checksum {
    std::uint32_t value = 0;

    bool operator()(std::string_view block) {
        // Each block continues from the value so far, so the result doesn't depend on how the data
        // is cut into blocks. Zero is the start value of a CRC-32.
        value = static_cast<std::uint32_t>(
            ::crc32_z(value, reinterpret_cast<const Bytef*>(block.data()), block.size()));
        return true;
    }
};

std::error_code lastSystemError() {
    // An errno of 0 would make an error code that reads as success, so EIO stands in for it.
    return {errno ? errno : EIO, std::generic_category()};
}

}  // namespace

Kind classify(const path& archive) {
    std::error_code error;
    // Folders are checked first, so a folder named "a.zip" is still a folder. The extensions are
    // compared with case: a file "a.ZIP" gives none.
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
            // Without a complete libzip, zip files are still read, by the plain reader.
            if (!libZip().isComplete())
                return std::make_unique<ZIP::PlainReader>();
            return std::make_unique<ZIP::Reader>();
    }
}

std::unique_ptr<Writer> createWriter(Kind wanted) {
    for (const auto& [kind, extension] : archiveExtensions)
        if (kind == wanted)
            return std::make_unique<ZIP::Writer>(std::string(extension));
    return nullptr;
}

bool isHidden(const path& name) {
    // One such part is enough: "a/.b/c" is hidden. "." and ".." begin with a dot as well, so
    // "../a" counts too.
    return std::ranges::any_of(name,
                               [](const path& part) { return part.native().starts_with('.'); });
}

path partialPath(const path& file) {
    constexpr std::size_t longestName = 240;  // leaves room for what is added
    const std::string name = file.filename();
    // "song.wav" becomes ".song.wav.part". It stays in the same folder, so that the final rename
    // doesn't cross file systems.
    return file.parent_path() / fmt::format(".{}.part", AM_STD::cutAtCharacter(name, longestName));
}

bool Reader::openConfig(const path& archive) {
    const Filter allButConfig = [](const path& name) { return name.native() != configFileName; };
    return open(archive, false, classify(archive) == Kind::soundset ? allButConfig : Filter());
}

// Forgets the previous archive, so a reader can be used again. The positions are indexes into the
// entries, so the two must be cleared together.
void Reader::beginListing(const path& archive) {
    path_ = archive;
    refusals_.clear();
    configError_.clear();
    entries_.clear();
    positions_.clear();
}

void Reader::addEntry(Entry entry) {
    // Must come before push_back, as the size is the index that the new entry is about to get.
    positions_.emplace(entry.name.native(), entries_.size());
    entries_.push_back(std::move(entry));
}

const Entry* Reader::findEntry(const path& name) const {
    const auto found = positions_.find(name.native());
    // The pointer leads into the vector, so it holds only until the next entry is added or a new
    // listing begins.
    return found == positions_.end() ? nullptr : &entries_[found->second];
}

std::optional<std::uint32_t> Reader::getChecksum(const Entry& entry) {
    Checksum checksum;
    const auto add = [&](std::string_view block) { return !isStopped_() && checksum(block); };
    // A checksum that the entry carries saves reading the data. If reading fails or is stopped,
    // the entry's own value is empty, and so is the result.
    if (entry.checksum || !readBlocks(entry.name, add))
        return entry.checksum;
    return checksum.value;
}

std::optional<std::uint32_t> checksumOf(const path& file) {
    Checksum checksum;
    // Passed by reference, so that the sum ends up in this object and not in a copy.
    return AM_FileView::readBlocks(file, std::ref(checksum)) ? std::optional(checksum.value)
                                                             : std::nullopt;
}

// Writes to a partial file and renames it at the end, so the destination's name appears only with
// the full content. On failure lastError_ holds the reason.
bool Reader::extractFile(const path& name, const path& destination) {
    std::error_code error;
    if (AM_FilesystemSupport::isPresent(destination)) {
        lastError_ = fmt::format("Destination file '{}' already exists.", destination.string());
        return false;
    }
    const path parent = destination.parent_path();
    if (!fs::exists(parent.empty() ? path(".") : parent, error)) {
        lastError_ =
            fmt::format("Destination parent directory '{}' does not exist.", parent.string());
        return false;
    }

    removeAbandonedFiles(parent.empty() ? path(".") : parent);
    const path partial = partialPath(destination);
    // Cleared so that lastSystemError doesn't report an error from before this extraction.
    errno = 0;
    std::ofstream file(partial, std::ios::binary | std::ios::trunc);
    const bool isRead =
        file && readBlocks(name, [&](std::string_view block) {
            return !isStopped_() && file.write(block.data(), std::ssize(block)).good();
        });
    // Closing writes out what is still buffered, so a full disk may show only here; the stream's
    // state is therefore read afterwards.
    file.close();
    error = file ? std::error_code() : lastSystemError();
    if (isRead && !error)
        fs::rename(partial, destination, error);
    if (isRead && !error)
        return true;

    // An empty error means that the file was written well but the reading failed or was stopped.
    lastError_ = error ? error.message()
                       : fmt::format("Could not read file '{}' from archive.", name.string());
    if (error == std::errc::no_space_on_device)
        lastError_ = "The disk is full.";
    if (error)
        AM_STD::traceFormat("ERROR: Could not open file for writing at '{}' - {}", destination,
                            error);
    // Comes last because it overwrites the error that the messages above are made from.
    fs::remove(partial, error);
    return false;
}

}  // namespace AM_FileArchive
