// Preset files are told apart, scanned and matched with products.
#include "AudioModulesFrame/formats/AM_Parser.h"

#include "AudioModulesFrame/formats/AM_TuningFile.h"

#include <cmath>
#include <fstream>
#include <gtest/gtest.h>
#include <random>

namespace AM_Parser_test {

namespace fs = std::filesystem;

using AM_Clipboard::Type;
using AM_Parser::Compatibility;

// Writes down what it is told, one line per call.
class Recorder : public AM_Parser::Delegate {
public:
    explicit Recorder(bool ownCategory = false, bool needsHeader = false)
        : ownCategory_(ownCategory), needsHeader_(needsHeader) {}

    void setFavourites(std::uint32_t count) override { log += "F" + std::to_string(count) + "\n"; }
    void beginKey(Text key) override { log.append("K ").append(key) += '\n'; }
    void setCategory(Text, Text category, std::optional<Text> sub) override {
        log.append("C ").append(category).append(sub ? "|" : "").append(sub.value_or("")) += '\n';
    }
    void addValue(Text, Text category, Text value, std::optional<Text> sub,
                  AM_Parser::MetaEncoding encoding) override {
        log.append("V").append(std::to_string(int(encoding))).append(" ").append(category);
        log.append(":").append(value).append(sub ? "|" : "").append(sub.value_or("")) += '\n';
    }
    bool end() override {
        log += "end\n";
        return true;
    }
    bool eachTagOwnCategory() override { return ownCategory_; }
    bool requiresHeader() override { return needsHeader_; }
    void setDisplaysGroups(bool displays) override { log += displays ? "shown\n" : "hidden\n"; }

    std::string log;

private:
    bool ownCategory_;
    bool needsHeader_;
};

std::string entriesOf(std::string_view text, bool ownCategory = false) {
    Recorder recorder(ownCategory);
    return std::string(AM_Parser::parseMeta(text, recorder) ? "" : "refused\n") + recorder.log;
}

TEST(MetaBlock, HandsOverEveryEntry) {
    struct Case {
        const char* text;
        const char* entries;
    };
    const Case cases[] = {
        {"/*@Meta\nAuthor:\n'Ann O'Hara'\n*/", "K Author\nV3 :Ann O'Hara\nend\n"},
        {"/*@meta\nBank:\n'B'\n*/", "K Bank\nV2 :B\nend\n"},
        {"/*@Meta\nUsage:\n'two\nlines, it\\'s'\n*/", "K Usage\nV3 :two\nlines, it\\'s\nend\n"},
        {"/*@Meta\nUsage:\n''\n*/", "K Usage\nV3 :\nend\n"},
        {"/*@Meta\nUsage:\n'cut */ off'", "K Usage\nend\n"},
        {"/*@Meta\nFavourites: 12\nFavourites:\r\n12",
         "K Favourites\nF12\nK Favourites\nF0\nend\n"},
        {"/*@Meta\nFavourites: 99999999999*/ Key:", "K Favourites\nF4294967295\nend\n"},
        {"/*@Meta\nFeatures:\n'Warm, Big/Fat, Slash/'\n*/",
         "K Features\nV3 :Warm\nV3 :Big|Fat\nV3 :Slash|\nend\n"},
        {"/*@Meta\nCategoriesHidden:\n'A:B, C'\n// Author: x\nTwo/Words:",
         "hidden\nK Categories\nC A\nV3 A:B\nV3 A:C\nK Two\nend\n"},
        {"Author:\n'Ann'\n", "K Author\nV0 :Ann\nend\n"},
        {"Author:\n'Ann'\n*/", "refused\nK Author\nV0 :Ann\n"},
        {"/*@Meta", "end\n"},
    };
    for (const Case& test : cases)
        EXPECT_EQ(entriesOf(test.text), test.entries) << test.text;
    EXPECT_EQ(entriesOf("/*@Meta\nCategories:\n'A:B, C'\n*/", true),
              "K Categories\nC A\nV3 A:B\nC C\nV3 C:C\nend\n");
    Recorder strict(false, true);
    EXPECT_FALSE(AM_Parser::parseMeta("Author:\n'Ann'\n", strict));
    EXPECT_EQ(strict.log, "");
    const auto meta = AM_Parser::readMeta("/*@Meta\nAuthor:\n'Ann'\n\nDescription:\n'd'\n*/");
    EXPECT_EQ(meta.author + meta.desc, "Annd");
}

TEST(MetaBlock, SurvivesAnyText) {
    constexpr std::string_view alphabet = "aB1:,'/\\*\n\r -";
    constexpr std::string_view good = "/*@Meta\nAuthor:\n'Ann'\n*/";
    const std::string entries = entriesOf(good);
    ASSERT_NE(entries.find("Ann"), entries.npos);
    std::mt19937 random(3);
    for (int round = 0; round < 20000; ++round) {
        std::string text = random() % 2 ? "/*@Meta\nCategories:\n" : "Favourites:";
        for (unsigned i = random() % 40; i > 0; --i)
            text += alphabet[random() % alphabet.size()];
        entriesOf(text, random() % 2);
    }
    EXPECT_EQ(entriesOf(good), entries);
}

class PresetFiles : public testing::Test {
protected:
    void SetUp() override {
        folder_ = fs::temp_directory_path() / "preset-files-test";
        fs::remove_all(folder_);
        fs::create_directories(folder_ / "Folder.zip");
    }
    void TearDown() override { fs::remove_all(folder_); }
    fs::path write(const std::string& name, const std::string& text) {
        std::ofstream(folder_ / name) << text;
        return folder_ / name;
    }

    fs::path folder_;
};

TEST_F(PresetFiles, AreToldApart) {
    struct Case {
        const char* name;
        const char* text;
        Type type;
        const char* section;
    };
    const Case cases[] = {
        {"a.QPF", "#AM=Vantor-1\n#cm=main\n", Type::tolvanePreset, "main"},
        {"b.qpf", "M=X\n#cm=Osc2/x \r\n", Type::modulePreset, "Osc"},
        {"c.qpf", "#cm=AmpEnv\n", Type::modulePreset, "Env"},
        {"d.qpf", "#cm=Tuning\n", Type::tuning, "Tuning"},
        {"e.qpf", "#cm=main", Type::none, ""},
        {"f.fxp", "CcnK\1\2#AM=Other\n#cm=main\n", Type::vst2Preset, "main"},
        {"g.tun", "", Type::tuning, "Tuning"},
        {"h.tolvane-fav",
         R"({"manufacturer":"T","main_product":"V","sub_product":"V5","tag-category-fav":{}})",
         Type::favourites, ""},
        {"i.tolvane-fav", "{", Type::none, ""},
        {"j.txt", "", Type::none, ""},
        {"k.midi", "", Type::midiFile, ""},
    };
    for (const Case& test : cases) {
        const auto result = AM_Parser::determinteTypeFromFile(write(test.name, test.text));
        EXPECT_EQ(result.type, test.type) << test.name;
        EXPECT_EQ(result.section, test.section) << test.name;
    }
    EXPECT_EQ(AM_Parser::determinteTypeFromFile(folder_ / "f.fxp", "Vantor-1").type, Type::none);
    EXPECT_EQ(AM_Parser::determinteTypeFromFile(folder_ / "Folder.zip").type, Type::folder);
    EXPECT_EQ(AM_Parser::determinteTypeFromFile(folder_ / "missing").type, Type::none);

    const auto summary = AM_Presets::readFavouritesSummary(write(
        "s.tolvane-fav",
        R"({"manufacturer":"T","main_product":"V","sub_product":"V5",)"
        R"("tag-category-fav":{"Junk":{},"Favourite 7":{},"Favourite 100":{},"Favourites1":{}}})"));
    EXPECT_EQ(summary.sets, (std::vector<std::int32_t>{-1, 7, -1, 0}));
}

TEST_F(PresetFiles, LoadOnlyWhereTheyFit) {
    struct Case {
        const char* name;
        const char* text;
        const char* product;
        const char* target;
        Compatibility code;
        const char* detail;
    };
    const Case cases[] = {
        {"a.qpf", "#AM=Vantor-1\n#cm=main\n", "Vantor-1", "main", Compatibility::Compatible, ""},
        {"a.qpf.BAK", "#AM=Stellinette\n#cm=main\n", "Stellin2", "main", Compatibility::Compatible,
         ""},
        {"a.qpf", "#AM=Stellin2\n#cm=main\n", "Stellinette", "main", Compatibility::OtherProduct,
         "Stellin2"},
        {"a.qpf", "#AM=V\n#cm=VCF\n", "V", "VCF2", Compatibility::Compatible, ""},
        {"a.qpf", "#AM=V\n#cm=VCF\n", "V", "Osc", Compatibility::OtherModule, "V:VCF"},
        {"a.qpf", "#AM=Stellify\n#cm=VCF\n", "Stellin2", "VCF", Compatibility::Compatible, ""},
        {"a.qpf", "#AM=X\n#cm=Tuning\n", "V", "Tuning", Compatibility::Compatible, ""},
        {"a.qpf", "#AM=V\n#cm=VCF\n", "V", "main", Compatibility::OtherModule, "VCF"},
        {"a.tun", "x", "V", "Tuning", Compatibility::Compatible, ""},
        {"a.tun", "x", "V", "main", Compatibility::OtherModule, "Tuning"},
        {"a.fxp", "#AM=X\n", "V", "main", Compatibility::OtherProduct, "X"},
        {"a.fxp", "#AM=V\n", "V", "VCF", Compatibility::UnknownFormat, ""},
        {"a.nksf", "#AM=V\n", "V", "main", Compatibility::UnknownFormat, ""},
        {"a.qpf", "", "V", "main", Compatibility::NotAccessible, ""},
    };
    for (const Case& test : cases) {
        const auto result =
            AM_Parser::scanFileType(write(test.name, test.text), test.product, test.target);
        EXPECT_EQ(result.code, test.code) << test.name << " " << test.text << test.target;
        EXPECT_EQ(result.detail, test.detail) << test.name << " " << test.text << test.target;
    }

    const fs::path folder = folder_ / "Folder.zip";
    std::ofstream(folder / ".hidden") << "x";
    EXPECT_EQ(AM_Parser::classifyPath(folder, "V", "main"), Compatibility::Compatible);
    fs::create_directories(folder / "inner");
    std::ofstream(folder / "inner/a.qpf") << "#AM=X\n#cm=main\n";
    EXPECT_EQ(AM_Parser::classifyPath(folder, "V", "main"), Compatibility::OtherProduct);
    EXPECT_EQ(AM_Parser::classifyPath(folder / "missing", "V", "main"), Compatibility::OtherKind);
}

TEST(FileTypes, FollowTheirHierarchy) {
    EXPECT_TRUE(AM_Clipboard::isKindOf(Type::nksSynthPreset, Type::preset));
    EXPECT_FALSE(AM_Clipboard::isKindOf(Type::wavAudio, Type::text));
    EXPECT_EQ(AM_Clipboard::detectFileType("a.qpf"), Type::modulePreset);
    EXPECT_EQ(AM_Clipboard::detectFileType("a.qpf", Type::patch), Type::tolvanePreset);
    EXPECT_EQ(AM_Clipboard::detectFileType("a.midi"), Type::midiFile);
    EXPECT_EQ(AM_Clipboard::detectFileType("a"), std::nullopt);
}

TEST(TuningFile, ReadsBothSections) {
    const TuningTable table = parseTuningText(
        "[Exact Tuning]\r\nnote 1 = 150.5\r\n[Other]\nnote 2 = 9\n"
        "[Tuning]\n  note 60 = 6050\nnote 1 = 100\nnote 128 = 1\nnote -1 = 1\n;note 5 = 1\n"
        " ; note 5 = 1\nnote 5 = abc\nnote 6\nabcd 7 = 1\nnote 8 = 1.5e99\nnote 9=-50");
    const std::pair<int, float> cases[] = {{0, 0.0f}, {1, 1.505f}, {2, 2.0f},
                                           {5, 5.0f}, {6, 6.0f},   {7, 7.0f},
                                           {8, 8.0f}, {9, -0.5f},  {60, 60.5f}};
    for (const auto& [note, pitch] : cases)
        EXPECT_FLOAT_EQ(table[static_cast<std::size_t>(note)], pitch) << note;
}

TEST(TuningFile, SurvivesAnyText) {
    constexpr std::string_view alphabet = "note 16=[];\n-.,e\0";
    std::mt19937 random(5);
    for (int round = 0; round < 5000; ++round) {
        std::string text = "[Tuning]";
        for (unsigned i = random() % 80; i > 0; --i)
            text += random() % 8 ? alphabet[random() % alphabet.size()] : '\n';
        for (const float pitch : parseTuningText(text))
            ASSERT_TRUE(std::isfinite(pitch));
    }
}

}  // namespace AM_Parser_test
