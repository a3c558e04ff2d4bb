// Sorts the items of a drag into files, directories and folders of the tree.
#include "presets/folders/PresetDrop.h"

#include "presets/basics/PresetFileKind.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/LongWork.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetTransfers.h"
#include "presets/lists/PresetTree.h"

#include <unordered_map>

namespace {

// Filters a drag down to what belongs to the list's own tree, then works from the three resulting
// collections. Presets behind directories and tree folders are looked up later, by a collector
// function that owns copies of its input and can therefore run on another thread. One caller waits
// for the collected paths, while the other counts them to word an answer for the drag. If that
// count takes too long, a provisional answer goes out and the session gets a function to ask for
// the final one.
bool isOfFormats(const std::filesystem::path& file, PresetDrop::Formats formats) {
    return formats == PresetDrop::Formats::native ? PresetFiles::isNativePresetFile(file)
                                                  : AM_Presets::isOrdinaryFileName(file);
}

// For a thread that may outlive the editor.
std::shared_ptr<const AM_Presets::Database> shareReadable(const LibraryDatabase& library) {
    // Null when the library can't be read; the collector then skips its queries, and the tagged
    // count is 0.
    return library.canRead() ? library.shareDatabase() : nullptr;
}

}  // namespace

bool hasIdentification(const AM_Clipboard::Item& item) {
    return item.findRepresentation({.types = {AM_Clipboard::Type::shortModuleType}}) != nullptr;
}

// A path from another library could name a folder here by chance, so identity and sub-product must
// match before the tree is searched.
PresetFolder* findPromisedFolder(const AM_Clipboard::Item& item, ModulePresetList& list) {
    const std::optional<std::string> path = item.getText(AM_Clipboard::Type::folderDatabasePath);
    const bool isOfThisLibrary =
        path && item.checkCompatibility(list.getIdentity()) == AM_Clipboard::Error::none &&
        item.getText(AM_Clipboard::Type::subProduct) == list.getProductNames().subProduct;
    return isOfThisLibrary ? list.tree().findFolder(AM_Presets::DbPath(*path)) : nullptr;
}

AM_DragDrop::DropDescription offerDrop(const AM_DragDrop::Session& session, std::size_t count,
                                       std::uint32_t operation, std::string message,
                                       std::string placeholder, std::string insertText) {
    // The bits of the operation are tested together, so one permitted bit is enough. If the source
    // permits none, the description stays as constructed.
    if ((session.allowedOperations() & operation) == 0)
        return {};
    return {static_cast<std::uint32_t>(count), std::move(message), std::move(insertText),
            std::move(placeholder), operation};
}

AM_DragDrop::DropDescription refuseDrop(std::string message) {
    AM_DragDrop::DropDescription description;
    description.message = std::move(message);
    return description;
}

PresetDrop::PresetDrop(AM_DragDrop::Session& session, ModulePresetList& ofList, Formats accepted)
    : list(ofList), formats(accepted) {
    // The keys are views into the paths of the session's content and must not outlive them. For
    // /a/b/x and /a/b/y the key is /a/b both times, so the tree is searched once.
    std::unordered_map<std::string_view, bool> isOfTree;  // thousands may share a directory
    const auto liesInTree = [&](const std::filesystem::path& file) {
        const std::string_view text = file.native();
        const auto [place, isNew] = isOfTree.try_emplace(text.substr(0, text.rfind('/')));
        if (isNew)
            place->second = list.tree().findFileFolder(file.parent_path());
        return place->second;
    };
    AM_Clipboard::Query query = {AM_Clipboard::Kind::file, list.getAcceptedClipboardQuery()};
    query.types.push_back(AM_Clipboard::Type::folder);
    for (const auto& [item, representation] : session.content().findAll(query)) {
        // Counted before the filters, so that onlyTreeFolder() also notices companions that were
        // left out.
        ++numOffered;
        const PresetFolder::Path* path = representation->path();
        // Without a path the item is no file on disk yet, and counts only if it promises a folder
        // of this very tree.
        if (!path) {
            if (PresetFolder* folder = findPromisedFolder(*item, list))
                treeFolders.push_back(folder);
        } else if (representation->type == AM_Clipboard::Type::folder) {
            if (list.tree().findFileFolder(*path))
                directories.push_back(*path);
        } else if (isOfFormats(*path, formats) && liesInTree(*path)) {
            files.push_back(path->native());
        }
    }
}

std::uint32_t PresetDrop::count() const {
    return static_cast<std::uint32_t>(files.size() + directories.size() + treeFolders.size());
}

PresetFolder* PresetDrop::onlyTreeFolder() const {
    // A tree folder dragged along with a foreign file gives numOffered 2 and so null, although
    // treeFolders holds just one.
    return numOffered == 1 && !treeFolders.empty() ? treeFolders.front() : nullptr;
}

std::function<PresetDrop::Paths(std::stop_token)> PresetDrop::collector() const {
    // Folders are turned into queries here, on the calling thread, so the returned function holds
    // no pointer into the tree.
    std::vector<PresetQuery> queries;
    const auto addQuery = [&](const PresetFolder& folder) {
        if (PresetQuery query = folder.getQuery(); !query.empty())
            queries.push_back(std::move(query));
    };
    for (const PresetFolder* folder : treeFolders) {
        addQuery(*folder);
        for (const auto& child : folder->getSubFolders())
            addQuery(*child);
    }
    const auto database = shareReadable(list.library());
    // The members are copied by name, because [=] alone would capture this and tie the function to
    // the life of the PresetDrop.
    return [=, files = files, directories = directories,
            formats = formats](const std::stop_token& stop) {
        // The dragged files passed the format test in the constructor. What directories and
        // queries yield hasn't, so it goes through add.
        Paths presets(files.begin(), files.end());
        const auto add = [&](std::filesystem::path file) {
            if (isOfFormats(file, formats))
                presets.push_back(std::move(file));
        };
        std::ranges::for_each(PresetFiles::collectFiles(directories, stop), add);
        // A stop is noticed before each query; the paths gathered until then are still returned.
        for (const PresetQuery& query : queries)
            if (database && !stop.stop_requested())
                for (const auto& preset : database->queryLongPresetList(query.list, query.values))
                    add(preset.getPath());
        return presets;
    };
}

// Nobody knows how much a folder holds.
bool PresetDrop::isSmall() const {
    return files.size() < LongWork::fewestSteps && directories.empty() && treeFolders.empty();
}

PresetDrop::Paths PresetDrop::collectPresetPaths() const {
    // The empty token never asks for a stop, so a small collection runs to its end on the calling
    // thread.
    return isSmall()
               ? collector()({})
               : LongWork(list, "Reading presets", LongWork::fewestSteps).doAside(collector());
}

AM_DragDrop::DropDescription PresetDrop::describe(AM_DragDrop::Session& session, TagRange tags,
                                                  const Describe& describe) const {
    constexpr std::chrono::milliseconds moment{4};
    const auto database = shareReadable(list.library());
    // Shared, because a packaged_task can't be copied and both the thread's function and the
    // fallback below need it.
    const auto task = std::make_shared<std::packaged_task<Counts(std::stop_token)>>(
        [collect = collector(), database, tags](const std::stop_token& stop) {
            const Paths presets = collect(stop);
            return Counts{presets.size(),
                          database && !stop.stop_requested()
                              ? database->countTagged(presets, tags.lowest, tags.highest)
                              : 0};
        });
    const std::shared_future<Counts> counts = task->get_future();
    // The task may run only once. It runs here when the drop is small or when the thread didn't
    // take it, and the future is then ready before the first question.
    if (isSmall() || !list.transfers().dragCounts().run(
                         "preset drag", [task](const std::stop_token& stop) { (*task)(stop); }))
        (*task)({});
    // Asks without blocking longer than the given patience, and gives nothing while the count goes
    // on. It copies the shared future and the describe function, so it can be called after this
    // method has returned. An exception from the count emerges at get(), inside attempt.
    const auto answer = [=](std::chrono::milliseconds patience) {
        return counts.wait_for(patience) == std::future_status::ready
                   ? std::optional(describe(AM_Presets::attempt([&] { return counts.get(); })))
                   : std::nullopt;
    };
    if (auto description = answer(moment))
        return *description;
    // Zero patience: later questions return at once, with the final description as soon as the
    // count is done.
    session.core().keptAnswer.settle = [=] { return answer({}); };
    return describe({.presets = 2, .tagged = 1});
}
