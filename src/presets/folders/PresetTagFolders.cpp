// Tags by dropping, and the queries of the folders below "Tags".
#include "presets/folders/PresetTagFolders.h"

#include "presets/folders/PresetDrop.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetTagging.h"
#include "presets/lists/PresetTree.h"

#include <limits>

namespace {

constexpr PresetDrop::TagRange allTags = {AM_Presets::firstDescriptionTag,
                                          std::numeric_limits<AM_Presets::TagID>::max()};

}  // namespace

PresetTagFolder::PresetTagFolder(ModulePresetList& list, std::string name, AM_Presets::TagID tag)
    : PresetFolderWithCountInName(list, std::move(name), {std::string(AM_Presets::tagsFolderIcon)}),
      tag_(tag) {}

PresetQuery PresetTagFolder::getQuery() const {
    return PresetQuery::of(shownPresets().withAnyTag({tag_}));
}

std::vector<PresetFolder*> PresetTagFolder::getVisibleChildren() const {
    std::vector<PresetFolder*> children = PresetFolder::getVisibleChildren();
    std::erase_if(children, std::not_fn(&PresetFolder::hasContent));
    return children;
}

std::string PresetTagFolder::getRemoveMarkText() const {
    return list_.prompts().text("Remove Tag '{tagName}'", {{"tagName", getNameRef()}});
}

void PresetTagFolder::removeMarkFromPresets(const Paths& presets) {
    list_.tags().clearTags(presets, tag_, tag_);
}

AM_DragDrop::DropDescription PresetTagFolder::describeDrop(AM_DragDrop::Session& session) {
    const PresetDrop drop(session, list_, PresetDrop::Formats::native);
    if (drop.count() == 0)
        return {};
    return drop.describe(session, {tag_, tag_}, [&session, this](const PresetDrop::Counts& counts) {
        return describeTagging(session, counts.presets, counts.tagged);
    });
}

AM_DragDrop::DropDescription PresetTagFolder::describeTagging(const AM_DragDrop::Session& session,
                                                              std::size_t presets,
                                                              std::size_t tagged) const {
    using AM_Clipboard::Operation::addTag;
    using AM_Clipboard::Operation::assign;
    if (presets == 0)
        return {};
    if (tagged == presets)
        return refuseDrop(list_.prompts().text(
            tagged == 1 ? "Preset has already Tag {tagName}" : "Presets have already Tag {tagName}",
            {{"tagName", getNameRef()}}));

    const bool wantsChange =
        (session.keys() & AM_DragDrop::Key::control) || !(session.allowedOperations() & addTag);
    const bool changes = tagged == 0 && wantsChange && (session.allowedOperations() & assign);
    return offerDrop(
        session, presets - tagged, changes ? assign : addTag,
        list_.prompts().text(changes ? "Change Tag To {tagName}" : "Add Tag {tagName}"), "tagName",
        getNameRef());
}

PresetFolder::Paths PresetTagFolder::performDrop(AM_DragDrop::Session& session) {
    const bool changes = session.chosenOperation() == AM_Clipboard::Operation::assign;
    const Paths presets =
        PresetDrop(session, list_, PresetDrop::Formats::native).collectPresetPaths();
    list_.tags().setCategoryTagForAll(presets, tag_, changes);
    return presets;
}

PresetUntaggedFolder::PresetUntaggedFolder(ModulePresetList& list)
    : PresetFolderWithCountInName(list, std::string(AM_Presets::noTagsName),
                                  {"BrowserIcon-UntaggedFolder"}) {}

PresetQuery PresetUntaggedFolder::getQuery() const {
    return PresetQuery::of(
        shownPresets().where("NOT EXISTS (SELECT 1 FROM main.tagMap tm WHERE tm.presetID = "
                             "p.presetID AND tm.tagID > 19999)"));
}

AM_DragDrop::DropDescription PresetUntaggedFolder::describeDrop(AM_DragDrop::Session& session) {
    const PresetDrop drop(session, list_, PresetDrop::Formats::native);
    if (drop.count() == 0)
        return {};
    return drop.describe(session, allTags, [&session, this](const PresetDrop::Counts& counts) {
        return counts.tagged == 0
                   ? AM_DragDrop::DropDescription()
                   : offerDrop(session, counts.tagged, AM_Clipboard::Operation::assign,
                               list_.prompts().text("Remove All Tags"));
    });
}

PresetFolder::Paths PresetUntaggedFolder::performDrop(AM_DragDrop::Session& session) {
    const Paths presets =
        PresetDrop(session, list_, PresetDrop::Formats::native).collectPresetPaths();
    list_.tags().clearTags(presets, allTags.lowest, allTags.highest);
    return presets;
}

PresetDoubleNameFolder::PresetDoubleNameFolder(ModulePresetList& list)
    : PresetFolderWithCountInName(
          list, "Duplicate Names",
          {"BrowserIcon-SearchFolder", true, &AM_Presets::Preferences::hideDuplicateNamesFolder}) {}

PresetQuery PresetDoubleNameFolder::getQuery() const {
    const DbPath& top = list_.tree().getDisplayRootPath();
    return {AM_Presets::buildDuplicateNamesQuery(top),
            AM_Presets::buildDuplicateNamesCountQuery(top)};
}
