// Lookups among tag groups and tags.
#include "soundsets/nks/AM_Tags_Vocabulary.h"

#include "AM_Files/AM_String.h"

#include <algorithm>

namespace AM_Tags {

namespace {

template <typename Entry, typename Predicate>
const Entry* findFirst(const std::vector<Entry>& entries, Predicate predicate) {
    const auto found = std::ranges::find_if(entries, predicate);
    return found == entries.end() ? nullptr : &*found;
}

bool listsName(const std::vector<std::string>& names, std::string_view name, Match match) {
    return std::ranges::any_of(names,
                               [&](const auto& each) { return namesMatch(each, name, match); });
}

}  // namespace

bool namesMatch(std::string_view a, std::string_view b, Match match) {
    return match == Match::exact ? a == b : AM_STD::equalsIgnoringCase(a, b);
}

void TagGroup::addTag(Tag tag) {
    minTagID = std::min(minTagID, tag.tagID);
    maxTagID = std::max(maxTagID, tag.tagID);
    tags.push_back(std::move(tag));
}

const TagGroup* Vocabulary::findGroupByID(GroupID id) const {
    return findFirst(groups, [&](const TagGroup& group) { return group.tagGroupID == id; });
}

const TagGroup* Vocabulary::findGroupByName(std::string_view name, Match match) const {
    return findFirst(groups,
                     [&](const TagGroup& group) { return namesMatch(group.name, name, match); });
}

const TagGroup* Vocabulary::findGroupByAltName(std::string_view name) const {
    return findFirst(groups, [&](const TagGroup& group) {
        return listsName(group.altNames, name, Match::exact);
    });
}

const TagGroup* Vocabulary::findGroup(std::string_view name) const {
    const TagGroup* named = findGroupByName(name);
    return named ? named : findGroupByAltName(name);
}

const TagGroup* Vocabulary::findTagGroup(std::string_view name,
                                         std::optional<GroupID> parent) const {
    const TagGroup* named = findFirst(groups, [&](const TagGroup& group) {
        return group.parentID == parent && group.name == name;
    });
    return named ? named : findGroupByAltName(name);
}

const TagGroup* Vocabulary::findGroupOfTag(TagID tag) const {
    const TagGroup* child = findFirst(
        groups, [&](const TagGroup& group) { return group.parentID && group.holds(tag); });
    return child ? child
                 : findFirst(groups, [&](const TagGroup& group) { return group.holds(tag); });
}

std::vector<const TagGroup*> Vocabulary::getChildGroups(GroupID parent) const {
    std::vector<const TagGroup*> children;
    for (const TagGroup& group : groups)
        if (group.parentID == parent)
            children.push_back(&group);
    return children;
}

std::uint32_t Vocabulary::countEntries(const TagGroup& group) const {
    return static_cast<std::uint32_t>(group.tags.empty() ? getChildGroups(group.tagGroupID).size()
                                                         : group.tags.size());
}

const Tag* Vocabulary::findTagByID(const TagGroup& group, TagID id) {
    return findFirst(group.tags, [&](const Tag& tag) { return tag.tagID == id; });
}

const Tag* Vocabulary::findTagByName(const TagGroup& group, std::string_view name, Match match) {
    return findFirst(group.tags, [&](const Tag& tag) { return namesMatch(tag.name, name, match); });
}

const Tag* Vocabulary::findTagByAltName(const TagGroup& group, std::string_view name, Match match) {
    return findFirst(group.tags,
                     [&](const Tag& tag) { return listsName(tag.altNames, name, match); });
}

const Tag* Vocabulary::findTag(const TagGroup* group, std::string_view name, Match match) {
    if (!group)
        return nullptr;
    const Tag* named = findTagByName(*group, name, match);
    return named ? named : findTagByAltName(*group, name, match);
}

}  // namespace AM_Tags
