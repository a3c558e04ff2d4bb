/*
 * Collects the .ttf and .otf files below a folder into a sorted list, which of() shares between
 * its users through a weak reference, so that the list goes when the last of them does.
 */
#include "AM_View/control/AM_FontList.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>

std::shared_ptr<const AM_FontList> AM_FontList::of(const std::filesystem::path& folder) {
    static std::weak_ptr<const AM_FontList> latest;
    std::shared_ptr<const AM_FontList> list = latest.lock();
    // Just the latest list is remembered. Asking for another folder replaces it here, while the
    // earlier list lives on with its holders.
    if (!list || list->folder_.native() != folder.native())
        latest = list = std::make_shared<AM_FontList>(folder);
    return list;
}

AM_FontList::AM_FontList(std::filesystem::path folder) : folder_(std::move(folder)) {
    // The list stays empty, and find() then gives null for any name.
    if (folder_.empty()) {
        AM_STD::trace(
            "ERROR(AM_FontControl::AM_FontControl): Could not create font list, no font path set.");
        return;
    }
    scan(folder_, 0);
    // Directories are read in no particular order. Sorting makes the first font, which an empty
    // name stands for, the same each time.
    std::ranges::sort(
        fonts_, {}, [](const auto& font) -> auto& { return font->getPath(); });
}

void AM_FontList::scan(const std::filesystem::path& folder, int depth) {
    // The top folder has depth 0, so folders down to depth 8 are read. The limit also ends the
    // recursion when a link leads back to a parent.
    constexpr int deepestFolder = 8;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        std::error_code unreadable;
        const std::filesystem::path extension = entry->path().extension();
        if (entry->is_directory(unreadable) && depth < deepestFolder)
            scan(entry->path(), depth + 1);
        else if (entry->is_regular_file(unreadable) && (extension == ".ttf" || extension == ".otf"))
            fonts_.push_back(std::make_unique<AM_Font>(entry->path()));
    }
}

const AM_Font* AM_FontList::find(std::string_view name) const {
    const auto found = std::ranges::find_if(
        fonts_, [&](const auto& font) { return name.empty() || name == font->getName(); });
    return found == fonts_.end() ? nullptr : found->get();
}
