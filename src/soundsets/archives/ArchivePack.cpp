// Packs one source after the other, each beside its destination first.
#include "soundsets/archives/ArchivePack.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_PersistentThread.h"
#include "AM_STD/AM_TraceFormat.h"
#include "Platform/AbandonedFiles.h"
#include "soundsets/archives/InstallPlan.h"

namespace AM_FileArchive {

namespace {

// Ends the packing of one source.
template <typename... Args>
[[noreturn]] void failPacking(AM_STD::LogPattern<Args...> reason, const Args&... args) {
    // pack() catches this, so the steps below it can give up at any depth without passing a result
    // back.
    throw std::runtime_error(AM_STD::formatLogText<Args...>(reason, args...));
}

class SourcePacker {
public:
    // The fields are initialised in the order of their declaration: archive_ needs name_ and
    // writer_, and partial_ needs archive_, so they can't be reordered freely. A folder "Pads 1.5"
    // keeps its whole name, where stem() would cut it to "Pads 1"; an archive loses its extension.
    // createWriter must know the kind, as its result is used at once.
    SourcePacker(Kind kind, const path& source, const path& folder, PackThreadContext& context)
        : source_(source),
          isFolder_(classify(source) == Kind::folder),
          name_(isFolder_ ? source.filename() : source.stem()),
          writer_(createWriter(kind)),
          archive_(folder / (name_ + writer_->getExtension().native())),
          partial_(partialPath(archive_)),
          context_(context) {}

    // False both when packing fails and when the user keeps the existing archive. Exceptions
    // derived from std::exception end here, so the next source still gets its turn.
    bool pack() {
        bool isPacked = false;
        try {
            if (openSource()) {
                write();
                isPacked = true;
            }
        } catch (const std::exception& error) {
            AM_STD::traceFormat("ERROR: pack failed, {}.", error.what());
            // The writer goes first, because Windows may refuse to delete a file that is still
            // open.
            writer_.reset();
            removePartial();
        }
        if (isPacked)
            context_.note(AM_STD::formatLogText("soundset '{}' packed.", archive_));
        context_.progress->report(isPacked ? fmt::format("soundset '{}' packed", name_)
                                           : fmt::format("packing '{}' aborted", name_));
        return isPacked;
    }

private:
    // Views handed to the writer between two commits, which bounds how many loaded files wait in
    // memory.
    static constexpr std::size_t mostKeptViews = 100;

    // False when the user wants to keep the archive that is there.
    bool openSource() {
        context_.progress->report(fmt::format("preparing packing '{}'", name_));
        reader_ = createReader(source_);
        if (!reader_)
            failPacking("source dir '{}' has not archive format or doesn't exists", source_);
        // A bare relative name has an empty parent path, which names no folder; absolute() gives
        // it one.
        if (!AM_FilesystemSupport::isPresent(absolute(archive_).parent_path()))
            failPacking("destination dir '{}' doesn't exists", archive_.parent_path());
        AM_STD::traceFormat("packing '{}' into '{}'", source_, archive_);
        if (!reader_->open(source_))
            failPacking("could not load source file list for '{}'", source_);
        // Remembered for write(), which moves the old archive away at the very end.
        replaces_ = AM_FilesystemSupport::isPresent(archive_);
        return !replaces_ || context_.mayReplace(archive_, "File already exists",
                                                 "Soundarchive '{filename}' already exists.");
    }

    void write() {
        // Clears what an earlier attempt may have left under the same name.
        removePartial();
        removeAbandonedFiles(archive_.parent_path());
        if (!writer_->create(partial_))
            failPacking("writer could not create archive at '{}'", archive_);
        context_.progress->report(fmt::format("packing '{}'", name_));
        writer_->setProgressListener(
            [this](float done) { context_.progress->setProgress(100.0f * done); });
        // The loop below has no test for cancelling; the writer is given the question instead.
        writer_->stopWhen([this] { return context_.isCancelled(); });
        for (const Entry& entry : reader_->getEntries())
            if (!isHidden(entry.name) && !isBackup(entry.name))
                entry.size == 0 ? addDirectory(entry.name) : addFile(entry.name);
        if (!writer_->close() || !AM_FilesystemSupport::isPresent(partial_))
            failPacking("could not write archive '{}'", archive_);
        // The new archive is closed and found on disk before the old one is touched. If the trash
        // refuses it, the exception has the partial file removed and the old archive stays.
        if (replaces_ && !AM_FilesystemSupport::moveToTrash(archive_))
            failPacking("could not remove the old archive '{}'", archive_);
        std::filesystem::rename(partial_, archive_);
    }

    void addDirectory(const path& name) {
        if (!writer_->addDirectory(name))
            failPacking("could not add dir '{}' to archive '{}'", name, archive_);
        context_.note(AM_STD::formatLogText("pack: adding dir '{}' to archive.", name));
    }

    // A folder's files are read while the archive is written, so they take no memory.
    void addFile(const path& name) {
        if (!(isFolder_ ? writer_->addFile(name, source_ / name, false) : addLoadedFile(name)))
            failPacking("could not write file '{}' to archive '{}'", name, archive_);
        context_.note(AM_STD::formatLogText("pack: adding file '{}' to archive.", name));
    }

    // Used when the source is itself an archive, whose files have no path of their own on disk.
    // The view is moved into the writer. Every hundredth successful one, the 100th, the 200th and
    // so on, is followed by a commit.
    bool addLoadedFile(const path& name) {
        std::optional<AM_FileView::Buffer> view = reader_->loadFile(name, AM_FileView::anyLength);
        if (!view)
            failPacking("could not get file '{}' in archive '{}'", name, archive_);
        return writer_->addView(name, std::move(*view), false) &&
               (++numViews_ % mostKeptViews != 0 || writer_->commit());
    }

    // The error_code form doesn't throw for a failed removal. That matters in pack(), where an
    // exception from the catch block would escape.
    void removePartial() const {
        std::error_code error;
        std::filesystem::remove(partial_, error);
    }

    const path source_;
    const bool isFolder_;
    const std::string name_;
    std::unique_ptr<Writer> writer_;
    const path archive_;
    const path partial_;
    PackThreadContext& context_;
    std::unique_ptr<Reader> reader_;
    bool replaces_ = false;
    std::size_t numViews_ = 0;
};

}  // namespace

bool packArchives(Kind kind, const Paths& sources, const std::optional<path>& folder,
                  PackThreadContext& context) {
    AM_STD::setThreadName("com.Tolvane.pack-archive");
    // Tries the kind once up front, because SourcePacker uses its writer without a test.
    if (!createWriter(kind) || (folder && !ensureDestinationDir(*folder)))
        return false;
    bool areAllPacked = true;
    for (std::size_t i = 0; i < sources.size() && !context.isCancelled(); ++i) {
        context.beginItem(i, sources.size());
        // For "x/Pads/" the file name is empty and the parent path is "x/Pads", so the archive
        // would have no name and land inside its own source.
        const path source = AM_FilesystemSupport::withoutTrailingSeparator(sources[i]);
        // &= still calls pack() after an earlier failure, so one bad source doesn't stop the
        // others.
        areAllPacked &=
            SourcePacker(kind, source, folder.value_or(source.parent_path()), context).pack();
    }
    return areAllPacked;
}

void verifyAndPack(Kind kind, const Paths& sources, VerifyThreadContext& context) {
    // Cancelling is tested again, as the user may cancel just as the verification succeeds.
    if (verifySoundArchive(sources, context) && !context.isCancelled())
        packArchives(kind, sources, std::nullopt, context);
}

}  // namespace AM_FileArchive
