// Soundsets dropped on a real editor, which may close at any moment.
#include "soundsets/archives/AM_ArchiveReceiver.h"

#include "AM_Files/AM_DataFolder.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "Platform/AM_Input.h"
#include "SoundsetTest.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetSaving.h"
#include "presets/lists/PresetTagging.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"
#include "soundsets/archives/ArchiveTask.h"
#include "support/PeakMemory.h"
#include "support/TraceText.h"
#include "support/WaitFor.h"
#include "support/editor/EditorRig.h"

namespace AM_ArchiveReceiver_test {

class ArchiveReceiver : public SoundsetTest {
protected:
    explicit ArchiveReceiver(Edition edition = Edition::vantor1)
        : rig(Skin::page(), {.edition = edition, .files = shippedTags()}) {
        waitUntilIdle();
    }

    static Tree shippedTags() {
        Tree files;
        for (const char* name : {"Vantor-1_Presets.tags", "Vantor-1.nksmap"})
            files[std::string("Data/Scripts/") + name] = readText(VANTOR_SCRIPTS / Path(name));
        return files;
    }

    ModulePresetList& list() { return *ModulePresetList::find(rig.viewMan()); }
    void waitUntilIdle() {
        ASSERT_TRUE(rig.waitUntil([&] {
            return !rig.viewMan().transfers().isArchiveInstallRunning() &&
                   list().library().isDatabaseReady();
        }));
        rig.tick(2);
    }
    AM_DropAction drop(std::vector<Path> files, unsigned modifiers = 0) {
        rig.display().modifiers = modifiers;
        return rig.dropFiles({10, 10}, std::move(files));
    }
    // What the user reads before he lets go.
    std::string hover(const Path& file, unsigned keys = 0) {
        std::string text;
        rig.run([&] {
            AM_DragDrop::SessionCore& core = rig.viewMan().transfers().getDragCore();
            rig.viewMan().transfers().makeClipboardItems({&file, 1}, core.content);
            core.keys = keys;
            rig.viewMan().transfers().dragEntered();
            rig.viewMan().transfers().dragOver();
            text = core.description().text();
            rig.viewMan().transfers().dragExited();
            core.reset();
        });
        return text;
    }
    Texts boxes() {
        Texts titles;
        for (const AM_Dialog::Message& message : std::exchange(rig.user().messages, {}))
            titles.push_back(message.title);
        return titles;
    }

    EditorRig rig;
};

TEST_F(ArchiveReceiver, UpdatesLeaveTheCustomersTagsAndTextsOnASound) {
    const Path sounds = source / "Presets/Vantor-1/Pads";
    const Path pads = rig.dataFolder() / "UserPresets/Vantor-1/Pads";
    const auto release = [&](int revision, const std::string& body) {
        const PresetTexts warm{.bank = "Pads",
                               .author = "Ann",
                               .description = body,
                               .categories = "Pad:Choir",
                               .features = body,
                               .character = "Bright, Soft"};
        writeText(sounds / "Warm.qpf", warm.metaBlock() + "#AM=Vantor-1\n#cm=main\n//" + body);
        writeText(sounds / "Cold.qpf", preset(body));
        configure({{"revision", revision}});
        drop({source});
        waitUntilIdle();
    };
    release(1, "Mono");
    const AM_Presets::Database& database =
        *list().library().getDatabase(LibraryDatabase::Access::any);
    const auto tag = [&](const char* name) {
        return database.tagDescription().resolveTagPath(name).at(0);
    };
    const AM_Tags::TagID dark = tag("Dark");
    for (const AM_Tags::TagID chosen : {tag("Bass:Sub"), dark, tag("Glide")})
        list().tags().setCategoryTagForAll({pads / "Warm.qpf"}, chosen);
    list().tags().setPresetMetaValue({pads / "Warm.qpf"}, AM_Presets::MetaField::bank, "Tour");
    const std::string tagged = readText(pads / "Warm.qpf");

    // Twice, since an update must know its own file for the customer's.
    for (const auto& [revision, body, features] :
         {std::tuple(2, "Poly", "Mono, Poly, Glide"),
          std::tuple(3, "Chord", "Mono, Poly, Chord, Glide")}) {
        release(revision, body);
        const std::string text = readText(pads / "Warm.qpf");
        EXPECT_THAT(text, testing::EndsWith(std::string("//") + body));
        const auto texts = readPresetMeta(text).texts;
        const auto expect = [&](MetaText key, std::string_view value) {
            EXPECT_EQ(texts[static_cast<std::size_t>(key)].value_or(""), value);
        };
        expect(MetaText::bank, "Tour");
        expect(MetaText::author, "Ann");
        expect(MetaText::description, body);
        expect(MetaText::categories, "Bass:Sub, Pad:Choir");
        expect(MetaText::character, "Dark, Soft");
        expect(MetaText::features, features);
        EXPECT_EQ(readText(pads / "Cold.qpf"), readText(sounds / "Cold.qpf"));
        EXPECT_EQ(database.countTagged({pads / "Warm.qpf", pads / "Cold.qpf"}, dark, dark), 1u);
        EXPECT_EQ(namesOf(search(database, body)), (Texts{"Cold", "Warm"}));
    }
    const Tree backups = filesBelow(rig.dataFolder() / "Backups");
    EXPECT_EQ(backups.size(), 2u);
    EXPECT_EQ(std::ranges::count(std::views::values(backups), tagged), 1);

    const std::string kept = readText(pads / "Warm.qpf");
    release(4, "Chord");
    EXPECT_EQ(readText(pads / "Warm.qpf"), kept);
}

class SavedSounds : public ArchiveReceiver, public testing::WithParamInterface<Edition> {
protected:
    SavedSounds() : ArchiveReceiver(GetParam()) {}
};

TEST_F(ArchiveReceiver, ADroppedSoundsetAppearsInThePresetList) {
    const Path otherLibrary = rig.dataFolder() / "PresetDatabase/Vantor-5_Presets.presetsdb";
    writeText(otherLibrary, "");
    writeText(source / "Presets/Vantor-5/Pads/Wide.qpf", preset("wide", "Vantor-5"));
    configure({{"sub_product", {"Vantor-1", "Vantor-5"}}});
    EXPECT_EQ(drop({zip()}), AM_DropAction::copy) << "after a move the source would delete it";
    waitUntilIdle();
    EXPECT_EQ(list().shown().getDisplayedFolderPath().withForwardSlashes(), "/User/Pads");
    Texts names;
    for (const PresetListItem& item : list().shown().getDisplayedItems())
        names.push_back(item.key());
    EXPECT_EQ(names, (Texts{"Cold", "Warm"}));
    EXPECT_EQ(boxes(), Texts());
    EXPECT_TRUE(exists(Path(otherLibrary.native() + ".rescan"))) << "for its open editors";

    const Path edited = rig.dataFolder() / "UserPresets/Vantor-1/Pads/Warm.qpf";
    writeText(edited, preset("my own"));
    last_write_time(edited, last_write_time(edited) + std::chrono::seconds(5));
    writeText(rig.dataFolder() / "Tunefiles/Pads", "in the way");
    writeText(source / "Tunefiles/Pads/a.tun", "tuning");
    drop({source});
    waitUntilIdle();
    EXPECT_EQ(boxes(), (Texts{"Error During Installation!", "Installation completed"}));
}

TEST_P(SavedSounds, ArePackedInstalledAndRenewed) {
    const std::string edition = rig.viewMan().getProcessDescription().subProductName;
    rig.setText("PCore:MetaA", "Ann");
    rig.setText("PCore:MetaB", "Pads");
    const ModuleInfo* module =
        rig.viewInterface().findModuleIndex(GetParam() == Edition::vantor1M ? "VCF" : "Filter");
    auto& modulePresets = dynamic_cast<ModulePresetList&>(*rig.viewInterface().createPresetList(
        module->longName, module->shortName, PresetListKind::module, 32));
    const Path sounds = Path("UserPresets") / edition,
               modules = Path("Modules") / modulePresets.getFolderName() / "Mine.qpf";
    rig.run([&] {
        EXPECT_TRUE(list().saving().savePatch("Mine", {}));
        EXPECT_TRUE(modulePresets.saving().saveModulePreset("Mine"));
    });

    remove_all(source / "Presets");
    const Path sound = source / "Presets" / edition / "Pads/Mine.qpf";
    create_directories(sound.parent_path());
    create_directories((source / modules).parent_path());
    rename(rig.dataFolder() / sounds / "Mine.qpf", sound);
    rename(rig.dataFolder() / modules, source / modules);
    configure({{"sub_product", edition}});
    const auto packAndInstall = [&] {
        drop({source}, AM_Modifier::shift);
        waitUntilIdle();
        EXPECT_TRUE(exists(archive)) << readText(report);
        drop({archive});
        waitUntilIdle();
        EXPECT_EQ(readText(rig.dataFolder() / sounds / "Pads/Mine.qpf"), readText(sound));
        EXPECT_EQ(readText(rig.dataFolder() / modules), readText(source / modules));
    };
    packAndInstall();

    std::string text = readText(sound);
    writeText(sound, text.replace(text.find("'Ann'"), 5, "'Eve'"));
    rig.user().press("Replace");
    packAndInstall();
    EXPECT_EQ(boxes(), Texts{"File already exists"});
}

INSTANTIATE_TEST_SUITE_P(Editions, SavedSounds,
                         testing::Values(Edition::vantor1, Edition::vantor5, Edition::vantor1M));

TEST_F(ArchiveReceiver, SaysWhatADropWouldDo) {
    EXPECT_EQ(hover(zip()), "install 'Pads'");
    EXPECT_EQ(hover(archive, AM_DragDrop::Key::shift), "unpack 'Pads'");
    EXPECT_EQ(hover(source, AM_DragDrop::Key::shift), "pack 'Pads'");
    EXPECT_EQ(hover(source / "Presets"), "Not Allowed");
    ASSERT_TRUE(list().library().shareDatabase()->beginInstall());
    EXPECT_EQ(hover(archive), "blocked during preset scan");
    rig.run([&] { selectAndInstallSoundset(rig.viewMan()); });
    EXPECT_EQ(boxes(), Texts{"Error During Installation!"});
    list().library().shareDatabase()->endInstall();
    waitUntilIdle();

    configure({{"main_product", "Other"}, {"title", "Foreign"}});
    EXPECT_EQ(hover(source),
              "'Foreign' not compatible: soundset 'Foreign' product Other not compatible with "
              "product Vantor-1.");
    EXPECT_EQ(drop({archive, source}), AM_DropAction::none);

    resize_file(archive, file_size(archive) / 2);  // a download that was cut off
    EXPECT_EQ(hover(archive), "'Pads' not compatible: the file is damaged or incomplete");
}

TEST_F(ArchiveReceiver, NamesTheMistakeInADescription) {
    const auto reasonFor = [&](const char* config) {
        writeText(source / "config.json", config);
        return hover(source);
    };
    EXPECT_EQ(reasonFor("{\n\"type\": \"tolvane-soundset\",\n}"),
              "'Pads' not compatible: 'config.json' has a mistake in line 3 or just above it");
    EXPECT_EQ(reasonFor(R"({"type": "soundset", "main_product": "Vantor-1"})"),
              "'Pads' not compatible: 'config.json' has the type 'soundset' in place of "
              "'tolvane-soundset'");
    EXPECT_EQ(reasonFor(R"({"type": "tolvane-soundset"})"),
              "'Pads' not compatible: soundset 'Pads' hasn't required key 'main_product'.");
}

TEST_F(ArchiveReceiver, AHostileDescriptionTakesNoMemoryWhenItIsDragged) {
    inflate(source / "config.json", 200);
    zip();
    const PeakMemory memory;
    const auto isRefused = testing::StartsWith("'Pads' not compatible");
    EXPECT_THAT(hover(archive), isRefused);
    EXPECT_THAT(hover(source), isRefused);
    writeText(source / "config.json", std::string(1'000'000, '['));
    EXPECT_THAT(hover(source), isRefused);
    EXPECT_LT(memory.grownMegabytes(), 40);
}

TEST_F(ArchiveReceiver, AHostileListOfFilesIsReadOnlyWhenItIsInstalledAndNeverBeyondReason) {
    constexpr std::size_t longestName = 60'000, endRecord = 22;
    const auto zipWithList = [&](std::size_t numMegabytes) {
        Tree files = {{"Presets/Vantor-1/Pads/Warm.qpf", preset("warm")}};
        while (files.size() < numMegabytes * 1'000'000 / longestName)
            files["Other/" + std::to_string(files.size()) + std::string(longestName, 'x')] = "x";
        zipOf(files);
    };
    // Only the record for large files tells the list's length, as far from the end as can be.
    const auto moveListingToLargeRecord = [&] {
        const auto number = [](std::uint64_t value, std::size_t numBytes) {
            return std::string(reinterpret_cast<const char*>(&value), numBytes);
        };
        std::string text = readText(archive);
        std::string end = text.substr(text.size() - endRecord);
        text.resize(text.size() - endRecord);
        const std::size_t position = text.size();
        text += "PK\6\6" + number(44, 8) + number(45, 2) + number(45, 2) + number(0, 8);
        for (const std::size_t field : {8, 10})
            text += end.substr(field, 2) + number(0, 6);
        for (const std::size_t field : {12, 16})
            text += end.substr(field, 4) + number(0, 4);
        text += "PK\6\7" + number(0, 4) + number(position, 8) + number(1, 4);
        writeText(archive, text + end.replace(12, 4, number(100, 4)) + std::string(65'536, ' '));
    };
    const auto install = [&] {
        const PeakMemory memory;
        EXPECT_EQ(hover(archive), "install 'Pads'");
        EXPECT_LT(memory.grownMegabytes(), 10);
        drop({archive});
        waitUntilIdle();
        return std::exchange(rig.user().messages, {});
    };
    zipWithList(2);
    EXPECT_TRUE(install().empty());
    EXPECT_TRUE(exists(rig.dataFolder() / "UserPresets/Vantor-1/Pads/Warm.qpf"));

    const std::string bytes = readText(archive);
    std::ofstream file(archive, std::ios::app);
    for (int i = 0; i < 1000; ++i)  // each has the list read again
        file << bytes.substr(bytes.size() - endRecord);
    file.close();
    ASSERT_EQ(install().size(), 1u);

    std::string end = readText(zip());
    end.erase(0, end.size() - endRecord).replace(8, 4, "\xFF\xFF\xFF\xFF");  // 65,535 entries
    file.open(archive, std::ios::app);
    for (int i = 0; i < 2900; ++i)
        file << end;
    file.close();
    ASSERT_EQ(install().size(), 1u);

    zipWithList(20);
    moveListingToLargeRecord();
    ASSERT_EQ(install().size(), 1u);

    zipWithList(20);
    auto messages = install();
    drop({archive}, AM_Modifier::shift);  // unpacks
    waitUntilIdle();
    std::ranges::move(rig.user().messages, std::back_inserter(messages));
    ASSERT_EQ(std::exchange(rig.user().messages, {}).size(), 1u);
    for (const AM_Dialog::Message& message : messages)
        EXPECT_THAT(message.text, testing::HasSubstr("holds too many files"));

    configure({{"sub_product", "Vantor-5"}});
    zipWithList(2);
    ASSERT_EQ(install().size(), 1u);
}

TEST_F(ArchiveReceiver, TheCommandInstallsWhatIsPickedOrSaysWhyNot) {
    const auto command = [&] {
        rig.user().pick(zip());
        rig.run([&] { selectAndInstallSoundset(rig.viewMan()); });
        waitUntilIdle();
    };
    configure({{"sub_product", "Vantor-5"}});
    command();
    EXPECT_EQ(boxes(), Texts{"Error During Installation!"});
    configure({{"sub_product", "Vantor-1"}});
    command();
    EXPECT_EQ(list().shown().getDisplayedItems().size(), 2u);
}

TEST_F(ArchiveReceiver, WhileTheDataFolderIsMissingAnInstallSaysSo) {
    ASSERT_TRUE(writeDataPathToRegistry("Vantor-1", rig.dataFolder()));
    rename(rig.dataFolder(), rig.dataFolder().parent_path() / "away");
    drop({zip()});
    EXPECT_EQ(boxes(), Texts{"Data folder missing"});
    rig.user().pick(archive);
    rig.run([&] { selectAndInstallSoundset(rig.viewMan()); });
    EXPECT_EQ(boxes(), Texts{"Data folder missing"});
    EXPECT_FALSE(exists(rig.dataFolder()));
}

TEST_F(ArchiveReceiver, ShiftPacksAndUnpacksAndAsksBeforeReplacing) {
    const Tree packed = filesBelow(source);
    writeText(archive, "old");
    for (const std::string answer : {"Skip", "Replace"}) {
        rig.user().press(answer);
        drop({source}, AM_Modifier::shift);
        waitUntilIdle();
        EXPECT_EQ(readText(archive) == "old", answer == "Skip");
    }
    writeText(source / "Documentation/New.txt", "new");
    for (const std::string answer : {"Skip", "Replace"}) {
        rig.user().press(answer);
        drop({archive}, AM_Modifier::shift);
        waitUntilIdle();
        EXPECT_EQ(filesBelow(source) == packed, answer == "Replace");
    }
    EXPECT_EQ(boxes(), (Texts{"File already exists", "File already exists", "Error", "Error"}));
}

TEST_F(ArchiveReceiver, AQuestionOutlastsOtherDragsAndIsSkippedWhenTheEditorCloses) {
    const Tree before = filesBelow(source);
    rig.useRealPrompts();
    TraceText trace;
    drop({zipOf({{"a", "a"}})}, AM_Modifier::shift);
    ASSERT_TRUE(rig.waitUntil([&] { return rig.viewMan().prompts().getModal().isWaiting(); }));
    EXPECT_EQ(hover(archive), "Not Allowed");
    EXPECT_TRUE(rig.viewMan().transfers().isArchiveInstallRunning());
    rig.close();
    EXPECT_TRUE(waitFor([&] { return trace.take().find("already exists") != std::string::npos; }));
    EXPECT_EQ(filesBelow(source), before);
}

TEST_F(ArchiveReceiver, AnInstallOutlivesItsEditorAndTheNextOneTellsOfIt) {
    constexpr std::size_t numPresets = 300;
    writeText(rig.dataFolder() / "Documentation/Pads.txt", "mine");
    for (std::size_t i = 2; i < numPresets; ++i)
        writeText(source / "Presets/Vantor-1/Pads" / (std::to_string(i) + ".qpf"), preset(""));
    drop({source});
    rig.close();
    rig.open();
    EXPECT_TRUE(rig.waitUntil([&] {
        PresetFolder* pads = list().tree().findFolder(AM_Presets::DbPath("User/Pads"));
        return list().library().isDatabaseReady() && pads &&
               pads->getPresets().size() == numPresets;
    }));
    EXPECT_TRUE(rig.waitUntil([&] { return !rig.user().messages.empty(); }));
    EXPECT_EQ(boxes(), Texts{"Installation completed"});
}

TEST(ArchiveTask, AnAbandonedTaskGetsNoAnswerAndEndsEvenByAnException) {
    using namespace AM_FileArchive;
    const auto context = std::make_shared<PackThreadContext>();
    Task::abandon(std::make_unique<Task>(context, [context] {
        if (!context->mayReplace("Pads", "Error", "?"))
            throw std::runtime_error("skipped");
        context->progress->report("replaced");
    }));
    ASSERT_TRUE(waitFor([&] { return context->progress->isDone(); }));
    EXPECT_EQ(context->progress->getMessage(), "");
}

}  // namespace AM_ArchiveReceiver_test
