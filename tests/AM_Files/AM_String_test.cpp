// UTF-8, lists of texts, file names and their natural order.
#include "AM_Files/AM_String.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_NaturalSortKey.h"

#include <algorithm>
#include <fstream>
#include <gtest/gtest.h>

namespace AM_String_test {

namespace fs = std::filesystem;

using namespace AM_STD;

TEST(Utf8, DecodesWhatIsWellFormedAndSurvivesTheRest) {
    struct Case {
        std::string_view bytes;
        char32_t codePoint;
        int length;
    };
    // Bad input still yields a length of at least 1, so a loop over text moves on. The cut-off E2
    // 82 uses both bytes: (0xE2 & 0x0F) * 64 + 0x02 = 0x82.
    const Case cases[] = {{"\x7F", 0x7F, 1},          {"\xBF", 0xBF, 1},     {"\u20ac+", 0x20AC, 3},
                          {"\U0001f3b9", 0x1F3B9, 4}, {"\xE2\x82", 0x82, 2}, {"\xFF", 0xFF, 1}};
    for (const Case& test : cases) {
        const DecodedCharacter decoded = decodeUTF8Char(test.bytes);
        EXPECT_EQ(decoded.length, test.length);
        EXPECT_EQ(decoded.codePoint, test.codePoint);
    }
    EXPECT_EQ(convertToUTF8("\x80\x8D\x81|\xE4", CodePage::windows1252), "\u20ac |\u00e4");
    EXPECT_EQ(convertToUTF8("\x80|\xFF", CodePage::macRoman), "\u00c4|\u02c7");
    // The malformed byte FF is dropped on the way to wide text, and the character beyond 16 bits
    // survives both directions.
    EXPECT_EQ(wideToUTF8(utf8ToWideText("a\xFF\U0001f3b9")), "a\U0001f3b9");
}

TEST(Utf8, CutsBetweenWholeCharacters) {
    EXPECT_EQ(truncateToGraphemesRaw(std::string(40, 'a')), std::string(30, 'a'));
    // The limit of 30 bytes falls inside the accent. Keeping the e alone would change the
    // character, so both go and 28 letters remain.
    const std::string accented = std::string(28, 'a') + "e\u0301" + "b";  // 31 bytes to the accent
    EXPECT_EQ(truncateToGraphemesRaw(accented), std::string(28, 'a'));
    // The decomposed form takes three bytes. It fits a limit of 4 but not one of 3, so here the
    // result must be shorter than the limit.
    EXPECT_EQ(truncateToGraphemes("\u00e9", 4), "e\u0301") << "in normalisation form D";
    EXPECT_EQ(truncateToGraphemes("\u00e9", 3), "");
    EXPECT_EQ(truncateToGraphemes("\xFF", 10), "");
    EXPECT_EQ(abbreviateMiddle("0123456789abcdefghij", 10), "01234...ij");
    // The two-byte letter starts at byte 4, and a head of five bytes would split it. The head
    // shrinks to four, so the result has nine bytes, not ten.
    EXPECT_EQ(abbreviateMiddle("0123\u00e46789abcdefghij", 10), "0123...ij");
    // At a limit this small the text is cut plainly, without dots.
    EXPECT_EQ(abbreviateMiddle("0123456789", 5), "01234");
}

TEST(Texts, SplitTrimAndStrip) {
    using List = std::vector<std::string>;
    // An escaped comma does not split and keeps its backslash. Two backslashes escape each other,
    // so the comma after them does split. The empty item is dropped.
    EXPECT_EQ(splitEscaped(R"(a,b\,c,,\\,d)", ','), (List{"a", R"(b\,c)", R"(\\)", "d"}));
    // The flag removes texts that are empty after trimming; with false they stay as empty texts.
    EXPECT_EQ(trimAll({" a b\t", "\r\n", "c"}, true), (List{"a b", "c"}));
    EXPECT_EQ(trimAll({" "}, false), (List{""}));
    std::string name = "Pad.fxp";
    EXPECT_TRUE(stripExtension(name, presetExtensions));
    EXPECT_EQ(name, "Pad");
    name = "Pad.FXP";
    EXPECT_FALSE(stripExtension(name, presetExtensions));
    // The needle comes first. An empty one is not found, unlike with std::string::find, which
    // would return 0.
    EXPECT_EQ(findSubstring("", "abc"), -1);
    EXPECT_EQ(findSubstring("c", "abc"), 2);
}

class FileNames : public testing::Test {
protected:
    void SetUp() override {
        folder_ = fs::temp_directory_path() / "file-names-test";
        fs::remove_all(folder_);
        fs::create_directories(folder_);
    }
    void TearDown() override { fs::remove_all(folder_); }
    void take(const std::string& name) { std::ofstream(folder_ / name) << "x"; }
    // Reduces the full path to its file name, so the tables can list names alone.
    std::string counted(std::string_view name, std::size_t limit = anyNameLength) {
        return incrementNameCount(folder_, name, limit, ".qpf").filename().string();
    }

    fs::path folder_;
};

TEST_F(FileNames, CountUpToTheFirstFreeOne) {
    for (const char* name : {"Bass 2.qpf", "Bass 3.qpf", "Pad 007.qpf", "Lead 99999999999.qpf"})
        take(name);
    struct Case {
        const char* name;
        const char* expected;
    };
    // Bass passes over the taken 2 and 3, a free Organ 3 stays, and Pad 007 keeps its three
    // digits. The long number of Lead does not serve as a counter, so a new one is appended.
    const Case cases[] = {
        {"Bass", "Bass 4.qpf"},     {"Bass 3", "Bass 4.qpf"},
        {"Organ 3", "Organ 3.qpf"}, {"Pad 007", "Pad 008.qpf"},
        {"Keys ", "Keys 2.qpf"},    {"Lead 99999999999", "Lead 99999999999 2.qpf"}};
    for (const Case& test : cases)
        EXPECT_EQ(counted(test.name), test.expected);
    // The text is shortened to make room for number and extension: A long2.qpf has 11 bytes, one
    // below the limit.
    EXPECT_EQ(counted("A long name", 12), "A long2.qpf") << "shorter than the limit";
    // Counted in bytes but cut between characters: two letters give 4 + 1 + 4 = 9, while a third
    // would give 11.
    EXPECT_EQ(counted("\u00e4\u00e4\u00e4", 10), "\u00e4\u00e42.qpf");
    // No text fits here, yet the number and extension are still written, so the result can exceed
    // a very small limit.
    EXPECT_EQ(counted("x", 2), "2.qpf");
}

TEST_F(FileNames, UniquePathAsksItsGeneratorOnlyWhenTaken) {
    const auto generator = [](int number) { return "Set (" + std::to_string(number) + ")"; };
    EXPECT_EQ(uniquePath(folder_, "Set", generator), folder_ / "Set");
    take("Set");
    take("Set (1)");
    EXPECT_EQ(uniquePath(folder_, "Set", generator), folder_ / "Set (2)");
    // The generator keeps offering a taken name. The search must give up with no path instead of
    // running forever.
    EXPECT_EQ(uniquePath(folder_, "Set", [](int) { return "Set"; }), std::nullopt);
}

TEST(FileNameRules, RefuseWhatFileSystemsRefuse) {
    // An empty name passes this check but fails isPlainFileName, so the two cannot replace each
    // other.
    EXPECT_TRUE(isValidFileName(""));
    EXPECT_FALSE(isValidFileName("a/b"));
    EXPECT_EQ(sanitizeFileName("a/b:c"), "a b c");
    for (const char* name : {"", ".", "..", "a/b", "a\\b"})
        EXPECT_FALSE(isPlainFileName(name)) << name;
    // The dot is added only when the extension lacks it, so both spellings give the same path.
    EXPECT_EQ(makeFilePath("/f", "a", "qpf"), "/f/a.qpf");
    EXPECT_EQ(makeFilePath("/f", "a", ".qpf"), "/f/a.qpf");
}

TEST(NaturalOrder, SortsLikeAFileManager) {
    std::vector<std::string> names{
        "b",  "a10", "A2", "a2b", "a02", "\u00e9b", "ea",
        "ec", "a",   "a1", "_x",  "10",  "9",       "a18446744073709551617"};
    // The stable sort matters: A2 and a02 compare as equal, since case and leading zeros do not
    // count, and keep their input order.
    std::stable_sort(names.begin(), names.end(), [](const std::string& a, const std::string& b) {
        return naturalCompare(a, b) < 0;
    });
    // The longest number is 2 to the power of 64 plus 1. Stored in 64 bits it would wrap to 1 and
    // land near a1, but it has to come after a10.
    EXPECT_EQ(names,
              (std::vector<std::string>{"9", "10", "_x", "a", "a1", "A2", "a02", "a2b", "a10",
                                        "a18446744073709551617", "b", "ea", "\u00e9b", "ec"}));
    EXPECT_EQ(naturalCompare(L"Osc 007", L"osc 7"), 0);
    EXPECT_LT(naturalCompare("e", "\u00e9"), 0);
}

// A sort key is useful only if comparing keys byte by byte orders names exactly as naturalCompare
// does, equality included.
TEST(NaturalOrder, SortKeysAgreeWithTheComparison) {
    // The parts mix blanks, digits, accents and a malformed byte. Combined they make 11 * 11 * 3 =
    // 363 names, and all 131,769 ordered pairs are compared.
    const std::string parts[] = {"",  " ", "0",      "07",     "12",  ":",
                                 "e", "E", "\u00e9", "\u00c8", "\xff"};
    std::vector<std::pair<std::string, std::string>> names;
    for (const std::string& first : parts)
        for (const std::string& second : parts)
            for (const char* third : {"", "9", "f"})
                names.emplace_back(first + second + third, naturalSortKey(first + second + third));
    for (const auto& [a, keyOfA] : names)
        for (const auto& [b, keyOfB] : names)
            ASSERT_EQ(keyOfA <=> keyOfB, naturalCompare(a, b) <=> 0) << a << " and " << b;
}

TEST(WideText, IsBuiltFromBothKindsAndDescribedAsUtf8) {
    AM_String text;
    text.set("B\xC3\xA4sse");
    // The length limits what is taken: four characters are the blank and "und".
    text.append(L" und mehr", 4);
    EXPECT_EQ(std::wstring_view(text), L"B\u00E4sse und");
    EXPECT_EQ(text.describe(), "AM_String:B\xC3\xA4sse und");
    // A null pointer with a length above zero must throw and not be read.
    EXPECT_ANY_THROW(text.append(nullptr, 1));
}

}  // namespace AM_String_test
