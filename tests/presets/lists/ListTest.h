// What the lists' tests share: an editor over a small library, whose sounds differ in one value.
#pragma once

#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "presets/folders/PresetFolderWithCountInName.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetLoading.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"
#include "support/EditionPlayer.h"
#include "support/PresetLibrary.h"
#include "support/editor/EditorRig.h"
#include "support/editor/ScriptedPrompter.h"

#include <gmock/gmock.h>

class ListTest : public testing::Test {
protected:
    using Path = std::filesystem::path;
    using Texts = std::vector<std::string>;
    using DbPath = AM_Presets::DbPath;

    explicit ListTest(const std::optional<std::string>& skin = Skin::page())
        : rig(skin, {.opens = false}) {
        for (const auto& file : std::filesystem::directory_iterator(VANTOR_SCRIPTS))
            if (file.path().extension() != ".txt" && file.is_regular_file())
                writeText(rig.dataFolder() / "Data/Scripts" / file.path().filename(),
                          readText(file));
        add("Local/Bass/Deep.qpf", 10, {"Core", "Ann", "low", "", "Bass:Sub", "Mono", "Dark"});
        add("Local/Bass/Wire.qpf", 20, {"Core", "Bo", "", "", "Bass:Bass"});
        add("Local/Bassline/Run.qpf", 30, {"Extra", "Cy"});
        add("User/Mine.qpf", 40, {"", "Ann"});
    }

    // "User/Bass/Deep.qpf"
    Path path(std::string_view item) const {
        const DbPath place(item);
        const bool isUsers = place.isWithin(DbPath("User"));
        const Path root = rig.dataFolder() / (isUsers ? "UserPresets" : "Presets") / "Vantor-1";
        const std::size_t slash = item.find('/');
        return slash == item.npos ? root : root / item.substr(slash + 1);
    }
    std::string stateWith(float sound) {
        const float before = this->sound();
        setSound(sound);
        const std::string state = rig.player().engine.states().getStateInfo();
        setSound(before);
        return std::string(readPresetMeta(state).body);
    }
    Path add(std::string_view file, float sound, const PresetTexts& texts = {}) {
        writeText(path(file), texts.metaBlock() + stateWith(sound));
        return path(file);
    }
    float sound() { return rig.get("Filter:Reso"); }
    void setSound(float value) { rig.set("Filter:Reso", value); }

    void open() {
        rig.open();
        waitUntilReady();
    }
    void waitUntilReady() {
        ASSERT_TRUE(rig.waitUntil([&] { return list().library().isDatabaseReady(); }));
        rig.tick();
    }
    void rescan() {
        list().library().rescanPresets();
        waitUntilReady();
    }
    // As another program does.
    std::unique_ptr<AM_Presets::Database> openLibraryAgain() {
        const Path scripts = rig.dataFolder() / "Data/Scripts";
        auto library =
            std::make_unique<AM_Presets::Database>(list().library().shareDatabase()->file());
        for (const char* root : {"Local", "User"})
            library->addRootFolder(DbPath(root), path(root));
        library->initialize(scripts / "Vantor-1_Presets.tags", scripts / "Vantor-1.nksmap", false);
        PresetLibrary::tickUntilReady(*library);
        return library;
    }
    ModulePresetList& list() { return *ModulePresetList::find(rig.viewMan()); }
    PresetFolder& folder(std::string_view place) {
        if (PresetFolder* found = list().tree().findFolder(DbPath(place)))
            return *found;
        throw std::runtime_error("the tree has no folder " + std::string(place));
    }
    void show(std::string_view place) { list().shown().showFolder(folder(place)); }
    std::string shown() { return list().shown().getDisplayedFolderPath().withForwardSlashes(); }
    bool load(std::string_view file) { return list().loading().loadDroppedPreset(path(file)); }
    PresetListItem::Data record(std::string_view file) {
        show(DbPath(file).parent().text());
        return list().shown().findDisplayedItem(path(file))->data();
    }

    // "Deep", or "Deep=3" with a mark.
    static Texts keysOf(const std::vector<PresetListItem>& items) {
        Texts keys;
        for (const PresetListItem& item : items)
            keys.push_back(item.key() +
                           (item.data().tagID < 0 ? "" : '=' + std::to_string(item.data().tagID)));
        return keys;
    }
    Texts in(std::string_view place) { return keysOf(folder(place).getPresets()); }
    Texts subFolders(std::string_view place) {
        Texts labels;
        for (const auto& child : folder(place).getSubFolders())
            labels.push_back(child->getLabel());
        return labels;
    }
    // All files below the directory, hidden ones too.
    static Texts filesBelow(const Path& directory) {
        Texts files;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(directory))
            if (!entry.is_directory())
                files.push_back(entry.path().lexically_relative(directory));
        std::ranges::sort(files);
        return files;
    }
    // The titles of the boxes that were shown since the last call.
    Texts boxes() {
        rig.tick(2);
        Texts titles;
        for (const AM_Dialog::Message& message : std::exchange(rig.user().messages, {}))
            titles.push_back(message.title);
        return titles;
    }

    // A drag, as the editor's core keeps it.
    struct Drag {
        AM_DragDrop::SessionCore core;
        AM_DragDrop::Session session{core};
    };
    std::unique_ptr<Drag> dragOf(const Texts& files) {
        auto drag = std::make_unique<Drag>();
        std::vector<Path> paths;
        for (const std::string& file : files)
            paths.push_back(file.starts_with('/') ? Path(file) : path(file));
        rig.viewMan().transfers().makeClipboardItems(paths, drag->core.content);
        drag->core.content.setAllowedOperations(~0u);
        return drag;
    }
    std::unique_ptr<Drag> dragOf(PresetFolder& source,
                                 FolderDragMode mode = FolderDragMode::plain) {
        auto drag = std::make_unique<Drag>();
        source.addToClipboard(drag->core.content, mode);
        drag->core.content.setAllowedOperations(source.getDragOperations(mode));
        return drag;
    }
    // Gives what the user was told before he let go.
    std::string drop(const std::unique_ptr<Drag>& drag, std::string_view place, unsigned keys = 0) {
        drag->core.keys = keys;
        AM_DragDrop::DropDescription description;
        do
            description = folder(place).getDropDescription(drag->session);
        while (description.isProvisional);
        if (description.operation != AM_Clipboard::Operation::none)
            rig.run([&] { folder(place).performDrop(drag->session); });
        while (rig.viewMan().prompts().getModal().isWaiting())
            rig.tick();
        return description.text();
    }

    EditorRig rig;
};
