// Tags by dropping, and the queries of the folders below "Tags".
#include "presets/folders/PresetTagFolders.h"

#include "presets/folders/PresetDrop.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetTagging.h"
#include "presets/lists/PresetTree.h"

#include <limits>

namespace {

std::size_t countTagged(const ModulePresetList& list, const PresetFolder::Paths& files,
                        AM_Presets::TagID lowest, AM_Presets::TagID highest) {
    const AM_Presets::Database* database =
        list.library().getDatabase(LibraryDatabase::Access::read);
    return database ? database->countTagged(files, lowest, highest) : 0;
}

PresetFolder::Paths droppedNativePresets(AM_DragDrop::Session& session, ModulePresetList& list) {
    return PresetDrop(session, list, PresetDrop::Formats::native).collectPresetPaths();
}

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
    using AM_Clipboard::Operation::addTag;
    using AM_Clipboard::Operation::assign;
    const Paths presets = droppedNativePresets(session, list_);
    if (presets.empty())
        return {};
    const std::size_t tagged = countTagged(list_, presets, tag_, tag_);
    if (tagged == presets.size())
        return refuseDrop(list_.prompts().text(
            tagged == 1 ? "Preset has already Tag {tagName}" : "Presets have already Tag {tagName}",
            {{"tagName", getNameRef()}}));

    const bool wantsChange =
        (session.keys() & AM_DragDrop::Key::control) || !(session.allowedOperations() & addTag);
    const bool changes = tagged == 0 && wantsChange && (session.allowedOperations() & assign);
    return offerDrop(
        session, presets.size() - tagged, changes ? assign : addTag,
        list_.prompts().text(changes ? "Change Tag To {tagName}" : "Add Tag {tagName}"), "tagName",
        getNameRef());
}

PresetFolder::Paths PresetTagFolder::performDrop(AM_DragDrop::Session& session) {
    const Paths presets = droppedNativePresets(session, list_);
    list_.tags().setCategoryTagForAll(presets, tag_,
                                      session.chosenOperation() == AM_Clipboard::Operation::assign);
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
    const std::size_t tagged =
        countTagged(list_, droppedNativePresets(session, list_), AM_Presets::firstDescriptionTag,
                    std::numeric_limits<AM_Presets::TagID>::max());
    if (tagged == 0)
        return {};
    return offerDrop(session, tagged, AM_Clipboard::Operation::assign,
                     list_.prompts().text("Remove All Tags"));
}

PresetFolder::Paths PresetUntaggedFolder::performDrop(AM_DragDrop::Session& session) {
    const Paths presets = droppedNativePresets(session, list_);
    list_.tags().clearTags(presets, AM_Presets::firstDescriptionTag,
                           std::numeric_limits<AM_Presets::TagID>::max());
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
