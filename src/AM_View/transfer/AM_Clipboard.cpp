// The questions that paste and drop targets ask of a content.
#include "AM_View/transfer/AM_Clipboard.h"

#include <algorithm>

namespace AM_Clipboard {

// Does nothing by default, for initiators that don't care where their files went.
void Initiator::itemsMoved(const std::vector<Path>&, bool) {}

Item& Clipboard::addItem(Item item) {
    ++changeCount_;
    // The reference holds only until the next item is added, as the vector may then move its
    // items.
    return items_.emplace_back(std::move(item));
}

// The count goes on rising instead of starting again, so a count remembered earlier never fits new
// contents.
void Clipboard::clear() {
    ++changeCount_;
    items_.clear();
    // Enough to forget the initiator: initiator() returns null once this has expired, whatever the
    // plain pointer still holds.
    initiatorLife_.reset();
    allowedOperations_ = Operation::none;
}

// The initiator isn't owned. Its lifetime is only watched, so that a control destroyed during the
// drag is no longer handed out.
void Clipboard::setInitiator(Initiator& initiator) {
    initiator_ = &initiator;
    initiatorLife_ = initiator.lifetime();
}

std::vector<Clipboard::Match> Clipboard::findAll(const Query& query) {
    std::vector<Match> matches;
    // An item appears once, however many of its representations match.
    for (Item& item : items_)
        if (const Representation* representation = item.findRepresentation(query))
            matches.push_back({&item, representation});
    return matches;
}

const Item* Clipboard::firstMatch(const Query& query) const {
    const auto found = std::ranges::find_if(
        items_, [&query](const Item& item) { return item.findRepresentation(query) != nullptr; });
    return found == items_.end() ? nullptr : &*found;
}

Item* Clipboard::findItem(const Query& query) {
    // The cast is sound because this method isn't const, so the items aren't either.
    return const_cast<Item*>(firstMatch(query));
}

std::vector<Item*> Clipboard::findItems(const Query& query) {
    std::vector<Item*> items;
    for (const Match& match : findAll(query))
        items.push_back(match.item);
    return items;
}

std::size_t Clipboard::countItems(const Query& query) const {
    return static_cast<std::size_t>(std::ranges::count_if(
        items_, [&query](const Item& item) { return item.findRepresentation(query) != nullptr; }));
}

std::optional<std::string> Clipboard::getText(Type type) const {
    // Two passes over all items: a later item with the text itself wins over an earlier one that
    // has the type in another form.
    const Item* item = firstMatch({Kind::text, {type}});
    if (!item)
        item = firstMatch({.types = {type}});
    return item ? item->getText(type) : std::nullopt;
}

std::optional<Path> Clipboard::getPath(Type type) const {
    const Item* item = firstMatch({Kind::file, {type}});
    // The second query leaves out promised files, so the path can be dereferenced. Only the first
    // item is asked, even when a later one has a written file.
    const Representation* file =
        item ? item->findRepresentation({Kind::file, {type}, false}) : nullptr;
    return file ? std::optional(*file->path()) : std::nullopt;
}

std::vector<Path> Clipboard::getCompatiblePaths(const Query& query,
                                                const ListIdentity* list) const {
    std::vector<Path> paths;
    for (const Item& item : items_) {
        const Representation* file = item.findRepresentation(query);
        // A promised file has no path yet and is passed over, as is a match that isn't a file.
        if (file && file->path() && (!list || item.checkCompatibility(*list) == Error::none))
            paths.push_back(*file->path());
    }
    return paths;
}

std::vector<Path> Clipboard::getPresetPaths(const ListIdentity& list,
                                            const std::optional<std::vector<Type>>& types) const {
    std::vector<Path> paths;
    for (const Item& item : items_) {
        if (item.checkCompatibility(list) != Error::none)
            continue;
        // The order of the types decides, not that of the item's representations. The break keeps
        // it to one path per item.
        for (const Type type : types ? *types : list.acceptedTypes) {
            if (const Representation* file = item.findRepresentation({Kind::file, {type}, false})) {
                paths.push_back(*file->path());
                break;
            }
        }
    }
    return paths;
}

Item& copyTextToClipboard(Clipboard& content, std::string text) {
    // Adds to what is there; a caller that wants only the text has to clear the content first.
    return content.addItem(Item::fromText(std::move(text)));
}

}  // namespace AM_Clipboard
