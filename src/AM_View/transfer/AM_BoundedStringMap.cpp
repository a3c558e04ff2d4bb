// The dictionary and its one-line text.
#include "AM_View/transfer/AM_BoundedStringMap.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>

namespace {

constexpr char keyEnd = '>';
constexpr char entryEnd = ':';

bool isMapSeparator(char character) {
    return character == keyEnd || character == entryEnd;
}

std::string escapeMapText(std::string_view text) {
    std::string escaped;
    for (const char character : text) {
        // Only the two separators get a backslash: "a>b" becomes "a\>b". A backslash itself is
        // written as it is.
        if (isMapSeparator(character))
            escaped += '\\';
        escaped += character;
    }
    return escaped;
}

std::string unescapeMapText(std::string_view text) {
    std::string plain;
    // Drops a backslash only in front of a separator; any other one, even at the end, is part of
    // the text.
    for (std::size_t i = 0; i < text.size(); ++i)
        if (text[i] != '\\' || i + 1 == text.size() || !isMapSeparator(text[i + 1]))
            plain += text[i];
    return plain;
}

// The first character is never found.
std::size_t findUnescaped(std::string_view text, char character) {
    // Starts at 1 because each step looks at the character before. An entry such as ">x" therefore
    // has no separator, which keeps empty keys out.
    for (std::size_t i = 1; i < text.size(); ++i)
        if (text[i] == character && text[i - 1] != '\\')
            return i;
    return text.npos;
}

}  // namespace

std::string AM_BoundedStringMap::toString() const {
    std::string text;
    for (const auto& [key, value] : entries_) {
        // The text can't be empty after the first entry, since even an empty key and value leave a
        // '>'.
        if (!text.empty())
            text += entryEnd;
        text += escapeMapText(key) + keyEnd + escapeMapText(value);
    }
    return text;
}

void AM_BoundedStringMap::fromString(std::string_view text) {
    entries_.clear();
    while (!text.empty()) {
        const std::string_view entry = text.substr(0, findUnescaped(text, entryEnd));
        parseEntry(entry);
        // The last entry has no ':' behind it, hence the minimum: of "a>1:b>2", four characters go
        // first and then the remaining three.
        text.remove_prefix(std::min(entry.size() + 1, text.size()));
    }
}

// Splits first and unescapes the halves afterwards; the other way round, an escaped '>' would look
// like the separator.
void AM_BoundedStringMap::parseEntry(std::string_view entry) {
    const std::size_t separator = findUnescaped(entry, keyEnd);
    if (separator == entry.npos)
        AM_STD::trace("parser error: can't find '>' in string %s", entry);
    else if (separator + 1 == entry.size())
        AM_STD::trace("error: key or value is empty!");
    else
        set(unescapeMapText(entry.substr(0, separator)),
            unescapeMapText(entry.substr(separator + 1)));
}

void AM_BoundedStringMap::set(const std::string& key, std::string value) {
    // A known key may change its value even in a full map. When a text repeats a key, the last
    // value wins.
    if (entries_.size() < maximum_ || entries_.contains(key))
        entries_[key] = std::move(value);
    else
        AM_STD::trace("can't add new entry. max size of %d entries reached.", maximum_);
}

const std::string* AM_BoundedStringMap::find(const std::string& key) const {
    // The pointer holds while other entries come and go, but not once its own is removed or
    // fromString() clears the map.
    const auto found = entries_.find(key);
    return found == entries_.end() ? nullptr : &found->second;
}

bool AM_BoundedStringMap::containsValue(std::string_view value) const {
    return std::ranges::any_of(entries_,
                               [value](const auto& each) { return each.second == value; });
}

std::vector<std::string> AM_BoundedStringMap::keys() const {
    std::vector<std::string> all;
    for (const auto& entry : entries_)
        all.push_back(entry.first);
    return all;
}
