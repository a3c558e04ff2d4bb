// Turns a search into the statements that count and list its presets.
#include "presets/basics/AM_Sqlite.h"
#include "presets/tags/SearchItem.h"
#include "presets/tags/SearchText.h"

namespace AM_Presets {

namespace {

struct TagChoice {
    std::vector<TagID> favourites;
    std::vector<TagID> anyOf;
    std::vector<TagID> allOf;

    void addWholeGroup(const AM_Tags::TagGroup& group) {
        for (const AM_Tags::Tag& tag : group.tags)
            anyOf.push_back(tag.tagID);
    }
};

TagChoice sortChosenTags(const SearchItem& item, const AM_Tags::Description& description) {
    const AM_Tags::TagGroup* features = description.findGroupByName(AM_Tags::featuresGroupName);
    const TagID firstFeature = features ? features->minTagID : 0;
    TagChoice choice;
    for (const TagID tag : item.tagsIncluded) {
        const AM_Tags::TagGroup* group = description.findGroupOfTag(tag);
        if (tag < firstDescriptionTag)
            choice.favourites.push_back(tag);
        else if (tag >= firstFeature)
            choice.allOf.push_back(tag);
        else if (group && group->parentID && description.displaysGroups && tag == group->minTagID)
            choice.addWholeGroup(*group);  // a preset tagged "Pad:Strings" is a pad as well
        else
            choice.anyOf.push_back(tag);
    }
    for (const GroupID id : item.allInGroup)
        if (const AM_Tags::TagGroup* group = description.findGroupByID(id))
            choice.addWholeGroup(*group);
    return choice;
}

PresetSelection selectMatches(const SearchItem& item, const AM_Tags::Description& description,
                              std::optional<TagID> extraTag, const FolderLimit& folder,
                              bool includeJunk) {
    TagChoice choice = sortChosenTags(item, description);
    if (extraTag)
        choice.allOf.push_back(*extraTag);
    PresetSelection selection(includeJunk, folder);
    selection.withAnyTag(choice.favourites)
        .withAnyTag(choice.anyOf)
        .withAllTags(choice.allOf)
        .withoutTags(item.tagsExcluded)
        .where(buildTermCondition(item.searchString));
    const std::string_view path = item.searchPath;
    if (path.starts_with(DbPath::separator) && path.ends_with('*'))
        selection.where(buildPathCondition(DbPath(path.substr(0, path.size() - 1)), "p.path"));
    else if (!path.empty())
        selection.where("p.path GLOB '*" + AM_Sqlite::escapeGlob(item.searchPath) + "*'");
    return selection;
}

}  // namespace

std::string SearchItem::buildCountQuery(const AM_Tags::Description& description,
                                        std::optional<TagID> extraTag, const FolderLimit& folder,
                                        bool includeJunk) const {
    return selectMatches(*this, description, extraTag, folder, includeJunk).countPresets();
}

std::string SearchItem::buildListQuery(const AM_Tags::Description& description,
                                       std::optional<TagID> extraTag, const FolderLimit& folder,
                                       bool includeJunk) const {
    return selectMatches(*this, description, extraTag, folder, includeJunk).list();
}

}  // namespace AM_Presets
