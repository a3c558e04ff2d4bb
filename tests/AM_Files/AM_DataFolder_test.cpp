// The search for the data folder, and the folders within it.
#include "AM_Files/AM_DataFolder.h"

#include "AM_Files/AM_DataFolder_Search.h"
#include "AM_Files/AM_Dialogs.h"
#include "AM_Files/AM_InstallerExports.h"
#include "Platform/AM_Platform.h"
#include "support/TestFolder.h"
#include "support/TraceText.h"

#include <cstdlib>
#include <fcntl.h>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <unistd.h>

namespace AM_DataFolder_test {

namespace fs = std::filesystem;

// Checks where the data folder is found, how kinds of folders map to paths within it, how the user
// is asked for it, and what installers call. Each test works below a root of its own, to which the
// home and configuration variables point. Links and folders beside the test program are shared
// with other runs, so SetUp takes a lock before touching them and TearDown clears them before
// letting go. Most checks go through find, which fills in the product's names, or through root,
// which reduces the result to the data folder itself.
constexpr const char* product = "FolderTest";

// The test program stands for the plug-in file; a home of its own for the user's settings.
class DataFolder : public testing::Test {
protected:
    void SetUp() override {
        beside_ = AM_Platform::libraryFile()->parent_path();
        // What lies beside the program is shared by all its runs, so they take turns.
        turn_ = ::open("/proc/self/exe", O_RDONLY | O_CLOEXEC);
        // Waits until another run of the same program has closed its descriptor. The lock lasts
        // until TearDown closes this one.
        ASSERT_EQ(::flock(turn_, LOCK_EX), 0);
        // Comes after the lock, or it would delete what another run is using. Remains of an
        // aborted run would otherwise be found by the search.
        removeWhatLiesBeside();
        root_ = testFolder();
        fs::create_directories(root_ / "home/Desktop");
        ::setenv("HOME", (root_ / "home").c_str(), 1);
        ::setenv("XDG_CONFIG_HOME", (root_ / "config").c_str(), 1);
        ::setenv("XDG_CONFIG_DIRS", (root_ / "etc").c_str(), 1);
    }
    void TearDown() override {
        // Must precede the close, which lets the next run in.
        removeWhatLiesBeside();
        ::close(turn_);
    }
    void removeWhatLiesBeside() {
        // A link is removed without its target, and a missing name is no error.
        for (const char* name : {"FolderTest.data", "FolderTest.data.lnk", "Sibling.data.lnk"})
            fs::remove_all(beside_ / name);
    }

    fs::path makeDataFolder(const fs::path& parent, const char* name = "FolderTest.data") {
        // The entry "Data" is what makes the folder count as a data folder.
        fs::create_directories(parent / name / "Data");
        return parent / name;
    }
    static std::optional<fs::path> find(FolderKind kind,
                                        CreationMode mode = CreationMode::asPathOnly,
                                        FolderDomain domain = FolderDomain::user,
                                        std::string_view edition = "FolderTest-5") {
        return SFindDirectory(kind, domain, "Tolvane", product, edition, mode);
    }
    static std::optional<fs::path> root() {
        const auto data = find(FolderKind::data);
        // The kind data is the folder "Data" within it, so the parent is what makeDataFolder
        // returned.
        return data ? std::optional(data->parent_path()) : std::nullopt;
    }

    int turn_ = -1;
    fs::path beside_;
    fs::path root_;
};

// Goes from the weakest place to the strongest and leaves the earlier ones standing, so each new
// hit shows that it wins over all those before it.
TEST_F(DataFolder, EachStepOfTheSearchWinsOverTheNext) {
    EXPECT_EQ(root(), std::nullopt);

    fs::create_directories(root_ / "sibling/Sibling.data");
    const fs::path besideSibling = makeDataFolder(root_ / "sibling");
    // The link beside the program leads to another product's data folder, and this product's
    // folder is found next to that one's target.
    fs::create_symlink(root_ / "sibling/Sibling.data", beside_ / "Sibling.data.lnk");
    EXPECT_EQ(root(), besideSibling);

    const fs::path common = makeDataFolder(root_ / "common");
    fs::create_directories(root_ / "etc/Tolvane/VST");
    // The file names the folder that contains the data folder, and the line break at its end must
    // not become part of the path.
    std::ofstream(root_ / "etc/Tolvane/VST/DataPath") << (root_ / "common").string() << "\n";
    EXPECT_EQ(root(), common);

    const fs::path chosen = makeDataFolder(root_ / "chosen");
    // Here the data folder itself is wanted; the folder around it is refused.
    EXPECT_FALSE(writeDataPathToRegistry(product, root_ / "chosen"));
    EXPECT_TRUE(writeDataPathToRegistry(product, chosen));
    EXPECT_EQ(root(), chosen);

    const fs::path linked = makeDataFolder(root_ / "linked");
    fs::create_symlink(linked, beside_ / "FolderTest.data.lnk");
    EXPECT_EQ(root(), linked);

    fs::create_directories(beside_ / "FolderTest.data");
    EXPECT_EQ(root(), linked) << "without an entry \"Data\" it is none";
    fs::create_directories(beside_ / "FolderTest.data/Data");
    EXPECT_EQ(root(), beside_ / "FolderTest.data");
}

TEST_F(DataFolder, OnlyThePluginsOwnFoldersGoBeforeTheSetting) {
    fs::create_directories(root_ / "build");
    // An empty file is enough to mark the build folder.
    std::ofstream(root_ / "build/CMakeCache.txt");
    const struct {
        const char* plugin;
        fs::path outermost;
    } cases[] = {
        {"/home/ann/.clap/Vantor-1.clap", "/home/ann/.clap"},
        {"/home/ann/.vst3/Vantor-1.vst3/Contents/x86_64-linux/Vantor-1.so", "/home/ann/.vst3"},
        {"build/plug-ins/vst/Vantor-1.so", root_ / "build"},
    };
    for (const auto& [plugin, outermost] : cases)
        EXPECT_EQ(foldersAround(root_ / plugin).own.back(), outermost);
    // The further folders begin right above the last one of its own.
    EXPECT_EQ(foldersAround(cases[0].plugin).further.front(), "/home/ann");
}

TEST_F(DataFolder, MapsKindsAndObeysTheCreationMode) {
    const fs::path data = makeDataFolder(beside_);
    EXPECT_EQ(find(FolderKind::presets), data / "UserPresets/FolderTest-5");
    // Without an edition the product's name takes its place, and the common domain leads to
    // "Presets" instead of "UserPresets".
    EXPECT_EQ(find(FolderKind::presets, CreationMode::asPathOnly, FolderDomain::common, ""),
              data / "Presets/FolderTest");
    EXPECT_EQ(find(FolderKind::midiPrograms), data / "Presets/FolderTest-5/MIDI Programs");
    EXPECT_EQ(find(FolderKind::nksPreviews), data / "NKS/FolderTest-5/.previews");
    const auto nks = find(FolderKind::nks, CreationMode::create, FolderDomain::user, "");
    EXPECT_EQ(nks, data / "NKS") << "without a separator at its end";
    // mustExist neither returns a missing folder nor creates it, as the next line confirms.
    EXPECT_EQ(find(FolderKind::support, CreationMode::mustExist), std::nullopt);
    EXPECT_FALSE(fs::exists(data / "Support"));
    EXPECT_EQ(find(FolderKind::themes, CreationMode::create), data / "Support/Themes");
    EXPECT_TRUE(fs::is_directory(data / "Support/Themes"));
    for (int kind : {9, 10, 17, 18, 26, -1})
        EXPECT_EQ(find(FolderKind(kind)), std::nullopt) << kind;
    // Joined to "UserPresets", this name would lead out of the data folder, so it gets no path
    // even when creating is allowed.
    EXPECT_EQ(find(FolderKind::presets, CreationMode::create, FolderDomain::user, "../../x"),
              std::nullopt);

    EXPECT_EQ(find(FolderKind::desktop), root_ / "home/Desktop");
    // SetUp makes only the desktop folder; asPathOnly returns this path although nothing is there.
    EXPECT_EQ(find(FolderKind::downloads), root_ / "home/Downloads");
    EXPECT_EQ(find(FolderKind::pluginFile), AM_Platform::libraryFile());

    const auto module = [](std::string_view name) {
        return SFindModuleDirectory(FolderDomain::user, "Tolvane", product, "", name);
    };
    // Tuning has a folder of its own, while other modules such as Envelope go below "Modules" and
    // are created when asked for.
    EXPECT_EQ(module("Tuning"), data / "Tunefiles");
    EXPECT_EQ(module("Envelope"), data / "Modules/Envelope");
    EXPECT_TRUE(fs::is_directory(data / "Modules/Envelope"));
    EXPECT_EQ(module("../Data"), std::nullopt);
}

// Plays the user: agrees to every message, hands out the prepared folders in turn and cancels once
// they are used up. Captions and starting folders are kept for the test to compare.
struct Answers : AM_Dialogs {
    Button messageBox(const std::string& caption, const std::string& text, int, Icon) override {
        captions.push_back(caption);
        lastText = text;
        return yes;
    }
    std::optional<fs::path> selectFolder(const std::string&,
                                         const std::optional<fs::path>& start) override {
        starts.push_back(start.value_or(""));
        if (choices.empty())
            return std::nullopt;
        fs::path choice = choices.front();
        choices.erase(choices.begin());
        return choice;
    }
    std::vector<std::string> captions;
    std::string lastText;
    std::vector<fs::path> starts;
    std::vector<fs::path> choices;
};

TEST_F(DataFolder, AsksUntilTheFolderIsRight) {
    const ProductNames names{"Tolvane", product, product};
    EXPECT_FALSE(askForDataFolder(names, "")) << "no editor, no dialog";
    Answers answers;
    AM_Dialogs::setProvider(&answers);
    const fs::path data = makeDataFolder(root_ / "elsewhere");
    // The first choice holds no data folder directly and brings up the error, the second does and
    // ends the questions. That makes the three captions below, and the second dialog starts where
    // the first choice was.
    answers.choices = {root_, root_ / "elsewhere"};
    EXPECT_TRUE(askForDataFolder(names, ""));
    EXPECT_EQ(answers.captions,
              (std::vector<std::string>{"FolderTest.data missing", "FolderTest Error", "Success"}));
    EXPECT_EQ(answers.starts, (std::vector<fs::path>{beside_, root_}));
    EXPECT_EQ(root(), data);
    // Both choices are used up, so selectFolder returns nothing.
    EXPECT_FALSE(askForDataFolder(names, "")) << "cancelled";

    fs::remove_all(root_ / "elsewhere");  // as if it had been on another disk
    EXPECT_FALSE(askForDataFolder(names, ""));
    // The stored path outlives its folder, and the message names it.
    EXPECT_THAT(answers.lastText, testing::StartsWith("Couldn't find " + data.string()));
    // The provider is a local of this test and must not stay registered after it.
    AM_Dialogs::setProvider(nullptr);
}

TEST_F(DataFolder, InstallersCheckFoldersAndLinks) {
    // None of the three levels exists yet, and still the answer must be yes.
    const std::wstring folder = (root_ / "not/yet/there").wstring();
    EXPECT_TRUE(checkWritePermissions(folder.c_str()));
    fs::create_symlink(root_ / "home", root_ / "link");
    EXPECT_EQ(resolveShortcut((root_ / "link").wstring().c_str()), (root_ / "home").string());
    // A null pointer gives an empty string, not null.
    EXPECT_STREQ(resolveShortcut(nullptr), "");

    TraceText trace;
    Function1();
    // The wide character must arrive in the log as the two UTF-8 bytes C3 A4.
    Function2(L"B\u00E4sse");
    Function2(nullptr);
    EXPECT_THAT(trace.take(), testing::ContainsRegex("HELLO WORLD!.*Log: B\xC3\xA4sse.*Log: NULL"));
}

}  // namespace AM_DataFolder_test
