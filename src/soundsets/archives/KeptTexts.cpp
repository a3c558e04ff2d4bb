// Merges the meta blocks of a customer's preset and of its update.
#include "soundsets/archives/KeptTexts.h"

#include "presets/database/Database.h"
#include "presets/database/PresetReader.h"
#include "presets/lists/PresetFiles.h"

#include <algorithm>

namespace AM_FileArchive {

namespace {

using AM_Tags::TagGroup;
using AM_Tags::TagID;

// Opposites, or a sub-category's own tag and one of its others.
bool excludeEachOther(const TagGroup& group, bool displaysGroups, TagID a, TagID b) {
    if (a == b || !group.holds(b))
        return false;
    if (group.mode == AM_Tags::GroupMode::pairs)
        return (a ^ 1) == b;
    return group.parentID && displaysGroups && std::min(a, b) == group.minTagID;
}

// Of the maker's tags, those that the browser would refuse beside the customer's are left out.
// Both lists are sorted, and hold only tags that the description knows.
std::vector<TagID> mergeTags(const std::vector<TagID>& customers, const std::vector<TagID>& makers,
                             const AM_Tags::Description& tags) {
    if (std::ranges::includes(makers, customers))
        return makers;
    const auto isCategory = [&](TagID tag) {
        return tags.findGroupOfTag(tag)->parentID.has_value();
    };
    std::vector<TagID> merged = customers;
    for (const TagID tag : makers) {
        const TagGroup& group = *tags.findGroupOfTag(tag);
        const bool isRefused = std::ranges::any_of(merged, [&](TagID other) {
            return tag == other || excludeEachOther(group, tags.displaysGroups, tag, other);
        });
        const auto numCategories =
            static_cast<std::size_t>(std::ranges::count_if(merged, isCategory));
        if (!isRefused &&
            (!isCategory(tag) || numCategories < AM_Presets::Database::mostCategoryTags))
            merged.push_back(tag);
    }
    std::ranges::sort(merged);
    return merged;
}

std::optional<AM_Presets::PresetRecord> readTexts(const std::filesystem::path& file,
                                                  const AM_Tags::Description& tags) {
    AM_Presets::PresetReader reader(tags);
    if (!reader.load(file))
        return std::nullopt;
    AM_Presets::PresetRecord record;
    record.file = file;
    reader.parse(record);
    std::ranges::sort(record.tags);
    return record;
}

}  // namespace

bool keepTexts(const std::filesystem::path& customers, const std::filesystem::path& update,
               const AM_Tags::Description& tags) {
    const auto own = readTexts(customers, tags);
    const auto made = readTexts(update, tags);
    if (!own || !made)
        return !own;

    const std::vector<TagID> merged = mergeTags(own->tags, made->tags, tags);
    AM_Presets::PresetMeta meta;
    meta.author = made->author;
    meta.bank = own->bank.empty() ? made->bank : own->bank;
    meta.desc = made->desc.empty() ? own->desc : made->desc;
    meta.use = made->use.empty() ? own->use : made->use;
    for (const TagID tag : merged)
        meta.tags[tags.findGroupOfTag(tag)->tagGroupID].push_back(tag);
    const bool addsNothing = merged == made->tags && meta.bank == made->bank &&
                             meta.desc == made->desc && meta.use == made->use;
    return addsNothing || PresetFiles::rewritePresetMeta(update, meta, tags);
}

}  // namespace AM_FileArchive
