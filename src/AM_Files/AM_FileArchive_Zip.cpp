// Zip files read and written through libzip.
#include "AM_Files/AM_FileArchive.h"
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/LibZip.h"
#include "AM_STD/AM_TraceFormat.h"

#include <algorithm>
#include <exception>

namespace AM_FileArchive::ZIP {

namespace fs = std::filesystem;
using AM_FilesystemSupport::withForwardSlashes;

namespace {

constexpr double progressStep = 0.005;
constexpr zip_uint32_t compressionLevel = 6;  // libzip's own 9 takes far longer and gains little

// The C interface hands the state back as a bare pointer. The cast must name the very type whose
// address Writer::close() registers, for the compiler can't check it.
void tellProgress(zip_t*, double progress, void* listener) {
    (*static_cast<std::function<void(float)>*>(listener))(static_cast<float>(progress));
}

// The bool becomes 0 or 1, and libzip gives up the closing at any value but 0.
int tellWhetherStopped(zip_t*, void* isStopped) {
    return (*static_cast<std::function<bool()>*>(isStopped))();
}

// Reader and Writer get their archive_ here, so this check of isComplete() comes before their
// other calls to libzip. Returns null after a trace line; otherwise the caller must close or
// discard what it gets.
zip_t* openZip(const path& file, int flags) {
    if (!libZip().isComplete()) {
        AM_STD::traceFormat("ERROR: Could not open archive {} - libzip is not installed", file);
        return nullptr;
    }
    zip_error_t error;
    libZip().error_init(&error);
    zip_t* archive = nullptr;
    zip_source_t* source = libZip().source_file_create(file.c_str(), 0, -1, &error);
    if (!source) {
        AM_STD::traceFormat("ERROR: Could not open archive-file {} - {}", file,
                            libZip().error_strerror(&error));
    } else {
        archive = libZip().open_from_source(source, flags, &error);
        if (!archive) {
            AM_STD::traceFormat("ERROR: Could not open archive {} - {}", file,
                                libZip().error_strerror(&error));
            // An opened archive owns its source. Only where opening fails is it still ours to
            // free.
            libZip().source_free(source);
        }
    }
    libZip().error_fini(&error);
    return archive;
}

// An entry's name must not lead out of the folder that it is unpacked to.
bool staysInside(const path& name) {
    // Only a part that is exactly ".." counts: "a/../b" is refused although it would end inside,
    // while "a..b" passes. An entry called "/" arrives here as an empty name, because list() has
    // taken its slash off.
    return !name.empty() && !name.is_absolute() &&
           std::none_of(name.begin(), name.end(), [](const path& part) { return part == ".."; });
}

}  // namespace

Reader::~Reader() {
    if (archive_ && !close())
        libZip().discard(archive_);
}

// The listing is measured first, since libzip makes room for it while opening. A reader that
// already has an archive keeps it if the new one can't be opened, for archive_ is replaced only
// after that.
bool Reader::open(const path& archive, bool /*includeRoot*/, const Filter& filter) {
    const bool isTooLong = measureListing(archive) > longestListing;
    zip_t* opened = isTooLong ? nullptr : openZip(archive, 0);
    if (!opened) {
        lastError_ = isTooLong ? "It holds too many files." : "It is damaged or no zip file.";
        return false;
    }
    if (archive_)
        libZip().discard(archive_);
    archive_ = opened;
    beginListing(archive);
    indices_.clear();
    const zip_int64_t count = libZip().get_num_entries(archive_, ZIP_FL_UNCHANGED);
    // indices_ runs parallel to the listed entries: an index is stored only when list() has added
    // an entry. If the filter drops 1 of the entries 0, 1 and 2, indices_ is {0, 2}, and
    // readBlocks() finds the second listed entry at libzip's index 2.
    for (zip_int64_t i = 0; i < count; ++i) {
        const auto index = static_cast<zip_uint64_t>(i);
        zip_stat_t status;
        if (libZip().stat_index(archive_, index, 0, &status) != 0 ||
            !(status.valid & ZIP_STAT_NAME))
            continue;
        if (list(status.name, {{}, status.size, status.comp_size, status.crc}, filter))
            indices_.push_back(index);
    }
    readConfig(*this);
    return true;
}

// The filter sees the name as stored and drops the entry by returning true. After false nothing
// was added, so the caller must not note a place for it.
bool Reader::list(std::string name, Entry entry, const Filter& filter) {
    if (filter && filter(path(name)))
        return false;
    // This must come before the checks: where only "/" parts folders, "..\x" is a single plain
    // name, but as "../x" it is refused. In the same way "docs\" is recognised as the folder
    // "docs".
    name = withForwardSlashes(name);
    entry.isFolder = entry.size == 0 && name.ends_with('/');
    if (entry.isFolder)
        name.pop_back();
    if (!staysInside(name)) {
        refusals_.push_back(
            AM_STD::formatLogText("entry {} of archive {} leads out of it", name, path_));
        AM_STD::printFormat(report_, "ERROR: {}", refusals_.back());
        return false;
    }
    entry.name = name;
    addEntry(std::move(entry));
    return true;
}

bool Reader::close() {
    if (!archive_)
        return false;
    // libzip frees the archive only when closing succeeds. After a failure archive_ stays set, so
    // that the destructor can discard it.
    if (libZip().close(archive_) != 0) {
        AM_STD::printFormat(report_, "ERROR: Can't close zip archive `{}'", path_);
        return false;
    }
    archive_ = nullptr;
    path_.clear();
    return true;
}

// The size in the archive may be forged, so memory grows only with what really arrives.
std::optional<AM_FileView::Buffer> Reader::loadFile(const path& name, std::uint64_t longest) {
    // The announced size is judged before anything is unpacked. readBlocks() stops an entry that
    // yields more than it announced, so the limit holds for the real bytes too.
    if (const Entry* entry = findEntry(name); entry && entry->size > longest) {
        AM_STD::printFormat(report_, "ERROR: file {} in zip archive `{}' is too long", name, path_);
        return std::nullopt;
    }
    std::string bytes;
    const auto append = [&](std::string_view block) {
        // An exception must not pass through readBlocks(), which would then miss its fclose.
        // Returning false ends the reading in the ordinary way.
        try {
            bytes += block;
            return true;
        } catch (const std::exception&) {
            AM_STD::trace("Error: Out of Memory?");
            return false;
        }
    };
    if (!readBlocks(name, append))
        return std::nullopt;
    return AM_FileView::Buffer(std::move(bytes));
}

// The sink gets blocks before the end has been checked. After a false result it may already have
// some of them, and they must not be used.
bool Reader::readBlocks(const path& name, const BlockSink& sink) {
    const Entry* entry = findEntry(name);
    if (!entry || !archive_)
        return false;
    const std::uint64_t index = indices_[static_cast<std::size_t>(entry - getEntries().data())];
    zip_file_t* file = libZip().fopen_index(archive_, index, 0);
    if (!file) {
        AM_STD::printFormat(report_, "ERROR: Can't open file {} in zip archive `{}'", name, path_);
        return false;
    }
    // Reading on to the end has the checksum compared.
    char block[32768];
    zip_int64_t count = 0;
    std::uint64_t length = 0;
    while ((count = libZip().fread(file, block, sizeof(block))) > 0) {
        length += static_cast<std::uint64_t>(count);
        if (length > entry->size || !sink({block, static_cast<std::size_t>(count)}))
            break;
    }
    // An entry of 40000 bytes may come as 32768 and 7232, then a count of 0 marks the end. The
    // count is still positive if the sink refused or the entry was too long, and negative after an
    // error of libzip.
    const bool isWhole = count == 0 && length == entry->size;
    const int closing = libZip().fclose(file);
    if (!isWhole) {
        AM_STD::printFormat(report_,
                            "ERROR: while loading file {} in zip archive `{}'. Decompressed lenght "
                            "is {} but expected {}.",
                            name, path_, length, entry->size);
        return false;
    }
    if (closing != 0) {
        zip_error_t error;
        libZip().error_init_with_code(&error, closing);
        AM_STD::printFormat(report_, "ERROR: while closing file {} in zip archive `{}': {}.", name,
                            path_, libZip().error_strerror(&error));
        libZip().error_fini(&error);
    }
    return true;
}

// Destroying a writer still writes what was added. kept_ is alive meanwhile, since members are
// destroyed only after this body.
Writer::~Writer() {
    if (archive_ && !close())
        libZip().discard(archive_);
}

bool Writer::create(const path& archive) {
    if (archive_) {
        AM_STD::printFormat(report_, "ERROR: Zip archive already open at {}.", path_);
        return false;
    }
    if (AM_FilesystemSupport::isPresent(archive)) {
        AM_STD::printFormat(report_, "ERROR: Archive {} already exists.", archive);
        return false;
    }
    archive_ = openZip(archive, ZIP_CREATE | ZIP_EXCL);
    if (!archive_) {
        AM_STD::printFormat(report_, "ERROR: Could not create archive at {}.", archive);
        return false;
    }
    path_ = archive;
    return true;
}

bool Writer::close() {
    if (!archive_)
        return false;
    // Registered just before closing, because libzip does its packing and writing there. It gets
    // the address of the member, which must stay in place until the closing returns.
    if (progressListener_)
        libZip().register_progress_callback_with_state(archive_, progressStep, tellProgress,
                                                       nullptr, &progressListener_);
    if (isStopped_)
        libZip().register_cancel_callback_with_state(archive_, tellWhetherStopped, nullptr,
                                                     &isStopped_);
    // libzip writes beside the archive and renames.
    if (libZip().close(archive_) != 0) {
        AM_STD::printFormat(report_, "ERROR: Can't close zip archive `{}'", path_);
        return false;
    }
    archive_ = nullptr;
    path_.clear();
    kept_.clear();
    return true;
}

bool Writer::commit() {
    const path archive = path_;
    if (!close())
        return false;
    // ZIP_CREATE is needed even after a close() that succeeded: libzip leaves no file behind for
    // an archive without entries.
    archive_ = openZip(archive, ZIP_CREATE | ZIP_CHECKCONS);
    if (!archive_) {
        AM_STD::printFormat(report_, "ERROR: Could not create archive at {}.", archive);
        return false;
    }
    path_ = archive;
    return true;
}

bool Writer::addFile(const path& name, const path& source, bool overwrite) {
    std::error_code error;
    // libzip reads the content when the archive is closed, so the source file must still be there
    // then.
    zip_source_t* content = archive_ && fs::is_regular_file(source, error)
                                ? libZip().source_file(archive_, source.c_str(), 0, -1)
                                : nullptr;
    if (!content) {
        AM_STD::traceFormat("ERROR: Could not add file {} to archive, could not load file {}.",
                            name, source);
        return false;
    }
    return addSource(name, content, overwrite);
}

bool Writer::addView(const path& name, AM_FileView::Buffer view, bool overwrite) {
    if (!addBuffer(name, view.data(), view.size(), overwrite))
        return false;
    // libzip has only the address of the bytes. Moving the view leaves them in place, and kept_
    // holds them until close() has written them.
    kept_.push_back(std::move(view));
    return true;
}

bool Writer::addBytes(const path& name, std::vector<char> bytes, bool overwrite) {
    return addView(name, AM_FileView::Buffer(std::string(bytes.begin(), bytes.end())), overwrite);
}

bool Writer::addBuffer(const path& name, const void* data, std::size_t size, bool overwrite) {
    if (!archive_)
        return false;
    // The last 0 tells libzip not to free the data. It isn't copied either, so the caller must
    // keep it until the archive is closed or discarded.
    zip_source_t* source = libZip().source_buffer(archive_, data, size, 0);
    if (!source) {
        AM_STD::traceFormat(
            "ERROR: Could not add file {} to archive, zip_source_buffer failed. - {}.", name,
            libZip().strerror(archive_));
        return false;
    }
    return addSource(name, source, overwrite);
}

// Takes over the source in either case: libzip owns it after success, and it is freed here after a
// failure. Without overwrite, a name that is already in the archive is a failure.
bool Writer::addSource(const path& name, zip_source_t* source, bool overwrite) {
    const zip_flags_t flags = ZIP_FL_ENC_UTF_8 | (overwrite ? ZIP_FL_OVERWRITE : 0u);
    const zip_int64_t index =
        libZip().file_add(archive_, withForwardSlashes(name.string()).c_str(), source, flags);
    if (index < 0) {
        AM_STD::traceFormat("ERROR: Could not add file {} to archive, zip_file_add failed - {}.",
                            name, libZip().strerror(archive_));
        libZip().source_free(source);
        return false;
    }
    libZip().set_file_compression(archive_, static_cast<zip_uint64_t>(index), ZIP_CM_DEFLATE,
                                  compressionLevel);
    return true;
}

bool Writer::addDirectory(const path& name) {
    if (!archive_)
        return false;
    // libzip adds the closing slash by which Reader::list() recognises a folder. A name that is
    // already there is a failure.
    if (libZip().dir_add(archive_, withForwardSlashes(name.string()).c_str(), ZIP_FL_ENC_UTF_8) <
        0) {
        AM_STD::traceFormat(
            "ERROR: Could not add directory {} to archive, zip_dir_add failed - {}.", name,
            libZip().strerror(archive_));
        return false;
    }
    return true;
}

}  // namespace AM_FileArchive::ZIP
