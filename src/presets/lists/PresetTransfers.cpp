// Presets and folders to and from the clipboard or a drag, with the questions that this brings.
#include "presets/lists/PresetTransfers.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AM_View/transfer/AM_Materialization.h"
#include "presets/folders/PresetDrop.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/LongWork.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetNotices.h"
#include "presets/lists/PresetTransferPlan.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

#include <deque>
#include <set>
#include <unordered_map>

namespace {

using AM_Clipboard::Type;

struct TransferTexts {
    std::string_view title;
    std::string_view titleForSome;
    std::string_view oneFailed;
    std::string_view severalFailed;
};
constexpr TransferTexts copyTexts = {"Can not Copy!", "Can not Copy all Files!",
                                     "'{path}' could not be copied.",
                                     "{count} items could not be copied."};
constexpr TransferTexts moveTexts = {"Can not Move!", "Can not Move all Files!",
                                     "'{path}' could not be moved.",
                                     "{count} items could not be moved."};

AM_Clipboard::Query transferQuery(const ModulePresetList& list, bool withPacked) {
    AM_Clipboard::Query query = {AM_Clipboard::Kind::file, list.getAcceptedClipboardQuery()};
    query.types.push_back(Type::folder);
    if (withPacked)
        query.types.push_back(Type::packedFolder);
    return query;
}

// What a paste has to know of each folder that items lie in. Thousands may share one.
class SourceFolders {
public:
    struct Facts {
        bool isOutside = false;  // the library
        bool isTarget = false;
        bool isOnTargetsVolume = false;
    };

    SourceFolders(const ModulePresetList& list, std::filesystem::path target)
        : list_(list), target_(std::move(target)) {}

    const Facts& of(const std::filesystem::path& item) {
        const std::string& text = item.native();
        const auto [place, isNew] = facts_.try_emplace(text.substr(0, text.rfind('/')));
        if (isNew) {
            const std::filesystem::path folder = item.parent_path();
            place->second = {
                !list_.tree().findFileFolder(folder), PresetFiles::isSameItem(folder, target_),
                AM_FilesystemSupport::pathsOnSameVolume(item, target_).value_or(false)};
        }
        return place->second;
    }

private:
    const ModulePresetList& list_;
    const std::filesystem::path target_;
    std::unordered_map<std::string, Facts> facts_;
};

// Turns the items of a clipboard into the entries of a plan, and keeps their temporary files.
class TransferSources {
public:
    TransferSources(ModulePresetList& list, PresetTransferPlan& plan) : list_(list), plan_(plan) {}

    void add(const AM_Clipboard::Clipboard::Match& match, bool moves) {
        const auto& [item, representation] = match;
        const bool isPacked = representation->type == Type::packedFolder;
        if (moves && representation->isPromised())
            return AM_STD::traceText(
                "ERROR[ModulePresetList::moveFromClipboard]: Can not move promised files.");
        if (PresetFolder* folder = isPacked ? nullptr : findPromisedFolder(*item, list_))
            return plan_.addDatabaseFolder(*folder);

        const std::filesystem::path* file = representation->path();
        auto path =
            file ? std::optional(*file)
                 : temporaries_.emplace_back(*item, representation->type, false).materialize();
        if (path && isPacked)
            path = unpack(*path);
        const AM_Clipboard::Error error =
            path ? classify(*item, *path) : AM_Clipboard::Error::incompatible;
        if (error != AM_Clipboard::Error::none)
            errors_.insert(error);
        else
            plan_.collectPresetPaths(isPacked ? AM_FilesystemSupport::list(*path, true, true)
                                              : std::vector{*path});
    }

    // Empty when all items fit.
    std::string_view describeMisfits() const {
        using enum AM_Clipboard::Error;
        if (errors_.empty())
            return {};
        if (errors_.contains(incompatible))
            return "Contains incompatible files.";
        if (errors_.size() > 1)
            return "Contains incompatible product or modules files.";
        return errors_.contains(otherProduct) ? "Contains incompatible product files."
                                              : "Contains incompatible module files.";
    }

private:
    std::optional<std::filesystem::path> unpack(const std::filesystem::path& archive) {
        const auto item = AM_Clipboard::Item::fromPath(archive, Type::packedFolder);
        return temporaries_.emplace_back(item, Type::packedFolder, true).materialize();
    }

    AM_Clipboard::Error classify(const AM_Clipboard::Item& item,
                                 const std::filesystem::path& path) const {
        if (hasIdentification(item))
            return item.checkCompatibility(list_.getIdentity());
        return static_cast<AM_Clipboard::Error>(AM_Parser::classifyPath(
            path, list_.getProductNames().subProduct, list_.getShortTypeName()));
    }

    ModulePresetList& list_;
    PresetTransferPlan& plan_;
    std::deque<AM_Clipboard::Materialization> temporaries_;
    std::set<AM_Clipboard::Error> errors_;
};

// Nothing when the user cancels.
std::optional<PresetTransferPlan::Choice> askAboutConflicts(
    const PresetPrompts& prompts, const std::vector<PresetTransferEntry>& conflicts,
    const PresetFolder& target) {
    if (conflicts.empty())
        return PresetTransferPlan::Choice::keepBoth;
    struct Words {
        const char *one, *several, *severalInTitle;
    };
    const auto files =
        std::ranges::count(conflicts, PresetTransferEntry::Kind::file, &PresetTransferEntry::kind);
    const Words words = files == std::ssize(conflicts) ? Words{"Preset", "presets", "Presets"}
                        : files == 0                   ? Words{"Folder", "folders", "Folders"}
                                                       : Words{"", "items", "Items"};
    const bool isOne = conflicts.size() == 1;
    const std::string answer =
        prompts.ask(prompts.text(isOne ? "{type} exists error!" : "{type} exist error!",
                                 {{"type", isOne ? words.one : words.severalInTitle}}),
                    prompts.text(isOne ? "{type} '{filename}' already exists at '{folder}'."
                                       : "{count} {type} already exist at '{folder}'.",
                                 {{"type", isOne ? words.one : words.several},
                                  {"count", std::to_string(conflicts.size())},
                                  {"filename", conflicts.front().target.filename().native()},
                                  {"folder", target.getDBPath().withForwardSlashes()}}),
                    {"Replace", "Keep Both", "Cancel"});
    if (answer == "Replace")
        return PresetTransferPlan::Choice::replace;
    return answer == "Keep Both" ? std::optional(PresetTransferPlan::Choice::keepBoth)
                                 : std::nullopt;
}

}  // namespace

PresetTransfers::PasteInfo PresetTransfers::canPasteFromClipboard(
    PresetFolder& target, AM_Clipboard::Clipboard& clipboard) const {
    const PresetFileFolder* folder = target.asFileFolder();
    PasteInfo info;
    if (!folder || !list_.library().canWrite())
        return info;
    const AM_Clipboard::ListIdentity identity = list_.getIdentity();
    std::size_t movable = 0;
    SourceFolders folders(list_, folder->getPath());
    for (const auto& [item, representation] : clipboard.findAll(transferQuery(list_, true))) {
        if (hasIdentification(*item) &&
            item->checkCompatibility(identity) != AM_Clipboard::Error::none)
            break;
        ++info.count;
        const Path* path = representation->path();
        const SourceFolders::Facts facts = path ? folders.of(*path) : SourceFolders::Facts();
        info.outsideCount += facts.isOutside;
        if (representation->type == Type::packedFolder) {
            ++info.packedCount;
        } else if (path && representation->type == Type::folder &&
                   PresetFiles::isSameItem(*path, folder->getPath())) {
            ++info.targetCount;
        } else if (facts.isTarget) {
            ++info.inTargetCount;
        } else if (path) {
            ++movable;
            info.sameRootCount += facts.isOnTargetsVolume;
        }
    }
    if (info.packedCount > 0)
        info.operations |= AM_Clipboard::Operation::unpack;
    if (info.packedCount < info.count)
        info.operations |= AM_Clipboard::Operation::copy;
    if (movable > 0 && movable == info.count)
        info.operations |= AM_Clipboard::Operation::move;
    return info;
}

PresetTransfers::Paths PresetTransfers::copyFromClipboard(PresetFolder& target,
                                                          AM_Clipboard::Clipboard& clipboard) {
    return transfer(target, clipboard, false);
}

PresetTransfers::Paths PresetTransfers::moveFromClipboard(PresetFolder& target,
                                                          AM_Clipboard::Clipboard& clipboard) {
    return transfer(target, clipboard, true);
}

PresetTransfers::Paths PresetTransfers::transfer(PresetFolder& target,
                                                 AM_Clipboard::Clipboard& clipboard, bool moves) {
    if (!target.asFileFolder() || !list_.library().canWrite())
        return {};
    PresetTransferPlan plan(list_, target.asFileFolder()->getPath());
    TransferSources sources(list_, plan);
    // The drag may be over, and its content gone, when the user has answered.
    const auto matches = clipboard.findAll(transferQuery(list_, !moves));
    const bool leavesItems = matches.size() < clipboard.items().size();
    LongWork work(list_, "Reading presets", matches.size());
    for (std::size_t index = 0; index < matches.size(); ++index) {
        work.goOn(index);
        sources.add(matches[index], moves);
    }

    const auto choice = askAboutConflicts(prompts_, plan.getConflicts(), target);
    if (!choice)
        return {};
    moves ? plan.movePlan(*choice) : plan.copyPlan(*choice);
    plan.hasFolders() ? list_.notices().notifyDirectoriesChanged()
                      : list_.notices().notifyChanged();
    auto [results, failed] = plan.takeResults();
    work.goOn(matches.size());

    const TransferTexts& texts = moves ? moveTexts : copyTexts;
    if (!failed.empty())
        prompts_.tellError(texts.title,
                           prompts_.text(failed.size() == 1 ? texts.oneFailed : texts.severalFailed,
                                         {{"path", failed.front().stem().native()},
                                          {"count", std::to_string(failed.size())}}));
    if (const std::string_view misfits = sources.describeMisfits(); !misfits.empty())
        prompts_.tell(leavesItems ? texts.titleForSome : texts.title, prompts_.text(misfits));
    if (PresetFolder* moved =
            moves && !results.empty() ? list_.tree().findFileFolder(results.back()) : nullptr)
        list_.shown().showFolder(*moved);
    return results;
}

void PresetTransfers::copyToClipboard(Paths files, AM_Clipboard::Clipboard& clipboard) const {
    const AM_Clipboard::ListIdentity identity = list_.getIdentity();
    clipboard.items().reserve(clipboard.items().size() + files.size());
    for (Path& file : files) {
        const std::optional<Type> format =
            list_.isMainList() ? AM_Clipboard::detectFileType(file, Type::patch) : std::nullopt;
        const Type type = format.value_or(identity.itemType);
        clipboard.addItem(AM_Clipboard::Item::fromPath(std::move(file), type))
            .addCompatibilityInfo(identity);
    }
}

void PresetTransfers::reportDropProblems(const Paths& files) const {
    using enum AM_Parser::Compatibility;
    for (const Path& file : files) {
        const auto code =
            AM_Parser::scanFileType(file, list_.getProductNames().subProduct, list_.getTypeName())
                .code;
        if (code == Compatible || code == OtherKind)
            continue;
        return prompts_.tell(
            "Drag & Drop Error",
            prompts_.text(
                code == OtherProduct    ? "Presets in drag are designed for a different product."
                : code == OtherModule   ? "Presets in drag are designed for a different module."
                : code == NotAccessible ? "Files can't be accessed."
                                        : "Files of unknown format."));
    }
}
