// Carries out the entries of a plan, one by one.
#include "presets/lists/PresetTransferPlan.h"

#include "Platform/AM_Platform.h"
#include "presets/basics/Unfinished.h"
#include "presets/lists/CurrentPreset.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/LibraryFiles.h"
#include "presets/lists/LongWork.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetNotices.h"
#include "presets/lists/PresetTree.h"

#include <set>
#include <span>

using AM_Presets::Database;

// Only works out entries, and leaves the disk alone until copyPlan() or movePlan() runs. A path's
// kind is settled here, and later steps go by it without asking the disk again.
void PresetTransferPlan::collectPresetPaths(const Paths& sources) {
    for (const Path& source : sources) {
        Entry entry;
        entry.source = AM_Presets::plainAbsolutePath(source);
        entry.kind = PresetFiles::isDirectory(source) ? Entry::Kind::folder : Entry::Kind::file;
        add(entry, entry.source.filename());
    }
}

// The source stays empty, so the name has to come from the folder, and holdsASource() and copyTo()
// ask treeFolder instead of the source.
void PresetTransferPlan::addDatabaseFolder(PresetFolder& folder) {
    Entry entry;
    entry.kind = Entry::Kind::treeFolder;
    entry.treeFolder = &folder;
    add(entry, folder.getFileName());
}

void PresetTransferPlan::add(Entry entry, const Path& name) {
    entry.target = targetFolder_ / name;
    // This has to be asked first: an item in the target folder is its own target, so it is present
    // too and would otherwise count as a conflict with itself.
    if (PresetFiles::isSameItem(entry.source.parent_path(), targetFolder_))
        entry.state = Entry::State::inPlace;
    else if (PresetFiles::isPresent(entry.target))
        entry.state = Entry::State::taken;
    entries_.push_back(std::move(entry));
}

// Gives copies, so what a caller does to them doesn't reach the plan.
std::vector<PresetTransferEntry> PresetTransferPlan::getConflicts() const {
    std::vector<Entry> conflicts;
    std::ranges::copy_if(entries_, std::back_inserter(conflicts),
                         [](const Entry& entry) { return entry.state == Entry::State::taken; });
    return conflicts;
}

// Entries that were skipped are neither done nor failed, and turn up in neither list.
PresetTransferPlan::Results PresetTransferPlan::takeResults() {
    Results results;
    for (Entry& entry : std::exchange(entries_, {}))
        if (entry.isDone || entry.hasFailed)
            (entry.isDone ? results.done : results.failed).push_back(std::move(entry.target));
    return results;
}

bool PresetTransferPlan::hasFolders() const {
    return std::ranges::any_of(entries_,
                               [](const Entry& entry) { return entry.kind != Entry::Kind::file; });
}

// Looks at the sources of all entries, not just the one that wants the target: trashing a folder
// would also take away what another entry has yet to fetch from it.
bool PresetTransferPlan::holdsASource(const Path& target) const {
    const bool isFolder = PresetFiles::isDirectory(target);
    const auto isHeld = [&](const Path& source) { return PresetFiles::liesWithin(source, target); };
    return std::ranges::any_of(entries_, [&](const Entry& entry) {
        // A branch of the tree may gather presets from several places, so each of its files is
        // checked, even when the target is a single file.
        if (entry.treeFolder)
            return std::ranges::any_of(entry.treeFolder->getPresetPaths(), isHeld);
        return isFolder && isHeld(entry.source);
    });
}

// Of two entries with one target, the first one replaces what is there, and the other one is
// counted up.
void PresetTransferPlan::chooseReplaced() {
    std::set<Path> replaced;
    for (Entry& entry : entries_) {
        // The disk is asked again, as the target may have gone since the entry was added. The
        // insert comes last, so only entries that could replace something claim a target, and a
        // claim stands even if its entry fails just below.
        if (entry.hasFailed || entry.state != Entry::State::taken ||
            !PresetFiles::isPresent(entry.target) || !replaced.insert(entry.target).second)
            continue;
        entry.replaces = true;
        entry.hasFailed =
            PresetFiles::isSameItem(entry.source, entry.target) || holdsASource(entry.target);
    }
}

// Files and database change together, a few at a time: marks are known by the path, and would be
// lost if the host ended in between.
void PresetTransferPlan::run(Choice choice, std::string_view name,
                             const std::function<bool(const Entry&)>& transfer,
                             const std::function<void(const Batch&)>& updateDatabase) {
    constexpr std::size_t filesAtOnce = 32;
    // A folder can't go into its own branch: /a/b into /a/b/c would have to contain itself. These
    // fail before anything is touched, and the loops below pass them by.
    for (Entry& entry : entries_)
        entry.hasFailed = entry.kind == Entry::Kind::folder &&
                          PresetFiles::liesWithin(targetFolder_, entry.source);
    if (choice == Choice::replace)
        chooseReplaced();

    LongWork work(list_, name, entries_.size());
    const LibraryDatabase& library = list_.library();
    std::size_t done = 0;
    Batch batch;
    // At the start of each batch an empty change tries out the database, so that no files are
    // moved or copied which it then couldn't follow. Without a database only the work itself
    // decides.
    const auto mayGoOn = [&] {
        const bool beginsBatch = batch.empty() && library.getDatabase(LibraryDatabase::Access::any);
        return work.goOn(done) && (!beginsBatch || library.changeTogether([] { return true; }));
    };
    bool goesOn = true;
    // Those whose names are free go first, or a counted name might take one of theirs.
    for (const bool countsUp : {false, true}) {
        // There is no break once goesOn is false: the remaining entries still pass through, so
        // that each is marked as failed and the caller hears of it.
        for (Entry& entry : entries_) {
            // Goes by the state found when the entry was added. If two sources named x go to a
            // folder without an x, both are free: the first becomes x, and the second waits for
            // the next round and is counted up, even with Choice::skip.
            const bool isSkipped = choice == Choice::skip && entry.state == Entry::State::taken;
            const bool isTaken = !entry.replaces && PresetFiles::isPresent(entry.target);
            if (entry.isDone || entry.hasFailed || isSkipped || (isTaken && !countsUp))
                continue;
            goesOn = goesOn && mayGoOn();
            if (isTaken && goesOn)
                entry.target = PresetFiles::makeFreePath(entry.target, list_.getMaxNameLength(),
                                                         entry.kind != Entry::Kind::file);
            entry.isDone = goesOn && transfer(entry);
            entry.hasFailed = !entry.isDone;
            ++done;
            if (entry.isDone)
                batch.push_back(&entry);
            // A folder's old place is looked up in the tree, which a pause may renew.
            if (batch.size() == filesAtOnce || entry.kind != Entry::Kind::file)
                updateDatabase(std::exchange(batch, {}));
        }
    }
    // What is left of the last batch. Of 70 plain files, 32 and 32 were passed on in the loop, and
    // 6 come here. The batch may also be empty, which both callbacks have to bear.
    updateDatabase(batch);
}

// A folder may come from a slow disk: a thread takes care of it.
bool PresetTransferPlan::transferItem(const Entry& entry, const Path& target,
                                      TransferItem* transfer) {
    // The transfers return an error code, so the negation makes true mean success. Paths are
    // captured by value, and the thread doesn't depend on the caller's variables.
    const auto carry = [source = entry.source, target, transfer](const std::stop_token& stop) {
        return !transfer(source, target, stop);
    };
    // A move within one volume needs no thread, as no contents are copied. If the volumes can't be
    // compared, they count as different.
    const auto isRenamed = [&] {
        return transfer == PresetFiles::moveItem &&
               AM_FilesystemSupport::pathsOnSameVolume(entry.source, targetFolder_).value_or(false);
    };
    if (entry.kind == Entry::Kind::file || isRenamed())
        return carry({});
    return LongWork(list_, "Copying presets", LongWork::fewestSteps).doAside(carry);
}

void PresetTransferPlan::copyPlan(Choice choice) {
    // The batch itself is ignored: one folder entry can stand for many files, and copies_ has a
    // pair for each. Emptying it on the way hands each pair over once.
    run(
        choice, "Copying presets", [this](const Entry& entry) { return copy(entry); },
        [this](const Batch&) { list_.files().addCopies(std::exchange(copies_, {})); });
}

bool PresetTransferPlan::copy(const Entry& entry) {
    return entry.replaces && PresetFiles::isPresent(entry.target) ? copyInPlaceOfOld(entry)
                                                                  : copyTo(entry, entry.target);
}

bool PresetTransferPlan::copyTo(const Entry& entry, const Path& target) {
    if (entry.treeFolder)
        return entry.treeFolder->copyBranchTo(target, copies_);
    if (!transferItem(entry, target, PresetFiles::copyItem))
        return false;
    // For a folder, each source is worked out from its copy: with target /t/A, the copy /t/A/b/x
    // came from b/x below the source. A single file needs its own case, since its path relative to
    // itself is "." and not empty.
    for (const Path& file : PresetFiles::collectFiles({target}))
        copies_.emplace_back(entry.kind == Entry::Kind::file
                                 ? entry.source
                                 : entry.source / file.lexically_relative(target),
                             file);
    return true;
}

// A preset from outside the library, such as a backup, takes over the old one's row with its mark.
bool PresetTransferPlan::trashOld(const Entry& entry) {
    // A source with a row of its own keeps that one, so the old preset then goes through
    // trashItem(). The same holds for folders, and when there is no database.
    const Database* const database = list_.library().getDatabase(LibraryDatabase::Access::any);
    const bool takesRow =
        entry.kind == Entry::Kind::file && database && !database->getPresetIDForPath(entry.source);
    return takesRow ? AM_FilesystemSupport::moveToTrash(entry.target)
                    : list_.files().trashItem(entry.target);
}

// The disk may be full, and the old one is only given up for a new one that is whole.
bool PresetTransferPlan::copyInPlaceOfOld(const Entry& entry) {
    // The copy is written beside the target under an unfinished name. Only when it is complete
    // does the old one go to the trash, and then the copy gets its real name.
    const Path written = AM_Presets::unfinishedPathIn(targetFolder_);
    // Earlier files of the same batch may still wait in copies_, so only pairs from here on are
    // renamed, or dropped after a failure.
    const std::size_t known = copies_.size();
    if (copyTo(entry, written) && trashOld(entry) &&
        !PresetFiles::moveItem(written, entry.target)) {
        // The pairs still name the unfinished path. A file's own path becomes the target, and
        // written/b/x becomes target/b/x.
        for (auto& [source, copy] : std::span(copies_).subspan(known))
            copy = copy == written ? entry.target : entry.target / copy.lexically_relative(written);
        return true;
    }
    copies_.resize(known);
    std::error_code ignored;
    remove_all(written, ignored);
    return false;
}

void PresetTransferPlan::movePlan(Choice choice) {
    // Moving these would change nothing. As they leave the plan, they are not among the results
    // either.
    std::erase_if(entries_,
                  [](const Entry& entry) { return entry.state == Entry::State::inPlace; });
    // Has to live until run() has returned, as it covers all the moves and their changes to the
    // database.
    const LibraryDatabase::MovesInWork moves(list_.library());
    if (!moves) {  // the user has waited long enough
        for (Entry& entry : entries_)
            entry.hasFailed = true;
        return;
    }
    run(
        choice, "Moving presets", [this](const Entry& entry) { return move(entry); },
        [this](const Batch& moved) { moveRows(moved); });
}

bool PresetTransferPlan::move(const Entry& entry) {
    if (!entry.replaces || !PresetFiles::isPresent(entry.target))
        return transferItem(entry, entry.target, PresetFiles::moveItem);
    const Path folder = entry.source.parent_path();
    // Asked before the old one is trashed, or it would be given up for a source that then can't
    // leave its place. Moving a folder also needs the right to write to the folder itself.
    const bool mayLeave = AM_Platform::canWrite(folder) &&
                          (entry.kind == Entry::Kind::file || AM_Platform::canWrite(entry.source));
    if (!mayLeave)
        return false;
    if (AM_FilesystemSupport::pathsOnSameVolume(folder, targetFolder_).value_or(false))
        return trashOld(entry) && !PresetFiles::moveItem(entry.source, entry.target);
    std::error_code error;
    // Across volumes a move is a copy followed by a removal. Whether the source can be emptied is
    // asked first, so that a refusal doesn't leave two copies behind.
    if (!PresetFiles::canBeEmptied(entry.source) || !copyInPlaceOfOld(entry))
        return false;
    // These files were moved, and moveRows() takes care of their rows. Left here, the pairs would
    // pass for new copies.
    copies_.clear();
    remove_all(entry.source, error);
    return true;
}

// What the database can't follow goes back.
void PresetTransferPlan::moveRows(const Batch& moved) {
    Database* const database = list_.library().getDatabase(LibraryDatabase::Access::any);
    Batch left;
    const auto moveThem = [&] {
        // Each entry is a change of its own within the common one, so a single refusal sends back
        // just that entry while the others go on.
        for (Entry* entry : moved)
            if (!database->changeTogether([&] { return moveRow(*entry); }))
                left.push_back(entry);
        return true;
    };
    // If the common change fails, none of the moves counts. The list is replaced, not added to, so
    // that no entry is sent back twice.
    if (database && !moved.empty() && !list_.library().changeTogether(moveThem))
        left = moved;
    // An entry whose files can't be moved back stays done, because they do lie at the target, and
    // it is announced below like the others.
    for (Entry* entry : left)
        if (!PresetFiles::moveItem(entry->target, entry->source)) {
            entry->isDone = false;
            entry->hasFailed = true;
        }
    for (const Entry* entry : moved)
        if (entry->isDone)
            followMove(*entry);
}

// Nothing for a file, and for a folder that comes from outside the library.
std::optional<PresetTransferPlan::TreeMove> PresetTransferPlan::findTreeMove(
    const Entry& entry) const {
    // Works after the files have moved, because the tree still shows the old place. Both moveRow()
    // and followMove() rely on that, so the tree mustn't be renewed before they have run.
    const PresetFileFolder* folder = list_.tree().findFileFolder(entry.source);
    const PresetFileFolder* parent = list_.tree().findFileFolder(targetFolder_);
    if (!folder || !parent)
        return std::nullopt;
    // Takes the name from the target, not the source, as it may have been counted up.
    return TreeMove{folder->getDBPath(),
                    parent->getDBPath().join(entry.target.filename().native())};
}

// What was in the library keeps its rows and marks; false when it couldn't.
bool PresetTransferPlan::moveRow(const Entry& entry) {
    // Only for use by moveRows(), which has made sure that there is a database.
    Database& database = *list_.library().getDatabase(LibraryDatabase::Access::any);
    if (entry.kind == Entry::Kind::file) {
        const auto known = database.getPresetIDForPath(entry.source);
        const auto moved = database.addPresetFile(entry.target, known);
        // If no row could be stored, the move still stands for a file that had none before, as no
        // mark is lost. A known preset gives false, and its file goes back.
        return moved ? database.dropWaitingMark(*moved) : !known;
    }
    if (const std::optional<TreeMove> move = findTreeMove(entry))
        return database.moveFolder(move->from, move->to, false);
    return database.addPresetsInFolder(entry.target);
}

// A folder from outside the library has no old place in the tree, so nothing is announced for it
// here.
void PresetTransferPlan::followMove(const Entry& entry) {
    if (entry.kind == Entry::Kind::file)
        list_.notices().notifyPresetMoved(entry.source, entry.target);
    else if (const std::optional<TreeMove> move = findTreeMove(entry))
        list_.notices().notifyFolderMoved(move->from, move->to);
}
