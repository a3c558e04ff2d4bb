// Texts from archives, and archives from a translator's folders.
#include "AM_View/dialogs/AM_Locale.h"

#include "AM_Files/AM_DataFolder_Search.h"
#include "AM_Files/AM_FileArchive.h"
#include "AM_View/dialogs/AM_LocaleSource.h"
#include "Platform/AM_Platform.h"
#include "support/TestFolder.h"
#include "support/TraceText.h"

#include <fstream>
#include <gmock/gmock.h>

namespace AM_Locale_test {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Each test writes a translator's folders below the test folder, packs them into archives with
// compile(), and reads texts back through an AM_Locale that finds the archives in the overridden
// data folder. SetUp() provides a small English source, which tests extend or damage with write().
// compile() returns the mistakes it found as a list of messages. The locale calls back into the
// fixture for the click count and for its reports, so a locale must not outlive the test that made
// it.
class Locale : public testing::Test {
protected:
    void SetUp() override {
        fs::create_directories(archives);
        // Must come before a locale is made, so that it looks for its archives below the test
        // folder.
        overrideDataFolder(testFolder() / "Vantor-1.data");
        write("en/config.json", R"({"type": "tolvane-locale", "language": "en", "revision": 1})");
        // The comment within the JSON is meant: a source with comments has to compile without a
        // message.
        write("en/strings/a.json", R"({"one": "One", /* why */ "ask": "{a} and {b}{c}"})");
    }
    // The override is not part of the fixture object and would otherwise last into the tests that
    // follow.
    void TearDown() override { overrideDataFolder(std::nullopt); }

    void write(const fs::path& name, const std::string& text) const {
        // An output stream creates the file but not the folders above it.
        fs::create_directories((source / name).parent_path());
        std::ofstream(source / name) << text;
    }
    std::vector<std::string> compile() const { return AM_LocaleSource::compile(source, archives); }
    // The callbacks hold the fixture itself, so a test moves the count with ++clicks and finds the
    // last report in its own member.
    AM_Locale makeLocale() {
        return AM_Locale({{"Tolvane", "Vantor-1", "Vantor-1"},
                          [this] { return clicks; },
                          [this](const std::string& text) { report = text; }});
    }

    // Below a hidden folder, which must not hide the files in it.
    const fs::path source = testFolder() / ".work/source";
    const fs::path archives = testFolder() / "Vantor-1.data/Data/Locale";
    std::int64_t clicks = 0;
    std::string report;
};

TEST_F(Locale, GivesThePackedTextsAndElseTheKey) {
    // Both files define the same key, and the text for the running platform has to win.
    write("en/strings_linux.json", R"({"show": "Show in file manager"})");
    write("en/strings_win.json", R"({"show": "Show in Explorer"})");
    write("en/dialogs/d.json", "{}");
    write("en/.notes/n.txt", "private");
    EXPECT_THAT(compile(), IsEmpty());

    AM_Locale locale = makeLocale();
    const auto reader = locale.getReader();
    ASSERT_TRUE(reader);
    EXPECT_TRUE(reader->findEntry("dialogs/d.json"));
    // Hidden folders inside a locale are not packed, though the source itself lies below one.
    EXPECT_FALSE(reader->findEntry(".notes/n.txt"));
    EXPECT_THAT(std::string(reader->loadFile("config.json")->text()), HasSubstr("16797"));

    EXPECT_EQ(locale.getString("one"), "One");
    EXPECT_EQ(locale.getString("show"), "Show in file manager");
    // Each placeholder is filled once. The "{b}" that comes in as the value of a is not filled
    // again, and "{c}" stays because no value is given for it.
    EXPECT_EQ(locale.getString("ask", {{"a", "{b}"}, {"b", "2"}}), "{b} and 2{c}");
    TraceText trace;
    // A key without a text is returned as it is, so that something can be shown, and the trace
    // names the key and the locale.
    EXPECT_EQ(locale.getString("two"), "two");
    EXPECT_THAT(trace.take(), HasSubstr("String 'two' is not in string table of locale 'en'"));
}

TEST_F(Locale, ReportsEveryMistakeOfATranslator) {
    // Each file below holds one kind of mistake, with English as the measure for the others: a key
    // given twice, platform files of different length, a key missing or too many, a file that
    // English lacks, a folder name that is no locale, an array for an object, and a missing
    // config. "_old" is passed over without a message.
    write("en/strings/b.json", R"({"one": "Again"})");
    write("de/config.json", "{}");
    write("de/strings/a.json", R"({"one": "Eins", "extra": "Mehr"})");
    write("de/strings/c.json", "{}");
    write("english/config.json", "{}");
    write("_old/config.json", "{}");
    write("pt_BR/strings/b.json", "[]");
    write("en/strings_linux.json", R"({"x": ""})");
    write("en/strings_mac.json", R"({"x": "", "y": ""})");
    EXPECT_THAT(
        compile(),
        ElementsAre("File 'strings/b.json' has duplicate key 'one'.",
                    HasSubstr("'strings_linux.json' count 1 and 'strings_mac.json' count 2"),
                    "Locale 'de' file 'strings/a.json' is missing key 'ask'.",
                    HasSubstr("has key 'extra'"), HasSubstr("c.json' no longer exists"),
                    HasSubstr("english' does not conform"), HasSubstr("should contain json object"),
                    "locale source 'pt_BR' has no 'config.json' file."));
    // Mistakes in the texts do not stop the packing: "en" and "de" both get an archive.
    EXPECT_EQ(std::distance(fs::directory_iterator(archives), {}), 2) << "en and de, no drafts";

    AM_Locale locale = makeLocale();
    locale.getReader();
    // Of the two texts for the doubled key, the one from strings/a.json is kept.
    EXPECT_EQ(locale.getString("one"), "One");
}

TEST_F(Locale, FollowsTheDesktopsSourceAndSurvivesADamagedOne) {
    const fs::path desktop = *AM_Platform::knownFolder(AM_Platform::KnownFolder::desktop);
    fs::create_directories(desktop);
    // The test never calls compile(), so the texts can only come through this link: the locale
    // finds it by its name and packs the source itself.
    fs::create_directory_symlink(source, desktop / "Locale_Source");
    AM_Locale locale = makeLocale();
    EXPECT_EQ(locale.getString("one"), "One");

    write("en/strings/a.json", R"({"one": "Uno"})");
    // A changed source goes unnoticed until the click count moves, so the old text is still given
    // here.
    EXPECT_EQ(locale.getString("one"), "One");
    ++clicks;
    EXPECT_EQ(locale.getString("one"), "Uno");
    EXPECT_EQ(report, "");

    // The text breaks off in the middle of the object, so packing fails. The locale reports it and
    // goes on with the last archive that worked.
    write("en/strings/a.json", R"({"one": )");
    ++clicks;
    EXPECT_EQ(locale.getString("one"), "Uno") << "the old archive stays";
    EXPECT_THAT(report, HasSubstr("ERROR: File 'strings/a.json' of locale 'en' can't be parsed"));
}

TEST_F(Locale, DamagedArchivesLeaveTheKeys) {
    const fs::path archive = archives / "en.tolvane-locale";
    std::ofstream(archive) << "no zip";
    EXPECT_FALSE(makeLocale().getReader());

    // The broken file has to make room for a proper archive under the same name.
    fs::remove(archive);
    const auto writer = AM_FileArchive::createWriter(AM_FileArchive::Kind::locale);
    writer->create(archive);
    // The archive can be read although this table is cut off, so the loss stays with the one file.
    // In the next table the number under "n" is no text, and its key is given instead, while "t"
    // beside it still works.
    writer->addView("strings.json", AM_FileView::Buffer("[1, "), false);
    writer->addView("strings_linux.json", AM_FileView::Buffer(R"({"n": 1, "t": "Text"})"), false);
    writer->close();
    AM_Locale locale = makeLocale();
    EXPECT_TRUE(locale.getReader());
    EXPECT_EQ(locale.getString("n"), "n");
    EXPECT_EQ(locale.getString("t"), "Text");
}

TEST_F(Locale, TheShippedSourceHasNoMistake) {
    // Packs into the test's own folder, so the source that is shipped is only read.
    EXPECT_THAT(AM_LocaleSource::compile(LOCALE_SOURCE_FOLDER, archives), IsEmpty());
}

}  // namespace AM_Locale_test
