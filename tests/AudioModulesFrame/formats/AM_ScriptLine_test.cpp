// Lines of scripts fall into words and attributes; the names of MIDI controllers.
#include "AudioModulesFrame/formats/AM_ScriptLine.h"

#include "AudioModulesFrame/description/AM_MidiControllerNames.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace AM_ScriptLine_test {

std::vector<std::string> wordsOf(std::string_view text) {
    AM_ScriptLine line;
    std::int32_t position = 0;
    line.reset();
    line.tokenize(position, text);
    std::vector<std::string> words;
    for (int i = 0; i < line.wordCount(); ++i)
        words.emplace_back(line.word(i));
    return words;
}

TEST(ScriptLine, SplitsLinesIntoWords) {
    using Words = std::vector<std::string>;
    struct Case {
        std::string line;
        Words words;
    };
    const Case cases[] = {
        {"V_PROPERTY name='Preference' id='7' value='AllViews:DefaultSkin:Dark'",
         {"V_PROPERTY", "name", "Preference", "id", "7", "value", "AllViews:DefaultSkin:Dark"}},
        {"  \t= X  a='one=two\tthree'", {"X", "a", "one two three"}},
        {"X name='' id='3'", {"X", "name", "", "id", "3"}},
        {"X a='http://host' b='1'", {"X", "a", "http:"}},
        {"X /* b */ /**/ c /* open", {"X", "c"}},
        {"X a='&#39;&#61;&#38;#39;/&#47;&#9;' b=&#39; c='&#39 &#0; &#200;'",
         {"X", "a", "'=&#39;//\t", "b", "&#39;", "c", "&#39 &#0; &#200;"}},
        {"", {}},
    };
    for (const Case& test : cases)
        EXPECT_EQ(wordsOf(test.line), test.words) << test.line;

    EXPECT_EQ(wordsOf("X " + std::string(3000, 'y') + " z"),
              (Words{"X", std::string(3000, 'y'), "z"}));
    EXPECT_LT(wordsOf("X " + std::string(1 << 20, 'y'))[1].size(), 1u << 17);
    std::string many;
    for (int i = 0; i < 40; ++i)
        many += "w ";
    EXPECT_EQ(wordsOf(many).size(), 32u);
}

// Who writes a file anew from its lines would lose the rest.
TEST(ScriptLine, TellsWhetherItGotAllOfALine) {
    const std::pair<std::string, bool> cases[] = {
        {"X a='it&#39;s' b='2'/* c */ // d'", true},
        {"X a=b's", false},
        {"X a='it's \"B\"'", false},
        {"X a='http://host'", false},
        {"X a='open", false},
        {"X " + std::string(1 << 20, 'y'), false},
    };
    AM_ScriptLine line;
    for (const auto& [text, isWhole] : cases) {
        std::int32_t position = 0;
        line.tokenize(position, text);
        EXPECT_EQ(line.isWhole(), isWhole) << text.substr(0, 40);
    }
}

TEST(ScriptLine, ReadsLineAfterLine) {
    const std::string text = "A x=1 /* over\nlines */ y=2\nB\r\n// only\nC";
    AM_ScriptLine line;
    std::string keywords;
    for (std::int32_t position = 0; position < static_cast<std::int32_t>(text.size());) {
        line.reset();
        line.tokenize(position, text);
        keywords += std::string(line.word(0)) + std::to_string(line.wordCount()) + " ";
    }
    EXPECT_EQ(keywords, "A5 B1 0 0 C1 ");
}

TEST(ScriptLine, ConvertsNumericAttributes) {
    AM_ScriptLine line;
    std::int32_t position = 0;
    line.reset();
    line.tokenize(position,
                  "CONTROL type='Pane' bounds='10 20.5 300  -40' layerMask='ffffffff' "
                  "inset=' 1' name");
    int count = 0;
    EXPECT_STREQ(line.getAttribute(ScriptAttribute::controlType, count), "Pane");
    EXPECT_EQ(count, 1);
    line.getAttribute(ScriptAttribute::controlBounds, count);
    EXPECT_EQ(count, 4);
    EXPECT_EQ(line.floats()[1], 20.5f);
    EXPECT_EQ(line.floats()[3], -40.0f);
    line.getAttribute(ScriptAttribute::controlLayerMask, count);
    EXPECT_EQ(line.hexadecimals()[0], 0xFFFFFFFFu);
    EXPECT_STREQ(line.getAttribute(ScriptAttribute::controlInset, count), " 1");
    EXPECT_EQ(count, 0);
    EXPECT_EQ(line.getAttribute(ScriptAttribute::controlName, count), nullptr);
}

TEST(ScriptLine, AValueMayBeCalledLikeAnAttribute) {
    AM_ScriptLine line;
    std::int32_t position = 0;
    line.reset();
    line.tokenize(position, "PROPERTY control='id' name='value' id='4' value='name'");
    EXPECT_STREQ(line.getAttribute(ScriptAttribute::propertyControl), "id");
    EXPECT_STREQ(line.getAttribute(ScriptAttribute::propertyName), "value");
    EXPECT_STREQ(line.getAttribute(ScriptAttribute::propertyId), "4");
    EXPECT_STREQ(line.getAttribute(ScriptAttribute::propertyValue), "name");
}

TEST(MidiControllerNames, CoverControllers1To119) {
    const auto names = getMidiCCNames();
    ASSERT_EQ(names.size(), 119u);
    const std::pair<int, const char*> cases[] = {{1, "CC 1 Mod Wheel"},
                                                 {3, "CC 3"},
                                                 {9, "CC 9 "},
                                                 {13, "CC 13 Effects 2"},
                                                 {19, "CC 19 General 4"},
                                                 {79, "CC 79 Sound 10"},
                                                 {83, "CC 83 General 8"},
                                                 {95, "CC 95 FX5 Depth"},
                                                 {119, "CC 119"}};
    for (const auto& [number, name] : cases) {
        EXPECT_EQ(names[static_cast<std::size_t>(number - 1)].number, number);
        EXPECT_EQ(names[static_cast<std::size_t>(number - 1)].name, name);
    }
}

}  // namespace AM_ScriptLine_test
