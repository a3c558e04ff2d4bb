// Finds each entry's place in the data folder, and compares it with what lies there.
#include "soundsets/archives/InstallPlan.h"

#include "AM_Files/AM_DataFolder_Search.h"
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/FolderMap.h"
#include "AM_STD/AM_TraceFormat.h"
#include "presets/database/FolderWalk.h"
#include "soundsets/archives/ThreadContext.h"

#include <algorithm>
#include <chrono>
#include <nlohmann/json.hpp>

namespace AM_FileArchive {

namespace {

constexpr std::uint32_t checksumOfNothing = 0;  // of an empty file, which no soundset brings

bool lists(const Checksums& list, const path& name, std::optional<std::uint32_t> checksum) {
    const auto listed = list.find(name.native());
    return listed != list.end() && listed->second == checksum;
}

// A file's time alone tells nothing: an update may have left the customer's tags in it. An empty
// file is nobody's work: where the power fails soon after an install, its files stay empty.
bool isUsersWork(const Checksums& brought, const path& name, std::optional<std::uint32_t> found) {
    return found != checksumOfNothing && !lists(brought, name, found);
}

// What the receipt says about the last install of a title.
class LastInstall {
public:
    LastInstall(const ProductNames& plugin, const std::string& title) {
        const auto receipt = readReceipt(plugin.maker, plugin.product, title);
        const auto file = receiptPath(plugin.maker, plugin.product, title);
        if (!receipt || !file)
            return;
        const auto number = [&](const char* key) -> std::optional<std::int64_t> {
            const auto found = receipt->find(key);
            if (found == receipt->end() || !found->is_number_integer())
                return std::nullopt;
            return found->get<std::int64_t>();
        };
        revision = number("revision");
        started_ = number("LastInstallDateStarted");
        finished_ = number("LastInstallDateFinished").value_or(started_.value_or(0));
        const auto readChecksums = [](const nlohmann::json& listed) {
            Checksums found;
            for (const auto& [name, checksum] : listed.items())
                if (checksum.is_number_unsigned())
                    found[name] = checksum.get<std::uint32_t>();
            return found;
        };
        const auto brought = receipt->find("checksums");
        listsFiles_ = brought != receipt->end();
        if (listsFiles_)
            checksums = readChecksums(*brought);
        if (const auto listed = receipt->find(arrivingKey); listed != receipt->end())
            std::ranges::transform(*listed, std::back_inserter(arriving), readChecksums);
        std::error_code error;
        receiptTime_ = std::filesystem::last_write_time(*file, error);
    }

    // The receipt counts whole seconds; its own time tells an edit within the last of them.
    bool hasWritten(const path& file) const {
        using namespace std::chrono;
        std::error_code error;
        const auto time = std::filesystem::last_write_time(file, error);
        if (error || !started_ || time > receiptTime_)
            return false;
        const auto second = floor<seconds>(file_clock::to_sys(time)).time_since_epoch().count();
        return second >= *started_ && second <= finished_;
    }

    // Lists a file that lies there where the receipt leaves open whose it is. Installs that were
    // cut short may have brought it. An older receipt lists none: it claims all, and tells by their
    // time which are as the title has left them.
    void complete(const path& name, const path& file, std::optional<std::uint32_t> found) {
        const bool isOlder = started_ && !listsFiles_;
        const bool isOurs = (isOlder && hasWritten(file)) ||
                            std::ranges::any_of(arriving, [&](const Checksums& install) {
                                return lists(install, name, found);
                            });
        if (isOurs || isOlder)
            checksums[name] = isOurs && found ? *found : checksumOfNothing;
    }

    std::optional<std::int64_t> revision;
    Checksums checksums;
    std::vector<Checksums> arriving;  // what those that were cut short since may have brought

private:
    bool listsFiles_ = false;
    std::optional<std::int64_t> started_;  // seconds since 1970
    std::int64_t finished_ = 0;
    std::filesystem::file_time_type receiptTime_;
};

bool isExcludedByName(const path& name) {
    const path extension = name.extension();
    return extension == ".json" || extension == ".plist" || extension == ".xml" ||
           *name.begin() == "__MACOSX" || isHidden(name) || isBackup(name);
}

// Unless the soundset insists, only those get NKS files who have a folder for them.
bool installsNks(const Reader& reader, const std::vector<FolderMap::Row>& rows) {
    return reader.hasUserData("install_nks_content") ||
           std::ranges::any_of(rows, [](const FolderMap::Row& row) {
               return row.content.kind == FolderKind::nks &&
                      AM_FilesystemSupport::isPresent(row.target);
           });
}

InstallPlan::Action chooseFileAction(Reader& reader, const Entry& entry, const path& destination,
                                     LastInstall& last) {
    if (!AM_FilesystemSupport::isPresent(destination))
        return InstallPlan::Action::add;
    std::error_code error;
    const bool isSameSize = std::filesystem::file_size(destination, error) == entry.size;
    const auto wanted = reader.getChecksum(entry);
    const bool isUnchanged = lists(last.checksums, entry.name, wanted);
    if (isSameSize && isUnchanged && last.hasWritten(destination))
        return InstallPlan::Action::none;
    const auto found = checksumOf(destination);
    if (isSameSize && found && found == wanted)
        return InstallPlan::Action::none;
    last.complete(entry.name, destination, found);
    // The user's own version gives way only to something new.
    const bool isUpdated = last.checksums.contains(entry.name) && !isUnchanged;
    return isUpdated || !isUsersWork(last.checksums, entry.name, found)
               ? InstallPlan::Action::replace
               : InstallPlan::Action::keep;
}

bool isWritten(InstallPlan::Action action) {
    return action != InstallPlan::Action::none && action != InstallPlan::Action::keep;
}

// Whoever opens an editor waits for the tree of folders.
void refuseNeedlessFolders(InstallPlan& plan) {
    constexpr std::ptrdiff_t mostEmptyFolders = 1000;
    const auto isFolder = [](const InstallPlan::Entry& entry) {
        return entry.action == InstallPlan::Action::makeFolder;
    };
    const auto count = std::ranges::count_if(plan.entries, isFolder);
    if (count <= mostEmptyFolders)
        return;
    std::erase_if(plan.entries, isFolder);
    plan.refusals.push_back(fmt::format("It holds too many folders ({}).", count));
}

}  // namespace

bool InstallPlan::hasWork() const {
    return std::ranges::any_of(entries, [](const Entry& entry) { return isWritten(entry.action); });
}

bool InstallPlan::replacesUsersWork(const Entry& entry, const path& update) const {
    const auto found = checksumOf(entry.destination);
    return AM_FilesystemSupport::isPresent(entry.destination) &&
           isUsersWork(checksums, entry.name, found) && !(found && found == checksumOf(update));
}

InstallPlan planInstall(Reader& reader, const ProductNames& plugin) {
    const auto* editions = reader.getUserData<std::vector<std::string>>("sub_product");
    if (!editions)
        throw std::runtime_error(fmt::format("soundset '{}' hasn't required key '{}'.",
                                             getTitle(reader), "sub_product"));
    const auto rows = FolderMap::mapAll(plugin.maker, plugin.product, *editions);
    const bool withNks = installsNks(reader, rows);
    LastInstall last(plugin, getTitle(reader));

    InstallPlan plan;
    plan.dataFolder = findDataFolder(plugin.product).value_or(path());
    std::vector<Entry> written;
    std::size_t numTooDeep = 0;
    plan.isReceiptCurrent = last.revision == getRevision(reader) && last.arriving.empty();
    for (const Entry& entry : reader.getEntries()) {
        const bool isNamedTwice = reader.findEntry(entry.name) != &entry;  // the first is read
        const auto place = isNamedTwice || isExcludedByName(entry.name)
                               ? std::nullopt
                               : FolderMap::map(rows, entry.name, *editions, withNks);
        if (!place)
            continue;
        const auto& [target, rest] = *place;
        if (std::distance(rest.begin(), rest.end()) > AM_Presets::FolderWalk::deepestLevel) {
            ++numTooDeep;
            continue;
        }
        if (*entry.name.begin() == "Modules" && !rest.empty())
            plan.moduleNames.insert(*rest.begin());
        const path destination = target / rest;
        if (entry.size > 0) {
            const auto action = chooseFileAction(reader, entry, destination, last);
            plan.entries.push_back({entry.name, destination, action});
            if (isWritten(action))
                written.push_back(entry);
        } else if (!AM_FilesystemSupport::isPresent(destination)) {
            plan.entries.push_back({entry.name, destination, InstallPlan::Action::makeFolder});
        }
    }
    plan.checksums = last.checksums;
    for (const Checksums& install : last.arriving)
        plan.checksums.insert(install.begin(), install.end());
    if (numTooDeep > 0)
        plan.refusals.push_back(fmt::format("{} files or folders lie too deep.", numTooDeep));
    refuseNeedlessFolders(plan);
    plan.numBytes = sumSizes(written);
    return plan;
}

Checksums readChecksums(Reader& reader, const InstallPlan& plan) {
    Checksums checksums;
    for (const InstallPlan::Entry& planned : plan.entries)
        if (const Entry* entry = reader.findEntry(planned.name);
            entry && entry->size > 0 && planned.action != InstallPlan::Action::keep)
            if (const auto checksum = reader.getChecksum(*entry))
                checksums[entry->name] = *checksum;
    return checksums;
}

bool isBackup(const path& name) {
    return name.extension().native().starts_with(".bak");
}

std::int32_t getRevision(const Reader& reader) {
    const auto* revision = reader.getUserData<std::int32_t>("revision");
    return revision ? *revision : 0;
}

}  // namespace AM_FileArchive
