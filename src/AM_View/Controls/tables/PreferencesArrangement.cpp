/*
 * Keeps the records that arrange the preferences page, and answers questions about groups, names
 * and ignored entries from them. read() sorts each record by its name into one of five lists, and
 * write() turns these lists back into records of the same form. The lookups search the lists from
 * the front and fall back to the text they were asked about. What comes first in a list is
 * therefore found first, and renamings are kept free of duplicates.
 */
#include "AM_View/Controls/tables/PreferencesArrangement.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <optional>

namespace {

constexpr std::string_view groupRecord = "AddToGroup";                   // section->group
constexpr std::string_view displayNameRecord = "PreferenceDisplayName";  // key->name
constexpr std::string_view valueNameRecord = "ValueDisplayName";         // key:value->name
constexpr std::string_view ignoredSectionRecord = "AddToGroupIgnoreList";
constexpr std::string_view ignoredKeyRecord = "AddToPreferenceIgnoreList";
constexpr std::string_view everyPreferenceKey = "All";

// As long as the texts of a preference are.
std::string cutRecordPart(std::string_view text) {
    // read() cuts each part on its own after splitting, so a long left half can't swallow the
    // delimiter or the name behind it.
    constexpr std::size_t longest = 31;
    return std::string(AM_STD::cutAtCharacter(text, longest));
}

struct RecordHalves {
    std::string_view left;
    std::string_view right;
};

// Splits at the first delimiter: "a->b->c" gives "a" and "b->c". The halves are views into the
// text and must not outlive it. Without a delimiter the record is traced and dropped.
std::optional<RecordHalves> splitRecord(std::string_view text, std::string_view delimiter) {
    const std::size_t place = text.find(delimiter);
    if (place != text.npos)
        return RecordHalves{text.substr(0, place), text.substr(place + delimiter.size())};
    AM_STD::trace("AM_View_PreferencesMenu::setProperty no delimiter '%s' found, will ignore: %s",
                  delimiter, text);
    return std::nullopt;
}

// A repeated name keeps its first place, so reading the same record twice changes nothing.
void addNameOnce(std::vector<std::string>& names, const std::string& name) {
    if (std::ranges::count(names, name) == 0)
        names.push_back(name);
}

}  // namespace

// True means that the record's name belongs here, not that something was stored: a record without
// its delimiter is ignored and still returns true, so that the caller doesn't look for another
// owner.
bool PreferencesArrangement::read(std::string_view name, std::string_view value) {
    if (name == ignoredSectionRecord || name == ignoredKeyRecord) {
        addNameOnce(name == ignoredKeyRecord ? ignoredKeys_ : ignoredSections_,
                    cutRecordPart(value));
        return true;
    }
    if (name != groupRecord && name != displayNameRecord && name != valueNameRecord)
        return false;
    const std::optional<RecordHalves> halves = splitRecord(value, "->");
    if (!halves)
        return true;
    // The arrow is split off before the colon. "Mode:1->On: fast" gives the key "Mode", the value
    // "1" and the name "On: fast", because the colon is only looked for in the left half.
    const std::string shown = cutRecordPart(halves->right);
    if (name == groupRecord)
        addToGroup(cutRecordPart(halves->left), shown);
    else if (name == displayNameRecord)
        rename(displayNames_, {cutRecordPart(halves->left), {}, shown});
    else if (const std::optional<RecordHalves> choice = splitRecord(halves->left, ":"))
        rename(valueDisplayNames_,
               {cutRecordPart(choice->left), cutRecordPart(choice->right), shown});
    return true;
}

// Sections come out group by group, even if their records were mixed when read. The order of the
// groups, and of the sections within each, survives a further read().
void PreferencesArrangement::write(const Writer& writeRecord) const {
    for (const Group& group : groups_) {
        for (const std::string& section : group.sections)
            writeRecord(groupRecord, section + "->" + group.name);
    }
    for (const Renaming& name : displayNames_)
        writeRecord(displayNameRecord, name.key + "->" + name.display);
    for (const Renaming& name : valueDisplayNames_)
        writeRecord(valueNameRecord, name.key + ":" + name.value + "->" + name.display);
    for (const std::string& section : ignoredSections_)
        writeRecord(ignoredSectionRecord, section);
    for (const std::string& key : ignoredKeys_)
        writeRecord(ignoredKeyRecord, key);
}

// A new group is appended, so groups stay in the order of their first mention. Duplicates are
// checked within this group only; a section may stand in several groups.
void PreferencesArrangement::addToGroup(const std::string& section, const std::string& groupName) {
    auto group = std::ranges::find(groups_, groupName, &Group::name);
    if (group == groups_.end())
        group = groups_.insert(group, {groupName, {}});
    addNameOnce(group->sections, section);
}

// The pointer leads into the list and is valid only until the list changes. Null means that there
// is no such entry.
const PreferencesArrangement::Renaming* PreferencesArrangement::find(const Renamings& list,
                                                                     std::string_view key,
                                                                     std::string_view value) {
    const auto found = std::ranges::find_if(
        list, [&](const Renaming& name) { return name.key == key && name.value == value; });
    return found == list.end() ? nullptr : &*found;
}

// The last record for a key and value wins and moves to the end of the list. The erasure makes the
// found pointer invalid, so it is used only to work out the place.
void PreferencesArrangement::rename(Renamings& list, Renaming renaming) {
    if (const Renaming* earlier = find(list, renaming.key, renaming.value))
        list.erase(list.begin() + (earlier - list.data()));
    list.push_back(std::move(renaming));
}

bool PreferencesArrangement::isGroupIgnored(std::string_view section) const {
    return std::ranges::count(ignoredSections_, section) > 0;
}

bool PreferencesArrangement::isPreferenceIgnored(std::string_view key) const {
    return std::ranges::count(ignoredKeys_, key) > 0;
}

// The view leads either to a stored name or to the caller's own text, so it must outlive neither.
// Entries in this list have an empty value, which is what the search asks for.
std::string_view PreferencesArrangement::getDisplayName(std::string_view key) const {
    const Renaming* name = find(displayNames_, key, {});
    return name ? name->display : key;
}

// A name for this very key goes before one for all keys. After "All:1->On" and "Mode:1->Fast", the
// value 1 reads "Fast" for "Mode" and "On" for other keys.
std::string_view PreferencesArrangement::getValueDisplayName(std::string_view key,
                                                             std::string_view value) const {
    const Renaming* name = find(valueDisplayNames_, key, value);
    if (!name)
        name = find(valueDisplayNames_, everyPreferenceKey, value);
    return name ? name->display : value;
}
