// Puts list and count statements together from their conditions.
#include "presets/basics/PresetQueries.h"

#include "presets/basics/AM_Sqlite.h"

#include <fmt/ranges.h>

namespace AM_Presets {

namespace {

std::string presetsWithMarks() {
    return fmt::format(
        "main.presets p LEFT JOIN main.tagMap m ON m.presetID = p.presetID AND m.tagID < {}",
        firstDescriptionTag);
}

std::string carriersOf(const std::vector<TagID>& tags) {
    return fmt::format("SELECT tm.presetID FROM main.tagMap tm WHERE tm.tagID IN ({})",
                       fmt::join(tags, ","));
}

}  // namespace

std::string buildPathCondition(const DbPath& folder, std::string_view column) {
    if (folder.isRoot())
        return fmt::format(R"({} GLOB '\*')", column);
    return fmt::format(R"(({0} GLOB '{1}\*' OR {0} = '{2}'))", column,
                       AM_Sqlite::escapeGlob(folder.text()),
                       AM_Sqlite::escapeQuotes(folder.text()));
}

std::string buildTaggedPresetsQuery(TagID tag, bool showJunk, const FolderLimit& folder) {
    return PresetSelection(showJunk, folder).withAnyTag({tag}).list();
}

std::string buildTaggedPresetsCountQuery(TagID tag, bool showJunk, const FolderLimit& folder) {
    return PresetSelection(showJunk, folder).withAnyTag({tag}).countPresets();
}

std::string buildFolderPresetsQuery(std::string_view extraCondition, bool showJunk,
                                    const FolderLimit& folder) {
    return PresetSelection(showJunk, folder).where(extraCondition).list();
}

std::string buildFolderPresetsCountQuery(std::string_view extraCondition, bool showJunk,
                                         const FolderLimit& folder) {
    return PresetSelection(showJunk, folder).where(extraCondition).countRows();
}

std::string buildDuplicateNamesQuery(const FolderLimit& folder) {
    return PresetSelection(true, folder).withDuplicateName().list();
}

std::string buildDuplicateNamesCountQuery(const FolderLimit& folder) {
    return PresetSelection(true, folder).withDuplicateName().countPresets();
}

// It leaps through the column's index from one value to the next, where DISTINCT reads every row.
// BETWEEN says nothing new, but lets it leap to the folder as well.
std::string buildValuesQuery(std::string_view column, const DbPath& folder) {
    return fmt::format(
        "WITH RECURSIVE found(value) AS (SELECT '' UNION ALL "
        "SELECT (SELECT MIN({0}) FROM main.presets WHERE {0} > value) FROM found "
        "WHERE value IS NOT NULL) "
        "SELECT value FROM found WHERE value <> '' "
        "AND EXISTS (SELECT 1 FROM main.presets WHERE {0} = value AND {1} "
        "AND path BETWEEN '{2}' AND '{2}' || CHAR(0x10FFFF)) "
        "ORDER BY value COLLATE NOCASE, value;",
        column, buildPathCondition(folder, "path"), AM_Sqlite::escapeQuotes(folder.text()));
}

PresetSelection::PresetSelection(bool showJunk, const FolderLimit& folder) {
    if (folder && !folder->isRoot())
        where(buildPathCondition(*folder, "p.path"));
    if (!showJunk)
        withoutTags({junkMark});
}

PresetSelection& PresetSelection::where(std::string_view condition) {
    if (!condition.empty())
        conditions_.push_back(fmt::format("({})", condition));
    return *this;
}

PresetSelection& PresetSelection::withAnyTag(const std::vector<TagID>& tags) {
    return tags.empty() ? *this : where(fmt::format("p.presetID IN ({})", carriersOf(tags)));
}

PresetSelection& PresetSelection::withAllTags(const std::vector<TagID>& tags) {
    // One condition for each tag, so that a row that is stored twice can't stand in for another.
    for (const TagID tag : tags)
        where(
            fmt::format("EXISTS (SELECT 1 FROM main.tagMap tm WHERE tm.presetID = p.presetID "
                        "AND tm.tagID = {})",
                        tag));
    return *this;
}

PresetSelection& PresetSelection::withoutTags(const std::vector<TagID>& tags) {
    return tags.empty() ? *this : where(fmt::format("p.presetID NOT IN ({})", carriersOf(tags)));
}

PresetSelection& PresetSelection::withDuplicateName() {
    return where("p.name IN (SELECT name FROM main.presets GROUP BY name HAVING COUNT(name) > 1)");
}

std::string PresetSelection::conditions() const {
    return conditions_.empty() ? "1" : fmt::format("{}", fmt::join(conditions_, " AND "));
}

std::string PresetSelection::list() const {
    return fmt::format("SELECT p.presetID, p.name, p.path, p.format, m.tagID FROM {} WHERE {}",
                       presetsWithMarks(), conditions());
}

std::string PresetSelection::countPresets() const {
    return "SELECT COUNT(*) FROM main.presets p WHERE " + conditions();
}

std::string PresetSelection::countRows() const {
    return fmt::format("SELECT COUNT(*) FROM {} WHERE {}", presetsWithMarks(), conditions());
}

}  // namespace AM_Presets
