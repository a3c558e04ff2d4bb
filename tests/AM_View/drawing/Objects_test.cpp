// The editor's objects, their properties, and colours.
#include "AM_View/drawing/AM_ScriptOutput.h"
#include "AudioModulesFrame/formats/AM_ScriptLine.h"
#include "support/editor/SkinOwner.h"

#include <gmock/gmock.h>

namespace Objects_test {

struct Dial {
    enum class Style : uint8_t { flat, round, sunk };
    static constexpr std::string_view styleNames[] = {"flat", "round", "sunk"};

    AM_Properties properties() {
        return {
            {"Radius", radius, 1, 100, 12, 0.5f}, {"Fine", fine, 0, 1, 0.1f, 0.001f},
            {"Ticks", ticks, 0, 64, 11},          {"Style", style, styleNames, Style::round},
            {"Bipolar", isBipolar, true},         {"Caption", caption, 5},
        };
    }
    std::string written() {
        std::string text;
        properties().forEachChanged([&](std::string_view name, const std::string& value) {
            text += std::string(name) + "=" + value + ";";
        });
        return text;
    }

    float radius{}, fine{};
    int ticks{};
    Style style{};
    bool isBipolar{};
    std::string caption;
};

TEST(Properties, AreReadAndWrittenByTheirRows) {
    const struct {
        const char *name, *text, *written;
    } cases[] = {
        {"Radius", "12", "Caption=;"},
        {"Radius", "300.5", "Radius=300.50;Caption=;"},
        {"Fine", "0.125", "Fine=0.12500;Caption=;"},
        {"Ticks", "-3", "Ticks=-3;Caption=;"},
        {"Style", "sunk", "Style=sunk;Caption=;"},
        {"Style", " +2", "Style=sunk;Caption=;"},
        {"Style", "", "Style=flat;Caption=;"},
        {"Style", "2x", "Caption=;"},
        {"Style", "3", "Caption=;"},
        {"Bipolar", "yes", "Bipolar=NO;Caption=;"},
        {"Caption", "Glät", "Caption=Glät;"},
        {"Caption", "Slidä", "Caption=Slid;"},
        {"radius", "1", "Caption=;"},
    };
    for (const auto& [name, text, written] : cases) {
        Dial dial;
        dial.properties().reset();
        dial.properties().read(name, text);
        EXPECT_EQ(dial.written(), written) << name << " " << text;
    }
}

TEST(Properties, SwitchesAndCodesAreReadByTheWordsOfOldSkins) {
    constexpr std::string_view orders[] = {"normal", "upsideDown"};
    constexpr std::string_view anyIsYes[] = {"", "yes"};
    constexpr std::string_view lowerCase[] = {"no", "yes"};
    const std::array<const char*, 3> cases[] = {
        {"order", "upsideDown", "order=upsideDown;"},
        {"order", "vertical", ""},
        {"iterate", "1", "iterate=yes;"},
        {"touch", "NO", "touch=NO;"},
        {"touch", "no", ""},
        {"through", "yes", "through=yes;through=YES;"},  // two rows for one member
        {"through", "YES", "through=yes;through=YES;"},
        {"through", "NO", ""},
        {"code", "FFFFFFFE", "code=FFFFFFFE;"},
        {"code", "x", ""},
    };
    for (const auto& [name, text, written] : cases) {
        bool isUpsideDown{}, iterates{}, isTouched{}, isThrough{};
        uint32_t code{};
        const AM_Properties rows{{"order", isUpsideDown, orders, false, {}},
                                 {"iterate", iterates, anyIsYes, false, {}},
                                 {"touch", isTouched, noYesWords, true, {}},
                                 {"through", isThrough, lowerCase, false, {}},
                                 {"through", isThrough, false},
                                 {"code", code, AM_HexCode(), {}}};
        rows.reset();
        rows.read(name, text);
        std::string records;
        rows.forEachChanged([&](std::string_view row, const std::string& value) {
            records += std::string(row) + "=" + value + ";";
        });
        EXPECT_EQ(records, written) << name << " " << text;
    }
}

TEST(Properties, HostileValuesAreWrittenWithoutHarm) {
    Dial dial;
    dial.style = Dial::Style{200};
    dial.properties().read("Radius", std::string(400, '9'));
    EXPECT_TRUE(std::isfinite(dial.radius));
    EXPECT_EQ(dial.properties().find("Style")->toText(), "200");

    std::ostringstream script;
    const std::string text = "it's\n//// /* so = \t&#39;";
    printRecord(script, "X value='%s' id='%d'", text, 3);
    AM_ScriptLine line;
    std::int32_t position = 0;
    line.reset();
    line.tokenize(position, script.view());
    EXPECT_EQ(line.word(2), text);
    EXPECT_EQ(line.wordCount(), 5);
}

TEST(GuiObject, SearchesAndMarksDownwardsAndOnwardsOnly) {
    AM_GuiObject root;
    const auto addChild = [](AM_GuiObject& parent, std::string_view name) -> AM_GuiObject& {
        AM_GuiObject& child = parent.adopt(std::make_unique<AM_GuiObject>());
        child.setName(name);
        return child;
    };
    AM_GuiObject& first = addChild(root, "first");
    AM_GuiObject& second = addChild(root, "second");
    AM_GuiObject& inner = addChild(second, std::string(30, 'a') + "ä");
    AM_GuiObject& third = addChild(root, "third");

    EXPECT_EQ(first.findByName(std::string(30, 'a')), &inner);
    EXPECT_EQ(second.findByName("first"), nullptr);
    EXPECT_EQ(inner.findByName("third"), nullptr);

    second.setStateFlags(true, true);
    EXPECT_FALSE(inner.isShown());
    EXPECT_TRUE(third.isShown());
    second.setStateFlags(true, true, true);
    EXPECT_FALSE(third.isShown());
    EXPECT_TRUE(first.isShown());
}

TEST(Colour, IsReadFromDigitsAndKeepsEveryByte) {
    const std::pair<const char*, uint32_t> cases[] = {
        {"FF000080", 0xFF000080}, {"12ab34", 0x12AB34FF},  {"0F0", 0x0FFF0FFF},
        {"1234 ", 0x1F2F3F4F},    {"#FF0000", 0x000000FF}, {"123456789", 0x000000FF}};
    for (const auto& [text, packed] : cases) {
        AM_Colour colour;
        colour.setFromHexString(text);
        EXPECT_EQ(colour.getRGBA().toPacked(), packed) << text;
    }
    for (uint32_t byte = 0; byte < 256; ++byte) {
        EXPECT_EQ(AM_RGBA::fromPacked(byte * 0x01010101).toPacked(), byte * 0x01010101);
    }
    EXPECT_EQ(AM_Colour({1, 0, 0, 0.5f}).toHexString(), "00007F7F");
    EXPECT_EQ(AM_RGBA::fromPixel(0x80400000).red, 0.5f);
    EXPECT_EQ(AM_RGBA::fromPixel(0), (AM_RGBA{0, 0, 0, 0}));
}

TEST(Colour, IsAdjustedShiftedAndTinted) {
    for (const uint32_t packed :
         {0xFF8000FFu, 0x20C040FFu, 0x1030F0FFu, 0xC010A0FFu, 0x808080FFu}) {
        const AM_RGBA colour = AM_RGBA::fromPacked(packed);
        EXPECT_EQ(AM_RGBA::fromHsv(colour.toHsv()).toPacked(), packed);
        EXPECT_EQ(colour.adjusted({}), colour);
    }
    EXPECT_EQ((AM_HSV{10, 1, 1}.shifted({-30, 0, 0}).hue), 340);
    EXPECT_EQ((AM_RGBA{1, 0, 0, 1}.adjusted({.hue = 120}).toPacked()), 0x00FF00FFu);
    EXPECT_NEAR((AM_RGBA{0.25f, 0, 0, 1}.adjusted({.exposure = 3}).red), 0.5, 1e-6);
    EXPECT_NEAR((AM_RGBA{0.25f, 0, 0, 1}.adjusted({.gamma = 1}).red), 0.5, 1e-6);
    EXPECT_EQ((AM_RGBA{0.5f, 0, 0, 0.3f}.tinted({0, 0, 1, 0.5f})),
              (AM_RGBA{0.25f, 0, 0.25f, 0.3f}));
}

TEST(Colour, GradientsInterpolateAndAreWrittenBeforeTheirStops) {
    SkinOwner skin;
    // The stop is the first to hear the broadcast.
    AM_Colour& stop = skin.addColour("stop", 0x0000FF80);
    AM_Colour& gradient = skin.addColour("glow", 0xFF0000FF);
    stop.unlink();
    gradient.addStop(std::unique_ptr<AM_Colour>(&stop));
    gradient.setLocation(0.25f);
    stop.setLocation(0.75f);
    skin.addColour("immutable", 0xFF).setStateFlags(true, true);

    EXPECT_EQ(gradient.getColourAtLocation(-1).toPacked(), 0xFF0000FFu);
    EXPECT_EQ(gradient.getColourAtLocation(0.5f).toPacked(), 0x7F007FBFu);
    EXPECT_EQ(gradient.getColourAtLocation(0.9f, 0.5f).toPacked(), 0x0000FF40u);
    EXPECT_EQ(skin.writeRecords(),
              "\n\nCOLOUR name='glow' rgba='ff0000ff' location='0.250000'"
              "\n\nCOL_ELEMENT name='stop' parent='glow' rgba='ff80' location='0.750000'");

    AM_Colour copy(gradient, nullptr);
    EXPECT_STREQ(copy.getElement(1)->getName(), "Copy of stop");
    copy.assign(AM_Colour(), true);
    EXPECT_FALSE(copy.isGradient());
}

TEST(Colour, AnyStopCanBeTransparentAndGeneratedNamesAreUnique) {
    AM_Colour gradient;
    gradient.addStop(std::make_unique<AM_Colour>());
    EXPECT_FALSE(gradient.hasTransparency());
    gradient.addStop(std::make_unique<AM_Colour>(AM_RGBA{}.faded(0.5f)));
    EXPECT_TRUE(gradient.hasTransparency());

    SkinOwner skin;
    const int number = std::atoi(AM_Colour(&skin, "GRADIENT").getName() + std::size("Gradient"));
    const std::string next = "Colour " + std::to_string(number + 2);
    skin.addColour(next, 0xFF);
    EXPECT_EQ(skin.addColour("", 0xFF).getName(), std::string("Colour 1"));
}

TEST(Colour, ObjectsAreConvertedAndChangedWithTheirStops) {
    AM_Colour colour;
    colour.setFromPremultipliedARGB(0x80400000);
    EXPECT_FLOAT_EQ(colour.getRed(), 0.5f);
    colour.setRGBAFloat(0.25f, 0, 0, 0.5f);
    colour.unpremultiply();
    colour.rgbToHsv();
    colour.shiftHsv(-120, 0, 0.5f);
    colour.hsvToRgb();
    EXPECT_EQ(colour.getRGBA(), (AM_RGBA{0, 0, 1, 0.5f}));

    const AM_Colour& stop = colour.addStop(std::make_unique<AM_Colour>(AM_RGBA{1, 0, 0, 1}));
    colour.multiplyAlpha(0.5f);
    colour.applyAdjustments({.hue = 120});
    EXPECT_EQ(colour.getAlpha(), 0.25f);
    EXPECT_EQ(stop.getRGBA(), (AM_RGBA{0, 1, 0, 0.5f}));
}

}  // namespace Objects_test
