// The tag database in memory: turns tag IDs into texts, and texts into tag IDs.
#pragma once

#include "soundsets/nks/AM_Tags_Vocabulary.h"
#include "soundsets/nks/NKS_Mapping.h"

#include <map>
#include <memory>

namespace AM_Sqlite {
class Connection;
}

namespace AM_Tags {

// One preset's tags, as AM_Presets::PresetMeta holds them.
using TagsByGroup = std::map<GroupID, std::vector<TagID>>;

enum class NameForm {
    plain = 0,
    qualified = 1,    // "Bass:Sub" for a tag of a sub-category, "Bass" for its own tag
    alternative = 2,  // the first alternative name, where there is one
    stored,           // as qualified, but "Bass:Bass": a meta block's "Bass" alone is no tag
};

// Read once; afterwards any thread may ask. The lookups by name are those of Vocabulary.
class Description : public Vocabulary {
public:
    // Null when the favourites are the only group.
    std::unique_ptr<NKS_Mapping> nksMapping;
    // Tells one build of the tag database from the next, in which tags may have other IDs.
    std::int64_t creation = 0;

    // Fills an empty description. Throws when the groups or the tags can't be read.
    void read(const AM_Sqlite::Connection& tagDatabase);

    // Junk and the favourite sets: the marks are 0 to one less than this.
    std::int32_t countMarks() const;

    // Empty for an unknown tag.
    std::string getTagDisplayName(TagID tag, NameForm form) const;
    // The names, joined by ", ".
    std::string getTagName(const std::vector<TagID>& tags,
                           NameForm form = NameForm::qualified) const;

    // The tags that a meta block lists for a top-level group ("Bass:Sub, Pad"), ascending.
    std::vector<TagID> buildTagList(std::string_view text, const TagGroup& group) const;
    // A preset's tags in a top-level group, named as its meta block lists them.
    std::vector<Tag> buildTagEntries(GroupID group, const TagsByGroup& presetTags) const;
    // What "sub", "bass:sub" or "cat:bass:sub" may mean in a search, in the order of the groups.
    std::vector<TagID> resolveTagPath(std::string_view text) const;
};

}  // namespace AM_Tags
