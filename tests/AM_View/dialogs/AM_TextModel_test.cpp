// Typing, selecting and the limit of a text.
#include "AM_View/dialogs/AM_TextModel.h"

#include "Platform/AM_Input.h"

#include <gtest/gtest.h>

namespace AM_TextModel_test {

using namespace AM_Key;
using AM_Modifier::control;
using AM_Modifier::shift;

// A stroke is a key or character with its modifiers, and a model takes a row of them one after the
// other. A new model has its whole text selected, so the first character replaces it, while a
// movement key gives up the selection and keeps the text. Text that comes in through the
// constructor or insert() is cleaned and cut to the limit, which counts bytes of UTF-8.
struct Stroke {
    char32_t code;
    unsigned modifiers = 0;
};

TEST(TextModel, FollowsTheKeys) {
    // Some traces: one Backspace takes the e together with its accent. In "one two three",
    // Control+Backspace removes "three", Control+Shift+Left selects "two ", and the 2 replaces it.
    // Letters typed in a row are undone together, and a second Control+Z brings them back.
    const struct {
        const char* start;
        std::vector<Stroke> strokes;
        const char* result;
    } cases[] = {
        {"old", {{'n'}, {U'é'}}, "né"},
        {"ab", {{left}, {'x'}, {end}, {'y'}}, "xaby"},
        {"ae\u0301\u20AC", {{end}, {backspace}, {backspace}}, "a"},
        {"\u20ACb", {{home}, {forwardDelete}, {backspace}}, "b"},
        {"one two three", {{end}, {backspace, control}, {left, control | shift}, {'2'}}, "one 2"},
        {"abc", {{home}, {right, shift}, {right, shift}, {right}, {'-'}}, "ab-c"},
        {"kept", {{'x'}, {'y'}, {'z', control}}, "kept"},
        {"kept", {{'x'}, {'z', control}, {'z', control}}, "x"},
        {"ab", {{end}, {'q', control}, {'q', AM_Modifier::alt}, {f1}, {tab}, {enter}}, "ab"},
        {"ab", {{end}, {'a', control}, {backspace}}, ""},
    };
    for (const auto& [start, strokes, result] : cases) {
        AM_TextModel model(start, AM_TextModel::unlimited, false);
        for (const Stroke stroke : strokes)
            model.key(stroke.code, stroke.modifiers);
        EXPECT_EQ(model.getText(), result) << start;
    }
}

TEST(TextModel, TakesHostileTextCleanAndWithinItsLimit) {
    // A text of one line loses tabs, line breaks, invisible and private characters, and bytes that
    // are not valid UTF-8.
    EXPECT_EQ(AM_TextModel("a\tb\nc\u2028\u200B\uE000\xFF\xC3", 99, false).getText(), "abc");
    // With several lines allowed, each pair of \r and \n in either order and each lone \r becomes
    // one \n, while two \n stay two.
    EXPECT_EQ(AM_TextModel("a\r\nb\n\rc\rd\n\ne\x01\xFF", 99, true).getText(), "a\nb\nc\nd\n\ne");

    // The euro sign takes three bytes, and after "ab" only two of the four are left, so it is
    // dropped whole.
    AM_TextModel model("ab\u20AC", 4, false);
    EXPECT_EQ(model.getText(), "ab") << "no half character";
    model.moveCaret(1, false);
    // Two bytes are free, so only "12" goes in between the a and the b.
    model.insert("12345");
    EXPECT_EQ(model.getText(), "a12b") << "what stood there stays";
}

}  // namespace AM_TextModel_test
