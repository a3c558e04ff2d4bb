// Dialogs read from JSON and laid out.
#include "AM_View/dialogs/AM_DialogLayout.h"
#include "support/TraceText.h"

#include <gmock/gmock.h>

namespace AM_Dialog_test {

using namespace AM_Dialog;
using testing::HasSubstr;

// Letters are 10 wide.
struct PlainSizes : Delegate {
    vec2 sizeOfLabel(std::string_view text) const override { return {10.0f * text.size(), 16}; }
    vec2 sizeOfButton(std::string_view text) const override { return {10.0f * text.size(), 26}; }
    vec2 sizeOfCheckBox(std::string_view text) const override { return sizeOfLabel(text); }
    vec2 sizeOfTextInput(std::string_view) const override { return {0, 20}; }
    // A dialog that states no size takes 80 percent of this area, centred: 800 by 480 at 100, 60.
    AM_Rect getAvailableArea() const override { return {0, 0, 1000, 600}; }
};

// Parses and lays out a dialog whose one VStack holds the given controls. The size text is pasted
// in front of "Controls", so it must be empty or end with a comma. Texts that are to be translated
// come back in angle brackets, which lets a test tell them from texts taken as they are.
Description laidOut(const std::string& size, const std::string& controls,
                    const Values& inputs = {}) {
    Description description =
        parseDescription(R"({"Type": "Dialog", )" + size +
                             R"("Controls": {"Type": "VStack", "Controls": [)" + controls + "]}}",
                         "test", [](const std::string& key) { return "<" + key + ">"; }, inputs);
    layoutDialog(description, PlainSizes());
    return description;
}

TEST(DialogDescription, TakesTheCallersInputs) {
    // An input is matched by the control's tag followed by the property's name, so "NameText"
    // replaces "own" with "Bass" and "NameSize" replaces 9 with 32.
    const Description description = laidOut("", R"(
        {"Type": "TextInput", "Tag": "Name", "Text": "own", "MaxTextSize": 9, "Width": 1.5},
        {"Type": "TextInput", "Tag": "Bad", "MaxTextSize": 9},
        {"Type": "Label", "Tag": "Key", "Text": "own"},
        {"Type": "Button", "Text": "OK", "TranslateText": true, "Default": true, "Action": "Go"},
        {"Type": "CheckBox", "Tag": "Box", "Value": true})",
                                            {makeTextProperty("Name", "Bass"),
                                             makeSizeProperty("Name", 32),
                                             {"BadSize", "many"},
                                             makeTextProperty("Key", "title"),
                                             {"KeyTranslateText", "true"}});
    const std::vector<Element>& elements = description.root->children;
    EXPECT_EQ(elements[0].text, "Bass");
    EXPECT_EQ(elements[0].maxTextSize, 32);
    // A width of 1.5 is not a whole number, so the element is left without one.
    EXPECT_FALSE(elements[0].width);
    // "many" is no number, so the size from the JSON stays.
    EXPECT_EQ(elements[1].maxTextSize, 9);
    // "KeyTranslateText" comes from the caller as well, so even the text that the caller gave is
    // sent through the translation.
    EXPECT_EQ(elements[2].text, "<title>");
    EXPECT_EQ(describeElement(elements[3]), "Button:'<OK>'");
    EXPECT_TRUE(elements[3].isDefault);
    EXPECT_EQ(elements[4].value, "true");
}

TEST(DialogDescription, DamagedOnesAreTraced) {
    TraceText trace;
    // These faults leave no dialog at all: the description has no root, and the trace names the
    // reason. The last one fails because a dialog holds a single control and here gets two.
    const std::pair<std::string, const char*> unshown[] = {
        {"{", "Could not parse"},
        {"[]", "has no type"},
        {R"({"Type": "Alert"})", "Type::Alert not implemented"},
        {R"({"Type": "Dialog", "Controls": [{"Type": "VStack"}, {"Type": "Label"}]})",
         "exact one"}};
    for (const auto& [json, line] : unshown) {
        EXPECT_FALSE(parseDescription(json, "test", {}, {}).root);
        EXPECT_THAT(trace.take(), HasSubstr(line));
    }

    // Five thousand stacks nested in each other must be traced like other mistakes and must not
    // exhaust the call stack. Each level opens one brace, which is why as many closing ones are
    // added below.
    std::string deep;
    for (int depth = 0; depth < 5000; ++depth)
        deep += R"({"Type": "VStack", "Controls": )";
    // With these faults the dialog is still built and only the trace tells of them. The label of
    // 900 doesn't fit because the dialog is 800 wide.
    const std::pair<std::string, const char*> shown[] = {
        {R"(3, {"Text": "x"})", "without Type field"},
        {R"({"Type": "Button", "Text": "OK"})", "Will use name as action"},
        {R"({"Type": "CheckBox", "Text": "x"})", "CheckBox 'x' requires tag"},
        {R"({"Type": "Spacer", "Padding": {"Leading": 1}})", "requires int member"},
        {R"({"Type": "Fixed", "Controls": {"Type": "Spacer"}})", "required PosX"},
        {R"({"Type": "Label", "Text": "x", "Width": 900})", "with Label:'x' doesn't fit"},
        {deep + "1" + std::string(5000, '}'), "VStack inside of another VStack"}};
    for (const auto& [controls, line] : shown) {
        EXPECT_TRUE(laidOut("", controls).root);
        // Taking the trace in every round ties the line to its own case.
        EXPECT_THAT(trace.take(), HasSubstr(line));
    }
}

TEST(DialogLayout, CentresWhatDoesNotStretch) {
    const Description description =
        laidOut("", R"({"Type": "Label", "Text": "four"}, {"Type": "Button", "Text": "OK"})");
    EXPECT_EQ(description.rect, (AM_Rect{100, 60, 800, 480}));
    // The stack keeps 8 below its controls, so 472 of the 480 are left. Label and button take 16 +
    // 4 and 26 + 4 with their padding, together 50, and start at (472 - 50) / 2 = 211. The frame
    // leaves out the padding of 2, hence 213, and the button follows at 211 + 20 + 2 = 233.
    EXPECT_EQ(description.root->children[0].getFrame(), (AM_Rect{380, 213, 40, 16}));
    EXPECT_EQ(description.root->children[1].getFrame(), (AM_Rect{390, 233, 20, 26}));
}

TEST(DialogLayout, SharesTheSpaceByWeight) {
    // Gives the heights of two spacers that share the space. The dialog is made 8 higher because
    // the stack keeps that much for its own padding.
    const auto heights = [](int space, const char* second) {
        const Description description =
            laidOut(R"("Width": 100, "Height": )" + std::to_string(space + 8) + ", ",
                    std::string(R"({"Type": "Spacer"}, {"Type": "Spacer")") + second + "}");
        return vec2{description.root->children[0].rect.height,
                    description.root->children[1].rect.height};
    };
    // The odd pixel of 11 goes to the first spacer, so that the heights still add up to the whole.
    EXPECT_EQ(heights(11, ""), (vec2{6, 5}));
    // The first spacer has the weight 1, so 30 is shared as 1 to 2. With the weight 0 below, the
    // second gets nothing.
    EXPECT_EQ(heights(30, R"(, "VWeight": 2)"), (vec2{10, 20}));
    EXPECT_EQ(heights(30, R"(, "VWeight": 0)"), (vec2{30, 0}));
}

TEST(DialogLayout, NestsStacksAndFixedPlaces) {
    const Description description = laidOut(R"("Width": 216, )", R"(
        {"Type": "HStack", "Padding": 0, "Controls": [
            {"Type": "Label", "Text": "ab"}, {"Type": "TextInput", "Tag": "T"}]},
        {"Type": "HStack", "Padding": 0, "HAlign": "Trailing", "Controls": [
            {"Type": "Button", "Text": "OK", "Padding": {"Leading": 4, "Trailing": 6, "Top": 1, "Bottom": 3}}]},
        {"Type": "Fixed", "Width": 200, "Height": 40, "Padding": 0, "Controls": [
            {"Type": "Spacer", "PosX": 5, "PosY": 6, "Width": 7, "Height": 8}]})");
    const std::vector<Element>& rows = description.root->children;
    // The rows are as high as their highest control with its padding: the text input has 20 + 4,
    // the button 26 + 1 + 3 and the fixed area its own 40. The last 8 is the stack's padding.
    EXPECT_EQ(description.rect.height, 24 + 30 + 40 + 8);
    // The label takes 20 + 4 in width and is centred in the row of 24, hence the 2 above it. The
    // text input stretches over the rest of the 200 inside the padding, which is 176.
    EXPECT_EQ(rows[0].children[0].rect, (AM_Rect{8, 2, 24, 20}));
    EXPECT_EQ(rows[0].children[1].rect, (AM_Rect{32, 0, 176, 24}));
    // The inner area ends at 216 - 8 = 208, and the button's trailing padding of 6 puts its
    // frame's edge at 202.
    EXPECT_EQ(rows[1].children[0].getFrame().right(), 202);
    EXPECT_EQ(rows[2].children[0].rect.size(), (vec2{7, 8}));
    // PosX and PosY count from the corner of the fixed area, not from that of the dialog.
    EXPECT_EQ(rows[2].children[0].rect.position() - rows[2].rect.position(), (vec2{5, 6}));
}

}  // namespace AM_Dialog_test
