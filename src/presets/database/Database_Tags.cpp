// The tags and the mark of single presets.
#include "presets/database/Attempt.h"
#include "presets/database/Database.h"
#include "presets/database/KeptMarks.h"
#include "presets/database/PresetRecord.h"

namespace AM_Presets {

namespace {

constexpr std::size_t mostCategoryTags = 10;

std::size_t countCategoryTags(const PresetMeta& meta, const AM_Tags::Description& description) {
    const AM_Tags::TagGroup* categories = description.findGroupByName(AM_Tags::categoriesGroupName);
    return categories ? description.buildTagEntries(categories->tagGroupID, meta.tags).size() : 0;
}

}  // namespace

bool Database::hasTag(PresetID preset, TagID tag) const {
    return attempt([&] {
        return AM_Sqlite::Statement(connection_,
                                    "SELECT 1 FROM main.tagMap WHERE presetID=? AND tagID=?;")
            .with(preset, tag)
            .step();
    });
}

bool Database::addTag(PresetID preset, TagID tag) {
    if (tag < 0)
        return false;
    rereadIfChanged(preset);
    if (hasTag(preset, tag))
        return true;
    const AM_Tags::TagGroup* group = tagDescription_.findGroupOfTag(tag);
    if (group && group->parentID &&
        countCategoryTags(getPresetMeta(preset), tagDescription_) >= mostCategoryTags)
        return false;
    return change([&] { insertTagRow(connection_, preset, tag); });
}

bool Database::removeTagRange(PresetID preset, TagID lowest, TagID highest) {
    rereadIfChanged(preset);
    return change([&] {
        AM_Sqlite::Statement(connection_,
                             "DELETE FROM main.tagMap WHERE presetID=? AND tagID>=? AND tagID<=?;")
            .run(preset, lowest, highest);
    });
}

std::uint32_t Database::countDescriptionTags(PresetID preset) const {
    return queryCount(
        fmt::format("SELECT COUNT(*) FROM main.tagMap WHERE presetID={} AND tagID>={};", preset,
                    firstDescriptionTag));
}

bool Database::isMark(std::int32_t mark) const {
    return mark >= junkMark && mark < tagDescription_.countMarks();
}

bool Database::setTagInGroup(PresetID preset, std::int32_t mark) {
    return (mark == noMark || isMark(mark)) &&
           change([&] { writeMark(connection_, preset, mark); });
}

bool Database::dropWaitingMark(PresetID preset) {
    return change([&] { dropDumpedMark(connection_, preset); });
}

std::optional<std::int32_t> Database::getTagsInRange(PresetID preset) const {
    const std::optional<PresetListItem::Data> item = getPresetListItem(preset);
    return item && item->tagID != noMark ? std::optional(item->tagID) : std::nullopt;
}

}  // namespace AM_Presets
