// Unpacks one archive after the other, with progress and a question before anything is replaced.
#include "soundsets/archives/ArchiveUnpack.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_PersistentThread.h"
#include "AM_STD/AM_TraceFormat.h"
#include "presets/lists/PresetPrompts.h"

namespace AM_FileArchive {

namespace {

// The lambda holds the reason by reference, so it must not be kept beyond this call.
void tellWhyNot(const std::string& reason, PackThreadContext& context) {
    AM_STD::traceText("ERROR: unpack failed, " + reason);
    context.askGui(
        [&reason](AM_ViewMan& viewMan) { PresetPrompts(viewMan).tell("Error", reason); });
}

// Null on failure. A missing reader is just traced, while an archive that can't be opened is also
// explained to the user with the reader's own error.
std::unique_ptr<Reader> openForUnpacking(const path& archive, PackThreadContext& context) {
    std::unique_ptr<Reader> reader = createReader(archive);
    if (!reader)
        AM_STD::traceFormat("ERROR: unpack failed, source path '{}' has no reader.", archive);
    else if (!reader->open(archive))
        tellWhyNot(AM_STD::formatLogText("'{}' can't be opened. {}", archive.filename(),
                                         reader->getLastError()),
                   context);
    else
        return reader;
    return nullptr;
}

// Compares the summed sizes of the entries with the room at the parent, because the destination
// may not exist yet.
bool hasRoom(const Reader& reader, const path& parent, PackThreadContext& context) {
    const auto lack = findLackOfRoom(reader.getPath(), sumSizes(reader.getEntries()), parent);
    if (lack)
        tellWhyNot(*lack, context);
    return !lack;
}

// Where the trash refuses the old folder, the entries are written into it.
bool prepareDestination(const path& destination, PackThreadContext& context) {
    if (AM_FilesystemSupport::isPresent(destination)) {
        if (!context.mayReplace(destination, "Error", "Folder '{filename}' already exists."))
            return false;
        AM_FilesystemSupport::moveToTrash(destination);
    }
    std::error_code error;
    // create_directories also returns false when the folder is already there, so its result
    // decides about the note alone. Success is judged by the error code.
    if (std::filesystem::create_directories(destination, error))
        context.note(AM_STD::formatLogText("unpack: created path '{}'.", destination));
    if (error)
        AM_STD::traceFormat(
            "ERROR: unpack failed, can't create destination directories for path {}.", destination);
    return !error;
}

bool unpackEntry(Reader& reader, const Entry& entry, const path& target,
                 const PackThreadContext& context) {
    // Not every archive lists its folders, or lists them before their files.
    std::error_code error;
    // A folder that already exists is no error. The error_code form keeps a failure from throwing,
    // so it counts as one failed entry and the others are still unpacked.
    std::filesystem::create_directories(entry.size == 0 ? target : target.parent_path(), error);
    if (error) {
        AM_STD::traceFormat("ERROR: could not create directory {}:{} - {}.", reader.getPath(),
                            target, error);
        return false;
    }
    if (entry.size == 0)
        return true;
    if (!reader.extractFile(entry.name, target)) {
        AM_STD::traceFormat("ERROR: could not copy file {}:{} to {}.", reader.getPath(), entry.name,
                            target);
        return false;
    }
    context.note(
        AM_STD::formatLogText("unpack: copied archive file {} to {}.", entry.name, target));
    return true;
}

// Gives the number of entries that were refused or have failed.
std::size_t unpackEntries(Reader& reader, const path& destination, PackThreadContext& context) {
    // Starts with the entries that the reader refused. Two refusals and one failed extraction give
    // 3, which the final report shows as "3 error(s)".
    std::size_t failures = reader.getRefusals().size();
    std::size_t done = 0;
    // Lets the reader ask while it is busy; the test in the loop covers the time between entries.
    reader.stopWhen([&context] { return context.isCancelled(); });
    for (const Entry& entry : reader.getEntries()) {
        if (context.isCancelled())
            break;
        failures += !unpackEntry(reader, entry, destination / entry.name, context);
        // Failed entries count as steps too, so the progress still reaches its end.
        context.showSteps(++done, reader.getEntries().size());
    }
    return failures;
}

// The stem is taken twice, so "Pads.tolvane-soundset.zip" is unpacked into "Pads". The reports use
// the name with one extension removed, here "Pads.tolvane-soundset".
void unpackArchive(const path& archive, const path& parent, PackThreadContext& context) {
    const std::string name = archive.stem();
    context.progress->report(fmt::format("preparing unpacking '{}'", name));
    // "...zip" would name the folder above, and "Replace" throw that away.
    const path folderName = archive.stem().stem();
    const bool hasName = !folderName.empty() && folderName != "." && folderName != "..";
    const path destination = parent / folderName;

    const std::unique_ptr<Reader> reader = hasName ? openForUnpacking(archive, context) : nullptr;
    // The order protects an existing folder: the archive must have opened and the room must
    // suffice before the user is asked and the old folder goes to the trash.
    if (!reader || !hasRoom(*reader, parent, context) || !prepareDestination(destination, context))
        return context.progress->report(fmt::format("unpacking '{}' aborted", name));

    context.progress->report(fmt::format("unpacking '{}'", name));
    AM_STD::traceFormat("unpacking '{}' into '{}'.", archive, destination);
    const std::size_t failures = unpackEntries(*reader, destination, context);
    // Tested before the failures are reported, since an extraction that was broken off may be
    // among them. Entries already written stay where they are.
    if (context.isCancelled())
        return context.progress->report(fmt::format("unpacking '{}' aborted", name));
    context.progress->report(
        failures == 0 ? fmt::format("soundset '{}' unpacked", name)
                      : fmt::format("soundset '{}' unpacked with {} error(s)", name, failures));
}

}  // namespace

void unpackArchives(const Paths& archives, const std::optional<path>& folder,
                    PackThreadContext& context) {
    AM_STD::setThreadName("com.Tolvane.unpack-soundarchive");
    if (folder && !ensureDestinationDir(*folder))
        return;
    for (std::size_t i = 0; i < archives.size() && !context.isCancelled(); ++i) {
        context.beginItem(i, archives.size());
        // Reports its own outcome and returns nothing, so after a failed archive the loop goes on
        // to the next. Without a given folder, each archive is unpacked beside itself.
        unpackArchive(archives[i], folder.value_or(archives[i].parent_path()), context);
    }
}

}  // namespace AM_FileArchive
