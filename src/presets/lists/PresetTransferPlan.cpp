// Carries out the entries of a plan, one by one.
#include "presets/lists/PresetTransferPlan.h"

#include "presets/lists/CurrentPreset.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/LibraryFiles.h"
#include "presets/lists/LongWork.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetTree.h"

void PresetTransferPlan::collectPresetPaths(const Paths& sources) {
    for (const Path& source : sources) {
        Entry entry;
        entry.source = AM_Presets::plainAbsolutePath(source);
        entry.kind = PresetFiles::isDirectory(source) ? Entry::Kind::folder : Entry::Kind::file;
        add(entry, entry.source.filename());
    }
}

void PresetTransferPlan::addDatabaseFolder(PresetFolder& folder) {
    Entry entry;
    entry.kind = Entry::Kind::treeFolder;
    entry.treeFolder = &folder;
    add(entry, folder.getFileName());
}

void PresetTransferPlan::add(Entry entry, const Path& name) {
    entry.target = targetFolder_ / name;
    if (PresetFiles::isSameItem(entry.source.parent_path(), targetFolder_))
        entry.state = Entry::State::inPlace;
    else if (PresetFiles::isPresent(entry.target))
        entry.state = Entry::State::taken;
    entries_.push_back(std::move(entry));
}

std::vector<PresetTransferEntry> PresetTransferPlan::getConflicts() const {
    std::vector<Entry> conflicts;
    std::ranges::copy_if(entries_, std::back_inserter(conflicts),
                         [](const Entry& entry) { return entry.state == Entry::State::taken; });
    return conflicts;
}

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

bool PresetTransferPlan::holdsASource(const Path& target) const {
    const auto isHeld = [&](const Path& source) { return PresetFiles::liesWithin(source, target); };
    return std::ranges::any_of(entries_, [&](const Entry& entry) {
        if (entry.treeFolder)
            return std::ranges::any_of(entry.treeFolder->getPresetPaths(), isHeld);
        return PresetFiles::isDirectory(target) && isHeld(entry.source);
    });
}

void PresetTransferPlan::run(Choice choice, std::string_view name,
                             const std::function<bool(const Entry&)>& transfer) {
    LongWork work(list_, name, entries_.size());
    std::size_t done = 0;
    // All that is replaced goes first, or an entry might replace what an earlier one has brought.
    for (Entry& entry : entries_) {
        work.goOn(done);
        entry.hasFailed = entry.kind == Entry::Kind::folder &&
                          PresetFiles::liesWithin(targetFolder_, entry.source);
        if (!entry.hasFailed && choice == Choice::replace && entry.state == Entry::State::taken &&
            PresetFiles::isPresent(entry.target))
            entry.hasFailed = PresetFiles::isSameItem(entry.source, entry.target) ||
                              holdsASource(entry.target) || !list_.files().trashItem(entry.target);
    }
    // Those whose names are free go first, or a counted name might take one of theirs.
    for (const bool countsUp : {false, true}) {
        for (Entry& entry : entries_) {
            work.goOn(done);
            const bool isSkipped = choice == Choice::skip && entry.state == Entry::State::taken;
            const bool isTaken = PresetFiles::isPresent(entry.target);
            if (entry.isDone || entry.hasFailed || isSkipped || (isTaken && !countsUp))
                continue;
            if (isTaken)
                entry.target = PresetFiles::makeFreePath(entry.target, list_.getMaxNameLength(),
                                                         entry.kind != Entry::Kind::file);
            entry.isDone = transfer(entry);
            ++done;
            entry.hasFailed = !entry.isDone;
        }
    }
}

void PresetTransferPlan::copyPlan(Choice choice) {
    run(choice, "Copying presets", [this](const Entry& entry) { return copy(entry); });
    list_.files().addCopies(copies_);
}

bool PresetTransferPlan::copy(const Entry& entry) {
    if (entry.treeFolder)
        return entry.treeFolder->copyBranchTo(entry.target, copies_);
    if (PresetFiles::copyItem(entry.source, entry.target))
        return false;
    for (const Path& file : PresetFiles::collectFiles({entry.target}))
        copies_.emplace_back(entry.kind == Entry::Kind::file
                                 ? entry.source
                                 : entry.source / file.lexically_relative(entry.target),
                             file);
    return true;
}

void PresetTransferPlan::movePlan(Choice choice) {
    std::erase_if(entries_,
                  [](const Entry& entry) { return entry.state == Entry::State::inPlace; });
    std::optional<LibraryDatabase::MovesInWork> scope(list_.library());
    run(choice, "Moving presets",
        [](const Entry& entry) { return !PresetFiles::moveItem(entry.source, entry.target); });
    // The marks are known by the path, so what the database can't follow goes back.
    for (Entry& entry : std::span(entries_).subspan(moveAllRows()))
        if (entry.isDone && !PresetFiles::moveItem(entry.target, entry.source)) {
            entry.isDone = false;
            entry.hasFailed = true;
        }
    scope.reset();
    const std::string current = list_.current().getCurrentFile().value_or(Path()).native();
    for (const Entry& entry : entries_)
        if (entry.isDone && (entry.kind != Entry::Kind::file || entry.source.native() == current))
            followMove(entry);
}

// Gives how many entries the database has followed.
std::size_t PresetTransferPlan::moveAllRows() {
    if (!list_.library().getDatabase(LibraryDatabase::Access::any))
        return entries_.size();
    LongWork work(list_, "Updating preset database", entries_.size());
    return work.changeDatabase(
        [this](std::size_t index) { return !entries_[index].isDone || moveRows(entries_[index]); });
}

// Nothing for a file, and for a folder that comes from outside the library.
std::optional<PresetTransferPlan::TreeMove> PresetTransferPlan::findTreeMove(
    const Entry& entry) const {
    const PresetFileFolder* folder = list_.tree().findFileFolder(entry.source);
    const PresetFileFolder* parent = list_.tree().findFileFolder(targetFolder_);
    if (!folder || !parent)
        return std::nullopt;
    return TreeMove{folder->getDBPath(),
                    parent->getDBPath().join(entry.target.filename().native())};
}

// What was in the library keeps its rows and marks; false when it couldn't.
bool PresetTransferPlan::moveRows(const Entry& entry) {
    AM_Presets::Database& database = *list_.library().getDatabase(LibraryDatabase::Access::any);
    if (entry.kind == Entry::Kind::file) {
        const auto known = database.getPresetIDForPath(entry.source);
        return database.addPresetFile(entry.target, known) || !known;
    }
    if (const std::optional<TreeMove> move = findTreeMove(entry))
        return database.moveFolder(move->from, move->to, false);
    return database.addPresetsInFolder(entry.target);
}

void PresetTransferPlan::followMove(const Entry& entry) {
    if (entry.kind == Entry::Kind::file)
        list_.current().followMovedPreset(entry.source, entry.target);
    else if (const std::optional<TreeMove> move = findTreeMove(entry))
        list_.tree().followMovedFolder(move->from, move->to);
}
