// Parts a typed search into words and tags, and writes it back.
#include "presets/tags/SearchItem.h"

#include "AM_STD/AM_Characters.h"
#include "presets/tags/SplitTrimmed.h"

#include <algorithm>
#include <tuple>

namespace AM_Presets {

namespace {

// Among several tags of one name the last is meant, unless it lies below this.
constexpr TagID lowestTagAmongSeveral = 12000;

// The words, then each tag. A "#" opens a tag unless it stands in a word, in quotes, or last.
std::vector<std::string_view> splitUserInput(std::string_view text) {
    std::vector<std::string_view> segments;
    std::size_t start = 0;
    bool isInQuotes = false;
    bool isInWord = false;
    for (std::size_t i = 0; i + 1 < text.size(); ++i) {
        if (text[i] == '"')
            isInQuotes = !isInQuotes;
        if (text[i] == '#' && !isInWord && !isInQuotes) {
            segments.push_back(AM_STD::trimWhiteSpace(text.substr(start, i - start)));
            start = i + 1;
        } else {
            isInWord = static_cast<signed char>(text[i]) > ' ';
        }
    }
    segments.push_back(AM_STD::trimWhiteSpace(text.substr(start)));
    return segments;
}

template <typename Predicate>
void forgetTags(SearchItem& item, Predicate predicate) {
    std::erase_if(item.tagsIncluded, predicate);
    std::erase_if(item.tagsExcluded, predicate);
}

// A tag pushes out its opposite. A sub-category's first tag stands for all of it, so that tag and
// the others push each other out.
void includeTag(SearchItem& item, TagID tag, const AM_Tags::TagGroup& group) {
    if (std::ranges::count(item.tagsIncluded, tag) || std::ranges::count(item.tagsExcluded, tag))
        return;
    if (group.mode == AM_Tags::GroupMode::pairs)
        forgetTags(item, [&](TagID other) { return other == (tag ^ 1); });
    else if (group.parentID && tag == group.minTagID)
        forgetTags(item, [&](TagID other) { return group.holds(other); });
    else if (group.parentID)
        forgetTags(item, [&](TagID other) { return other == group.minTagID; });
    std::erase(item.allInGroup, group.tagGroupID);
    item.tagsIncluded.push_back(tag);
}

// "Bass:any", "Bass:all" or "Bass:*". False when it names no group.
bool includeWholeGroup(SearchItem& item, std::string_view text,
                       const AM_Tags::Description& description) {
    constexpr auto match = AM_Tags::Match::ignoreCase;
    const std::vector<std::string> parts = splitTrimmed(text, ":");
    if (parts.size() != 2 || !(namesMatch(parts[1], "any", match) ||
                               namesMatch(parts[1], "all", match) || parts[1].starts_with('*')))
        return false;
    const AM_Tags::TagGroup* group = description.findGroupByName(parts[0], match);
    if (!group)
        return false;
    item.allInGroup.push_back(group->tagGroupID);
    forgetTags(item, [&](TagID tag) { return group->holds(tag); });
    return true;
}

// "Bass", or the same behind a keyword: "tag=Bass". False when there is no such tag.
bool applyTagSpec(SearchItem& item, std::string_view text,
                  const AM_Tags::Description& description) {
    const std::vector<std::string> parts = splitTrimmed(text, "=");
    if (parts.empty() || parts.size() > 2)
        return false;
    const std::vector<TagID> tags = description.resolveTagPath(parts.back());
    if (tags.size() != 1 && (tags.empty() || tags.back() < lowestTagAmongSeveral))
        return includeWholeGroup(item, parts.back(), description);
    includeTag(item, tags.back(), *description.findGroupOfTag(tags.back()));
    return true;
}

// What names no tag, or stands behind one's name, is sought like other words.
void applyTagAndWords(SearchItem& item, std::string_view text,
                      const AM_Tags::Description& description) {
    constexpr std::size_t longestTag = 100;
    std::string_view tag = text.substr(0, longestTag);
    while (!tag.empty() && !applyTagSpec(item, tag, description)) {
        const std::size_t lastBlank = tag.rfind(' ');
        tag = tag.substr(0, lastBlank == tag.npos ? 0 : lastBlank);
    }
    const std::string_view words = AM_STD::trimWhiteSpace(text.substr(tag.size()));
    if (!words.empty() && !item.searchString.empty())
        item.searchString += ' ';
    item.searchString += words;
}

std::vector<std::int64_t> withoutRepeats(std::vector<std::int64_t> ids) {
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return ids;
}

// An asterisk is a wildcard only in a word with an equals sign.
std::string withoutIdleWildcards(std::string_view words) {
    std::string kept;
    bool isInQuotes = false;
    bool isPattern = false;
    for (const char character : words) {
        if (character == '"')
            isInQuotes = !isInQuotes;
        if (!isInQuotes && (character == ' ' || character == '='))
            isPattern = character == '=';
        if (character != '*' || isInQuotes || isPattern)
            kept += character;
    }
    return kept;
}

// Japanese keyboards type a wide blank. Between quotes it is part of what is sought.
std::string withPlainBlanks(std::string_view text) {
    constexpr std::string_view wideBlank = "\u3000";
    std::string plain;
    bool isInQuotes = false;
    while (!text.empty()) {
        isInQuotes = isInQuotes != (text[0] == '"');
        const bool isWide = !isInQuotes && text.starts_with(wideBlank);
        plain += isWide ? ' ' : text[0];
        text.remove_prefix(isWide ? wideBlank.size() : 1);
    }
    return plain;
}

}  // namespace

void SearchItem::assign(std::string_view text, std::vector<TagID> tags, std::vector<GroupID> groups,
                        const AM_Tags::Description& description) {
    userInput = std::string(text);
    tagsIncluded = withoutRepeats(std::move(tags));
    allInGroup = withoutRepeats(std::move(groups));
    tagsExcluded.clear();
    searchPath.clear();

    const std::string plain = withPlainBlanks(userInput);
    const std::vector<std::string_view> segments = splitUserInput(plain);
    searchString = segments.front();
    for (std::size_t i = 1; i < segments.size(); ++i)
        applyTagAndWords(*this, segments[i], description);
}

std::string SearchItem::composeUserInput(const AM_Tags::Description& description,
                                         InputForm form) const {
    std::string text = withoutIdleWildcards(searchString);
    const auto append = [&](const std::string& part) { text += text.empty() ? part : ' ' + part; };
    if (!searchPath.empty())
        append('@' + searchPath);
    if (form != InputForm::withTags)
        return text;
    for (const GroupID id : allInGroup)
        if (const AM_Tags::TagGroup* group = description.findGroupByID(id))
            append('#' + group->name + ":*");
    for (const TagID tag : tagsIncluded)
        append('#' + description.getTagDisplayName(tag, AM_Tags::NameForm::qualified));
    return text;
}

bool SearchItem::operator==(const SearchItem& other) const {
    const auto sought = [](const SearchItem& item) {
        return std::tie(item.searchString, item.searchPath, item.tagsIncluded, item.tagsExcluded,
                        item.allInGroup);
    };
    return sought(*this) == sought(other);
}

}  // namespace AM_Presets
