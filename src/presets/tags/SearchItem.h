// One search of the preset browser: words, and chosen tags.
#pragma once

#include "presets/basics/PresetQueries.h"
#include "presets/tags/AM_Tags_Description.h"

namespace AM_Presets {

// What is typed: words, then tags, each behind a "#".
//
//   warm pad             both words, in name, author, description, usage or bank
//   "warm pad"           the phrase
//   name:pad  bank=F*    a field contains the word; a whole field fits the pattern (* and ?)
//   a OR (b NOT c)       with AND, which goes without saying
//   #Bass #Bass:Sub      a tag, by its name or within its group
//   #Character:any       any tag of a group
//
// A preset must be in one of the chosen favourite sets, carry one of the chosen tags that the
// definition lists before "Features" (the categories), and carry all the others.
struct SearchItem {
    std::int64_t ID = 0;       // unique within its list
    std::int64_t created = 0;  // seconds since 1970
    std::string name;          // empty for an unnamed search
    std::string searchString;  // the words
    std::string searchPath;    // a text in the preset's folder, or a branch: "\User\Bass*"
    std::vector<TagID> tagsIncluded;
    std::vector<TagID> tagsExcluded;
    std::vector<GroupID> allInGroup;  // groups that are chosen as a whole
    std::string userInput;            // as typed

    // From the typed text and from what the tag filter has chosen. Keeps ID, created and name.
    void assign(std::string_view text, std::vector<TagID> tags, std::vector<GroupID> groups,
                const AM_Tags::Description& description);

    // The search as a user would type it.
    enum class InputForm { wordsOnly = 0, withTags = 1 };
    std::string composeUserInput(const AM_Tags::Description& description, InputForm form) const;

    // For Database::queryCount and queryPresetList. Presets must carry the extra tag too. Any text
    // gives a statement: words with unbalanced brackets count as none.
    std::string buildCountQuery(const AM_Tags::Description& description,
                                std::optional<TagID> extraTag, const FolderLimit& folder,
                                bool includeJunk) const;
    std::string buildListQuery(const AM_Tags::Description& description,
                               std::optional<TagID> extraTag, const FolderLimit& folder,
                               bool includeJunk) const;

    // Both look at what is sought alone: not at ID, created, name and userInput.
    bool isEmpty() const { return *this == SearchItem(); }
    bool operator==(const SearchItem& other) const;
};

}  // namespace AM_Presets
