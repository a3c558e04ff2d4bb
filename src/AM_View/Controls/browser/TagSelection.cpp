/*
 * Applies clicks to the chosen tags and categories. Both lists must stay ascending, since lookups
 * are binary searches; additions therefore go through insertAscending, and erasing keeps the
 * order.
 */
#include "AM_View/Controls/browser/TagSelection.h"

#include <algorithm>

namespace {

void insertAscending(std::vector<std::int64_t>& ids, std::int64_t id) {
    if (!std::ranges::binary_search(ids, id))
        ids.insert(std::ranges::lower_bound(ids, id), id);
}

}  // namespace

bool TagSelection::hasTag(TagID tag) const {
    return std::ranges::binary_search(tags, tag);
}

bool TagSelection::hasCategory(GroupID category) const {
    return std::ranges::binary_search(categories, category);
}

bool TagSelection::hasTagOf(const AM_Tags::TagGroup& group) const {
    return std::ranges::any_of(tags, [&](TagID tag) { return group.holds(tag); });
}

void TagSelection::toggleTag(const AM_Tags::TagGroup& group, TagID tag) {
    // A tag that was chosen is only dropped; its opposite does not come in its place.
    if (std::erase(tags, tag) > 0)
        return;
    insertAscending(tags, tag);
    // The partner differs in the lowest bit: choosing 7 drops 6, and choosing 6 drops 7.
    if (group.mode == AM_Tags::GroupMode::pairs)
        std::erase(tags, oppositeOfTag(tag));
}

void TagSelection::toggleCategory(const AM_Tags::TagGroup& category, bool keepsOthers) {
    if (openCategory == category.tagGroupID) {
        openCategory.reset();
        std::erase(categories, category.tagGroupID);
        return;
    }
    openCategory = category.tagGroupID;
    if (!keepsOthers)
        categories.clear();
    // If some of its tags are chosen already, they stand for the category, and adding it as a
    // whole would name it twice over.
    if (!hasTagOf(category))
        insertAscending(categories, category.tagGroupID);
}

void TagSelection::toggleCategoryTag(const AM_Tags::TagGroup& category, TagID tag) {
    toggleTag(category, tag);
    // Looks at the state after the toggle. A closed category does not come back when its last tag
    // goes.
    if (hasTag(tag))
        std::erase(categories, category.tagGroupID);
    else if (openCategory == category.tagGroupID && !hasTagOf(category))
        insertAscending(categories, category.tagGroupID);
}
