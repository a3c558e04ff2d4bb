// Reads the tag database, and translates between tag IDs and texts.
#include "presets/tags/AM_Tags_Description.h"

#include "AM_STD/AM_TraceFormat.h"
#include "presets/basics/AM_Sqlite.h"
#include "presets/tags/SplitTrimmed.h"

#include <algorithm>
#include <fmt/ranges.h>

namespace AM_Tags {

namespace {

using AM_Presets::splitTrimmed;
using Row = AM_Sqlite::Statement;

// The function gets the same statement at each row, so it must copy what it wants to keep.
// Exceptions pass through to the caller, which decides whether a missing table or column matters.
template <typename Function>
void forEachRow(const AM_Sqlite::Connection& database, std::string_view query, Function function) {
    for (Row row(database, query); row.step();)
        function(row);
}

void traceOutOfDate(std::string_view field) {
    AM_STD::traceFormat(
        "ERROR: .tagsdb file is out of date. The {} field is missing. Delete the .tagsdb file.",
        field);
}

// Must run before readTagGroups, which needs NKSKind to choose a display name. The creation is
// read outside the try blocks, so a failure there ends the whole read, while the later fields may
// be missing.
void readTagGlobals(const AM_Sqlite::Connection& database, Description& tags) {
    tags.creation = queryInt64(database, "SELECT creation FROM tagGlobals;");
    try {
        forEachRow(database, "SELECT displaysGroups, NKSKind FROM tagGlobals;", [&](Row& row) {
            tags.displaysGroups = row.columnInt64(0) != 0;
            tags.NKSKind = row.columnInt64(1) != 0 ? NKS_Kind::effect : NKS_Kind::instrument;
        });
    } catch (const AM_Sqlite::sqlite_exception&) {
        // One query reads both columns, so if either is missing neither is taken: displaysGroups
        // keeps the value it had, and the kind becomes instrument.
        traceOutOfDate("displaysGroups or NKSKind");
        tags.NKSKind = NKS_Kind::instrument;
    }
    // A query of its own, so that a database lacking only this column still yields the two fields
    // above.
    try {
        tags.NKSVersion =
            static_cast<NKS_Version>(queryInt64(database, "SELECT NKSVersion FROM tagGlobals;"));
    } catch (const AM_Sqlite::sqlite_exception&) {
        traceOutOfDate("NKSVersion");
    }
}

void readTagGroups(const AM_Sqlite::Connection& database, Description& tags) {
    forEachRow(database, "SELECT tagGroupID, name, mode, parentID, alt FROM tagGroups;",
               [&](Row& row) {
                   TagGroup& group = tags.groups.emplace_back();
                   group.tagGroupID = row.columnInt64(0);
                   // Lookups go by name, which stays as stored; only displayName is replaced below
                   // when the database is for effects.
                   group.name = group.displayName = row.columnText(1);
                   if (group.name == featuresGroupName && tags.NKSKind == NKS_Kind::effect)
                       group.displayName = applicationGroupName;
                   group.mode = static_cast<GroupMode>(row.columnInt64(2));
                   // A null parent leaves parentID unset, and that is how a top-level group is
                   // told from a sub-category.
                   if (!row.isNull(3))
                       group.parentID = row.columnInt64(3);
                   group.altNames = splitTrimmed(row.columnText(4), "/");
               });
    // Runs after all groups are in, since each tag is put into its group by ID. A tag whose group
    // is unknown is dropped.
    forEachRow(database, "SELECT tagID, name, tagGroupID, alt FROM tags;", [&](Row& row) {
        const auto group =
            std::ranges::find(tags.groups, row.columnInt64(2), &TagGroup::tagGroupID);
        // SQLite reads a null integer as 0, so without the null check a tag without a group could
        // land in a group with ID 0.
        if (!row.isNull(2) && group != tags.groups.end())
            group->addTag(
                {row.columnInt64(0), row.columnText(1), splitTrimmed(row.columnText(3), "/")});
    });
}

// Needs the groups and tags in place, as the mappings are resolved against them. The first table
// that can't be read throws, and the tables after it are then not read.
void readNksMapping(const AM_Sqlite::Connection& database, const Vocabulary& tags,
                    NKS_Mapping& mapping) {
    forEachRow(database, "SELECT type,subtype FROM NKSPreDefinedTypes;", [&](Row& row) {
        mapping.addPreDefinedType({row.columnText(0), row.columnText(1)});
    });
    forEachRow(database, "SELECT mode FROM NKSPreDefinedModes;",
               [&](Row& row) { mapping.addPreDefinedMode(row.columnText(0)); });
    forEachRow(database, "SELECT maptype,category,subcategory,type,subtype FROM NKSTypes;",
               [&](Row& row) {
                   mapping.addTypeMapping(static_cast<NKS_Mapping::MapType>(row.columnInt64(0)),
                                          {row.columnText(1), row.columnText(2)},
                                          {row.columnText(3), row.columnText(4)}, tags);
               });
    forEachRow(database, "SELECT feature,mode FROM NKSFeatureApplicationModes;", [&](Row& row) {
        mapping.addFeatureMode(row.columnText(0), row.columnText(1),
                               tags.findGroupByName(featuresGroupName));
    });
    forEachRow(database, "SELECT character,mode FROM NKSCharacterModes;", [&](Row& row) {
        mapping.addCharacterMode(row.columnText(0), row.columnText(1),
                                 tags.findGroupByName(characterGroupName));
    });
    // This table may be absent, so it is asked for first instead of letting the query throw and be
    // traced as an error.
    if (!tableExists(database, "NKSCategoryModes"))
        return;
    forEachRow(database, "SELECT category,subcategory,mode FROM NKSCategoryModes;", [&](Row& row) {
        mapping.addCategoryMode({row.columnText(0), row.columnText(1)}, row.columnText(2), tags);
    });
}

// "Bass:Sub", or "Bass" for the sub-category's own tag.
const Tag* findSubCategoryTag(const Vocabulary& tags, std::string_view item) {
    // Without a colon the position is npos, and substr then yields the whole item as the group's
    // name. "Bass:Sub" looks for Sub in the group Bass; "Bass" takes that group's first tag.
    const std::size_t colon = item.find(':');
    const TagGroup* group = tags.findGroup(item.substr(0, colon));
    if (colon != item.npos)
        return tags.findTag(group, item.substr(colon + 1));
    return group && !group->tags.empty() ? &group->tags.front() : nullptr;
}

// Copies the tags in the order the preset lists them. IDs that the group doesn't hold are skipped,
// and a group the preset doesn't mention gives an empty list.
std::vector<Tag> tagsCarriedIn(const TagGroup& group, const TagsByGroup& presetTags) {
    std::vector<Tag> carried;
    if (const auto listed = presetTags.find(group.tagGroupID); listed != presetTags.end())
        for (const TagID id : listed->second)
            if (const Tag* tag = Vocabulary::findTagByID(group, id))
                carried.push_back(*tag);
    return carried;
}

}  // namespace

void Description::read(const AM_Sqlite::Connection& tagDatabase) {
    readTagGlobals(tagDatabase, *this);
    readTagGroups(tagDatabase, *this);
    if (groups.size() <= 1)
        return;
    nksMapping = std::make_unique<NKS_DefaultMapping>();
    // A failure here is traced and goes no further: groups and tags remain usable, and the mapping
    // keeps whatever was added before the error.
    try {
        readNksMapping(tagDatabase, *this, *nksMapping);
    } catch (const AM_Sqlite::sqlite_exception& error) {
        AM_STD::traceFormat("ERROR: creating NKS map: {}", error.what());
    }
}

std::int32_t Description::countMarks() const {
    const TagGroup* favourites = findGroupByName(favouritesGroupName);
    return favourites ? static_cast<std::int32_t>(favourites->tags.size()) : 0;
}

std::string Description::getTagDisplayName(TagID id, NameForm form) const {
    const TagGroup* group = findGroupOfTag(id);
    const Tag* tag = group ? findTagByID(*group, id) : nullptr;
    if (!tag)
        return {};
    // Only sub-categories get a prefix. In the group Bass, the tag Sub becomes "Bass:Sub" in both
    // forms, while the tag Bass becomes "Bass:Bass" when stored and falls through to plain "Bass"
    // when qualified.
    if (group->parentID &&
        (form == NameForm::stored || (form == NameForm::qualified && group->name != tag->name)))
        return group->name + ':' + tag->name;
    if (form == NameForm::alternative && !tag->altNames.empty())
        return tag->altNames.front();
    return tag->name;
}

std::string Description::getTagName(const std::vector<TagID>& tags, NameForm form) const {
    std::vector<std::string> names;
    for (const TagID tag : tags)
        names.push_back(getTagDisplayName(tag, form));
    return fmt::format("{}", fmt::join(names, ", "));
}

// A group without children is searched directly; otherwise each item is looked up through the
// sub-categories. Items that name no tag are left out.
std::vector<TagID> Description::buildTagList(std::string_view text, const TagGroup& group) const {
    const bool isFlat = getChildGroups(group.tagGroupID).empty();
    std::vector<TagID> ids;
    for (const std::string& item : splitTrimmed(text, ","))
        if (const Tag* tag = isFlat ? findTag(&group, item) : findSubCategoryTag(*this, item))
            ids.push_back(tag->tagID);
    // std::unique removes only neighbours, so sorting must come first: 30, 12, 30 becomes 12, 30,
    // 30 and then 12, 30.
    std::ranges::sort(ids);
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return ids;
}

// A group without children gives its own tags unchanged, alternative names included. Otherwise the
// preset's tags are looked up under each child's ID and renamed to the stored form, without
// alternative names; buildTagList can read that form back.
std::vector<Tag> Description::buildTagEntries(GroupID id, const TagsByGroup& presetTags) const {
    const std::vector<const TagGroup*> children = getChildGroups(id);
    if (const TagGroup* group = findGroupByID(id); group && children.empty())
        return tagsCarriedIn(*group, presetTags);
    std::vector<Tag> entries;
    for (const TagGroup* child : children)
        for (const Tag& tag : tagsCarriedIn(*child, presetTags))
            entries.push_back({tag.tagID, getTagDisplayName(tag.tagID, NameForm::stored), {}});
    return entries;
}

// "cat:bass:sub" loses its first part and is then handled as "bass:sub". Three parts with any
// other beginning, or more than three, find nothing.
std::vector<TagID> Description::resolveTagPath(std::string_view text) const {
    constexpr Match match = Match::ignoreCase;
    std::vector<std::string> parts = splitTrimmed(text, ":");
    if (parts.size() == 3 &&
        (namesMatch(parts[0], "Category", match) || namesMatch(parts[0], "Cat", match)))
        parts.erase(parts.begin());

    std::vector<TagID> ids;
    // Called only with one or two parts, so parts.back() always exists. It adds at most one tag
    // per group.
    const auto lookIn = [&](const TagGroup* group) {
        if (const Tag* tag = findTag(group, parts.back(), match))
            ids.push_back(tag->tagID);
    };
    // A single name is sought in every group and may give several IDs. Their order matters:
    // applyTagSpec in SearchItem.cpp takes the last one.
    if (parts.size() == 1)
        for (const TagGroup& group : groups)
            lookIn(&group);
    else if (parts.size() == 2)
        lookIn(findGroupByName(parts[0], match));
    return ids;
}

}  // namespace AM_Tags
