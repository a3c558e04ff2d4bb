// The wavetable selector on the test product.
#include "AM_View/ControlsForThemes/wavetable/AM_View_WavetableSelector.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "presets/basics/PresetMessages.h"
#include "support/editor/ControlChecks.h"
#include "support/gallery/GalleryRig.h"

#include <fstream>

// Puts a folder of empty files on disk, opens the selector on it and compares its menu, its two
// lines of text and the file reference it writes. SelectorRig plays both sides: choose and step
// act as the user, while report writes the record and the meter as the module would. The files
// need no content, since the tests look at names and paths.
extern const GalleryFamily wavetableFamily;

namespace WavetableSelector_test {

using testing::ElementsAre;
using Names = std::vector<std::string>;

// Mixes upper and lower case, a name outside ASCII, two names that differ in case alone, a nested
// folder, and a folder without a wavetable.
const Names collection{"b.wav",
                       "A.WAV",
                       "é.wav",
                       "Z.zrm",
                       "a.Wav",
                       "Empty/notes.txt",
                       "Factory/Formant.zrm",
                       "Factory/Deep/Sub.wav",
                       "Pads/One.wav",
                       "Pads/Two.wav"};

class SelectorRig : public GalleryRig {
public:
    explicit SelectorRig(const Names& files = collection)
        : GalleryRig(wavetableFamily, with(files)) {}

    std::filesystem::path folder() const { return dataFolder() / "Wavetables"; }
    FileReference record() { return getRecord<FileReference>("WaveOsc:Table"); }
    std::string path() { return record().path; }
    std::string text() {
        const auto& shown = control<AM_View_WavetableSelector>("Wavetable").getDisplayText();
        return shown.upperLine + " | " + shown.lowerLine;
    }

    // As a module that has loaded it.
    void report(const FileReference& reference) {
        // The meter leaves 1.0 first, so that the last write is a change even after an earlier
        // report. The record is in place by then.
        setMeter("WaveOsc:Loaded", 0.5f);
        setRecord("WaveOsc:Table", reference);
        setMeter("WaveOsc:Loaded", 1.0f);
    }
    void choose(const std::string& entry, const RigSpot& spot = "Wavetable") {
        user().choose(entry);
        click(spot);
    }
    Names menu(const RigSpot& spot = "Wavetable") {
        click(spot);
        return user().menuLines();
    }
    // Reads the path after a wait, so that a write that comes later than the click is seen as
    // well.
    std::string step(const char* button) {
        click(button);
        wait(500);
        return path();
    }

private:
    // Static because it runs to build the argument of the base class, before this object's own
    // part exists.
    static RigOptions with(const Names& files) {
        RigOptions options;
        for (const std::string& file : files)
            options.files["Wavetables/" + file] = "";
        return options;
    }
};

TEST(WavetableSelector, ItsMenuIsTheFolderAndAChoiceCanBeUndone) {
    SelectorRig rig;
    // Files of the top folder come first, sorted without regard to case, then folder by folder. Of
    // A.WAV and a.Wav one is listed, and the folder holding nothing but notes.txt is missing.
    EXPECT_THAT(rig.menu(),
                ElementsAre("A.WAV", "b.wav", "Z.zrm", "é.wav", "Factory/Formant.zrm [x]",
                            "Factory/Deep/Sub.wav", "Pads/One.wav", "Pads/Two.wav", "-",
                            "Refresh Wavetables", "Show in File Manager", "Unload Current"));
    const auto before = rig.snapshot();
    rig.choose("Pads/Two.wav");
    // Compares the whole record byte for byte, so what follows the path in it must match a fresh
    // reference too.
    EXPECT_EQ(rig.getBytes("WaveOsc:Table"),
              bytesOf(FileReference{.path = "Pads/Two.wav", .status = 2}));
    EXPECT_EQ(rig.text(), "Pads | Two.wav");
    EXPECT_FALSE(rig.snapshot() == before);
    EXPECT_TRUE(rig.isPictureCurrent());
    rig.undo();
    EXPECT_EQ(rig.path(), "Factory/Formant.zrm");
    EXPECT_EQ(rig.text(), "Factory | Formant.zrm");

    rig.choose("Unload Current");
    EXPECT_EQ(rig.record().source, 4u);
    EXPECT_EQ(rig.text(), "Click here to | Browse Wavetables");
    // With nothing loaded, the entry for unloading is gone and the one before it is last.
    EXPECT_EQ(rig.menu().back(), "Show in File Manager");
}

TEST(WavetableSelector, StepsThroughFilesAndFoldersAndWraps) {
    SelectorRig rig;
    // Next Table runs on across folders and wraps from the last file to A.WAV. Prev Folder enters
    // a folder at its end: from Factory it lands on é.wav, the last file of the top folder.
    const std::pair<const char*, const char*> steps[] = {
        {"Next Folder", "Factory/Deep/Sub.wav"}, {"Next Table", "Pads/One.wav"},
        {"Next Table", "Pads/Two.wav"},          {"Next Table", "A.WAV"},
        {"Prev Table", "Pads/Two.wav"},          {"Prev Folder", "Factory/Deep/Sub.wav"},
        {"Prev Folder", "Factory/Formant.zrm"},  {"Prev Folder", "é.wav"}};
    for (const auto& [button, path] : steps)
        EXPECT_EQ(rig.step(button), path) << button;
    // The eight clicks make one undo step, which leads back to the file loaded at the start.
    rig.undo();
    EXPECT_EQ(rig.path(), "Factory/Formant.zrm");

    rig.report({});
    EXPECT_EQ(rig.step("Next Table"), "Factory/Formant.zrm");
}

TEST(WavetableSelector, ShowsWhatTheModuleReports) {
    SelectorRig rig;
    const std::pair<FileReference, std::string> cases[] = {
        {{.path = "Pads\\One.wav", .status = 2}, "Pads | One.wav"},
        {{.path = "Gone.wav", .status = 0}, "File Not Found | Gone.wav"},
        {{.path = "Gone.wav", .status = 6}, "Embedded in Preset | Gone.wav"},
        {{.status = 2}, "<empty> | Factory"},
        {{.path = "sin(pi*2*phase) + sin(pi*4*phase)", .source = 3},
         "<formula> | sin(pi*2*phase) + si..."},
        {{.path = "../Wavetables/b.wav", .status = 2}, "File Not Found | Factory"},
        {{.path = "/etc/passwd", .status = 2}, "File Not Found | Factory"}};
    for (const auto& [record, text] : cases) {
        rig.report(record);
        EXPECT_EQ(rig.text(), text);
    }
}

TEST(WavetableSelector, ALargeCollectionListsFoldersAboveAndFilesBelow) {
    Names files;
    // Makes 120 folders with one file each. Numbers of three digits sort alike as text and as
    // numbers, so 100 comes first.
    for (int i = 100; i < 220; ++i)
        files.push_back(std::to_string(i) + "/Wave.wav");
    SelectorRig rig(files);
    // At 120 files the menu is still one list of full paths. The file added below makes 121, and
    // folders and files then get menus of their own.
    EXPECT_EQ(rig.menu().front(), "100/Wave.wav");

    create_directory(rig.folder() / "New");
    // The unnamed stream creates an empty file and closes it at the end of the statement; the
    // directory has to exist before that.
    std::ofstream(rig.folder() / "New/Fresh.wav");
    rig.choose("Refresh Wavetables");
    const vec2 above{100, 25};
    const vec2 below{100, 60};
    EXPECT_EQ(rig.menu(above).at(1), "100");
    rig.choose("New", above);
    // Choosing a folder changes the upper line alone; the loaded table stays until a file is
    // chosen.
    EXPECT_EQ(rig.text(), "New | Formant.zrm");
    rig.choose("Fresh.wav", below);
    EXPECT_EQ(rig.path(), "New/Fresh.wav");
    EXPECT_THAT(rig.menu(above), testing::Contains("New [x]"));
}

TEST(WavetableSelector, OnlyAConfirmedFormulaReplacesTheWavetable) {
    SelectorRig rig;
    const auto enterTerm = [&] {
        AM_Menu::Entry entry;
        entry.text = "Enter Term";
        entry.id = AM_Menu::makeId(ControlCommand::own, 1);
        rig.run([&] { rig.control("Wavetable").executeMenuCommand({{}, 0, 1, entry}); });
        rig.tick(2);
    };
    enterTerm();
    // No text has been typed yet, so the input is still open here, and cancelling it must leave
    // the record as it was.
    rig.run([&] { rig.viewMan().textInput().cancelTextInput(); });
    EXPECT_EQ(rig.path(), "Factory/Formant.zrm");
    // The answer has to be set before the command runs, because the input asks for it then.
    rig.user().type("phase");
    enterTerm();
    EXPECT_EQ(rig.path(), "phase");
    EXPECT_EQ(rig.record().source, 3u);
}

TEST(WavetableSelector, HostileFoldersRecordsAndSkins) {
    {
        // The names are not valid UTF-8: 0xFF and 0xFE cannot occur in it, and 0xC3 lacks the byte
        // that must follow.
        SelectorRig rig({"Only/\xFF\xFE.wav", "Only/a.wav", "Only/\xC3.wav"});
        // The link leads back to the folder above it, so a search that followed it would go round
        // in circles.
        create_directory_symlink(rig.folder(), rig.folder() / "Only/Loop");
        // A device that can be read without end, under the name of a wavetable. Neither it nor the
        // loop may show up in the menu.
        create_symlink("/dev/zero", rig.folder() / "Only/Device.wav");
        rig.run([&] {
            // Tells the selector that content was installed, since the links were made after the
            // rig had started.
            rig.control("Wavetable").receiveMessage(nullptr, AM_Message_ContentInstalled{});
        });
        EXPECT_THAT(rig.menu(), ElementsAre("a.wav", "\xC3.wav", "\xFF\xFE.wav", "-", testing::_,
                                            testing::_, testing::_));
        // Fills the whole record with one byte, so the path has no terminating zero. From each of
        // these the next step must reach the first file of the list.
        for (const int fill : {0xFF, 0x80, int{'/'}, int{'a'}}) {
            const std::vector bytes(sizeof(FileReference), static_cast<std::byte>(fill));
            rig.report(AM_PortValue::block(bytes).as<FileReference>().value());
            EXPECT_EQ(rig.step("Next Table"), "Only/a.wav");
        }
        AM_ViewControl& selector = rig.control("Wavetable");
        selector.connectParameterPort(0, &rig.parameter("WaveOsc:Loaded"));
        // The port refuses a parameter that is no file reference and stays unconnected.
        EXPECT_EQ(selector.getParamInfo(), nullptr);
    }
    maltreat("WavetableSelector On-Off");
}

}  // namespace WavetableSelector_test
