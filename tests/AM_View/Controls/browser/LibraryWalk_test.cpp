// Random walks of a musician through his library: whatever he does, a preset's file changes only
// when he saves or tags that sound, and keeps the notes and tags that he has given it.
#include "AM_View/Controls/browser/AM_View_PresetTagger.h"
#include "AM_View/Controls/browser/BrowserTest.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "presets/lists/CurrentPreset.h"
#include "presets/lists/LibraryFiles.h"
#include "support/Dice.h"
#include "support/ShippedData.h"

#include <set>

namespace LibraryWalk_test {

struct Preset {
    std::string texts;  // "notes [tags]"
    std::string sound;

    bool operator==(const Preset&) const = default;
    friend void PrintTo(const Preset& preset, std::ostream* out) {
        *out << preset.texts << " " << preset.sound;
    }
};
using Shelf = std::map<std::string, Preset>;  // by "User/Tour/Air.qpf"

class LibraryWalk : public BrowserTest, public testing::WithParamInterface<int> {
protected:
    LibraryWalk() {
        copyShipped("Modules", rig.dataFolder());
        for (const std::string file : {"User/Tour/Air.qpf", "User/Live/Air.qpf", "User/Breeze.qpf"})
            add(file, 50, {"", "Me", file, "", "", "Glide"});
        browse();
        shelf_ = readShelf();
    }

    // What he does, or others do. Each step says which files may change by it.
    using Step = void (LibraryWalk::*)();
    static const std::vector<Step> steps;

    void loadPreset() {
        const std::string file = anyFile();
        ASSERT_TRUE(load(file));
        expectChange("");
        noteHis(file);
    }
    void loadByTag() {
        show("Tags/Features/Glide");
        rig.tick();
        const auto& items = list().shown().getDisplayedItems();
        if (items.empty())
            return;
        rig.click(selector().getItemRect(dice_.below(items.size())).centre());
        expectChange("");
        noteHis(ownFile());
    }
    void turnKnob() {
        setSound(static_cast<float>(10 + dice_.below(80)));
        expectChange("");
    }
    void chooseEffect() {
        expectSameTexts([&] {
            rig.click("Text Effects");
            rig.click("Devava presets");
            rig.click(selector("_ModulePresets").getItemRect(0).centre());
            rig.click("Devava presets");
            rig.click("Browse presets");
        });
    }
    void undo() {
        const unsigned redo = dice_.oneIn(3) ? AM_Modifier::shift : 0;
        expectSameTexts([&] { rig.key('z', AM_Modifier::alt | redo); });
    }
    void restore() {
        expectSameTexts([&] { rig.click("_RestoreButton"); });
    }
    // Where he is asked, he thinks better of it.
    void quickSave() {
        const Shelf before = shelf_;
        rig.click("Save", AM_Modifier::alt);
        if (!boxes().empty())
            return expectChange("");
        const std::string saved = ownFile();
        expectChange(saved);
        if (before.contains(saved)) {
            EXPECT_TRUE(his_.contains({saved, before.at(saved).sound})) << saved;
            EXPECT_EQ(shelf_.at(saved).texts, before.at(saved).texts);
        }
        noteHis(saved);
    }
    void saveAs() {
        const std::string notes = "note " + std::to_string(++count_);
        const std::string name =
            dice_.oneIn(3) ? "New " + std::to_string(count_) : list().current().getCurrentName();
        rig.user().duringDialog = [&] {
            if (!rig.user().messages.empty())
                rig.user().press("Overwrite");
        };
        rig.user().answerDialog("Save", {{"NameText", name}, {"DescriptionText", notes}});
        rig.click("Save");
        boxes();
        rig.user().duringDialog = {};
        expectChange(ownFile());
        EXPECT_TRUE(shelf_[ownFile()].texts.starts_with(notes + " ["));
        noteHis(ownFile());
    }
    void tag() {
        if (!rig.control("TagPane").isVisible())
            rig.click("Edit tags");
        const std::string before = texts(), own = ownFile();
        auto& tagger = rig.control<AM_View_PresetTagger>("Features tagger");
        rig.click(tagger.findCell(dice_.oneIn(2) ? "Mono" : "Glide").value().centre());
        expectChange(own);
        EXPECT_NE(texts(), before);
    }
    // As it is now or was once, in a new editor or in the open one.
    void openProject() {
        projects_.push_back(rig.player().engine.states().getStateInfo());
        const bool closes = dice_.oneIn(2);
        if (closes)
            rig.close();
        rig.player().engine.states().setStateInfo(dice_.pick(projects_), LoadMode::fullState);
        if (closes)
            browse();
        expectChange("");
    }
    void renamePreset() {
        const std::string file = anyFile(), own = ownFile();
        const std::string name = "Name " + std::to_string(++count_);
        const PresetListItem::Data preset = record(file);
        rig.run([&] { list().files().renamePreset(preset, name); });
        const std::string renamed = Path(file).replace_filename(name + ".qpf");
        shelf_[renamed] = shelf_[file];
        shelf_.erase(file);
        expectChange("");
        if (own == file) {
            EXPECT_EQ(ownFile(), renamed);
        }
        if (his_.contains({file, shelf_[renamed].sound}))
            noteHis(renamed);
    }
    void trash() {
        constexpr std::size_t fewest = 5;
        const std::string file = anyFile();
        if (shelf_.size() < fewest)
            return;
        rig.run([&] { list().files().moveToTrash({path(file)}); });
        shelf_.erase(file);
        expectChange("");
    }
    // Another program moves one, copies it, or puts a stranger's in its place.
    void meddle() {
        const std::string file = anyFile();
        const Path target = path("User/Backup") / Path(file).filename();
        create_directories(target.parent_path());
        const int deed = dice_.below(3);
        if (deed == 0)
            add(file, 5, {"", "Stranger", "theirs " + std::to_string(++count_)});
        else if (!exists(target))
            deed == 1 ? rename(path(file), target) : copy(path(file), target);
        rescan();
        shelf_ = readShelf();
        expectChange("");
    }

    Dice dice_{GetParam()};

private:
    Shelf readShelf() {
        Shelf shelf;
        for (const std::string root : {"Local", "User"}) {
            for (const std::string& file : filesBelow(path(root))) {
                if (!file.ends_with(".qpf"))
                    continue;
                const std::string preset = readText(path(root) / file);
                const auto meta = readPresetMeta(preset).texts;
                const auto read = [&](MetaText text) {
                    return meta[static_cast<size_t>(text)].value_or("");
                };
                shelf[root + "/" + file] = {
                    read(MetaText::description) + " [" + read(MetaText::features) + "]",
                    preset.substr(preset.find("Reso="), 7)};
            }
        }
        return shelf;
    }
    // Often that of the sound that plays.
    std::string anyFile() {
        const std::string own = ownFile();
        return !own.empty() && dice_.oneIn(2)
                   ? own
                   : std::next(shelf_.begin(), dice_.below(shelf_.size()))->first;
    }
    // Empty while the sound has none.
    std::string ownFile() {
        rig.tick(2);
        const CurrentPreset& current = list().current();
        const std::string folder = current.getCurrentPreset().folder.withForwardSlashes();
        return current.getOwnFile() ? folder.substr(1) + "/" + current.getCurrentName() + ".qpf"
                                    : "";
    }
    void noteHis(const std::string& file) { his_.emplace(file, shelf_.at(file).sound); }
    std::string texts() {
        return rig.getText("PCore:MetaD") + " [" + rig.getText("PCore:MetaF") + "]";
    }

    // Of that file, if at all. The instrument has the texts of the sound's own.
    void expectChange(const std::string& file) {
        const std::string own = ownFile();
        const Shelf now = readShelf();
        if (now.contains(file))
            shelf_[file] = now.at(file);
        EXPECT_EQ(now, shelf_);
        if (!own.empty()) {
            EXPECT_EQ(now.at(own).texts, texts());
        }
    }
    // Unless another preset's sound has come.
    void expectSameTexts(const std::function<void()>& change) {
        const std::string own = ownFile(), before = texts();
        change();
        expectChange("");
        if (!own.empty() && ownFile() == own) {
            EXPECT_EQ(texts(), before);
        }
    }

    Shelf shelf_;  // as it should be
    std::set<std::pair<std::string, std::string>>
        his_;  // files with sounds that he loaded or saved
    std::vector<std::string> projects_;
    int count_ = 0;
};

const std::vector<LibraryWalk::Step> LibraryWalk::steps = {
    &LibraryWalk::loadPreset,   &LibraryWalk::loadByTag, &LibraryWalk::turnKnob,
    &LibraryWalk::chooseEffect, &LibraryWalk::undo,      &LibraryWalk::undo,
    &LibraryWalk::restore,      &LibraryWalk::quickSave, &LibraryWalk::quickSave,
    &LibraryWalk::saveAs,       &LibraryWalk::tag,       &LibraryWalk::openProject,
    &LibraryWalk::renamePreset, &LibraryWalk::trash,     &LibraryWalk::meddle};

TEST_P(LibraryWalk, LosesNothing) {
    std::string taken = "steps";
    for (int count = 0; count < 20 && !HasFailure(); ++count) {
        const int step = dice_.below(steps.size());
        taken += " " + std::to_string(step);
        SCOPED_TRACE(taken);
        (this->*steps[static_cast<std::size_t>(step)])();
    }
}

INSTANTIATE_TEST_SUITE_P(Musicians, LibraryWalk, testing::Range(0, 20));

}  // namespace LibraryWalk_test
