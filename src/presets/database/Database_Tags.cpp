// The tags and the mark of single presets.
#include "presets/database/Attempt.h"
#include "presets/database/Database.h"
#include "presets/database/KeptMarks.h"
#include "presets/database/PresetRecord.h"

#include <set>
#include <unordered_map>

namespace AM_Presets {

namespace {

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
    return hasTag(preset, tag) ||
           (hasRoomForTag(preset, tag) && change([&] { insertTagRow(connection_, preset, tag); }));
}

bool Database::hasRoomForTag(PresetID preset, TagID tag) const {
    const AM_Tags::TagGroup* group = tagDescription_.findGroupOfTag(tag);
    return !group || !group->parentID ||
           countCategoryTags(getPresetMeta(preset), tagDescription_) < mostCategoryTags;
}

// One query for each folder: drags may hold thousands of presets.
std::size_t Database::countTagged(const std::vector<Path>& files, TagID lowest,
                                  TagID highest) const {
    std::unordered_map<std::string, std::set<std::string>> namesByFolder;
    for (const Path& file : files)
        namesByFolder[file.parent_path()].insert(file.filename());
    const RootFolders roots = copyRoots();
    return attempt([&] {
        const AM_Sqlite::Connection connection = connect();
        AM_Sqlite::Statement tagged(
            connection,
            "SELECT name, format FROM main.presets p WHERE path=? AND EXISTS (SELECT 1 FROM "
            "main.tagMap t WHERE t.presetID=p.presetID AND tagID BETWEEN ? AND ?);");
        std::size_t count = 0;
        for (const auto& [folder, names] : namesByFolder) {
            const std::optional<DbPath> place = roots.toDatabasePath(folder);
            if (!place)
                continue;
            tagged.with(place->text(), lowest, highest);
            while (tagged.step())
                count += names.contains(
                    tagged.columnText(0) +
                    std::string(presetExtensionForKind(PresetFileKind(tagged.columnInt64(1)))));
        }
        return count;
    });
}

bool Database::removeTagRange(PresetID preset, TagID lowest, TagID highest) {
    rereadIfChanged(preset);
    return change([&] {
        AM_Sqlite::Statement(connection_,
                             "DELETE FROM main.tagMap WHERE presetID=? AND tagID>=? AND tagID<=?;")
            .run(preset, lowest, highest);
    });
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
