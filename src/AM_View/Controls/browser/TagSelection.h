// What is chosen in the tag filter, and how each kind of click changes it.
#pragma once

#include "soundsets/nks/AM_Tags_Vocabulary.h"

// A category is a sub-group of "Categories". It is chosen as a whole, or by some of its tags.
struct TagSelection {
    using GroupID = AM_Tags::GroupID;
    using TagID = AM_Tags::TagID;

    // Both ascend, and hold nothing twice.
    std::vector<TagID> tags = {};
    std::vector<GroupID> categories = {};
    std::optional<GroupID> openCategory = {};  // whose tags are offered

    bool hasTag(TagID tag) const;
    bool hasCategory(GroupID category) const;
    bool hasTagOf(const AM_Tags::TagGroup& group) const;

    // In a group of opposites, a tag takes its partner's place.
    void toggleTag(const AM_Tags::TagGroup& group, TagID tag);
    // Opens and chooses the category, or closes and drops the open one.
    void toggleCategory(const AM_Tags::TagGroup& category, bool keepsOthers);
    // A tag takes the place of its category; that comes back, if it is open, when the last one
    // goes.
    void toggleCategoryTag(const AM_Tags::TagGroup& category, TagID tag);
};

// Opposites are an even ID and the odd one after it.
constexpr AM_Tags::TagID oppositeOfTag(AM_Tags::TagID tag) {
    return tag ^ 1;
}
