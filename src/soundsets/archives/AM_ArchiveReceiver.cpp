// Checks what is dragged, says what a drop would do, and starts and completes the task.
#include "soundsets/archives/AM_ArchiveReceiver.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_View/core/AM_ControlMessages.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_MessageBox.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "presets/lists/AM_PresetManager.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "soundsets/archives/ArchivePack.h"
#include "soundsets/archives/ArchiveTask.h"
#include "soundsets/archives/ArchiveUnpack.h"
#include "soundsets/archives/SoundsetCompatibility.h"
#include "soundsets/archives/SoundsetInstall.h"

namespace {

// The session sorts the paths by type, so archives and folders are asked for separately.
AM_ArchiveReceiver::Paths draggedPaths(AM_DragDrop::Session& session, AM_Clipboard::Type type) {
    return session.content().getCompatiblePaths({.types = {type}});
}

bool isShiftHeld(const AM_DragDrop::Session& session) {
    return (session.keys() & AM_DragDrop::Key::shift) != 0;
}

// Never a move: the source would delete the soundset while the task still reads it.
std::uint32_t chooseDropOperation(std::uint32_t allowed) {
    namespace Operation = AM_DragDrop::Operation;
    if (allowed & Operation::copy)
        return Operation::copy;
    // A source that allows copy and move gets copy, one that allows move alone gets unpack, and
    // one that allows none of the three gets none.
    return allowed & (Operation::move | Operation::unpack) ? Operation::unpack : Operation::none;
}

// Asked again at the drop, because an install or a scan can begin after the last drag message.
bool areSoundsetsBlocked(const AM_ViewMan& viewMan) {
    return viewMan.transfers().isArchiveInstallRunning() ||
           viewMan.getViewInterface().isPresetScanRunning();
}

// Pairs the preset folder name made from a module's long name with the type name made from its
// short one. Ids without module info are skipped. startPacking calls this before its thread
// starts, so the engine is asked on the GUI thread.
AM_FileArchive::SoundsetCheck::Modules listModules(const AM_ViewMan& viewMan) {
    const AM_View_Interface& engine = viewMan.getViewInterface();
    AM_FileArchive::SoundsetCheck::Modules modules{viewMan.getProcessDescription().subProductName,
                                                   {}};
    for (int id = 0; id < engine.getNumModules(); ++id)
        if (const ModuleInfo* module = engine.getModuleInfo(id))
            modules.typeNames.emplace(modulePresetFolderName(module->longName),
                                      AM_Parser::modulePresetTypeName(module->shortName));
    return modules;
}

// Either the library's disk is away, or a scan holds the database.
void tellWhyBlocked(AM_ViewMan& viewMan) {
    const ModulePresetList* list = ModulePresetList::find(viewMan);
    if (list && list->library().tellIfAway())
        return;
    const PresetPrompts prompts(viewMan);
    prompts.tellError("Error During Installation!", prompts.text("blocked during preset scan"));
}

}  // namespace

// From here on the clock drives timerCallback, which polls the task; until one is started the tick
// does nothing.
AM_ArchiveReceiver::AM_ArchiveReceiver(AM_ViewMan& viewMan) : viewMan_(viewMan) {
    viewMan_.clock().addTimerClient(*this);
}

// Unregisters first, so that no tick reaches a receiver that is going away. A completed task has
// already been reset by timerCallback. One that is left goes to abandon, since destroying it here
// would cancel it and make the GUI wait for its thread.
AM_ArchiveReceiver::~AM_ArchiveReceiver() {
    viewMan_.clock().removeTimerClient(*this);
    if (task_)
        AM_FileArchive::Task::abandon(std::move(task_));
}

// One archive is enough, whatever else is dragged. Folders alone must each have a config file, and
// the test for empty is needed because all_of is true for an empty list.
bool AM_ArchiveReceiver::canReceive(AM_DragDrop::Session& session) {
    if (!draggedPaths(session, AM_Clipboard::Type::soundset).empty())
        return true;
    const Paths folders = draggedPaths(session, AM_Clipboard::Type::folder);
    return !folders.empty() && std::ranges::all_of(folders, AM_FileArchive::hasConfigFile);
}

void AM_ArchiveReceiver::dragOver(AM_DragDrop::Session& session) {
    Paths folders = draggedPaths(session, AM_Clipboard::Type::folder);
    // Beside an archive, canReceive lets folders without a config file through. They are left out
    // here, so they don't make the whole drag fail.
    std::erase_if(folders, std::not_fn(AM_FileArchive::hasConfigFile));
    check(draggedPaths(session, AM_Clipboard::Type::soundset), folders);
}

// Adds up the listing lengths, archives first, and opens sources while the sum is at most
// 1,048,576. With listings of 600,000 and 500,000 the first is opened, while the second brings the
// sum to 1,100,000 and passes unopened. The lists are stored for the drop even when the answer is
// false.
bool AM_ArchiveReceiver::check(const Paths& archives, const Paths& folders) {
    // The host waits. What would take long is left to the install, which checks it on its own
    // thread.
    constexpr std::uint64_t longestListings = 1 << 20;
    std::uint64_t length = 0;
    const auto passes = [&](const std::filesystem::path& source) {
        // A path that ends in a separator has an empty file name, so "Bass/" would otherwise give
        // an empty label.
        label_ = AM_FilesystemSupport::withoutTrailingSeparator(source).stem();
        length += AM_FileArchive::measureListing(source);
        return length > longestListings || checkSoundset(source);
    };
    archives_ = archives;
    folders_ = folders;
    misfit_.clear();
    // all_of stops at the first source that fails, so label_ and misfit_ then describe that one.
    isAccepted_ = std::ranges::all_of(archives, passes) && std::ranges::all_of(folders, passes);
    return isAccepted_;
}

// Opens the config alone, not the whole content. Without a reader misfit_ stays empty, and the
// messages then give no reason.
bool AM_ArchiveReceiver::checkSoundset(const std::filesystem::path& source) {
    const auto reader = AM_FileArchive::createReader(source);
    if (!reader) {
        AM_STD::traceFormat("ERROR: no reader for path '{}'", source);
        return false;
    }
    if (!reader->openConfig(source)) {
        AM_STD::traceFormat("ERROR: reader could not open path '{}'", source);
        misfit_ = "the file is damaged or incomplete";
        return false;
    }
    // Done before the compatibility test, so that a refusal names the soundset by its title too.
    if (reader->hasUserData("title"))
        label_ = AM_FileArchive::getTitle(*reader);
    if (AM_FileArchive::isCompatible(*reader, viewMan_.getProcessDescription(), &misfit_))
        return true;
    AM_STD::traceFormat("ERROR: archive '{}' does not conform to plugin.", source);
    return false;
}

// The first obstacle decides: a running job gives an empty description, then come a scan and a
// failed check, each with its message. These return before an operation is set. The label goes
// into insertText, for which %1 stands in the messages.
AM_DragDrop::DropDescription AM_ArchiveReceiver::getDropDescription(AM_DragDrop::Session& session) {
    AM_DragDrop::DropDescription description;
    if (isJobRunning())
        return description;
    if (viewMan_.getViewInterface().isPresetScanRunning()) {
        description.message = "blocked during preset scan";
        return description;
    }
    description.insertText = label_;
    if (!isAccepted_) {
        description.message = "'%1' not compatible";
        if (!misfit_.empty())
            description.message += ": " + misfit_;
        return description;
    }
    // performDrop chooses by the same tests, so the two must change together. With Shift, two
    // archives and a folder mean that the archives are unpacked and the folder is left alone.
    description.message = !isShiftHeld(session) ? "install '%1'"
                          : archives_.empty()   ? "pack '%1'"
                                                : "unpack '%1'";
    description.operation = chooseDropOperation(session.allowedOperations());
    return description;
}

// Works on the lists and the verdict that the last dragOver stored; the soundsets aren't checked
// again here. True means that a task has started.
bool AM_ArchiveReceiver::performDrop(AM_DragDrop::Session& session) {
    if (areSoundsetsBlocked(viewMan_))
        AM_STD::traceText("ERROR: on drop blocked.");
    else if (!isAccepted_)
        AM_STD::traceText("ERROR: on drop archive rejected.");
    else if (!isShiftHeld(session))
        return startInstall();
    else
        return archives_.empty() ? startPacking() : startUnpacking();
    return false;
}

// beginInstall must succeed before the task starts, and a failed start has to be paired with
// endInstall. The database is null when there is no preset list or its library shares none.
bool AM_ArchiveReceiver::startInstall() {
    const ModulePresetList* list = ModulePresetList::find(viewMan_);
    const auto database = list ? list->library().shareDatabase() : nullptr;
    if (!database || !database->beginInstall()) {
        // Another process may have begun a scan since the last tick.
        tellWhyBlocked(viewMan_);
        return false;
    }
    const auto context = std::make_shared<AM_FileArchive::InstallThreadContext>();
    context->plugin = list->getProductNames();
    context->process = viewMan_.getProcessDescription();
    context->database = database;
    // One list for the worker, with the archives ahead of the folders.
    Paths sources = archives_;
    sources.insert(sources.end(), folders_.begin(), folders_.end());
    // The body holds its own copy of the sources and a share of the context, because the receiver
    // may be deleted while the thread still runs.
    if (start(context, [context, sources] { installArchives(sources, *context); }))
        return true;
    // No thread runs that could end the install, so it is ended here.
    database->endInstall();
    return false;
}

// Copies folders_ into the body, as the task can outlive the receiver. Each archive is made beside
// its folder, since verifyAndPack passes no destination.
bool AM_ArchiveReceiver::startPacking() {
    const auto context = std::make_shared<AM_FileArchive::VerifyThreadContext>();
    context->modules = listModules(viewMan_);
    context->isVerifyOnly = false;
    context->isQuiet = true;
    return start(context, [context, folders = folders_] {
        verifyAndPack(AM_FileArchive::Kind::soundset, folders, *context);
    });
}

bool AM_ArchiveReceiver::startUnpacking() {
    const auto context = std::make_shared<AM_FileArchive::PackThreadContext>();
    return start(context, [context, archives = archives_] {
        // Without a destination, each archive is unpacked in the folder where it lies.
        unpackArchives(archives, std::nullopt, *context);
    });
}

bool AM_ArchiveReceiver::start(std::shared_ptr<AM_FileArchive::ThreadContext> context,
                               std::function<void()> body) {
    // Kept before the context is moved into the task, because the message below still needs it.
    std::shared_ptr<AM_DisplayInfo::Progress> progress = context->progress;
    try {
        task_ = std::make_unique<AM_FileArchive::Task>(std::move(context), std::move(body));
    } catch (const std::system_error& error) {
        AM_STD::traceFormat("ERROR: no thread for the soundset - {}", error.what());
        return false;
    }
    // Sent after the thread has started, so a failed start shows no progress.
    viewMan_.tree().getRootControl()->sendMessage(0, AM_Message_InfoProgress{progress});
    return true;
}

// The task is reset first, so that the destructor finds nothing to abandon. After
// setArchiveReceiver the object is gone and no member may be touched; the return uses none.
bool AM_ArchiveReceiver::timerCallback() {
    if (task_ && task_->poll(viewMan_)) {
        task_.reset();
        viewMan_.transfers().setArchiveReceiver(nullptr);  // deletes this receiver
    }
    return true;
}

void selectAndInstallSoundset(AM_ViewMan& viewMan) {
    if (viewMan.transfers().isArchiveInstallRunning())
        return;
    if (viewMan.getViewInterface().isPresetScanRunning())
        return tellWhyBlocked(viewMan);
    const auto archive = AM_Dialog::selectFile(
        "Select tolvane Soundset", AM_Dialog::FileFilter{"tolvane Soundset", {".tolvane-soundset"}},
        SFindDirectory(FolderKind::downloads, FolderDomain::user, {}, CreationMode::mustExist));
    // A drop may have started a task while the picker was open.
    if (!archive || viewMan.transfers().isArchiveInstallRunning())
        return;
    // Owned here until a task runs. If the check or the start fails, the receiver is destroyed at
    // the end of this function and holds no task.
    auto receiver = std::make_unique<AM_ArchiveReceiver>(viewMan);
    if (!receiver->check({*archive}, {})) {
        const PresetPrompts prompts(viewMan);
        const std::string& reason = receiver->getMisfit();
        prompts.tellError(
            "Error During Installation!",
            prompts.text(reason.empty() ? "Soundarchive '{archive}' not compatible"
                                        : "Soundarchive '{archive}' not compatible: {reason}",
                         {{"archive", archive->stem().native()}, {"reason", reason}}));
    } else if (receiver->startInstall()) {
        viewMan.transfers().setArchiveReceiver(std::move(receiver));
    }
}
