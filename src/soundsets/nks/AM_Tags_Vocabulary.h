// The groups and tags by which presets are described, and the lookups among them.
#pragma once

#include "soundsets/nks/NKS_Categories.h"

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace AM_Tags {

// 0 is the junk mark, 1 to 9999 are favourite sets; group g numbers its tags from g * 10000.
using TagID = std::int64_t;
using GroupID = std::int64_t;
inline constexpr TagID tagsPerGroup = 10000;

inline constexpr std::string_view favouritesGroupName = "Favourites";
inline constexpr std::string_view categoriesGroupName = "Categories";
inline constexpr std::string_view featuresGroupName = "Features";
inline constexpr std::string_view applicationGroupName = "Application";  // an effect's "Features"
inline constexpr std::string_view characterGroupName = "Character";

struct Tag {
    TagID tagID = 0;
    std::string name;
    std::vector<std::string> altNames;
};

enum class GroupMode : std::uint32_t {
    ordinary = 0,
    pairs = 1,  // opposites: an even ID and the odd one after it
    favourites = 2,
};

struct TagGroup {
    GroupID tagGroupID = 0;
    std::string name;
    std::string displayName;
    GroupMode mode = GroupMode::ordinary;
    std::optional<GroupID> parentID;  // of a sub-category group
    TagID minTagID = std::numeric_limits<TagID>::max();
    TagID maxTagID = std::numeric_limits<TagID>::min();
    std::vector<std::string> altNames;
    std::vector<Tag> tags;

    bool holds(TagID tag) const { return tag >= minTagID && tag <= maxTagID; }
    void addTag(Tag tag);
};

enum class Match { exact, ignoreCase };
bool namesMatch(std::string_view a, std::string_view b, Match match);

// Every lookup gives the first match in stored order, or null. Any thread, once it is filled.
struct Vocabulary {
    std::vector<TagGroup> groups;
    NKS_Kind NKSKind = NKS_Kind::effect;
    NKS_Version NKSVersion = NKS_Version::v1_0;
    bool displaysGroups = true;  // a sub-category group's first tag is the group's own

    const TagGroup* findGroupByID(GroupID group) const;
    const TagGroup* findGroupByName(std::string_view name, Match match = Match::exact) const;
    const TagGroup* findGroupByAltName(std::string_view name) const;
    // By name, else by alternative name.
    const TagGroup* findGroup(std::string_view name) const;
    // The same among the children of a parent, or among the top-level groups.
    const TagGroup* findTagGroup(std::string_view name, std::optional<GroupID> parent) const;
    // The group whose range holds the tag; sub-category groups come first.
    const TagGroup* findGroupOfTag(TagID tag) const;
    std::vector<const TagGroup*> getChildGroups(GroupID parent) const;
    // The group's tags, or its child groups when it has none.
    std::uint32_t countEntries(const TagGroup& group) const;

    static const Tag* findTagByID(const TagGroup& group, TagID tag);
    static const Tag* findTagByName(const TagGroup& group, std::string_view name,
                                    Match match = Match::exact);
    static const Tag* findTagByAltName(const TagGroup& group, std::string_view name,
                                       Match match = Match::exact);
    // By name, else by alternative name; null without a group.
    static const Tag* findTag(const TagGroup* group, std::string_view name,
                              Match match = Match::exact);
};

}  // namespace AM_Tags
